// netgame/own_track.cpp
#include "netgame/own_track.h"

#include <algorithm>

#include "core/math/geometry.h"
#include "netgame/net_game.h"

FixVec3 OwnTrack::NearestTo(FixVec3 told, FixVec3 now) const {
    constexpr size_t kTicksUntilTheHostFollows = 20;
    const size_t known = std::min({kTicksUntilTheHostFollows + net_RoundTripTicks(), ticks_, places_.size()});
    FixVec3 nearest = now;
    for (size_t ago = 1; ago <= known; ++ago) {
        const FixVec3 place = places_[(ticks_ - ago) % places_.size()];
        if (math_Distance(place, told) < math_Distance(nearest, told)) nearest = place;
    }
    return nearest;
}
