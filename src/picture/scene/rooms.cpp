// picture/scene/rooms.cpp
//
// Which rooms of the collected buildings can be seen.
#include <algorithm>

#include "code/dcb_pool.h"
#include "picture/scene/occluders.h"
#include "picture/scene/shown_model.h"
#include "picture/scene/visibility.h"
#include "render/models/gpm_model.h"
#include "render/view.h"
#include "terrain/draw.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"

namespace {

void AddRooms(const DCB& building, uint32_t rooms) {
    if (const int slot = dcb_PoolIndexOf(&building, PoolId::kStatics); slot >= 0) BuildingVisibility[slot] |= rooms;
}

bool WaterLiesBetween(int32_t bottom, int32_t top) { return bottom < EnvDef.water_level && top > EnvDef.water_level; }

bool StandsInWater(const DCB& building) {
    const GpmModel* model = render_ShownModel(building);
    const int32_t z = building.loc.pos.z;
    return model && WaterLiesBetween(z + model->collision.box.min.z, z + model->collision.box.max.z);
}

// What shows through the building is not hidden by it.
void LookInto(const DCB& building) {
    const size_t before = PortalViews.through.All().size();
    AddRooms(building, render_VptFromOutside(building));
    for (OccluderEntry& entry : render_KeptOccluders()) {
        if (entry.object == &building && entry.HasOpenings())
            entry.viewthrus = PortalViews.through.All().subspan(before);
    }
}

void LookFromOutside() {
    PortalViews.outside_visible = true;
    for (const VisEntry& row : Visible.hulls) {
        if (render_RoomsSeen(*row.object) & kHidesThings) LookInto(*row.object);
    }
    for (VisEntry& row : Visible.hulls) {
        if (render_TOC(*row.object))
            row.object = nullptr;
        else if (!(render_RoomsSeen(*row.object) & kHidesThings))
            AddRooms(*row.object, row.object->exterior_portal ? kEveryRoom : kShellOnly);
    }
}

// Answers whether the water stands in one of them. A tunnel that is reached may lead on to further ones.
bool LookThroughTunnels() {
    bool wet = false;
    for (size_t i = 0; i < PortalViews.links.size(); ++i) {
        const PortalLink& link = *PortalViews.links[i];
        const DCB& next = *link.other;
        const uint32_t rooms = render_VptFromInside(next, link.other_room);
        AddRooms(next, rooms);
        wet |= rooms & ~kShellOnly &&
               WaterLiesBetween(next.loc.pos.z - next.bound_radius, next.loc.pos.z + next.bound_radius);
    }
    return wet;
}

// Answers whether the water stands in one of the buildings that the camera looks through.
bool LookFromInside(const Interiors& around_camera) {
    bool wet = false;
    for (const InteriorRef reference : around_camera.refs) {
        const std::optional<Room> room = render_RoomOf(reference);
        if (!room) continue;
        AddRooms(*room->building, render_VptFromInside(*room->building, room->number));
        wet |= StandsInWater(*room->building);
    }
    wet |= LookThroughTunnels();

    for (VisEntry& row : Visible.hulls) {
        if (render_RoomsSeen(*row.object) & kEveryRoom) continue;
        if (render_TOC(*row.object))
            row.object = nullptr;
        else if (row.has_portals)
            LookInto(*row.object);
        else
            AddRooms(*row.object, kEveryRoom);
    }
    return wet;
}

}  // namespace

uint32_t render_RoomsSeen(const DCB& building) {
    const int slot = dcb_PoolIndexOf(&building, PoolId::kStatics);
    return slot >= 0 ? BuildingVisibility[slot] : kEveryRoom;
}

void render_ComputeVisibility() {
    BuildingVisibility = {};
    PortalViews.Clear();
    for (const OccluderEntry& entry : render_KeptOccluders()) {
        if (entry.HasOpenings()) AddRooms(*entry.object, kHidesThings);
    }

    const Interiors around_camera = collide_TestPoint(SceneCamera.position);
    if (around_camera.count == 0) LookFromOutside();
    // The ground in view may all lie above the water, and a flooded room still needs its mirror image.
    TerrainFrame.force_water = around_camera.count > 0 && LookFromInside(around_camera);
    Visible.water_visible = TerrainFrame.force_water || PortalViews.outside_visible || PortalViews.exit;
}

std::optional<Room> render_RoomOf(uint32_t reference) {
    DCB* building = reference ? dcb_Pool(PoolId::kStatics).Slot(collide_BuildingOf(reference)) : nullptr;
    if (!building) return std::nullopt;
    return Room{building, collide_RoomOf(reference)};
}

std::optional<Room> render_RoomOf(const DCB& object) { return render_RoomOf(object.interior_refs[0]); }
