// stubs/flight_scenery.cpp
#include "stubs/flight_scenery.h"

#include <algorithm>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/files/parse.h"
#include "core/math/math_float.h"
#include "core/random.h"
#include "effects/control_drivers.h"
#include "render/drawing/drawlist.h"
#include "render/lights/light_selection.h"
#include "render/models/controllers.h"
#include "render/models/gpm_model.h"
#include "render/models/lod.h"
#include "render/models/model_cache.h"
#include "render/view.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"

namespace {

// Turns scenery lines into records in the static and vehicle pools, then moves, lights and draws
// them. The lines must all be read before scenery_CreateLamps, which walks the statics once and
// keeps the light handles for scenery_Tick to switch. Each tick drives the vehicles along their
// circles; each draw culls every object by its bounding sphere and queues the visible ones at a
// level of detail that suits their size on screen.
constexpr int32_t kDrivingSpeed = kFixOne / 12;  // in a tick: about 19 km/h
constexpr double kWheelRound = 2.5;              // metres

// Pixels of radius. Anything smaller is lost in the waves.
constexpr int32_t kSmallestMirrored = 5 * kFixOne;

// One handle for each light in the models of the placed statics.
std::vector<LightHandle> g_lamps;

// Every line begins: keyword, item id, x, y.
DCB* Place(const ParseTokens& line, PoolId pool, int32_t x, int32_t y, int32_t yaw) {
    // Index 0 counts as not found.
    const int index = item_IndexById(line.Int(1));
    GpmModel* model = index ? modelgpm_LoadByName(ItemDef[index].graphicName) : nullptr;
    DCB* object = model ? dcb_PoolFindFree(pool, Reuse::kYes) : nullptr;
    if (!object) {
        line.Report(1, "no such item, no model, or no room for it");
        return nullptr;
    }
    // Clears the record before the fields are set; afterwards it would wipe them.
    dcb_ClearRecord(*object);
    object->type_index = index;
    object->def = &ItemDef[index];
    object->graphic = model;
    // Stands on the ground, or on the water where that is higher.
    object->loc = {{x, y, std::max(polytrn_GetHeightInterp(x, y), EnvDef.water_level)}, yaw};
    return object;
}

// Reads a token in metres as 16.16 fixed point.
int32_t Metres(const ParseTokens& line, int index) { return math_FloatToFix(line.Real(index)); }

// Token 4 in whole degrees. Dividing first keeps the product small, at the cost of the remainder:
// 90 gives a quarter turn less at most 89 units.
int32_t Heading(const ParseTokens& line) { return line.Int(4) * (kQuarterTurn / 90); }

// heading, height above the ground, another model
void ReadStand(const ParseTokens& line) {
    DCB* object = Place(line, PoolId::kStatics, Metres(line, 2), Metres(line, 3), Heading(line));
    if (!object) return;
    // Added to the ground or water height that Place chose.
    object->loc.pos.z += Metres(line, 5);
    // If the other model does not load, the item's own stays. That one must load in either case,
    // or Place gives up.
    if (GpmModel* other = line.Has(6) ? modelgpm_LoadByName(line.Word(6)) : nullptr) object->graphic = other;
}

// heading, radius of its circle to the left
void ReadDrive(const ParseTokens& line) {
    DCB* object = Place(line, PoolId::kVehicles, Metres(line, 2), Metres(line, 3), Heading(line));
    if (!object) return;
    object->speed = kDrivingSpeed;
    // The angle per tick is the distance per tick over the radius. At 1/12 m and 20 m that is
    // about 0.0042 radians, a full circle in some 1500 ticks. The minimum of 1 m rules out
    // division by zero.
    object->spin.yaw = math_RadiansToAngle(math_FixToFloat(kDrivingSpeed) / std::max(line.Real(5), 1.0));
}

// radius, number of trees; those that would not stand on grass are left out
void ReadWood(const ParseTokens& line) {
    // The number counts attempts, at most 1000, and not the trees that end up standing.
    for (int tree = 0; tree < std::min(line.Int(5), 1000); ++tree) {
        // The larger of two random shares spreads the trees evenly over the disc: a quarter of
        // them fall within half the radius, which is a quarter of the area. A single share would
        // crowd them at the centre.
        const int32_t out = math_MulFix(Metres(line, 4), std::max(math_Rand16B(), math_Rand16B()));
        const int32_t bearing = math_Rand16B() << 16;
        const FixVec3 spot = math_DirFromAngles({{Metres(line, 2), Metres(line, 3), 0}, bearing}, out);
        if (polytrn_GetTileAttr(spot.x, spot.y) != SurfaceKind::kGrass) continue;
        DCB* object = Place(line, PoolId::kStatics, spot.x, spot.y, bearing * 7);  // as good as a random turn
        // The next tree uses the same item and pool, so stopping here gives one report and not one
        // for each tree.
        if (!object) return;
        object->loc.pos.z -= kFixOne / 4;  // on a slope the trunk must not stand on one edge
    }
}

void DrawObject(const DCB& object, uint32_t draw_flags) {
    const GpmModel& model = *object.graphic;
    const ProjectedSphere seen =
        view_SphereClipFlags(SceneCamera, math_TransformPoint(SceneCamera.view, object.loc.pos), model.radius);
    // When drawing clipped at the water, objects must be larger on screen to be worth the work.
    if (seen.IsCulled() || seen.radius <= (draw_flags & kDrawClipped ? kSmallestMirrored : kSmallestDrawnRadius))
        return;

    const FixVec3 reach = {model.radius, model.radius, model.radius};
    light_SetInteriorContext(&object, 1);  // so that a house's own lamp shines in its first room
    light_FindInBox(object.loc.pos - reach, object.loc.pos + reach, kMaxItemLights);
    // An object well above the water needs no clipping. With a radius of 8 m it must stand more
    // than 2 m above the surface.
    if (object.loc.pos.z - model.radius / 4 > EnvDef.water_level) draw_flags &= ~kDrawClipped;
    if (object.def->type == ItemType::kBuilding) draw_flags |= kDrawRoomsIndoors;
    const Mat4 world = math_D3DMatFromPlacement(object.loc);
    drawlist_DrawModel(model.levels[render_SelectLod(model, seen.radius).level].get(), 0, SceneDrawList, {&world, 1},
                       nullptr, draw_flags);
}

void SetWheels(int32_t turns, int32_t steering) {
    // The registers are shared by all models, so they must be set before each vehicle is drawn.
    ControlRegisters[ControlDriver("VEHICLE_WHEELS")].value = turns;
    ControlRegisters[ControlDriver("VEHICLE_STEERING")].value = steering;
}

}  // namespace

bool scenery_ReadLine(const ParseTokens& line) {
    const auto read = line.Is(0, "stand")   ? ReadStand
                      : line.Is(0, "drive") ? ReadDrive
                      : line.Is(0, "wood")  ? ReadWood
                                            : nullptr;
    if (read) read(line);
    // True once the keyword is known, even if nothing could be placed. Place has then reported the
    // line, and the caller does not report it again.
    return read;
}

void scenery_CreateLamps() {
    // Only statics get lamps: the position is worked out once, which would not do for a moving
    // vehicle.
    for (const DCB& object : dcb_Statics()) {
        for (const GpmLight& lamp : object.graphic->lights) {
            const FixVec3 position = math_TransformPoint(math_MatFromPlacement(object.loc), lamp.position);
            g_lamps.push_back(light_Create(math_FloatToFix(lamp.radius), position, kLightForever,
                                           modelgpm_GetControllerRGB(lamp.color), LightMode::kSteady));
            // Lamps in sub-object 0 stay without an owner.
            if (lamp.sub_object > 0) light_SetOwner(g_lamps.back(), &object, lamp.sub_object);
        }
    }
}

void scenery_Clear() {
    g_lamps.clear();
    dcb_PoolsClear();
}

void scenery_Tick() {
    for (VehicleDcb& vehicle : dcb_Vehicles()) {
        // Turns first and then steps ahead along the new heading, which traces the circle.
        vehicle.loc.yaw += vehicle.spin.yaw;
        vehicle.loc.pos = math_DirFromAngles(vehicle.loc, vehicle.speed);
        vehicle.loc.pos.z = polytrn_GetHeightInterp(vehicle.loc.pos.x, vehicle.loc.pos.y);
        // The wheel angle is a fraction of a turn in 16.16. A step of 5461 over a 2.5 m
        // circumference adds 2184, so a wheel goes round in about 30 ticks and wraps there.
        vehicle.wheel_angle = (vehicle.wheel_angle + math_Trunc(vehicle.speed / kWheelRound)) % kFixOne;
    }
    // The lamps shine only while the moon is the light source.
    for (const LightHandle lamp : g_lamps) light_SetIntensity(lamp, EnvDef.moon_is_light ? 1 : 0);
}

void scenery_Draw(uint32_t draw_flags) {
    for (const VehicleDcb& vehicle : dcb_Vehicles()) {
        SetWheels(vehicle.wheel_angle, kFixOne / 40);
        DrawObject(vehicle, draw_flags);
    }
    // Otherwise the statics would take over the last vehicle's wheel values.
    SetWheels(0, 0);
    for (const DCB& object : dcb_Statics()) DrawObject(object, draw_flags);
    light_ClearContexts();
    drawlist_Flush(FlushKind::kOpaque, SceneDrawList);
}
