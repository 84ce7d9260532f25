// server/allowance.h
//
// What a player may do only so often, however his machine hurries. Each deed has a cost, which time pays back, one for
// one; he may be some ahead, for a slow line brings several deeds at once.
#pragma once

#include <algorithm>
#include <cstdint>

#include "session/session.h"

class Allowance {
public:
    // False when he is more than `most_ahead` ahead already. It costs him nothing then. Time is in ticks, unless the
    // caller counts something else.
    bool Spend(int32_t cost, int32_t most_ahead, uint32_t now = gameTick) {
        const auto passed = static_cast<int32_t>(std::min<uint32_t>(now - last_, INT32_MAX));
        last_ = now;
        ahead_ = std::max(ahead_ - passed, 0);
        if (ahead_ > most_ahead) return false;
        ahead_ += cost;
        return true;
    }

private:
    int32_t ahead_ = 0;
    uint32_t last_ = 0;
};
