// session/overlays.cpp
#include "session/overlays.h"

#include "audio/named_sounds.h"
#include "audio/sound_effects.h"
#include "hud/hud_mode.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "session/input/mouse.h"
#include "session/session.h"

void input_ClearState() {
    OverlayFlags& shown = OverlayState;
    for (bool* overlay : {&shown.mission_prompt, &shown.help, &shown.help_map, &shown.emote_menu, &shown.radio_menu,
                          &shown.score, &shown.briefing, &shown.messages, &shown.goals, &shown.cursor_mode})
        *overlay = false;
    HudMapMode = MapMode::kClosed;
    if (NetGame.networked && NetGame.has_local_player) ClientSession.kill_list_shown = false;
}

void input_ClearStateKeep(bool& kept) {
    const bool shown = kept;
    input_ClearState();
    kept = shown;
}

void game_ToggleCursorMode() {
    OverlayState.cursor_mode = !OverlayState.cursor_mode;
    sfx_PlayUI(OverlayState.cursor_mode ? sfx_NamedSound("PU_CSCREEN_OPEN") : sfx_NamedSound("PU_CSCREEN_CLOSE"));
    input_PollMouse();
}

void game_Resume() { SessionClock.paused = SessionClock.frozen = OverlayState.mission_prompt = false; }
