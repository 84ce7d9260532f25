// platform/sockets.h
//
// The machine's IPv4 sockets. Nothing here ever waits: an operation does what can be done now and says how far it got.
// A socket closes when it goes away, and on one that is not open every operation fails.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <utility>

// The highest byte of `ip` is the first of its dotted quad.
struct PlAddress {
    uint32_t ip = 0;    // 0: every interface of this machine
    uint16_t port = 0;  // 0: any free one

    bool operator==(const PlAddress&) const = default;
};
inline constexpr uint32_t kPlLoopback = 0x7F000001;
inline constexpr uint32_t kPlBroadcast = 0xFFFFFFFF;  // all machines of every network that this one is in

class PlSocket {
public:
    PlSocket() = default;
    explicit PlSocket(int descriptor) : descriptor_(descriptor) {}
    PlSocket(PlSocket&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
    PlSocket& operator=(PlSocket&& other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        return *this;
    }
    ~PlSocket();

    explicit operator bool() const { return descriptor_ >= 0; }
    PlAddress LocalAddress() const;

protected:
    int descriptor_ = -1;
};

struct PlDatagram {
    PlAddress from;
    std::span<uint8_t> bytes;  // within the buffer that was given
};

class PlDatagramSocket : public PlSocket {
public:
    using PlSocket::PlSocket;

    // UDP, broadcasts allowed. Not open when the port is taken.
    static PlDatagramSocket OpenUdp(PlAddress local);

    // Hears what is sent to all machines in the network of that address, at its port.
    static PlDatagramSocket OpenBroadcasts(PlAddress local);

    // False when it isn't open, or the address has come to another network card since.
    bool HearsNetworkOf(uint32_t ip) const;

    // ICMP echoes: the system fills in identifier and checksum. Not open where ordinary users may not ping.
    static PlDatagramSocket OpenEcho();

    // False when it did not even leave.
    bool Send(PlAddress to, std::span<const uint8_t> bytes) const;

    // Nothing when none waits. One that is longer than the buffer is cut.
    std::optional<PlDatagram> Receive(std::span<uint8_t> buffer) const;
};

enum class PlStreamState { kConnecting, kOpen, kClosedByPeer, kFailed };

// A TCP connection. It fails when for two minutes nothing was heard of the peer's machine, or he took nothing of what
// waits for him.
class PlStream : public PlSocket {
public:
    PlStream() = default;

    static PlStream Connect(PlAddress to);

    // Ask until it is no longer connecting. The other two change it too.
    PlStreamState State();
    int ErrorCode() const { return error_; }  // the system's, after kFailed

    // The bytes that were taken or given; 0 when none can be just now.
    size_t Send(std::span<const uint8_t> bytes);
    size_t Receive(std::span<uint8_t> buffer);

    PlAddress Peer() const { return peer_; }

private:
    friend class PlListener;
    PlStream(int descriptor, PlAddress peer);

    size_t Outcome(ptrdiff_t result);

    PlAddress peer_;
    PlStreamState state_ = PlStreamState::kFailed;
    int error_ = 0;
};

class PlListener : public PlSocket {
public:
    using PlSocket::PlSocket;

    // Not open when the port is taken.
    static PlListener Open(PlAddress local);

    // Nothing when nobody waits.
    std::optional<PlStream> Accept() const;
};
