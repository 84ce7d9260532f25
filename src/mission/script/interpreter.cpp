// mission/script/interpreter.cpp
#include <utility>

#include "code/dcb_pool.h"
#include "core/math/math.h"
#include "mission/script/byte_code.h"
#include "mission/script/command_table.h"
#include "mission/script/script_messages.h"
#include "mission/script/wac.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"

namespace {

struct Machine {
    const uint32_t* code;
    size_t at;
    std::span<const WacCommand> commands = wac_Commands();

    std::array<int32_t, kWacStackDepth> stack = {};
    size_t depth = 0;

    // There is one loop at a time: a loop within another ends both.
    size_t loop_group = 0;
    size_t loop_left = 0;

    uint32_t Fetch() { return code[at++]; }
};

int32_t Combine(WacOp op, int32_t left, int32_t right) {
    switch (op) {
        case WacOp::kAnd: return left && right;
        case WacOp::kOr: return left || right;
        case WacOp::kAdd: return left + right;
        case WacOp::kSubtract: return left - right;
        case WacOp::kMultiply: return left * right;
        case WacOp::kDivide: return right ? static_cast<int32_t>(int64_t{left} / right) : 0;
        case WacOp::kRemainder: return right ? static_cast<int32_t>(int64_t{left} % right) : 0;
        case WacOp::kPower: return math_IPowI(left, right);
        case WacOp::kEqual: return left == right;
        case WacOp::kUnequal: return left != right;
        case WacOp::kLess: return left < right;
        case WacOp::kGreater: return left > right;
        case WacOp::kAtMost: return left <= right;
        case WacOp::kAtLeast: return left >= right;
        default: return right;
    }
}

void CallCommand(Machine& m, uint32_t word, WacOp op) {
    if (word & kWacPush && m.depth < m.stack.size()) m.stack[m.depth++] = WacCells.result;
    const WacCommand& command = m.commands[word & 0xFFFF];
    WacArguments arguments;
    for (size_t i = 0; i < command.argument_count; ++i) {
        const WacRef ref = m.Fetch();
        int32_t& cell = wac_Cell(ref);
        arguments.values[i] = cell;
        if (command.kinds[i] == WacKind::kVariable) arguments.variable = &cell;
        if (wac_IsText(command.kinds[i])) arguments.text = wac_Text(ref);
    }
    if (command.networked) wac_SendCommand(command, arguments);

    const int32_t left = WacCells.result, result = command.routine(arguments);
    WacCells.result = Combine(op, left, word & kWacNot ? !result : result);
}

void Pop(Machine& m, uint32_t operand) {
    const int32_t left = m.depth ? m.stack[--m.depth] : 0;
    WacCells.result = Combine(WacOp(operand & 0x3F), left, operand & kWacPopNot ? !WacCells.result : WacCells.result);
}

// THEN acts while its condition holds, ENTER when it begins to, LEAVE when it ceases to.
bool Acts(WacOp op) {
    const size_t index = WacCells.current_if;
    const bool holds = WacCells.result != 0, held = std::exchange(WacState.if_state[index], holds);
    if (op == WacOp::kLeave ? holds || !held : !holds || (op == WacOp::kEnter && held)) return false;
    WacState.if_time[index] = WacState.ticks;
    WacState.if_fired[index] = 1;
    return true;
}

// The chosen branch is counted down at each NEXT. True when it is the first.
bool ChooseBranch(WacOp op, uint32_t count_word) {
    const uint32_t slot = count_word >> 16, count = count_word & 0xFFFF;
    uint8_t& position = WacState.sequence_position[slot];
    if (op == WacOp::kDoSeq && position >= count) position = 0;
    // A random one may also be `count`, and then none runs, on purpose.
    WacState.sequence_branch[slot] = op == WacOp::kDoSeq ? position++ : wac_RandomUpTo(static_cast<int32_t>(count));
    return WacState.sequence_branch[slot] == 0;
}

void StartLoop(Machine& m, size_t group) {
    m.loop_group = group;
    m.loop_left = group < WacGroups.size() ? WacGroups[group].members.size() : 0;
}

// From the last member to the first.
bool StepLoop(Machine& m) {
    const bool more = m.loop_left > 0;
    WacCells.current_object = more ? WacGroups[m.loop_group].members[--m.loop_left] : wac_ObjectValue(LocalPlayer.dcb);
    return more;
}

// False when it goes on at its operand.
bool Execute(Machine& m, uint32_t word) {
    const uint32_t operand = word & kWacOperandMask;
    switch (const WacOp op = WacOp(word >> 24 & 0x3F)) {
        case WacOp::kThen:
        case WacOp::kEnter:
        case WacOp::kLeave: return Acts(op);
        case WacOp::kJump: return false;
        case WacOp::kDoSeq:
        case WacOp::kDoRnd: return ChooseBranch(op, m.Fetch());
        case WacOp::kNext: return --WacState.sequence_branch[m.Fetch()] == 0;
        case WacOp::kLoopStep: return StepLoop(m);
        case WacOp::kLoopStart: StartLoop(m, operand); break;
        case WacOp::kIf:
            WacCells.current_if = operand;
            m.depth = 0;
            break;
        case WacOp::kPop: Pop(m, operand); break;
        case WacOp::kStore: wac_Cell(m.Fetch()) = WacCells.result; break;
        default: CallCommand(m, word, op);
    }
    return true;
}

void BeginPass() {
    const DCB* player = LocalPlayer.dcb;
    WacCells.minutes = EnvDef.clock / kWacClockMinute;
    WacCells.game_over = MissionRun.result != MissionResult::kOpen;
    WacCells.won = MissionRun.result == MissionResult::kWon;
    WacCells.lost = MissionRun.result == MissionResult::kLost;
    WacCells.current_object = wac_ObjectValue(player);
    WacCells.health = player ? player->hit_points : 0;
    WacCells.mana = player ? player->ammo_class1 : 0;
    WacCells.null = WacCells.result = 0;
    WacCells.current_if = 0;
}

void EndPass() {
    for (int32_t& timer : WacState.squad_timer) timer -= timer > 0;
    WacState.weapon_fired = {};
}

}  // namespace

void wac_Run(std::span<const uint32_t> code, size_t first_word) {
    if (!NetGame.is_host || code.empty()) return;
    BeginPass();
    Machine machine = {code.data(), first_word};
    for (uint32_t word; (word = machine.Fetch()) != kWacTerminator;) {
        if (!Execute(machine, word)) machine.at = word & kWacOperandMask;
    }
    EndPass();
}
