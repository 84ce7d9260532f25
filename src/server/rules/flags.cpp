// server/rules/flags.cpp
//
// What the other machines are told of the flags that are captured, and of whatever else is carried about.
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "netgame/game_standing.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/objects.h"

namespace {

ServerFlag Describe(const DCB& flag) {
    return {.flag = dcb_GetHandle(&flag),
            .hidden = flag.flags.Has(DcbFlag::kHidden),
            .carrier = dcb_GetHandle(flag.holder),
            .pos = flag.loc.pos,
            .yaw = flag.loc.yaw};
}

}  // namespace

void server_SendDestroyed(const DCB& flag) {
    if (!NetGame.IsNetworkHost() || !dcb_MayBeCarried(flag)) return;
    if (flag.def->type_id == kFlagOfNobody) GameStanding.flag_carrier = flag.holder;
    net_SendMessage(kToOthers, Describe(flag));
}

void server_SendFlags(const SrvPlayer& to) {
    for (const PoolId pool : {PoolId::kVehicles, PoolId::kStatics}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (dcb_MayBeCarried(object)) net_SendMessage(ToPlayer(to), Describe(object));
        }
    }
}

void server_SendFlagNews(FlagDeed deed, const DCB& doer) {
    if (NetGame.IsNetworkHost())
        net_SendMessage(kToPlayers, ServerFlagNews{.deed = deed, .doer = dcb_GetHandle(&doer), .team = doer.team});
}

void server_NotifyGoalEvent(const DCB& carrier, const DCB&) { server_SendFlagNews(FlagDeed::kTaken, carrier); }
void server_NotifyKindDestroyed(const DCB& flag) { server_SendFlagNews(FlagDeed::kSaved, flag); }
