// effects/debris.cpp
#include "effects/debris.h"

#include <algorithm>
#include <vector>

#include "code/dcb.h"
#include "code/draw/object_draw.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/effect_draw.h"
#include "effects/effect_instance.h"
#include "render/drawing/drawlist.h"
#include "render/models/gpm_model.h"
#include "render/models/lod.h"
#include "settings/game_cfg.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr int kCoarsestLevel = 3;

struct SeenPiece {
    const DebrisPiece* piece;
    int32_t projected_radius;
};

std::array<DebrisPiece, 256> g_pieces;
size_t g_next_piece = 0;
std::vector<SeenPiece> g_seen;

void Free(DebrisPiece& piece) {
    ptl_InstanceStop(piece.effect);
    piece = {};
}

// A part turns about its own pivot.
void debris_DrawLod(const DebrisPiece& piece, int level) {
    GpmRModel* mesh = objdraw_LevelOf(piece.model, level);
    if (!mesh) return;
    FixMatrix matrix = math_MatFromPlacementScaled(piece.loc, math_FloatToFix(piece.scale));
    if (piece.hidden_parts != 0 && piece.part < mesh->sub_objects.size())
        math_MatSetPosition(matrix, math_TransformPoint(matrix, -math_VecFromD3D(mesh->sub_objects[piece.part].pivot)));
    objdraw_DrawWhole(*mesh, piece.loc.pos.z < EnvDef.water_level ? kDrawUnderWater : 0, matrix, piece.hidden_parts);
}

}  // namespace

DebrisPiece& debris_Alloc() {
    DebrisPiece& piece = g_pieces[g_next_piece++ % g_pieces.size()];
    Free(piece);
    return piece;
}

// Drawn from 0 and then raised to the least, on purpose.
int32_t debris_Random(float min_degrees, float max_degrees) {
    const int32_t drawn = math_Trunc(math_Rand16() % 100 * 0.01 * math_Trunc(double{max_degrees} * kOneDegree));
    return std::max(drawn, math_Trunc(double{min_degrees} * kOneDegree));
}

void debris_Tick() {
    for (DebrisPiece& piece : g_pieces) {
        if (piece.model && piece.step) piece.step(piece);
    }
}

void debris_Clear() {
    std::ranges::for_each(g_pieces, Free);
    g_next_piece = 0;
    g_seen.clear();
}

void debris_Collect() {
    g_seen.clear();
    for (const DebrisPiece& piece : g_pieces) {
        if (const auto radius = piece.model ? c4fx_SeenRadius(piece.loc.pos, piece.radius) : std::nullopt)
            g_seen.push_back({&piece, *radius});
    }
}

void debris_DrawVisible() {
    const double detail = 0.33 * GameCfg.quality.object_polydetail + 0.34;
    for (const auto& [piece, projected_radius] : g_seen) {
        const double size = projected_radius * detail;
        if (!piece->model || size <= kSmallestDrawnRadius) continue;
        int level = 0;
        while (level < std::min(kCoarsestLevel, piece->model->level_count - 1) &&
               size <= piece->model->switch_sizes[level])
            ++level;
        debris_DrawLod(*piece, level);
    }
}
