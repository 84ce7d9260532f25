// cine/events/cameras.cpp
#include "cine/events/cameras.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "cine/editor/editor.h"
#include "cine/editor/world_lines.h"
#include "cine/script/writing.h"
#include "code/dcb.h"
#include "code/objects/frames.h"
#include "code/objects/search.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "render/models/waveforms.h"

namespace {

constexpr int32_t kAnglesPerDegree = 11930465;
constexpr int32_t kFarthestBack = 4096;  // ticks

constexpr int32_t kShakePhasesInTick = 64;  // the noise has a new value every four ticks
constexpr int32_t kShakePhaseStep = 20000, kShakePhases = 65535, kShakeMiddle = 32768;

float Eased(CineCurve curve, float progress) {
    constexpr auto kPi = std::numbers::pi_v<float>;
    switch (curve) {
        case CineCurve::kEaseIn: return 1 - std::cos(progress * kPi / 2);
        case CineCurve::kEaseOut: return std::sin(progress * kPi / 2);
        case CineCurve::kSCurve: return (std::cos(progress * kPi + kPi) + 1) / 2;
        default: return progress;
    }
}

int32_t Between(int32_t from, int32_t to, float part) {
    return math_Trunc(from + (double{static_cast<float>(to)} - from) * part);
}

Quat OrientationOf(const Placement& at) {
    const auto degrees = [](int32_t angle) { return static_cast<float>(cine_Degrees(angle)); };
    return math_Mat3ToQuat(math_Mat3FromEulerDeg({degrees(at.yaw), degrees(at.pitch), degrees(at.roll)}));
}

int32_t AngleOf(float degrees) {
    return static_cast<int32_t>(static_cast<int64_t>(double{degrees} * kAnglesPerDegree));
}

int32_t Shaken(int32_t axis, int32_t base, int32_t most) {
    const uint32_t phase =
        static_cast<uint32_t>(CinePlayer.tick * kShakePhasesInTick + kShakePhaseStep * axis) % kShakePhases;
    const int32_t swing = wave_Lookup(static_cast<uint32_t>(Waveform::kNoise), wave_SharedTables(), phase);
    return base + static_cast<int32_t>(int64_t{swing - kShakeMiddle} * most / kShakeMiddle);
}

void ResolvePosition(CineCameraEnd& end) {
    DCB* object = end.link.position_object.Get();
    if (!object) return;
    const FixVec3 offset = end.link.offset;
    if (end.link.position_mode == CinePositionMode::kRelative) end.at.pos = object->loc.pos + offset;
    // Scripts and the editor's dialog hold x and y with the other sign here, on purpose.
    if (end.link.position_mode == CinePositionMode::kAttached)
        end.at.pos = math_TransformPoint(dcb_CurrentMatrix(*object), {-offset.x, -offset.y, offset.z});
}

void ResolveAngles(CineCameraEnd& end, FixVec3 seen_from) {
    const DCB* object = end.link.angle_object.Get();
    const auto& [yaw, pitch, roll] = end.link.angles;
    const CineAngles& base = end.link.base;
    if (end.link.angle_mode == CineAngleMode::kShaky) {
        end.at = {end.at.pos, Shaken(0, base.yaw, yaw), Shaken(1, base.pitch, pitch), Shaken(2, base.roll, roll)};
    } else if (!object) {
        return;
    } else if (end.link.angle_mode == CineAngleMode::kLinked) {
        const Placement& of_object = object->loc;
        end.at = {end.at.pos, of_object.yaw + yaw, of_object.pitch + pitch, of_object.roll + roll};
    } else if (end.link.angle_mode == CineAngleMode::kTarget) {
        const FixVec3 target = object->loc.pos;
        const int32_t facing = cine_YawTowards(seen_from, target) + yaw;
        end.at = {end.at.pos, facing, cine_PitchTowards(seen_from, target, facing) + pitch, roll};
    }
}

void MoveCamera(CineCameraPath& path, float progress) {
    const float part = Eased(path.curve, progress);
    const Placement &from = path.begin.at, &to = path.end.at;
    for (CineCameraEnd* end : {&path.begin, &path.end}) ResolvePosition(*end);
    path.current.pos = {Between(from.pos.x, to.pos.x, part), Between(from.pos.y, to.pos.y, part),
                        Between(from.pos.z, to.pos.z, part)};
    for (CineCameraEnd* end : {&path.begin, &path.end}) ResolveAngles(*end, path.current.pos);
    const Quat turned = math_QuatSlerp(OrientationOf(to), OrientationOf(from), part);
    const EulerDeg angles = math_Mat3ToYawDeg(math_QuatToMat3(turned));
    path.current.yaw = AngleOf(angles.heading);
    path.current.pitch = AngleOf(angles.pitch);
    path.current.roll = AngleOf(angles.roll);

    const int32_t camera = cine_ValidCamera(path.camera);
    CinePlayer.views[camera] = path.current;
    CinePlayer.updated[camera] = true;
}

void WriteEnd(std::string& script, std::string_view key, const Placement& at) {
    cine_WriteLine(script, "%s%3.3f %3.3f %3.3f %.3f %.3f %.3f",
                   {key, math_FixToFloat(at.pos.x), math_FixToFloat(at.pos.y), math_FixToFloat(at.pos.z),
                    cine_Degrees(at.yaw), cine_Degrees(at.pitch), cine_Degrees(at.roll)});
}

void WriteLink(std::string& script, std::string_view key, const CineObjectLink& link) {
    cine_WriteLine(script, "%s%d %d %3.3f %3.3f %3.3f %d %d %.3f %.3f %.3f %.3f %.3f %.3f",
                   {key, static_cast<int32_t>(link.position_mode), link.position_object.key,
                    math_FixToFloat(link.offset.x), math_FixToFloat(link.offset.y), math_FixToFloat(link.offset.z),
                    static_cast<int32_t>(link.angle_mode), link.angle_object.key, cine_Degrees(link.angles.yaw),
                    cine_Degrees(link.angles.pitch), cine_Degrees(link.angles.roll), cine_Degrees(link.base.yaw),
                    cine_Degrees(link.base.pitch), cine_Degrees(link.base.roll)});
}

}  // namespace

void CineObjectRef::Find(int32_t wanted_key) {
    key = wanted_key;
    object = key != 0 ? dcb_FindByKey(key) : nullptr;
}

DCB* CineObjectRef::Get() const { return object && object->type_index != 0 && object->ssn == key ? object : nullptr; }

void CineMoveCamera::Begin() { cine_RefreshFov(); }

void CineMoveCamera::Update() { MoveCamera(path, progress); }

void CineMoveCamera::Write(std::string& script) const {
    cine_WriteLine(script, "CINDEX         CAMERA%.1d", {path.camera});
    WriteEnd(script, "CBEGIN         ", path.begin.at);
    WriteEnd(script, "CEND           ", path.end.at);
    WriteLink(script, "CBEGIN_COM     ", path.begin.link);
    WriteLink(script, "CEND_COM       ", path.end.link);
    cine_WriteLine(script, "FOV            %d", {path.fov});
    cine_WriteLine(script, "CURVE_TYPE     %d", {static_cast<int32_t>(path.curve)});
    cine_WriteLine(script, "CURVE_PARAM    %f", {path.curve_parameter});
}

// The way, and at its present end a camera that looks ahead.
void CineMoveCamera::EditGizmo() const {
    constexpr Argb kWayColor = 0xFFFFFF00, kCameraColor = 0xFFFFFFFF;
    cine_DrawWorldLine(path.begin.at.pos, path.end.at.pos, kWayColor);

    const FixMatrix frame = math_MatFromPlacement(path.current);
    const auto corner = [&](int32_t half, int index) {
        const int32_t y = index == 1 || index == 2 ? half : -half, z = index >= 2 ? half : -half;
        return math_TransformPoint(frame, {half * kFixOne, y * kFixOne, z * kFixOne});
    };
    for (int i = 0; i < 4; ++i) {
        for (const int32_t half : {4, 8}) cine_DrawWorldLine(corner(half, i), corner(half, (i + 1) % 4), kCameraColor);
        cine_DrawWorldLine(path.current.pos, corner(8, i), kCameraColor);
    }
}

void CinePlayCamera::Update() { MoveCamera(path, progress); }

CinePlayCamera& cine_NewPlayCamera(CineSpan span, const CineCameraPath& path) {
    if (span.start < 0) span = {0, span.End()};
    auto& event = cine_New<CinePlayCamera>(span);
    event.path = path;
    event.path.current = path.begin.at;
    return event;
}

CineMoveCamera& cine_NewMoveCamera(CineSpan span, const CineCameraPath& path) {
    auto& event = cine_New<CineMoveCamera>(span);
    event.path = path;
    event.path.current = path.begin.at;
    return event;
}

int32_t cine_YawTowards(FixVec3 from, FixVec3 to) {
    return math_RadiansToAngle(std::atan2(to.y - from.y, to.x - from.x));
}

int32_t cine_PitchTowards(FixVec3 from, FixVec3 to, int32_t yaw) {
    const FixVec3 d = to - from;
    const int32_t ahead = math_MulRot(d.x, math_Cos(yaw)) + math_MulRot(d.y, math_Sin(yaw));
    return math_RadiansToAngle(std::atan2(d.z, ahead));
}

CineMoveCamera* cine_FindCameraMove(int32_t camera) {
    CineMoveCamera* found = nullptr;
    int32_t nearest = kFarthestBack;
    for (const auto& event : CinePlayer.events) {
        if (event->GetType() != CineEventType::kMoveCamera) continue;
        auto& move = static_cast<CineMoveCamera&>(*event);
        if (move.path.camera != camera) continue;
        const int32_t since = CineEditor.tick - move.span.start;
        if (found && (since < 0 || since >= nearest)) continue;
        found = &move;
        nearest = since >= 0 ? since : kFarthestBack;
    }
    return found;
}

int32_t cine_FirstCameraIndex() {
    const CineMoveCamera* first = nullptr;
    for (const auto& event : CinePlayer.events) {
        if (event->GetType() != CineEventType::kMoveCamera) continue;
        const auto& move = static_cast<const CineMoveCamera&>(*event);
        const auto order = [](const CineMoveCamera& m) { return std::pair(m.span.start, m.span.duration); };
        if (!first || order(move) < order(*first)) first = &move;
    }
    return first && first->span.start <= kCameraLead ? first->path.camera : 0;
}
