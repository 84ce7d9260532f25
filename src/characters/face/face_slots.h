// characters/face/face_slots.h
//
// The loaded faces and the soldiers' slots, as the files of this folder share them. Other rooms ask characters/face.h.
#pragma once

#include <deque>

#include "characters/face.h"
#include "characters/face/face_file.h"
#include "glib/held.h"

inline constexpr size_t kMaxFaces = 64;
inline constexpr size_t kMaxFaceSlots = 256;
inline constexpr int kNoFaceTarget = -1;

struct FaceMaterials {
    GHeld<GMaterial> color, second_map, eyes;  // null where a picture is missing
};

struct FaceRecord {
    std::string file;
    GrmFace mesh;
    std::optional<FaceMaterials> materials;  // nothing until they are made
};

struct FaceSlot {
    DCB* owner = nullptr;  // null: he is gone
    FaceRecord* face = nullptr;
    int32_t x = 0, y = 0;  // where he stands

    FaceState previous = FaceState::kNormal, current = FaceState::kNormal;
    float progress = 0;  // from the one to the other
    FaceState usual = FaceState::kRandom;
    std::optional<FaceState> queued;
    int32_t queued_count = 0;

    // Deflections, about -1 to 1.
    GPointF eyes = {}, wander = {}, fixed = {};
    int32_t fixed_ticks = 0;

    int target = kNoFaceTarget;  // the pair that it is drawn into
};

struct FaceTables {
    std::deque<FaceRecord> records;
    std::vector<FaceSlot> slots;
    uint32_t frames = 0;  // calls of face_Draw
};

inline FaceTables Faces;

// Null for a handle that names none.
FaceSlot* face_Slot(FaceHandle handle);

// The name without its folders, and with that extension.
std::string face_FileName(std::string_view name, std::string_view extension);
