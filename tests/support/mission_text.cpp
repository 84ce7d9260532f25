// tests/support/mission_text.cpp
#include "tests/support/mission_text.h"

#include <filesystem>

#include "tests/support/build_folder.h"

MissionKit SampleMissionKit() {
    MissionKit kit;
    for (const std::filesystem::path& file : std::filesystem::directory_iterator(BuildFolder() + "/mission_kit"))
        kit[file.filename()] = ReadWholeFile(file);
    // Done after the loop, so that it replaces an entry of the same name.
    if (std::filesystem::exists("items.def")) kit["items.def"] = ReadWholeFile("items.def");
    return kit;
}

// The mission is built in full before the first file is written, so a mistake in the text leaves
// no files behind. Dialogs and nodes get a file only when there are some.
void PutMission(const ScratchFolder& folder, const std::string& name, std::string_view text, std::string_view script) {
    const BuiltMission built = BuildMission(name + ".mission", text, SampleMissionKit());
    folder.Put(name + ".bms", built.file);
    folder.Put(name + ".bin", built.texts);
    if (!built.dialogs.empty()) folder.Put(name + ".dbf", built.dialogs);
    if (!built.nodes.empty()) folder.Put(name + ".ain", built.nodes);
    if (!script.empty()) folder.PutText(name + ".wac", script);
}
