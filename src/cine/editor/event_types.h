// cine/editor/event_types.h
//
// The kinds of events as the editor names them, and what it asks about each.
#pragma once

#include <array>
#include <span>

#include "cine/editor/editor.h"

enum class CinePrompt {
    kImageFile,
    kFade,
    kPause,
    kInformation,
    kCamera,
    kFromCamera,
    kToCamera,
    kBeginKey,
    kEndKey,
    kBothKeys,
    kFov,
    kCurve,
    kCurveParameter,
};

struct CinePromptRow {
    const char* name;          // behind "Input", "Enter" or "Edit"
    const char* initial = "";  // what the line to type into begins with
    bool picked = false;       // with the mouse, not typed
};

inline constexpr CinePromptRow kCinePrompts[] = {
    {"Image Filename"},
    {"Fade Type", "", true},
    {"Pause Ticks"},
    {"Information STR#"},
    {"Camera Index"},
    {"Start Camera Index"},
    {"End Camera Index"},
    {"Camera Start Pos", "", true},
    {"Camera End Pos", "", true},
    {"Both Camera Endpoints Pos", "", true},
    {"FOV", "80"},
    {"Time Curve [0, 1, 2, 3]", "0"},
    {"Curve Parameter [0.000 - 1.000]", "0.000"},
};

constexpr const CinePromptRow& cine_PromptRow(CinePrompt prompt) { return kCinePrompts[static_cast<int>(prompt)]; }

// Whose events the program makes by itself are drawn in this colour.
inline constexpr Argb kGeneratedColor = 0xFF4040;

struct CineEventTypeRow {
    const char* name;        // in the window
    const char* short_name;  // on the time line and in the strip
    int row;                 // of its bars, pixels below the time line's top
    Argb color;
    int prompt_count = 0;
    std::array<CinePrompt, kMostPrompts> prompts = {};

    std::span<const CinePrompt> Prompts() const { return std::span(prompts).first(prompt_count); }
};

// In the order of CineEventType. The first seven can be inserted; the others only come out of scripts.
inline constexpr int kInsertedTypes = 7;
inline constexpr CineEventTypeRow CineEventTypes[] = {
    {"Image Fade", "ImageFade", 50, 0x20E020, 3, {CinePrompt::kImageFile, CinePrompt::kFade, CinePrompt::kPause}},
    {"Letterbox", "Letterbox", 70, 0xFF8020, 1, {CinePrompt::kFade}},
    {"Move Camera",
     "MoveCamera",
     10,
     0xFFFF00,
     7,
     {CinePrompt::kCamera, CinePrompt::kBeginKey, CinePrompt::kEndKey, CinePrompt::kBothKeys, CinePrompt::kFov,
      CinePrompt::kCurve, CinePrompt::kCurveParameter}},
    {"Edit Fade", "EditFade", 50, 0x7070FF, 2, {CinePrompt::kFromCamera, CinePrompt::kToCamera}},
    {"Teletype", "TeleType", 60, 0xFF00FF, 1, {CinePrompt::kInformation}},
    {"Chapter Mark", "ChapterMarker", 20, 0xFF2020},
    {"Text Fade", "TextFade", 60, 0x7F00FF},
    {"SUBIMAGEFADE", "SubImageFade", 50, 0x00FFFF},
    {"SOUNDMARKER", "SoundMarker", 40, 0xFF8800},
    {"MOVECAMERA", "PlayCamera", 10, 0xC0C000},
    {"COUNTER", "Counter", 60, 0xC0C0C0},
    {"MOVEOBJECT", "MoveObject", 60, 0xE0E0E0},
};

constexpr const CineEventTypeRow& cine_TypeRow(CineEventType type) {
    return CineEventTypes[static_cast<int>(type) - 1];
}

// What a new event of that type is before anybody has changed it, at the editor's clock. It is linked, not prepared.
CineEvent& cine_NewDefaultEvent(CineEventType type);

// So that it takes effect at the editor's clock.
void cine_ShowChanged(CineEvent& event);
