// tools/models/wrecks.cpp
#include "tools/models/recipes.h"

namespace models {
namespace {

constexpr float kDent = 0.06f;

bool IsPaintedWith(const Piece& piece, const Paint& paint) {
    return piece.paint.SharesMaterialWith(paint) && piece.paint.swatch == paint.swatch;
}

// A part that does not fly off by itself goes with the one that it hangs on.
int PieceOf(const ModelPlan& whole, int part, int loose_parts) {
    while (part > loose_parts) part = whole.parts[part].parent;
    return part;
}

}  // namespace

// Effects and riders know points by their numbers: it keeps the first, for its fire, and no seat, which puts them out.
ModelPlan BurntOut(const ModelPlan& whole, int loose_parts) {
    ModelPlan wreck(whole.name + "_x", whole.render_tag);
    for (int part = 1; part <= loose_parts; ++part) wreck.AddPart({.pivot = whole.parts[part].pivot});

    Level& level = wreck.AddLevels({0}).front();
    for (const Piece& piece : whole.levels[whole.levels.size() / 2].pieces) {
        if (IsPaintedWith(piece, kCanvas) || piece.paint.IsBlended()) continue;
        const Paint& soot = piece.paint.swatch < 0 ? kBurntPaint : kRubber;
        level.Add(soot, piece.mesh.Roughened(kDent, 1), PieceOf(whole, piece.part, loose_parts));
    }

    // Its wheels have flown off: it lies on its belly, whose lowest parts dig in.
    const float belly = level.OfPart(0).Extent().min.z + 0.15f;
    for (const Volume& volume : whole.volumes) {
        wreck.AddSolid(SurfaceKind::kMetal, volume.shape.WithEachCorner([&](Corner& corner) {
            corner.position.z = std::max(corner.position.z, belly);
        }));
    }
    wreck.points = {whole.points.front()};
    return wreck;
}

}  // namespace models
