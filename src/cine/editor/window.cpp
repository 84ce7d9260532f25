// cine/editor/window.cpp
#include "cine/editor/window.h"

#include <memory>

#include "cine/editor/editor.h"
#include "cine/editor/event_dialogs.h"
#include "cine/editor/event_types.h"
#include "cine/editor/fields.h"
#include "cine/player.h"
#include "cine/script/script.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "platform/dialogs/box.h"
#include "platform/dialogs/file_dialog.h"
#include "session/game_record.h"

namespace {

using enum PlControlKind;

enum WindowControl {
    kEventList = 1210,
    kDeleteButton = 1229,
    kInsertButton,
    kShowTicksItem = 40001,
    kSaveItem = 40003,
    kExitItem,
    kLoadItem,
    kSystemEventsItem,
    kSaveAsItem,
    kRestartItem,
};

constexpr PlControlRow kRows[] = {
    {0, kMenu, "&File"},
    {kLoadItem, kMenuItem, "&Load"},
    {kSaveItem, kMenuItem, "&Save"},
    {kSaveAsItem, kMenuItem, "Save &As..."},
    {kRestartItem, kMenuItem, "Exit, Save, &Restart"},
    {kExitItem, kMenuItem, "E&xit"},
    {0, kMenu, "&Options"},
    {kShowTicksItem, kMenuItem, "Display time in &ticks"},
    {kSystemEventsItem, kMenuItem, "Use &System Generated Events"},

    {kInsertButton, kButton, "Insert Event", 5, 6, 96, 14},
    {kDeleteButton, kButton, "Delete Event", 5, 24, 96, 14},
    {kPlOk, kDefaultButton, "Save, Exit && Restart", 5, 102, 96, 14},
    {0, kLabel, "Start", 110, 4, 35, 8},
    {0, kLabel, "End", 150, 4, 30, 8},
    {0, kLabel, "Event", 190, 4, 60, 8},
    {kEventList, kListBox, "", 106, 14, 216, 102},
};
constexpr int kTabStops[] = {40, 80, 180, 220};

std::unique_ptr<PlModelessDialog> g_window;
CineWindowWish g_wish = CineWindowWish::kStay;

void ShowEvents(PlDialog& dialog) {
    PlControl& list = dialog.Control(kEventList);
    const std::optional<intptr_t> selected = list.SelectedValue();
    list.items.clear();
    list.selected = -1;
    const bool ticks = CinePlayer.editor_flags.Has(CineEditorFlag::kShowTicks);
    const auto time = [&](int32_t tick) { return ticks ? text_Format("%5d", {tick}) : cine_FormatTicks(tick); };
    for (const auto& event : CinePlayer.events) {
        const std::string line = time(event->span.start) + "\t" + time(event->span.End()) + "\t";
        list.items.push_back({line + cine_TypeRow(event->GetType()).name, event->id});
    }
    list.SortItems();
    for (int i = 0; i < std::ssize(list.items); ++i) {
        if (list.items[i].value == selected) list.selected = i;
    }
    dialog.Control(kShowTicksItem).checked = ticks;
    dialog.Control(kSystemEventsItem).checked = CinePlayer.editor_flags.Has(CineEditorFlag::kUseSystemEvents);
}

CineEvent* SelectedEvent(PlDialog& dialog) {
    const std::optional<intptr_t> id = dialog.Control(kEventList).SelectedValue();
    return id ? cine_FindEvent(static_cast<CineEventId>(*id)) : nullptr;
}

bool Confirms(const char* caption, const char* question) {
    return pl_Box({.caption = caption, .text = question, .kind = PlBoxKind::kQuestion}) == PlAnswer::kOk;
}

void DeleteSelected(PlDialog& dialog) {
    const CineEvent* event = SelectedEvent(dialog);
    if (!event || !Confirms("Event Killer!", "Do you really want to delete this event?")) return;
    cine_Unlink(*event);
    cine_EditorSeek(0);
}

void Load() {
    const std::optional<std::string> path = pl_AskForFile({
        .title = "Select CIN file to Load",
        .filters = {{"Cinematic File (*.C*)", "*.C*"}, {"End Cinematic File (*.E*)", "*.E*"}, {"All Files", "*.*"}},
        .path = sys_ChangeExt(FileExt("cin"), GameRecord.mission_file),
    });
    if (!path) return;
    cine_EditorLoad(*path);
    cine_EditorMessage("CINE File Loaded.");
    cine_SetFileName(path->substr(path->find_last_of("/\\") + 1));
}

bool Save() {
    if (cine_EditorSave()) return true;
    pl_Box({.caption = "Cinematic Editor", .text = "CINE File not saved.", .kind = PlBoxKind::kError});
    return false;
}

void SaveAs() {
    if (cine_AskWhereToSave()) Save();
}

// What could not be saved is not thrown away.
void SaveAndRestart() {
    if (Save()) g_wish = CineWindowWish::kRestart;
}

void ToggleSystemEvents() {
    CinePlayer.editor_flags.Toggle(CineEditorFlag::kUseSystemEvents);
    if (CinePlayer.editor_flags.Has(CineEditorFlag::kUseSystemEvents)) return;
    if (Confirms("Anti-System Generation Coalition", "Do you want to remove all system generated events?"))
        return cine_RemoveSystemEvents();
    for (const auto& event : CinePlayer.events) event->generated = false;
}

struct Command {
    int id;
    void (*run)();
};

constexpr Command kCommands[] = {
    {kPlOk, SaveAndRestart},
    {kRestartItem, SaveAndRestart},
    {kExitItem, [] { g_wish = CineWindowWish::kClose; }},
    {kSaveItem, [] { Save(); }},
    {kSaveAsItem, SaveAs},
    {kLoadItem, Load},
    {kShowTicksItem, [] { CinePlayer.editor_flags.Toggle(CineEditorFlag::kShowTicks); }},
    {kSystemEventsItem, ToggleSystemEvents},
    {kInsertButton, cine_InsertEvent},
};

void cine_EditorDlgProc(PlDialog& dialog, PlDialogEvent event) {
    if (event.kind == PlDialogEvent::kOpened) dialog.Control(kEventList).tab_stops = kTabStops;
    if (event.kind == PlDialogEvent::kClosed) g_wish = CineWindowWish::kClose;
    if (event.Clicked(kDeleteButton)) DeleteSelected(dialog);
    if (event == PlDialogEvent{PlDialogEvent::kDoubleClicked, kEventList}) {
        if (CineEvent* selected = SelectedEvent(dialog)) cine_EditEvent(*selected);
    }
    for (const Command& command : kCommands) {
        if (event.Clicked(command.id)) command.run();
    }
}

}  // namespace

void cine_OpenEditorWindow() {
    g_wish = CineWindowWish::kStay;
    g_window =
        std::make_unique<PlModelessDialog>(PlDialogLayout{"Cinematic Editor", 327, 122, kRows}, cine_EditorDlgProc);
}

void cine_CloseEditorWindow() { g_window.reset(); }

CineWindowWish cine_TickEditorWindow() {
    if (!g_window) return CineWindowWish::kStay;
    ShowEvents(g_window->Dialog());
    g_window->Frame();
    return g_wish;
}
