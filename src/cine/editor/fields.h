// cine/editor/fields.h
//
// The fields that the event dialogs have in common: an event's times, and drop-down lists of named values.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

#include "cine/event.h"
#include "platform/dialogs/dialog.h"

enum CineField {
    kCineEndFrame = 1213,
    kCineStartFrame = 1220,
    kCineDuration = 1221,
    kCineRenderInFront = 1262,
};

// A dialog's own rows behind those that every event has: its times, and the two buttons at the right.
template <size_t N>
constexpr std::array<PlControlRow, N + 8> cine_WithTimes(int width, const PlControlRow (&own)[N]) {
    using enum PlControlKind;
    std::array<PlControlRow, N + 8> rows = {{
        {0, kLabel, "Start Frame", 8, 8, 50, 8},
        {kCineStartFrame, kTextField, "", 62, 6, 56, 12},
        {0, kLabel, "Duration", 8, 24, 50, 8},
        {kCineDuration, kTextField, "", 62, 22, 56, 12},
        {0, kLabel, "End Frame", 8, 40, 50, 8},
        {kCineEndFrame, kTextField, "", 62, 38, 56, 12},
        {kPlOk, kDefaultButton, "OK", width - 58, 6, 50, 14},
        {kPlCancel, kButton, "Cancel", width - 58, 24, 50, 14},
    }};
    for (size_t i = 0; i < N; ++i) rows[8 + i] = own[i];
    return rows;
}

// Times are shown as tick numbers or as "minutes:seconds:ticks", as the window's option says.
std::string cine_ShowTicks(int32_t ticks);
int32_t cine_ReadTicks(const std::string& text);

void cine_LoadTiming(PlDialog& dialog, const CineEvent& event);
void cine_StoreTiming(CineEvent& event, PlDialog& dialog);

// Keeps start, duration and end in step as the author leaves one of them.
void cine_TimeFieldChanged(PlDialogEvent event, PlDialog& dialog);

struct CineNamedValue {
    const char* name;
    int32_t value;
};

// The other way round than in CineFade, on purpose: as a black picture fades in, the scene fades out.
inline constexpr CineNamedValue CineFadeTypeNames[] = {{"Fade Out", 1}, {"Fade In", 2}, {"Fade Stay", 3}};
inline constexpr CineNamedValue CineFontNames[] = {
    {"Game Hud", -1}, {"Game Console", -2}, {"Game Console Lg", -3}, {"Courier New Bold", 0}};
inline constexpr CineNamedValue CineCameraNames[] = {{"0", 0}, {"1", 1}, {"2", 2}, {"3", 3}};

// Sorted by name. A value that has none selects the first entry.
void cine_FillCombo(int id, std::span<const CineNamedValue> names, PlDialog& dialog, int32_t value);
int32_t cine_GetComboValue(int id, PlDialog& dialog);  // -1 when nothing is selected

// Whole numbers are shown without a sign, as they are stored.
std::string cine_ShowNumber(int32_t number);
int32_t cine_ReadNumber(int id, PlDialog& dialog);
