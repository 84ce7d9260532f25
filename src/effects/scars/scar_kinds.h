// effects/scars/scar_kinds.h
//
// What the two kinds of scar share. A decal is a square on the face that was hit; a mesh scar is a copy of the object's
// own triangles there. Both end as triangles in one batch for each picture.
#pragma once

#include <array>
#include <optional>

#include "effects/scars.h"

class PosedHull;

inline constexpr int kScarScorch = 1, kScarBulletHole = 18;

bool scar_HasTexture(int key);
std::optional<int> scar_PickTexture(int key);  // one of the key's pictures
int32_t scar_SizeByType(int key);              // half a decal's side

struct ScarCorner {
    Vec3 position;  // in the device's axes
    float u, v;
};

// For scar_DrawPass; in the world.
void scar_AddTriangle(int texture, const std::array<ScarCorner, 3>& corners);

// The normal of the face that was hit, in its part's frame. Nothing where no scar can be: under water, and on a face
// that there is not or that takes none.
std::optional<FixVec3> scar_FaceNormal(const PosedHull& hull, const RoundQuery& hit, FixVec3 position);

void scar_Add(DCB& object, const RoundQuery& hit, FixVec3 position, int key);
void scar_CollectDecals();
void scar_RemoveDecals(const DCB& object);
void scar_ClearDecals();

// Only on static things. False too when there is one at just that position.
bool scar_BuildObjectMesh(const RoundQuery& hit, DCB& object, FixVec3 position, int key);
void scar_FreeObjectMesh(DCB& object);
void scar_ClearMeshes();
