// mission/project/project.cpp
#include "mission/project/project.h"

#include "browser/markup/markup.h"
#include "code/objects/search.h"
#include "core/error_log.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "effects/weather.h"
#include "mission/create_object.h"
#include "mission/mission.h"
#include "mission/object_lists.h"
#include "mission/project/project_file.h"
#include "mission/project/project_objects.h"
#include "mission/script/values.h"
#include "mission/script/wac.h"
#include "mission/waypoints.h"
#include "server/objects.h"
#include "terrain/ground/tiles.h"
#include "terrain/sky/env_color.h"
#include "terrain/sky/time_of_day.h"

namespace {

constexpr int16_t kNoon = 12;  // unless the project names a time

// What a mission's header has no room for waits here until the terrain is loaded. What is not given stays the
// terrain's.
struct Surroundings {
    std::optional<int32_t> fog_type, sky_height, sky_speed, hour, minutes_per_day;
    std::optional<Argb> sky_fog;
    std::optional<std::vector<TileEntry>> tiles;
};

Surroundings g_waiting;

int32_t Fixed(const std::string& text) { return math_FloatToFix(parse_Real(text)); }

void ReadWaterLevel(const std::string& text) {
    BmsHeader.water_level = math_Trunc(parse_Real(text) * 2);
    BmsHeader.flags.SetIf(BmsHeader.water_level > 0, MissionFlag::kWaterLevel);
}

void ReadWaterColor(const std::string& text) {
    const uint32_t color = sys_ParseHex(text);
    BmsHeader.water_color = {static_cast<uint8_t>(color >> 16), static_cast<uint8_t>(color >> 8),
                             static_cast<uint8_t>(color)};
}

void ReadFogDistance(const std::string& text) {
    const int32_t metres = math_Trunc(parse_Real(text));
    BmsHeader.fog_distance = metres * kFixOne;
    BmsHeader.flags.SetIf(static_cast<int16_t>(metres) > 0, MissionFlag::kFogDistance);
}

void ReadFogColor(const std::string& text) {
    BmsHeader.fog_color = sys_ParseHex(text);
    BmsHeader.flags.Set(MissionFlag::kFogColor);
}

using Text = const std::string&;

constexpr std::pair<std::string_view, void (*)(Text)> kTerrainChildren[] = {
    {"TERRAIN_FILE", [](Text text) { BmsHeader.terrain = text; }},
    {"ENVIRONMENT_FILE", [](Text text) { BmsHeader.environment = text; }},
    {"WATER_LEVEL", ReadWaterLevel},
    {"WATER_COLOR", ReadWaterColor},
    {"WATER_MURK", [](Text text) { BmsHeader.water_murk = math_Trunc(parse_Real(text)); }},
    {"FOG_DISTANCE", ReadFogDistance},
    {"FOG_COLOR", ReadFogColor},
    {"FOG_TYPE", [](Text text) { g_waiting.fog_type = parse_Int(text); }},
    {"SKY_HEIGHT", [](Text text) { g_waiting.sky_height = Fixed(text); }},
    {"SKY_SPEED", [](Text text) { g_waiting.sky_speed = Fixed(text); }},
    {"SKYFOG_COLOR", [](Text text) { g_waiting.sky_fog = sys_ParseHex(text); }},
    {"TIME_OF_DAY", [](Text text) { g_waiting.hour = sys_ParseHex(text); }},
    {"TIME_OF_DAY_RATE", [](Text text) { g_waiting.minutes_per_day = sys_ParseHex(text); }},
};

void ReadTerrain(const MarkupNode& element) {
    for (const auto& [name, read] : kTerrainChildren) {
        if (const MarkupNode* child = element.Child(name)) read(child->Text());
    }
}

std::vector<std::string> WordsOf(const MarkupNode& element, std::string_view child_name) {
    const MarkupNode* child = element.Child(child_name);
    return str_SplitArgs(child ? child->Text() : "");
}

// Its points are the keys of markers until mission_PlaceOnTerrain.
void ReadRoute(const MarkupNode& element) {
    const std::vector<std::string> id = WordsOf(element, "ID"), members = WordsOf(element, "MEMBERS");
    if (id.empty() || !mission_IsWaypointGroup(parse_Int(id.front())) || members.empty()) return;
    WaypointGroup& route = WaypointGroups[parse_Int(id.front())] = {WaypointFlag::kEndsAtLast};
    for (const std::string& key : members) {
        if (route.count < kMaxWaypoints) route.points[route.count++] = static_cast<uint16_t>(parse_Int(key));
    }
    for (const std::string& word : WordsOf(element, "ATTRIBUTES")) {
        if (str_UpperCopy(word) == "LOOP" && route.count > 1) route.flags.Clear(WaypointFlag::kEndsAtLast);
    }
}

void ReadScriptGroup(const MarkupNode& element) {
    const MarkupNode* name = element.Child("NAME");
    WacGroup& group = WacGroups.emplace_back(name ? name->Text().substr(0, 31) : "");
    for (const std::string& key : WordsOf(element, "MEMBERS")) group.members.push_back(parse_Int(key));
}

void ReadTiles(const MarkupNode& element) {
    g_waiting.tiles.emplace();
    for (const MarkupNode* child : element.children) {
        if (child->Is("TILESET")) BmsHeader.tile_set = child->Text();
        if (!child->Is("TILE")) continue;
        std::vector<std::string> words = str_SplitArgs(child->Text());
        words.resize(4);
        g_waiting.tiles->push_back({Fixed(words[1]), -Fixed(words[0]), static_cast<uint8_t>(parse_Int(words[3])),
                                    static_cast<uint8_t>(parse_Int(words[2]))});
    }
}

void ReadMapAttributes(const MarkupNode& element) {
    if (element.Text().find("SP_RESPAWN") != std::string::npos) BmsHeader.flags.Set(MissionFlag::kRespawn);
}

constexpr std::pair<std::string_view, void (*)(const MarkupNode&)> kElements[] = {
    {"WAYPOINT_LIST", ReadRoute},
    {"MAP_TYPE", [](const MarkupNode& element) { BmsHeader.flags.Set(npz_GameTypeFlag(element.Text())); }},
    {"MISSION_NAME", [](const MarkupNode& element) { BmsHeader.name = element.Text(); }},
    {"DESIGNER_NAME", [](const MarkupNode& element) { BmsHeader.designer = element.Text(); }},
    {"MAP_ATTRIB", ReadMapAttributes},
    {"TERRAIN", ReadTerrain},
    {"GROUP", ReadScriptGroup},
    {"TERRAIN_TILES", ReadTiles},
};

// Answers what is wrong with it, or null.
const char* ReadDocument(const MemBytes& document) {
    if (!document) return "the project is missing or damaged";
    const std::optional<MarkupTree> tree = markup_ParseToTree(document);
    if (!tree || tree->roots.empty() || !tree->roots.front()->Is("VELD_PROJECT")) return "not a mission project";

    // The header goes to joining players like any other.
    BmsHeader.magic = {'B', 'M', 'S'};
    BmsHeader.version = kMissionVersion;
    BmsHeader.start_hour = kNoon;
    for (const MarkupNode* element : tree->roots.front()->children) {
        if (!npz_PlaceElement(*element)) return "the item of a marker is not in \"items.def\"";
        for (const auto& [name, read] : kElements) {
            if (element->Is(name)) read(*element);
        }
    }
    for (const MissionObjectList& list : kMissionObjectLists) dcb_PoolSetUsed(list.pool, BmsHeader.*list.count);
    mission_CreateAllSubObjects();
    return nullptr;
}

void Clear() {
    wac_SetHumans();
    mission_Clear();
    g_waiting = {};
}

void LinkRoutes() {
    for (WaypointGroup& route : WaypointGroups) {
        for (int32_t& point : std::span(route.points).first(route.count))
            point = dcb_PoolIndexOf(dcb_FindByKeyInPool(PoolId::kMarkers, point), PoolId::kMarkers);
    }
    mission_MendWaypoints();
}

void AdoptTiles(std::span<const TileEntry> tiles) {
    const TileInfoHeader header = TileInfoHeader::For(tiles.size());
    std::string block(reinterpret_cast<const char*>(&header), sizeof header);
    block.append(reinterpret_cast<const char*>(tiles.data()), tiles.size_bytes());
    polytrn_AdoptTileInfo(AsBytes(block));
}

}  // namespace

bool npz_LoadMission(std::string_view file, bool loose) {
    Clear();
    MissionFileName = std::string(file);
    mission_TakeCrc(file);
    const char* problem = ReadDocument(npz_LoadDocument(file, loose));
    if (!problem) return true;
    sys_ReportError("%s: %s", std::string(file).c_str(), problem);
    Clear();
    return false;
}

void mission_PlaceOnTerrain() {
    LinkRoutes();
    npz_LiftObjects();

    const Surroundings given = std::exchange(g_waiting, {});
    // Only the host reads the project: the guests learn of its sky as of a script's.
    const auto set_value = [](EnvRamp Environment::*value, int32_t to) {
        env_SetRamp(EnvDef.*value, to);
        server_ChangeSky({weather_SkyRow(value), to});
    };
    if (given.sky_height) set_value(&Environment::sky_height, *given.sky_height);
    if (given.sky_speed) set_value(&Environment::sky_speed, *given.sky_speed);
    EnvDef.fog_type = given.fog_type.value_or(EnvDef.fog_type);
    if (given.hour) env_JumpToTime(*given.hour << 8);  // 16.16 in the project
    if (given.minutes_per_day) env_SetTodRate(*given.minutes_per_day);
    if (given.sky_fog) {
        env_SetColor(EnvDef.sky_fog, *given.sky_fog);
        server_ChangeSky({weather_SkyRow(&Environment::sky_fog), static_cast<int32_t>(*given.sky_fog)});
    }
    if (given.tiles) AdoptTiles(*given.tiles);
}
