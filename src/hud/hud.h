// hud/hud.h
//
// The head-up display and the overlay screens, as the rest of the game calls them.
#pragma once

#include <array>
#include <cstdint>

#include "glib/glib.h"
#include "glib/screen.h"

struct DCB;

// A mission's start and end.
void hud_LoadFxDef();  // the layout files; it also forgets all of the mission before
void hud_ResetOverlays();
void hud_ResetModels();
void hud_LoadFont(int screen_width);
void hud_FreeFont();

// Call once a tick of the world.
void hud_SmoothPlayerValues();

// Call once a tick that is not paused: what the display shows for a while gets older, whether it is drawn or not.
void hud_Tick();

// The frame draws these, in this order.
void hud_Draw();
void hud_DrawMapView();
void hud_DrawOverlays();
void hud_DrawOverlays2();
void hud_DrawTeamRoster();
void hud_DrawMessageLog();
void hud_DrawMessageLog(const gfx::Rect& window);  // the latest of the chat, in a window of a page

// Whom the first-person view and the markers belong to, and what lies under the cross-hair. Either may be null.
inline DCB* hud_ViewObject = nullptr;
inline DCB* hud_CrosshairObject = nullptr;

// Null when that soldier shows none.
const char* hud_GetNameTag(const DCB& soldier);

// Shows the groups of elements that belong to that detail level, 0 to 3; and to the player's own, or a watcher's.
void hud_SetDeclutter(int32_t level);
void hud_ApplyDetail();

inline uint8_t HudState = 0;              // mission triggers test bit 0, which nothing sets
inline int32_t hud_WaypointSwitch = 1;    // 0 hides the way to the goal; a mission sets it, and saved games keep it
inline bool HudAlternateDisplay = false;  // for laying out: elements show that have nothing to tell

void hud_CycleMapMode();

inline constexpr int32_t kLeastMapScale = 0x1000, kMostMapScale = 0x100000;

// In pixels. The message lines are wrapped to fit between them.
struct MessageBoxEdges {
    int32_t left = 0, right = 600;
};
inline MessageBoxEdges HudChatBox, HudConsoleBox;
