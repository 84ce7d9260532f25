// ai/definition.cpp
#include "ai/definition.h"

#include <algorithm>
#include <deque>

#include "code/ammo/ammodef.h"
#include "code/def_line.h"
#include "core/error_log.h"
#include "core/math/geometry.h"

using enum AiState;

namespace {

std::deque<AiDef> g_defs;  // records point into it

constexpr DefChoice<AiState> kStateNames[] = {
    {"NULL", kNone},
    {"HELO_LAND", kHeloLand},
    {"HELO_FOLLOWWP", kHeloFollowWp},
    {"HELO_COMBAT", kHeloCombat},
    {"HELO_HUNT", kHeloHunt},
    {"HELO_EVADE", kHeloEvade},
    {"HELO_FORMATION", kHeloFormation},
    {"HELO_RETURNTOBASE", kHeloReturnToBase},
    {"HELO_DYING", kHeloDying},
    {"HELO_PRETTY", kHeloPretty},
    {"HELO_DEAD", kHeloDead},
    {"GROUND_FOLLOWWP", kGroundFollowWp},
    {"GROUND_COMBAT", kGroundCombat},
    {"GROUND_EVADE", kGroundEvade},
    {"GROUND_FORMATION", kGroundFormation},
    {"GROUND_RETURNTOBASE", kGroundReturnToBase},
    {"GROUND_DYING", kGroundDying},
    {"GROUND_PRETTY", kGroundPretty},
    {"GROUND_DEAD", kGroundDead},
};

constexpr DefChoice<AiType> kTypes[] = {
    {"HELO", AiType::kHelo}, {"GROUND", AiType::kGround}, {"ORGANIC", AiType::kOrganic}};
constexpr DefChoice<AiSubtype> kHeloSubtypes[] = {{"STD", AiSubtype::kStandard}, {"PLANE", AiSubtype::kPlane}};
constexpr DefChoice<AiSubtype> kGroundSubtypes[] = {
    {"STD", AiSubtype::kStandard}, {"BOAT", AiSubtype::kBoat}, {"TRAIN", AiSubtype::kTrain}};
constexpr DefChoice<AiAlert> kAlerts[] = {
    {"GREEN", AiAlert::kGreen}, {"YELLOW", AiAlert::kYellow}, {"RED", AiAlert::kRed}};

constexpr DefChoice<AiTactic> kTactics[] = {
    {"FOLLOW_WP", AiTactic::kFollowWp}, {"NO_ACTION", AiTactic::kNoAction}, {"FLEE", AiTactic::kFlee},
    {"NO_CAP", AiTactic::kNoCap},       {"COUNTER", AiTactic::kCounter},
};
constexpr DefChoice<AiTactic> kCombatOnlyTactics[] = {
    {"ATEAM", AiTactic::kATeam}, {"ATEAM_LOCK", AiTactic::kATeamLock}, {"RC_FIRE", AiTactic::kRcFire}};
constexpr DefChoice<AiWeaponFlag> kWeaponFlags[] = {
    {"WEAPON_TURRET", AiWeaponFlag::kTurret},
    {"WEAPON_SLOW", AiWeaponFlag::kSlow},
    {"WEAPON_FAST", AiWeaponFlag::kFast},
    {"WEAPON_PITCHLOCKED", AiWeaponFlag::kPitchLocked},
    {"WEAPON_PITCHLOCKED_MINUS45", AiWeaponFlag::kPitchLockedMinus45},
};

using Line = const ParseTokens&;

// An angle may be a full turn or more, so only the low bits count.
int32_t Wrapped(double value) {
    return std::abs(value) < 0x1p62 ? static_cast<int32_t>(static_cast<int64_t>(value)) : 0;
}

int32_t Angle(Line line) { return Wrapped(line.Real(1) * kOneDegree); }
int32_t Ticks(Line line) { return Wrapped(line.Real(1) * 62.5); }
int32_t Percent(Line line) { return Wrapped(line.Real(1) * 655.36); }
int32_t WholeMetres(Line line) { return line.Int(1) * kFixOne; }
int32_t Metres(Line line) { return Wrapped(line.Real(1) * kFixOne); }
int32_t KmPerHour(Line line) { return Wrapped(line.Real(1) * 1000.0 * 4.444444444444444e-6 * kFixOne); }
int32_t MetresPerSecond(Line line) { return Wrapped(line.Real(1) * 0.016 * kFixOne); }
int32_t TurnRate(Line line) { return line.Int(1) * kOneDegree / kDefTicksPerSecond; }
int32_t WholeSeconds(Line line) { return line.Int(1) * kDefTicksPerSecond; }
int32_t Number(Line line) { return line.Int(1); }
int32_t Skill(Line line) { return std::clamp(line.Int(1), 0, kMostAiSkill); }

template <auto kMember, int32_t (*kConvert)(Line)>
constexpr auto kRead = [](auto& record, Line line) { record.*kMember = kConvert(line); };

template <TargetCategory kCategory>
void ReadPriority(AiDef& def, Line line) {
    def.priority[static_cast<int>(kCategory)] = line.Int(1);
}

template <typename Value, size_t N>
void Choose(Value& value, const DefChoice<Value> (&choices)[N], Line line) {
    if (const DefChoice<Value>* choice = def_FindWord(choices, line.Word(1))) value = choice->value;
}

template <typename Flag, size_t N>
void AddFlags(FlagSet<Flag>& flags, const DefChoice<Flag> (&names)[N], Line line) {
    for (int i = 1; i < line.count; ++i) {
        if (const DefChoice<Flag>* name = def_FindWord(names, line.Word(i))) flags.Set(name->value);
    }
}

void ReadSubtype(AiDef& def, Line line) {
    def.type == AiType::kHelo ? Choose(def.subtype, kHeloSubtypes, line) : Choose(def.subtype, kGroundSubtypes, line);
}

void ReadAlert(AiDef& def, Line line) {
    def.alert = AiAlert::kGreen;
    Choose(def.alert, kAlerts, line);
}

void ReadCombatFlags(AiDef& def, Line line) {
    AddFlags(def.combat_flags, kTactics, line);
    AddFlags(def.combat_flags, kCombatOnlyTactics, line);
}

void ReadHuntFlags(AiDef& def, Line line) {
    def.maintain_speed = false;
    for (int i = 1; i < line.count; ++i) def.maintain_speed |= line.Is(i, "MAINTAIN_SPEED");
}

constexpr DefKey<AiDef> kKeys[] = {
    {"subtype", ReadSubtype},
    {"alert", ReadAlert},
    {"rank", kRead<&AiDef::rank, Number>},
    {"default_state", [](AiDef& def, Line line) { def.default_state = ai_StateFromName(line.Word(1)); }},
    {"view_fov", kRead<&AiDef::view_fov, Angle>},
    {"radar_fov", kRead<&AiDef::radar_fov, Angle>},
    {"view_dist", kRead<&AiDef::view_dist, WholeMetres>},
    {"radar_dist", kRead<&AiDef::radar_dist, WholeMetres>},
    {"priority_air", ReadPriority<TargetCategory::kAir>},
    {"priority_ground", ReadPriority<TargetCategory::kGround>},
    {"priority_organics", ReadPriority<TargetCategory::kOrganics>},
    {"priority_decorations", ReadPriority<TargetCategory::kDecorations>},
    {"react_time", kRead<&AiDef::react_time, Ticks>},
    {"aim_skill", kRead<&AiDef::aim_skill, Skill>},
    {"drive_skill", kRead<&AiDef::drive_skill, Skill>},
    {"flight_skill", kRead<&AiDef::drive_skill, Skill>},
    {"check_six_rate", kRead<&AiDef::check_six_rate, Percent>},
    {"target_eval_rate", kRead<&AiDef::target_eval_rate, Percent>},
    {"tether_dist", kRead<&AiDef::tether_dist, WholeMetres>},
    {"min_chase_dist", kRead<&AiDef::min_chase_dist, Metres>},
    {"max_chase_dist", kRead<&AiDef::max_chase_dist, Metres>},
    {"turn_rate", kRead<&AiDef::turn_rate, TurnRate>},
    {"accel_time", kRead<&AiDef::accel_time, WholeSeconds>},
    {"radio_distance", kRead<&AiDef::radio_distance, Number>},
    {"radio_delay", kRead<&AiDef::radio_delay, Number>},
    {"patrol_speed", kRead<&AiDef::patrol_speed, KmPerHour>},
    {"combat_speed", kRead<&AiDef::combat_speed, KmPerHour>},
    {"EVADE_FLAGS", [](AiDef& def, Line line) { AddFlags(def.evade_flags, kTactics, line); }},
    {"COMBAT_FLAGS", ReadCombatFlags},
};

constexpr DefKey<AiDef> kHeloKeys[] = {
    {"hunt_flags", ReadHuntFlags},
    {"hunt_limit", kRead<&AiDef::hunt_limit, Ticks>},
    {"patrol_climb", kRead<&AiDef::patrol_climb, MetresPerSecond>},
    {"combat_climb", kRead<&AiDef::combat_climb, MetresPerSecond>},
    {"patrol_altitude", kRead<&AiDef::patrol_altitude, WholeMetres>},
    {"combat_altitude", kRead<&AiDef::combat_altitude, WholeMetres>},
    {"use_waypoint_z", kRead<&AiDef::use_waypoint_z, Number>},
    {"min_agl", kRead<&AiDef::min_agl, Metres>},
    {"min_speed", kRead<&AiDef::min_speed, KmPerHour>},
};

// After "primary_" or "secondary_".
constexpr DefKey<AiWeaponDef> kWeaponKeys[] = {
    {"weap", [](AiWeaponDef& def, Line line) { def.weapon = static_cast<uint8_t>(ammo_FindByName(line.Word(1))); }},
    {"ammo", kRead<&AiWeaponDef::rounds, Number>},
    {"rate", kRead<&AiWeaponDef::rate, Ticks>},
    {"fov", kRead<&AiWeaponDef::fov, Angle>},
    {"range", kRead<&AiWeaponDef::range, WholeMetres>},
    {"facing", kRead<&AiWeaponDef::facing, Angle>},
    {"pitch", kRead<&AiWeaponDef::pitch, Angle>},
    {"flags", [](AiWeaponDef& def, Line line) { AddFlags(def.flags, kWeaponFlags, line); }},
};

void ReadWeaponKey(AiWeaponDef& weapon, std::string_view prefix, Line line) {
    const std::optional<std::string_view> word = str_PrefixNoCase(line.Word(0), prefix);
    if (const DefKey<AiWeaponDef>* key = word ? def_FindWord(kWeaponKeys, *word) : nullptr) key->read(weapon, line);
}

void ai_ParseDefKeyword(AiDef& def, Line line) {
    if (!line.Has(1)) return;
    if (line.Is(0, "type")) return Choose(def.type, kTypes, line);
    if (def.type != AiType::kHelo && def.type != AiType::kGround) return;

    def_ReadKey(kKeys, def, line);
    if (def.type == AiType::kHelo) def_ReadKey(kHeloKeys, def, line);
    ReadWeaponKey(def.primary, "primary_", line);
    ReadWeaponKey(def.secondary, "secondary_", line);
}

// A selection sort: it decides the order of equal priorities, and so whom such a vehicle attacks.
void OrderTargets(AiDef& def) {
    using enum TargetCategory;
    std::array order = {kAir, kGround, kOrganics, kDecorations};
    const bool drives = def.type == AiType::kHelo || def.type == AiType::kGround;
    const auto priority = [&](TargetCategory category) {
        return drives ? def.priority[static_cast<int>(category)] : 0;
    };
    for (auto end = order.end(); end != order.begin(); --end) {
        std::iter_swap(std::ranges::max_element(order.begin(), end, {}, priority), end - 1);
    }
    std::ranges::reverse_copy(order, def.target_order.begin());
}

}  // namespace

const AiDef& ai_FindOrLoadDef(std::string_view name) {
    for (const AiDef& def : g_defs) {
        if (str_EqualNoCase(def.name, name)) return def;
    }
    if (std::ssize(g_defs) == kMaxAiDefs) {
        static const AiDef kEmpty = {};
        sys_ReportError("%s: the mission has %d AI definitions already", std::string(name).c_str(), kMaxAiDefs);
        return kEmpty;
    }

    AiDef& def = g_defs.emplace_back(AiDef{.name = std::string(name)});
    const auto read_line = [&](const ParseTokens* line, int) {
        if (line) ai_ParseDefKeyword(def, *line);
        return 0;
    };
    if (str_IsPlainFileName(name)) ParseASCIIFile(name, read_line, kTextSeed);
    OrderTargets(def);
    return def;
}

void ai_ForgetDefs() { g_defs.clear(); }

AiState ai_StateFromName(std::string_view name) {
    const DefChoice<AiState>* row = def_FindWord(kStateNames, name);
    return row ? row->value : kNone;
}

const char* ai_StateName(AiState state) {
    const auto row = std::ranges::find(kStateNames, state, &DefChoice<AiState>::value);
    const bool shown = row != std::end(kStateNames) && state != kNone && state != kHeloDying && state != kGroundDying;
    return shown ? row->word.data() : "?";
}
