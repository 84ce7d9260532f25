// netgame/own_track.cpp
#include "netgame/own_track.h"

#include <algorithm>
#include <utility>

#include "core/math/geometry.h"
#include "netgame/net_game.h"

FixVec3 OwnTrack::NearestTo(FixVec3 told, FixVec3 now, int32_t strays) {
    constexpr size_t kTicksUntilTheHostFollows = 20;
    const size_t late = kTicksUntilTheHostFollows + net_RoundTripTicks();
    const size_t heard_at = std::exchange(heard_at_, ticks_);
    if (ticks_ - heard_at > late) silence_ = {heard_at, ticks_};
    const bool just_back = ticks_ - silence_.end < late;
    if (just_back && math_Distance(told, now) < strays) return told;
    // In a silence the host may have stopped anywhere on his way, and it stays there until it hears him again.
    const size_t tellable = just_back ? ticks_ - silence_.begin : late;
    const size_t known = std::min({tellable, ticks_, places_.size()});
    FixVec3 nearest = now;
    for (size_t ago = 1; ago <= known; ++ago) {
        const FixVec3 place = places_[(ticks_ - ago) % places_.size()];
        if (math_Distance(place, told) < math_Distance(nearest, told)) nearest = place;
    }
    return nearest;
}
