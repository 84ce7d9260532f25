// menus/options/settings_rows.h
//
// Which window of the options shows which setting.
#pragma once

#include "picture/video/quality.h"

// Shows the levels of detail in their lists, and which of them this machine can't have.
void options_FillQuality(const QualitySettings& quality);
void options_ReadQuality(QualitySettings& quality);

// All others that are a number: of a bar, a list to step through, or a box to tick.
void options_FillValues();
void options_ReadValues();
