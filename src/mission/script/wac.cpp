// mission/script/wac.cpp
#include "mission/script/wac.h"

#include <algorithm>

#include "code/dcb_pool.h"
#include "core/error_log.h"
#include "core/memory/mem.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "mission/mission_header.h"
#include "mission/script/byte_code.h"
#include "mission/script/values.h"
#include "mission/script/voice.h"
#include "netgame/net_game.h"
#include "session/messages.h"
#include "session/session.h"

namespace {

constexpr uint32_t kRandomSeed = 0x12333333;
constexpr size_t kMostHumans = 252;
constexpr int kObjectKeyShift = 16;

struct Script {
    MemArray<uint32_t> code;

    // What the mission's script fills. Each console line takes the place of the one before it, behind that.
    size_t words = 0, ifs = 0, sequences = 0, constants = 0, texts = 0;
};

Script g_script;

void Terminate(const WacOutput& out) { out.words[out.size] = kWacTerminator; }

void CompileScripts() {
    WacNames = {};
    g_script = {mem_AllocArray<uint32_t>(kWacCodeWords, "WacScript")};
    if (!g_script.code) return sys_ReportError("%s: no memory for the script", MissionFileName.c_str());

    WacOutput out = {g_script.code};
    if (NetGame.is_host) {
        wac_CompileFile("game.wac", out);
        wac_CompileFile(sys_ChangeExt(FileExt("wac"), MissionFileName), out);
    }
    Terminate(out);
    g_script = {std::move(g_script.code),  out.size + 1,         WacNames.ifs.size(), WacNames.sequence_count,
                WacNames.constants.size(), WacNames.texts.size()};
    if (!WacNames.error.empty()) sys_ReportError("%s", WacNames.error.c_str());
}

// The variables that other rooms obey get their defaults too.
void ResetRunState(bool keep_globals) {
    const std::array<int32_t, kWacVariables> globals = WacState.g;
    WacState = {.random = kRandomSeed};
    if (keep_globals) WacState.g = globals;
    WacCells = {};
    wac_ForcedAnim = 0;
    AutoGainSwitch = 1;
}

}  // namespace

void wac_Load(bool keep_globals) {
    for (size_t group = kWacHumansGroup + 1; group < WacGroups.size(); ++group) {
        for (int32_t& member : WacGroups[group].members) member = wac_FindObjectByKey(member);
    }
    ResetRunState(keep_globals);
    WacGlobalsAtStart = WacState.g;
    CompileScripts();
    wac_Run(g_script.code, 0);
    WacState.ticks = 1;
}

void wac_RenewGlobals() { WacState.g = WacGlobalsAtStart; }

void wac_CloseScript() {
    wac_StopVoice();
    ResetRunState(true);
    WacGroups = {};
    WacNames = {};
    wac_Humans = 0;
    g_script = {};
}

void wac_SetHumans() {
    wac_CloseScript();
    WacGroups.push_back({"humans"});
}

void wac_TickObjects() {
    if (WacGroups.empty()) WacGroups.push_back({"humans"});
    std::vector<int32_t>& humans = WacGroups[kWacHumansGroup].members;
    humans.clear();
    for (const DCB& person : dcb_People()) {
        const bool plays = person.def && person.flags.Has(DcbFlag::kPlayer) && !person.flags.Has(DcbFlag::kHidden);
        if (plays && humans.size() < kMostHumans) humans.push_back(wac_ObjectValue(&person));
    }
    wac_Humans = static_cast<int32_t>(humans.size());
}

void wac_Tick() {
    if (++WacState.tick_counter < kTicksPerSecond) return;
    WacState.tick_counter = 0;
    wac_Run(g_script.code, 0);
    ++WacState.ticks;
}

WacPlayerRules wac_PlayerRules() {
    int32_t blocked = 0;
    for (int weapon = 0; weapon < kWacWeapons; ++weapon) blocked |= (WacState.weapon_blocked[weapon] != 0) << weapon;
    return {WacState.seatbelt, WacState.breathtime, WacState.fallmps, blocked, AutoGainSwitch};
}

void wac_TakePlayerRules(std::span<const int32_t> rules) {
    if (rules.size() < std::tuple_size_v<WacPlayerRules>) return;
    WacState.seatbelt = rules[0];
    WacState.breathtime = rules[1];
    WacState.fallmps = rules[2];
    for (int weapon = 0; weapon < kWacWeapons; ++weapon) WacState.weapon_blocked[weapon] = rules[3] >> weapon & 1;
    AutoGainSwitch = rules[4];
}

bool wac_ToggleCheat(std::string_view name) {
    for (size_t i = 0; NetGame.is_host && i < WacNames.variables.size(); ++i) {
        const WacVariable& variable = WacNames.variables[i];
        if (variable.kind != WacKind::kCheat || !str_EqualNoCase(variable.name, name.substr(0, kWacNameLength)))
            continue;
        WacState.declared[i] = !WacState.declared[i];
        return true;
    }
    return false;
}

void wac_RunConsoleLine(std::string_view line) {
    if (!NetGame.is_host || !g_script.code) return;
    WacNames.ifs.resize(g_script.ifs);
    WacNames.sequence_count = g_script.sequences;
    WacNames.constants.resize(g_script.constants);
    WacNames.texts.resize(g_script.texts);
    WacNames.error.clear();

    WacOutput out = {g_script.code, g_script.words};
    wac_Compile("Consol", out, line);
    Terminate(out);
    wac_Run(g_script.code, g_script.words);
    msg_Answer(WacNames.error.empty() ? text_Format("%s %i", {"Wac OK - Result:", WacCells.result}) : WacNames.error);
}

int32_t wac_ObjectValue(const DCB* object) {
    return object ? object->ssn << kObjectKeyShift | dcb_GetHandle(object) : kNoHandle;
}

int32_t wac_FindObjectByKey(int32_t key) {
    for (const PoolId id : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics, PoolId::kMarkers}) {
        const DcbPool& pool = dcb_Pool(id);
        for (int slot = 0; slot < pool.used; ++slot) {
            if (static_cast<uint16_t>(pool.Slot(slot)->ssn) == static_cast<uint16_t>(key))
                return wac_ObjectValue(pool.Slot(slot));
        }
    }
    return kNoHandle;
}

// A client's values have no key: the host has looked at it.
DCB* wac_Object(int32_t value) {
    DCB* object = dcb_FromHandle(static_cast<DcbHandle>(value));
    const auto key = static_cast<uint16_t>(value >> kObjectKeyShift);
    const bool is_it = object && (key == 0 || key == static_cast<uint16_t>(object->ssn));
    return is_it && object->type_index != 0 && object->def ? object : nullptr;
}

void wac_PostSquadEvent(int32_t object, int32_t sender, int32_t type, int32_t passes) {
    std::array<int32_t, kWacSquadSlots> timers = WacState.squad_timer;
    timers[0] = std::min(timers[0], 10000);  // so that there is always one to give way
    const size_t slot = std::ranges::min_element(timers) - timers.begin();
    WacState.squad_object[slot] = object;
    WacState.squad_sender[slot] = sender;
    WacState.squad_type[slot] = type;
    WacState.squad_timer[slot] = passes;
}
