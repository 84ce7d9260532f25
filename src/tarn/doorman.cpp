// tarn/doorman.cpp
#include "tarn/doorman.h"

#include <algorithm>

namespace {

constexpr int kHearingsPerSecond = 10;
constexpr uint32_t kPeriodMs = 16000;  // a challenge holds in its own period and the next
constexpr size_t kMostResults = 4096;

}  // namespace

TarnDoorman::TarnDoorman() : secret_{pl_RandomSecret(), pl_RandomSecret()} {}

uint64_t TarnDoorman::Hash(PlAddress from, uint64_t nonce, uint32_t period) const {
    std::array<uint8_t, 18> buffer;
    BoundedWriter out(buffer);
    TarnFieldWriter{out}(from.ip, from.port, nonce, period);
    return pl_KeyedHash(secret_, buffer);
}

void TarnDoorman::Advance(uint32_t now) {
    const uint32_t periods = (now - period_start_) / kPeriodMs;
    period_ += periods;
    period_start_ += periods * kPeriodMs;
    while (!results_.empty() && period_ - results_.front().period > 1) results_.pop_front();
}

TarnHello TarnDoorman::Challenge(PlAddress from, uint64_t nonce, uint32_t now) {
    Advance(now);
    return {nonce, Hash(from, nonce, period_)};
}

bool TarnDoorman::MayJoin(PlAddress from, const TarnHello& hello, uint32_t now) {
    Advance(now);
    if (hello.challenge != Hash(from, hello.nonce, period_) && hello.challenge != Hash(from, hello.nonce, period_ - 1))
        return false;
    Caller& caller = callers_[Hash({from.ip}, 0, 0) % callers_.size()];
    if (caller.ip != from.ip || now - caller.since >= 1000) caller = {from.ip, now};
    return ++caller.hearings <= kHearingsPerSecond;
}

const std::vector<uint8_t>* TarnDoorman::EarlierResult(const TarnHello& hello) const {
    const auto found = std::ranges::find(results_, hello.challenge, &Result::challenge);
    return found == results_.end() ? nullptr : &found->datagram;
}

void TarnDoorman::KeepResult(const TarnHello& hello, std::vector<uint8_t> datagram) {
    if (results_.size() == kMostResults) results_.pop_front();
    results_.push_back({hello.challenge, period_, std::move(datagram)});
}
