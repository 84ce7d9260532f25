// platform/host_names.h
//
// From the name of a machine to its IPv4 address, whose highest byte is the first of the dotted quad.
#pragma once

#include <cstdint>
#include <future>
#include <optional>
#include <string>

// Waits for the answer, which may take seconds. Nothing when the name is unknown.
std::optional<uint32_t> pl_LookUpHost(const std::string& name);

// The same without waiting. It may be dropped at any time: the question is then left to end by itself.
class PlHostLookup {
public:
    explicit PlHostLookup(std::string name);

    bool IsDone() const;
    std::optional<uint32_t> Address() const;  // nothing until it is done

private:
    std::shared_future<std::optional<uint32_t>> answer_;
};
