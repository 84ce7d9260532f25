// picture/scene/object_passes.cpp
#include "picture/scene/object_passes.h"

#include <algorithm>

#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/weapons/weapondef.h"
#include "effects/trails.h"
#include "picture/scene/light_levels.h"
#include "picture/scene/occluders.h"
#include "picture/scene/player_view.h"
#include "picture/scene/shown_model.h"
#include "picture/scene/visibility.h"
#include "render/drawing/drawlist.h"
#include "render/lights/light_selection.h"
#include "render/models/gpm_model.h"
#include "render/view.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/plants/foliage.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/round_query.h"
#include "weapons/soldier_aim.h"

namespace {

constexpr int32_t kDampFoot = kFixOne / 4;  // so much of a building may lie under water without its being cut
constexpr int32_t kFeetBelowOrigin = kFixOne;

constexpr uint8_t kCoverBits = 0x3;
constexpr int kFoliageTypes = 4;
constexpr int32_t kCoverRadius = 4 * kFixOne;

constexpr int32_t kBeamLength = 8 * kFixOne, kBeamStep = kFixOne / 4;
constexpr size_t kBeamPoints = kBeamLength / kBeamStep;

bool g_water_clip = false;

// A copy of the draw list's top state, for as long as one object is drawn.
class ObjectState {
public:
    ObjectState() { drawlist_PushTop(SceneDrawList); }
    ~ObjectState() { drawlist_Pop(SceneDrawList); }
    DrawState* operator->() const { return &SceneDrawList.Top(); }

    void ClipIfUnderWater(int32_t lowest_point) const {
        if (g_water_clip && lowest_point < EnvDef.water_level) SceneDrawList.Top().flags |= kDrawClipped;
    }
};

float LightTransfer(const DCB& building) { return building.def ? building.def->light_transfer : 0; }

// Doors, and whatever parts follow the rooms, are always drawn.
uint32_t ShownParts(const DCB& building) {
    uint32_t parts = render_RoomsSeen(building);
    if (!building.def) return parts;
    for (const uint8_t first : {building.def->doors.first_door, building.def->doors.first_subobject}) {
        if (first != 0 && first < 32) parts |= ~0u << first;
    }
    return parts;
}

void DrawBuilding(const VisEntry& row) {
    DCB& building = *row.object;
    const ObjectState state;
    state->blend = LightTransfer(building);
    state.ClipIfUnderWater(building.loc.pos.z + render_ShownModel(building)->collision.box.min.z + kDampFoot);
    light_SetInteriorContext(&building, 0);
    const FixBox box = FixBox::Around(building.loc.pos, building.bound_radius);
    light_SelectForBox(box.min, box.max);

    const auto draw = [&](uint32_t parts, uint32_t flags = 0) {
        HiddenRooms = ~parts;
        render_DrawObject(row.projected_radius, nullptr, building, kDrawRoomsIndoors | flags);
    };
    const uint32_t parts = ShownParts(building);
    if (!row.has_portals) return draw(parts);
    draw(parts & kShellOnly);
    draw(parts & ~kShellOnly, kDrawWithoutScars);
}

// From afar the grass round him is drawn into the depth buffer alone. The further away, the more of it hides him.
void DrawCover(const DCB& person) {
    const int32_t metres = math_Distance(person.loc.pos, SceneCamera.position) >> 16;
    const int alpha_reference = std::clamp(4096 / (metres + 1), 8, 128);
    for (int type = 0; type < kFoliageTypes; ++type)
        foliage_DrawType(type, person.loc.pos, kCoverRadius, alpha_reference);
}

void DrawPerson(VisEntry& row, PersonPass pass) {
    DCB& person = *row.object;
    const bool in_cover = person.cover & kCoverBits;
    if (pass.cover_only && !in_cover) return;
    if ((person.loc.pos.z - kFeetBelowOrigin < EnvDef.water_level) != pass.below_water) return;
    const std::optional<Room> room = render_RoomOf(person);
    if (!room && render_TOC(person)) {
        row.object = nullptr;
        return;
    }
    if (in_cover && !pass.cover_only && !person.parent) DrawCover(person);

    const ObjectState state;
    if (room) state->blend = LightTransfer(*room->building);
    state->brightness = render_SetObjectLights(person);
    light_SetOwnerContext(&person, 0);
    render_DrawInParts(row.projected_radius, person,
                       (room ? kDrawIndoors : 0) | (pass.cover_only ? kDrawLikeTerrain : 0));
}

void DrawLaserBeam(DCB& person) {
    if (person.seat != 0 || &person == SceneView.inside) return;
    if (!person.weapon_rec || !person.weapon_rec->Has(WeaponFlag::kLaserBeam) || !soldier_ShowsWeapon(person)) return;

    const MuzzlePlace muzzle = player_GetMuzzlePlacement(person);
    std::optional<RoundQuery> beam =
        rounds_InitQuery(muzzle.position, muzzle.position + math_Scale(muzzle.direction, kBeamLength));
    if (!beam) return;
    beam->skip[0] = &person;
    const int32_t length = rounds_HitTestWorld(*beam).hit ? beam->hit_distance : kBeamLength;

    std::array<FixVec3, kBeamPoints + 1> points;
    size_t count = 0;
    for (int32_t along = 0; along < length && count < kBeamPoints; along += kBeamStep)
        points[count++] = beam->At(along);
    if (count < kBeamPoints) {  // a trail's last point only gives it a direction
        points[count++] = beam->At(length);
        points[count++] = beam->At(length);
    }
    trail_DrawPoints(kTrailGlow, std::span(points).first(count));
}

}  // namespace

void render_SetWaterClip(bool on) {
    g_water_clip = on;
    // Height becomes u, with the surface at the clip texture's middle.
    SceneDrawList.clip_matrix = {{{}, {1}, {}, {0.5f - math_FixToFloat(EnvDef.water_level), 0, 0, 1}}};
}

void render_DrawHullObjects() {
    for (const VisEntry& row : Visible.hulls) {
        if (row.object) DrawBuilding(row);
    }
    HiddenRooms = 0;
    light_ClearContexts();
}

void render_DrawVisibleObjects() {
    for (const VisEntry& row : Visible.objects) {
        DCB& object = *row.object;
        const bool indoors = object.interior_refs[0] != 0;
        if (!indoors && render_TOC(object)) continue;

        const ObjectState state;
        if (const std::optional<Room> room = render_RoomOf(object)) state->blend = LightTransfer(*room->building);
        state->brightness = render_SetObjectLights(object);
        state.ClipIfUnderWater(object.loc.pos.z - object.bound_radius);
        render_DrawObject(row.projected_radius, nullptr, object, indoors ? kDrawIndoors : 0);
    }
    light_ClearContexts();
}

void render_DrawPersons(PersonPass pass) {
    SceneDrawList.ground_tile = polytrn_GetTileTexMatrix;
    for (VisEntry& row : Visible.persons) {
        if (row.object) DrawPerson(row, pass);
    }
    light_ClearContexts();
}

void render_DrawLaserBeams() {
    if (!SceneView.night_vision) return;
    for (const VisEntry& row : Visible.persons) {
        if (row.object) DrawLaserBeam(*row.object);
    }
}
