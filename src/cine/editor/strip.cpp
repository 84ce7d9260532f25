// cine/editor/strip.cpp
//
// The strip at the top: what is being made or changed, with its fields and the question that is open.
#include <string>
#include <vector>

#include "cine/editor/edit_mode.h"
#include "cine/editor/event_types.h"
#include "cine/editor/paint.h"

namespace {

constexpr Argb kGround = 0xFF101010;
constexpr Argb kEditFadeColor = 0x2020FF;  // its bar is lighter
constexpr int kHeaderWidth = 128, kGap = 4, kCellHeight = 12;

std::string Verb(const char* verb, CinePrompt prompt) { return std::string(verb) + cine_PromptRow(prompt).name; }

struct Strip {
    CineEventType type;
    const char* verb;
    std::vector<std::string> cells;
};

Strip OfNewEvent(CineEventType type) {
    Strip strip = {type, "New "};
    const auto prompts = cine_TypeRow(type).Prompts();
    if (!CineEditor.asking) return strip;
    for (int i = 0; i < CineEditor.prompt && i < std::ssize(prompts); ++i) {
        const CineAnswer& answer = CineEditor.answers[i];
        strip.cells.push_back(cine_AnswerText(prompts[i], answer));
    }
    if (CineEditor.prompt < std::ssize(prompts)) strip.cells.push_back(Verb("Enter ", prompts[CineEditor.prompt]));
    return strip;
}

Strip OfSelected(const CineEvent& event) {
    const auto prompts = cine_TypeRow(event.GetType()).Prompts();
    if (!CineEditor.shows_fields) {
        Strip strip = {event.GetType(), "Edit "};
        if (!prompts.empty()) strip.cells.push_back(Verb("Edit ", prompts[CineEditor.field]));
        return strip;
    }
    Strip strip = {event.GetType(), "Show "};
    for (const CinePrompt prompt : prompts) {
        if (std::string text = cine_FieldText(event, prompt); !text.empty()) strip.cells.push_back(std::move(text));
    }
    return strip;
}

void DrawCells(const Strip& strip, const gfx::Rect& area) {
    const CineEventTypeRow& type = cine_TypeRow(strip.type);
    const Argb color = strip.type == CineEventType::kEditFade ? kEditFadeColor : type.color;
    gfx::Rect cell = {area.left + kGap, area.top + 2, area.left + kGap + kHeaderWidth, area.top + 2 + kCellHeight};
    cine_FillLabelled(cell, color, std::string(strip.verb) + type.short_name + " Event");
    for (const std::string& text : strip.cells) {
        cell.left = cell.right + kGap;
        cell.right = cell.left + GLib::MeasureText(CineFonts.small, text).width + 2 * kGap;
        cine_FillLabelled(cell, color, text);
    }
}

}  // namespace

void cine_DrawStrip(const gfx::Rect& area) {
    cine_Fill(area, kGround);
    if (CineEditor.new_type) return DrawCells(OfNewEvent(*CineEditor.new_type), area);
    if (const CineEvent* event = cine_SelectedEvent()) DrawCells(OfSelected(*event), area);
}
