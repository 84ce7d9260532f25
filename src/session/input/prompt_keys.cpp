// session/input/prompt_keys.cpp
#include "session/input/prompt_keys.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "code/dcb.h"
#include "code/objects/load_request.h"
#include "code/objects/objectives.h"
#include "code/seats/seats.h"
#include "core/text/strings.h"
#include "glib/load_screen.h"
#include "hud/kill_list.h"
#include "hud/overlays/overlay.h"
#include "mission/mission_header.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "netgame/net_game.h"
#include "server/administration/host_commands.h"
#include "server/rules/mission_counters.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/input/input_frame.h"
#include "session/input/player_state.h"
#include "session/input/text_entry.h"
#include "session/overlays.h"
#include "session/saved_game.h"
#include "session/screens/key_help.h"
#include "session/screens/loading_screen.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "weapons/local_player.h"

namespace {

constexpr int kSaveNameLength = 23;
constexpr int kNetworkBriefingPages = 4;

struct HotLetters {
    int yes, no, restart, advanced, save;
};
HotLetters g_letters = {'Y', 'N', 'R', 'A', 'S'};

// 1 to 9, and 10 for the key 0.
std::optional<int> DigitOf(int key) {
    if (key < '0' || key > '9') return std::nullopt;
    return key == '0' ? 10 : key - '0';
}

// 0 for any other key than the two.
int PageStep(int key) { return key == kKeyPageDown ? 1 : key == kKeyPageUp ? -1 : 0; }

bool LoadKey(int key) {
    if (key < '1' || key > '9') return false;
    game_RequestLoad(save_MakeFileName(GameCfg.player_index, GameRecord.mission_file, key - '0'));
    return true;
}

void Restart() {
    input_QueueAction({kActionRestart});
    MissionState = MissionCode::kRestart;
}

void AskForSaveName() {
    const int32_t slot = save_NextSlot();
    const std::optional<SaveHeader> replaced = MissionCounters.saves_left > 0 ? save_TakenBy(slot) : std::nullopt;
    const std::string prompt =
        replaced ? text_Format(text_Get("Overlays", "STROVER_SLOTTITLE_REPLACE"), {replaced->description})
                 : text_Get("Overlays", "STROVER_SLOTTITLE_SAVE");
    input_BeginSaveNameEntry([](const char*) {}, kSaveNameLength, prompt, "", slot);
}

bool MissionPromptKey(int key) {
    if (key == g_letters.yes) {
        key_DoAction({kActionExit});
    } else if (key == g_letters.no) {
        OverlayState.mission_prompt = SessionClock.paused = false;  // the prompt came with the pause
    } else if (key == g_letters.restart && !NetGame.networked) {
        Restart();
    } else if (key == g_letters.save && !NetGame.networked) {
        AskForSaveName();
    } else {
        return LoadKey(key);
    }
    return true;
}

bool SeatKey(int key) {
    const std::optional<int> digit = DigitOf(key);
    if (digit && LocalPlayer.dcb && !std::exchange(OverlayState.seat_chosen, true))
        seat_UseGun(*digit - 1, *LocalPlayer.dcb);
    return digit.has_value();
}

bool VoiceMenuKey(int key, bool& menu, void (*send)(uint8_t entry)) {
    const std::optional<int> digit = DigitOf(key);
    if (!digit) return false;
    send(static_cast<uint8_t>(*digit));
    menu = false;
    return true;
}

void RestartFromSummary() {
    SessionClock.frozen = false;
    if (!NetGame.networked && load_HasOwnPicture()) {
        load_DrawLoadingScreen();
        load_WaitForContinue();
        vid_ReleaseLoadScreen();
    }
    Restart();
}

bool SummaryKey(int key) {
    if (key == kKeyEscape) MissionState = MissionCode::kLeft;
    if (key == g_letters.restart) RestartFromSummary();
    if (MissionRun.result == MissionResult::kLost) LoadKey(key);
    return true;
}

bool GameOverKey(int key) {
    if (key == g_letters.advanced) OverlayState.advanced_statistics = !OverlayState.advanced_statistics;
    if (PageStep(key) != 0) hud_CyclePage(PageStep(key));
    return PageStep(key) != 0;
}

bool NetworkListKey(int key) {
    if (ClientSession.kill_list_shown && PageStep(key) != 0) {
        hud_CyclePage(PageStep(key));
        return true;
    }
    if (!input_ShowsServerScreen() || (PageStep(key) == 0 && key != kKeyEnter)) return false;
    key == kKeyPageUp ? server_ScreenScrollUp() : server_ScreenScrollDown();
    return true;
}

// Only the first of these that is shown gets the key.
bool ForemostKey(int key) {
    if (hud_ShowsMissionPrompt()) return MissionPromptKey(key);
    if (OverlayState.seat_prompt) return SeatKey(key);
    if (OverlayState.emote_menu) return VoiceMenuKey(key, OverlayState.emote_menu, client_SendRadioMacro);
    if (OverlayState.radio_menu) return VoiceMenuKey(key, OverlayState.radio_menu, client_SendRadioSpot);
    // Not game_IsCoop: kCoopVariant has the keys of the other network games here, on purpose.
    if (input_InCinematic())
        return !NetGame.networked || NetGame.game_type == GameType::kCoop ? SummaryKey(key) : GameOverKey(key);
    return NetGame.networked && NetworkListKey(key);
}

// X is his team's start, Space the nearest point, and the letters are the objectives.
std::optional<int32_t> SpawnChoiceOf(int key) {
    if (key == 'X') return 0;
    if (key == kKeySpace) return kSpawnNearest;
    const DCB* objective = key >= 'A' && key <= 'Z' ? dcb_ObjectiveAt(key - 'A') : nullptr;
    if (objective && objective->team == LocalPlayer.dcb->team) return key - 'A' + 1;
    return std::nullopt;
}

bool RespawnKey(int key) {
    const bool may_respawn = NetGame.networked || BmsHeader.flags.Has(MissionFlag::kRespawn);
    if (!LocalPlayer.dcb || !(ClientSession.choosing || (may_respawn && input_IsPlayerDead()))) return false;
    const std::optional<int32_t> choice = SpawnChoiceOf(key);
    if (choice) input_QueueAction({kActionRestart, *choice});
    return choice.has_value();
}

void TurnBriefingPage(int step) {
    if (!NetGame.networked) return hud_TurnBriefingPage(step);
    OverlayState.briefing_page = (OverlayState.briefing_page + step + kNetworkBriefingPages) % kNetworkBriefingPages;
}

bool PageKey(int key) {
    const int step = PageStep(key);
    if (step == 0 || !(OverlayState.help || OverlayState.briefing)) return false;
    OverlayState.help ? key_HelpStepPage(step > 0) : TurnBriefingPage(step);
    return true;
}

}  // namespace

void key_LoadHotLetters() {
    const auto letter = [](const char* item, char fallback) {
        const char first = *text_Get("KeyPress", item);
        return str_UpperChar(first != '\0' ? first : fallback);
    };
    g_letters = {letter("STRKEYPRESS_YES", 'Y'), letter("STRKEYPRESS_NO", 'N'), letter("STRKEYPRESS_RESTART", 'R'),
                 letter("STRKEYPRESS_ADVANCED", 'A'), letter("STRKEYPRESS_SAVE", 'S')};
}

bool key_CharInput(int key) { return ForemostKey(key) || RespawnKey(key) || PageKey(key); }
