// code/classes/palm.cpp
#include "code/classes/palm.h"

#include "audio/positional.h"
#include "code/classes/structures.h"
#include "code/dcb_pool.h"
#include "code/draw/object_draw.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "core/math/math.h"
#include "core/random.h"
#include "effects/scars.h"
#include "mission/create_object.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"
#include "terrain/query.h"
#include "weapons/collide.h"
#include "weapons/rounds.h"

namespace {

constexpr int32_t kPieceItemId = 900;
constexpr int16_t kPieceHitPoints = 20;
constexpr int32_t kStrength = 100;  // more damage than this breaks it
constexpr int32_t kHitThinkTicks = 32, kIdleThinkTicks = 1024;

constexpr int32_t kAboveGround = kFixOne / 4;
constexpr int32_t kCrownSpin = 0x2000000, kTrunkSpin = 0x800000, kTrunkTilt = 0x1000000;

// Also the index into `break_damage` and into the model's offsets.
enum Break { kLow, kHigh };

std::optional<Break> BreakAt(int part) {
    if (part == 2 || part == 5) return kHigh;
    return part >= 0 && part < 5 ? std::optional(kLow) : std::nullopt;
}

constexpr uint32_t Parts(auto... parts) { return (PartBit(parts) | ...); }

uint32_t HiddenParts(int32_t break_state) {
    switch (break_state) {
        case kPalmWhole: return Parts(3, 4, 5);
        case kPalmStump: return Parts(1, 2, 4, 5);
        case kPalmBare: return Parts(2, 3, 4);
        case kPalmTrunkAndCrown: return Parts(0, 3, 5);
        case kPalmCrown: return Parts(0, 1, 3, 4, 5);
        case kPalmTrunk: return Parts(0, 2, 3);
        default: return 0;
    }
}

// The point of the model that a piece has at its own position.
FixVec3 OriginOf(const GpmModel& model, int32_t break_state) {
    if (break_state == kPalmCrown) return dcb_ModelOffset(model, kHigh);
    return break_state == kPalmTrunkAndCrown || break_state == kPalmTrunk ? dcb_ModelOffset(model, kLow) : FixVec3{};
}

FixMatrix MatrixOf(const GpmModel& model, const DCB& object) {
    return math_MatMul(dcb_BuildMatrix(object), math_MatIdentityAt(-OriginOf(model, object.break_state)));
}

// The seed holds nothing that differs between machines.
FixVec3 Toss(const DCB& tree, const DCB& piece) {
    const FixVec3 at = piece.loc.pos;
    math_RandStateB =
        dcb_PoolIndexOf(&tree, PoolId::kStatics) + (at.x >> 16) * 64 + (at.y >> 10 & ~63) + piece.break_state * 8;
    const auto speed = [](int32_t least) { return (math_Rand16B() & 0x1FFF) + least; };
    return {speed(-4096), speed(-4096), speed(2048)};
}

void SpawnPiece(DCB& tree, int32_t kind) {
    const int item_index = item_IndexById(kPieceItemId);
    if (item_index == 0 || !tree.graphic) return;
    dcb_EnableItemType(item_index);
    ItemDefS& item = ItemDef[item_index];

    DCB plan = {.type_index = item_index,
                .flags = DcbFlag::kDead,
                .def = &item,
                .move_fn = item.move_fn,
                .ai_fn = item.ai.think};
    plan.graphic = item.graphic;
    plan.hit_points = kPieceHitPoints;
    plan.own_scale = kFixOne;
    plan.player_no = kNoPlayer;
    plan.break_state = kind;
    plan.loc = {math_TransformPoint(dcb_CurrentMatrix(tree), OriginOf(*tree.graphic, kind)), tree.loc.yaw, 0, 0};
    plan.vel = Toss(tree, plan);

    DCB* piece = dcb_Clone(plan);
    if (!piece) return;
    dcb_InitFromDef(*piece);
    collide_ResolveObject(*piece);
    if (item.graphic) item.graphic->pose_routine = item.graphic->hull_pose_routine = palm_Pose;
}

void TakeHit(DCB& tree, const ObjectHit& hit) {
    const std::optional<Break> where = BreakAt(hit.part);
    if (!where || (tree.break_damage[*where] += hit.damage) <= kStrength) return;
    scar_RemoveObject(tree);
    palm_Break(tree, hit.part);
    server_SendPlayerState(tree, hit.part);
}

void ObeyHost(DCB& tree, ThinkEvent event, int32_t part) {
    tree.think_timer = event == ThinkEvent::kDestroyed ? kHitThinkTicks : kIdleThinkTicks;
    if (event != ThinkEvent::kDestroyed) return;
    scar_RemoveObject(tree);
    palm_Break(tree, part);
    if (part == kWholeObject) dcb_MarkDestroyed(tree);
}

}  // namespace

void palm_Think(DCB& tree, ThinkEvent event, const ObjectHit& hit) {
    if (!NetGame.is_host) return ObeyHost(tree, event, hit.part);
    if (tree.flags.Has(DcbFlag::kDead)) {
        tree.think_timer = kIdleThinkTicks;
        return;
    }
    if (event == ThinkEvent::kRoundHit) TakeHit(tree, hit);
    const bool is_left_in_peace = event != ThinkEvent::kRoundHit && tree.hit_points > 0;
    tree.think_timer = is_left_in_peace ? ((math_Rand16B() >> 14) + 5) * 64 : kHitThinkTicks;
    if (tree.hit_points > 0) return;
    server_SendPlayerState(tree, kWholeObject);
    dcb_MarkDestroyed(tree);
}

void palm_Break(DCB& tree, int part) {
    const std::optional<Break> where = BreakAt(part);
    const bool is_whole = tree.break_state == kPalmWhole;
    if (!where || !(is_whole || (where == kLow && tree.break_state == kPalmBare))) return;

    tree.break_state = where == kHigh ? kPalmBare : kPalmStump;
    SpawnPiece(tree, where == kHigh ? kPalmCrown : is_whole ? kPalmTrunkAndCrown : kPalmTrunk);
    worldobj_RepaintGround(tree);
    if (NetGame.has_local_player && tree.def) sfx_Play3DFar(tree.loc.pos, tree.def->sounds.death.set, &tree);
}

void palm_MovePiece(DCB& piece) {
    piece.prev_loc = piece.loc;
    piece.flags.Clear(DcbFlag::kStatic);
    const int32_t ground = polytrn_GetHeight(piece.loc.pos.x, piece.loc.pos.y) + kAboveGround;
    if (piece.loc.pos.z + piece.vel.z <= ground) {
        const int32_t rebound = -piece.vel.z >> 2;
        piece.vel = {piece.vel.x >> 2, piece.vel.y >> 2, rebound < kRoundGravity ? 0 : rebound};
        piece.loc.pos.z = ground;
        return;
    }
    piece.loc.pos += piece.vel;
    piece.vel.z -= kRoundGravity;
    const bool is_crown = piece.break_state == kPalmCrown;
    piece.loc.yaw += is_crown ? kCrownSpin : kTrunkSpin;
    if (!is_crown && static_cast<uint32_t>(piece.loc.pitch) < kQuarterTurn) piece.loc.pitch += kTrunkTilt;
}

std::span<PartMatrix> palm_Pose(GpmModel& model, DCB& object) {
    return objdraw_PoseWhole(model, MatrixOf(model, object), HiddenParts(object.break_state));
}

void palm_Draw(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int) {
    objdraw_DrawWhole(mesh, draw_flags, MatrixOf(*mesh.model, object), HiddenParts(object.break_state));
}
