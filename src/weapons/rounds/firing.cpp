// weapons/rounds/firing.cpp
//
// From a shot to its rounds. Every machine runs this for every shot, and must come to the same rounds.
#include <bit>
#include <numbers>

#include "code/items/itemdef.h"
#include "code/weapons/placed_charges.h"
#include "code/weapons/weapondef.h"
#include "core/random.h"
#include "effects/trails.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "platform/time.h"
#include "render/lights/lights.h"
#include "server/targets.h"
#include "session/game_record.h"
#include "terrain/sky/env_def.h"
#include "weapons/impacts.h"
#include "weapons/local_player.h"
#include "weapons/ordnance.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds/round_steps.h"

namespace {

// The order of a weapon's "error" and of an ammunition's "recoil".
enum Stance { kProne, kCrouched, kStanding, kAimed };

constexpr int kLastBurstShot = 39;
constexpr int kMaxPellets = 32;
constexpr int32_t kGrainsPerMass = 250;
constexpr uint32_t kHiddenAtMuzzle = 0b11;  // a tracer's tail would reach back past the shooter
constexpr int32_t kNoTracerItem = 1;        // as `type_index`
constexpr int32_t kFragmentLife = 400;
constexpr int kFragmentSpeedShift = 6;

constexpr int kRecoilShift = 18, kRecoilInWaterShift = 20;
constexpr int32_t kRecoilWhenRaised = 0xC000;
constexpr int kMotionErrorShift = 7, kRecoilErrorShift = 8;

constexpr double kRadiansPerStep = 2 * std::numbers::pi / 65536;  // of a 16-bit random number
constexpr float kAnglePerDegreeStep = 182.04443f;

// Only the upper half of an angle travels between machines.
int32_t Coarse(int32_t angle) { return angle & -0x10000; }

int32_t WrapToAngle(float value) { return static_cast<int32_t>(static_cast<int64_t>(value)); }

FixVec3 VelocityAlong(int32_t yaw, int32_t pitch, int32_t speed) {
    const auto exact = [](int32_t angle) {
        const double radians = (angle >> 16) * kRadiansPerStep;
        return SinCos{math_Trunc(std::sin(radians) * kRotOne), math_Trunc(std::cos(radians) * kRotOne)};
    };
    const SinCos y = exact(yaw), p = exact(pitch);
    return {math_MulRot(math_MulRot(p.cos, y.cos), speed), math_MulRot(math_MulRot(p.cos, y.sin), speed),
            math_MulRot(p.sin, speed)};
}

bool IsInWater(const DCB& shooter) {
    return shooter.flags.Has(DcbFlag::kInWater) || env_IsUnderWater(shooter.loc.pos.z + shooter.view_offset.z);
}

Stance StanceOf(const DCB& shooter) {
    if (shooter.controlled) return kCrouched;
    if (IsInWater(shooter) || shooter.flags.HasAny({DcbFlag::kParachuteOpen, DcbFlag::kOnLadder})) return kStanding;
    if (shooter.control_bits.Has(Control::kProne)) return kProne;
    return shooter.control_bits.Has(Control::kCrouch) ? kCrouched : kStanding;
}

void Kick(DCB* shooter, const AMMODEF& ammo) {
    if (!shooter || !dcb_IsPerson(*shooter)) return;
    if (shooter->flags.Has(DcbFlag::kPlayer) && GameRecord.realism.no_weapon_recoil) return;
    const int32_t kick = ammo.recoil[StanceOf(*shooter)] << (IsInWater(*shooter) ? kRecoilInWaterShift : kRecoilShift);
    shooter->recoil += shooter->flags.Has(DcbFlag::kWeaponRaised) ? math_MulFixRound(kick, kRecoilWhenRaised) : kick;
}

void MarkAsHeard(DCB* shooter, const AMMODEF& ammo) {
    if (!shooter || ammo.flags.Has(AmmoFlag::kSilenced)) return;
    shooter->flags.Set(DcbFlag::kHasFired);
    if (PersonDcb* soldier = AsPerson(shooter)) soldier->loud_ticks = kTicksPerSecond;
}

bool CountTracer(const AMMODEF& ammo, const DCB* shooter) {
    bool is_tracer = ammo.tracer_rate != 0;
    if (PlacementRec* record = shooter ? shooter->placement_rec : nullptr; record && is_tracer) {
        if (++record->tracer_count >= ammo.tracer_rate) record->tracer_count = 0;
        is_tracer = record->tracer_count == 0;
    }
    return is_tracer || ammo.flags.Has(AmmoFlag::kForceTracer);
}

bool TracersAreShown(const AMMODEF& ammo) {
    const bool forbidden = NetGame.networked && GameRecord.attributes.Has(GameAttribute::kNoTracers);
    return !forbidden || ammo.flags.Has(AmmoFlag::kForceTracer);
}

Scatter ScatterOf(const FireRequest& request, const AMMODEF& ammo, int32_t round_id) {
    if (request.no_scatter) return {};
    const auto seed = static_cast<int32_t>(rounds_Stir(round_id));
    if (!request.weapon) return rounds_Scatter(ammo.error, seed, 0, ScatterShape::kRound);

    const DCB* shooter = request.shooter;
    if (!shooter || !shooter->flags.Has(DcbFlag::kPlayer) || GameRecord.realism.no_crosshair_spread) return {};
    const WeaponDef& weapon = *request.weapon;
    // Aimed shots scatter alike in all postures, on purpose, though the crosshair tells these apart: "weapon.def" and
    // the fights are made for it.
    const Stance stance = request.aimed ? kAimed : StanceOf(*shooter);
    int32_t amplitude = weapon.error[stance];
    if (const PersonDcb* soldier = AsPerson(shooter))
        amplitude += (soldier->motion_error >> kMotionErrorShift) + (soldier->recoil >> kRecoilErrorShift);
    const bool is_steady = stance == kAimed || stance == kProne;
    return rounds_Scatter(amplitude, seed, is_steady ? weapon.error_up_theta : weapon.error_hip_theta,
                          weapon.Has(WeaponFlag::kUseSpreadTwo) ? ScatterShape::kSpreadTwo : ScatterShape::kRound);
}

// What bullets, pellets and fragments have in common.
void Load(RoundSlot& round, const Placement& muzzle, DCB* shooter, int ammo_index) {
    const AMMODEF& ammo = ammo_GetDef(ammo_index);
    round.loc = {muzzle.pos, muzzle.yaw, muzzle.pitch, 0};
    round.prev_loc = round.loc;
    round.holder = shooter;
    round.ammo_type = ammo_index;
    round.ammo_flags = ammo.flags;
    round.think_timer = round.max_life = ammo.max_age;
    round.radius = ammo.bullet_radius;
    round.mass = math_DivFix(ammo.weight_in_grains, kGrainsPerMass);

    // A cellar lies under the terrain, which must not stop what is fired in it.
    if (shooter && shooter->flags.Has(DcbFlag::kIndoors)) round.ammo_flags.Set(AmmoFlag::kNoCollide);
}

void Launch(RoundSlot& round, const FireRequest& request, const Placement& muzzle) {
    Load(round, muzzle, request.shooter, request.ammo);
    int32_t speed = rounds_PerTick(rounds_AmmoOf(round).velocity);
    if (request.speed_scale != 0 && request.speed_scale != kFullThrow)
        speed = math_MulFixRound(speed, request.speed_scale << 8);
    round.vel = VelocityAlong(muzzle.yaw, muzzle.pitch, speed);
    round.hidden_parts = kHiddenAtMuzzle;
    round.ignore_obj = request.ignore_obj;
    round.attacker_id = request.attacker_id;
    round.team = kNobodysTeam;

    const DCB* shooter = request.shooter;
    if (!shooter) return;
    round.interior_refs = shooter->interior_refs;
    round.cur_slot = shooter->cur_slot;
    round.flags.SetIf(shooter->flags.Has(DcbFlag::kIndoors), DcbFlag::kIndoors);
    if (!placement_Has(*shooter, PlacementFlag::kHostileToAll)) round.team = shooter->team;
}

bool IsOfLocalTeam(const RoundSlot& round) { return LocalPlayer.dcb && LocalPlayer.dcb->team == round.team; }

// The item gives it its model and its class.
void ApplyTracerItem(RoundSlot& round, const AMMODEF& ammo) {
    const bool as_foe = !IsOfLocalTeam(round) && ammo.foe_tracer_item != 0;
    const int32_t item = as_foe ? ammo.foe_tracer_item : ammo.friend_tracer_item;
    if (item == 0) {
        round.type_index = kNoTracerItem;
    } else if (TracersAreShown(ammo)) {
        round.type_index = item;
        item_ApplyToObject(round);
    }
}

void StartTrail(RoundSlot& round, const AMMODEF& ammo) {
    const bool is_own = IsOfLocalTeam(round) || (round.holder && player_IsLocal(*round.holder));
    const int32_t type = is_own ? ammo.friend_tracer_type : ammo.foe_tracer_type;
    if (type != 0 && TracersAreShown(ammo)) round.trail = trail_Alloc(type);
}

void StartGlow(RoundSlot& round, const AmmoLight& glow) {
    if (glow.radius == 0) return;
    const FixVec3 position = round.loc.pos + FixVec3{0, 0, glow.radius / 2};
    round.light = light_Create(glow.radius, position, kLightForever, glow.color, LightMode::kSteady);
    light_SetFlags({}, round.light, LightFlag::kSparesTerrain);
}

// False for ammunition that flies.
bool ActAtOnce(const FireRequest& request, const Placement& muzzle, const AMMODEF& ammo) {
    if (ammo.flags.Has(AmmoFlag::kInstantKillZone)) {
        Placement centre = muzzle;
        centre.pos += request.offset;
        rounds_AddImpactAt(centre, ammo, request.shooter, nullptr, request.attacker_id);
        if (ammo.kz_type == KillZone::kKnife) rounds_KnifeTrace(request, ammo);
        return true;
    }
    if (ammo.flags.Has(AmmoFlag::kDetonateSatchels)) {
        if (request.shooter) objwpn_DetonateSatchels(*request.shooter);
        return true;
    }
    if (!ammo.flags.Has(AmmoFlag::kDesignateTarget)) return false;
    if (const WeaponDef* weapon = request.weapon; request.shooter && !NetGame.IsClient())
        server_TrackFire(weapon ? weapon->splash : 0, *request.shooter, muzzle, weapon ? weapon->designation_time : 0);
    return true;
}

// `spread` turns two random numbers and the slice into a pellet's angles off the muzzle's. They follow from the shot's
// number, which is the first pellet's, as a single round's scatter does.
RoundSlot* FireSpread(const Placement& muzzle, DCB* shooter, int ammo_index, int16_t attacker_id, DCB* ignore_obj,
                      Scatter (*spread)(int32_t first, int32_t second, int32_t slice)) {
    const AMMODEF& ammo = ammo_GetDef(ammo_index);
    RoundSlot* first_pellet = nullptr;
    uint32_t chance = 0;
    for (int left = ammo.spread_count == 0 ? 1 : std::min(ammo.spread_count, kMaxPellets); left > 0; --left) {
        RoundSlot& pellet = rounds_Alloc();
        if (!first_pellet) {
            first_pellet = &pellet;
            chance = rounds_Stir(pellet.net_id);
        }
        Load(pellet, muzzle, shooter, ammo_index);
        pellet.attacker_id = attacker_id;
        pellet.ignore_obj = ignore_obj;
        const int32_t first = math_RandStep(chance), second = math_RandStep(chance);
        const Scatter off = spread(first, second, ammo.kz_half_angle);
        pellet.vel = VelocityAlong(Coarse(muzzle.yaw) + off.yaw, Coarse(muzzle.pitch) + off.pitch,
                                   rounds_PerTick(ammo.velocity));
    }
    return first_pellet;
}

Scatter InCone(int32_t first, int32_t second, int32_t slice) {
    const float radius = static_cast<float>(std::cos(first * kRadiansPerStep / 4)) * static_cast<float>(slice);
    const double around = second * kRadiansPerStep;
    return {WrapToAngle(static_cast<float>(std::sin(around)) * radius),
            WrapToAngle(static_cast<float>(std::cos(around)) * radius)};
}

Scatter InFan(int32_t first, int32_t second, int32_t slice) {
    return {math_MulFixRound(2 * first, slice) - slice, math_MulFixRound(second, slice)};
}

}  // namespace

RoundSlot* rounds_Fire(const FireRequest& request) {
    if (request.ammo < 0 || request.ammo >= std::ssize(ammo_Defs())) return nullptr;
    const AMMODEF& ammo = ammo_GetDef(request.ammo);
    DCB* shooter = request.shooter;

    Placement muzzle = request.loc;
    if (shooter && request.burst_shot != 0)
        muzzle.pitch +=
            server_LookupRoundTable(shooter->weapon_index, std::min<int>(request.burst_shot, kLastBurstShot));
    const bool is_tracer = CountTracer(ammo, shooter);

    if (ActAtOnce(request, muzzle, ammo)) return nullptr;
    if (ammo.flags.Has(AmmoFlag::kClaymore)) return rounds_FireFan(muzzle, shooter, request.ammo, request.attacker_id);
    if (ammo.flags.Has(AmmoFlag::kShotgun)) {
        Kick(shooter, ammo);
        return rounds_FirePellets(muzzle, shooter, request.ammo, request.attacker_id, request.ignore_obj);
    }

    RoundSlot& round = rounds_Alloc();
    const Scatter scatter = ScatterOf(request, ammo, round.net_id);
    muzzle.yaw += scatter.yaw;
    muzzle.pitch += scatter.pitch;
    Launch(round, request, muzzle);

    if (is_tracer) StartTrail(round, ammo);
    ApplyTracerItem(round, ammo);
    if (!is_tracer) round.graphic = nullptr;
    rounds_PlayFlightSound(round);
    StartGlow(round, ammo.light_move);

    MarkAsHeard(shooter, ammo);
    Kick(shooter, ammo);
    return &round;
}

RoundSlot* rounds_FirePellets(const Placement& muzzle, DCB* shooter, int ammo, int16_t attacker_id, DCB* ignore_obj) {
    MarkAsHeard(shooter, ammo_GetDef(ammo));
    return FireSpread(muzzle, shooter, ammo, attacker_id, ignore_obj, InCone);
}

RoundSlot* rounds_FireFan(const Placement& muzzle, DCB* shooter, int ammo, int16_t attacker_id) {
    return FireSpread(muzzle, shooter, ammo, attacker_id, nullptr, InFan);
}

RoundSlot* rounds_FireDirected(const Placement& origin, DCB* owner, int32_t speed) {
    if (rounds_FragmentAmmo == 0) return nullptr;
    RoundSlot& fragment = rounds_Alloc();
    Load(fragment, origin, owner, rounds_FragmentAmmo);
    fragment.vel = VelocityAlong(origin.yaw, origin.pitch, speed >> kFragmentSpeedShift);
    fragment.ammo_flags = AmmoFlag::kShrapnel;
    fragment.ammo_flags.SetIf(owner && owner->flags.Has(DcbFlag::kIndoors), AmmoFlag::kNoCollide);
    fragment.think_timer = fragment.max_life = kFragmentLife;
    fragment.radius = 0;
    return &fragment;
}

Scatter rounds_Scatter(int32_t amplitude, int32_t seed, int32_t pitch_amplitude, ScatterShape shape) {
    if (amplitude == 0) return {};

    const auto stir = [](uint32_t hash) { return static_cast<int32_t>(hash) < 0 ? hash + 0x1ABB09 : hash; };
    const uint64_t square = int64_t{seed} * seed;
    const uint32_t high = std::rotr((static_cast<uint32_t>(square >> 32) ^ 0xCC1CDC1D) + 0xC11ABB09, 16);
    const uint32_t hash = stir(std::rotl(static_cast<uint32_t>(square) - seed + high, 18));
    const int32_t first = hash >> 8 & 0xFFFF, second = stir(std::rotl(hash, 12)) & 0xFFFF;

    const auto offset = [](double around, int32_t degrees, double out) {
        return WrapToAngle(static_cast<float>(around) * static_cast<float>(degrees) * kAnglePerDegreeStep *
                           static_cast<float>(out));
    };
    const double theta = first * kRadiansPerStep;
    if (shape == ScatterShape::kRound) {
        const double out = std::cos(second * kRadiansPerStep / 4);
        return {offset(std::sin(theta), amplitude, out),
                offset(std::cos(theta), pitch_amplitude != 0 ? pitch_amplitude : amplitude, out)};
    }
    // One number gives both the angle and the distance, on purpose.
    const int32_t yaw = offset(std::cos(theta), amplitude, first / 65536.0);
    if (pitch_amplitude == 0) return {yaw, offset(std::sin(theta), amplitude, first / 65536.0)};
    return {yaw, offset(std::sin(second * kRadiansPerStep), pitch_amplitude, second / 65536.0)};
}

void rounds_InitProbe(const FireRequest& request, RoundProbe& probe) {
    probe = {};
    Launch(probe.round, request, request.loc);
    ApplyTracerItem(probe.round, rounds_AmmoOf(probe.round));
    if (probe.round.move_fn != ord_MoveShell) return;

    // The first step fetches the code; the second tells what one costs.
    ord_PreviewShell(probe.round);
    const uint64_t start = pl_PerfCounter();
    ord_PreviewShell(probe.round);
    probe.step_time = static_cast<int64_t>(pl_PerfCounter() - start);
}

void rounds_RunProbe(int64_t& budget, RoundProbe& probe) {
    RoundSlot& shell = probe.round;
    while (shell.move_fn == ord_MoveShell && budget > 0) {
        dcb_FallStep(shell);
        if (shell.think_timer <= 0) break;
        --shell.think_timer;
        budget -= probe.step_time;
    }
    shell.think_timer = 0;
}
