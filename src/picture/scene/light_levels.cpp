// picture/scene/light_levels.cpp
#include "picture/scene/light_levels.h"

#include <algorithm>
#include <cmath>

#include "characters/chase_camera.h"
#include "cine/cinematics.h"
#include "picture/scene/visibility.h"
#include "render/lights/light_selection.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/collide.h"
#include "weapons/hull_traces.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr int32_t kSunRayLength = 200 * kFixOne;

// Each ray sees the hulls shrunk by so much more, which gives a shadow a soft edge.
constexpr int32_t kSunRayRadii[] = {-kFixOne / 8, -kFixOne * 5 / 16, -kFixOne / 2};

constexpr int32_t kMeteringDistance = 8 * kFixOne;
constexpr float kGainOfOne = 64;
constexpr float kBlack = 0.0001f;  // less light than any colour gives, but something to divide by

int BlockedSunRays(FixVec3 point, const DCB& object) {
    if (object.pair_count == 0) return 0;
    const FixVec3 towards_light = point + math_Scale(env_LightDirectionFixed(), kSunRayLength);
    return static_cast<int>(std::ranges::count_if(kSunRayRadii, [&](int32_t radius) {
        return !los_TraceObject({point, &object}, {towards_light}, radius, true);
    }));
}

std::optional<Room> RoomAt(FixVec3 point, const DCB& viewer) {
    const HullSphere probe = {point, kFixOne / 2};
    Interiors found;
    for (DCB* partner : collide_Partners(viewer)) collide_SpheresVsHull({&probe, 1}, *partner, found);
    return render_RoomOf(found.refs[0]);
}

// 0 to 1. The colour is taken before the gain, which is what is being worked out.
float Brightness(const EnvColor& color) {
    const Argb rgb = color.raw_plus_flash;
    return (0.5f * (rgb >> 8 & 255) + 0.25f * ((rgb >> 16 & 255) + (rgb & 255))) / 255;
}

struct Lighting {
    float direct = 0, upper = 0, lower = 0;
};

Lighting LightingAt(FixVec3 point, const DCB& viewer) {
    const std::optional<Room> room = RoomAt(point, viewer);
    if (!room) {
        // Shade counts half as much as it does for an object, on purpose.
        const float sun_share = static_cast<float>(8 - BlockedSunRays(point, viewer)) / 8;
        return {sun_share * Brightness(EnvDef.light), Brightness(EnvDef.sky), Brightness(EnvDef.ambient)};
    }
    return room->building->graphic ? Lighting{0, Brightness(EnvDef.ceiling), Brightness(EnvDef.floor)} : Lighting{};
}

}  // namespace

float render_SetObjectLights(const DCB& object) {
    const std::optional<Room> room = render_RoomOf(object);
    const bool room_has_lamps = room && room->building->graphic;
    light_SetInteriorContext(room_has_lamps ? room->building : nullptr, room_has_lamps ? room->number : 0);

    const FixBox box = FixBox::Around(object.loc.pos, object.bound_radius);
    light_SelectForBox(box.min, box.max);
    return room ? 1 : render_ObjectSunlight(object);
}

float render_ObjectSunlight(const DCB& object) {
    // The centre is not turned with the object, on purpose.
    return static_cast<float>(4 - BlockedSunRays(object.loc.pos + object.sphere_centre, object)) / 4;
}

int32_t render_LightLevelAt(FixVec3 point, const DCB& viewer) {
    const auto [direct, upper, lower] = LightingAt(point, viewer);
    const Vec3 light = env_LightDirection();
    const float on_floors = light.y * direct + upper;
    const float on_walls = (lower + upper) * 0.707f + std::hypot(light.x, light.z) * direct;
    const float brightest = std::max({direct, upper, lower, on_floors, on_walls});

    const float usual = EnvDef.iris_center * kGainOfOne;
    const float adapted = usual / (2 * std::max(brightest, kBlack));
    const float level = ((100 - EnvDef.iris_percent) * usual + adapted * EnvDef.iris_percent) * 0.01f;
    return std::clamp(math_Trunc(std::min(level, 255.0f)), 0, 255);
}

int32_t render_ViewBrightness(const DCB& viewer) {
    const bool by_cinematic = cine_IsPlaying() && cine_UsesOwnCamera();
    const Placement eye = by_cinematic ? cine_CameraPos() : ChaseCamera.view;
    const FixVec3 far = objhull_SegmentTest(eye.pos, viewer, math_DirFromAngles(eye, kMeteringDistance)).point;
    const FixVec3 third = math_Scale(eye.pos - far, kFixOne / 3);
    return (render_LightLevelAt(far, viewer) + render_LightLevelAt(far + third, viewer) +
            render_LightLevelAt(far + third + third, viewer)) /
           3;
}
