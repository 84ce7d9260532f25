// ai/node_file.h
//
// The node file of a mission, ".ain": a header, then the tables of NodeGraph in their order. Beside the graph it holds
// a k-d tree, by which the nodes near a point are found.
#pragma once

#include <optional>
#include <vector>

#include "core/byte_reader.h"
#include "core/types.h"

inline constexpr std::string_view kNodeFileMagic = "AIN3";  // then the counts of nodes, links, cells and leaf entries

struct NodeLinkRange {
    uint32_t first, count;
};

enum class SplitAxis : uint32_t { kLeaf, kX, kY, kZ };

constexpr int32_t ainode_Along(SplitAxis axis, FixVec3 point) {
    return axis == SplitAxis::kX ? point.x : axis == SplitAxis::kY ? point.y : point.z;
}

struct NodeTreeCell {
    SplitAxis axis;
    int32_t split;
    uint16_t below, above;  // cells; a point at the split lies above
    uint16_t first_leaf, leaf_count;
};
static_assert(sizeof(NodeTreeCell) == 16);

struct NodeGraph {
    std::vector<uint8_t> flags;  // by node, like the next two: searches with one of these bits may use it
    std::vector<FixVec3> positions;
    std::vector<NodeLinkRange> link_ranges;
    std::vector<uint32_t> links;     // nodes
    std::vector<NodeTreeCell> tree;  // the root first
    std::vector<uint32_t> leaves;    // nodes

    std::span<const uint32_t> LinksOf(uint32_t node) const {
        return std::span(links).subspan(link_ranges[node].first, link_ranges[node].count);
    }
};

// Nothing unless the file is whole, every index is within its table, and the tree is a tree.
std::optional<NodeGraph> ainode_ReadFile(ByteSpan file);
