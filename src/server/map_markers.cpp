// server/map_markers.cpp
#include "server/map_markers.h"

#include <algorithm>
#include <array>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "code/powerup.h"
#include "code/seats/seats.h"
#include "hud/map/map_symbols.h"
#include "hud/marks/name_tags.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "session/session.h"
#include "session/team_spawn.h"

namespace {

constexpr uint32_t kFeedTicks = 32;
constexpr uint8_t kGreyIndex = 0, kBlueIndex = 1, kRedIndex = 5, kOrangeIndex = 8, kNeutralIndex = 11;
constexpr uint8_t kBlueFlagIndex = 10;  // a blue that does not blink with its side

MapFrame VehicleFrame(uint8_t unit_type) {
    if (unit_type == 2) return kFrameTank;
    if (unit_type == 3 || unit_type == 4) return kFrameHelicopter;
    if (unit_type >= 5 && unit_type <= 8) return kFrameBoat;
    return unit_type == 12 ? kFrameMotorcycle : kFrameCar;
}

MapFrame PowerupFrame(const ItemDefS& item) {
    const PowerupDef* gives = powerup_FindDef(item.powerup_def);
    if (!gives) return kFrameThing;
    return gives->hit_points != 0 ? kFrameMedicalPack : gives->all_ammo ? kFrameAmmunition : kFrameThing;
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
    if (item.attrib.Has(ItemAttrib::kPowerup)) return PowerupFrame(item);
    if (item.attrib.Has(ItemAttrib::kEWeap) && !(object.parent && dcb_IsVehicle(*object.parent))) return kFrameGun;
    return std::nullopt;
}

uint8_t ColorOf(const DCB& object, MapFrame frame) {
    if (frame == kFrameGun) return kOrangeIndex;
    return object.team == 1          ? kBlueIndex
           : object.team == 2        ? kRedIndex
           : frame == kFrameBuilding ? kGreyIndex
                                     : kNeutralIndex;
}

// Where everybody fights for himself sides mean nothing, and what somebody drives would give him away.
bool IsSeenBy(int team, const DCB& object) {
    if (NetGame.HasSides()) return object.team == team || object.team == kNoTeam;
    return !dcb_IsPerson(object) && !(dcb_IsVehicle(object) && seat_CountRiders(object) > 0);
}

// By handle, which are in order.
std::vector<MarkerUpdate> MarkersOf(int team) {
    std::vector<MarkerUpdate> markers;
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (const auto update = server_MarkerFor(object, team)) markers.push_back(*update);
        }
    }
    return markers;
}

void Tell(const SrvPlayer& player, std::span<const MarkerUpdate> news) {
    if (player.IsLocal()) return static_cast<void>(std::ranges::for_each(news, hud_ApplyMarkerUpdate));
    while (!news.empty()) {
        std::array<uint8_t, 1 + UINT8_MAX * sizeof(MarkerUpdate)> buffer;
        BoundedWriter out(buffer);
        const size_t count = std::min<size_t>(news.size(), UINT8_MAX);
        out.U8(static_cast<uint8_t>(count));
        for (const MarkerUpdate& update : news.first(count)) hud_WriteMarkerUpdate(out, update);
        net_SendMessage(ToPlayer(player), ServerMapMarkers{{.body = out.Written()}});
        news = news.subspan(count);
    }
}

void Feed(SrvPlayer& player) {
    std::vector<MarkerUpdate> now = MarkersOf(player.team);
    std::vector<MarkerUpdate>& told = player.told_markers;
    const bool all_again = player.IsLocal() || told.empty() || gameTick - player.markers_told_at >= kMarkerTicks / 2;
    if (all_again) player.markers_told_at = gameTick;

    std::vector<MarkerUpdate> news;
    for (const MarkerUpdate& before : told) {
        if (!std::ranges::binary_search(now, before.handle, {}, &MarkerUpdate::handle))
            news.push_back({.handle = before.handle, .flags = kMarkerNone});
    }
    for (const MarkerUpdate& update : now) {
        if (all_again || !std::ranges::binary_search(told, update)) news.push_back(update);
    }
    told = std::move(now);
    Tell(player, news);
}

}  // namespace

std::optional<MarkerUpdate> server_MarkerFor(const DCB& object, int team) {
    if (!object.def || object.def->attrib.Has(ItemAttrib::kNoHud)) return std::nullopt;
    MarkerUpdate update = {.handle = dcb_GetHandle(&object)};
    if (dcb_Pool(PoolId::kStatics).Holds(&object)) update.flags = kMarkerFixed;
    if (const std::optional<FlagSymbol> flag = hud_FlagSymbol(object, team)) {  // both sides see those
        update.kind = static_cast<uint8_t>(flag->frame);
        update.color_index = flag->color == kMapBlue  ? kBlueFlagIndex
                             : flag->color == kMapRed ? kRedIndex
                                                      : kNeutralIndex;
        return update;
    }
    if (object.flags.Has(DcbFlag::kHidden)) return std::nullopt;
    const bool is_objective = object.def->attrib.Has(ItemAttrib::kSpawnPoint);
    const std::optional<MapFrame> frame = FrameOf(object);
    if (!frame || !(is_objective || IsSeenBy(team, object))) return std::nullopt;

    update.kind = *frame;
    update.color_index = ColorOf(object, *frame);
    if (is_objective && object.objective_no != 0) {
        const uint8_t task = team == kNoTeam               ? kToAttack  // a watcher looks at all of them
                             : object.team == team         ? kToDefend
                             : spawn_CanUse(&object, team) ? kToAttack
                                                           : 0;
        update.parameter = task | (object.objective_no & kObjectiveOrderMask);
    }
    return update;
}

void server_FeedMarkers() {
    for (SrvPlayer* player : server_Players()) {
        const bool due = player->IsInGame() && (gameTick + player->number) % kFeedTicks == 1;
        if (due && player->soldier) Feed(*player);
    }
}
