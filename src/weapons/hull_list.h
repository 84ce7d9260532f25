// weapons/hull_list.h
//
// The objects that have a collision hull.
#pragma once

#include <span>
#include <vector>

struct DCB;

struct HullListState {
    std::vector<DCB*> objects;  // those that never move come first
    size_t static_count = 0;

    std::span<DCB* const> Statics() const { return std::span(objects).first(static_count); }
};

inline HullListState HullList;
