// program/command_line.cpp
#include "program/command_line.h"

#include <string>
#include <utility>

#include "core/error_log.h"
#include "core/files/expansion.h"
#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/machine/cpu_info.h"
#include "core/memory/memory_status.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "effects/particle_system.h"
#include "glib/device/ghw.h"
#include "hud/hud_mode.h"
#include "netgame/net_game.h"
#include "netgame/online/gate.h"
#include "platform/dialogs/box.h"
#include "platform/files.h"
#include "platform/instance.h"
#include "server/administration/bans.h"
#include "server/server_setup.h"
#include "session/game_record.h"
#include "session/input/keyboard.h"
#include "tarn/tarn_np_manager.h"
#include "tarn/tarn_system.h"

namespace {

constexpr char kInstanceName[] = "THARBONIC IRONMERE";
constexpr char kConnectLog[] = "_connectlog.txt";
constexpr char kDevGateAddress[] = "127.0.0.1";
constexpr int32_t kDevGatePort = 7597;

constexpr size_t kMaxGatewayLength = 31;
constexpr size_t kMaxHistoryNameLength = 127;
constexpr size_t kMaxStartPageLength = 511;

// It offers switches that are gone, and runs two lines together, on purpose.
constexpr char kHelp[] =
    "/d             - Read resources form directory instead of pff.\n"
    "/r             - Record demo (single player only)\n"
    "/p filename    - Playback demo.\n"
    "/l             - Turn on error log.\n"
    "/s             - Turn on save scores mode.\n"
    "/vt\t\t\t- record tgas of playback./sys           - Get system information.\n"
    "/?             - Show this list.";

bool g_num_lock_at_start = false;

using Text = std::string_view;

template <bool StartSwitches::*kFlag>
void Set(Text) {
    sys_StartSwitches.*kFlag = true;
}

template <std::optional<int32_t> VhuGateRecord::*kValue>
void SetGateValue(Text number) {
    VhuGate.*kValue = parse_Int(number);
}

void AddGateway(Text address) {
    if (VhuGate.gateway_addresses.size() == kMaxGatewayAddresses) return;
    VhuGate.gateway_addresses.emplace_back(address.substr(0, kMaxGatewayLength));
}

void SetPostAddress(Text host) { VhuGate.post_ip_address = tarn_ResolveHost(std::string(host).c_str(), true); }

void SetExpansion(Text name) { sys_StartSwitches.expansion = name.substr(0, kMaxExpansionNameLength); }

void SetHistoryName(Text name) { sys_StartSwitches.position_history = name.substr(0, kMaxHistoryNameLength); }

void SetStartPage(Text page) { sys_StartSwitches.start_page = page.substr(0, kMaxStartPageLength); }

void SetConnectLog(bool on) {
    sys_StartSwitches.connect_log = on;
    net_UpdateLogCallbacks();
}

void StartPuntLog(Text) {
    sys_StartSwitches.punt_log = true;
    pl_EmptyFile(kPuntTraceFile);
    tarn_AppendLine(kPuntTraceFile, tarn_TimeString() + " : START : ");
}

void StartLog(TarnLog TarnNPManager::*log, const char* file) {
    if (NetGame.manager == nullptr) return;
    (NetGame.manager->*log).SetFileName(file);
    (NetGame.manager->*log).Enable(true);
}

void StartNetLog(Text = {}) { StartLog(&TarnNPManager::net_log, "_NETLOG.TXT"); }

void ServeOnly(Text) {
    sys_StartSwitches.serve_only = true;
    sys_StartSwitches.windowed = true;
    sys_StartSwitches.allow_many = true;
    pl_SetAttended(false);
}

void sys_ShowSystemInfo(Text) {
    pl_Box({.caption = "System Information", .text = sys_DescribeSystem(sys_DetectCpu())});
}

void sys_ShowHelp(Text) { pl_Box({.caption = "Command Line Parameters", .text = kHelp}); }

enum Form {
    kAlone,
    kWithArgument,  // takes the next word; does nothing as the last word
    kPrefix,        // its argument is the rest of the same word
    kFinal,         // the program ends after it
};

struct Switch {
    const char* name;
    Form form;
    void (*apply)(Text argument);
};

// The order counts: an argument is compared with the rows below its switch, and may act as one of them.
// "/NETFLOW", "/COMDUMP", "/SHOWVESTRAHUB", "/shadowmap" and "/TD" do nothing, like any unknown word.
constexpr Switch kSwitches[] = {
    {"/NETFLOW2", kAlone, [](Text) { VhuGate.net_flow = true; }},
    {"/INOUT", kAlone, [](Text) { StartLog(&TarnNPManager::packet_log, "_inout.txt"); }},
    {"/NOPUNT", kAlone, Set<&StartSwitches::no_punt>},
    {"/CONNECTLOG", kAlone, [](Text) { SetConnectLog(true); }},
    {"/NOCONNECTLOG", kAlone, [](Text) { SetConnectLog(false); }},
    {"/L", kAlone, [](Text) { sys_ErrLogEnable(true); }},
    {"/LAN", kAlone, Set<&StartSwitches::lan_only>},
    {"/UDPVESTRAHUB", kWithArgument, AddGateway},
    {"/GLSVSSRIMS", kWithArgument, SetGateValue<&VhuGateRecord::glsvssrims>},
    {"/GLSVSSAGRMS", kWithArgument, SetGateValue<&VhuGateRecord::glsvssagrms>},
    {"/POSTIPADDRESS", kWithArgument, SetPostAddress},
    {"/POSTPORTNUMBER", kWithArgument, SetGateValue<&VhuGateRecord::post_ip_port>},
    {"/USEJUNCTION", kWithArgument, SetGateValue<&VhuGateRecord::use_junction>},
    {"/CLEARJUNCTION", kWithArgument, SetGateValue<&VhuGateRecord::clear_junction>},
    {"/D", kAlone, Set<&StartSwitches::folders_first>},
    {"/FRISK", kAlone, [](Text) { file_EnableLog(true); }},
    {"/mod", kWithArgument, SetExpansion},
    {"/exp", kWithArgument, SetExpansion},
    {"/noreload", kAlone, Set<&StartSwitches::no_reload>},
    {"/w", kAlone, Set<&StartSwitches::windowed>},
    {"/HOST", kWithArgument, Set<&StartSwitches::allow_many>},
    {"/MANY", kAlone, Set<&StartSwitches::allow_many>},
    {"/PROFILE", kWithArgument, SetHistoryName},
    {"/sstga", kAlone, Set<&StartSwitches::tga_screenshots>},
    {"/VHDUMP", kAlone, Set<&StartSwitches::browser_dump>},
    {"/PUNT.TXT", kAlone, StartPuntLog},
    {"/PUNTLOG", kAlone, StartPuntLog},
    {"/S", kAlone, Set<&StartSwitches::save_scores>},
    {"/sys", kFinal, sys_ShowSystemInfo},
    {"/?", kFinal, sys_ShowHelp},
    {"/NOSTAT", kAlone, [](Text) { StatsEnabled = false; }},
    {"/2", kAlone, [](Text) { sys_StartSwitches.adapter = 1; }},
    {"/NOPARTICLES", kAlone, [](Text) { ParticlesOff = true; }},
    {"/NOBLOOD", kAlone, [](Text) { GameRecord.no_blood = true; }},  // these three hold until the settings are applied
    {"/NOCASINGS", kAlone, [](Text) { GameRecord.no_casings = true; }},
    {"/NOSMOKE", kAlone, [](Text) { GameRecord.no_smoke = true; }},
    {"/VIDTEST", kAlone, Set<&StartSwitches::video_test>},
    {"/SERVEONLY", kAlone, ServeOnly},
    {"/FORCE30", kAlone, [](Text) { Ghw::SetPresentIntervalMode(2); }},
    {"/NOHUD", kAlone, [](Text) { HudLevel = 0; }},
    {"/NETLOG", kAlone, StartNetLog},
    {"/SYSDUMP", kAlone, [](Text) { SysBlock.dump_enabled = true; }},
    {"/NOSYSDUMP", kAlone, [](Text) { SysBlock.dump_enabled = false; }},
    {"/STACKTRACE", kAlone, [](Text) { SysBlock.dump_stack_trace = true; }},
    {"/NOSTACKTRACE", kAlone, [](Text) { SysBlock.dump_stack_trace = false; }},
    {"/LOADBAR", kAlone, Set<&StartSwitches::load_bar_digits>},
    {"/URL", kWithArgument, SetStartPage},
    {"/STARTUP", kWithArgument, SetStartPage},
    {"/STARTUPHTM", kWithArgument, SetStartPage},
    {"/STARTUPURL", kWithArgument, SetStartPage},
    {"/URL=", kPrefix, SetStartPage},
    {"/STARTUP=", kPrefix, SetStartPage},
    {"/STARTUPHTM=", kPrefix, SetStartPage},
    {"/STARTUPURL=", kPrefix, SetStartPage},
    {"/AA", kWithArgument, [](Text level) { sys_StartSwitches.antialias_level = parse_Int(level); }},
};

// False after a final switch.
bool ReadSwitches(const ParseTokens& words) {
    for (int at = 1; at < words.count; ++at) {
        for (const Switch& row : kSwitches) {
            const std::optional<Text> rest = str_PrefixNoCase(words.Word(at), row.name);
            if (!rest || (row.form != kPrefix && !rest->empty())) continue;
            if (row.form == kWithArgument && !words.Has(at + 1)) continue;
            row.apply(row.form == kWithArgument ? words.Word(++at) : *rest);
            if (row.form == kFinal) return false;
        }
    }
    return true;
}

void ReadMarkerFiles() {
    if (file_IsSingleFile("_devthar.txt")) {
        sys_StartSwitches.dev_gate_address = kDevGateAddress;
        sys_StartSwitches.dev_gate_port = kDevGatePort;
    }
    if (file_IsSingleFile("_NOSTACKTRACE.TXT")) SysBlock.dump_stack_trace = false;
    if (file_IsSingleFile("_DONETLOG.TXT")) StartNetLog();
}

void CheckMachine() {
    constexpr uint32_t kBelowOneMegabyte = 0xC0000;  // the system keeps some memory to itself
    const CpuInfo cpu = sys_DetectCpu();
    SysBlock.physical_memory_mb = (cpu.memory.total_physical + kBelowOneMegabyte) >> 20;
    const bool features_known = cpu.family != 0;  // only two makers' processors are looked into
    if (features_known && !cpu.mmx) sys_EarlyErrorBox(EarlyError::kNoMmx);
}

void StartConnectLog() {
    const std::pair<const char*, std::string> facts[] = {
        {"EXE", tarn_ProgramName()},
        {"VERSION", sys_VersionText},
        {"TITLE", sys_TitleText},
        {"VER1", "3"},
        {"VER2", "2345"},
    };
    pl_EmptyFile(kConnectLog);
    tarn_AppendLine(kConnectLog, tarn_TimeString() + " : * * * * CONNECT LOG STARTED * * * *");
    for (const auto& [key, value] : facts) {
        tarn_AppendLine(kConnectLog, tarn_TimeString() + " : " + key + " = \"" + value + '"');
    }
}

}  // namespace

bool sys_ParseCommandLine(std::string_view command_line) {
    const int instance = pl_TakeInstance(kInstanceName);
    if (!net_Init()) {
        sys_ReportError("The network layer cannot start.");
        return false;
    }
    g_num_lock_at_start = key_IsNumLockOn();
    key_SetNumLock(true);
    sys_TrackMemoryStatus();

    if (!ReadSwitches(sys_TokenizeLine(command_line))) return false;
    if (instance > 1 && !sys_StartSwitches.allow_many) {
        sys_ReportError("%s is running already; /MANY starts it a second time.", sys_TitleText);
        pl_RaiseInstance(kInstanceName, 1);
        return false;
    }

    ReadMarkerFiles();
    CheckMachine();
    if (sys_StartSwitches.connect_log) StartConnectLog();
    return true;
}

void sys_RestoreLockKeys() {
    key_ForceLockKeys();
    key_SetNumLock(g_num_lock_at_start);
    key_CapsLockOff();
}
