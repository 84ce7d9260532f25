// vehicles/wrecks/pieces.cpp
#include "audio/positional.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/debris.h"
#include "effects/effect_instance.h"
#include "mission/placement_rec.h"
#include "render/models/gpm_model.h"
#include "terrain/ground/scorches.h"
#include "terrain/query.h"
#include "vehicles/body/emitters.h"
#include "vehicles/wrecks/wreck_parts.h"

namespace {

constexpr int32_t kGroundClearance = 0x400;
constexpr int32_t kAudibleBounce = 0x5000;
constexpr int32_t kMarkReach = 4 * kFixOne;
constexpr int kMarkPictures = 3;
constexpr int kMostPieces = 32;  // a mask has no more bits

void Show(FixVec3 where, const std::optional<StockEffectName>& effect) {
    if (effect) ptl_SpawnEffectAt(where, ptl_StockEffect(*effect));
}

void Sound(FixVec3 where, const std::optional<NamedSoundName>& sound) {
    if (sound) sfx_Play3DFar(where, sfx_NamedSound(*sound), nullptr);
}

void Sink(DebrisPiece& piece, int32_t ground) {
    if (piece.loc.pos.z - piece.velocity.z > EnvDef.water_level) {
        const FixVec3 surface = {piece.loc.pos.x, piece.loc.pos.y, EnvDef.water_level};
        Show(surface, piece.kind->splash_effect);
        Sound(surface, piece.kind->splash_sound);
    }
    aiveh_StopEffect(piece.effect);
    if (piece.loc.pos.z <= ground) piece = {};
}

void Land(DebrisPiece& piece) {
    aiveh_StopEffect(piece.effect);
    if (!piece.kind->leaves_no_mark) wreck_MarkGround(piece.loc.pos);
    Show(piece.loc.pos, piece.kind->landing_effect);
    piece.step = nullptr;
    if (!piece.kind->stays) piece = {};
}

void Bounce(DebrisPiece& piece, int32_t ground) {
    --piece.bounces_left;
    piece.yaw_spin >>= 1;
    piece.pitch_spin >>= 1;
    piece.loc.pos.z = ground;
    piece.velocity = {math_Trunc(piece.velocity.x * 0.95), math_Trunc(piece.velocity.y * 0.95),
                      -math_Trunc(1.0 * piece.velocity.z * piece.kind->restitution)};
    Show(piece.loc.pos, piece.kind->bounce_effect);
    if (math_Length(piece.velocity) > kAudibleBounce) Sound(piece.loc.pos, piece.kind->bounce_sound);
}

void aiveh_DebrisStep(DebrisPiece& piece) {
    wreck_Sink(piece.velocity, env_IsUnderWater(piece.loc.pos.z));
    piece.loc.pos += piece.velocity;
    piece.loc.yaw += piece.yaw_spin;
    piece.loc.pitch += piece.pitch_spin;

    const int32_t ground = polytrn_GetHeightInterp(piece.loc.pos.x, piece.loc.pos.y) + kGroundClearance;
    if (env_IsUnderWater(piece.loc.pos.z)) return Sink(piece, ground);
    if (piece.loc.pos.z >= ground) return ptl_InstanceSetPos(piece.effect, piece.loc.pos);
    piece.bounces_left < 1 ? Land(piece) : Bounce(piece, ground);
}

// Any way, but rather the way that the object was going, and that of what hit it.
FixVec3 ThrowOf(const DCB& object, const DebrisKind& kind) {
    constexpr int32_t kCarriesFrom = kFixOne / 10;
    FixVec3 way = {math_Rand16B() - kFixOne / 2, math_Rand16B() - kFixOne / 2, 0};
    if (math_FlatLength(object.vel) > kCarriesFrom) way += {2 * object.vel.x, 2 * object.vel.y, 0};
    const FixVec3 hit = math_NormalizeFixed(object.placement_rec ? object.placement_rec->hit_vel : FixVec3{});
    way =
        math_NormalizeFixed(math_NormalizeFixed(way) + math_Scale({hit.x, hit.y, 0}, math_FloatToFix(kind.hit_weight)));
    way.z = math_Rand16B() * 5 / 4;
    return math_Scale(way, math_FloatToFix(kind.speed));
}

void Throw(const DCB& object, GpmModel& model, int part, const DebrisKind& kind) {
    DebrisPiece& piece = debris_Alloc();
    piece.model = &model;
    piece.kind = &kind;
    piece.step = aiveh_DebrisStep;
    piece.loc = object.loc;
    piece.loc.pos +=
        mtx_TransformFixed(dcb_CurrentMatrix(object), math_VecFromD3D(model.levels[0]->sub_objects[part].pivot));
    piece.part = static_cast<uint8_t>(part);
    piece.hidden_parts = ~PartBit(part);
    piece.radius = model.radius;
    piece.scale = object.def->debris_scale != 0 ? object.def->debris_scale : 1;
    piece.velocity = ThrowOf(object, kind);
    piece.yaw_spin = debris_Random(kind.min_spin, kind.max_spin);
    piece.pitch_spin = debris_Random(kind.min_spin, kind.max_spin);
    piece.bounces_left =
        static_cast<uint8_t>(std::max(math_Rand16() % std::max<int>(kind.bounces, 1) + 1, kind.bounces / 8));
    if (!kind.trail) return;
    piece.effect = ptl_SpawnEffectAt(piece.loc.pos, ptl_StockEffect(*kind.trail));
    ptl_SetFreeHook(piece.effect, ptl_ClearKeeper, &piece.effect);
}

}  // namespace

uint32_t wreck_ThrowPieces(const DCB& object, GpmModel& model) {
    const auto& kinds = object.def->husk_sub_part_types;
    const int parts = model.levels[0] ? std::min<int>(std::ssize(model.levels[0]->sub_objects), kMostPieces) : 0;
    uint32_t thrown = 0;
    for (int part = 1; part < parts; ++part) {
        const DebrisKind& kind = debris_Kind(kinds[std::min<size_t>(part, kinds.size()) - 1]);
        if (kind.chance != 1 && math_Rand16A() > math_FloatToFix(kind.chance)) continue;
        Throw(object, model, part, kind);
        thrown |= PartBit(part);
    }
    return thrown;
}

void wreck_MarkGround(FixVec3 position) {
    const auto picture = static_cast<int>(static_cast<uint32_t>(position.x ^ position.y) % kMarkPictures);
    polytrn_AddScorch({position.x, position.y, kMarkReach, kMarkReach, picture});
}
