// ai/node_file.cpp
#include "ai/node_file.h"

#include <algorithm>

namespace {

template <typename Row>
void ReadTable(ByteReader& in, uint32_t count, std::vector<Row>& table) {
    for (ByteReader rows(in.Take(size_t{count} * sizeof(Row))); rows.Left() > 0;) table.push_back(rows.Read<Row>());
}

bool IsTree(const NodeGraph& graph) {
    std::vector<bool> has_parent(graph.tree.size());
    const auto adopt = [&](uint16_t child) {
        if (child == 0 || child >= has_parent.size() || has_parent[child]) return false;
        has_parent[child] = true;
        return true;
    };
    return std::ranges::all_of(graph.tree, [&](const NodeTreeCell& cell) {
        if (cell.axis == SplitAxis::kLeaf) return size_t{cell.first_leaf} + cell.leaf_count <= graph.leaves.size();
        return cell.axis <= SplitAxis::kZ && adopt(cell.below) && adopt(cell.above);
    });
}

bool IsSound(const NodeGraph& graph) {
    const auto is_node = [&](uint32_t node) { return node < graph.positions.size(); };
    const auto has_links = [&](NodeLinkRange range) {
        return uint64_t{range.first} + range.count <= graph.links.size();
    };
    return std::ranges::all_of(graph.links, is_node) && std::ranges::all_of(graph.leaves, is_node) &&
           std::ranges::all_of(graph.link_ranges, has_links) && IsTree(graph);
}

}  // namespace

std::optional<NodeGraph> ainode_ReadFile(ByteSpan file) {
    ByteReader in(file);
    if (AsText(in.Take(kNodeFileMagic.size())) != kNodeFileMagic) return std::nullopt;
    const uint32_t nodes = in.U32(), links = in.U32(), cells = in.U32(), leaves = in.U32();

    NodeGraph graph;
    ReadTable(in, nodes, graph.flags);
    ReadTable(in, nodes, graph.positions);
    ReadTable(in, nodes, graph.link_ranges);
    ReadTable(in, links, graph.links);
    ReadTable(in, cells, graph.tree);
    ReadTable(in, leaves, graph.leaves);
    if (!in.Ok() || !IsSound(graph)) return std::nullopt;
    return graph;
}
