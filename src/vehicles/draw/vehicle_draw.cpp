// vehicles/draw/vehicle_draw.cpp
#include "vehicles/draw/vehicle_draw.h"

#include "ai/ai_record.h"
#include "code/draw/draw_classes.h"
#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "picture/scene/object_passes.h"
#include "picture/scene/player_view.h"
#include "render/drawing/drawlist.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"
#include "vehicles/draw/rope.h"
#include "vehicles/tank_view.h"
#include "vehicles/wrecks/wreck_parts.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kBlursFrom = 0x28F5C27;  // a fifth of a rotor's full speed
constexpr int32_t kEyeBehindGun = 0x3000;

void SetShare(int driver, int32_t value) { ControlRegisters[driver].value = std::clamp(value, 0, kFixOne); }
void SetTurn(int driver, int32_t angle) { ControlRegisters[driver].value = static_cast<uint32_t>(angle) >> 16; }
void SetSwing(int driver, int32_t angle) { ControlRegisters[driver].value = angle >> 16; }

void SetRotors(const VehicleDcb& vehicle) {
    SetTurn(ControlDriver("HELO_ROTOR"), vehicle.spin_angle);
    SetTurn(ControlDriver("HELO_TAILROTOR"), vehicle.spin_angle);
}

void SetTires(std::initializer_list<int32_t> offsets) {
    int driver = ControlDriver("VEHICLE_TIRE00");
    for (const int32_t offset : offsets) SetShare(driver++, offset);
}

// The registers

void aiveh_PosePlane(const VehicleDcb& vehicle) {
    objdraw_SetControlRegisters(vehicle);
    SetRotors(vehicle);
    SetTurn(ControlDriver("VEHICLE_WHEELS"), vehicle.wheel_angle);
    SetTurn(ControlDriver("VEHICLE_STEERING"), vehicle.steer);
}

void aiveh_PoseVehicle(const VehicleDcb& vehicle) {
    aiveh_PosePlane(vehicle);
    SetShare(ControlDriver("VEHICLE_SPEED"), math_Abs(vehicle.speed));
    auto [front_left, front_right, rear_right, rear_left] = vehicle.wheel_offset;
    if (vehicle.def->physics.physics == 0) std::swap(rear_left, rear_right);  // as simple vehicles number them
    SetTires({front_left, front_right, (front_left + rear_left) >> 1, (front_right + rear_right) >> 1, rear_left,
              rear_right});
}

// Seven road wheels to a track, which follow its front, its middle and its rear.
void aiveh_TankSetControls(const VehicleDcb& tank) {
    aiveh_PoseVehicle(tank);
    for (int i = 0; i < 4; ++i) SetTurn(ControlDriver("VEHICLE_WHEELS00") + i, tank.track_angle[i % 2]);
    const auto [front_left, front_right, rear_right, rear_left] = tank.wheel_offset;
    const auto [left, right] = tank.mid_offset;
    const auto third = [](int32_t sum) { return math_Trunc(sum * double{0.33f}); };
    SetTires({front_left, front_left, (left + front_left) >> 1, third(left + rear_left + front_left),
              (left + rear_left) >> 1, rear_left, rear_left, front_right, front_right, (right + front_right) >> 1,
              third(right + rear_right + front_right), (right + rear_right) >> 1, rear_right, rear_right});
}

void aiveh_PoseHelicopter(const VehicleDcb& helicopter) {
    objdraw_SetControlRegisters(helicopter);
    SetRotors(helicopter);
    ControlRegisters[ControlDriver("HELO_GEAR")].value = helicopter.gear_anim;
    SetSwing(ControlDriver("HELO_GUNPITCH"), helicopter.ai ? helicopter.ai->turret_place.pitch : helicopter.view_pitch);
    if (helicopter.ai) SetSwing(ControlDriver("HELO_GUNYAW"), helicopter.ai->turret_place.yaw);
}

template <void (*kPose)(const VehicleDcb&)>
void PreDraw(GpmRModel&, uint32_t, const DCB& object, int) {
    if (const VehicleDcb* vehicle = AsVehicle(&object)) kPose(*vehicle);
}

// The parts

// What is left of a broken model stands with its first whole part where the object is.
FixMatrix MatrixOf(const GpmRModel& mesh, DCB& vehicle) {
    const FixMatrix frame = dcb_BuildMatrix(vehicle);
    if (vehicle.hidden_parts == 0 || mesh.sub_objects.empty()) return frame;
    const auto first_whole = static_cast<size_t>(std::countr_one(vehicle.hidden_parts));
    const Vec3 pivot = mesh.sub_objects[first_whole < mesh.sub_objects.size() ? first_whole : 0].pivot;
    return math_MatMul(frame, math_MatIdentityAt(-math_VecFromD3D(pivot)));
}

// Without a model of its wreck nothing is left to see of a vehicle that has lost parts.
bool HasVanished(const DCB& vehicle) { return vehicle.hidden_parts != 0 && !vehicle.graphicx && !vehicle.husk_final; }

struct Hiding {
    bool hidden;
    uint8_t part;  // 0 = the item names none
};

void Draw(GpmRModel& mesh, uint32_t draw_flags, DCB& vehicle, uint16_t shadow,
          std::initializer_list<Hiding> hidings = {}) {
    const std::span<Mat4> parts = objdraw_WholeMatrices(mesh, MatrixOf(mesh, vehicle), vehicle.hidden_parts);
    for (const Hiding& hiding : hidings) {
        if (hiding.hidden && hiding.part != 0 && hiding.part < parts.size()) HidePart(parts[hiding.part]);
    }
    drawlist_DrawModel(&mesh, shadow, SceneDrawList, parts, nullptr, draw_flags);
}

void aiveh_DrawVehicle(GpmRModel& mesh, uint32_t draw_flags, DCB& vehicle, int level) {
    if (HasVanished(vehicle)) return;
    PreDraw<aiveh_PoseVehicle>(mesh, draw_flags, vehicle, level);
    Draw(mesh, draw_flags, vehicle, objdraw_ShadowWord(vehicle));
}

// Its driver sees it from inside, or not at all.
void aiveh_TankDraw(GpmRModel& mesh, uint32_t draw_flags, DCB& tank, int) {
    objdraw_RunPreDraw(tank);
    const bool from_inside = tank.holder && tank.holder == SceneView.inside;
    if (GpmRModel* shown = from_inside ? objdraw_LevelOf(tank.def->display_model, 0) : &mesh)
        Draw(*shown, draw_flags, tank, objdraw_ShadowWord(tank));
}

// Rotors have a part with blades, for when they are slow, and one that is a blur.
void aiveh_DrawHelicopter(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int) {
    const VehicleDcb* helicopter = AsVehicle(&object);
    if (!helicopter || HasVanished(object)) return;
    if (object.def->attrib.Has(ItemAttrib::kFastRope)) aiveh_DrawFastRope(object);
    aiveh_PoseHelicopter(*helicopter);
    const auto &rotor = object.def->rotor_parts, &aux = object.def->aux_parts;
    const bool fast = helicopter->rotor_speed > kBlursFrom, slow = helicopter->rotor_speed < kBlursFrom;
    Draw(mesh, draw_flags, object, objdraw_ShadowWord(object),
         {{object.flags.Has(DcbFlag::kAirborne), aux[0]},
          {helicopter->rotor_speed == 0, aux[1]},
          {fast, rotor[0]},
          {slow, rotor[1]},
          {fast, rotor[2]},
          {slow, rotor[3]}});
}

void aiveh_DrawPlane(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int) {
    const VehicleDcb* plane = AsVehicle(&object);
    if (!plane || HasVanished(object)) return;
    aiveh_PosePlane(*plane);
    const auto &rotor = object.def->rotor_parts, &aux = object.def->aux_parts;
    const bool fast = plane->rotor_speed > kBlursFrom, slow = plane->rotor_speed < kBlursFrom,
               flies = object.flags.Has(DcbFlag::kAirborne);
    Draw(mesh, draw_flags, object, 0,
         {{flies, aux[0]},
          {!flies && object.vel == FixVec3{}, aux[1]},
          {fast, rotor[0]},
          {slow, rotor[1]},
          {fast, aux[2]},
          {slow, aux[3]}});
}

}  // namespace

void aiveh_RegisterDrawClasses() {
    objdraw_Register(MakeRenderTag("cveh"), {aiveh_DrawVehicle, PreDraw<aiveh_PoseVehicle>, objdraw_PoseVehicle});
    objdraw_Register(MakeRenderTag("tank"), {aiveh_TankDraw, PreDraw<aiveh_TankSetControls>, objdraw_PoseVehicle});
    objdraw_Register(MakeRenderTag("chel"), {aiveh_DrawHelicopter, PreDraw<aiveh_PoseHelicopter>, objdraw_PoseVehicle});
    objdraw_Register(MakeRenderTag("cpln"), {aiveh_DrawPlane, PreDraw<aiveh_PosePlane>, objdraw_PoseVehicle});
}

Placement aiveh_TankGunPoint(DCB& tank) {
    Placement eye = LocalPlayer.dcb ? LocalPlayer.dcb->loc : tank.loc;  // who looks is always he
    const GpmUserpoint* gun = dcb_Userpoint(tank.def->display_model, tank.def->display_point);
    if (!gun) return eye;
    eye.pos = math_TransformPoint(dcb_CurrentMatrix(tank), gun->position);
    eye.pos = math_DirFromAngles(eye, -kEyeBehindGun);
    return eye;
}
