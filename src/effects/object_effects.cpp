// effects/object_effects.cpp
#include "effects/object_effects.h"

#include <unordered_map>
#include <vector>

#include "code/dcb_pool.h"
#include "code/objects/frames.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "picture/scene/visibility.h"
#include "render/lights/lights.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"

namespace {

constexpr int32_t kFlashRadius = kFixOne * 3 / 2;
constexpr Argb kFlashColor = 0xFFE0A0;
constexpr int32_t kFlashTicks = 5;

// What the flags of a model's lamp become.
constexpr std::pair<uint8_t, LightFlag> kLampFlags[] = {
    {kGpmLightNoCorona, LightFlag::kNoCorona},
    {kGpmLightSparesTerrain, LightFlag::kSparesTerrain},
    {kGpmLightSparesModels, LightFlag::kSparesModels},
};

struct Lamp {
    LightHandle handle;
    const GpmLight* part;  // of the model
};

struct ObjectLamps {
    uint32_t table_age;  // light_TableAge when they were made: in a table that was cleared since, they are gone
    Placement loc;       // of the object, when they were placed
    std::vector<Lamp> lamps;

    bool Exist() const { return table_age == light_TableAge(); }
};
std::unordered_map<const DCB*, ObjectLamps> g_lamps;

// A lamp on a part shines on that part or room alone; any other in the room that the object stands in.
void GiveOwner(const Lamp& lamp, const DCB& object) {
    if (lamp.part->sub_object != 0) return light_SetOwner(lamp.handle, &object, lamp.part->sub_object);
    const Room room = render_RoomOf(object).value_or(Room{});
    light_SetOwner(lamp.handle, room.building, room.number);
}

void Place(ObjectLamps& kept, const DCB& object) {
    kept.loc = object.loc;
    const FixMatrix model_to_world = dcb_BuildMatrix(object);
    for (const Lamp& lamp : kept.lamps) {
        light_Move(lamp.handle, math_TransformPoint(model_to_world, lamp.part->position));
        GiveOwner(lamp, object);
    }
}

Lamp CreateLamp(const GpmLight& part) {
    const LightHandle handle =
        light_Create(math_FloatToFix(part.radius), {}, kLightForever, 0xFFFFFF, LightMode::kSteady);
    if (part.color.source != kGpmSourceNone) light_SetAnimator(handle, &part.color);
    for (const auto& [bit, flag] : kLampFlags) {
        if (part.flags & bit) light_SetFlags({}, handle, flag);
    }
    return {handle, &part};
}

void FreeLamps(const DCB& object) {
    const auto kept = g_lamps.extract(&object);
    if (!kept || !kept.mapped().Exist()) return;
    for (const Lamp& lamp : kept.mapped().lamps) light_Free(lamp.handle);
}

}  // namespace

FixMatrix c4fx_NodeMatrix(const GpmModel& model, int sub_object, const FixMatrix& model_to_world) {
    const GpmRModel* level = model.levels[0].get();
    if (!level || sub_object < 0 || static_cast<size_t>(sub_object) >= level->anims.size()) return model_to_world;

    // The parts are moved in the model's own frame, where floats are as exact as the fixed point is.
    const Mat4 moved = modelgpm_CalcSubObjMatrices(*level, {&kMat4Identity, 1}, nullptr)[sub_object];
    return math_MatMul(model_to_world, math_MatFromD3D(moved));
}

NodePoint c4fx_NodeTransform(const GpmModel& model, const GpmUserpoint& point, const FixMatrix& model_to_world, DCB&) {
    const FixMatrix node = c4fx_NodeMatrix(model, point.sub_object, model_to_world);
    return {math_TransformPoint(node, point.position), mtx_TransformFixed(node, point.direction)};
}

void c4fx_AttachEmitter(DCB& object, FixVec3 position) {
    if (object.light == kNoLight)
        object.light = light_Create(kFlashRadius, position, kLightForever, kFlashColor, LightMode::kOneFrame);
    light_SetTimer(object.light, LightMode::kFadeOnceSeen, kFlashTicks);
    light_SetOwner(object.light, &object, 0);
    light_Move(object.light, position);
    light_SetIntensity(object.light, 1);
}

void obj_CreateModelLights(const DCB& object) {
    FreeLamps(object);
    if (!object.graphic || object.graphic->lights.empty()) return;
    ObjectLamps& kept = g_lamps[&object] = {light_TableAge(), {}, {}};
    for (const GpmLight& part : object.graphic->lights) kept.lamps.push_back(CreateLamp(part));
    Place(kept, object);
}

void obj_UpdateLamps() {
    for (auto& [object, kept] : g_lamps) {
        if (!kept.Exist()) continue;
        const float intensity = object->flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden}) ? 0 : 1;
        for (const Lamp& lamp : kept.lamps) light_SetIntensity(lamp.handle, intensity);
        if (object->loc != kept.loc) Place(kept, *object);
    }
}

void obj_FreeLights(DCB& object) {
    FreeLamps(object);
    light_Free(object.light);
    object.light = kNoLight;
}
