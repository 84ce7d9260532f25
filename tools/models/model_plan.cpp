// tools/models/model_plan.cpp
#include "tools/models/model_plan.h"

namespace models {
namespace {

Mesh Painted(const Mesh& mesh, const Paint& paint) {
    if (paint.swatch >= 0) {
        const auto middle = [](int cell) { return (cell + 0.5f) / kPaletteColumns; };
        return mesh.WithUv({middle(paint.swatch % kPaletteColumns), middle(paint.swatch / kPaletteColumns)});
    }
    if (paint.is_cloth) return mesh.Draped(paint.metres_per_repeat);
    return paint.metres_per_repeat > 0 ? mesh.Tiled(paint.metres_per_repeat) : mesh;
}

}  // namespace

void Level::Add(const Paint& paint, const Mesh& mesh, int part) {
    pieces.push_back({paint, Painted(mesh, paint), part});
}

int Level::Sides(int finest) const {
    int sides = finest;
    for (int i = 0; i < index; ++i) sides = sides * 2 / 3;
    return std::max(4, sides + sides % 2);
}

Mesh Level::Whole() const {
    Mesh all;
    for (const Piece& piece : pieces) all += piece.mesh;
    return all;
}

Mesh Level::OfPart(int part) const {
    Mesh all;
    for (const Piece& piece : pieces) {
        if (piece.part == part) all += piece.mesh;
    }
    return all;
}

std::vector<Level>& ModelPlan::AddLevels(const std::vector<int>& switch_sizes) {
    for (const int size : switch_sizes) levels.push_back({static_cast<int>(levels.size()), size});
    return levels;
}

int ModelPlan::AddPart(const Part& part) {
    parts.push_back(part);
    return static_cast<int>(parts.size()) - 1;
}

void ModelPlan::AddVolume(const Mesh& convex, int part) { volumes.push_back({convex, part, GpmVolumeKind::kSolid, 0}); }

void ModelPlan::AddGuard(const Mesh& convex, int part) { volumes.push_back({convex, part, GpmVolumeKind::kPlain, 0}); }

void ModelPlan::AddVehicleStop(const Mesh& convex, int part) {
    volumes.push_back({convex, part, GpmVolumeKind::kVehicleSolid, 0});
}

// At speed, wheels sink so far into what they strike that they would be past anything thinner.
void ModelPlan::AddFender(float half, float height) { AddVehicleStop(Box({-half, -half, 0}, {half, half, height})); }

void ModelPlan::AddScreen(SurfaceKind surface, const Mesh& mesh, int part) { screens.push_back({mesh, part, surface}); }

void ModelPlan::AddSolid(SurfaceKind surface, const Mesh& convex, int part) {
    AddVolume(convex, part);
    AddScreen(surface, convex, part);
}

void ModelPlan::AddTrigger(GpmVolumeKind kind, const Mesh& convex, int part) {
    volumes.push_back({convex, part, kind, 0});
}

void ModelPlan::AddRoom(const Mesh& convex, int room, Outlook outlook) {
    const uint32_t sees = outlook == Outlook::kOpen ? kGpmInteriorSeesTerrain | kGpmInteriorSeesSky : 0;
    volumes.push_back({convex, room, GpmVolumeKind::kInterior, sees});
}

void ModelPlan::AddPortal(const Ring& opening, uint8_t room, uint8_t beyond) {
    const auto kind = beyond == 0 ? GpmOccluderKind::kExteriorPortal : GpmOccluderKind::kInteriorPortal;
    occluders.push_back({Polygon(opening), kind, room, beyond});
}

void ModelPlan::AddWindowOccluder(const Mesh& closed) {
    occluders.push_back({closed, GpmOccluderKind::kWithOpenings, 0, 0});
}

void ModelPlan::AddOccluder(const Mesh& closed) { occluders.push_back({closed, GpmOccluderKind::kSolid, 0, 0}); }

}  // namespace models
