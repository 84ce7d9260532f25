// netgame/capture_progress.h
//
// How far the points that are being taken over have got. The host keeps the table and its clients a copy.
#pragma once

#include <array>
#include <cstdint>

#include "core/types.h"

struct DCB;

struct ProgressBar {
    int32_t value, start, total, rate;
    bool active;
};

struct ProgressEntry {
    DCB* object;
    int8_t owner_team;
    int8_t team;  // who is taking it
    ProgressBar takeover;
    ProgressBar camp;
};

inline std::array<ProgressEntry, 128> CaptureProgress = {};  // free where there is no object

// Null when there is none.
ProgressEntry* obj_FindProgressEntry(const DCB& object);
ProgressEntry* obj_NearestProgressEntry(FixVec3 pos, uint32_t filter);
