// tests/support/lossy_relay.cpp
#include "tests/support/lossy_relay.h"

#include <algorithm>
#include <array>

LossyRelay::LossyRelay(PlAddress host, const LineQuality& line) : quality(line), host_(host) {}

// Takes in all that waits before it sends, so without delay and jitter a datagram leaves in the
// same call.
void LossyRelay::Pump(uint32_t now) {
    std::array<uint8_t, 65536> buffer;
    while (const std::optional<PlDatagram> datagram = socket_.Receive(buffer)) {
        std::vector<uint8_t> bytes(datagram->bytes.begin(), datagram->bytes.end());
        longest_datagram = std::max(longest_datagram, bytes.size());
        const bool upwards = datagram->from != host_;
        if (upwards) {
            client_ = datagram->from;
            // Kept before the callback and the damage, thus as the client sent it.
            from_client.push_back(bytes);
        }
        if (on_datagram) on_datagram(bytes, upwards);
        // The mask is 1 to 255, never 0, so the byte really changes.
        if (!bytes.empty() && Chance(quality.damaged_percent)) bytes[random_() % bytes.size()] ^= 1 + random_() % 255;
        // Each copy draws its own jitter, so a double can arrive apart.
        for (int copies = Chance(quality.lost_percent) ? 0 : 1 + Chance(quality.doubled_percent); copies > 0;
             --copies) {
            const auto jitter = static_cast<uint32_t>(random_() % (quality.jitter_ms + 1));
            held_.push_back({upwards ? host_ : client_, bytes, now + quality.delay_ms + jitter});
        }
    }
    std::erase_if(held_, [&](const Held& held) {
        // The signed difference survives the clock's wrap: now 5 and due 0xFFFFFFFB give 10, which
        // is due.
        const bool due = static_cast<int32_t>(now - held.due) >= 0;
        if (due) socket_.Send(held.to, held.bytes);
        return due;
    });
}
