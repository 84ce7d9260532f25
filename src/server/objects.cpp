// server/objects.cpp
#include "server/objects.h"

#include <array>
#include <utility>

#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/explosions.h"
#include "code/objects/lifetime.h"
#include "code/weapons/placed_charges.h"
#include "core/math/geometry.h"
#include "effects/weather.h"
#include "mission/events/events.h"
#include "mission/mission_header.h"
#include "mission/script/wac.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "render/lights/lights.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/player_entries.h"
#include "server/world_state.h"
#include "session/session.h"
#include "weapons/collision/posed_hull.h"

namespace {

ServerHudMessage DirectiveNews(int32_t slot, bool won, int32_t value, uint8_t extra) {
    return {.kind = ServerHudMessage::Kind::kObjective, .slot = slot, .won = won, .value = value, .extra = extra};
}

ServerHudMessage SystemText(int32_t value, std::string_view key) {
    return {.kind = ServerHudMessage::Kind::kSystem, .value = value, .key = AsFixedText{key}};
}

ServerTextCommand SwitchesOrder() {
    return {.line = AsFixedText{"LIGHTSWITCHES " + std::to_string(light_SwitchMask())}};
}

ServerTextCommand Order(std::string line, std::span<const int32_t> numbers) {
    for (const int32_t number : numbers) line += " " + std::to_string(number);
    return {.line = AsFixedText{line}};
}

ServerTextCommand WeatherOrder() { return Order("WEATHER", weather_Report()); }
ServerTextCommand RulesOrder() { return Order("RULES", wac_PlayerRules()); }
ServerTextCommand CeaseFireOrder() { return Order("SETCEASEFIRE", std::array<int32_t, 1>{MissionRun.cease_fire}); }

// Scripts say the same in every pass. What is there at once need not travel again, but a fade begins anew on every
// machine. What was told in the mission before is forgotten.
struct ToldSky {
    SkyChange change;
    int32_t mission;
    bool operator==(const ToldSky&) const = default;
};
std::array<ToldSky, kSkyRows> g_told_sky;
WacPlayerRules g_told_rules;

ServerTextCommand SkyOrder(const SkyChange& change) {
    return Order("SKY", std::array{change.row, change.target, change.ticks});
}

// What no script has changed goes on with the day on every machine.
void SendSky(const SrvPlayer& to) {
    for (const ToldSky& told : g_told_sky) {
        if (told.mission == Server.missions_started && told.mission != 0)
            net_SendMessage(ToPlayer(to), SkyOrder({told.change.row, told.change.target, 1}));
    }
}

// A soldier's own place is a metre above his feet.
bool IsInOrOn(const DCB& building, const DCB& object) {
    constexpr FixVec3 kToFeet = {0, 0, -kFixOne * 11 / 10};
    return hull_GapTo(building, object.loc.pos) == 0 || hull_GapTo(building, object.loc.pos + kToFeet) == 0;
}

}  // namespace

void server_RemoveObject(DCB* object) {
    if (!NetGame.is_host || !object) return;
    net_SendMessage(kToOthers, ServerRemoveObject{.object = dcb_GetHandle(object)});
    if (object->flags.Has(DcbFlag::kPlayer)) objwpn_RemovePlacedCharges(*object);
    if (SrvPlayer* player = server_FindPlayerByObject(*object)) {
        player->soldier = nullptr;
        player->stats.object = nullptr;
        if (NetGame.networked) server_AnnouncePlayer(*player);
    }
    dcb_Free(object);
}

void server_SendPlayerState(const DCB& object, int32_t value) {
    if (NetGame.IsNetworkHost())
        net_SendMessage(kToOthers, ServerObjectEvent{.object = dcb_GetHandle(&object), .value = value});
}

void server_SendRemoved(const DCB& soldier) {
    if (!NetGame.IsNetworkHost()) return;
    server_HurryState(soldier);
    const SrvPlayer* player = server_FindPlayerByObject(soldier);
    const DCB& focus = soldier.killer ? *soldier.killer : soldier;
    if (player && !player->IsLocal()) net_SendMessage(ToPlayer(*player), ServerDeathFocus{.place = focus.loc.pos});
}

void server_SendPartState(const DCB& object, int part, const SrvPlayer* to) {
    const AnimState* slot = NetGame.IsNetworkHost() ? animstate_OfDoor(object, part - 1) : nullptr;
    if (!slot) return;
    net_SendMessage(to ? ToPlayer(*to) : kToOthers, ServerPart{.object = dcb_GetHandle(&object),
                                                               .part = static_cast<uint8_t>(part),
                                                               .state = static_cast<uint8_t>(slot->state),
                                                               .position = slot->position});
}

void server_DestroyObjectsIn(const DCB& building) {
    if (!NetGame.is_host || !building.graphic) return;
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.flags.Has(DcbFlag::kIndestructible) || !IsInOrOn(building, object)) continue;
            object.hit_points = 0;
            object.think_timer = 0;  // or it would stand there for half a minute more
        }
    }
}

void server_FindNearestOfKind(const DCB& owner, int32_t item_type_id, int limit) {
    DCB* farthest = nullptr;
    int count = 0;
    const auto distance = [&](const DCB& charge) { return math_Distance(charge.loc.pos, owner.loc.pos); };
    for (DCB& charge : dcb_Vehicles()) {
        if (charge.holder != &owner || !charge.def || charge.def->type_id != item_type_id) continue;
        ++count;
        if (!farthest || distance(charge) > distance(*farthest)) farthest = &charge;
    }
    if (count > limit) server_RemoveObject(farthest);
}

void server_SendBlastEvent(const DCB& object) {
    if (!NetGame.is_host) return;
    net_SendMessage(kToOthers, ServerBlast{.kind = BlastKind::kBlast,
                                           .fragments = kMaxFragments,
                                           .owner = dcb_GetHandle(object.killer),
                                           .pos = object.loc.pos,
                                           .yaw = static_cast<int16_t>(object.loc.yaw >> 16)});
    dcb_BlastAt(object.loc, object.killer, kMaxFragments);
}

void server_SendObjectInfo(std::string_view sound, FixVec3 pos) {
    const auto metres = [](int32_t length) { return static_cast<int16_t>(length >> 16); };
    net_SendMessage(kToPlayers, ServerObjectInfo{.placed = true,
                                                 .sound = AsFixedText{sound},
                                                 .pos = {metres(pos.x), metres(pos.y), metres(pos.z)}});
}

void server_SendHudObjective(int32_t slot, bool won, int32_t value, uint8_t extra) {
    net_SendMessage(kToOthers, DirectiveNews(slot, won, value, extra));
}

void server_SendHudMessage(int32_t value, std::string_view text_key) {
    net_SendMessage(kToOthers, SystemText(value, text_key));
}

void server_SendLightSwitches() { net_SendMessage(kToOthers, SwitchesOrder()); }
void server_SendWeather() { net_SendMessage(kToOthers, WeatherOrder()); }
void server_SendCeaseFire() { net_SendMessage(kToOthers, CeaseFireOrder()); }

void server_ChangeSky(const SkyChange& change) {
    weather_ChangeSky(change);
    const ToldSky told = {change, Server.missions_started};
    if (std::exchange(g_told_sky[change.row], told) == told && change.ticks <= 1) return;
    net_SendMessage(kToOthers, SkyOrder(change));
}

void server_TellPlayerRules() {
    const WacPlayerRules rules = wac_PlayerRules();
    if (std::exchange(g_told_rules, rules) != rules) net_SendMessage(kToOthers, RulesOrder());
}

void server_SendMissionState(const SrvPlayer& to) {
    net_SendMessage(ToPlayer(to), SwitchesOrder());
    net_SendMessage(ToPlayer(to), WeatherOrder());
    SendSky(to);
    net_SendMessage(ToPlayer(to), RulesOrder());
    if (MissionRun.cease_fire) net_SendMessage(ToPlayer(to), CeaseFireOrder());
    for (int32_t slot = 1; slot <= kMissionConditions; ++slot) {
        if (MissionEvents.losses_shown >> slot & 1) net_SendMessage(ToPlayer(to), DirectiveNews(slot, false, 1, 0));
        if (MissionEvents.wins_shown >> slot & 1) net_SendMessage(ToPlayer(to), DirectiveNews(slot, true, 1, 1));
        if (MissionEvents.wins_met >> slot & 1) net_SendMessage(ToPlayer(to), SystemText(1, event_WinTextKey(slot)));
    }
}
