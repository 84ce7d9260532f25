// server/players/player_life.cpp
#include "server/players/player_life.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <utility>

#include "characters/soldier.h"
#include "code/ammo/ammo_counts.h"
#include "code/avatars/avatars.h"
#include "code/dcb_pool.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "code/seats/seats.h"
#include "code/weapons/placed_charges.h"
#include "code/weapons/weapondef.h"
#include "mission/groups.h"
#include "mission/mission_header.h"
#include "mission/placement_rec.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/joining/loading.h"
#include "server/players.h"
#include "server/players/medics.h"
#include "server/players/player_entries.h"
#include "server/players/respawning.h"
#include "server/players/squads.h"
#include "server/players/starts.h"
#include "server/players/teams.h"
#include "server/rules/scoring.h"
#include "server/vehicles/rearming.h"
#include "session/position_history.h"
#include "session/score/score_events.h"
#include "session/score/score_rules.h"
#include "session/session.h"
#include "settings/profile.h"
#include "settings/weapon_list.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int32_t kTicksFromDeathToLoss = 310;
constexpr uint32_t kProtectedTicks = 5 * kTicksPerSecond;
constexpr int32_t kSecondsBetweenSamples = 10;
constexpr int kAmmoVariants = 3;

// Loadouts

// Chooses as the player's own page would let him: what his side and class may carry and the host's rules leave, one
// weapon of each class, and each grenade once. What he is issued comes by itself.
class Chooser {
public:
    explicit Chooser(const SrvPlayer& player)
        : side_(game_SideOfTeam(player.team)),
          char_class_(player.Side().char_class),
          issued_(wpndef_StandardIssue(side_, char_class_)) {
        std::erase_if(issued_, [](const LoadoutItem& item) {
            const std::optional<int> row = wpndef_FindByName(item.weapon);
            return row && IsForbidden(*row);
        });
    }

    bool Takes(const LoadoutItem& item) {
        if (std::ranges::find(issued_, item.weapon, &LoadoutItem::weapon) != issued_.end()) return false;
        const std::optional<int> row = wpndef_FindByName(item.weapon);
        if (!row || IsForbidden(*row) || !wpn_FindByName(item.weapon)) return false;
        const LoadoutWeapon& weapon = wpndef_Rows()[*row];
        const int kind = weapon.weapon_class == WeaponClass::kGrenade ? *row : -static_cast<int>(weapon.weapon_class);
        return wpndef_MayCarry(weapon, side_, char_class_) && taken_.insert(kind).second;
    }

    const std::vector<LoadoutItem>& Issued() const { return issued_; }

private:
    static bool IsForbidden(int row) { return GameRecord.weapon_availability[row] == kWeaponNever; }

    size_t side_;
    int char_class_;
    std::vector<LoadoutItem> issued_;
    std::set<int> taken_;
};

// Some classes bear more than others: a whole man stays whole, and a wounded one as badly hurt as he was.
void TakeUpClass(PersonDcb& soldier, uint8_t char_class) {
    const int32_t most_before = dcb_GetMaxHitPoints(soldier);
    soldier.char_class = char_class;
    dcb_DressForClass(soldier);
    const int32_t most = dcb_GetMaxHitPoints(soldier);
    if (most == most_before || most_before <= 0 || soldier.hit_points <= 0) return;
    soldier.hit_points = static_cast<int16_t>(std::max(soldier.hit_points * most / most_before, 1));
}

// All of it when nothing else would be left.
LoadoutText Without(const LoadoutText& loadout, auto is_unwanted) {
    std::vector<LoadoutItem> items = loadout_Read(loadout);
    std::erase_if(items, [&](const LoadoutItem& item) {
        const std::optional<int> row = wpndef_FindByName(item.weapon);
        return row && is_unwanted(*row);
    });
    return items.empty() ? loadout : loadout_Write(items);
}

bool IsForArmouries(int row) { return GameRecord.weapon_availability[row] == kWeaponInArmoury; }
bool IsPrimary(int row) { return wpndef_Rows()[row].weapon_class == WeaponClass::kPrimary; }

void GiveClips(DCB& soldier, const WeaponDef& weapon, int32_t clips) {
    if (clips < 0 || !weapon.HasClips()) return;
    const int64_t rounds = int64_t{std::min(clips, weapon.max_clips)} * weapon.clip_size * weapon.rounds_per_unit;
    inv_SetAmmoCount(soldier, weapon.ammo_class, static_cast<int32_t>(std::clamp<int64_t>(rounds, 0, INT32_MAX)));
}

void ApplyChoices(SrvPlayer& player, DCB& soldier, const LoadoutItem& item) {
    const WeaponDef* weapon = wpn_FindByName(item.weapon);
    if (!weapon) return;
    GiveClips(soldier, *weapon, item.clips);
    for (const WeaponDef& subclass : wpn_Subclasses(*weapon)) {
        if (subclass.ammo_class != weapon->ammo_class) GiveClips(soldier, subclass, item.second_clips);
    }
    if (static_cast<size_t>(weapon->round_type) < player.ammo_variant.size()) {
        player.ammo_variant[weapon->round_type] =
            static_cast<uint8_t>(std::clamp(item.ammo_type, 0, kAmmoVariants - 1));
    }
}

// Fire modes of one weapon, and weapons that share their clips, weigh once.
int32_t CarriedWeight(const SrvPlayer& player, DCB& soldier) {
    std::array<bool, kAmmoCounters> weighed = {};
    std::set<const WeaponDef*> parts;
    int32_t weight = 0;
    for (const InvSlot& slot : player.slots) {
        if (!slot.weapon) continue;
        for (const WeaponDef& part : wpn_Subclasses(*slot.weapon)) parts.insert(&part);
    }
    for (const InvSlot& slot : player.slots) {
        if (!slot.weapon) continue;
        if (!parts.contains(slot.weapon)) weight += slot.weapon->weapon_weight;
        if (std::exchange(weighed[slot.weapon->ammo_class], true)) continue;
        weight += slot.weapon->clip_weight *
                  std::min(std::max(inv_GetClipsAvailable(soldier, slot), 0), slot.weapon->max_clips);
    }
    return weight;
}

// Dying and coming back

void TickDead(SrvPlayer& player, DCB& soldier) {
    if (player.dead_ticks++ == 0) {
        server_ScorePlayerDeath(soldier);
        server_BeginWaitForMedic(player);
    }
    server_TickWaitForMedic(player);
    server_TickFallen(player);
    const bool final = NetGame.IsSinglePlayer() && !BmsHeader.flags.Has(MissionFlag::kRespawn);
    if (final && player.dead_ticks == kTicksFromDeathToLoss) server_MissionEnd(kSinglePlayerLost);
}

void TickAlive(SrvPlayer& player, const DCB& soldier) {
    player.dead_ticks = 0;
    if (++player.alive_ticks % kTicksPerSecond != 0) return;
    const int32_t seconds = player.alive_ticks / kTicksPerSecond;
    const int32_t quantum = score_GetVar(ScoreVar::kAliveQuantum);
    if (quantum > 0 && seconds % quantum == 0) score_Event(NetGame.game_type, &soldier, ScoreEvent::kAlive);
    if (seconds % kSecondsBetweenSamples == 0) score_Event(NetGame.game_type, &soldier, ScoreEvent::kSample);
}

// On the other side he looks as he has chosen for that.
void DressForSide(SrvPlayer& player) {
    PersonDcb& soldier = *AsPerson(player.soldier);
    const SideChoice& side = player.Side();
    if (!NetGame.networked || soldier.avatar == side.avatar) return;
    soldier.avatar = side.avatar;
    soldier.combo = combo_Resolve(player.number, side.avatar);
    soldier.loadout = side.voice;
    server_AnnounceObject(soldier);
}

// Rounded up, so that 0 is the moment itself.
int32_t SecondsOf(int32_t ticks) { return (std::max(ticks, 0) + kTicksPerSecond - 1) / kTicksPerSecond; }

void TellWaits(SrvPlayer& player) {
    const auto until_armoury = static_cast<int32_t>(player.armoury_opens - gameTick);
    const PlayerWaits waits = {
        .choosing = player.choosing,
        .start_countdown = static_cast<uint16_t>(std::min(SecondsOf(Server.start_delay), UINT16_MAX + 0)),
        .armoury_delay = static_cast<uint8_t>(player.armoury_opens ? std::min(SecondsOf(until_armoury), 255) : 0),
        .rearm_state = server_RearmStateOf(*player.soldier)};
    if (waits == player.told_waits) return;
    player.told_waits = waits;
    net_SendMessage(ToPlayer(player), ServerWaits{.waits = waits});
    if (player.choosing) server_TellSpawnPoints(player);
}

}  // namespace

void server_AdoptSoldier(SrvPlayer& player, PersonDcb& soldier) {
    player.soldier = &soldier;
    player.team = soldier.team;
    player.alive_ticks = player.dead_ticks = 0;

    soldier.player_no = player.number;
    if (soldier.mission_group == 0) soldier.mission_group = kPlayersGroup;
    if (!soldier.placement_rec) dcb_AllocPlacementRecord(soldier);
    soldier.avatar = player.Side().avatar;
    soldier.combo = combo_Resolve(player.number, soldier.avatar);
}

void server_GiveSoldier(SrvPlayer& player) {
    if (player.LiveSoldier()) return;
    player.team = server_ChooseTeam(player);
    const SideChoice& side = player.Side();
    PersonDcb* soldier = dcb_CreatePlayer(player, side.avatar, side.char_class);
    if (!soldier) return;
    soldier->name = player.name.view();
    soldier->loadout = side.voice;
    player.alive_ticks = player.dead_ticks = 0;
    player.stats.object = soldier;
    if (player.loadout.empty()) player.loadout = profile_ClassKit(game_SideOfTeam(player.team), side.char_class);
    player.loadout = server_AllowedLoadout(player, player.loadout);  // he may be on another side than before
    server_RefreshLoadout(player);
    server_PartFromEnemies(player);
    server_AnnounceObject(*soldier);
    server_AnnouncePlayer(player);
    trackrec_AddPlayer(*soldier);
}

void server_TickPlayer(SrvPlayer& player) {
    DCB& soldier = *player.soldier;
    if (!Server.halted) soldier.flags.Has(DcbFlag::kDead) ? TickDead(player, soldier) : TickAlive(player, soldier);
    TellWaits(player);
}

void server_SetPosture(SrvPlayer& player, Posture posture) {
    player.soldier->control_bits.SetIf(posture == Posture::kCrouch, Control::kCrouch);
    player.soldier->control_bits.SetIf(posture == Posture::kProne, Control::kProne);
    net_SendMessage(ToPlayer(player), ServerViewMode{.posture = posture});
}

LoadoutText server_AllowedLoadout(const SrvPlayer& player, const LoadoutText& wanted) {
    constexpr size_t kMostItems = 32;  // far more than he can choose
    Chooser chooser(player);
    std::vector<LoadoutItem> items = loadout_Read(wanted);
    items.resize(std::min(items.size(), kMostItems));
    std::erase_if(items, [&](const LoadoutItem& item) { return !chooser.Takes(item); });
    std::ranges::copy(chooser.Issued(), std::back_inserter(items));
    if (items.empty()) items.push_back({"WPN_KNIFE"});
    return loadout_Write(items);
}

void server_LosePrimary(SrvPlayer& player) { player.loadout = Without(player.loadout, IsPrimary); }

void server_BuildItemNameList(SrvPlayer& player) { wpndef_WeaponList(player.items, player.loadout); }

void server_RefreshLoadout(SrvPlayer& player) {
    PersonDcb* soldier = AsPerson(player.LiveSoldier());
    const std::optional<PlayerArms> arms = soldier ? inv_ArmsOf(*soldier) : std::nullopt;
    if (!arms) return;

    if (NetGame.networked) {
        TakeUpClass(*soldier, player.Side().char_class);
        if (!soldier->flags.Has(DcbFlag::kInArmoury)) player.loadout = Without(player.loadout, IsForArmouries);
    }
    server_BuildItemNameList(player);
    inv_Clear(player.slots, *soldier);
    wpnslots_loadall(*soldier, player.slots, player.items);
    arms->class_counts = arms->bucket_counts = {};
    inv_StartRoundsByClass(player.slots, soldier->char_class, arms->class_counts);
    player.ammo_variant = {};
    for (const LoadoutItem& item : loadout_Read(player.loadout)) ApplyChoices(player, *soldier, item);
    inv_RefillAll(player.slots, soldier);
    player.reloads.clear();
    soldier->reload_ticks = 0;
    soldier->carried_weight = server_KitWeight(player);
    server_SendInventory(player, false);
    if (NetGame.networked && player.IsLocal()) player_FillEmptyHands();  // as guests do when they hear of it
}

int32_t server_KitWeight(const SrvPlayer& player) { return CarriedWeight(player, *player.soldier); }

void server_SendInventory(const SrvPlayer& player, bool new_life) {
    if (!NetGame.IsNetworkHost() || player.IsLocal()) return;
    ServerInventory inventory = {.new_life = new_life};
    for (size_t number = 0; number < player.slots.size(); ++number) {
        const InvSlot& slot = player.slots[number];
        if (slot.weapon) {
            inventory.slots.Add({static_cast<uint16_t>(number), static_cast<uint8_t>(wpn_GetIndexOfRecord(slot.weapon)),
                                 slot.clip_rounds});
        }
    }
    for (int item = 0; item < kAmmoCounters; ++item) {
        if (player.class_counts[item] != 0)
            inventory.counts.Add({static_cast<uint8_t>(item), player.class_counts[item]});
        if (player.bucket_counts[item] != 0)
            inventory.counts.Add({static_cast<uint8_t>(item + kAmmoCounters), player.bucket_counts[item]});
    }
    net_SendMessage(ToPlayer(player), inventory);
}

void server_SendPickup(const DCB& powerup, DCB& taker) {
    SrvPlayer* player = server_FindPlayerByObject(taker);
    if (!player || player->IsLocal()) return;
    inv_GiveWeapon(powerup, player->slots, taker);
    server_SendInventory(*player, false);
}

void server_PlaceAtSpawnPoint(SrvPlayer& player, uint16_t point) {
    DCB* soldier = player.soldier;
    if (!soldier) return;
    Placement at = server_ChooseStart(player, point);
    if (player.spectating) at.pos.z += kFixOne;  // he doesn't stand up from there, and would look into the grass
    soldier->loc = soldier->prev_loc = {at.pos, at.yaw, 0, 0};
    soldier->parent = nullptr;
}

void server_BringToLife(SrvPlayer& player) {
    DCB& soldier = *player.soldier;
    soldier.flags.Clear(DcbFlag::kDead);
    soldier.killer = nullptr;
    soldier.death_timer = 0;
    soldier_Reset(soldier);
    dcb_ResetHitPoints(soldier);
    collide_GatherPairs();
    player.dead_ticks = player.medic_ticks = player.penalty_ticks = 0;
    player.calls_medic = player.waits_to_return = false;
    server_SetPosture(player, Posture::kStand);
    server_AnnouncePlayer(player);
}

void server_RespawnPlayer(SrvPlayer& player, uint16_t point) {
    DCB* soldier = player.LiveSoldier();
    if (!soldier) return;
    objwpn_RemovePlacedCharges(*soldier);
    seat_LeaveIfHost(*soldier);
    server_PlaceAtSpawnPoint(player, point);
    server_BringToLife(player);
    player.muzzles.fill(soldier->loc.pos);
    player.protected_until = gameTick + kProtectedTicks;
    DressForSide(player);
    server_RefreshLoadout(player);
    server_SendInventory(player, true);
    score_Event(NetGame.game_type, soldier, ScoreEvent::kRespawn);
    trackrec_WritePbrk(*soldier);
    if (player.IsLocal()) client_BeginNewLife();
}
