// server/map_markers.cpp
#include "server/map_markers.h"

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "hud/map/map_symbols.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr uint32_t kFeedTicks = 32;
constexpr uint8_t kGreyIndex = 0, kRedIndex = 5, kBlueIndex = 10, kNeutralIndex = 11;

MapFrame VehicleFrame(uint8_t unit_type) {
    if (unit_type == 2) return kFrameTank;
    if (unit_type == 3 || unit_type == 4) return kFrameHelicopter;
    if (unit_type >= 5 && unit_type <= 8) return kFrameBoat;
    return unit_type == 12 ? kFrameMotorcycle : kFrameCar;
}

std::optional<MapFrame> FrameOf(const DCB& object) {
    const ItemDefS& item = *object.def;
    if (item.type == ItemType::kPerson)
        return object.flags.Has(DcbFlag::kPlayer) ? std::nullopt : std::optional(kFrameSoldier);
    if (item.attrib.Has(ItemAttrib::kArmory)) return kFrameArmoury;
    if (item.attrib2.Has(ItemAttrib2::kFarp)) return kFrameFarp;
    if (item.type == ItemType::kBuilding || item.attrib.Has(ItemAttrib::kSpawnPoint)) return kFrameBuilding;
    if (object.flags.Has(DcbFlag::kDead)) return std::nullopt;
    if (item.type == ItemType::kVehicle) return VehicleFrame(item.unit_type);
    if (item.attrib.Has(ItemAttrib::kPowerup)) return kFrameThing;
    if (item.attrib.Has(ItemAttrib::kEWeap) && !(object.parent && dcb_IsVehicle(*object.parent))) return kFrameGun;
    return std::nullopt;
}

}  // namespace

std::optional<MarkerUpdate> server_MarkerFor(const DCB& object, int team) {
    if (!object.def || object.def->attrib.Has(ItemAttrib::kNoHud) || object.flags.Has(DcbFlag::kHidden))
        return std::nullopt;
    const bool is_objective = object.def->attrib.Has(ItemAttrib::kSpawnPoint);
    const std::optional<MapFrame> frame = FrameOf(object);
    if (!frame || (!is_objective && object.team != team && object.team != kNoTeam)) return std::nullopt;

    const uint8_t plain = *frame == kFrameBuilding ? kGreyIndex : kNeutralIndex;
    MarkerUpdate update = {dcb_GetHandle(&object), *frame,
                           object.team == 1   ? kBlueIndex
                           : object.team == 2 ? kRedIndex
                                              : plain};
    if (dcb_Pool(PoolId::kStatics).Holds(&object)) update.flags = kMarkerFixed;
    if (is_objective && object.objective_no != 0)
        update.parameter = (object.team == team ? kToDefend : kToAttack) | (object.objective_no & kObjectiveOrderMask);
    return update;
}

void server_FeedOwnMarkers() {
    if (!LocalPlayer.dcb || gameTick % kFeedTicks != 1) return;
    const int team = LocalPlayer.dcb->team;
    for (const HudMarker& marker : hud_Markers()) {
        const DCB* object = marker.flags & kMarkerTarget ? nullptr : dcb_FromHandle(marker.handle);
        if (object && (object->type_index == 0 || !server_MarkerFor(*object, team)))
            hud_ApplyMarkerUpdate({.handle = marker.handle, .flags = kMarkerNone});
    }
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (const auto update = server_MarkerFor(object, team)) hud_ApplyMarkerUpdate(*update);
        }
    }
}
