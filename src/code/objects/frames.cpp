// code/objects/frames.cpp
#include "code/objects/frames.h"

#include <cmath>
#include <numbers>

#include "code/items/itemdef.h"
#include "code/weapons/mounted_weapon.h"
#include "core/math/geometry.h"
#include "core/math/math.h"
#include "render/models/gpm_model.h"
#include "session/session.h"

namespace {

constexpr int32_t kAimHeight = 3 * kFixOne / 4;  // of a thing that has no point "LOOK"

// Not math_SinCos, whose turn is a little long: a point must come back from another frame where it was.
SinCos ExactSinCos(int32_t angle) {
    const double radians = angle * (std::numbers::pi / 2147483648.0);
    return {math_Trunc(std::sin(radians) * kRotOne), math_Trunc(std::cos(radians) * kRotOne)};
}

// Turns `a` towards `b`.
void Turn(int32_t& a, int32_t& b, SinCos by) {
    const int32_t turned_a = math_MulRot(a, by.cos) - math_MulRot(b, by.sin);
    b = math_MulRot(a, by.sin) + math_MulRot(b, by.cos);
    a = turned_a;
}

void TurnBack(int32_t& a, int32_t& b, SinCos by) { Turn(b, a, by); }

// The point moves between his chest and his eyes, so that those who shoot at it do not all hit the same spot.
FixVec3 WanderingEye(const DCB& person) {
    constexpr uint32_t kLowHalf = 0x80, kSidestep = 0x60;
    const uint32_t beat = gameTick + static_cast<uint32_t>(person.ssn) * 36;
    const int lower = beat & kLowHalf ? 1 : 0;
    const int32_t aside = static_cast<int32_t>(beat & kSidestep);
    const FixVec3 eye = person.view_offset;
    // `aside` is not centred alike for x and y, on purpose.
    return person.loc.pos + FixVec3{(eye.x >> (1 + lower)) + (aside - 64) * 64,
                                    (eye.y >> (1 + lower)) + (aside - 32) * 64, eye.z >> lower};
}

}  // namespace

Placement dcb_LocalToWorld(const Placement& local, const Placement& frame) {
    FixVec3 p = local.pos;
    Turn(p.y, p.z, ExactSinCos(frame.roll));
    Turn(p.x, p.z, ExactSinCos(frame.pitch));
    Turn(p.x, p.y, ExactSinCos(frame.yaw));
    return {frame.pos + p, local.yaw + frame.yaw, local.pitch, local.roll};
}

Placement dcb_WorldToLocal(const Placement& world, const Placement& frame) {
    FixVec3 p = world.pos - frame.pos;
    TurnBack(p.x, p.y, ExactSinCos(frame.yaw));
    TurnBack(p.x, p.z, ExactSinCos(frame.pitch));
    TurnBack(p.y, p.z, ExactSinCos(frame.roll));
    return {p, world.yaw - frame.yaw, world.pitch, world.roll};
}

int32_t dcb_Scale(const DCB& object) { return object.own_scale || !object.def ? object.own_scale : object.def->scale; }

FixMatrix dcb_BuildMatrix(const DCB& object) { return dcb_BuildMatrixAt(object.loc, object); }

FixMatrix dcb_BuildMatrixAt(const Placement& loc, const DCB& object) {
    const int32_t scale = dcb_Scale(object);
    return scale ? math_MatFromPlacementScaled(loc, scale) : math_MatFromPlacement(loc);
}

FixMatrix dcb_CurrentMatrix(const DCB& object) {
    return object.flags.Has(DcbFlag::kStatic) ? object.mat : dcb_BuildMatrix(object);
}

void dcb_UpdateWorldMatrix(DCB& object) {
    if (object.flags.Has(DcbFlag::kStatic)) object.mat = dcb_BuildMatrix(object);
}

GpmModel* dcb_Model(const DCB& object) {
    return !object.graphic && object.flags.Has(DcbFlag::kDead) ? object.graphicx : object.graphic;
}

const GpmUserpoint* dcb_Userpoint(const GpmModel* model, int number) {
    const bool exists = model && number >= 1 && static_cast<size_t>(number) <= model->userpoints.size();
    return exists ? &model->userpoints[number - 1] : nullptr;
}

FixVec3 dcb_ModelOffset(const GpmModel& model, size_t index) {
    return index < model.collision.translations.size() ? model.collision.translations[index] : FixVec3{};
}

FixVec3 dcb_PartCentre(DCB& object, int part) {
    if (!object.graphic || part < 0 || part >= std::ssize(object.graphic->collision.objects)) return object.loc.pos;
    return math_TransformPoint(dcb_CurrentMatrix(object), object.graphic->collision.objects[part].centre);
}

FixVec3 dcb_GetCentre(const DCB& object) {
    if (!dcb_Model(object)) return object.loc.pos;
    return math_TransformPoint(math_MatFromPlacement(object.loc), object.sphere_centre);
}

FixVec3 dcb_GetViewPoint(const DCB& object) {
    if (dcb_IsPerson(object)) return WanderingEye(object);
    const GpmUserpoint* target = object.def ? dcb_Userpoint(dcb_Model(object), object.def->target_point) : nullptr;
    return target ? math_TransformPoint(dcb_CurrentMatrix(object), target->position) : dcb_GetCentre(object);
}

FixVec3 dcb_GetAimPoint(const DCB& object) {
    if (dcb_IsPerson(object)) {
        const DCB* gun = objwpn_MannedGun(object);
        if (!gun || !objwpn_IsMountedGun(*gun)) return object.loc.pos + object.view_offset;
        return objwpn_GetMountMatrix(nullptr, *gun, nullptr).loc.pos;
    }
    const GpmModel* model = dcb_Model(object);
    if (!object.def || !model) return object.loc.pos;

    const FixMatrix matrix = dcb_CurrentMatrix(object);
    const GpmUserpoint* look = dcb_Userpoint(model, object.def->look_point);
    if (look) return math_TransformPoint(matrix, look->position);
    return object.loc.pos + FixVec3{0, 0, kAimHeight};
}

// The offset is turned at 256 times its size, or rounding would walk it off its place tick by tick on a ship that keeps
// turning. One too long for that is turned as it is.
FixVec3 dcb_TurnedWith(const DCB& carrier, FixVec3 offset) {
    const int32_t zoom = math_WithinBox(offset, 64 * kFixOne) ? 256 : 1, half = (zoom - 1) / 2;
    const auto turn_of = [](const Placement& loc) { return Placement{{}, loc.yaw, loc.pitch, loc.roll}; };
    const Placement zoomed = {{offset.x * zoom + half, offset.y * zoom + half, offset.z * zoom + half}};
    const Placement aboard = dcb_WorldToLocal(zoomed, turn_of(carrier.prev_loc));
    return math_ShiftRight(dcb_LocalToWorld(aboard, turn_of(carrier.loc)).pos, zoom == 1 ? 0 : 8);
}

void dcb_CarryAlong(const DCB& carrier, DCB& object) {
    const Placement &now = carrier.loc, &before = carrier.prev_loc;
    Placement& loc = object.loc;
    loc.pos += now.pos - before.pos;
    const int32_t yaw = now.yaw - before.yaw, pitch = now.pitch - before.pitch, roll = now.roll - before.roll;
    if (yaw == 0 && pitch == 0 && roll == 0) return;

    const SinCos across = math_SinCos(now.yaw - loc.yaw);
    loc.pos = now.pos + dcb_TurnedWith(carrier, loc.pos - now.pos);
    loc.yaw += yaw;
    loc.pitch += math_MulRot(across.cos, pitch) - math_MulRot(across.sin, roll);
    loc.roll += math_MulRot(across.cos, roll) + math_MulRot(across.sin, pitch);
}
