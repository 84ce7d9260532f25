// effects/object_effects.cpp
#include "effects/object_effects.h"

#include <unordered_map>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "render/lights/lights.h"
#include "render/models/gpm_model.h"
#include "render/models/sub_objects.h"
#include "render/scene/visibility.h"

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

// An object's record has room for one handle, a model for many lamps.
struct ObjectLamps {
    uint32_t table_age;  // light_TableAge when they were made: in a table that was cleared since, they are gone
    std::vector<LightHandle> handles;
};
std::unordered_map<const DCB*, ObjectLamps> g_lamps;

// In a building a part is a room, and its lamp shines there alone; any other in the room that the object stands in.
void GiveOwner(LightHandle handle, const GpmLight& lamp, const DCB& object) {
    const bool is_building = object.def && object.def->type == ItemType::kBuilding;
    if (is_building && lamp.sub_object != 0) return light_SetOwner(handle, &object, lamp.sub_object);
    if (const std::optional<Room> room = render_RoomOf(object)) light_SetOwner(handle, room->building, room->number);
}

LightHandle CreateLamp(const GpmLight& lamp, const DCB& object, const FixMatrix& model_to_world) {
    const LightHandle handle =
        light_Create(math_FloatToFix(lamp.radius), math_TransformPoint(model_to_world, lamp.position), kLightForever,
                     0xFFFFFF, LightMode::kSteady);
    if (lamp.color.source != kGpmSourceNone) light_SetAnimator(handle, &lamp.color);
    GiveOwner(handle, lamp, object);
    for (const auto& [bit, flag] : kLampFlags) {
        if (lamp.flags & bit) light_SetFlags({}, handle, flag);
    }
    return handle;
}

void FreeLamps(DCB& object) {
    const auto lamps = g_lamps.extract(&object);
    if (!lamps) return;
    for (const LightHandle handle : lamps.mapped().handles) {
        if (lamps.mapped().table_age == light_TableAge()) light_Free(handle);
        if (object.light == handle) object.light = kNoLight;
    }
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

void obj_CreateModelLights(DCB& object) {
    FreeLamps(object);
    if (!object.graphic || object.graphic->lights.empty()) return;

    const FixMatrix model_to_world = math_MatFromPlacement(object.loc);
    ObjectLamps& lamps = g_lamps[&object] = {light_TableAge(), {}};
    for (const GpmLight& lamp : object.graphic->lights)
        lamps.handles.push_back(CreateLamp(lamp, object, model_to_world));
    light_Free(object.light);
    object.light = lamps.handles.back();
}

void obj_FreeLights(DCB& object) {
    FreeLamps(object);
    light_Free(object.light);
    object.light = kNoLight;
}
