// code/items/item_file.cpp
//
// Reading "items.def": the blocks here, the keywords inside them in code/items/item_keywords.cpp.
#include "code/def_line.h"
#include "code/items/item_keywords.h"
#include "code/items/itemdef.h"
#include "code/vehicle_spawn_list.h"
#include "core/switches.h"
#include "core/text/text.h"
#include "platform/files.h"

namespace {

constexpr size_t kLongestNameInFile = 30;

// Reads one file.
class ItemReader {
public:
    int ReadLine(const ParseTokens* line) {
        if (!line) {
            CloseUnendedBlock();
        } else if (line->Is(0, "begin")) {
            return OpenBlock(*line) ? 0 : kParseNoMemory;
        } else if (!item_) {
            line->Report(0, "outside of any \"begin\" block");
        } else if (line->Is(0, "end")) {
            CloseBlock();
        } else {
            item_ReadKeyword(*item_, *line);
        }
        return 0;
    }

private:
    bool OpenBlock(const ParseTokens& line) {
        CloseUnendedBlock();
        const int index = item_AddRecord();
        if (index < 0) {
            line.Report(1, "no memory left for items");
            return false;
        }
        item_ = &ItemDef[index];
        item_->name = def_Name(line, 1, kLongestNameInFile);
        unended_.Expect(line, "has no \"end\"");
        return true;
    }

    void CloseBlock() {
        if (item_->sid.empty()) item_->sid = text_Format("S%06i", {item_->type_id + kItemIdBase});
        item_ = nullptr;
    }

    void CloseUnendedBlock() {
        if (!item_) return;
        unended_.Report();
        CloseBlock();
    }

    ItemDefS* item_ = nullptr;  // of the open block
    DeferredReport unended_;
};

// Developers keep the items that they are working on in loose files. Read first, these win every search.
void ReadLooseFiles() {
    const std::vector<PlFound> files = pl_Find("*.nsi");
    if (!files.empty()) item_AddRecord();  // the first item stands for "none"
    for (const PlFound& found : files) {
        ItemReader reader;
        ParseASCIIStdFile(found.name, [&](const ParseTokens* line, int) { return reader.ReadLine(line); });
    }
}

}  // namespace

bool item_LoadAll(const char* file, uint32_t seed) {
    spawnlist_Clear();
    item_FreeAll();
    item_Grow(0);
    if (sys_StartSwitches.folders_first) ReadLooseFiles();

    ItemReader reader;
    const int result = ParseASCIIFile(
        file, [&](const ParseTokens* line, int) { return reader.ReadLine(line); }, seed);
    spawnlist_Resolve();
    return result == 0;
}
