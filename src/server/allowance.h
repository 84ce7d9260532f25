// server/allowance.h
//
// What a player may do only so often, however his machine hurries. Each deed costs ticks, which pass by themselves; he
// may be some ahead, for a slow line brings several deeds at once.
#pragma once

#include <algorithm>
#include <cstdint>

#include "session/session.h"

class Allowance {
public:
    // False when he is more than `most_ahead` ticks ahead already. It costs him nothing then.
    bool Spend(int32_t ticks, int32_t most_ahead) {
        const auto passed = static_cast<int32_t>(std::min<uint32_t>(gameTick - last_tick_, INT32_MAX));
        last_tick_ = gameTick;
        ahead_ = std::max(ahead_ - passed, 0);
        if (ahead_ > most_ahead) return false;
        ahead_ += ticks;
        return true;
    }

private:
    int32_t ahead_ = 0;
    uint32_t last_tick_ = 0;
};
