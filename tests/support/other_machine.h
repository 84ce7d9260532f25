// tests/support/other_machine.h
//
// A second copy of the whole game, in a process of its own, with a player of its own. Make it before this process's
// player launches his. Its clock goes on only when it is told, as it is by a player who is given it for company:
//
//     OtherMachine host;
//     ScriptedPlayer player;
//     player.company = &host;
//     host.Do([](ScriptedPlayer& there, int32_t metres) { there.WalkTo(Metres(metres, 0)); }, 20);
//
// The other process is a fork of this one, so both have the same code and data at the same addresses. What crosses the
// socket between them is the address of a routine and the bytes of its arguments; the answer's bytes come back.
// So these may be sent:
//   - plain data: numbers, FixVec3, FixedText, structs of them;
//   - a routine that captures nothing, and pointers to constants: texts, tables, a string_view of a literal;
//   - a pointer to an object that was made before the fork. Each process has its own copy from then on: the other one
//     sees it as it was, or as it has changed it itself. Only sockets and shared memory in it still connect the two.
// A pointer to anything made later points nowhere over there, and so does a std::string: it holds one.
#pragma once

#include <cstddef>
#include <tuple>
#include <type_traits>

#include "tests/support/scripted_player.h"

class OtherMachine : public Company {
public:
    explicit OtherMachine(const PlayOptions& options = {});
    ~OtherMachine() override;  // fails the test when anything has failed there

    template <class Act, class... Arguments>
    auto Do(Act act, Arguments... arguments) {
        Begin(act, arguments...);
        return Finish<std::invoke_result_t<Act, ScriptedPlayer&, Arguments...>>();
    }

    // The same in two halves, so that both machines can work meanwhile.
    template <class Act, class... Arguments>
    void Begin(Act, Arguments... arguments) {
        static_assert(std::is_empty_v<Act> && (std::is_trivially_copyable_v<Arguments> && ...));
        const std::tuple<Arguments...> packed(arguments...);
        Ask(Run<Act, Arguments...>, &packed, sizeof packed);
    }

    template <class Answer>
    Answer Finish() {
        if constexpr (std::is_void_v<Answer>) {
            std::byte done;
            Receive(&done, sizeof done);
        } else {
            static_assert(std::is_trivially_copyable_v<Answer>);
            Answer answer;
            Receive(&answer, sizeof answer);
            return answer;
        }
    }

    void BeginTicks(int ticks) override {
        Begin([](ScriptedPlayer& there, int count) { there.Wait(count); }, ticks);
    }
    void EndTicks() override { Finish<void>(); }

private:
    using Routine = void (*)(ScriptedPlayer& player, const void* arguments, int to);

    // Over there.
    template <class Act, class... Arguments>
    static void Run(ScriptedPlayer& player, const void* packed, int to) {
        const auto act = [&](Arguments... arguments) { return Act{}(player, arguments...); };
        const auto& arguments = *static_cast<const std::tuple<Arguments...>*>(packed);
        if constexpr (std::is_void_v<std::invoke_result_t<Act, ScriptedPlayer&, Arguments...>>) {
            std::apply(act, arguments);
            const std::byte done = {};
            Write(to, &done, sizeof done);
        } else {
            const auto answer = std::apply(act, arguments);
            Write(to, &answer, sizeof answer);
        }
    }

    [[noreturn]] void Serve(const PlayOptions& options);
    void Ask(Routine routine, const void* arguments, size_t size);
    void Receive(void* answer, size_t size);
    static void Write(int to, const void* bytes, size_t size);
    static bool Read(int from, void* bytes, size_t size);

    int pid_ = 0;
    int socket_ = -1;
};
