// characters/camera/chase_camera.cpp
//
// What the camera follows, and the choice among its views. The views themselves have files of their own.
#include "characters/chase_camera.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "audio/sound_banks.h"
#include "characters/camera/views.h"
#include "characters/soldier/body.h"
#include "code/dcb.h"
#include "netgame/net_game.h"
#include "session/game_flags.h"
#include "session/game_record.h"
#include "session/session.h"
#include "session/spectator.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"

namespace {

constexpr int32_t kUsualDistance = 3 * kFixOne;
constexpr int32_t kUsualOrbitPitch = 0x4000000;
constexpr int32_t kOrbitStep = 0x1000000;

// From a fallen player the camera jumps back, then closes in: fast at first.
constexpr int32_t kFallenDistance = 10 * kFixOne, kSlowsDownAt = 7 * kFixOne;

constexpr int32_t kFixedPointDistance = 6 * kFixOne, kFixedPointReach = 20 * kFixOne;
constexpr int32_t kFixedPointAside = 0x6FC71C0;  // about ten degrees

bool PlayerIsDead() { return LocalPlayer.dcb && LocalPlayer.dcb->flags.Has(DcbFlag::kDead); }

void PlaceFixedPoint() {
    const Placement& target = ChaseCamera.target->loc;
    const uint32_t entry = static_cast<uint32_t>(target.yaw - kFixedPointAside) >> 22;
    FixVec3 point = {target.pos.x + math_MulRot(kFixedPointDistance, math_CosTable[entry]),
                     target.pos.y + math_MulRot(kFixedPointDistance, math_SinTable[entry]), 0};
    point.z = std::max(polytrn_GetHeightInterp(point.x, point.y) + kFixOne, target.pos.z);
    ChaseCamera.fixed_view = {point};
}

void SmoothLag(const DCB& player) {
    const auto smooth = [](int32_t& lag, int32_t& previous, int32_t moved) {
        lag += (previous - lag - moved * 256 + 16) >> 5;
        previous = moved * 256;
    };
    const FixVec3 moved = player.loc.pos - player.prev_loc.pos;
    for (const auto axis : {&FixVec3::x, &FixVec3::y, &FixVec3::z})
        smooth(ChaseCamera.lag.*axis, ChaseCamera.prev_move.*axis, moved.*axis);
}

// Small jolts of the vehicle are ignored, and the further it gets away the harder the focus is pulled.
int32_t PullTowardsVehicle(int32_t gap, int32_t dead_zone, int stiffness_shift) {
    const int32_t error = gap - std::clamp(gap, -dead_zone, dead_zone);
    const int64_t square = ((int64_t{error} * error + 0x8000) >> 16) * (error > 0 ? 1 : -1);
    const int64_t pull = ((error + 32) >> 5) + ((square + (1 << stiffness_shift)) >> stiffness_shift);
    // After a jump across the map the square would carry it far past the vehicle, and further with every tick.
    return static_cast<int32_t>(std::abs(pull) > std::abs(int64_t{gap}) + 2 ? gap : pull);
}

void FollowVehicle(const DCB& vehicle) {
    const int32_t lift = std::max(math_MulFixRound(vehicle.bound_radius, kFixOne * 3 / 8), kFixOne);
    const FixVec3 gap = vehicle.loc.pos + FixVec3{0, 0, lift} - ChaseCamera.focus;
    ChaseCamera.focus += {PullTowardsVehicle(gap.x, kFixOne / 4, 4), PullTowardsVehicle(gap.y, kFixOne / 4, 4),
                          PullTowardsVehicle(gap.z, kFixOne / 16, 5)};
}

void FollowOnFoot(const DCB& target) {
    const FixVec3 gap = soldier_Eye(target) - ChaseCamera.focus;
    ChaseCamera.focus += {(gap.x + 4) >> 2, (gap.y + 4) >> 2, (gap.z + 4) >> 2};
}

void CloseInOnBody() {
    int32_t& distance = ChaseCamera.distance;
    const int32_t excess = distance - kUsualDistance;
    if (distance > kSlowsDownAt)
        distance -= kFixOne;
    else if (excess > 0)
        distance -= excess > 16 ? excess >> 4 : excess;
}

void ShakeOutsideView(Placement& view) {
    const int32_t hurt = LocalPlayer.hurt_level;
    if (hurt == 0) return;
    // Too slight to be seen, on purpose.
    const int32_t size = ((static_cast<int32_t>(EnvDef.random_state & 0xFF) + 64) * std::min(4 * hurt, 255)) >> 8;
    const auto swing = [size](double share) { return math_Trunc(size * share); };
    view.yaw += swing(std::sin(0.4 * hurt));
    view.pitch += swing(std::sin(0.2857143 * hurt)) - (swing(std::sin(0.7352941 * gameTick)) >> 2);
    view.roll = swing(std::sin(0.18181819 * hurt)) - (swing(std::cos(0.862069 * gameTick)) >> 2);
}

int32_t ModeFor(const DCB& player) {
    if (Spectator.on) return Spectator.mode == SpectateMode::kFollow ? kCameraChase : kCameraFirstPerson;
    if (player.flags.Has(DcbFlag::kDead) || (MissionRun.end_sequence && !player.controlled)) return kCameraDeathView;
    if (NetGame.networked && GameRecord.attributes.Has(GameAttribute::kFirstPersonOnly)) return kCameraFirstPerson;
    return ChaseCamera.chases_vehicles && soldier_Steers(player) ? kCameraChase : kCameraFirstPerson;
}

Placement OutsideView(DCB& target) {
    CameraShot shot = {ChaseCamera.view.pos, ChaseCamera.focus};
    if (ChaseCamera.mode == kCameraChase) shot = camera_ChaseShot(target);
    if (ChaseCamera.mode == kCameraFixedPoint) {
        shot.from = ChaseCamera.fixed_view.pos;
        if (!(game_DebugFlags & kDebugFixedCameraStays) && math_Distance(target.loc.pos, shot.from) > kFixedPointReach)
            PlaceFixedPoint();
    }
    Placement view = camera_LookAlong(shot.from, shot.at - shot.from);
    ShakeOutsideView(view);
    return view;
}

}  // namespace

Placement camera_LookAlong(FixVec3 from, FixVec3 direction) {
    const int32_t yaw = math_Bearing(direction);
    const int32_t ahead = math_MulRot(direction.x, math_Cos(yaw)) + math_MulRot(direction.y, math_Sin(yaw));
    return {from, yaw, math_Atan2(direction.z, ahead), 0};
}

DCB* camera_DrivenVehicle(const DCB& target) { return soldier_Steers(target) ? target.controlled : nullptr; }

void camera_Clear() {
    const ChaseCameraState before = ChaseCamera;
    ChaseCamera = {.chases_vehicles = before.chases_vehicles,
                   .focus = before.focus,
                   .death_focus = before.death_focus,
                   .lag = before.lag,
                   .prev_move = before.prev_move};
}

void camera_Reset(int32_t mode) {
    camera_Clear();
    camera_SetTarget(LocalPlayer.dcb, mode);
    ChaseCamera.distance = kFixOne;
    ChaseCamera.orbit_yaw = ChaseCamera.orbit_pitch = 0;
}

void camera_SetTarget(DCB* object, int32_t mode) {
    if (!object) return;
    if (object != ChaseCamera.target) {
        ChaseCamera.target = object;
        ChaseCamera.orbit_yaw = 0;
        ChaseCamera.orbit_pitch = kUsualOrbitPitch;
        ChaseCamera.distance = kUsualDistance;
        ChaseCamera.focus = object->loc.pos;
    }

    sndtrig_SetMode(mode == kCameraFirstPerson ? kSoundModeFirstPerson : kSoundModeOutside);
    if (mode != kCameraFirstPerson && player_IsLocal(*object)) player_LowerAim();

    const bool changed = std::exchange(ChaseCamera.mode, mode) != mode;
    if (mode == kCameraFixedPoint) return PlaceFixedPoint();
    if (changed && PlayerIsDead()) ChaseCamera.distance = kFallenDistance;
    if (changed && mode == kCameraDeathView && LocalPlayer.dcb) camera_PlaceDeathView();
}

void camera_SetDeathFocus(FixVec3 place) {
    ChaseCamera.death_focus = place;
    if (ChaseCamera.mode == kCameraDeathView && LocalPlayer.dcb) camera_PlaceDeathView();
}

void camera_ChooseMode() {
    if (!LocalPlayer.dcb) return;
    DCB* target = Spectator.Follows() ? Spectator.target : LocalPlayer.dcb;
    const int32_t mode = ModeFor(*LocalPlayer.dcb);
    if (ChaseCamera.target != target || ChaseCamera.mode != mode) camera_SetTarget(target, mode);
}

void camera_Frame() {
    if (!ChaseCamera.target || !LocalPlayer.dcb) return;
    SmoothLag(*LocalPlayer.dcb);
    ChaseCamera.orbit_yaw += (game_CameraKeys.turn_right - game_CameraKeys.turn_left) * kOrbitStep;
    if (const DCB* vehicle = camera_DrivenVehicle(*ChaseCamera.target))
        FollowVehicle(*vehicle);
    else
        FollowOnFoot(*ChaseCamera.target);
    if (PlayerIsDead()) CloseInOnBody();
}

void camera_Update() {
    DCB* target = LocalPlayer.dcb ? ChaseCamera.target : nullptr;
    ChaseCamera.target_ride_state = target ? target->ride_state : SeatKind::kOnFoot;
    if (!target)
        ChaseCamera.view = {};
    else if (ChaseCamera.mode == kCameraFirstPerson)
        ChaseCamera.view = camera_FirstPersonView(*target);
    else if (ChaseCamera.mode == kCameraDeathView)
        ChaseCamera.view = camera_DeathView();
    else
        ChaseCamera.view = OutsideView(*target);
}
