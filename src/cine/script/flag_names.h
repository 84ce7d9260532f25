// cine/script/flag_names.h
//
// The flags as scripts name them.
#pragma once

#include "cine/event.h"
#include "cine/player.h"

template <class Flag>
struct CineFlagName {
    const char* text;
    Flag flag;
};

inline constexpr CineFlagName<CineEditorFlag> CineEditorFlagNames[] = {
    {"Show_Ticks", CineEditorFlag::kShowTicks},
    {"Use_System_Events", CineEditorFlag::kUseSystemEvents},
};

inline constexpr CineFlagName<CineEventFlag> CineEventFlagNames[] = {{"RENDER_LAST", CineEventFlag::kRenderLast}};
