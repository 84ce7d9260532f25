// tools/missions/mission_plan.cpp
#include "tools/missions/mission_plan.h"

#include <cstdio>
#include <iomanip>
#include <sstream>

#include "core/text/strings.h"
#include "tools/string_table_writer.h"

namespace {

constexpr int32_t kItemIdOffset = 100000;
constexpr size_t kGroupRecordBytes = 32 * kMissionGroups;
constexpr size_t kReservedBytes = 32 * 20;

const std::map<std::string, ObjectList> kListOfType = {
    {"vehicle", kItemList},          {"object", kItemList},        {"powerup", kItemList},
    {"decoration", kDecorationList}, {"foliage", kDecorationList}, {"building", kDecorationList},
    {"person", kOrganicList},
};

std::string NextInLowerCase(std::istream& words) {
    std::string word;
    words >> word;
    std::ranges::transform(word, word.begin(), str_LowerChar);
    return word;
}

std::string Ended(const std::string& list) { return list.empty() ? list : list + '\0'; }

template <class Records>
void WriteAll(ByteWriter& out, const Records& records) {
    for (const auto& record : records) out.Write(record);
}

MissionHeader CountedHeader(const MissionPlan& plan) {
    MissionHeader header = plan.header;
    header.magic = {'B', 'M', 'S'};
    header.version = kMissionVersion;
    header.item_count = std::ssize(plan.objects[kItemList]);
    header.decoration_count = std::ssize(plan.objects[kDecorationList]);
    header.marker_count = std::ssize(plan.objects[kMarkerList]);
    header.organic_count = std::ssize(plan.objects[kOrganicList]);
    header.event_count = std::ssize(plan.events);
    header.area_count = std::ssize(plan.areas);
    header.loadout_length = std::ssize(Ended(plan.loadout));
    header.availability_length = std::ssize(Ended(plan.availability));
    return header;
}

}  // namespace

int32_t Names::DefineNumber(Statement& line) {
    const int32_t number = line.Whole(first, last);
    if (!given.insert(number).second) line.Fail(std::string("another ") + kind + " has this number");
    return *taken.insert(number).first;
}

int32_t Names::Define(Statement& line) {
    if (line.AtNumber()) return DefineNumber(line);
    const std::string name = line.Next("a name").text;
    if (numbers.contains(name)) line.Fail(std::string("another ") + kind + " has this name");
    return numbers[name] = TakeFree(line);
}

int32_t Names::Find(Statement& line) const {
    if (line.AtNumber()) return line.Whole();
    const auto found = numbers.find(line.Next("a name").text);
    if (found == numbers.end()) line.Fail(std::string("no ") + kind + " has this name");
    return found->second;
}

int32_t Names::TakeFree(const Statement& line) {
    int32_t number = first;
    while (taken.contains(number)) ++number;
    if (number > last) line.Fail(std::string("there is no room for another ") + kind);
    return *taken.insert(number).first;
}

void MissionPlan::SetText(const std::string& group, const std::string& item, int number, const std::string& text) {
    char digits[16];
    std::snprintf(digits, sizeof digits, "%03i", number);
    texts[group][item + digits] = text;
}

int32_t MissionPlan::AddText(const std::string& group, const std::string& item, const std::string& text,
                             int32_t first) {
    const int32_t number = std::ssize(texts[group]) + first;
    SetText(group, item, number, text);
    return number;
}

std::vector<KnownItem> ReadKnownItems(std::string_view definitions) {
    std::vector<KnownItem> items;
    std::istringstream lines{std::string(definitions)};
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        const std::string keyword = NextInLowerCase(words);
        if (keyword == "begin") words >> std::quoted(items.emplace_back().name);
        if (items.empty()) continue;
        if (keyword == "id" && words >> items.back().type_id) items.back().type_id -= kItemIdOffset;
        if (keyword != "type") continue;
        const auto list = kListOfType.find(NextInLowerCase(words));
        if (list != kListOfType.end()) items.back().list = list->second;
    }
    return items;
}

Bytes EncodeMission(const MissionPlan& plan) {
    ByteWriter out;
    out.Write(CountedHeader(plan));
    out.Text(Ended(plan.loadout));
    out.Text(Ended(plan.availability));
    for (const std::vector<MissionObjectRec>& list : plan.objects) WriteAll(out, list);
    out.Write(plan.routes);
    out.Zeros(kGroupRecordBytes + kReservedBytes);
    WriteAll(out, plan.areas);

    for (const size_t count : {plan.events.size(), plan.triggers.size(), plan.actions.size()}) out.U32(count);
    WriteAll(out, plan.events);
    WriteAll(out, plan.triggers);
    WriteAll(out, plan.actions);

    out.U32(plan.zones.size());
    WriteAll(out, plan.zones);
    return out.bytes;
}

Bytes EncodeMissionTexts(const MissionPlan& plan) {
    std::vector<StringGroup> groups;
    for (const auto& [name, items] : plan.texts) {
        groups.push_back({name});
        for (const auto& [item, text] : items) groups.back().items.push_back({item, text});
    }
    return EncodeStringTable(groups);
}
