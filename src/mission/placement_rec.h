// mission/placement_rec.h
//
// What the mission says about an object whose item has "Aidata".
#pragma once

#include <cstdint>

struct PlacementRec {
    uint32_t record_flags;
};

inline uint32_t placement_RecordFlags(const PlacementRec* record) { return record ? record->record_flags : 0; }
