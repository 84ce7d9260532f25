// tools/missions/mission_builder.cpp
//
// The statements of a mission's text, and those of them that fill the header. Their order in the text does not matter:
// the builder goes over it once for each of the passes below.
#include "tools/missions/mission_builder.h"

#include <filesystem>
#include <sstream>

#include "mission/loadout.h"
#include "tools/missions/mission_plan.h"
#include "tools/sounds/sound_files.h"
#include "tools/source_files.h"
#include "tools/text_source.h"

namespace {

const std::map<std::string_view, FlagSet<MissionFlag>> kGames = {
    {"single", {}},
    {"coop", MissionFlag::kCoop},
    {"deathmatch", MissionFlag::kDeathmatch},
    {"team_deathmatch", MissionFlag::kTeamDeathmatch},
    {"king_of_the_hill", MissionFlag::kKingOfTheHill},
    {"team_king_of_the_hill", MissionFlag::kTeamKingOfTheHill},
    {"capture_the_flag", MissionFlag::kCaptureTheFlag},
    {"flagball", MissionFlag::kFlagball},
    {"search_and_destroy", MissionFlag::kSearchAndDestroy},
    {"attack_and_defend", MissionFlag::kAttackAndDefend},
    {"advance_and_secure", MissionFlag::kAdvanceAndSecure},
    {"conquer_and_control", MissionFlag::kConquerAndControl},
};

const std::map<std::string_view, Camouflage> kCamouflages = {
    {"desert", Camouflage::kDesert}, {"jungle", Camouflage::kJungle}, {"arctic", Camouflage::kArctic}};

const std::map<std::string_view, ZoneKind> kZoneKinds = {
    {"heal", ZoneKind::kHeal},     {"mana", ZoneKind::kMana},         {"mission", ZoneKind::kNextMission},
    {"reverb", ZoneKind::kReverb}, {"location", ZoneKind::kLocation}, {"music", ZoneKind::kMusic},
};

// Scripts, projects and cinematics.
constexpr std::string_view kTextsAsTheyAre[] = {".wac", ".npj", ".cin", ".end"};

template <class Value>
Value ReadChoice(Statement& line, const std::map<std::string_view, Value>& choices) {
    std::string all;
    for (const auto& [word, value] : choices) all.append(" ").append(word);
    const auto chosen = choices.find(line.Next("one of" + all).text);
    if (chosen == choices.end()) line.Fail("expected one of" + all);
    return chosen->second;
}

void ReadTerrain(Statement& line, MissionPlan& plan) {
    const std::string name = line.Text(25);
    plan.header.terrain = name;
    if (plan.header.environment.empty()) plan.header.environment = name;
    const auto ground = plan.kit.find(name + ".ground");
    if (ground != plan.kit.end() && !plan.ground) plan.ground.emplace(ground->second);
}

void ReadName(Statement& line, MissionPlan& plan) { plan.header.name = plan.texts["Info"]["TITLE"] = line.Text(31); }

// Each further text is a new line.
std::string ReadLines(Statement& line) {
    std::string lines = line.Text();
    while (!line.Done()) lines += "\n" + line.Text();
    return lines;
}

void ReadBriefing(Statement& line, MissionPlan& plan) { plan.texts["Info"]["BRIEFING"] = ReadLines(line); }

void ReadText(Statement& line, MissionPlan& plan) {
    const std::string group = line.Text(), item = line.Text();
    plan.texts[group][item] = ReadLines(line);
}

void ReadFog(Statement& line, MissionPlan& plan) {
    plan.header.fog_distance = line.Metres();
    plan.header.flags.Set(MissionFlag::kFogDistance);
    if (!line.Accept("colour")) return;
    for (int channel = 0; channel < 3; ++channel)
        plan.header.fog_color = plan.header.fog_color << 8 | line.Whole(0, 255);
    plan.header.flags.Set(MissionFlag::kFogColor);
}

void ReadWater(Statement& line, MissionPlan& plan) {
    plan.header.water_level = line.Metres() / (kFixOne / 2);
    plan.header.flags.Set(MissionFlag::kWaterLevel);
}

void ReadWind(Statement& line, MissionPlan& plan) {
    plan.header.wind_speed = line.Whole(0, 1000);
    plan.header.wind_direction = line.Whole(0, 359);
}

KnownWeapons ReadWeapons(const MissionKit& kit) {
    KnownWeapons weapons;
    const auto definitions = kit.find("weapon.def");
    if (definitions == kit.end()) return weapons;
    std::istringstream text{std::string(AsText(definitions->second))};
    KnownWeapon* weapon = nullptr;
    for (std::string line; std::getline(text, line);) {
        std::istringstream words(line);
        std::string keyword, name;
        words >> keyword;
        if (keyword == "weapon" && words >> name) weapon = &weapons[name];
        if (!weapon) continue;
        if (keyword == "category") words >> weapon->category;
        if (keyword == "rank") words >> weapon->rank;
        if (keyword == "maxclips") words >> weapon->max_clips;
    }
    return weapons;
}

KnownNames ReadEffectNames(const MissionKit& kit) {
    KnownNames names;
    for (const auto& [file, bytes] : kit) {
        if (!file.ends_with(".ptl")) continue;
        std::istringstream words{std::string(AsText(bytes))};
        bool in_effect = false;
        for (std::string word; words >> word;) {
            if (word.starts_with('[')) in_effect = word == "[effectdef]";
            if (in_effect && word == "id" && words >> word >> word) names.insert(word.substr(0, word.find(';')));
        }
    }
    return names;
}

// Weapons of one category and rank share a place in his hands, and the first would keep it.
void CheckLoadout(Statement line, MissionPlan& plan, const WeaponEntry& weapon) {
    const auto& [name, known] = weapon;
    const WeaponEntry* other = plan.loadout_places.try_emplace({known.category, known.rank}, &weapon).first->second;
    if (other != &weapon)
        line.Fail("he has " + other->first + " in its place: \"weapon.def\" gives both the same rank");
    if (line.AtNumber() && line.Whole() > known.max_clips)
        line.Fail("he carries no more than " + std::to_string(known.max_clips) + " clips, its \"maxclips\"");
}

void AppendWeapon(Statement& line, MissionPlan& plan, std::string& list, size_t numbers) {
    const std::string name = line.Text();
    const auto weapon = plan.weapons.find(name);
    if (weapon != plan.weapons.end()) {
        if (&list == &plan.loadout) CheckLoadout(line, plan, *weapon);
    } else if (!plan.weapons.empty()) {
        line.Fail("\"weapon.def\" has no such weapon");
    }
    list += name + '\0';
    for (size_t i = 0; i < numbers; ++i) list += std::to_string(line.Done() ? -1 : line.Whole()) + '\0';
    if (list.size() >= kMaxLoadoutBytes) line.Fail("the list of weapons is full");
}

void ReadObjective(Statement& line, MissionPlan& plan) {
    const int32_t number = plan.objective_names.Define(line);
    plan.header.win_texts[number - 1] = number;
    plan.SetText("WinConditions", "STRWINCOND", number, line.Text());
    --line.at;
    plan.SetText("WinConditions", "STRWINDIRECTIVE", number, line.Text());
    plan.SetText("WinConditions", "STRWINMSG", number, line.Text());
    if (line.Accept("points")) plan.header.win_points[number - 1] = line.Whole(0, 25500) / 100;
    if (line.Accept("final")) plan.header.final_wins |= 1 << (number - 1);
}

void ReadFailure(Statement& line, MissionPlan& plan) {
    const int32_t number = plan.failure_names.Define(line);
    plan.header.lose_texts[number - 1] = number;
    plan.SetText("LoseConditions", "STRLOSEDIRECTIVE", number, line.Text());
    plan.SetText("LoseConditions", "STRLOSEMSG", number, line.Text());
    if (line.Accept("final")) plan.header.final_losses |= 1 << (number - 1);
}

// Two corners, then perhaps "heights LOW HIGH".
struct Box {
    FixVec3 min, max;
    bool has_heights;
};

Box ReadBox(Statement& line) {
    constexpr int32_t kAnyHeight = 30000 * kFixOne;
    const int32_t x1 = line.Metres(), y1 = line.Metres(), x2 = line.Metres(), y2 = line.Metres();
    if (x1 == x2 || y1 == y2) line.Fail("the box is empty");
    const bool has_heights = line.Accept("heights");
    const int32_t low = has_heights ? line.Metres() : -kAnyHeight, high = has_heights ? line.Metres() : kAnyHeight;
    return {{std::min(x1, x2), std::min(y1, y2), low}, {std::max(x1, x2), std::max(y1, y2), high}, has_heights};
}

void ReadArea(Statement& line, MissionPlan& plan) {
    if (plan.areas.size() == kMaxAreas) line.Fail("a mission has at most 128 areas");
    const int32_t id = plan.area_names.Define(line);
    const Box box = ReadBox(line);
    MissionArea& area = plan.areas.emplace_back(id, box.min.x, box.max.x, box.min.y, box.max.y, box.min.z, box.max.z);
    area.flags.SetIf(box.has_heights, AreaFlag::kHasHeight);
    area.flags.SetIf(line.Accept("boundary"), AreaFlag::kBoundary);
}

void ReadZone(Statement& line, MissionPlan& plan) {
    if (plan.zones.size() == kMaxZones) line.Fail("a mission has at most 128 zones");
    const ZoneKind kind = ReadChoice(line, kZoneKinds);
    std::array<int32_t, 2> values = {};
    if (kind == ZoneKind::kNextMission)
        line.Text(sizeof values).copy(reinterpret_cast<char*>(&values), sizeof values);
    else
        values[0] = line.Whole();
    const Box box = ReadBox(line);
    plan.zones.push_back({box.min, box.max, kind, values[0], values[1]});
}

// Events are numbered in the order of the text.
void NumberEvent(Statement& line, MissionPlan& plan) {
    if (!line.words[0].Is("event"))
        plan.event_names.TakeFree(line);
    else if (line.AtNumber())
        line.Fail("an event has a name, not a number");
    else
        plan.event_names.Define(line);
}

// Numbers that the text gives itself are not handed out to names.
void ReserveNumbers(const Statement& line, MissionPlan& plan) {
    const std::pair<std::string_view, Names*> kNumbered[] = {
        {"group", &plan.group_names},    {"key", &plan.object_names}, {"marker", &plan.marker_names},
        {"route", &plan.route_names},    {"area", &plan.area_names},  {"objective", &plan.objective_names},
        {"failure", &plan.failure_names}};
    for (size_t i = 0; i + 1 < line.words.size(); ++i) {
        const double number = line.words[i + 1].AsNumber().value_or(-1);
        for (const auto& [word, names] : kNumbered) {
            // After the first word, "objective" is an option of another meaning.
            const bool counts = line.words[i].Is(word) && (i == 0 || names != &plan.objective_names);
            if (counts && number >= 0 && number <= names->last) names->taken.insert(static_cast<int32_t>(number));
        }
    }
}

// "group raiders 2": for a name that a script must know the number of.
void NameGroup(Statement& line, MissionPlan& plan) {
    const std::string name = line.Next("a name").text;
    if (plan.group_names.numbers.contains(name)) line.Fail("another group has this name");
    plan.group_names.numbers[name] = plan.group_names.DefineNumber(line);
}

// Markers may share a number: what starts one's effect starts that of all.
void NameMarker(Statement& line, MissionPlan& plan) {
    if (!line.AtNumber()) plan.marker_names.Define(line);
}

enum Pass { kSettings, kThings, kRoutes, kEvents };  // routes come after the goals, so that these lead their list

using Reader = void (*)(Statement& line, MissionPlan& plan);

struct StatementKind {
    Pass pass;
    Reader read;
    Reader declare = nullptr;  // gives its name before anything is read
};

#define SETTING(statement)                                                                \
    {                                                                                     \
        kSettings, [](Statement& line [[maybe_unused]], MissionPlan& plan) { statement; } \
    }

const std::map<std::string_view, StatementKind> kStatements = {
    {"name", {kSettings, ReadName}},
    {"designer", SETTING(plan.header.designer = line.Text(31))},
    {"briefing", {kSettings, ReadBriefing}},
    {"text", {kSettings, ReadText}},
    {"dialog", {kSettings, ReadDialog}},
    {"game", SETTING(plan.header.flags.Set(ReadChoice(line, kGames)))},
    {"respawn", SETTING(plan.header.flags.Set(MissionFlag::kRespawn))},
    {"saves", SETTING(plan.header.saves_allowed = line.Whole(1, 9))},

    {"terrain", {kSettings, ReadTerrain}},
    {"flat", SETTING(plan.ground.emplace(line.Metres()))},
    {"environment", SETTING(plan.header.environment = line.Text(25))},
    {"hour", SETTING(plan.header.start_hour = line.Whole(0, 23))},
    {"day_minutes", SETTING(plan.header.time_rate = line.Whole(60, INT16_MAX))},
    {"night", SETTING(plan.header.flags.Set(MissionFlag::kNight))},
    {"night_vision", SETTING(plan.header.flags.Set(MissionFlag::kNightVision))},
    {"fog", {kSettings, ReadFog}},
    {"water", {kSettings, ReadWater}},
    {"wind", {kSettings, ReadWind}},
    {"music", SETTING(plan.header.music_value = line.Whole())},
    {"map_zoom", SETTING(plan.header.map_zoom = static_cast<float>(line.Number()))},

    {"class", SETTING(plan.header.player_class = line.Whole(1, 3))},
    {"camouflage", SETTING(plan.header.camouflage = ReadChoice(line, kCamouflages))},
    {"weapon", SETTING(AppendWeapon(line, plan, plan.loadout, 3))},
    {"available", SETTING(AppendWeapon(line, plan, plan.availability, 1))},

    {"objective", {kSettings, ReadObjective}},
    {"failure", {kSettings, ReadFailure}},
    {"group", {kSettings, NameGroup}},
    {"area", {kSettings, ReadArea}},
    {"zone", {kSettings, ReadZone}},

    {"start", {kThings, ReadStart}},
    {"place", {kThings, ReadPlace}},
    {"wood", {kThings, ReadWood}},
    {"goal", {kThings, ReadGoal}},
    {"location", {kThings, ReadLocation}},
    {"marker", {kThings, ReadMarker, NameMarker}},
    {"route", {kRoutes, ReadRoute, [](Statement& line, MissionPlan& plan) { plan.route_names.Define(line); }}},
    {"way", {kRoutes, ReadWay}},

    {"when", {kEvents, ReadEvent, NumberEvent}},
    {"at", {kEvents, ReadEvent, NumberEvent}},
    {"event", {kEvents, ReadEvent, NumberEvent}},
};

#undef SETTING

// Leaves the statement just after its keyword.
const StatementKind& Begin(Statement& line) {
    line.at = 0;
    const auto kind = kStatements.find(line.Next("a keyword").text);
    if (kind == kStatements.end()) line.Fail("unknown statement");
    return kind->second;
}

void Read(Statement& line, MissionPlan& plan, Pass pass) {
    const StatementKind& kind = Begin(line);
    if (kind.pass != pass) return;
    kind.read(line, plan);
    if (line.Done()) return;
    line.Next("");
    line.Fail("the statement should have ended before this");
}

}  // namespace

BuiltMission BuildMission(const std::string& file_name, std::string_view text, const MissionKit& kit) {
    std::vector<Statement> lines = ReadStatements(file_name, text, kit);
    MissionPlan plan = {kit, ReadKnownItems(AsText(kit.at("items.def"))), ReadWeapons(kit), ReadEffectNames(kit)};
    plan.header.start_hour = 12;

    for (const Statement& line : lines) ReserveNumbers(line, plan);
    for (Statement& line : lines) {
        if (const Reader declare = Begin(line).declare) declare(line, plan);
    }
    for (const Pass pass : {kSettings, kThings, kRoutes, kEvents}) {
        for (Statement& line : lines) Read(line, plan, pass);
    }
    const auto has = [&](std::string_view keyword) {
        return std::ranges::any_of(lines, [&](const Statement& line) { return line.words[0].Is(keyword); });
    };
    std::vector<std::string> samples;
    for (const auto& [number, dialog] : plan.dialogs) {
        for (const SpokenLine& spoken : dialog) samples.push_back(spoken.sample + ".wav");
    }
    return {EncodeMission(plan),
            EncodeMissionTexts(plan),
            EncodeDialogs(plan),
            plan.ways.empty() ? Bytes() : EncodeNodeFile(plan.ways),
            samples,
            !has("terrain") ? "terrain"
            : !has("start") ? "start"
                            : ""};
}

namespace {

namespace fs = std::filesystem;
using Files = std::map<std::string, Bytes>;

// A copy in a subfolder has the same name in the game, and one of the two would be gone.
void AddNew(Files& files, const std::string& name, Bytes bytes, const std::string& source) {
    if (!files.emplace(name, std::move(bytes)).second)
        throw std::runtime_error(source + ": the game has " + name + " already");
}

Files SceneryIn(const GameFiles& game, const fs::path& folder) {
    Files scenery;
    for (const fs::path& file : SourcesIn(game, folder, ".scenery"))
        AddNew(scenery, file.filename(), ToBytes(ReadPlainText(file)), file);
    return scenery;
}

// The game looks for what a dialog plays in the mission's own bank, which so far has the samples of NAME.sounds alone.
void AddSpokenSamples(Files& archive, const std::string& name, const std::vector<std::string>& samples) {
    Bytes& bank = archive[name + ".lwf"];
    MadeBank made = ReadSoundBank(bank);
    const size_t count = made.files.size();
    std::set<std::string, AnyCase> known(made.files.begin(), made.files.end());
    for (const std::string& sample : samples) {
        if (!known.insert(sample).second) continue;
        if (made.sets > 0) throw std::runtime_error(name + ".sounds has sets, so it must make " + sample + " too");
        made.files.push_back(sample);
    }
    if (made.files.size() > count) bank = EncodeSoundBank({}, made.files);
}

void AddMission(const GameFiles& game, const fs::path& source, const MissionKit& kit, Files& files, Files& texts,
                Files& sounds) {
    const std::string file = "data/" + source.lexically_relative(game.source_folder).string();
    const std::string name = source.stem();
    if (source.stem().has_extension()) throw std::runtime_error(file + ": a mission's name has no dot");
    const BuiltMission built = BuildMission(file, ReadPlainText(source), kit);
    if (!built.lacks.empty()) throw std::runtime_error(file + ": it lacks the statement \"" + built.lacks + '"');
    AddNew(files, name + ".bms", built.file, file);
    if (game.packed.contains(name + ".bin"))
        throw std::runtime_error(file + ": its texts would replace the game's own " + name + ".bin");
    AddNew(texts, name + ".bin", built.texts, file);
    if (!built.dialogs.empty()) AddNew(files, name + ".dbf", built.dialogs, file);
    if (!built.samples.empty()) AddSpokenSamples(sounds, name, built.samples);
    if (!built.nodes.empty()) AddNew(files, name + ".ain", built.nodes, file);
}

// An expansion's own texts are shown in all its missions, and must be in no mission's table.
void CheckOwnTexts(const GameFiles& game, const std::string& name, const Files& files) {
    if (!game.loose.contains("expansion/" + name + '/' + name + ".bin")) return;
    for (const char* mission : {".bms", ".npj", ".npz"}) {
        if (!files.contains(name + mission)) continue;
        throw std::runtime_error("data/expansions/" + name + ": " + name +
                                 ".strings has the expansion's own texts, so no mission can be called " + name);
    }
}

void KnowFilesOf(const Files& files, MissionKit& kit) {
    for (const auto& [name, bytes] : files) {
        if (name.ends_with(".wav")) kit[name] = {};
        if (name == "items.def" || name == "weapon.def" || name.ends_with(".ptl")) kit[name] = bytes;
    }
}

}  // namespace

void BuildMissions(GameFiles& game) {
    game.mission_kit["items.def"] = game.packed.at("items.def");
    game.mission_kit.merge(SceneryIn(game, "missions"));
    for (const std::string_view kind : kTextsAsTheyAre) {
        for (const fs::path& file : SourcesIn(game, "missions", kind))
            AddNew(game.missions, file.filename(), WithCrLf(ReadPlainText(file)), file);
    }
    MissionKit kit(game.mission_kit.begin(), game.mission_kit.end());
    KnowFilesOf(game.packed, kit);
    for (const fs::path& file : SourcesIn(game, "missions", ".mission"))
        AddMission(game, file, kit, game.missions, game.language, game.packed);

    for (auto& [name, files] : game.expansions) {
        MissionKit own = kit;
        KnowFilesOf(files, own);
        const fs::path folder = "expansions/" + name;
        for (const auto& [scenery, bytes] : SceneryIn(game, folder)) own[scenery] = bytes;
        for (const fs::path& file : SourcesIn(game, folder, ".mission"))
            AddMission(game, file, own, files, files, files);
        CheckOwnTexts(game, name, files);
    }
}
