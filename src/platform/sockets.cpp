// platform/sockets.cpp
#include "platform/sockets.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <string>
#include <vector>

namespace {

constexpr int kNeverWaits = SOCK_NONBLOCK | SOCK_CLOEXEC;
constexpr int kReceiveBufferBytes = 1 << 20;  // a full server's packets of a second or two, while it loads
constexpr int kBacklog = 16;
constexpr int kSecondsBetweenQuestions = 10;  // a bad line loses some, and may be away for a minute and a half
constexpr int kMostSilenceMs = 120'000;

struct SystemAddress {
    sockaddr_in in = {};
    socklen_t size = sizeof in;

    SystemAddress() = default;
    explicit SystemAddress(PlAddress address) : in{AF_INET, htons(address.port), {htonl(address.ip)}, {}} {}

    sockaddr* Raw() { return reinterpret_cast<sockaddr*>(&in); }
    PlAddress Ours() const { return {ntohl(in.sin_addr.s_addr), ntohs(in.sin_port)}; }
};

void SetOption(int descriptor, int option, int value, int level = SOL_SOCKET) {
    setsockopt(descriptor, level, option, &value, sizeof value);
}

bool Bind(int descriptor, PlAddress local) {
    SystemAddress address(local);
    return bind(descriptor, address.Raw(), address.size) == 0;
}

// Calls visit(card, address) for each IPv4 address of this machine.
template <class Visit>
void VisitAddresses(Visit visit) {
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0) return;
    for (const ifaddrs* one = all; one != nullptr; one = one->ifa_next) {
        if (one->ifa_addr != nullptr && one->ifa_addr->sa_family == AF_INET)
            visit(*one, reinterpret_cast<const sockaddr_in*>(one->ifa_addr)->sin_addr);
    }
    freeifaddrs(all);
}

// This machine's addresses in the networks that take broadcasts.
std::vector<in_addr> BroadcastingAddresses() {
    std::vector<in_addr> found;
    VisitAddresses([&](const ifaddrs& card, in_addr address) {
        if ((card.ifa_flags & IFF_UP) != 0 && (card.ifa_flags & IFF_BROADCAST) != 0) found.push_back(address);
    });
    return found;
}

// The name of the network card that has this address. Empty when none has.
std::string CardOf(uint32_t ip) {
    std::string name;
    VisitAddresses([&](const ifaddrs& card, in_addr address) {
        if (ntohl(address.s_addr) == ip) name = card.ifa_name;
    });
    return name.substr(0, name.find(':'));  // a card's second address may be called "eth0:1"
}

bool SendFrom(in_addr source, int descriptor, SystemAddress to, std::span<const uint8_t> bytes) {
    alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo))] = {};
    iovec data = {const_cast<uint8_t*>(bytes.data()), bytes.size()};
    msghdr message = {.msg_name = to.Raw(),
                      .msg_namelen = to.size,
                      .msg_iov = &data,
                      .msg_iovlen = 1,
                      .msg_control = control,
                      .msg_controllen = sizeof control,
                      .msg_flags = 0};
    cmsghdr* header = CMSG_FIRSTHDR(&message);
    header->cmsg_level = IPPROTO_IP;
    header->cmsg_type = IP_PKTINFO;
    header->cmsg_len = CMSG_LEN(sizeof(in_pktinfo));
    const in_pktinfo way = {.ipi_ifindex = 0, .ipi_spec_dst = source, .ipi_addr = {}};
    std::memcpy(CMSG_DATA(header), &way, sizeof way);
    return sendmsg(descriptor, &message, 0) >= 0;
}

}  // namespace

PlSocket::~PlSocket() {
    if (descriptor_ >= 0) close(descriptor_);
}

PlAddress PlSocket::LocalAddress() const {
    SystemAddress address;
    getsockname(descriptor_, address.Raw(), &address.size);
    return address.Ours();
}

PlDatagramSocket PlDatagramSocket::OpenUdp(PlAddress local) {
    PlDatagramSocket udp(socket(AF_INET, SOCK_DGRAM | kNeverWaits, 0));
    SetOption(udp.descriptor_, SO_BROADCAST, 1);
    SetOption(udp.descriptor_, SO_RCVBUF, kReceiveBufferBytes);
    return Bind(udp.descriptor_, local) ? std::move(udp) : PlDatagramSocket();
}

PlDatagramSocket PlDatagramSocket::OpenBroadcasts(PlAddress local) {
    PlDatagramSocket udp(socket(AF_INET, SOCK_DGRAM | kNeverWaits, 0));
    const std::string card = CardOf(local.ip);
    setsockopt(udp.descriptor_, SOL_SOCKET, SO_BINDTODEVICE, card.data(), static_cast<socklen_t>(card.size()));
    return Bind(udp.descriptor_, {kPlBroadcast, local.port}) ? std::move(udp) : PlDatagramSocket();
}

bool PlDatagramSocket::HearsNetworkOf(uint32_t ip) const {
    char own[IFNAMSIZ] = {};
    socklen_t size = sizeof own;
    getsockopt(descriptor_, SOL_SOCKET, SO_BINDTODEVICE, own, &size);  // stays empty when that card has gone
    const std::string card = CardOf(ip);
    return *this && (card.empty() || card == own);
}

PlDatagramSocket PlDatagramSocket::OpenEcho() {
    return PlDatagramSocket(socket(AF_INET, SOCK_DGRAM | kNeverWaits, IPPROTO_ICMP));
}

bool PlDatagramSocket::Send(PlAddress to, std::span<const uint8_t> bytes) const {
    SystemAddress address(to);
    if (to.ip == kPlBroadcast && LocalAddress().ip == 0) {
        // Left to itself the system takes the network of its router alone, and none where there is no router.
        bool sent = false;
        for (const in_addr source : BroadcastingAddresses()) sent |= SendFrom(source, descriptor_, address, bytes);
        return sent;
    }
    return sendto(descriptor_, bytes.data(), bytes.size(), 0, address.Raw(), address.size) >= 0;
}

std::optional<PlDatagram> PlDatagramSocket::Receive(std::span<uint8_t> buffer) const {
    SystemAddress from;
    const ssize_t size = recvfrom(descriptor_, buffer.data(), buffer.size(), 0, from.Raw(), &from.size);
    if (size < 0) return std::nullopt;
    return PlDatagram{from.Ours(), buffer.first(static_cast<size_t>(size))};
}

// A peer whose line has broken says no word, and would stay for ever: the system asks him now and then.
PlStream::PlStream(int descriptor, PlAddress peer) : PlSocket(descriptor), peer_(peer), state_(PlStreamState::kOpen) {
    SetOption(descriptor, SO_KEEPALIVE, 1);
    SetOption(descriptor, TCP_KEEPIDLE, kSecondsBetweenQuestions, IPPROTO_TCP);
    SetOption(descriptor, TCP_KEEPINTVL, kSecondsBetweenQuestions, IPPROTO_TCP);
    SetOption(descriptor, TCP_USER_TIMEOUT, kMostSilenceMs, IPPROTO_TCP);
}

PlStream PlStream::Connect(PlAddress to) {
    PlStream stream(socket(AF_INET, SOCK_STREAM | kNeverWaits, 0), to);
    SystemAddress address(to);
    if (connect(stream.descriptor_, address.Raw(), address.size) == 0) return stream;
    stream.error_ = errno;
    stream.state_ = stream.error_ == EINPROGRESS ? PlStreamState::kConnecting : PlStreamState::kFailed;
    return stream;
}

PlStreamState PlStream::State() {
    pollfd writable = {descriptor_, POLLOUT, 0};
    if (state_ == PlStreamState::kConnecting && poll(&writable, 1, 0) > 0) {
        socklen_t size = sizeof error_;
        getsockopt(descriptor_, SOL_SOCKET, SO_ERROR, &error_, &size);
        state_ = error_ == 0 ? PlStreamState::kOpen : PlStreamState::kFailed;
    }
    return state_;
}

size_t PlStream::Send(std::span<const uint8_t> bytes) {
    if (State() != PlStreamState::kOpen) return 0;
    return Outcome(send(descriptor_, bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

size_t PlStream::Receive(std::span<uint8_t> buffer) {
    if (State() != PlStreamState::kOpen || buffer.empty()) return 0;
    const ssize_t size = recv(descriptor_, buffer.data(), buffer.size(), 0);
    if (size == 0) state_ = PlStreamState::kClosedByPeer;
    return Outcome(size);
}

size_t PlStream::Outcome(ptrdiff_t result) {
    if (result >= 0) return static_cast<size_t>(result);
    if (errno != EAGAIN && errno != EINTR) {
        error_ = errno;
        state_ = PlStreamState::kFailed;
    }
    return 0;
}

PlListener PlListener::Open(PlAddress local) {
    PlListener listener(socket(AF_INET, SOCK_STREAM | kNeverWaits, 0));
    SetOption(listener.descriptor_, SO_REUSEADDR, 1);  // a server that is restarted gets its port back at once
    const bool listens = Bind(listener.descriptor_, local) && listen(listener.descriptor_, kBacklog) == 0;
    return listens ? std::move(listener) : PlListener();
}

std::optional<PlStream> PlListener::Accept() const {
    SystemAddress from;
    const int descriptor = accept4(descriptor_, from.Raw(), &from.size, kNeverWaits);
    if (descriptor < 0) return std::nullopt;
    return PlStream(descriptor, from.Ours());
}
