// cine/script/writer.cpp
#include <algorithm>
#include <utility>

#include "cine/events/cameras.h"
#include "cine/player.h"
#include "cine/script/flag_names.h"
#include "cine/script/script.h"
#include "cine/script/writing.h"
#include "core/files/file_copy.h"
#include "core/text/strings.h"
#include "platform/dialogs/file_dialog.h"
#include "platform/files.h"
#include "session/game_record.h"

namespace {

constexpr int kBackups = 100;

struct ScriptName {
    std::string base, extension = "cin";

    std::string File() const { return base + "." + extension; }
    std::string Backup(int number) const { return text_Format("%s.%c%.2d", {base, extension.front(), number}); }
};

ScriptName NameOf(std::string_view file) {
    const size_t dot = file.find('.');
    ScriptName name = {std::string(file.substr(0, dot))};
    if (dot == std::string_view::npos) return name;
    const std::string_view rest = file.substr(dot + 1);
    if (const std::string_view extension = rest.substr(0, rest.find('.')); !extension.empty())
        name.extension = extension;
    return name;
}

ScriptName OwnName() {
    if (!CinePlayer.file.empty()) return NameOf(CinePlayer.file);
    return {std::string(NameOf(GameRecord.mission_file).base)};
}

void WriteHeader(std::string& script) {
    if (!CinePlayer.backup_folder.empty()) script += "BACKUP_DIR\t\"" + CinePlayer.backup_folder + "\"\n";
    if (!CinePlayer.editor_flags.Empty()) {
        script += "EDITOR_FLAGS\t";
        for (const auto& [text, flag] : CineEditorFlagNames) {
            if (CinePlayer.editor_flags.Has(flag)) script += std::string(text) + " ";
        }
        script += "\n";
    }
    script += text_Format("PRIMARYCAMERA_INDEX CAMERA%.1d\n\n", {cine_FirstCameraIndex()});
}

void WriteEvent(std::string& script, const CineEvent& event) {
    script += std::string("BEGIN ") + event.BlockName() + "\n";
    if (!event.flags.Empty()) {
        script += "\tFLAGS          ";
        for (const auto& [text, flag] : CineEventFlagNames) script += event.flags.Has(flag) ? text : "";
        script += "\n";
    }
    cine_WriteLine(script, "TICKS_START    %d", {event.span.start});
    cine_WriteLine(script, "TICKS_DURATION %d", {event.span.duration});
    event.Write(script);
    script += "END\n\n";
}

std::string WholeScript() {
    std::string script;
    WriteHeader(script);
    const bool own_only = CinePlayer.editor_flags.Has(CineEditorFlag::kUseSystemEvents);
    for (const auto& event : CinePlayer.events) {
        if (event->BlockName() && !(own_only && event->generated)) WriteEvent(script, *event);
    }
    return script;
}

// The newest copy stands under the script's own name, and 00 is the one before it.
void KeepBackups(const ScriptName& name) {
    const std::string& folder = CinePlayer.backup_folder;
    if (!pl_FileInfo(folder + name.File())) return;
    for (int number = kBackups - 2; number >= 0; --number) {
        const std::string backup = folder + name.Backup(number);
        if (pl_FileInfo(backup)) sys_CopyFileKeepTime({.to = folder + name.Backup(number + 1), .from = backup});
    }
    sys_CopyFileKeepTime({.to = folder + name.Backup(0), .from = folder + name.File()});
}

}  // namespace

void cine_WriteLine(std::string& script, std::string_view format, std::initializer_list<TextArgument> arguments) {
    script += "\t" + text_Format(format, arguments) + "\n";
}

std::string cine_QuoteWord(std::string_view word) {
    std::string quoted(word);
    std::ranges::replace(quoted, '"', '\'');
    const bool is_plain = quoted.find_first_of(" \t,;") == std::string::npos && quoted.find("//") == std::string::npos;
    return is_plain ? quoted : "\"" + quoted + "\"";
}

double cine_Degrees(int32_t angle) {
    const double degrees = angle * (360.0 / 4294967296.0);
    return degrees < 0 ? degrees + 360 : degrees;
}

bool cine_SaveTo(std::string_view path) {
    if (!pl_WriteTextFile(path, WholeScript())) return false;
    if (CinePlayer.editor_flags.Has(CineEditorFlag::kUseSystemEvents)) cine_RenewSystemEvents();
    cine_RefreshFov();
    return true;
}

bool cine_AskWhereToSave() {
    const std::string own = OwnName().File();
    const std::optional<std::string> chosen = pl_AskForFile({
        .title = "Select Backup CIN file Location",
        .filters = {{"Cinematic File (*.CIN)", "*.CIN"}, {"All Files", "*.*"}},
        .path = own,
        .saving = true,
    });
    if (!chosen) return false;
    const size_t folder = chosen->find_last_of("/\\") + 1;
    CinePlayer.backup_folder = chosen->substr(0, folder);
    const std::string file = chosen->substr(folder);
    if (!str_EqualNoCase(file, own)) cine_SetFileName(file);
    return true;
}

bool cine_Save() {
    if (CinePlayer.backup_folder.empty()) cine_AskWhereToSave();
    const ScriptName name = OwnName();
    KeepBackups(name);
    if (!cine_SaveTo(name.File())) return false;
    if (!CinePlayer.backup_folder.empty())
        sys_CopyFileKeepTime({.to = CinePlayer.backup_folder + name.File(), .from = name.File()});
    return true;
}
