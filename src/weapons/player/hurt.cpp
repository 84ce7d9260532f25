// weapons/player/hurt.cpp
#include "weapons/player/hurt.h"

#include <algorithm>

#include "characters/face.h"
#include "code/avatars/charattr.h"
#include "code/dcb.h"
#include "hud/markers.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kFlashOfAHit = 120, kHurtOfAHit = 10, kPainTicks = 10;

HurtBy KindOf(const DCB& victim, const DCB* attacker) {
    if (attacker == &victim) return HurtBy::kHimself;
    const DCB* shooter = attacker ? attacker->holder : nullptr;
    return shooter && shooter->char_class == kClassSniper ? HurtBy::kSniper : HurtBy::kAnybody;
}

}  // namespace

void player_FeelHurt(HurtBy by, FixVec3 source) {
    if (!LocalPlayer.dcb) return;
    LocalPlayer.hit_flash = std::min(LocalPlayer.hit_flash + kFlashOfAHit, kFullFlash);
    LocalPlayer.hurt_level = std::min(LocalPlayer.hurt_level + kHurtOfAHit, kFullFlash);
    hud_AddHitDirection(source, nullptr, static_cast<int32_t>(by));
    face_QueueState(LocalPlayer.dcb->face_id, FaceState::kDisgust, kPainTicks);
}

void player_DamageFeedback(const DCB* attacker, FixVec3 source) {
    if (LocalPlayer.dcb) player_FeelHurt(KindOf(*LocalPlayer.dcb, attacker), source);
}

void player_TellHurt(const DCB& victim, const DCB* attacker, FixVec3 source) {
    if (player_IsLocal(victim)) return player_DamageFeedback(attacker, source);
    if (const SrvPlayer* player = NetGame.IsNetworkHost() ? server_FindPlayerByObject(victim) : nullptr)
        net_SendMessage(ToPlayer(*player), ServerHurt{.by = KindOf(victim, attacker), .source = source});
}
