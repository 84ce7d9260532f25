// tests/support/forger.cpp
#include "tests/support/forger.h"

#include <algorithm>

namespace {

constexpr size_t kBlockHead = 6;  // and then u16 length

// Handles, counts and numbers at the edge of what is allowed.
constexpr uint32_t kLikelyTrouble[] = {0,      1,      2,      0xFF,       0xFFFF,     0x7F,      0x80,
                                       0x1000, 0x1001, 0x2000, 0x3000,     0x4000,     0x7FFF,    0x8000,
                                       0xFFFE, 0x0005, 0x1005, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF};

}  // namespace

void Forger::Forge(std::vector<uint8_t>& datagram, bool upwards) {
    const std::optional<TarnHead> head = tarn_ReadHead(datagram);
    if (!head) return;
    if (head->kind == TarnKind::kJoin) {
        std::vector<uint8_t> copy = datagram;
        if (const auto payload = tarn_Unseal(copy)) key_ = tarn_ReadFields<TarnJoin>(*payload).hello.Key();
        newest_ = {};
    }
    const int one_in = upwards ? up : down;
    if (one_in == 0 || (head->kind != TarnKind::kData && head->kind != TarnKind::kPing)) return;

    uint32_t& newest = newest_[upwards];
    const uint32_t sequence = newest + static_cast<int16_t>(head->sequence - newest);
    newest = std::max(newest, sequence);
    std::vector<uint8_t> copy = datagram;
    if (const auto payload = tarn_Unseal(copy, {key_, sequence}))
        datagram = tarn_Seal(*head, ForgePayload(*payload, one_in), {key_, sequence});
}

std::vector<uint8_t> Forger::ForgePayload(ByteSpan payload, int one_in) {
    std::vector<uint8_t> result;
    for (ByteReader in(payload); in.Left() > 0;) {
        const ByteSpan head = in.Take(kBlockHead);
        const ByteSpan told = in.Take(in.U16());
        std::vector<uint8_t> body(told.begin(), told.end());
        if (random_() % one_in == 0) Spoil(body);
        result.insert(result.end(), head.begin(), head.end());
        result.push_back(static_cast<uint8_t>(body.size()));
        result.push_back(static_cast<uint8_t>(body.size() >> 8));
        result.insert(result.end(), body.begin(), body.end());
    }
    return result;
}

void Forger::Spoil(std::vector<uint8_t>& body) {
    ++forged;
    if (body.empty()) return;
    if (random_() % 8 == 0) return body.resize(random_() % body.size());
    for (int changes = 1 + static_cast<int>(random_() % 4); changes > 0; --changes) {
        const size_t at = random_() % body.size();
        const size_t width = std::min<size_t>(size_t{1} << random_() % 3, body.size() - at);
        const uint32_t value = random_() % 4 ? kLikelyTrouble[random_() % std::size(kLikelyTrouble)]
                                             : static_cast<uint32_t>(random_() * 2);
        for (size_t i = 0; i < width; ++i) body[at + i] = static_cast<uint8_t>(value >> 8 * i);
    }
}
