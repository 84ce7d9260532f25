// A host and a searcher in a network that only this process is in.
#include <gtest/gtest.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <netinet/in.h>
#include <sched.h>
#include <sys/ioctl.h>

#include <array>
#include <cstring>

#include "tarn/tarn_np_manager.h"

namespace {

constexpr PlAddress kPlace = {0x0A090807, 32768};

struct Vpn : testing::Test {
    bool EnterOwnNetwork() {
        if (unshare(CLONE_NEWNET) != 0 && unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) return false;
        control = socket(AF_INET, SOCK_DGRAM, 0);
        return SetFlags("lo", IFF_UP);  // over which a machine talks to itself
    }

    bool SetFlags(const char* card, short flags) const {
        ifreq request = {};
        std::strcpy(request.ifr_name, card);
        request.ifr_flags = flags;
        return ioctl(control, SIOCSIFFLAGS, &request) == 0;
    }

    // Each time a new card, though with the same name and address.
    bool Connect() const {
        const sockaddr_in address = {AF_INET, 0, {htonl(kPlace.ip)}, {}};
        ifreq request = {};
        std::strcpy(request.ifr_name, "vpn");
        std::memcpy(&request.ifr_addr, &address, sizeof address);
        return ioctl(control, SIOCBRADDBR, "vpn") == 0 && ioctl(control, SIOCSIFADDR, &request) == 0 &&
               SetFlags("vpn", IFF_UP);
    }

    void Disconnect() const {
        SetFlags("vpn", 0);
        ioctl(control, SIOCBRDELBR, "vpn");
    }

    int control = -1;
};

TEST_F(Vpn, AHostThatServesItAloneIsFoundAgainAfterItHasConnectedAnew) {
    if (!EnterOwnNetwork() || !Connect()) GTEST_SKIP() << "the system lets nobody make networks";
    TarnNPManager host, client;
    ASSERT_TRUE(host.OpenSocket({&kPlace, 1}) && client.OpenSocket(std::array{PlAddress()}));
    host.StartHosting({[] { return TarnSessionRecord(); }});
    uint32_t now = 0;
    for (const char* when : {"before", "after"}) {
        client.enumerator.ClearSessions();
        client.enumerator.Start({{kPlBroadcast, kPlace.port}});
        for (int seconds = 0; seconds < 12; ++seconds, now += 1000) {
            client.Pump(now);
            host.Pump(now);
        }
        client.Pump(now);
        EXPECT_EQ(client.enumerator.Sessions().size(), 1u) << when;
        Disconnect();
        ASSERT_TRUE(Connect());
    }
}

}  // namespace
