// mission/mission_file.cpp
//
// Reading a mission file. Its blocks follow each other without padding: the header, the two weapon lists, the four
// object lists, routes, groups, a reserved block, areas, events and zones.
#include "core/error_log.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "core/sys.h"
#include "mission/areas.h"
#include "mission/create_object.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/loadout.h"
#include "mission/mission.h"
#include "mission/object_lists.h"
#include "mission/object_record.h"
#include "mission/script/wac.h"
#include "mission/waypoints.h"
#include "netgame/net_game.h"
#include "session/game_text.h"

namespace {

constexpr size_t kReservedBytes = 32 * 20;

struct GroupRecord {
    uint32_t first_value, unused, second_value, third_value;
    std::array<uint8_t, 16> unused_tail;
};
static_assert(sizeof(GroupRecord) == 32);

uint32_t g_crc = kNoMissionCrc;

bool Refuse(std::string_view file, const char* problem) {
    sys_ReportError("%.*s: %s", static_cast<int>(file.size()), file.data(), problem);
    return false;
}

MemBytes Load(std::string_view file, bool loose) { return loose ? file_LoadPlain(file) : file_Load(file); }

std::optional<MissionHeader> ReadHeader(ByteReader& in) {
    MissionHeader header = in.Read<MissionHeader>();
    if (!in.Ok() || header.magic != std::array{'B', 'M', 'S'} || header.version < kMissionVersion) return std::nullopt;
    header.TerminateTexts();
    return header;
}

std::string_view ReadList(ByteReader& in, int16_t length) { return AsText(in.Take(std::max<int16_t>(length, 0))); }

std::optional<MissionOutline> ReadOutline(ByteReader& in) {
    const std::optional<MissionHeader> header = ReadHeader(in);
    if (!header) return std::nullopt;
    MissionOutline outline = {*header, loadout_Normalise(ReadList(in, header->loadout_length))};
    outline.header.loadout_length = static_cast<int16_t>(outline.loadout.size());
    outline.availability = ReadList(in, header->availability_length);
    if (!outline.availability.empty()) outline.availability.append(2, '\0');
    return in.Ok() ? std::optional(outline) : std::nullopt;
}

std::optional<MissionOutline> OutlineOf(const MemBytes& bytes) {
    ByteReader in(bytes);
    return ReadOutline(in);
}

void WarnOfLimits(const MissionHeader& header) {
    for (const MissionObjectList& list : kMissionObjectLists) {
        const int32_t count = header.*list.count, most = dcb_Pool(list.pool).capacity;
        if (count <= most) continue;
        sys_WarningBox("Error", text_Format("Too many %s %i (max is %i)", {list.name, count, most}).c_str());
    }
}

void AdoptHeader(const MissionHeader& header) {
    WarnOfLimits(header);
    BmsHeader = header;
    BmsHeader.area_count = std::clamp<int16_t>(header.area_count, 0, kMaxAreas);
}

// Record n becomes slot n, whether or not those before it were refused.
void ReadObjects(ByteReader& in, const MissionObjectList& list) {
    const int32_t count = BmsHeader.*list.count;
    for (int32_t index = 0; index < count; ++index) {
        const MissionObjectRec record = in.Read<MissionObjectRec>();
        if (!in.Ok()) return;
        if (DCB* slot = dcb_Pool(list.pool).Slot(index)) mission_CreateObject(*slot, record, GameTexts.mission.get());
    }
    dcb_PoolSetUsed(list.pool, count);
}

void ReadGroups(ByteReader& in) {
    for (MissionGroup& group : MissionGroups) {
        const GroupRecord record = in.Read<GroupRecord>();
        group.values = {record.first_value, record.second_value, record.third_value};
    }
}

// Those that the table has no room for are passed over. Answers how many it has.
template <class Record, size_t Room>
int32_t ReadTable(ByteReader& in, int64_t count, std::array<Record, Room>& table) {
    const size_t stored = std::max<int64_t>(count, 0), kept = std::min(stored, Room);
    for (size_t i = 0; i < kept; ++i) table[i] = in.Read<Record>();
    in.Skip((stored - kept) * sizeof(Record));
    return static_cast<int32_t>(kept);
}

void ReadZones(ByteReader& in) {
    if (in.Left() == 0) return;  // older editors wrote none
    MissionPlaces.zone_count = ReadTable(in, in.I32(), MissionPlaces.zones);
    for (MissionZone& zone : std::span(MissionPlaces.zones).first(MissionPlaces.zone_count)) {
        for (const auto axis : {&FixVec3::x, &FixVec3::y, &FixVec3::z}) {
            if (zone.min.*axis > zone.max.*axis) std::swap(zone.min.*axis, zone.max.*axis);
        }
    }
}

bool ReadBlocks(ByteReader& in, const MissionHeader& stored) {
    for (const MissionObjectList& list : kMissionObjectLists) ReadObjects(in, list);
    ReadTable(in, kWaypointGroups, WaypointGroups);
    mission_MendWaypoints();
    ReadGroups(in);
    in.Skip(kReservedBytes);
    ReadTable(in, stored.area_count, MissionPlaces.areas);
    if (!in.Ok() || !event_Load(in)) return false;
    ReadZones(in);
    return in.Ok();
}

uint32_t ChecksumOf(std::string_view file) {
    if (!file_GetSize(file)) return kNoMissionCrc;
    if (const MemBytes bytes = file_Load(file)) return sys_Crc32(bytes);
    mem_DumpStatsToFile("_crcfail.txt");
    return kNoMissionCrc;
}

// Reads the file up to its objects, and makes its header the mission's.
std::optional<MissionOutline> Begin(std::string_view file, const MemBytes& bytes, ByteReader& in) {
    MissionFileName = std::string(file);
    std::optional<MissionOutline> outline = ReadOutline(in);
    if (outline)
        AdoptHeader(outline->header);
    else
        Refuse(file, bytes ? "not a mission file, or one that is too old" : "there is no such mission");
    return outline;
}

}  // namespace

bool mission_Open(std::string_view file, bool loose) {
    mission_TakeCrc(file);
    const MemBytes bytes = Load(file, loose);
    ByteReader in(bytes);
    return Begin(file, bytes, in).has_value();
}

bool mission_Load(std::string_view file, bool loose) {
    wac_SetHumans();
    mission_Clear();
    const MemBytes bytes = Load(file, loose);
    ByteReader in(bytes);
    const std::optional<MissionOutline> outline = Begin(file, bytes, in);
    if (!outline) return false;
    if (!ReadBlocks(in, outline->header)) {
        mission_Clear();
        return Refuse(file, "the mission file is cut short or damaged");
    }
    if (!NetGame.networked && !outline->loadout.empty()) loadout_Filter(outline->loadout);
    mission_CreateAllSubObjects();
    return true;
}

uint32_t mission_GetCrc() { return g_crc; }

void mission_TakeCrc(std::string_view file) { g_crc = ChecksumOf(file); }

std::optional<MissionHeader> mission_ReadHeader(std::string_view file) {
    const FoldersFirstScope loose_files_win;
    const MemBytes bytes = file_Load(file);
    ByteReader in(bytes);
    return ReadHeader(in);
}

std::optional<MissionOutline> mission_ReadHeaderArchive(std::string_view file) { return OutlineOf(file_Load(file)); }
std::optional<MissionOutline> mission_ReadHeaderPlain(std::string_view path) { return OutlineOf(file_LoadPlain(path)); }
