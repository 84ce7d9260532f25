#include "ai/path.h"

#include <gmock/gmock.h>

#include <set>

#include "tests/support/damage.h"
#include "tests/support/test_terrain.h"
#include "tools/node_file_writer.h"

namespace {

constexpr uint8_t kAny = 0xFF;

// High above whatever ground there is, so that every node is in sight.
FixVec3 At(int x, int y) { return Metres(x, y, 300); }

class Paths : public testing::Test, public ScratchFolder {
protected:
    ~Paths() override { ainode_Free(); }

    bool Load(const Bytes& file) const {
        Put("m.ain", file);
        return ainode_Load("m.bms");
    }

    std::vector<FixVec3> Walk() {
        std::vector<FixVec3> places;
        for (; path.GetCurrentNodePos(); ++path.current) places.push_back(*path.GetCurrentNodePos());
        return places;
    }

    _AIPath path = {};
};

TEST_F(Paths, LeadRoundTheCornerAndALongOneBeginsAtItsStart) {
    EXPECT_TRUE(ainode_Load("none.bms"));
    EXPECT_EQ(path.FindPath(At(0, 0), At(9, 9), kAny), PathResult::kNoGraph);

    Walkway road;
    for (int x = 0; x < 200; ++x) road.push_back(At(100 + 4 * x, 0));
    ASSERT_TRUE(Load(EncodeNodeFile({{At(0, 0), At(10, 0)}, {At(10, 10), At(10, 0)}, road})));
    ASSERT_EQ(path.FindPath(At(1, 1), At(9, 9), kAny), PathResult::kFound);
    EXPECT_THAT(Walk(), testing::ElementsAre(At(10, 0), At(10, 10)));
    ASSERT_EQ(path.FindPath(road.front(), road.back(), kAny), PathResult::kFound);
    EXPECT_EQ(Walk(), Walkway(road.begin() + 1, road.begin() + 1 + kMaxPathNodes));

    EXPECT_EQ(path.FindPath(At(1, 1), At(2, 2), kAny), PathResult::kFound);
    EXPECT_EQ(path.count, 0);
    EXPECT_EQ(path.FindPath(At(1, 1), road.front(), kAny), PathResult::kNoWay);
    EXPECT_EQ(path.FindPath(At(1, 1), At(9, 9), 0), PathResult::kNoWay);
}

TEST_F(Paths, AreFoundWheneverThereIsAWayAndFollowTheLinks) {
    constexpr int kNodes = 40;
    const auto place = [](int node) { return At(node % 8 * 30, node / 8 * 30); };
    std::mt19937 random(1);
    for (int graph = 0; graph < 30; ++graph) {
        std::vector<Walkway> ways;
        std::vector<int> island(kNodes);
        for (int node = 0; node < kNodes; ++node) ways.push_back({place(island[node] = node)});
        for (int link = 0; link < 15 + 2 * graph; ++link) {
            const int from = random() % kNodes, to = random() % kNodes;
            ways.push_back({place(from), place(to)});
            std::ranges::replace(island, int{island[from]}, int{island[to]});
        }
        ASSERT_TRUE(Load(EncodeNodeFile(ways)));

        for (int goal = 1; goal < kNodes; ++goal) {
            const bool found = path.FindPath(place(0), place(goal), kAny) == PathResult::kFound;
            ASSERT_EQ(found, island[0] == island[goal]);
            FixVec3 at = place(0);
            for (const FixVec3 next : Walk()) {
                EXPECT_TRUE(std::ranges::count(ways, Walkway{at, next}) + std::ranges::count(ways, Walkway{next, at}));
                at = next;
            }
            EXPECT_EQ(at, place(found ? goal : 0));
        }
    }
}

TEST_F(Paths, ADamagedFileIsRefusedOrCanBeSearched) {
    Walkway road;
    for (int x = 0; x < 70; ++x) road.push_back(At(x, 0));
    ForEachDamage(
        EncodeNodeFile({road}),
        [&](const Bytes& file) {
            Load(file);
            path.FindPath(road.front(), road.back(), kAny);
            Walk();
        },
        3);
}

}  // namespace
