// code/actions/item_action.cpp
//
// The table of actions and the reader of their blocks. They are run in code/actions/action_run.cpp.
#include "code/actions/item_action.h"

#include <string>
#include <unordered_map>

#include "audio/sound_banks.h"
#include "code/def_line.h"
#include "code/powerup.h"
#include "code/weapons/weapon_states.h"
#include "core/error_log.h"
#include "effects/particle_system.h"
#include "render/models/control_drivers.h"
#include "session/game_text.h"

namespace {

using Action = ItemAction&;
using Line = const ParseTokens&;

constexpr size_t kLongestFullName = 59;

std::unordered_map<std::string, ItemAction> g_actions;  // by name in capitals; grows without moving any
ItemAction* g_open = nullptr;

constexpr DefChoice<ActionFn> kRoutines[] = {
    {"null", action_Run},
    {"wpn_std_null", wpn_std_null},
    {"wpn_std_idle", wpn_std_idle},
    {"wpn_std_emptyidle", wpn_std_emptyidle},
    {"wpn_std_fire", wpn_std_fire},
    {"wpn_std_recoil", wpn_std_recoil},
    {"wpn_std_reload", wpn_std_reload},
    {"wpn_std_empty", wpn_std_empty},
    {"wpn_std_switchto", wpn_std_switchto},
    {"wpn_std_switchfrom", wpn_std_switchfrom},
    {"wpn_std_switchrank", wpn_std_switchrank},
    {"wpn_std_scopeup", wpn_std_scopeup},
    {"wpn_std_scopeup_map", wpn_std_scopeup_map},
    {"wpn_std_scopedown", wpn_std_scopedown},
    {"wpn_std_scopedown_map", wpn_std_scopedown_map},
    {"wpn_std_switchfrom_map", wpn_std_switchfrom_map},
    {"powerup_pickup", powerup_pickup},
    {"powerup_respawn", powerup_respawn},
};

// Passes on what a search gave, after reporting when that is nothing.
template <typename Found>
Found Expect(Found found, const ItemAction& action, Line line) {
    if (!found) {
        sys_ReportError("Couldn't find %s (%s) for action (%s)", line.Word(0), line.Word(1), action.name.c_str());
    }
    return found;
}

int32_t Delay(Line line) { return line.Is(1, "auto") ? kAutoDelay : def_Int(line, 1); }

void ReadEchoes(Action action, Line line) {
    const int32_t count = def_Int(line, 1);
    action.echo_count = count == 1 ? 0 : count;
    action.echo_interval = def_Int(line, 2);
}

// Up to four numbers share one word; the first gets the bits that the others leave.
void ReadParameter(Action action, Line line) {
    const int count = line.count - 2;
    if (count > 4) return line.Report(6, "more than 4 numbers");
    if (count < 1) return;

    const int bits = count == 2 ? 16 : 8;
    action.parameter = def_Int(line, 2);
    for (int index = 3; index < line.count; ++index) {
        action.parameter = action.parameter << bits | (def_Int(line, index) & ((1 << bits) - 1));
    }
}

void ReadRoutine(Action action, Line line) {
    const auto* routine = Expect(def_FindWord(kRoutines, line.Word(1)), action, line);
    action.routine = routine ? routine->value : action_Run;
    if (routine) ReadParameter(action, line);
}

// clang-format off
constexpr DefKey<ItemAction> kActionKeys[] = {
    {"function",          ReadRoutine},
    {"action_value",      [](Action a, Line l) { a.value = def_Int(l, 1); }},
    {"delaystart",        [](Action a, Line l) { a.start_delay = Delay(l); }},
    {"delay",             [](Action a, Line l) { a.delay = Delay(l); }},
    {"delayend",          [](Action a, Line l) { a.delay = Delay(l); }},
    {"anim",              [](Action a, Line l) { def_Text(a.anim_name, l); }},
    {"soundset",          [](Action a, Line l) { a.sound = Expect(sfx_FindSound(l.Word(1)), a, l); }},
    {"soundsetend",       [](Action a, Line l) { a.closing_sound = Expect(sfx_FindSound(l.Word(1)), a, l); }},
    {"dupsound",          ReadEchoes},
    {"particle",          [](Action a, Line l) { a.particle = ptl_AreWanted() ? Expect(ptl_FindEffect(l.Word(1)), a, l) : 0; }},
    {"particleuserpoint", [](Action a, Line l) { def_Text(a.particle_point_name, l); }},
    {"ctrlreg",           [](Action a, Line l) { a.control_register = Expect(anim_DriverByName(l.Word(1)), a, l); }},
    {"ctrlreginc",        [](Action a, Line l) { a.ramp_step = def_Int(l, 1); }},
    {"texttoken",         [](Action a, Line l) { a.text = text_GetMission(l.Word(1)); }},
};
// clang-format on

void OpenBlock(std::string_view owner, Line line) {
    const auto refuse = [&](const char* why) { sys_ReportError("Error parsing action %s: %s", line.Word(1), why); };
    if (g_open) return refuse("forgot an end");
    if (!line.Has(1)) return line.Report(0, "needs a value");

    const std::string name = owner.empty() ? line.Word(1) : std::string(owner) + "_" + line.Word(1);
    if (name.size() > kLongestFullName) return refuse("name too long");
    g_open = action_Declare(name);
    if (!g_open) refuse("ran out of action table space");
}

}  // namespace

ItemAction* action_Find(std::string_view name) {
    const auto found = g_actions.find(str_UpperCopy(name));
    return found == g_actions.end() ? nullptr : &found->second;
}

ItemAction* action_Declare(std::string_view name) {
    ItemAction fresh;
    fresh.name = name;
    if (g_actions.size() == kMaxActions && !action_Find(fresh.name)) return nullptr;
    return &(g_actions[str_UpperCopy(fresh.name)] = fresh);
}

void action_ClearAll() {
    for (auto& [name, action] : g_actions) {
        ItemAction fresh;
        fresh.name = action.name;
        action = fresh;
    }
}

void action_ParseKeyword(std::string_view owner, const ParseTokens& line) {
    if (line.Is(0, "action")) return OpenBlock(owner, line);
    if (line.Is(0, "end")) return action_ResetParser();
    if (g_open && !def_ReadKey(kActionKeys, *g_open, line)) line.Report(0, "unknown keyword");
}

ItemAction* action_OpenAction() { return g_open; }

void action_ResetParser() { g_open = nullptr; }
