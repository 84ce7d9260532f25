// effects/debris.cpp
#include "effects/debris.h"

#include <algorithm>
#include <vector>

#include "audio/positional.h"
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
#include "session/session.h"
#include "settings/game_cfg.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr int kCoarsestLevel = 3;

struct SeenPiece {
    const DebrisPiece* piece;
    int32_t projected_radius;
};

struct SoundEmitter {
    const DCB* owner;  // null = free
    const SoundSet* sound;
    int32_t longest, shortest;  // seconds from one time to the next
    int32_t ticks_left;
};

std::array<DebrisPiece, 256> g_pieces;
size_t g_next_piece = 0;
std::vector<SeenPiece> g_seen;
std::array<SoundEmitter, 256> g_emitters = {};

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

// A second at least, since both may be 0.
int32_t TicksToNextSound(const SoundEmitter& emitter) {
    const int32_t spread = emitter.longest - emitter.shortest;
    const int32_t seconds = emitter.shortest + (spread > 0 ? math_Rand16() % spread : 0);
    return std::max(seconds, 1) * kTicksPerSecond;
}

void sndemit_Tick() {
    for (SoundEmitter& emitter : g_emitters) {
        if (!emitter.sound || --emitter.ticks_left > 0) continue;
        sfx_Play3DFar(emitter.owner->loc.pos, emitter.sound, emitter.owner);
        emitter.ticks_left = TicksToNextSound(emitter);
    }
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

void sndemit_Add(int32_t longest, int32_t shortest, const SoundSet* sound, const DCB& owner) {
    const auto free = std::ranges::find(g_emitters, nullptr, &SoundEmitter::owner);
    if (free == g_emitters.end()) return;
    *free = {&owner, sound, std::max(longest, 1), shortest, math_Rand16() % kTicksPerSecond};
}

void debris_RemoveSoundEmitters(const DCB& owner) {
    std::ranges::replace(g_emitters, &owner, SoundEmitter{}, &SoundEmitter::owner);
}

void debris_Tick() {
    for (DebrisPiece& piece : g_pieces) {
        if (piece.model && piece.step) piece.step(piece);
    }
    sndemit_Tick();
}

void debris_Clear() {
    std::ranges::for_each(g_pieces, Free);
    g_next_piece = 0;
    g_seen.clear();
    g_emitters = {};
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
