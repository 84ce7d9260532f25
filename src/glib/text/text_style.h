// glib/text/text_style.h
//
// Tags within a text change how the rest is drawn: <b> <i> <u> switch bold, italic and underline on and <-b> off,
// <cFF8000> sets a colour and <co> the one the text began with, <t40> sets the tab width. One tag may hold several of
// them. A "<" without a ">" on its line is a plain character.
#pragma once

#include <string_view>

#include "core/types.h"

struct GTextStyle {
    Argb color = 0;
    Argb default_color = 0;
    int32_t tab_width = 0;  // pixels; with 0 a tab is a space
    bool bold = false;
    bool underline = false;
    bool italic = false;
    bool raw = false;  // tags are drawn, not obeyed

    bool operator==(const GTextStyle&) const = default;
};

// The length of the tag with which the text begins, brackets included; 0 when it begins with none.
size_t font_TagLength(std::string_view text);

// The last blank up to that place at which a line may break; npos without one. Those within tags don't count.
size_t font_LastBlank(std::string_view text, size_t place, bool raw = false);

void font_ApplyTag(std::string_view tag, GTextStyle& style);

// As a text that is not drawn would leave it.
void font_FollowTags(std::string_view text, GTextStyle& style);
