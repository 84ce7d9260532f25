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

    // Of `now` and the places that the host may still tell of, the nearest to what its word, which has just come,
    // tells. In a silence the host may have moved him on by `strays`, to where he never was; it comes back from there.
    FixVec3 NearestTo(FixVec3 told, FixVec3 now, int32_t strays = 0);

private:
    std::array<FixVec3, 2048> places_ = {};  // since before the longest silence that a line survives
    size_t ticks_ = 0;
    size_t heard_at_ = 0;
    struct {
        size_t begin = 0, end = 0;
    } silence_;  // the last
};
