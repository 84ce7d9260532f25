// mission/script/commands/routines.h
//
// What the script's commands do, in one table for each subject. A row is a command's name and a lambda, whose
// parameters say how it wants its arguments:
//
//     int32_t           the value             std::string_view   the text
//     int32_t&          the variable          DCB&               the object; when there is none the lambda is not
//                                                                called, and the command answers 0
#pragma once

#include <utility>

#include "mission/script/command_table.h"
#include "mission/script/wac.h"

class WacNamedRoutine {
public:
    template <class Lambda>
    constexpr WacNamedRoutine(std::string_view command, Lambda)
        : name(command), routine(Adapt<Lambda>(&Lambda::operator())) {}

    std::string_view name;
    WacRoutine routine;

private:
    template <class Parameter>
    static Parameter Argument(const WacArguments& arguments, size_t index) {
        if constexpr (std::is_same_v<Parameter, DCB&>)
            return *wac_Object(arguments.values[index]);
        else if constexpr (std::is_same_v<Parameter, int32_t&>)
            return *arguments.variable;
        else if constexpr (std::is_same_v<Parameter, std::string_view>)
            return arguments.text;
        else
            return arguments.values[index];
    }

    template <class Lambda, class Result, class... Parameters>
    static constexpr WacRoutine Adapt(Result (Lambda::*)(Parameters...) const) {
        return [](const WacArguments& arguments) {
            return [&]<size_t... kIndex>(std::index_sequence<kIndex...>)->int32_t {
                if (((std::is_same_v<Parameters, DCB&> && !wac_Object(arguments.values[kIndex])) || ...)) return 0;
                return Lambda{}(Argument<Parameters>(arguments, kIndex)...);
            }
            (std::index_sequence_for<Parameters...>{});
        };
    }
};

std::span<const WacNamedRoutine> wac_TestRoutines();     // questions, and the script's own variables and flags
std::span<const WacNamedRoutine> wac_ObjectRoutines();   // objects and groups
std::span<const WacNamedRoutine> wac_WorldRoutines();    // effects, sounds, texts and the mission's end
std::span<const WacNamedRoutine> wac_WeatherRoutines();  // the clock, the sky and the light
