// platform/dialogs/file_dialog.cpp
#include "platform/dialogs/file_dialog.h"

#include <algorithm>

#include "platform/code_page.h"
#include "platform/dialogs/box.h"
#include "platform/dialogs/dialog.h"
#include "platform/files.h"

namespace {

using enum PlControlKind;

enum FileControl { kFolder = 10, kFiles, kName, kFilter };

constexpr PlControlRow kRows[] = {
    {kFolder, kLabel, "", 8, 6, 264, 8},
    {kFiles, kListBox, "", 8, 18, 264, 112},
    {0, kLabel, "File name:", 8, 138, 48, 8},
    {kName, kTextField, "", 58, 136, 214, 12},
    {0, kLabel, "Files of type:", 8, 156, 48, 8},
    {kFilter, kDropDown, "", 58, 154, 214, 12},
    {kPlOk, kDefaultButton, "Open", 166, 174, 50, 14},
    {kPlCancel, kButton, "Cancel", 222, 174, 50, 14},
};

constexpr char kUp[] = "..";

// The folder with its closing separator; empty for a bare name.
std::string FolderOf(const std::string& path) { return path.substr(0, path.find_last_of("/\\") + 1); }

class FileDialog {
public:
    explicit FileDialog(const PlFileQuestion& question) : question_(question), folder_(FolderOf(question.path)) {
        if (folder_.empty() || folder_.front() != '/') folder_ = pl_WorkingFolder() + "/" + folder_;
    }

    void Hear(PlDialog& dialog, PlDialogEvent event) {
        if (event.kind == PlDialogEvent::kOpened) return Open(dialog);
        if (event.id == kFilter && event.kind == PlDialogEvent::kSelected) return List(dialog);
        if (event.id == kFiles) return TakeLine(dialog, event.kind == PlDialogEvent::kDoubleClicked);
        if (event.Clicked(kPlOk)) return Accept(dialog);
        if (event.Clicked(kPlCancel)) dialog.End(0);
    }

    const std::string& Chosen() const { return chosen_; }

private:
    void Open(PlDialog& dialog) {
        dialog.caption = question_.title;
        dialog.Control(kPlOk).text = question_.saving ? "Save" : "Open";
        dialog.Control(kName).text = question_.path.substr(FolderOf(question_.path).size());
        for (const PlFileFilter& filter : question_.filters) dialog.Control(kFilter).items.push_back({filter.name});
        dialog.Control(kFilter).selected = 0;
        List(dialog);
    }

    void List(PlDialog& dialog) {
        dialog.Control(kFolder).text = pl_NameFromUtf8(folder_);
        PlControl& files = dialog.Control(kFiles);
        files.items = {{std::string("[") + kUp + "]", true}};
        files.selected = -1;
        for (const PlFound& found : pl_Find(folder_ + "*.*")) {
            if (found.folder) files.items.push_back({"[" + found.name + "]", true});
        }
        const size_t filter = std::max(dialog.Control(kFilter).selected, 0);
        for (const PlFound& found : pl_Find(folder_ + question_.filters[filter].pattern)) {
            if (!found.folder) files.items.push_back({found.name});
        }
    }

    void TakeLine(PlDialog& dialog, bool twice) {
        const PlControl& files = dialog.Control(kFiles);
        if (files.selected < 0) return;
        const PlListItem item = files.items[files.selected];
        if (!item.value) {
            dialog.Control(kName).text = item.text;
            if (twice) Accept(dialog);
        } else if (twice) {
            Enter(dialog, item.text.substr(1, item.text.size() - 2));
        }
    }

    void Enter(PlDialog& dialog, const std::string& name) {
        if (name != kUp) {
            folder_ += name + "/";
        } else if (folder_.size() > 1) {
            folder_.erase(folder_.find_last_of("/\\", folder_.size() - 2) + 1);
        }
        List(dialog);
    }

    void Accept(PlDialog& dialog) {
        const std::string& name = dialog.Control(kName).text;
        if (name.empty()) return;
        const std::string path = name.front() == '/' ? name : folder_ + name;
        const std::optional<PlFound> found = pl_FileInfo(path);
        if (found && found->folder) {
            folder_ = path + "/";
            return List(dialog);
        }
        if (!found && !question_.saving) {
            const std::string text = name + "\nThere is no file of that name.";
            pl_Box({.caption = question_.title, .text = text, .kind = PlBoxKind::kWarning});
            return;
        }
        chosen_ = path;
        dialog.End(1);
    }

    const PlFileQuestion& question_;
    std::string folder_;
    std::string chosen_;
};

}  // namespace

std::optional<std::string> pl_AskForFile(const PlFileQuestion& question) {
    FileDialog files(question);
    const auto hear = [&](PlDialog& dialog, PlDialogEvent event) { files.Hear(dialog, event); };
    if (pl_RunDialog({question.title, 280, 194, kRows}, hear) == 0) return std::nullopt;
    return files.Chosen();
}
