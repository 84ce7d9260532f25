// characters/soldier/net_state.cpp
#include "characters/soldier/net_state.h"

#include "characters/soldier.h"
#include "characters/soldier/body.h"
#include "characters/soldier/steps.h"
#include "code/dcb_pool.h"
#include "code/netstream.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "code/seats/seats.h"
#include "code/weapons/weapondef.h"
#include "core/state.h"
#include "mission/placement_rec.h"
#include "netgame/client.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/packed_value.h"
#include "server/host.h"
#include "server/players.h"
#include "server/targets.h"
#include "weapons/hull_traces.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr int32_t kAimReach = 0x1FFFFFE0;  // just under 45 degrees
constexpr int32_t kHandWeaponCategories = 11;
constexpr uint8_t kReloads = 0x80;  // in PlayerWorldState::health_and_class
constexpr uint8_t kReloadSeenTicks = 32;

// Of the low byte of `flags`.
constexpr FlagSet<DcbFlag> kTakenByOthers = FlagSet<DcbFlag>::FromBits(0xFF & ~static_cast<uint32_t>(kDead));
constexpr FlagSet<DcbFlag> kTakenByHimself = {kHidden, kParachuteOpen, kOnGuard, kHoldsHeight};
constexpr FlagSet<DcbFlag> kTakenByTheHost = {kNightVision, kBinoculars, kWeaponRaised};
constexpr FlagSet<Control> kSentControls = FlagSet<Control>::FromBits(0xFF);

// Shares of his hit points, 16.16, at which the bands begin.
constexpr int32_t kBandLimits[] = {0, 0x6FFF, 0xC000, kFixOne};
constexpr int kBestBand = 2;

enum class GunUse : uint8_t { kNone = 0, kOwnWeapon = 1, kVehiclesWeapon = 2 };

// The records, as they lie in a message.
#pragma pack(push, 1)
struct PackedPlace {
    DcbHandle carrier;
    uint16_t x, y, z;  // in the carrier's frame, or else from the message's reference point
    uint8_t yaw;
};

struct TrooperState {
    uint8_t seat;
    PackedPlace place;
    uint8_t flags;
    uint8_t aim_yaw, pitch;
    uint8_t action;
};

struct PlayerWorldState {
    uint8_t seat;
    GunUse gun_use;
    PackedPlace place;
    uint8_t pitch;
    uint8_t controls, flags;
    uint8_t action, action_ticks;
    uint8_t weapon_index;
    uint8_t health_and_class;
};

struct OwnState {
    DcbHandle parent;
    int32_t x, y, z;
    uint16_t yaw, pitch;
    int8_t lift;
    uint8_t controls, flags;
    std::array<int8_t, 3> axes;
    uint8_t weapon_index;
    std::array<uint8_t, 2> timing;
    struct {
        uint16_t handle, score;
    } targets[kRankedTargets];
    uint16_t lock;  // what his missiles fly at: its handle and 1, and so 0 for none
};
#pragma pack(pop)
static_assert(sizeof(TrooperState) == 14 && sizeof(PlayerWorldState) == 18 && sizeof(OwnState) == 45);

template <class Record>
bool Write(StateStream& stream, const Record& record) {
    stream.out.Append({reinterpret_cast<const uint8_t*>(&record), sizeof record});
    return stream.out.Ok();
}

template <class Record>
Record Read(StateStream& stream) {
    Record record = {};
    const ByteSpan bytes = stream.in.Take(std::min(stream.in.Left(), sizeof record));
    std::ranges::copy(bytes, reinterpret_cast<uint8_t*>(&record));
    stream.in.Skip(sizeof record - bytes.size());  // which notes the overrun
    return record;
}

uint8_t CutAngle(int32_t angle) { return static_cast<uint8_t>(angle >> 24); }
uint8_t RoundedAngle(int32_t angle) { return CutAngle(angle + 0x800000); }
int32_t AngleOf(uint8_t byte) { return byte << 24; }
int32_t AngleOf(uint16_t word) { return word << 16; }

template <class Flag>
void Take(FlagSet<Flag>& word, uint8_t received, FlagSet<Flag> which) {
    word = FlagSet<Flag>::FromBits((word.Bits() & ~which.Bits()) | (received & which.Bits()));
}

bool IsFor(const StateStream& stream, StateMode mode, int8_t kind) {
    return stream.mode == mode && stream.kind == kind;
}

// People carry nobody.
DCB* CarrierOf(DcbHandle handle) {
    DCB* carrier = dcb_FromHandle(handle);
    return AsPerson(carrier) ? nullptr : carrier;
}

DCB* LiveObject(DcbHandle handle) {
    DCB* object = dcb_FromHandle(handle);
    return object && object->def ? object : nullptr;
}

// The host describes a soldier

PackedPlace PackPlace(const DCB& soldier, int32_t yaw, uint8_t (*pack_angle)(int32_t), FixVec3 reference) {
    const DCB* carrier = soldier.controlled ? soldier.controlled : soldier.parent;
    const Placement place =
        carrier ? dcb_WorldToLocal({soldier.loc.pos, yaw}, carrier->loc) : Placement{soldier.loc.pos - reference, yaw};
    return {dcb_GetHandle(carrier), net_PackValue16(place.pos.x), net_PackValue16(place.pos.y),
            net_PackValue16(place.pos.z), pack_angle(place.yaw)};
}

uint8_t ControlsOf(const PersonDcb& soldier) {
    FlagSet<Control> controls = soldier.control_bits;
    if (player_HasJustJumped(soldier)) controls.Set(Control::kJump);  // one report of a short press may get lost
    return static_cast<uint8_t>(controls.Bits());
}

uint8_t SeatOf(const DCB& soldier) { return soldier.controlled ? soldier.seat : 0; }

uint8_t ComingAction(const DCB& soldier) {
    return static_cast<uint8_t>(soldier.anim_queued != kAnimReset ? soldier.anim_queued : soldier.anim_request);
}

uint8_t TicksIntoAction(const DCB& soldier) {
    if (!soldier.anim_main) return 0;
    const BonePlayer& player = soldier.anim_main->player;
    const bool blending = player.IsBlending();
    const float done = blending ? player.weight : player.current.phase;
    const float step = blending ? player.weight_step : player.current.step;
    return step > 0 ? static_cast<uint8_t>(std::clamp(done / step, 0.0f, 255.0f)) : 0;
}

// The gun that he mans, when it can fire its vehicle's weapon in place of its own.
VehicleDcb* SwitchableGun(DCB& soldier) {
    VehicleDcb* gun = AsVehicle(soldier.controlled);
    return gun && dcb_IsEWeapCarrier(*gun) && gun->gun_role.Has(GunRole::kServesGunner) ? gun : nullptr;
}

GunUse GunUseOf(DCB& soldier) {
    const VehicleDcb* gun = SwitchableGun(soldier);
    if (!gun) return GunUse::kNone;
    return gun->gun_mode.Has(GunMode::kUseParentWeapon) ? GunUse::kVehiclesWeapon : GunUse::kOwnWeapon;
}

TrooperState DescribeTrooper(const PersonDcb& soldier, FixVec3 reference) {
    int32_t aim_yaw = soldier.aim_yaw;
    math_KeepNear(aim_yaw, soldier.loc.yaw, kAimReach);
    return {.seat = SeatOf(soldier),
            .place = PackPlace(soldier, soldier.heading, RoundedAngle, reference),
            .flags = static_cast<uint8_t>(soldier.flags.Bits()),
            .aim_yaw = RoundedAngle(aim_yaw),
            .pitch = RoundedAngle(soldier.target_pitch),
            .action = ComingAction(soldier)};
}

PlayerWorldState DescribePlayer(PersonDcb& soldier, FixVec3 reference) {
    return {.seat = SeatOf(soldier),
            .gun_use = GunUseOf(soldier),
            .place = PackPlace(soldier, soldier.loc.yaw, CutAngle, reference),
            .pitch = RoundedAngle(soldier.loc.pitch),
            .controls = ControlsOf(soldier),
            .flags = static_cast<uint8_t>(soldier.flags.Bits()),
            .action = ComingAction(soldier),
            .action_ticks = TicksIntoAction(soldier),
            .weapon_index = soldier.weapon_index,
            .health_and_class =
                static_cast<uint8_t>(soldier_PackHealthClass(&soldier) | (soldier.reload_ticks > 0 ? kReloads : 0))};
}

// A client follows it

struct Arrival {
    Placement loc;
    bool changed_seat;
};

// Nothing when the carrier is not known here yet: the host is asked for it, and a later state will do.
std::optional<Arrival> FollowPlace(PersonDcb& soldier, PackedPlace place, uint8_t seat, int32_t pitch,
                                   FixVec3 reference) {
    DCB* carrier = CarrierOf(place.carrier);
    if (carrier && !carrier->def) {
        net_SendToHost(ClientRequestObject{.object = place.carrier});
        return {};
    }

    const FixVec3 offset = {net_UnpackValue16(place.x), net_UnpackValue16(place.y), net_UnpackValue16(place.z)};
    const Placement loc = carrier ? dcb_LocalToWorld({offset, AngleOf(place.yaw), pitch}, carrier->loc)
                                  : Placement{reference + offset, AngleOf(place.yaw), pitch};
    soldier.net_target = loc.pos;
    soldier.net_yaw = loc.yaw;
    soldier.net_pitch = loc.pitch;
    soldier.net_tick = 0;

    const bool changed_seat = seat_SwitchRequest(soldier, seat, carrier);
    soldier.parent = soldier.controlled ? soldier.controlled->parent : carrier;
    return Arrival{loc, changed_seat};
}

// True when he has begun the action now.
bool FollowLife(PersonDcb& soldier, uint8_t flags, int32_t action, const Placement& loc) {
    if (FlagSet<DcbFlag>::FromBits(flags).Has(kDead)) {
        soldier.hit_points = 0;
        if (soldier_IsDead(soldier)) {
            soldier_SetAction(soldier, action);
        } else {
            soldier.death_action = action;
        }
        return false;
    }
    if (!soldier_IsDead(soldier)) return !player_IsLocal(soldier) && soldier_AskAction(soldier, action);

    soldier.loc = loc;
    soldier_Reset(soldier);
    soldier_SetAction(soldier, action);
    if (player_IsLocal(soldier)) client_ResetView();
    return false;
}

void FollowGunUse(PersonDcb& soldier, GunUse use) {
    VehicleDcb* gun = SwitchableGun(soldier);
    if (!gun) return;
    VehicleDcb* vehicle = AsVehicle(gun->parent);
    if (use == GunUse::kOwnWeapon) {
        gun->gun_mode.Clear(GunMode::kUseParentWeapon);
        soldier.cur_slot = &gun->gun_slot;
    } else if (use == GunUse::kVehiclesWeapon && vehicle && dcb_IsVehicle(*vehicle) &&
               dcb_HasAttrib(*vehicle, ItemAttrib::kEWeap)) {
        gun->gun_mode.Set(GunMode::kUseParentWeapon);
        soldier.cur_slot = &vehicle->veh_slot;
    }
}

void FollowOtherPlayer(PersonDcb& soldier, const PlayerWorldState& state) {
    soldier_UnpackHealthClass(state.health_and_class, &soldier);
    // The band of the dead is that of the badly hurt, and must not bring them back.
    if (FlagSet<DcbFlag>::FromBits(state.flags).Has(kDead)) soldier.hit_points = 0;

    Take(soldier.control_bits, state.controls, kSentControls);
    soldier.control_bits.SetIf(anim_Flags(state.action).Has(AnimFlag::kCrouched), Control::kCrouch);
    soldier.control_bits.SetIf(anim_Flags(state.action).Has(AnimFlag::kProne), Control::kProne);
    soldier.weapon_index = state.weapon_index;
    soldier.weapon_rec = wpn_GetRecord(state.weapon_index);
    soldier.reload_ticks = state.health_and_class & kReloads ? kReloadSeenTicks : 0;
}

void FollowTrooper(PersonDcb& soldier, const TrooperState& state, FixVec3 reference) {
    const std::optional<Arrival> arrival = FollowPlace(soldier, state.place, state.seat, 0, reference);
    if (!arrival) return;
    FollowLife(soldier, state.flags, anim_ValidAction(state.action), arrival->loc);
    Take(soldier.flags, state.flags, kTakenByOthers);
    soldier.heading = arrival->loc.yaw;
    soldier.aim_yaw = AngleOf(state.aim_yaw);
    soldier.target_pitch = AngleOf(state.pitch);
}

void FollowPlayer(PersonDcb& soldier, const PlayerWorldState& state, FixVec3 reference) {
    const std::optional<Arrival> arrival =
        FollowPlace(soldier, state.place, state.seat, AngleOf(state.pitch), reference);
    if (!arrival) return;
    const bool local = player_IsLocal(soldier);
    if (local && arrival->changed_seat) soldier.loc.pos = arrival->loc.pos;
    FollowGunUse(soldier, state.gun_use);

    if (FollowLife(soldier, state.flags, anim_ValidAction(state.action), arrival->loc)) {
        soldier.anim_start_offset = state.action_ticks;
    }
    if (!local) {
        FollowOtherPlayer(soldier, state);
    } else if (!FlagSet<DcbFlag>::FromBits(state.flags).Has(kDead)) {
        soldier.hit_points = std::max<int16_t>(soldier.hit_points, 1);  // only the host says when he dies
    }
    soldier.char_class = state.health_and_class & 0xF;
    dcb_DressForClass(soldier);
    Take(soldier.flags, state.flags, local ? kTakenByHimself : kTakenByOthers);
}

// A client describes its own soldier, and the host follows

OwnState DescribeOwn(const PersonDcb& soldier) {
    const Placement place = soldier.parent ? dcb_WorldToLocal(soldier.loc, soldier.parent->loc) : soldier.loc;
    const auto figure = [](int32_t value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); };
    OwnState state = {.parent = dcb_GetHandle(soldier.parent),
                      .x = place.pos.x,
                      .y = place.pos.y,
                      .z = place.pos.z,
                      .yaw = static_cast<uint16_t>(place.yaw >> 16),
                      .pitch = static_cast<uint16_t>(soldier.loc.pitch >> 16),
                      .lift = soldier.ctrl_lift,
                      .controls = ControlsOf(soldier),
                      .flags = static_cast<uint8_t>(soldier.flags.Bits()),
                      .axes = soldier.ctrl_extra,
                      .weapon_index = soldier.weapon_index,
                      .timing = {figure(LoopStats.frames_per_second), figure(LoopStats.tick_load)},
                      .lock = static_cast<uint16_t>(
                          dcb_GetHandle(soldier.placement_rec ? soldier.placement_rec->lock_target : nullptr) + 1)};
    for (int i = 0; const RankedTarget& target : obj_RankTargetsInView(soldier))
        state.targets[i++] = {target.handle, target.score};
    return state;
}

void FollowOwnersPlace(PersonDcb& soldier, const OwnState& state) {
    Placement loc = {{state.x, state.y, state.z}, AngleOf(state.yaw), AngleOf(state.pitch)};
    if (const DCB* parent = CarrierOf(state.parent); parent && parent->def) loc = dcb_LocalToWorld(loc, parent->loc);

    soldier.net_target = loc.pos;
    soldier.loc.yaw = soldier.net_yaw = loc.yaw;
    soldier.loc.pitch = soldier.net_pitch = loc.pitch;
    soldier.net_roll = soldier.loc.roll;
    soldier.net_tick = 0;
    if (soldier.flags.Has(kHidden)) soldier.loc.pos = loc.pos;  // a spectator flies where he likes
}

constexpr int32_t kStep = 3 * kFixOne / 8;

// On something that is as much higher than what he stands on here.
bool CouldStandAt(const PersonDcb& soldier, FixVec3 goal) {
    constexpr int32_t kDeepestFloor = 2 * kFixOne;
    const FixVec3 way = goal - soldier.loc.pos;
    const int32_t floor = objhull_DropTest2(soldier, {}, kDeepestFloor);
    const int32_t climb = objhull_DropTest2(soldier, way, kDeepestFloor) - floor;
    return math_Abs(climb - way.z) < kStep && floor > soldier.loc.pos.z - kDeepestFloor;
}

bool IsFree(const PersonDcb& soldier, FixVec3 from, FixVec3 to) {
    return objhull_RangeTest(from, &soldier, to).point == to;
}

// Up and then across.
bool CouldHaveJumpedTo(const PersonDcb& soldier, FixVec3 goal) {
    const FixVec3 above = {soldier.loc.pos.x, soldier.loc.pos.y, goal.z};
    return CouldStandAt(soldier, goal) && IsFree(soldier, soldier.loc.pos, above) && IsFree(soldier, above, goal);
}

// He may stand on something that his soldier here has jumped short of: then nobody else would see him there, and he
// would be drawn down again.
void FollowMissedJump(PersonDcb& soldier, SrvPlayer& player) {
    constexpr uint32_t kTicksToLand = 50;
    constexpr int32_t kHighestJump = 5 * kFixOne / 4, kNear = 2 * kFixOne;
    const FixVec3 way = soldier.net_target - soldier.loc.pos;
    const bool stands_higher = !soldier.controlled && !soldier.control_bits.Has(Control::kMoving) && way.z > kStep &&
                               way.z < kHighestJump && math_FlatLength(way) < kNear;
    if (stands_higher && gameTick - player.stood_level_at < kTicksToLand) return;
    player.stood_level_at = gameTick;
    if (stands_higher && CouldHaveJumpedTo(soldier, soldier.net_target)) soldier.loc.pos = soldier.net_target;
}

// While the host hears nothing of him, it runs him on with his last keys. Where he says that he has run instead counts,
// when he can have run there and nothing stands in his way.
void FollowWayInSilence(PersonDcb& soldier, SrvPlayer& player, int32_t silent_ticks) {
    constexpr int32_t kShortest = 15, kLongest = 75;  // after a second he stands still until the line is back
    constexpr int32_t kFastest = math_Metres(4.5) / kTicksPerSecond;
    constexpr FixVec3 kKnees = {0, 0, kFixOne / 2};
    const FixVec3 from = std::exchange(player.heard_at, soldier.loc.pos), told = soldier.net_target;
    if (silent_ticks < kShortest || soldier.controlled) return;
    const int32_t farthest = std::min(silent_ticks, kLongest) * kFastest;
    const int32_t guessed = math_Distance(from, soldier.loc.pos), ran = math_Distance(from, told);
    if (std::max(guessed, ran) < farthest && CouldStandAt(soldier, told) &&
        IsFree(soldier, from + kKnees, told + kKnees) && soldier_MayBeCorrected(soldier, std::max(ran - guessed, 0)))
        player.heard_at = soldier.loc.pos = told;
}

// What his missiles may fly at: before him, and in plain sight when he begins to lock on it. A tank may show no more
// than its turret.
DCB* LockOfOwner(PersonDcb& soldier, DcbHandle handle) {
    DCB* target = LiveObject(handle);
    if (!target || !soldier.placement_rec) return nullptr;
    const FixVec3 eye = soldier_Eye(soldier);
    if (math_AngleBetween(math_Bearing(target->loc.pos - eye), soldier.loc.yaw) > kQuarterTurn) return nullptr;
    if (soldier.placement_rec->lock_target == target) return target;
    const auto sees = [&](FixVec3 point) { return los_TraceFrom({eye, &soldier}, {point, target}, 0); };
    const FixVec3 top = target->loc.pos + FixVec3{0, 0, target->bound_radius / 2};
    return sees(dcb_GetViewPoint(*target)) || sees(top) ? target : nullptr;
}

void FollowOwner(PersonDcb& soldier, const OwnState& state, SrvPlayer& player) {
    Take(soldier.control_bits, state.controls, kSentControls);
    Take(soldier.flags, state.flags, kTakenByTheHost);
    soldier.ctrl_extra = state.axes;
    if (soldier.placement_rec)
        soldier.placement_rec->lock_target = LockOfOwner(soldier, static_cast<DcbHandle>(state.lock - 1));
    soldier.ctrl_lift = state.lift;
    player.timing = state.timing;
    for (int i = 0; i < kRankedTargets; ++i) player.targets[i] = {state.targets[i].handle, state.targets[i].score};

    if (soldier_IsDead(soldier) || Server.mission_ended || Server.start_delay > 0) return;
    if (!player.IsInGame()) return;
    // Until he hears of his new life, he tells where his body lay and how it faced.
    if (FlagSet<DcbFlag>::FromBits(state.flags).Has(kDead)) return;
    const int32_t silent_ticks = soldier.net_tick;
    FollowOwnersPlace(soldier, state);
    FollowMissedJump(soldier, player);
    FollowWayInSilence(soldier, player, silent_ticks);
    const WeaponDef* weapon = wpn_GetRecord(state.weapon_index);
    if (weapon && weapon->category < kHandWeaponCategories) soldier.weapon_index = state.weapon_index;
}

bool MayDescribe(const StateStream& stream) {
    return IsFor(stream, StateMode::kHostWrites, kSoldierWorldState) && NetGame.is_host && stream.object.placement_rec;
}

}  // namespace

bool soldier_NetSyncPlyr(StateStream& stream) {
    PersonDcb* soldier = AsPerson(&stream.object);
    if (!soldier) return false;
    if (MayDescribe(stream)) return Write(stream, DescribePlayer(*soldier, stream.reference));
    if (IsFor(stream, StateMode::kClientWrites, kSoldierOwnState)) return Write(stream, DescribeOwn(*soldier));

    if (IsFor(stream, StateMode::kClientReads, kSoldierWorldState)) {
        const auto state = Read<PlayerWorldState>(stream);
        if (soldier->def) FollowPlayer(*soldier, state, stream.reference);
        return true;
    }
    if (IsFor(stream, StateMode::kHostReads, kSoldierOwnState)) {
        const auto state = Read<OwnState>(stream);
        if (SrvPlayer* player = server_FindPlayerByObject(*soldier)) FollowOwner(*soldier, state, *player);
        return true;
    }
    return false;
}

bool soldier_NetSyncOrg(StateStream& stream) {
    PersonDcb* soldier = AsPerson(&stream.object);
    if (!soldier) return false;
    if (MayDescribe(stream)) return Write(stream, DescribeTrooper(*soldier, stream.reference));
    if (!IsFor(stream, StateMode::kClientReads, kSoldierWorldState)) return false;
    FollowTrooper(*soldier, Read<TrooperState>(stream), stream.reference);
    return true;
}

uint8_t soldier_PackHealthClass(const DCB* soldier) {
    int band = kBestBand;
    if (soldier && soldier->def) {
        const int32_t share = math_DivFix(soldier->hit_points, std::max<int32_t>(soldier->def->hit_points, 1));
        while (band > 0 && share <= kBandLimits[band]) --band;
    }
    return static_cast<uint8_t>(band << 4 | (soldier ? soldier->char_class & 0xF : 0));
}

void soldier_UnpackHealthClass(uint8_t packed, DCB* soldier) {
    if (!soldier) return;
    soldier->char_class = packed & 0xF;
    const int band = (packed >> 4 & 3) % (kBestBand + 1);
    const auto points = [&](int limit) { return math_MulFixRound(soldier->def->hit_points, kBandLimits[limit]); };
    soldier->hit_points = static_cast<int16_t>(soldier->def ? std::max((points(band) + points(band + 1)) >> 1, 1) : 1);
}
