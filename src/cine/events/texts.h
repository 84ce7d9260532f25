// cine/events/texts.h
//
// The events that write on the screen. Places are units of the virtual screen over the player's viewport; texts come
// from the mission's string table, group "CineText".
#pragma once

#include "cine/event.h"
#include "core/fixed_text.h"
#include "core/types.h"
#include "glib/points.h"

// Typed out character by character. Three lines of a text are shown at most.
struct CineTeletype final : CineEvent {
    FixedText<63> text_id = {};
    int32_t font = 0;
    GPointF at = {};

    // Looks the text up, and lengthens the event to the time that the typing takes.
    void SetText(std::string_view id);

    CineEventType GetType() const override { return CineEventType::kTeletype; }
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    const char* BlockName() const override { return "TELETYPE"; }
    void Write(std::string& script) const override;

private:
    std::string text_;
    size_t shown_ = 0;
    int32_t delay_ = 0;
};

// A box of text, centred, that fades in and out.
struct CineTextFade final : CineEvent {
    FixedText<127> text_id = {};
    int32_t font = 0;
    GPointF at = {};
    GPointF size = {};
    int32_t fade_in = 0, fade_out = 0;  // ticks
    Argb color = 0xFFFFFF;

    void SetText(std::string_view id);  // an id without a text is shown itself
    void ShowText(std::string text) { text_ = std::move(text); }

    CineEventType GetType() const override { return CineEventType::kTextFade; }
    void Prepare() override;
    void Begin() override;
    void Update() override;
    void Draw() override;
    const char* BlockName() const override { return "TEXTFADE"; }
    void Write(std::string& script) const override;

private:
    std::string text_;
    float opacity_ = 0;
    int32_t ticks_ = 0;
};

// A figure of the mission's summary: a label, so many of so many, and a number that runs towards a target.
struct CineCounter final : CineEvent {
    static constexpr int32_t kNone = -1;

    std::string label;
    int32_t count = kNone, total = kNone;
    int32_t target = kNone, step = kNone;  // without both no number is seen to run; the line only ticks as it comes
    float label_x = 0, value_x = 0, running_x = 0, y = 0;

    CineEventType GetType() const override { return CineEventType::kCounter; }
    void Begin() override;
    void Update() override;
    void Draw() override;

private:
    int32_t running_ = 0, delay_ = 0;
};
