// ai/path.h
//
// The way round walls and through doors. A mission may come with a node file, a graph of places where a soldier can
// walk; a path is a chain of its nodes, which its user follows one by one. Without the file there are no paths, and
// soldiers walk straight.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/types.h"

struct DCB;

inline constexpr int kMaxPathNodes = 50;

enum class PathResult { kFound, kNoGraph, kNoWay };

// Plain data: all zero is the empty path.
struct _AIPath {
    FixVec3 start;  // the node that the chain leaves out
    int32_t count;
    int32_t current;  // the user counts it up as he reaches the nodes
    std::array<uint32_t, kMaxPathNodes> nodes;

    // The chain from the node nearest to `from`, which is left out, to that nearest to `to`; of a longer one its
    // beginning. Both must be within 20 m and in sight of their points, and have a bit of `mask`, which the nodes
    // between need not. The path is empty unless kFound, and also when both are one node. Modes are 0 to 3, and all
    // search alike.
    PathResult FindPath(FixVec3 from, FixVec3 to, uint8_t mask, int mode = 0);

    // The same out of the building that he is in: to the node from which he can set out for `to`, however far that is.
    PathResult FindWayOut(const DCB& walker, FixVec3 from, FixVec3 to, uint8_t mask);

    // Nothing when the path is empty or walked.
    std::optional<FixVec3> GetCurrentNodePos() const;

private:
    PathResult Take(uint32_t first, uint32_t last);
};

// Reads the node file that goes with that mission file, if there is one. False when it is damaged; the mission then
// has no graph.
bool ainode_Load(std::string_view mission_file);
void ainode_Free();

struct NearNode {
    uint32_t node;
    int32_t distance;
};

// Fills `found` with nodes within 20 m that have a bit of `mask`, the nearest first, and answers how many.
int ainode_Nearest(FixVec3 point, uint8_t mask, std::span<NearNode> found, bool in_sight_only);
