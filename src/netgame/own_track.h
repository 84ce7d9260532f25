// netgame/own_track.h
//
// Where this machine's player has been, on foot or at a wheel. The host's word of him is as old as the line is long:
// where he has been since, the host will follow.
#pragma once

#include <array>
#include <cstddef>

#include "core/types.h"

class OwnTrack {
public:
    void Note(FixVec3 place) { places_[ticks_++ % places_.size()] = place; }  // once a tick

    // Of `now` and the places that the host may still tell of, the nearest to what it tells.
    FixVec3 NearestTo(FixVec3 told, FixVec3 now) const;

private:
    std::array<FixVec3, 128> places_ = {};
    size_t ticks_ = 0;
};
