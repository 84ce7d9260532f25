// cine/ending.cpp
//
// A mission's end for one player: the closing shot, a white flash, and a picture with the mission's figures, or with
// what went wrong and the saved games from which he can go on. All of it is a cinematic that is built here.
#include <algorithm>
#include <numeric>
#include <string>
#include <vector>

#include "audio/sound_effects.h"
#include "cine/cinematics.h"
#include "cine/editor/editor.h"
#include "cine/events/cameras.h"
#include "cine/events/fades.h"
#include "cine/events/texts.h"
#include "cine/player.h"
#include "code/dcb.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "hud/instruments/message_lines.h"
#include "hud/overlays/overlay.h"
#include "mission/dialogs.h"
#include "server/rules/mission_counters.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/overlays.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kShownTicks = 223200;      // longer than anybody looks
constexpr int32_t kMostShownTicks = 18'600;  // then the mission is left
constexpr int32_t kFlashTicks = 48;
constexpr float kFadeStep = 0.01f;

constexpr int32_t kTitleFont = -2;
constexpr Argb kWhite = 0xFFFFFF;

// Where a won mission has no closing shot of its own.
constexpr int32_t kLastLookTicks = 300, kLastLookShown = 95;

struct Line {
    int32_t start;
    float y;
    std::string text;
    int32_t fade_in = 140;
};

void AddLine(const Line& line) {
    auto& text = cine_New<CineTextFade>({line.start, kShownTicks});
    text.ShowText(line.text);
    text.at = {0, line.y};
    text.size = {1024, 100};
    text.font = kTitleFont;
    text.fade_in = line.fade_in;
    text.fade_out = 140;
    text.color = kWhite;
    text.flags = CineEventFlag::kRenderLast;
    text.Prepare();
}

CineImageFade& AddPicture(CineSpan span, CineFade fade) {
    auto& picture = cine_New<CineImageFade>(span);
    picture.fade = fade;
    return picture;
}

void AddFlash(CineSpan span, CineFade fade) {
    CineImageFade& flash = AddPicture(span, fade);
    flash.source = CineFadeSource::kColor;
    flash.color = 0xFF000000 | kWhite;
    flash.Prepare();
}

// Into white, and out of it on the picture.
void FlashInto(std::string_view file, int32_t start) {
    AddFlash({start, kFlashTicks}, CineFade::kIn);
    CineImageFade& picture = AddPicture({start + kFlashTicks, kShownTicks}, CineFade::kStay);
    picture.file = file;
    picture.Prepare();
    AddFlash({start + kFlashTicks, kFlashTicks}, CineFade::kOut);
    cine_New<CineLetterbox>({start + 2 * kFlashTicks, 100}).fade = CineFade::kOut;
}

void AddFigures(int32_t tick) {
    const MissionStats& stats = MissionCounters.stats;
    const auto sum = [](const auto& counts) {
        return static_cast<int32_t>(std::accumulate(counts.begin(), counts.end(), int64_t{0}));
    };
    const struct {
        const char* label;
        int32_t count, total;
    } figures[] = {
        {"STREPILOG_OBJECTIVEBONUS", stats.bonus_earned, stats.bonus_possible},
        {"STREPILOG_ENEMYUNITS", std::max(std::min(sum(stats.enemies), stats.enemy_total), 0), stats.enemy_total},
        {"STREPILOG_TEAMUNITS", sum(stats.team_units), CineCounter::kNone},
        {"STREPILOG_FRIENDLYUNITS", sum(stats.friendly_units), CineCounter::kNone},
    };
    int32_t start = tick + 221;
    float y = 160;
    for (const auto& [label, count, total] : figures) {
        auto& counter = cine_New<CineCounter>({start, kShownTicks});
        counter.label = text_Get("Epilog", label);
        counter.count = count;
        counter.total = total;
        counter.label_x = 192;
        counter.value_x = 692;
        counter.running_x = 832;
        counter.y = y;
        counter.flags = CineEventFlag::kRenderLast;
        start += 60;
        y += 48;
    }
}

void BuildWonSummary() {
    const int32_t tick = CinePlayer.tick;
    FlashInto("im_Epil.tga", tick + 1);
    AddFigures(tick);
    AddLine({tick + 521, 700, text_Get("Epilog", "STREPILOG_KEYINFO")});
}

void BuildLostSummary() {
    const int32_t flash = CinePlayer.tick + 249;
    FlashInto("im_Epil2.tga", flash);

    int32_t start = flash + 2 * kFlashTicks;
    float y = 230;
    AddLine({start, 120, text_Get("Overlays", "STROVER_MISSION_FAILED"), 100});
    if (const std::string_view reason = HudEndTexts.lose_message; !reason.empty()) {
        AddLine({start, y, std::string(reason)});
        y += 32;
    }
    const std::vector<std::string> saved_games = hud_SavedGames();
    for (const std::string& saved : saved_games) {  // a slot without one keeps its line
        start += 32;
        if (!saved.empty()) AddLine({start, y, saved});
        y += 32;
    }
    start += 124;
    AddLine({start, 600, text_Get("Epilog", "STREPILOG_KEYINFO")});
    if (!saved_games.empty()) AddLine({start + 62, 632, text_Get("Epilog", "STREPILOG_KEYINFO2")});

    dlgmgr_ClearQueue();
    sfx_StopAll();
}

void Clear() {
    cine_CloseEditor();
    cine_Clear();
    cine_ComputeLetterbox();
    cine_ResetCameras();
}

void Begin(CineEnding ending) {
    CinePlayer.playing = true;
    CinePlayer.overlays_drawn = false;
    CinePlayer.ending = ending;
    const int32_t start = CinePlayer.summary.start;
    CinePlayer.summary = {.start = start};
    cine_PrepareAll();
    input_ClearState();
}

// The player's own view goes on.
void AddLastLook() {
    std::erase_if(CinePlayer.events, [](const auto& event) { return event->GetType() == CineEventType::kLetterbox; });
    Placement eye = LocalPlayer.dcb ? LocalPlayer.dcb->loc : Placement{};
    eye.roll = 0;
    // This camera is never shown. It only keeps the cinematic going, on purpose.
    cine_NewPlayCamera({0, kLastLookTicks}, {.camera = 1, .begin = {eye}, .end = {eye}});
    CinePlayer.summary.start = kLastLookShown;
    CinePlayer.camera = CinePlayer.primary_camera = 0;
}

// The world stands still from the first frame of the summary on.
void StepSummary(int32_t start, void (*build)()) {
    CineSummary& summary = CinePlayer.summary;
    if (summary.built) {
        CinePlayer.screen_fade.amount -= kFadeStep;
        if (CinePlayer.screen_fade.amount < 0) CinePlayer.screen_fade.on = false;
        if (++summary.shown_ticks > kMostShownTicks) MissionRun.leave_requested = true;
    } else if (CinePlayer.tick >= start && CinePlayer.overlays_drawn) {
        SessionClock.frozen = true;
        build();
        summary.built = true;
    }
}

}  // namespace

void cine_StartSuccessSequence() {
    Clear();
    const std::string shot = sys_ChangeExt(FileExt("end"), GameRecord.mission_file);
    if (file_Exists(shot)) cine_Start(shot);

    const int32_t last_end = cine_ComputeSpan().last_end;
    CinePlayer.summary.start = last_end - 1;
    if (last_end < 2) AddLastLook();
    cine_New<CineLetterbox>({0, 62}).fade = CineFade::kIn;
    Begin(CineEnding::kWon);
}

void cine_StartEndSequence() {
    sfx_StopAll();
    Clear();
    cine_New<CineLetterbox>({0, 100}).fade = CineFade::kIn;
    cine_New<CineEditFade>({0, 1});  // to the player's own view
    CinePlayer.summary.start = 1;
    Begin(CineEnding::kLost);
}

void cine_Epilogue() { StepSummary(CinePlayer.summary.start, BuildWonSummary); }

void cine_EpilogueFailed() { StepSummary(CinePlayer.summary.start, BuildLostSummary); }
