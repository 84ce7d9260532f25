// netgame/online/gate.h
//
// The gate of the online service: the server that tells where all the others are. No service is built in. Where the
// gate is says "gt.ssc", a file of lines "NAME = value" in the game's folder, or the command line; the same names stand
// in the gate's answer (docs/online.md).
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/host_names.h"

inline constexpr size_t kMaxGatewayAddresses = 6;

struct VhuGateRecord {
    std::string server_address;
    int32_t server_port = 0;  // 0: the usual one

    // What the command line puts in place of the gate's values.
    std::vector<std::string> gateway_addresses;  // 31 characters each at most
    std::optional<int32_t> glsvssrims;
    std::optional<int32_t> glsvssagrms;
    std::optional<uint32_t> post_ip_address;
    std::optional<int32_t> post_ip_port;
    std::optional<int32_t> use_junction;
    std::optional<int32_t> clear_junction;

    bool net_flow = false;  // handed to the connection
};

inline VhuGateRecord VhuGate;

// What the game goes by.
struct VhuGateValues {
    std::string hub;        // "host" or "host:port" of the server that knows who plays and hosts
    std::string start_url;  // of the service's pages; vhu_ExpandStartupUrl fills it
    std::string junction_code;

    int32_t glsvssrims = 60'000;            // milliseconds between a host's reports of his game
    int32_t glsvssagrms = 10'000;           // the same while its result is shown
    uint32_t post_ip_address = 0;           // where the statistics go; 0: nowhere
    std::optional<PlHostLookup> post_host;  // until the address of its name is known
    int32_t post_ip_port = 0;
    int32_t use_junction = 0, clear_junction = 0;
};
VhuGateValues vhu_GateValues();

// Why the gate was of no use. The service may say any of them itself, as "error=5".
enum class VhuGateError : int32_t {
    kNone = 0,
    kNotSetUp = -2,
    kNoSocket = -3,
    kUnknownHost = -4,
    kOldVersion = -5,
    kClosed = -6,
    kCrowded = -7,
    kTurnedAway = -8,
    kNoAnswer = -9,
    kUnknownReason = -10,  // a number that is none of these
};

// Reads "gt.ssc"; without one there is no gate.
void vhu_LoadGateFile();

// Asks the gate anew.
VhuGateError vhu_GateStart();

// Nothing while the answer is on its way. Call it in every tick.
std::optional<VhuGateError> vhu_GatePoll();
