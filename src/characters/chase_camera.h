// characters/chase_camera.h
//
// The camera from which the world is drawn. It follows the player, or whomever he watches: through his eyes, from
// behind him, or round his body when he has fallen.
#pragma once

#include "core/types.h"

struct DCB;
enum class SeatKind : int32_t;

// ChaseCameraState::mode
inline constexpr int32_t kCameraFirstPerson = 0;
inline constexpr int32_t kCameraChase = 1;
inline constexpr int32_t kCameraStationary = 2;  // stays where it is, and turns
inline constexpr int32_t kCameraFixedPoint = 3;  // the same, but moves up when the target gets far away
inline constexpr int32_t kCameraDeathView = 4;

struct ChaseCameraState {
    int32_t mode = kCameraFirstPerson;
    DCB* target = nullptr;            // in the first person its body is not drawn
    SeatKind target_ride_state = {};  // as of the last camera_Update; nothing asks
    Placement view = {};              // where the camera stands in this frame

    bool chases_vehicles = false;  // the view keys set it: at the controls he is seen from behind

    FixVec3 focus = {};  // the smoothed point that it follows

    // Chasing a target on foot. The view keys change them.
    int32_t orbit_yaw = 0, orbit_pitch = 0;
    int32_t distance = 0;

    Placement fixed_view = {};
    Placement death_from = {}, death_to = {};
    FixVec3 death_focus = {};  // on a client: the killer's place, as the server has told it

    // How the local player's movement changes, smoothed, in 1/256 of a 16.16 unit: the weapon in hand lags by it.
    FixVec3 lag = {};
    FixVec3 prev_move = {};

    int32_t eye_reach = 0;  // in an overturned vehicle
    int32_t shake_yaw = 0, shake_pitch = 0, shake_roll = 0;

    bool IsOutside() const { return mode != kCameraFirstPerson; }
};

inline ChaseCameraState ChaseCamera;

// Held by a spectator for one tick: the camera circles its target.
struct CameraKeys {
    bool turn_left = false, turn_right = false;
};
inline CameraKeys game_CameraKeys;

// No target, and no view.
void camera_Clear();

// At a mission's start: follows the local player in that mode, the one of his view setting.
void camera_Reset(int32_t mode);

// Nothing happens for null. A mode other than the first person lowers the local player's weapon.
void camera_SetTarget(DCB* object, int32_t mode);

// On a client: what the view of the local player's death looks at.
void camera_SetDeathFocus(FixVec3 place);

// Once a tick, after the world has moved: choose the mode that suits the local player, and smooth the point that is
// followed.
void camera_ChooseMode();
void camera_Frame();

// Works out `view`. All zero without a target or a local player. Whatever changes afterwards what he sees, such as his
// weapon's kick, needs it once more.
void camera_Update();
