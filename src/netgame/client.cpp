// netgame/client.cpp
#include "netgame/client.h"

#include <algorithm>

#include "characters/chase_camera.h"
#include "code/avatars/charattr.h"
#include "code/dcb_pool.h"
#include "code/objects/state_messages.h"
#include "code/weapons/inventory.h"
#include "core/files/crc32.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "hud/context.h"
#include "hud/message_list.h"
#include "menus/in_game_menu.h"
#include "netgame/capture_progress.h"
#include "netgame/game_standing.h"
#include "netgame/line_quality.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "session/game_record.h"
#include "session/input/input_frame.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/spectator.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"
#include "weapons/player/gun_pose.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr uint32_t kTicksBetweenReports = 2;
constexpr int8_t kOwnSoldierState = 10;  // the kind of state that a client reports

constexpr struct {
    int32_t RealismOptions::*option;
    CharAttr attr;
} kForbiddenBy[] = {
    {&RealismOptions::no_char_abilities, CharAttr::kAbilities},
    {&RealismOptions::no_weapon_recoil, CharAttr::kRecoilMute},
    {&RealismOptions::no_crosshair_spread, CharAttr::kCrosshairMute},
    {&RealismOptions::no_scope_drift, CharAttr::kScopeMute},
};

void ReportOwnSoldier() {
    std::array<uint8_t, 64> body;
    const std::optional<size_t> size = objsync_ClientPackObject(*LocalPlayer.dcb, body, kOwnSoldierState);
    if (size) net_SendToHost(ClientObjectState{{.body = std::span(body).first(*size)}});
}

// A cheat has no name in the table, only the checksum of its word.
bool IsNamed(const KeyAction& action, std::string_view word) {
    if (action.id == 0) return false;
    return action.config_name.empty()
               ? action.phrase_crc != 0 && action.phrase_crc == sys_Crc32(AsBytes(str_LowerCopy(word)))
               : str_EqualNoCase(action.config_name.view(), word);
}

// Where nobody comes back, everybody wants to know how many are left.
void CountSurvivors() {
    GameStanding.counts_survivors = NetGame.networked && GameRecord.permanent_death;
    GameStanding.survivors = static_cast<int32_t>(std::ranges::count_if(client_PlayerList, [](const auto& player) {
        return player.in_use && !player.spectator && player.soldier && !player.soldier->flags.Has(DcbFlag::kDead);
    }));
}

void CountDownForMedics() {
    for (ClientPlayerEntry& entry : client_PlayerList) {
        if (entry.revive_seconds > 0 && --entry.revive_seconds == 0) entry.calls_medic = false;
    }
}

// What a weapon was doing when he fell, and its heat, belong to his last life.
void BringWeaponsToRest(Inventory& slots) {
    for (InvSlot& slot : slots) {
        if (!slot.weapon) continue;
        const int16_t rounds = slot.clip_rounds;
        inv_InitSlot(slot, LocalPlayer.dcb, slot.weapon);
        slot.clip_rounds = rounds;
    }
}

}  // namespace

void client_NetFrame() {
    if (!NetGame.has_local_player) return;
    player_UpdateFrame();
    if (gameTick % kTicksPerSecond == 0) CountSurvivors();
    if (NetGame.IsClient()) obj_AdvanceProgress();
    if (gameTick % kTicksPerSecond == 0) CountDownForMedics();
    const bool due = gameTick % (kTicksBetweenReports + net_OwnLine.level) == 0 && LocalPlayer.dcb;
    if (due && NetGame.IsClient() && ClientSession.state == PlayerState::kPlaying) ReportOwnSoldier();
}

void client_ResetView() {
    Spectator.mode = SpectateMode::kFree;
    Spectator.target = nullptr;
    LocalPlayer.fade_count = 0;
    EnvDef.dim_level = EnvDef.dim_decay = 0;
    ClientSession.respawn_wait = false;
    camera_Reset(GameRecord.chase_view ? kCameraChase : kCameraFirstPerson);
    hud_Reset();
}

void client_BeginNewLife() {
    LocalPlayer.death_tick = static_cast<int32_t>(gameTick);
    LocalPlayer.medic_wait = 0;
    ClientSession.spawns = {};
    ClientSession.respawn_value = 0;
    if (LocalPlayer.slots) BringWeaponsToRest(*LocalPlayer.slots);
    LocalPlayer.wanted_slot = kPrimaryWeaponSlot;
    if (player_SelectWeapon(LocalPlayer.wanted_slot)) client_TakeUpSlot(*LocalPlayer.dcb->cur_slot);

    // He may have fallen with a weapon half put away, or in a reload, after which it went back to his eye.
    LocalPlayer.aimed = LocalPlayer.aimed_saved = false;
    RaiseTransition = {};
    LocalPlayer.gun_offset = {};
    menu_ResetFlags();
    input_ClearState();  // or the scores and whatever else he read cover his first sight
    client_ResetView();
}

void client_TakeUpSlot(InvSlot& slot) {
    player_ResetAim();
    LocalPlayer.chosen_slot = &slot;
    player_ResetCrosshair();
}

void client_FreeServerRecords() {
    ClientSession = {.state = PlayerState::kLoading};
    GameOverResult = {};
    CaptureProgress = {};
    GameStanding.holds = {};
    GameStanding.flag_carrier = nullptr;
    for (ClientPlayerEntry& entry : client_PlayerList) {
        entry.soldier = nullptr;
        entry.scores = {};
    }
}

void client_SetupPlayerSlots() {
    if (NetGame.IsClient() || !NetGame.has_local_player) return;  // the host tells him
    ClientPlayerEntry& own = client_PlayerList[NetGame.local_player_no];
    if (!std::exchange(own.in_use, true)) ++NetGame.client_player_count;
    own.name = GameRecord.player_name;
}

void client_ClearMissionValues() {
    ClientSession.hits.reset();
    ClientSession.hit_counter = 0;
    ClientSession.world_halted = ClientSession.respawn_wait = false;
}

void client_PumpSession() {
    if (NetGame.IsClient()) net_Pump();
}

void client_ApplyRealismOptions() {
    for (const auto& [option, attr] : kForbiddenBy) charattr_SetForbidden(attr, GameRecord.realism.*option != 0);
}

void client_TakeRealismOptions(uint16_t char_options) {
    charattr_UnpackOptions(char_options);
    for (const auto& [option, attr] : kForbiddenBy) GameRecord.realism.*option = charattr_IsForbidden(attr);
}

bool client_RunTextCommand(std::string_view line) {
    const std::vector<std::string> words = str_SplitArgs(line);
    if (words.empty()) return false;
    const auto action = std::ranges::find_if(KeyActions, [&](const KeyAction& a) { return IsNamed(a, words[0]); });
    if (action == KeyActions.end()) return false;

    // Without a number these would act on player 0, or at midnight.
    constexpr int32_t kNeedsNumber[] = {kActionPunt, kActionBan, kActionTimeOfDay, kActionTimeOfDayRate};
    const bool has_number = words.size() > 1 && std::ranges::all_of(words[1], str_IsDigit);
    if (!has_number && std::ranges::count(kNeedsNumber, action->id) != 0) {
        msg_Answer(text_Format("%s: a number must follow", {words[0]}));
        return true;
    }

    const auto value = [&](size_t index) { return index < words.size() ? parse_Int(words[index]) : 0; };
    input_DeferAction({action->id, value(1), value(2)});
    return true;
}

void client_DrawGameOverHook() {
    if (ClientDebugMessages.count > 0) msglist_Draw(ClientDebugMessages);
}

void client_OpenWeaponMenu() {
    if (!LocalPlayer.dcb) return;
    OverlayState.pages.weapon = true;
    menu_OpenInGame(kWeaponPage);
}

void dcb_SendEventByHandle(int32_t value, uint16_t handle) {
    DCB* object = dcb_FromHandle(handle);
    if (!object || object->type_index == 0) return;
    object->hit_points = 0;
    if (object->flags.Has(DcbFlag::kDead) || !object->ai_fn) return;
    object->ai_fn(*object, ThinkEvent::kDestroyed, {.part = dcb_IsVehicle(*object) ? value & ~1 : value});
}
