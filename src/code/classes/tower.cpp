// code/classes/tower.cpp
#include "code/classes/tower.h"

#include <bit>

#include "ai/event_routines.h"
#include "code/classes/structures.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "core/math/geometry.h"
#include "core/random.h"
#include "effects/effect_instance.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"
#include "terrain/query.h"
#include "weapons/collide.h"
#include "weapons/rounds.h"

namespace {

constexpr int kSectionStrength = 14;  // more damage than this breaks it off
constexpr int32_t kStandingThinkTicks = 32, kFallenThinkTicks = 1024;
constexpr int16_t kStandingHitPoints = 100, kPieceHitPoints = 20;

// In `tower_state`.
constexpr uint8_t kFootDown = 0x1, kTopDown = 0x2, kSpinsBack = 0xF0;

// In an update.
constexpr int32_t kSpin = 0x1000000, kTiltGain = 0x1000000, kGravity = kFixOne / 2;
constexpr int32_t kRebound = 0x3333;  // the share of its tumbling that a top which strikes the ground throws back

constexpr int32_t kAboveGround = kFixOne / 4;
constexpr int32_t kDustSpacing = 4 * kFixOne;

// By the number of its sections: the smaller a piece, the wilder it goes.
struct Launch {
    int32_t tumble, speed;
};
constexpr Launch kLaunches[] = {{0xB60B600, 4 * kFixOne}, {0x16C16C0, 2 * kFixOne}, {0x1000000, kFixOne}};

int SectionCount(const VehicleDcb& tower) {
    return tower.def ? std::min<int>(tower.def->husk_sub_parts, tower.section_damage.size()) : 0;
}

uint32_t SectionsBelow(int section) { return section >= 32 ? ~0u : PartBit(section) - 1; }

Placement WayOfLastHit(const VehicleDcb& tower) { return {{}, tower.struck_yaw, tower.struck_pitch}; }

void Wear(VehicleDcb& tower, const ObjectHit& hit) {
    if (hit.part <= 0 || hit.part >= SectionCount(tower) || (tower.hidden_parts & PartBit(hit.part))) return;
    uint8_t& damage = tower.section_damage[hit.part];
    damage = static_cast<uint8_t>(std::clamp(damage + hit.damage, 0, UINT8_MAX));
    if (damage <= kSectionStrength) return;
    towr_BreakSection(tower, hit.part, WayOfLastHit(tower));
    tower.flags.Set(DcbFlag::kHusk);
    server_SendPlayerState(tower, hit.part);
}

// Rounds do no damage on a client: it is the host that says what breaks off, and at last that the tower counts as down.
// Sections may stand even then.
void ObeyHost(VehicleDcb& tower, int32_t section) {
    if (section == kWholeObject) return tower.flags.Set({DcbFlag::kDead, DcbFlag::kHusk});
    if (section < 1) return;
    const uint32_t falling = SectionsBelow(SectionCount(tower)) & ~SectionsBelow(section) & ~tower.hidden_parts;
    if (falling != 0) towr_BreakSection(tower, section, WayOfLastHit(tower));
    tower.flags.Set(DcbFlag::kHusk);
}

bool IsDown(const VehicleDcb& tower) {
    for (int section = 1; section < SectionCount(tower); ++section) {
        // A section at exactly its strength counts as down, though it still stands, on purpose.
        if (tower.section_damage[section] < kSectionStrength && !(tower.hidden_parts & PartBit(section))) return false;
    }
    return SectionCount(tower) > 0;
}

VehicleDcb* MakePiece(DCB& tower, int section) {
    DCB plan = {.type_index = tower.type_index,
                .flags = {DcbFlag::kDead, DcbFlag::kHusk},
                .def = tower.def,
                .move_fn = towr_Topple};
    plan.loc = tower.loc;
    plan.loc.pos = dcb_PartCentre(tower, section);
    plan.prev_loc = plan.loc;
    plan.own_scale = tower.own_scale;
    plan.graphic = tower.graphic;
    plan.bound_radius = tower.bound_radius;
    plan.sphere_centre = tower.sphere_centre;
    plan.sphere_radius = tower.sphere_radius;
    plan.hit_points = kPieceHitPoints;
    plan.player_no = kNoPlayer;
    plan.hidden_parts = tower.hidden_parts | SectionsBelow(section);

    VehicleDcb* piece = AsVehicle(dcb_Clone(plan));
    if (piece) piece->first_part = static_cast<uint8_t>(section);
    return piece;
}

void Throw(VehicleDcb& piece, const Placement& hit) {
    const int sections = std::popcount(SectionsBelow(SectionCount(piece)) & ~piece.hidden_parts);
    const Launch& launch = kLaunches[std::clamp<int>(sections, 1, std::size(kLaunches)) - 1];
    piece.tilt_offset = launch.tumble;
    piece.vel = math_DirFromAngles({{}, hit.yaw + math_Degrees(math_Rand16B() % 20 - 10), hit.pitch, 0}, launch.speed);
    if (math_Rand16B() & 1) piece.tower_state |= kSpinsBack;
}

int32_t HeightOf(const VehicleDcb& piece) {
    const std::span<const GpmCObject> parts =
        piece.graphic ? piece.graphic->collision.objects : std::span<const GpmCObject>();
    int32_t height = 0;
    for (int part = piece.first_part; part < std::min<int>(SectionCount(piece), parts.size()); ++part) {
        if (!(piece.hidden_parts & PartBit(part))) height += parts[part].box.max.z - parts[part].box.min.z;
    }
    return height;
}

int32_t GroundUnder(FixVec3 point) { return polytrn_GetHeight(point.x, point.y) + kAboveGround; }

FixVec3 PointUp(const DCB& piece, int32_t height) {
    return math_TransformPoint(dcb_BuildMatrix(piece), {0, 0, height});
}

void RaiseDust(DCB& piece, FixVec3 at) { ptl_SpawnEffectAt(at, piece.def->effects.death.effect, &piece); }

void Tumble(VehicleDcb& piece) {
    piece.loc.yaw += piece.tower_state & kSpinsBack ? -kSpin : kSpin;
    if (piece.tower_state & kTopDown) return;
    piece.tilt_speed += piece.loc.pitch > kQuarterTurn ? -kTiltGain : kTiltGain;
    piece.loc.pitch += piece.tilt_offset + piece.tilt_speed;
}

void Bounce(DCB& piece, int32_t slowing) {
    piece.vel = {piece.vel.x / slowing, piece.vel.y / slowing, -piece.vel.z >> 3};
    ++piece.bounces;
}

// True when it is on the ground.
bool DropFoot(VehicleDcb& piece) {
    const bool drags = piece.tower_state & (kFootDown | kTopDown);
    if (drags) piece.vel = {piece.vel.x / 2, piece.vel.y / 2, std::max(piece.vel.z, 0)};

    const int32_t ground = GroundUnder(piece.loc.pos);
    if (piece.loc.pos.z + piece.vel.z > ground && !(drags && piece.vel.z == 0)) {
        piece.loc.pos += piece.vel;
        piece.vel.z -= kGravity;
        return false;
    }
    if (piece.bounces == 0) Bounce(piece, 4);
    piece.loc.pos.z = ground;
    if (!(piece.tower_state & kFootDown)) RaiseDust(piece, piece.loc.pos);
    return true;
}

// From here on `tilt_offset` is the height that the dust has reached, and `tilt_speed` the one where it ends.
void SpreadDust(DCB& object) {
    VehicleDcb& piece = *AsVehicle(&object);
    piece.flags.Set(DcbFlag::kStatic);
    dcb_UpdateWorldMatrix(piece);
    RaiseDust(piece, PointUp(piece, std::min(piece.tilt_offset, piece.tilt_speed)));
    if (piece.tilt_offset >= piece.tilt_speed) piece.move_fn = nullptr;
    piece.tilt_offset += kDustSpacing;
}

void Settle(VehicleDcb& piece, FixVec3 top, int32_t height) {
    // A pitch raises the nose, and so lays the top down behind.
    const FixVec3 along = top - piece.loc.pos;
    piece.loc = piece.prev_loc = {piece.loc.pos, math_Bearing(-along), kQuarterTurn - math_Elevation(along), 0};
    for (int32_t up = height / 2; up > 0; up -= kDustSpacing) RaiseDust(piece, PointUp(piece, up));
    piece.vel = {};
    piece.tilt_offset = height / 2;
    piece.tilt_speed = height;
    piece.move_fn = SpreadDust;
}

void DropTop(VehicleDcb& piece, bool foot_down) {
    const int32_t height = HeightOf(piece);
    FixVec3 top = PointUp(piece, height);
    piece.tower_state &= ~(kFootDown | kTopDown);
    if (top.z >= GroundUnder(top) && height > 0) {
        if (foot_down) piece.tower_state |= kFootDown;
        return;
    }
    top.z = GroundUnder(top);
    RaiseDust(piece, top);
    piece.tilt_speed = 0;
    if (foot_down) return Settle(piece, top, height);
    if (piece.bounces != 0) {
        piece.tower_state |= kTopDown;
        return;
    }
    Bounce(piece, 2);
    piece.tilt_offset = -math_MulFixRound(piece.tilt_offset, kRebound);
}

}  // namespace

void towr_Think(DCB& object, ThinkEvent event, const ObjectHit& hit) {
    VehicleDcb* tower = dcb_RequireVehicle(object);
    if (!tower || !tower->def) return;
    const bool was_down = tower->flags.Has(DcbFlag::kDead);
    tower->think_timer = was_down ? kFallenThinkTicks : kStandingThinkTicks;
    if (was_down) return;
    if (hit.round) {
        tower->struck_yaw = hit.round->loc.yaw;
        tower->struck_pitch = hit.round->loc.pitch;
    }
    if (!NetGame.is_host && event == ThinkEvent::kDestroyed) return ObeyHost(*tower, hit.part);
    if (NetGame.is_host && event == ThinkEvent::kRoundHit) Wear(*tower, hit);

    // Its sections are its strength: its hit points only let rounds do their damage.
    tower->hit_points = kStandingHitPoints;
    if (IsDown(*tower)) {
        server_SendPlayerState(*tower, kWholeObject);
        tower->flags.Set(DcbFlag::kDead);
        tower->hit_points = 0;
        tower->think_timer = kFallenThinkTicks;
    }
    if (tower->def->sounds.has_shots) worldobj_SelectStateValues(*tower, event, hit);
}

void towr_BreakSection(DCB& object, int section, const Placement& hit) {
    VehicleDcb* tower = dcb_RequireVehicle(object);
    if (!tower || section < 0 || section >= SectionCount(*tower)) return;
    if (VehicleDcb* piece = MakePiece(*tower, section)) {
        ptl_SpawnEffect({.name = "Effect_FlashPop", .position = piece->loc.pos});
        Throw(*piece, hit);
        collide_SortObjects();
    }
    tower->hidden_parts |= SectionsBelow(SectionCount(*tower)) & ~SectionsBelow(section);
    worldobj_RepaintGround(*tower);
}

void towr_Topple(DCB& object) {
    VehicleDcb* piece = dcb_RequireVehicle(object);
    if (!piece || !piece->def) return;
    piece->prev_loc = piece->loc;
    Tumble(*piece);
    DropTop(*piece, DropFoot(*piece));
    piece->mat = dcb_BuildMatrix(*piece);
    collide_SortObjects();
}
