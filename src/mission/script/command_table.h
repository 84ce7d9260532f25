// mission/script/command_table.h
//
// The commands of the script language. Byte code and messages name a command by its row, so the order of the rows
// never changes. What each does is in mission/script/commands/.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "mission/script/values.h"

// Only where the help lists it: any command may stand anywhere.
enum class WacSection : uint8_t { kTrigger, kAction, kDebug };

// No command has more than one text, or more than one variable.
struct WacArguments {
    std::array<int32_t, 4> values = {};
    std::string_view text;
    int32_t* variable = nullptr;
};

using WacRoutine = int32_t (*)(const WacArguments& arguments);

struct WacCommand {
    std::string_view name;
    WacSection section;
    std::array<WacKind, 4> kinds = {};
    bool networked = false;  // clients run it too

    uint8_t argument_count = 0;
    WacRoutine routine = nullptr;

    std::span<const WacKind> Arguments() const { return std::span(kinds).first(argument_count); }
};

std::span<const WacCommand> wac_Commands();
inline size_t wac_RowOf(const WacCommand& command) { return &command - wac_Commands().data(); }

// Without regard to case; null when there is none.
const WacCommand* wac_FindCommand(std::string_view name);

// "ssn, distance"; and "SSNMin (ssn, distance)".
std::string wac_KindList(const WacCommand& command, std::string_view separator);
std::string wac_Signature(const WacCommand& command);
