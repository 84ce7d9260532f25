// tools/node_file_writer.cpp
#include "tools/node_file_writer.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <stdexcept>

#include "ai/node_file.h"

namespace {

constexpr uint8_t kUsableByAll = 0xFF;

// A search sees only the cells within 10 m of its point. Large leaves keep a lonely point from missing the nearest way.
constexpr size_t kMostNodesInLeaf = 64;

void Link(NodeGraph& graph, const std::vector<Walkway>& ways) {
    std::vector<std::set<uint32_t>> neighbours;
    const auto node_at = [&](FixVec3 place) {
        const auto node = static_cast<uint32_t>(std::ranges::find(graph.positions, place) - graph.positions.begin());
        if (node == graph.positions.size()) graph.positions.push_back(place);
        neighbours.resize(graph.positions.size());
        return node;
    };
    for (const Walkway& way : ways) {
        for (size_t i = 0; i < way.size(); ++i) {
            const uint32_t from = node_at(way[i > 0 ? i - 1 : 0]), to = node_at(way[i]);
            if (from == to) continue;
            neighbours[from].insert(to);
            neighbours[to].insert(from);
        }
    }
    for (const std::set<uint32_t>& linked : neighbours) {
        graph.link_ranges.push_back({static_cast<uint32_t>(graph.links.size()), static_cast<uint32_t>(linked.size())});
        graph.links.insert(graph.links.end(), linked.begin(), linked.end());
    }
}

// Halves those leaf entries along their longer side until they are few, and answers their cell.
uint16_t Split(NodeGraph& graph, std::span<uint32_t> nodes) {
    const auto index = static_cast<uint16_t>(graph.tree.size());
    graph.tree.push_back({.first_leaf = static_cast<uint16_t>(nodes.data() - graph.leaves.data()),
                          .leaf_count = static_cast<uint16_t>(nodes.size())});
    if (nodes.size() <= kMostNodesInLeaf) return index;

    const auto along = [&](SplitAxis axis) {
        return [&graph, axis](uint32_t node) { return ainode_Along(axis, graph.positions[node]); };
    };
    const auto extent = [&](SplitAxis axis) {
        const auto [least, most] = std::ranges::minmax(nodes, {}, along(axis));
        return int64_t{along(axis)(most)} - along(axis)(least);
    };
    const SplitAxis axis = extent(SplitAxis::kX) >= extent(SplitAxis::kY) ? SplitAxis::kX : SplitAxis::kY;
    std::ranges::stable_sort(nodes, {}, along(axis));
    const int32_t split = along(axis)(nodes[nodes.size() / 2]);
    const size_t below = std::ranges::lower_bound(nodes, split, {}, along(axis)) - nodes.begin();
    if (below == 0) return index;

    const NodeTreeCell cell = {axis, split, Split(graph, nodes.first(below)), Split(graph, nodes.subspan(below))};
    graph.tree[index] = cell;
    return index;
}

}  // namespace

Bytes EncodeNodeFile(const std::vector<Walkway>& ways) {
    NodeGraph graph;
    Link(graph, ways);
    if (graph.positions.size() > INT16_MAX) throw std::runtime_error("the ways have too many places");
    graph.flags.assign(graph.positions.size(), kUsableByAll);
    graph.leaves.resize(graph.positions.size());
    std::iota(graph.leaves.begin(), graph.leaves.end(), 0);
    Split(graph, graph.leaves);

    ByteWriter out;
    const auto write = [&](const auto& table) {
        for (const auto& row : table) out.Write(row);
    };
    out.Text(kNodeFileMagic);
    for (const size_t count : {graph.flags.size(), graph.links.size(), graph.tree.size(), graph.leaves.size()})
        out.U32(count);
    write(graph.flags);
    write(graph.positions);
    write(graph.link_ranges);
    write(graph.links);
    write(graph.tree);
    write(graph.leaves);
    return out.bytes;
}
