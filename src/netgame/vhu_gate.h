// netgame/vhu_gate.h
//
// The gate of the online service: where it is, and what the command line puts in place of the values it hands out.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

inline constexpr size_t kMaxGatewayAddresses = 6;

struct VhuGateRecord {
    std::string server_address;
    int32_t server_port = 0;

    std::vector<std::string> gateway_addresses;  // 31 characters each at most
    std::optional<int32_t> glsvssrims;
    std::optional<int32_t> glsvssagrms;
    std::optional<uint32_t> post_ip_address;
    std::optional<int32_t> post_ip_port;
    std::optional<int32_t> use_junction;
    std::optional<int32_t> clear_junction;

    bool net_flow = false;    // handed to the connection
    bool in_out_log = false;  // every packet in and out is logged
};

inline VhuGateRecord VhuGate;

// Reads the server's address and port from "gt.ssc".
void vhu_LoadGateFile();
