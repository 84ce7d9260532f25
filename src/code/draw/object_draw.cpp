// code/draw/object_draw.cpp
//
// Things without bones. Soldiers are in code/draw/soldier_draw.cpp, the sway of trees in code/draw/tree_draw.cpp.
#include "code/draw/object_draw.h"

#include <vector>

#include "code/classes/anim_states.h"
#include "code/draw/draw_classes.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "netgame/capture_progress.h"
#include "picture/scene/object_passes.h"
#include "render/drawing/drawlist.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"
#include "weapons/rounds.h"

namespace {

constexpr int kDoorRegisters = 16;
constexpr size_t kSwivelParts[] = {1, 2};

std::vector<PartMatrix> g_pose;
std::vector<Mat4> g_draw_matrices;

// The parts as the control registers have moved them. That is worked out in the model's own frame, where floats are
// as exact as the fixed point is.
std::span<PartMatrix> PoseByControllers(const GpmModel& model, const FixMatrix& matrix) {
    const std::span<PartMatrix> pose = objdraw_PoseWhole(model, matrix);
    const GpmRModel* finest = model.levels[0].get();
    if (!finest || finest->anims.empty()) return pose;
    const std::span<const Mat4> moved = modelgpm_CalcSubObjMatrices(*finest, {&kMat4Identity, 1}, nullptr);
    for (size_t part = 0; part < moved.size(); ++part)
        pose[part].matrix = math_MatMul(matrix, math_MatFromD3D(moved[part]));
    return pose;
}

void SetCaptureRegisters(const DCB& point) {
    if (const ProgressEntry* entry = obj_FindProgressEntry(point)) {
        const ProgressBar& camp = entry->camp;
        ControlRegisters[ControlDriver("LFP_CAMPPERCENT")].value =
            camp.total ? math_DivFix(camp.value, camp.total) : kFixOne;
    }
    ControlRegisters[ControlDriver("TEAMSWING")].value = point.team == 1 ? 0 : point.team == 2 ? kFixOne : kFixOne / 2;
    ControlRegisters[ControlDriver("TEX_TEAM")].value = point.team;
}

void SetDoorRegisters(const DCB& object) {
    for (int door = 0; door < kDoorRegisters; ++door) {
        const AnimState* slot = animstate_OfDoor(object, door);
        if (slot) ControlRegisters[ControlDriver("DOOR_00") + door].value = slot->position;
    }
}

// A piece of a tower has its lowest section where the whole tower has its foot.
FixMatrix BuildingMatrix(const GpmModel& model, DCB& building) {
    FixMatrix matrix = dcb_CurrentMatrix(building);
    const VehicleDcb* record = AsVehicle(&building);
    if (!record || record->first_part == 0 || record->first_part >= model.collision.objects.size()) return matrix;
    math_MatSetPosition(matrix,
                        math_TransformPoint(matrix, {0, 0, -model.collision.objects[record->first_part].box.min.z}));
    return matrix;
}

void DrawBuilding(GpmRModel& mesh, uint32_t draw_flags, DCB& building, int) {
    objdraw_DrawWhole(mesh, draw_flags, BuildingMatrix(*mesh.model, building), building.hidden_parts | HiddenRooms);
}

std::span<PartMatrix> PoseBuilding(GpmModel& model, DCB& building) {
    const VehicleDcb* record = AsVehicle(&building);
    const bool is_piece = record && record->first_part != 0;
    return objdraw_PoseWhole(model, BuildingMatrix(model, building),
                             building.hidden_parts & ~(is_piece ? 0 : PartBit(0)));
}

void DrawPowerup(GpmRModel& mesh, uint32_t draw_flags, DCB& powerup, int) {
    objdraw_DrawWhole(mesh, draw_flags, dcb_CurrentMatrix(powerup));
}

// The parts that follow the holder's view, about the model's first offset.
FixMatrix SwivelMatrix(const GpmModel& model, DCB& weapon) {
    const FixMatrix base = dcb_CurrentMatrix(weapon);
    const DCB* holder = weapon.holder;
    if (!holder) return base;
    const FixVec3 pivot = dcb_ModelOffset(model, 0);
    const Placement turned = {pivot, holder->loc.yaw - weapon.loc.yaw, holder->loc.pitch + holder->recoil, 0};
    return math_MatMul(base, math_MatMul(math_MatFromPlacement(turned), math_MatIdentityAt(-pivot)));
}

void DrawCarriedWeapon(GpmRModel& mesh, uint32_t draw_flags, DCB& weapon, int) {
    const std::span<Mat4> matrices = objdraw_WholeMatrices(mesh, dcb_CurrentMatrix(weapon), 0);
    for (const size_t part : kSwivelParts) {
        if (part < matrices.size()) matrices[part] = math_MatToD3D(SwivelMatrix(*mesh.model, weapon));
    }
    drawlist_DrawModel(&mesh, 0, SceneDrawList, matrices, nullptr, draw_flags);
}

std::span<PartMatrix> PoseCarriedWeapon(GpmModel& model, DCB& weapon) {
    const std::span<PartMatrix> pose = objdraw_PoseWhole(model, dcb_CurrentMatrix(weapon));
    for (const size_t part : kSwivelParts) {
        if (part < pose.size()) pose[part].matrix = SwivelMatrix(model, weapon);
    }
    return pose;
}

void PreDrawTracer(GpmRModel&, uint32_t, const DCB& round, int) { rounds_SetTracerRegisters(round); }

}  // namespace

std::span<Mat4> objdraw_WholeMatrices(const GpmRModel& mesh, const FixMatrix& matrix, uint32_t hidden_parts) {
    g_draw_matrices.assign(mesh.sub_objects.size(), math_MatToD3D(matrix));
    // Parts beyond the mask go with its last one: they are no rooms.
    for (int part = 0; hidden_parts != 0 && part < std::ssize(g_draw_matrices); ++part) {
        if (hidden_parts & PartBit(std::min(part, 31))) HidePart(g_draw_matrices[part]);
    }
    return g_draw_matrices;
}

bool objdraw_IsShadowPass() { return SceneDrawList.Top().flags & (kDrawShadow | kDrawOpaqueShadow); }

uint16_t objdraw_ShadowWord(const DCB& object) { return objdraw_IsShadowPass() ? 0 : object.shadow_id; }

void objdraw_RunPreDraw(const DCB& object) {
    const GpmModel* model = dcb_Model(object);
    if (!object.def || !object.def->pre_draw_fn || !model || !model->levels[0]) return;
    object.def->pre_draw_fn(*model->levels[0], 0, object, 0);
}

GpmRModel* objdraw_LevelOf(const GpmModel* model, int level) {
    return model && model->level_count > 0 ? model->levels[std::min(level, model->level_count - 1)].get() : nullptr;
}

void objdraw_DrawWhole(GpmRModel& mesh, uint32_t draw_flags, const FixMatrix& matrix, uint32_t hidden_parts) {
    drawlist_DrawModel(&mesh, 0, SceneDrawList, objdraw_WholeMatrices(mesh, matrix, hidden_parts), nullptr, draw_flags);
}

std::span<PartMatrix> objdraw_PoseWhole(const GpmModel& model, const FixMatrix& matrix, uint32_t hidden_parts) {
    const size_t drawn_parts = model.levels[0] ? model.levels[0]->sub_objects.size() : 0;
    g_pose.assign(std::max(model.collision.objects.size(), drawn_parts), {matrix, false});
    for (int part = 0; hidden_parts != 0 && part < std::ssize(g_pose); ++part)
        g_pose[part].hidden = hidden_parts & PartBit(part);
    return g_pose;
}

void objdraw_DrawGeneric(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int level) {
    objdraw_SetControlRegisters(object);
    if (object.def && object.def->pre_draw_fn) object.def->pre_draw_fn(mesh, draw_flags, object, level);
    if (object.objective_no != 0) SetCaptureRegisters(object);
    objdraw_DrawWhole(mesh, draw_flags, dcb_CurrentMatrix(object),
                      object.husk_final ? 0 : object.hidden_parts | HiddenRooms);
}

std::span<PartMatrix> objdraw_PoseGeneric(GpmModel& model, DCB& object) {
    if (!object.def || !object.def->pre_draw_fn) return objdraw_PoseWhole(model, dcb_CurrentMatrix(object));
    objdraw_RunPreDraw(object);
    return PoseByControllers(model, dcb_CurrentMatrix(object));
}

void objdraw_DrawDoor(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int) {
    SetDoorRegisters(object);
    objdraw_DrawWhole(mesh, draw_flags, dcb_CurrentMatrix(object), object.hidden_parts | HiddenRooms);
}

std::span<PartMatrix> objdraw_PoseDoor(GpmModel& model, DCB& object) {
    SetDoorRegisters(object);
    return PoseByControllers(model, dcb_CurrentMatrix(object));
}

std::span<PartMatrix> objdraw_PoseVehicle(GpmModel& model, DCB& object) {
    return objdraw_PoseWhole(model, dcb_CurrentMatrix(object));
}

void objdraw_RegisterClasses() {
    const struct {
        std::string_view tag;
        DrawRoutines routines;
    } classes[] = {
        {"gnrc", {objdraw_DrawGeneric, nullptr, objdraw_PoseGeneric}},
        {"trcr", {objdraw_DrawGeneric, PreDrawTracer, objdraw_PoseGeneric}},
        {"bldg", {DrawBuilding, nullptr, PoseBuilding}},
        {"ewpn", {DrawCarriedWeapon, nullptr, PoseCarriedWeapon}},
        {"pwp0", {DrawPowerup, nullptr, nullptr}},
        {"door", {objdraw_DrawDoor, nullptr, objdraw_PoseDoor}},
        {"tree", {objdraw_DrawTree, nullptr, objdraw_PoseVehicle}},
        {"org0", {objdraw_DrawSoldier, objdraw_PreDrawSoldier, objdraw_BuildPartMatrices}},
        {"bone", {objdraw_DrawSoldier, objdraw_PreDrawSoldier, objdraw_BuildPartMatrices}},
        {"bfst", {objdraw_DrawFirstBoneSet, objdraw_PreDrawSoldier, objdraw_PoseFirstBoneSet}},
    };
    for (const auto& row : classes) objdraw_Register(MakeRenderTag(row.tag), row.routines);
}
