// cine/editor/fields.cpp
#include "cine/editor/fields.h"

#include "cine/editor/editor.h"
#include "cine/player.h"
#include "core/files/parse.h"

std::string cine_ShowNumber(int32_t number) { return std::to_string(static_cast<uint32_t>(number)); }

int32_t cine_ReadNumber(int id, PlDialog& dialog) { return parse_Int(dialog.Control(id).text); }

std::string cine_ShowTicks(int32_t ticks) {
    return CinePlayer.editor_flags.Has(CineEditorFlag::kShowTicks) ? cine_ShowNumber(ticks) : cine_FormatTicks(ticks);
}

int32_t cine_ReadTicks(const std::string& text) {
    return CinePlayer.editor_flags.Has(CineEditorFlag::kShowTicks) ? parse_Int(text) : cine_ParseTicks(text);
}

void cine_LoadTiming(PlDialog& dialog, const CineEvent& event) {
    dialog.Control(kCineStartFrame).text = cine_ShowTicks(event.span.start);
    dialog.Control(kCineDuration).text = cine_ShowTicks(event.span.duration);
    dialog.Control(kCineEndFrame).text = cine_ShowTicks(event.span.End());
    if (PlControl* in_front = dialog.Find(kCineRenderInFront))
        in_front->checked = event.flags.Has(CineEventFlag::kRenderLast);
}

void cine_StoreTiming(CineEvent& event, PlDialog& dialog) {
    event.span.start = cine_ReadTicks(dialog.Control(kCineStartFrame).text);
    event.span.duration = cine_ReadTicks(dialog.Control(kCineDuration).text);
    const PlControl* in_front = dialog.Find(kCineRenderInFront);
    event.flags.SetIf(in_front && in_front->checked, CineEventFlag::kRenderLast);
}

void cine_TimeFieldChanged(PlDialogEvent event, PlDialog& dialog) {
    const bool is_time = event.id == kCineStartFrame || event.id == kCineDuration || event.id == kCineEndFrame;
    if (event.kind != PlDialogEvent::kFocusLost || !is_time) return;
    const auto read = [&](int id) { return cine_ReadTicks(dialog.Control(id).text); };
    const auto show = [&](int id, int32_t ticks) { dialog.Control(id).text = cine_ShowTicks(ticks); };
    show(event.id, read(event.id));
    if (event.id == kCineEndFrame)
        show(kCineDuration, read(kCineEndFrame) - read(kCineStartFrame));
    else
        show(kCineEndFrame, read(kCineStartFrame) + read(kCineDuration));
}

void cine_FillCombo(int id, std::span<const CineNamedValue> names, PlDialog& dialog, int32_t value) {
    PlControl& list = dialog.Control(id);
    list.items.clear();
    for (const CineNamedValue& entry : names) list.items.push_back({entry.name, entry.value});
    list.SortItems();
    list.selected = 0;
    for (int i = 0; i < std::ssize(list.items); ++i) {
        if (list.items[i].value == value) list.selected = i;
    }
}

int32_t cine_GetComboValue(int id, PlDialog& dialog) {
    return static_cast<int32_t>(dialog.Control(id).SelectedValue().value_or(-1));
}
