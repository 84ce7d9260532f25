// ai/path.cpp
#include "ai/path.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "ai/node_file.h"
#include "core/files/file.h"
#include "core/math/geometry.h"
#include "core/text/strings.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr int32_t kSearchReach = 10 * kFixOne;
constexpr int32_t kSightLift = kFixOne / 4;
constexpr int32_t kFarthestNode = 20 * kFixOne;  // a small graph must not draw soldiers from all over the map
constexpr int32_t kFirstSteps = 5 * kFixOne;
constexpr int kModes = 4;

struct OpenEntry {
    uint32_t node;
    uint32_t came_from;  // an earlier entry
};

struct _AINode {
    NodeGraph graph;

    // What a search works with. A node was visited when its stamp is the search's, so nothing needs clearing.
    std::vector<uint64_t> stamps;
    uint64_t search = 0;
    std::vector<OpenEntry> entries;
    std::vector<uint32_t> open;  // entries, as a heap

    uint32_t PopOpen();
    std::optional<std::vector<uint32_t>> GetPath(uint32_t start, uint32_t goal);
    std::optional<uint32_t> NearestToSetOut(const DCB& walker, uint32_t start, FixVec3 to);
};

_AINode g_nodes;

// No entry weighs more than another, so it is the shape of the heap that decides which way is found: the gap at the top
// sinks along the second children, and the last entry fills it.
uint32_t _AINode::PopOpen() {
    const uint32_t top = open.front();
    const uint32_t last = open.back();
    open.pop_back();
    if (open.empty()) return top;

    size_t gap = 0;
    while (2 * gap + 1 < open.size()) {
        const size_t child = std::min(2 * gap + 2, open.size() - 1);
        open[gap] = open[child];
        gap = child;
    }
    open[gap] = last;
    return top;
}

// From the node after the start to the goal.
std::optional<std::vector<uint32_t>> _AINode::GetPath(uint32_t start, uint32_t goal) {
    stamps.resize(graph.positions.size());
    ++search;
    entries = {{start, 0}};
    open = {0};
    while (!open.empty()) {
        const uint32_t entry = PopOpen();
        const uint32_t node = entries[entry].node;
        if (stamps[node] == search) continue;
        if (node == goal) {
            std::vector<uint32_t> chain;
            for (uint32_t at = entry; at != 0; at = entries[at].came_from) chain.push_back(entries[at].node);
            std::ranges::reverse(chain);
            return chain;
        }
        stamps[node] = search;
        for (const uint32_t next : graph.LinksOf(node)) {
            if (stamps[next] == search) continue;
            open.push_back(static_cast<uint32_t>(entries.size()));
            entries.push_back({next, entry});
        }
    }
    return std::nullopt;
}

// No wall stands in the way of the first steps.
bool CanSetOut(const DCB& walker, FixVec3 from, FixVec3 to) {
    const FixVec3 hip = from + FixVec3{0, 0, kFixOne / 2};
    return los_TraceObject({hip, &walker}, {hip + math_AlongYaw(math_Bearing(to - from), kFirstSteps)}, kSightLift,
                           true);
}

// Of those that can be reached from the start.
std::optional<uint32_t> _AINode::NearestToSetOut(const DCB& walker, uint32_t start, FixVec3 to) {
    stamps.resize(graph.positions.size());
    stamps[start] = ++search;
    std::optional<uint32_t> nearest;
    int32_t least = INT32_MAX;
    for (std::vector<uint32_t> waiting = {start}; !waiting.empty();) {
        const uint32_t node = waiting.back();
        waiting.pop_back();
        const FixVec3 place = graph.positions[node];
        if (const int32_t distance = math_Distance(place, to); distance < least && CanSetOut(walker, place, to)) {
            least = distance;
            nearest = node;
        }
        for (const uint32_t next : graph.LinksOf(node)) {
            if (std::exchange(stamps[next], search) != search) waiting.push_back(next);
        }
    }
    return nearest;
}

// The smallest part of the tree that holds all within reach of the point.
uint16_t BranchAround(FixVec3 point) {
    for (uint16_t index = 0;;) {
        const NodeTreeCell& cell = g_nodes.graph.tree[index];
        if (cell.axis == SplitAxis::kLeaf) return index;
        const int64_t offset = int64_t{ainode_Along(cell.axis, point)} - cell.split;
        if (offset + kSearchReach >= 0 && offset - kSearchReach < 0) return index;
        index = offset < 0 ? cell.below : cell.above;
    }
}

template <typename Visit>
void ForEachNodeUnder(uint16_t branch, Visit visit) {
    const NodeGraph& graph = g_nodes.graph;
    for (std::vector<uint16_t> waiting = {branch}; !waiting.empty();) {
        const NodeTreeCell& cell = graph.tree[waiting.back()];
        waiting.pop_back();
        if (cell.axis != SplitAxis::kLeaf) {
            waiting.insert(waiting.end(), {cell.above, cell.below});
            continue;
        }
        for (const uint32_t node : std::span(graph.leaves).subspan(cell.first_leaf, cell.leaf_count)) visit(node);
    }
}

std::optional<uint32_t> NodeInSightOf(FixVec3 point, uint8_t mask) {
    NearNode nearest;
    return ainode_Nearest(point, mask, {&nearest, 1}, true) > 0 ? std::optional(nearest.node) : std::nullopt;
}

}  // namespace

PathResult _AIPath::FindPath(FixVec3 from, FixVec3 to, uint8_t mask, int mode) {
    count = current = 0;
    if (g_nodes.graph.tree.empty()) return PathResult::kNoGraph;
    const std::optional<uint32_t> first = NodeInSightOf(from, mask);
    const std::optional<uint32_t> last = first ? NodeInSightOf(to, mask) : std::nullopt;
    return last && mode >= 0 && mode < kModes ? Take(*first, *last) : PathResult::kNoWay;
}

PathResult _AIPath::FindWayOut(const DCB& walker, FixVec3 from, FixVec3 to, uint8_t mask) {
    count = current = 0;
    if (g_nodes.graph.tree.empty()) return PathResult::kNoGraph;
    const std::optional<uint32_t> first = NodeInSightOf(from, mask);
    const std::optional<uint32_t> last = first ? g_nodes.NearestToSetOut(walker, *first, to) : std::nullopt;
    return last ? Take(*first, *last) : PathResult::kNoWay;
}

PathResult _AIPath::Take(uint32_t first, uint32_t last) {
    const auto chain = g_nodes.GetPath(first, last);
    if (!chain) return PathResult::kNoWay;
    start = g_nodes.graph.positions[first];
    count = static_cast<int32_t>(std::min(chain->size(), nodes.size()));
    std::copy_n(chain->begin(), count, nodes.begin());
    return PathResult::kFound;
}

std::optional<FixVec3> _AIPath::GetCurrentNodePos() const {
    if (current < 0 || current >= count || nodes[current] >= g_nodes.graph.positions.size()) return std::nullopt;
    return g_nodes.graph.positions[nodes[current]];
}

bool ainode_Load(std::string_view mission_file) {
    ainode_Free();
    const std::string name = sys_ChangeExt(FileExt("ain"), mission_file);
    if (!file_Exists(name)) return true;
    std::optional<NodeGraph> graph = ainode_ReadFile(file_Load(name));
    if (!graph) return false;
    g_nodes.graph = std::move(*graph);
    return true;
}

void ainode_Free() { g_nodes = {}; }

int ainode_Nearest(FixVec3 point, uint8_t mask, std::span<NearNode> found, bool in_sight_only) {
    const NodeGraph& graph = g_nodes.graph;
    if (graph.tree.empty()) return 0;

    size_t count = 0;
    ForEachNodeUnder(BranchAround(point), [&](uint32_t node) {
        if ((graph.flags[node] & mask) == 0) return;
        const NearNode near = {node, math_Length(graph.positions[node] - point)};
        const auto place = std::ranges::lower_bound(found.first(count), near.distance, {}, &NearNode::distance);
        if (place == found.end() || near.distance > kFarthestNode) return;  // before the trace, which costs far more
        if (in_sight_only && !los_CheckPair({point}, {graph.positions[node]}, -kSightLift)) return;
        count = std::min(count + 1, found.size());
        std::shift_right(place, found.begin() + count, 1);
        *place = near;
    });
    return static_cast<int>(count);
}
