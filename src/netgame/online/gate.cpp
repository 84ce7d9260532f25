// netgame/online/gate.cpp
#include "netgame/online/gate.h"

#include <algorithm>
#include <type_traits>
#include <utility>

#include "core/files/expansion.h"
#include "core/files/parse.h"
#include "core/release_marks.h"
#include "core/sys.h"
#include "core/text/strings.h"
#include "netgame/online/question.h"
#include "platform/files.h"
#include "tarn/tarn_system.h"

namespace {

constexpr char kGateFile[] = "gt.ssc";

struct GateKey {
    const char* name;
    void (*read)(VhuGateValues& values, const char* text);
};

template <auto VhuGateValues::*kValue>
void Read(VhuGateValues& values, const char* text) {
    if constexpr (std::is_same_v<std::remove_reference_t<decltype(values.*kValue)>, std::string>) {
        values.*kValue = text;
    } else {
        values.*kValue = parse_Int(text);
    }
}

void ReadPostAddress(VhuGateValues& values, const char* text) {
    const std::optional<uint32_t> ip = tarn_ParseIp(text);
    values.post_ip_address = ip.value_or(0);
    values.post_host = ip ? std::nullopt : std::optional(PlHostLookup(text));
}

constexpr GateKey kGateKeys[] = {
    {"HUB", Read<&VhuGateValues::hub>},
    {"STARTURL", Read<&VhuGateValues::start_url>},
    {"JUNCTIONCODE", Read<&VhuGateValues::junction_code>},
    {"USEJUNCTION", Read<&VhuGateValues::use_junction>},
    {"CLEARJUNCTION", Read<&VhuGateValues::clear_junction>},
    {"GLSVSSRIMS", Read<&VhuGateValues::glsvssrims>},
    {"GLSVSSAGRMS", Read<&VhuGateValues::glsvssagrms>},
    {"POSTIPADDRESS", ReadPostAddress},
    {"POSTIPPORT", Read<&VhuGateValues::post_ip_port>},
};

VhuGateValues g_from_file, g_values;
VhuQuestion g_question;
std::optional<VhuGateError> g_result = VhuGateError::kNotSetUp;

bool Take(VhuGateValues& values, std::string_view name, const char* text) {
    const auto key =
        std::ranges::find_if(kGateKeys, [&](const GateKey& known) { return str_EqualNoCase(known.name, name); });
    if (key != std::end(kGateKeys)) key->read(values, text);
    return key != std::end(kGateKeys);
}

// The gate may only refuse with an error of its own.
VhuGateError Judge(const VhuLines& answer) {
    const int32_t error = parse_Int(vhu_ValueOf(answer, "error"));
    if (error == 0) return VhuGateError::kNone;
    const bool known = error >= -static_cast<int32_t>(VhuGateError::kNotSetUp) &&
                       error <= -static_cast<int32_t>(VhuGateError::kTurnedAway);
    return known ? VhuGateError{-error} : VhuGateError::kUnknownReason;
}

std::vector<std::string> Gates() {
    std::vector<std::string> gates = VhuGate.gateway_addresses;
    if (VhuGate.server_address.empty()) return gates;
    const bool has_port = VhuGate.server_port > 0;
    gates.push_back(VhuGate.server_address + (has_port ? ":" + std::to_string(VhuGate.server_port) : ""));
    return gates;
}

}  // namespace

void vhu_LoadGateFile() {
    if (!pl_FileInfo(kGateFile)) return;
    ParseASCIIStdFile(kGateFile, [](const ParseTokens* line, int) {
        if (!line) return 0;
        const int value = line->Is(1, "=") ? 2 : 1;
        if (line->Is(0, "SERVER")) {
            VhuGate.server_address = line->Word(value);
        } else if (line->Is(0, "PORT")) {
            VhuGate.server_port = line->Int(value);
        } else if (!Take(g_from_file, line->Word(0), line->Word(value))) {
            line->Report(0, "unknown name");
        }
        return 0;
    });
    g_values = g_from_file;
}

VhuGateValues vhu_GateValues() {
    if (g_values.post_host && g_values.post_host->IsDone())
        g_values.post_ip_address = std::exchange(g_values.post_host, std::nullopt)->Address().value_or(0);
    VhuGateValues values = g_values;
    values.glsvssrims = VhuGate.glsvssrims.value_or(values.glsvssrims);
    values.glsvssagrms = VhuGate.glsvssagrms.value_or(values.glsvssagrms);
    values.post_ip_address = VhuGate.post_ip_address.value_or(values.post_ip_address);
    values.post_ip_port = VhuGate.post_ip_port.value_or(values.post_ip_port);
    values.use_junction = VhuGate.use_junction.value_or(values.use_junction);
    values.clear_junction = VhuGate.clear_junction.value_or(values.clear_junction);
    return values;
}

VhuGateError vhu_GateStart() {
    const std::vector<std::string> gates = Gates();
    if (gates.empty()) return VhuGateError::kNotSetUp;
    g_result.reset();
    const VhuLines lines = {{"ask", "gate"},
                            {"version", sys_VersionText},
                            {"expansion", sys_ExpansionFolder},
                            {"channel", sys_ReleaseMarks.channel_code}};
    return g_question.Ask(gates, lines) ? VhuGateError::kNone : VhuGateError::kNoSocket;
}

std::optional<VhuGateError> vhu_GatePoll() {
    using enum VhuQuestion::State;
    if (g_result) return g_result;
    const VhuQuestion::State state = g_question.Poll();
    if (state == kWaiting) return std::nullopt;
    if (state == kNoAnswer) return g_result = VhuGateError::kNoAnswer;
    if (state != kAnswered) return g_result = VhuGateError::kUnknownHost;
    g_result = Judge(g_question.Answer());
    if (g_result != VhuGateError::kNone) return g_result;  // a game that is running goes on with what it knows
    g_values = g_from_file;
    for (const NamedValue& line : g_question.Answer()) Take(g_values, line.name, line.value.c_str());
    return g_result;
}
