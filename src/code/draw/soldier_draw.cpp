// code/draw/soldier_draw.cpp
//
// A soldier by his bones, with what he wears and holds.
#include "audio/channels.h"
#include "characters/animation/actions.h"
#include "characters/animation/anim_map.h"
#include "characters/animation/skeleton.h"
#include "characters/face.h"
#include "code/draw/draw_classes.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/weapons/weapondef.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "mission/script/voice.h"
#include "picture/scene/player_view.h"
#include "render/drawing/drawlist.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"
#include "render/view.h"
#include "session/session.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr int32_t kRegisterFull = 0xFFFF;
constexpr int32_t kTalkPerVoiceLevel = 64;
constexpr int32_t kFadeStart = kTicksPerSecond, kFadeEnd = 4 * kTicksPerSecond;  // on a dead man's `state_timer`
constexpr int32_t kSmallestWeapon = 2 * kFixOne;                                 // pixels of radius

struct Drawing {
    DCB& soldier;
    uint32_t flags;
    int level;
    BoneMatrices bones;
    int bone_count;
    BodyPoints points;

    void Add(const GpmModel* model, const Mat4& matrix) const {
        drawlist_DrawModel(objdraw_LevelOf(model, level), 0, SceneDrawList, {&matrix, 1}, nullptr, flags);
    }

    void Add(StandardItem which, const Mat4& matrix) const {
        if (const ItemDefS* item = dcb_StandardItem(which)) Add(item->graphic, matrix);
    }
};

// Only his shadow is drawn then.
bool IsSeenThroughHisEyes(const DCB& soldier) { return SceneView.inside == &soldier && !objdraw_IsShadowPass(); }

void DrawParachute(const Drawing& drawing) {
    const PersonDcb* person = AsPerson(&drawing.soldier);
    if (!person || (person->canopy[0] == 0 && person->canopy[1] == 0) || drawing.bone_count == 0) return;
    ControlRegisters[ControlDriver("PARA")].value = 2 * person->canopy[0];
    ControlRegisters[ControlDriver("PARA_O")].value = 2 * person->canopy[1];
    const Placement upright = {math_VecFromD3DMatrixPos(drawing.bones[0]), person->prev_loc.yaw + kHalfTurn, 0, 0};
    drawing.Add(StandardItem::kParachute, math_D3DMatFromPlacement(upright));
}

void DrawBody(Drawing& drawing, GpmRModel& mesh) {
    const DCB& soldier = drawing.soldier;
    const std::span<Mat4> bones = std::span(drawing.bones).first(drawing.bone_count);
    for (int part = 0; soldier.hit_parts != 0 && part < drawing.bone_count; ++part) {
        if (soldier.hit_parts & PartBit(part)) HidePart(bones[part]);
    }
    face_SetCurrent(soldier.face_id);
    drawlist_PushTop(SceneDrawList).override_texture = CurrentFace.color;
    drawlist_DrawModel(&mesh, objdraw_ShadowWord(soldier), SceneDrawList, bones, nullptr, drawing.flags);
    drawlist_Pop(SceneDrawList);
    face_ClearCurrent();
}

void DrawOptics(const Drawing& drawing) {
    const DCB& soldier = drawing.soldier;
    if (soldier.flags.Has(DcbFlag::kNightVision)) {
        ControlRegisters[ControlDriver("NVG_FLIP")].value = soldier.flags.Has(DcbFlag::kDead) ? kRegisterFull : 0;
        drawing.Add(StandardItem::kGoggles, drawing.points.head);
    }
    if (soldier.flags.Has(DcbFlag::kBinoculars) && anim_Flags(soldier.anim_request).Has(AnimFlag::kUpperBodyFree)) {
        drawing.Add(StandardItem::kBinoculars, drawing.points.hand);
    }
}

bool IsTooSmallToSee(const GpmModel& model, const Mat4& at) {
    const FixVec3 in_view = math_TransformPoint(SceneCamera.view, math_VecFromD3DMatrixPos(at));
    return view_SphereClipFlags(SceneCamera, in_view, model.radius).radius < kSmallestWeapon;
}

void DrawWeapon(const Drawing& drawing) {
    DCB& soldier = drawing.soldier;
    WeaponDef* weapon = soldier.weapon_index != 0 ? wpn_GetRecord(soldier.weapon_index) : nullptr;
    if (!weapon || !soldier_ShowsWeapon(soldier)) return;
    soldier.weapon_rec = weapon;
    const GpmModel* model = weapon->third_person_model;
    if (model && (objdraw_IsShadowPass() || !IsTooSmallToSee(*model, drawing.points.held)))
        drawing.Add(model, drawing.points.held);
}

void DrawLoad(const Drawing& drawing) {
    const DCB* load = drawing.soldier.carried;
    if (!load || !load->def) return;
    Placement in_hand = drawing.soldier.loc;
    in_hand.pos = math_VecFromD3DMatrixPos(drawing.points.hand);
    drawing.Add(load->graphic, math_D3DMatFromPlacement(in_hand));
}

}  // namespace

void objdraw_PreDrawSoldier(GpmRModel&, uint32_t, const DCB& soldier, int) {
    const bool speaks = wac_Speaker() == &soldier;
    ControlRegisters[ControlDriver("TALK")].value =
        speaks ? std::min(sfx_VoiceLevel() * kTalkPerVoiceLevel, kFixOne) : 0;

    const bool fades = soldier.flags.Has(DcbFlag::kDead) && soldier.state_timer < kFadeEnd;
    // Full for the living, too, on purpose.
    ControlRegisters[ControlDriver("DEATH")].value =
        fades ? std::max(soldier.state_timer - kFadeStart, 0) * kFixOne / (kFadeEnd - kFadeStart) : kRegisterFull;
}

void objdraw_DrawSoldier(GpmRModel& mesh, uint32_t draw_flags, DCB& soldier, int level) {
    if (!soldier.anim_main) return;
    objdraw_PreDrawSoldier(mesh, draw_flags, soldier, level);
    Drawing drawing = {soldier, draw_flags & ~kDrawSecondPart, level};
    drawing.bone_count = anim_ComputeBones(drawing.bones, soldier, drawing.points);

    const bool with_kit = !(draw_flags & kDrawSecondPart);
    if (with_kit) DrawParachute(drawing);
    if (IsSeenThroughHisEyes(soldier)) return;
    DrawBody(drawing, mesh);
    if (!with_kit) return;
    DrawOptics(drawing);
    DrawWeapon(drawing);
    DrawLoad(drawing);
}

std::span<PartMatrix> objdraw_BuildPartMatrices(GpmModel& model, DCB& soldier) {
    BoneMatrices bones;
    const size_t count = anim_ComputeBones(bones, soldier);
    const std::span<PartMatrix> pose = objdraw_PoseWhole(model, dcb_BuildMatrix(soldier), soldier.hit_parts);
    for (size_t part = 0; part < std::min(count, pose.size()); ++part) pose[part].matrix = math_MatFromD3D(bones[part]);
    return pose;
}

void objdraw_DrawFirstBoneSet(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int level) {
    objdraw_PreDrawSoldier(mesh, draw_flags, object, level);
    if (!object.anim_main) return objdraw_DrawWhole(mesh, draw_flags, dcb_CurrentMatrix(object));

    Placement facing = object.loc;
    if (const PersonDcb* person = AsPerson(&object))
        facing = {object.loc.pos, person->aim_yaw, person->target_pitch, object.loc.roll};
    BoneMatrices bones;
    const int count = anim_BonesToWorld(*object.anim_main, bones, math_D3DMatFromPlacement(facing), mesh);
    drawlist_DrawModel(&mesh, 0, SceneDrawList, std::span(bones).first(count), nullptr, draw_flags);
}

std::span<PartMatrix> objdraw_PoseFirstBoneSet(GpmModel& model, DCB& object) {
    const FixMatrix world = math_MatFromPlacement(object.loc);
    const std::span<PartMatrix> pose = objdraw_PoseWhole(model, world);
    BoneMatrices bones;
    const size_t count = object.anim_main ? anim_BuildBoneMatrices2(bones, *object.anim_main, model) : 0;
    for (size_t part = 0; part < std::min(count, pose.size()); ++part)
        pose[part].matrix = math_MatMul(world, math_MatFromD3D(bones[part]));
    return pose;
}
