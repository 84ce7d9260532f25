#include "core/crash/crash_dump.h"

#include <gmock/gmock.h>

#include <csignal>
#include <cstdlib>

#include "core/crash/map_file.h"
#include "core/files/expansion.h"
#include "core/state.h"
#include "core/sys.h"
#include "core/text/text.h"
#include "netgame/net_game.h"
#include "platform/files.h"
#include "platform/time.h"
#include "platform/timer.h"
#include "program/entry.h"
#include "session/session.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::ContainsRegex;
using testing::HasSubstr;
using testing::KilledBySignal;
using testing::Not;

volatile uintptr_t g_bad_address = 0x10;
volatile int g_zero = 0;

#define REALLY_FAULTS [[gnu::noinline, gnu::no_sanitize("address", "undefined")]]

REALLY_FAULTS void WriteNowhere() { *reinterpret_cast<volatile int*>(g_bad_address) = 1; }
REALLY_FAULTS void ReadNowhere() { g_zero = *reinterpret_cast<volatile int*>(g_bad_address); }
[[maybe_unused]] REALLY_FAULTS void DivideByZero() { g_zero = 100 / g_zero; }
REALLY_FAULTS void CallNowhere() { reinterpret_cast<void (*)()>(g_bad_address)(); }
REALLY_FAULTS void Recurse() {
    volatile char frame[512] = {};
    if (g_zero == 0) Recurse();
    g_zero = frame[0];
}

class CrashDump : public testing::Test {
protected:
    CrashDump() {
        SysBlock.dump_enabled = SysBlock.dump_stack_trace = true;
        SysBlock.dump_file = "SYSDUMP.TXT";
        SysBlock.map_file = "tests.map";
        SysBlock.dump_hook = sys_DumpGameState;
    }

    // The dump of a process that dies of `signal` in `crash`.
    static std::string DumpOf(void (*crash)(), int signal) {
        pl_Delete("SYSDUMP.TXT");
        const auto run = [&] {
            const PlFaultStack fault_stack;
            pl_SetFaultHandler(sys_ExceptionFilter);
            crash();
        };
        EXPECT_EXIT(run(), KilledBySignal(signal), "");
        return pl_ReadTextFile("SYSDUMP.TXT").value_or("");
    }

    static std::string DumpOf(const PlFault& fault) {
        pl_SetFaultHandler(sys_ExceptionFilter);
        EXPECT_TRUE(sys_DumpException(fault, "SYSDUMP.TXT"));
        pl_SetFaultHandler(nullptr);
        return pl_ReadTextFile("SYSDUMP.TXT").value_or("");
    }

    const ScratchFolder folder;
};

TEST_F(CrashDump, SaysWhatKindOfFaultItWas) {
    const struct {
        void (*crash)();
        int signal;
        const char* expected;
    } cases[] = {
        {WriteNowhere, SIGSEGV,
         "an access violation exception at [0-9a-f]{8}h\nAttempting to write from 00000010h\n\nEAX: "},
        {ReadNowhere, SIGSEGV, "Attempting to read from 00000010h"},
        {CallNowhere, SIGSEGV, "before EIP:\n<IP ERROR>\nCode bytes at EIP:\n<IP ERROR>\n\nStack:\n[0-9a-f]{8} "},
#if defined(__x86_64__)
        {DivideByZero, SIGFPE, "an integer divide by zero exception at [0-9a-f]{8}h\n\nEAX: 00000064h"},
        {[] { __builtin_trap(); }, SIGILL, "an illegal instruction.*Code bytes at EIP:\n0f 0b "},
#elif defined(__aarch64__)
        {WriteNowhere, SIGSEGV, "X[0-9]+: 0000000000000010h.*PC: [0-9a-f]{16}h"},
        {[] { __builtin_trap(); }, SIGTRAP, "a breakpoint.*Code bytes at EIP:\n00 7d 20 d4 "},
#endif
        {[] { std::abort(); }, SIGABRT, "an unknown exception: \\(40000006h\\)"},
    };
    for (const auto& c : cases) EXPECT_THAT(DumpOf(c.crash, c.signal), ContainsRegex(c.expected));
}

TEST_F(CrashDump, NamesTheFunctionAlsoWhenTheStackIsUsedUpOrTheTimerFaults) {
    const auto row = [](const char* name, void (*function)()) {
        return text_Format("0001:0 %s %x tests\n", {name, reinterpret_cast<uintptr_t>(function)});
    };
    folder.PutText("tests.map", "Address Publics\n" + row("WriteNowhere", WriteNowhere) + row("Recurse", Recurse));

    const std::string overflow = DumpOf(Recurse, SIGSEGV);
    EXPECT_NE(overflow.find("a stack overflow"), std::string::npos);
    EXPECT_NE(overflow.find(" Recurse (tests)", overflow.rfind("\nStack:\n")), std::string::npos);
    EXPECT_EQ(overflow.find("STACK ERROR"), std::string::npos);

    const auto fault_in_timer = [] {
        pl_StartTimer(1, WriteNowhere);
        pl_Sleep(20'000);
    };
    EXPECT_THAT(DumpOf(fault_in_timer, SIGSEGV), ContainsRegex("EIP = [$0-9a-f :]+ WriteNowhere \\(tests\\)"));
}

TEST_F(CrashDump, GoesOnAfterFaultsOfItsOwn) {
    const auto crash_with_broken_state = [] {
        static const GameState broken = {reinterpret_cast<const char*>(g_bad_address)};
        state_Current = &broken;
        SysBlock.crash_hook = [](bool) { ReadNowhere(); };
        SysBlock.shutdown_hook = [] { const PlFaultFile mark("flushed"); };
        WriteNowhere();
    };
    const std::string dump = DumpOf(crash_with_broken_state, SIGSEGV);
    EXPECT_THAT(dump, Not(HasSubstr("Number of players")));
    EXPECT_THAT(dump, ContainsRegex("Last Network Packet.*Attempting to write.*Stack:"));
    EXPECT_TRUE(folder.Has("flushed"));
}

TEST_F(CrashDump, SumsUpTheGameAndItsLastPacket) {
    const GameState game = {"Game Loop"};
    state_Current = &game;
    NetGame = {.connect_type = ConnectType::kLan,
               .networked = true,
               .is_host = true,
               .has_local_player = true,
               .game_type = GameType::kCaptureTheFlag,
               .server_player_count = 5,
               .client_player_count = 9,
               .max_players = 32};
    NetGame.last_packet = {.size = 70, .message_count = 2, .messages = {{{6, 40}, {121, 22}}}};
    RunningMissionName = "Range One";
    gameTick = 62 * (86400 + 2 * 3600 + 3 * 60 + 4);
    sys_ExpansionFolder = "north";

    EXPECT_THAT(DumpOf(PlFault{}),
                HasSubstr("In game state...\nLAN server-player\nNumber of players: 5, Max players: 32\n"
                          "Mission: \"Range One\"\nExpansion: \"north\"\nServer uptime: 0 00:00:00\n"
                          "Mission time: 1 02:03:04\nGame type: CTF\n\n"
                          "Last Network Packet : 2 msgs.  70 bytes.\n#6(40) #121(22) \n\nThis program"));
    state_Current = nullptr;
    NetGame = {};
    sys_ExpansionFolder.clear();
}

TEST_F(CrashDump, ListsTheStackAndNamesOnlyAddressesNearAFunction) {
    folder.PutText("tests.map", "Address Publics\n0001:0 vane_Tick 00401000 vane.o\n");
    const uint32_t stack[10] = {0x400FFF, 0x404FFF, 0x405000, 3, 4, 5, 6, 7, 8, 9};
    PlFault fault = {.stack_bottom = reinterpret_cast<uintptr_t>(stack),
                     .stack_top = reinterpret_cast<uintptr_t>(stack + 10)};
    fault.registers.ip = 0x401010;

    EXPECT_THAT(DumpOf(fault),
                HasSubstr("Stack:\n00400fff 00404fff 00405000 00000003 00000004 00000005 00000006 00000007 \n"
                          "00000008 00000009 \n\n"
                          "EIP = $00401010 : $00401000 vane_Tick (vane.o) (16 bytes [$10])\n\nStack:\n$00400fff :\n"
                          "$00404fff : $00401000 vane_Tick (vane.o) (16383 bytes [$3fff])\n$00405000 :\n"));

    SysBlock.dump_stack_trace = false;
    EXPECT_THAT(DumpOf(fault), Not(HasSubstr("vane_Tick")));
    EXPECT_THAT(DumpOf({.stack_bottom = 0x100, .stack_top = 0x200}), HasSubstr("Stack:\nSTACK ERROR\n\n\n"));
    EXPECT_THAT(ErrorsOf([&] { EXPECT_FALSE(sys_DumpException(fault, "no folder/dump")); }),
                HasSubstr("could not be opened"));
}

TEST(MapFile, TakesSymbolsOnlyFromWellFormedLinesAfterTheHeader) {
    std::string text =
        "game\r\n0001:0 early 1000 a.o\r\n\r\n  ADDRESS   Publics\r\n"
        " 0001:20  marked 3000 f b.o\r\n"
        " 0001:10 \"Vane::Turn(int, int)\" 2000 c.o\n"
        " 0001:10 twin 2000 d.o\n"
        " 0001 no_colon 2800 e.o\n 0001:0 too many 2900 words here\n 0001:0 last 4aBcxyz f.o";
    MapSymbol room[8];
    const std::span<const MapSymbol> symbols = map_ParseText(text, room);

    const std::pair<uint64_t, const char*> cases[] = {
        {0x1FFF, ""},
        {0x2000, "Vane::Turn(int, int) c.o"},
        {0x2FFF, "Vane::Turn(int, int) c.o"},
        {0x4ABB, "marked b.o"},
        {0x4ABC, "last f.o"},
    };
    for (const auto& [address, expected] : cases) {
        const MapSymbol* found = map_FindSymbol(symbols, address);
        EXPECT_EQ(found ? std::string(found->name) + ' ' + std::string(found->object) : "", expected);
    }
    EXPECT_EQ(map_MapFileName("/home/a.b/Games/Gale.Sworn.bin"), "/home/a.b/Games/gale.map");
}

}  // namespace
