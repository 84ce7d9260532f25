// hud/overlays/overlay.h
//
// The boxes and lines of text that lie over the world and the head-up display. hud_DrawOverlays and
// hud_DrawOverlays2 choose among them by OverlayState (session/overlays.h). Places are units of the virtual screen.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "glib/screen.h"
#include "hud/hud_colors.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"

inline const char* hud_OverlayText(std::string_view item, const char* fallback = "") {
    return text_GetAlt("Overlays", item, fallback);
}

inline void hud_DrawOverlayBox(const gfx::Rect& area, std::string_view title = "", Argb color = kHudWhite) {
    ui_DrawStdBox(HudScreen, area, title, color);
}

// The mission
void hud_DrawBriefing();
void hud_TurnBriefingPage(int step);  // 1 or -1, as far as the text goes
void hud_DrawObjectives(GPoint at);
void hud_DrawScorePanel();
void hud_DrawQuitPrompt();
bool hud_ShowsMissionPrompt();              // not while the display is off: then its letters must not act either
std::vector<std::string> hud_SavedGames();  // a line for each slot; none without a saved game
void hud_ListSavedGames();                  // as they are now, for hud_DrawSaveSlots
void hud_DrawSaveSlots();                   // nothing without a saved game

// A game over the network
void hud_DrawServerInfo();
void hud_DrawStartTimer();
void hud_StepGameOver();  // call once a tick when it is over: the result comes up, and later the statistics
void hud_GameOverScreen();
void hud_DrawGameResult();
void hud_ResetGameOver();

// The rules of the running game for the player's side, and the mission's briefing: with `alternative`, its other one.
std::string hud_RulesText(bool alternative);

// All that GameSummary tells of the running game: how it is won, its rules, and what earns points and why.
std::string hud_GameInfoText();

// The line for one of GameSummary's limits. A kind that has no text of its own takes `form`.
std::string hud_EndGameCondText(int32_t kind, int32_t value, std::string_view form);

// What is said and typed
void hud_DrawChatOverlay();
void hud_DrawConsoleMessages();
void hud_DrawInputLine(int32_t margin, int32_t y);
void hud_DrawSaveName();              // while the player types it
void hud_DrawServerLines(GPoint at);  // on the dedicated server's screen
void hud_DrawPlayerNotice();
void hud_DrawEmoteMenu();
void hud_DrawRadioMenu();

// "\t" and "\n" become what they stand for, and "$name$" the keys of that action.
std::string hud_ExpandTipText(std::string_view text);
