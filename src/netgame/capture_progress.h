// netgame/capture_progress.h
//
// How far the points that are being taken over have got. The host keeps the table and its clients a copy.
#pragma once

#include <array>
#include <cstdint>

#include "core/types.h"

struct DCB;

struct ProgressBar {
    int32_t value, start, total, rate;  // it grows by `rate` in each tick; `start` is what the host last said
    bool active;

    void Fields(auto& io) { io(value, start, total, rate, active); }
    bool operator==(const ProgressBar&) const = default;
};

struct ProgressEntry {
    DCB* object;
    int8_t owner_team;
    int8_t team;  // the owner, while there is a camp to destroy; then who is taking it
    ProgressBar takeover;
    ProgressBar camp;

    bool operator==(const ProgressEntry&) const = default;
};

inline std::array<ProgressEntry, 128> CaptureProgress = {};  // free where there is no object

// The point is being freed.
void obj_ForgetProgress(const DCB& object);

// Null when there is none.
ProgressEntry* obj_FindProgressEntry(const DCB& object);

// Of the points in whose zone that is; and of those that are being taken, however far away, if they are wanted too.
ProgressEntry* obj_NearestProgressEntry(FixVec3 pos, bool with_takeovers);

// A client lets the bars grow between the host's words.
void obj_AdvanceProgress();

// The point is that team's from now on. Who has won or lost it hears so.
void obj_TakeOver(DCB& point, int8_t team);
