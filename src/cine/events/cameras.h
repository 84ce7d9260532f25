// cine/events/cameras.h
//
// The events that move one of the cinematic's cameras from one place to another. The ends of a path may be linked to
// objects, which the camera then follows, looks at, or shakes by. There are two kinds of event with the same path: the
// editor's, which scripts are written from, and the one that a game plays.
#pragma once

#include <array>

#include "cine/event.h"
#include "cine/player.h"
#include "core/types.h"

struct DCB;

// An object by its key in the mission. One that has been freed since is none any more.
struct CineObjectRef {
    int32_t key = 0;
    DCB* object = nullptr;

    void Find(int32_t wanted_key);
    DCB* Get() const;
};

enum class CinePositionMode : int32_t { kSet = 0, kRelative = 1, kAttached = 2 };
enum class CineAngleMode : int32_t { kSet = 0, kLinked = 1, kTarget = 2, kShaky = 3 };

// In the order in which scripts list them.
struct CineAngles {
    int32_t yaw = 0, pitch = 0, roll = 0;
};

struct CineObjectLink {
    CinePositionMode position_mode = CinePositionMode::kSet;
    CineObjectRef position_object;
    FixVec3 offset = {};  // from the object; kAttached: in its own frame

    CineAngleMode angle_mode = CineAngleMode::kSet;
    CineObjectRef angle_object;
    CineAngles angles = {};  // added to the object's or to the line of sight; kShaky: how far it shakes
    CineAngles base = {};    // kShaky: about these
};

enum class CineCurve : int32_t { kLinear = 0, kEaseIn = 1, kEaseOut = 2, kSCurve = 3 };  // any other is linear

// A place on the way, with what it is linked to.
struct CineCameraEnd {
    Placement at = {};
    CineObjectLink link;
};

struct CineCameraPath {
    int32_t camera = 0;
    CineCameraEnd begin, end;
    int32_t fov = kCineFov;
    CineCurve curve = CineCurve::kLinear;
    float curve_parameter = 0;  // kept for the author

    Placement current = {};
};

struct CineMoveCamera final : CineEvent {
    CineCameraPath path;

    CineEventType GetType() const override { return CineEventType::kMoveCamera; }
    void Begin() override;
    void Update() override;
    const char* BlockName() const override { return "MOVECAMERA"; }
    void Write(std::string& script) const override;
    void EditGizmo() const override;
};

struct CinePlayCamera final : CineEvent {
    CineCameraPath path;

    CinePlayCamera() { generated = true; }
    CineEventType GetType() const override { return CineEventType::kPlayCamera; }
    void Update() override;
};

// A start before the first tick is cut off.
CinePlayCamera& cine_NewPlayCamera(CineSpan span, const CineCameraPath& path);
CineMoveCamera& cine_NewMoveCamera(CineSpan span, const CineCameraPath& path);

// From one point to another. The pitch is that of a camera which faces `yaw`: what it has at its side then still is at
// the middle's height in its picture.
int32_t cine_YawTowards(FixVec3 from, FixVec3 to);
int32_t cine_PitchTowards(FixVec3 from, FixVec3 to, int32_t yaw);

// The editor's camera event in force for that camera at the editor's clock: the one that started last within 4,095
// ticks, else the first in the list. Null when the camera has none.
CineMoveCamera* cine_FindCameraMove(int32_t camera);

// A played camera starts so many ticks earlier than the script says.
inline constexpr int32_t kCameraLead = 48;

// The camera that a cinematic which is being edited begins with: that of its earliest shot. 0, the game's own view,
// when that shot comes later, since nobody has placed its camera until then.
int32_t cine_FirstCameraIndex();
