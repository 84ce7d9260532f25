// loop/saves/save_file.cpp
#include "loop/saves/save_file.h"

#include <algorithm>
#include <utility>

#include "characters/soldier.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "loop/saves/saved_object.h"
#include "loop/saves/saved_player.h"
#include "loop/saves/saved_world.h"
#include "mission/events/events.h"
#include "mission/mission.h"
#include "server/players/spawn_points.h"
#include "server/rules/mission_counters.h"
#include "session/game_record.h"
#include "session/session.h"
#include "session/team_spawn.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/saved_image.h"

namespace {

// The pools in the order of the file, and the descriptors of their sections.
struct PoolSection {
    PoolId pool;
    size_t number;
};
constexpr PoolSection kPoolSections[] = {
    {PoolId::kPeople, 2}, {PoolId::kStatics, 0}, {PoolId::kVehicles, 1}, {PoolId::kMarkers, 4}};
constexpr size_t kPlayerSection = 3, kAmmunitionSection = 5, kInventorySection = 35, kLoadoutSection = 30;

// Of the markers only those whose effect plays.
bool IsKept(const DCB& object, PoolId pool) {
    if (player_IsLocal(object)) return false;
    return pool == PoolId::kMarkers ? object.effect != nullptr : object.type_index != 0 || object.freed;
}

// Writing

template <size_t kSize>
void SetText(std::array<char, kSize>& field, std::string_view text) {
    text.substr(0, kSize - 1).copy(field.data(), kSize - 1);
}

SaveFileHeader DescribeGame(std::string_view description) {
    SaveFileHeader header = {.length = sizeof header, .tag = kSaveTag};
    SetText(header.mission_file, GameRecord.mission_file);
    SetText(header.description, description);
    header.mission_crc = mission_GetCrc();
    header.losses_met = MissionEvents.losses_met;
    header.wins_met = MissionEvents.wins_met;
    header.losses_shown = MissionEvents.losses_shown;
    header.wins_shown = MissionEvents.wins_shown;
    header.parity = MissionEvents.parity;
    header.game_tick = gameTick;
    header.weapon = save_WeaponKey(player_HeldWeapon());
    header.filler.fill(0xFF);
    header.last_filler.fill(0xFF);
    return header;
}

// Appends the section that `write` adds, and notes it in the header.
void AddSection(SaveBytes& out, SaveFileHeader& header, size_t number, size_t record_bytes, auto write) {
    const size_t start = out.size();
    write();
    const size_t count = record_bytes != 0 ? (out.size() - start) / record_bytes : 1;
    header.sections[number] = {static_cast<uint32_t>(start), static_cast<uint32_t>(count),
                               static_cast<uint32_t>(record_bytes)};
}

// Who else reads these files knows nothing of the groups, his loadout and what he brought along, so the header leaves
// them out. A list of their own has them, at the place of the header's empty section.
constexpr size_t kOwnSections[] = {25, kLoadoutSection, 34};
struct OwnSections {
    uint32_t tag;
    std::array<SavedSection, std::size(kOwnSections)> sections;
};

void ListOwnSections(SaveBytes& out, SaveFileHeader& header) {
    OwnSections own = {.tag = kSaveTag};
    for (size_t i = 0; i < own.sections.size(); ++i)
        own.sections[i] = std::exchange(header.sections[kOwnSections[i]], {});
    header.sections[kLoadoutSection] = {static_cast<uint32_t>(out.size()), 1, 0};
    save_Append(out, save_BytesOf(own));
}

void WritePool(SaveBytes& out, PoolId pool) {
    for (int index = 0; index < dcb_Pool(pool).used; ++index) {
        DCB& object = *dcb_Pool(pool).Slot(index);
        if (IsKept(object, pool)) save_Append(out, save_WriteObject(object).bytes);
    }
}

// Reading

// False when their list is cut off. Other programs' files have none, and in older ones the header has them.
bool FindOwnSections(ByteSpan file, SaveFileHeader& header) {
    const SavedSection& empty = header.sections[kLoadoutSection];
    ByteReader in(file);
    in.Seek(empty.offset);
    if (empty.record_bytes != 0 || in.U32() != kSaveTag) return in.Ok();
    for (const size_t number : kOwnSections) header.sections[number] = in.Read<SavedSection>();
    return in.Ok();
}

struct ObjectSection {
    PoolId pool;
    FoundSection found;
};

// All that a file says, checked.
struct SavedGame {
    SaveFileHeader header;
    std::vector<ObjectSection> objects;
    SavedPlayer player;
    std::vector<std::pair<WorldSection, FoundSection>> world;
};

class Finder {
public:
    explicit Finder(ByteSpan file, const SaveFileHeader& header) : file_(file), header_(header) {}

    std::string error;  // the first thing that was wrong

    // An empty section, with an error, when it is not as it should be. `behind`: bytes that follow its records.
    FoundSection Find(size_t number, size_t record_bytes, size_t most, bool exactly, size_t behind = 0) {
        const SavedSection& section = header_.sections[number];
        const bool fits = exactly ? section.record_bytes == record_bytes && section.count == most
                                  : section.record_bytes <= record_bytes && section.count <= most;
        const uint64_t bytes = uint64_t{section.count} * section.record_bytes + behind;
        if (fits && section.offset <= file_.size() && bytes <= file_.size() - section.offset)
            return {file_.subspan(section.offset, bytes), section.count, section.record_bytes};
        Fail("section %u has %u records of %u bytes, and %u follow", number, section.count, section.record_bytes,
             file_.size() - std::min<size_t>(section.offset, file_.size()));
        return {};
    }

    void Fail(std::string_view what, auto... numbers) {
        if (error.empty()) error = text_Format(what, {static_cast<uint32_t>(numbers)...});
    }

private:
    ByteSpan file_;
    const SaveFileHeader& header_;
};

void FindObjects(Finder& finder, SavedGame& game) {
    for (const auto& [pool, number] : kPoolSections) {
        const FoundSection found = finder.Find(number, kSavedObjectBytes, dcb_Pool(pool).capacity, false);
        for (size_t i = 0; i < found.count; ++i) {
            if (!save_IsSoundObject(save_ObjectOf(found.Record(i)), pool))
                finder.Fail("record %u of section %u is no object of this mission and of these items", i, number);
        }
        game.objects.push_back({pool, found});
    }
}

void FindPlayer(Finder& finder, SavedGame& game) {
    constexpr size_t kImageBytes = sizeof(LocalPlayerImage);
    const FoundSection found = finder.Find(kPlayerSection, kImageBytes, 1, true, kSavedObjectBytes);
    const FoundSection ammunition = finder.Find(kAmmunitionSection, kSavedAmmoBytes, 1, true);
    const FoundSection inventory = finder.Find(kInventorySection, kSavedSlotBytes, std::tuple_size_v<Inventory>, true);
    const FoundSection loadout = finder.Find(kLoadoutSection, sizeof(LoadoutText), 1, false);
    if (!finder.error.empty()) return;
    game.player = {found.bytes.first(kImageBytes),
                   found.bytes.subspan(kImageBytes),
                   loadout,
                   ammunition,
                   inventory,
                   game.header.weapon};
    if (!save_IsSoundPlayer(game.player)) finder.Fail("the player's soldier is not the one of this mission");
}

void FindWorld(Finder& finder, SavedGame& game) {
    for (const WorldSection& section : save_WorldSections()) {
        game.world.emplace_back(section,
                                finder.Find(section.number, section.record_bytes, section.records, !section.varies));
    }
}

void RestoreHeader(const SaveFileHeader& header) {
    MissionEvents.losses_met = header.losses_met;
    MissionEvents.wins_met = header.wins_met;
    MissionEvents.losses_shown = header.losses_shown;
    MissionEvents.wins_shown = header.wins_shown;
    MissionEvents.parity = header.parity != 0;
    gameTick = header.game_tick;
}

void RestoreObjects(const SavedGame& game) {
    save_EmptySeats();
    for (const auto step : {save_MakeRoomFor, save_RestoreObject}) {
        for (const auto& [pool, found] : game.objects) {
            for (size_t i = 0; i < found.count; ++i) step(save_ObjectOf(found.Record(i)));
        }
    }
    save_RestorePlayer(game.player);
    save_MendLinks();
}

// Everything stands where it stood, so it can be seen who touches what.
void SettleObjects() {
    collide_BuildLists();
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles, PoolId::kPeople}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.def && object.def->type != ItemType::kBuilding) collide_ResolveObject(object);
        }
    }
    save_TakeSeats();
    for (PersonDcb& person : dcb_People()) anim_SettleAfterLoad(person);
}

}  // namespace

std::vector<uint8_t> save_WriteFile(std::string_view description, uint8_t saves_left) {
    SaveFileHeader header = DescribeGame(description);
    SaveBytes out;
    save_Append(out, save_BytesOf(header));
    for (const PoolSection& section : kPoolSections)
        AddSection(out, header, section.number, kSavedObjectBytes, [&] { WritePool(out, section.pool); });

    AddSection(out, header, kPlayerSection, sizeof(LocalPlayerImage), [&] { save_WritePlayer(out); });
    AddSection(out, header, kAmmunitionSection, kSavedAmmoBytes, [&] { save_WriteAmmunition(out); });
    AddSection(out, header, kInventorySection, kSavedSlotBytes, [&] { save_WriteInventory(out); });
    AddSection(out, header, kLoadoutSection, sizeof(LoadoutText),
               [&] { save_Append(out, save_BytesOf(GameRecord.loadout)); });

    const uint8_t left_now = std::exchange(MissionCounters.saves_left, saves_left);
    for (const WorldSection& section : save_WorldSections())
        AddSection(out, header, section.number, section.record_bytes, [&] { save_WriteSection(section, out); });
    MissionCounters.saves_left = left_now;

    ListOwnSections(out, header);
    std::ranges::copy(save_BytesOf(header), out.begin());
    return out;
}

std::optional<SaveFileHeader> save_ReadHeader(ByteSpan file) {
    ByteReader in(file);
    auto header = in.Read<SaveFileHeader>();
    if (!in.Ok() || header.length != sizeof header || header.tag != kSaveTag) return std::nullopt;
    header.mission_file.back() = header.description.back() = '\0';
    return header;
}

std::string save_ApplyFile(ByteSpan file) {
    const std::optional<SaveFileHeader> header = save_ReadHeader(file);
    if (!header) return "it is no saved game";
    if (header->mission_crc != mission_GetCrc()) return "it was saved in another mission, or another version of this";
    if (!AsPerson(LocalPlayer.dcb) || !LocalPlayer.slots) return "the mission has no player";

    SavedGame game = {.header = *header};
    if (!FindOwnSections(file, game.header)) return "its end is missing";
    Finder finder(file, game.header);
    FindObjects(finder, game);
    FindPlayer(finder, game);
    FindWorld(finder, game);
    if (!finder.error.empty()) return finder.error;

    RestoreHeader(game.header);
    RestoreObjects(game);
    SettleObjects();
    save_RestoreAmmunition(game.player);
    for (const auto& [section, found] : game.world) save_RestoreSection(section, found);
    event_RestoreOutcomes();
    psp_ResetList();  // who has taken which outpost
    spawn_BuildTeamMasks();
    return {};
}
