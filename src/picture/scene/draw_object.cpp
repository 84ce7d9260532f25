// picture/scene/draw_object.cpp
//
// One object: which of its models, at which level, through which routine. The passes are in object_passes.cpp.
#include <algorithm>

#include "ai/ai_record.h"
#include "ai/definition.h"
#include "code/avatars/avatars.h"
#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/objects/wreck_stages.h"
#include "effects/scars.h"
#include "picture/scene/object_passes.h"
#include "picture/scene/shown_model.h"
#include "picture/video/video.h"
#include "render/drawing/drawlist.h"
#include "render/lights/lights.h"
#include "render/models/collision_view.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/lod.h"
#include "session/game_flags.h"
#include "terrain/sky/env_def.h"

namespace {

void SetRegister(int number, int32_t value) { ControlRegisters[number].value = value; }

// Answers the level that was drawn, if any.
std::optional<int> DrawModel(int32_t projected_radius, GpmModel& model, DCB& object, uint32_t draw_flags) {
    SetRegister(ControlDriver("TEX_TEAM"), object.team);
    if (projected_radius <= kSmallestDrawnRadius) return std::nullopt;

    const LodChoice choice = render_SelectLod(model, projected_radius);
    int level = choice.level;
    while (level > 0 && !(model.levels[level] && model.draw_routines[level])) --level;
    const DrawFn draw = object.def && object.def->draw_fn ? object.def->draw_fn : model.draw_routines[level];
    if (!draw || !model.levels[level]) return std::nullopt;

    LodBlend = choice.blend;
    draw(*model.levels[level], draw_flags, object, level);
    return level;
}

// A wreck may change into a second one. For a while both are drawn, and the first fades away by its registers.
void DrawHuskTransition(int32_t projected_radius, DCB& object, uint32_t draw_flags) {
    render_FadeStages(object);
    if (wreck_SecondOf(object) == SecondWreck::kBesideFirst)
        DrawModel(projected_radius, *object.husk_final, object, draw_flags & kDrawUnderWater);
}

}  // namespace

void objdraw_SetControlRegisters(const DCB& object) {
    const int phase = light_FlickerPhase(object.loc.pos);
    SetRegister(ControlDriver("FLICKER"), EnvDef.flicker_a[phase]);
    SetRegister(ControlDriver("SWING"), EnvDef.flicker_b[phase]);

    const AiRecord* ai = object.ai;
    if (!ai) return;
    const AiType type = ai->def ? ai->def->type : AiType::kNone;
    if (type == AiType::kGround || type == AiType::kHelo) {
        const bool flies = type == AiType::kHelo;
        SetRegister(flies ? ControlDriver("HELO_GUNYAW") : ControlDriver("VEHICLE_GUNYAW"), ai->turret_place.yaw >> 16);
        SetRegister(flies ? ControlDriver("HELO_GUNPITCH") : ControlDriver("VEHICLE_GUNPITCH"),
                    ai->turret_place.pitch >> 16);
    }
    if (!object.def || !object.def->attrib.Has(ItemAttrib::kFastRope))
        SetRegister(ControlDriver("VEHICLE_SPECIAL1"), ai->attachments[0].position);
    SetRegister(ControlDriver("VEHICLE_SPECIAL2"), ai->attachments[1].position);
}

void render_FadeStages(const DCB& object) {
    const auto set_share = [](int number, float share) {
        SetRegister(number, math_FloatToFix(std::clamp(share, 0.0f, 1.0f)));
    };
    const FallTimes fall = wreck_FallTimes(object);
    set_share(ControlDriver("OBJECT_DESTROY"), fall.Progress());
    for (int stage = 0; stage < kFallStages; ++stage)
        set_share(ControlDriver("OBJECT_DESTROY01") + stage, fall.ShareOf(stage));
}

void render_DrawObject(int32_t projected_radius, GpmModel* model, DCB& object, uint32_t draw_flags) {
    if (!model) model = render_ShownModel(object);
    if (!model) return;
    if (game_Flags.Has(GameFlag::kCollisionView)) {
        modelgpm_DrawCollision(*model, render_WorldMatrix(object), vid_GeneralVertices());
        return;
    }

    if (object.loc.pos.z < EnvDef.water_level) draw_flags |= kDrawUnderWater;
    if (render_ShowsWreck(object) && object.husk_final && object.def) {
        DrawHuskTransition(projected_radius, object, draw_flags);
        // It takes the first one's place with the object's next update, which may be some ticks away.
        if (wreck_SecondOf(object) == SecondWreck::kAlone) model = object.husk_final;
    }
    const std::optional<int> level = DrawModel(projected_radius, *model, object, draw_flags);
    if (level && object.scar_mesh && !(draw_flags & (kDrawShadow | kDrawWithoutScars)) &&
        !game_Flags.Has(GameFlag::kNoScars))
        scar_DrawObject(object, *level);
}

void render_DrawInParts(int32_t projected_radius, DCB& object, uint32_t draw_flags) {
    const ResolvedCombo* combo = object.combo;
    if (!combo || !combo->body || !combo->head) return render_DrawObject(projected_radius, nullptr, object, draw_flags);

    combo_SetCamo(combo->head_camo);
    render_DrawObject(projected_radius, combo->head, object, draw_flags);
    combo_SetCamo(combo->body_camo);
    light_SetOwnerContext(&object, 0);
    render_DrawObject(projected_radius, combo->body, object, draw_flags | kDrawSecondPart);
}
