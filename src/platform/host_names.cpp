// platform/host_names.cpp
#include "platform/host_names.h"

#include <netdb.h>
#include <netinet/in.h>

#include <thread>

// Resolves a machine name through getaddrinfo, either on the caller's thread or on a detached one
// that leaves its answer in a shared future.
std::optional<uint32_t> pl_LookUpHost(const std::string& name) {
    const addrinfo wanted = {.ai_family = AF_INET, .ai_socktype = SOCK_DGRAM};
    addrinfo* found = nullptr;
    if (getaddrinfo(name.c_str(), nullptr, &wanted, &found) != 0) return std::nullopt;
    const uint32_t address = ntohl(reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr.s_addr);
    freeaddrinfo(found);
    return address;
}

PlHostLookup::PlHostLookup(std::string name) {
    // Unlike one from std::async, this future does not wait in its destructor.
    std::packaged_task<std::optional<uint32_t>()> question([name = std::move(name)] { return pl_LookUpHost(name); });
    answer_ = question.get_future();
    std::thread(std::move(question)).detach();
}

bool PlHostLookup::IsDone() const { return answer_.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }

// get() would block before the answer is there.
std::optional<uint32_t> PlHostLookup::Address() const { return IsDone() ? answer_.get() : std::nullopt; }
