#include "terrain/patches/patch_cache.h"

#include "glib/buffers.h"
#include "tests/support/drawn_ground.h"

namespace {

constexpr int kFinest = 4;

std::vector<uint32_t> Keys(int first, int count) {
    std::vector<uint32_t> keys;
    for (int n = first; n < first + count; ++n) keys.push_back(polytrn_PatchKey({n / 16 * 64, n % 16 * 64}));
    return keys;
}

bool Holds(int n) { return patchcache_Find(Keys(n, 1)[0], kFinest, 0).has_value(); }

TEST(PatchCache, SlotsFollowTheDetail) {
    DrawnGround ground;
    ground.LoadPlain();
    const struct {
        float detail;
        std::array<int, kLodLevels> slots;
    } cases[] = {
        {0, {3, 12, 12, 12, 12}},
        {0.5f, {3, 12, 28, 28, 28}},
        {1.25f, {3, 12, 44, 44, 44}},  // not 52: there is room for no more
    };
    for (const auto& c : cases) {
        patchcache_SetDetail(c.detail);
        for (int depth = 0; depth < kLodLevels; ++depth) EXPECT_EQ(patchcache_Stats(depth).slots, c.slots[depth]);
    }

    ground.glib.Device().ProvokeCreationFailures(100);
    patchcache_SetDetail(1);
    EXPECT_EQ(patchcache_BuildDepth(kFinest, Keys(0, 1), 1), 0) << "a full card leaves a cache without slots";
}

// A patch that is thrown out while it is on the screen is a hole in the ground.
TEST(PatchCache, BuildsWithinItsBudgetAndGivesUpOnlyWhatIsNotWanted) {
    DrawnGround ground;
    ground.LoadPlain();
    patchcache_SetDetail(0);

    const uint32_t twice[] = {Keys(0, 1)[0], Keys(0, 1)[0]};
    EXPECT_EQ(patchcache_BuildDepth(kFinest, twice, 9), 1);
    EXPECT_EQ(patchcache_BuildDepth(kFinest, Keys(1, 11), 2), 2);
    EXPECT_TRUE(Holds(2));
    EXPECT_FALSE(Holds(3));
    EXPECT_EQ(patchcache_BuildDepth(kFinest, Keys(1, 11), 99), 9);

    EXPECT_EQ(patchcache_BuildDepth(kFinest, Keys(12, 1), 99), 1);
    EXPECT_FALSE(Holds(0)) << "it was unwanted the longest";
    EXPECT_TRUE(Holds(1));

    EXPECT_EQ(patchcache_BuildDepth(kFinest, Keys(0, 13), 99), 1);
    EXPECT_TRUE(Holds(0) && Holds(1));
    EXPECT_FALSE(Holds(12)) << "it comes last, and there are twelve slots";
    EXPECT_EQ(patchcache_Stats(kFinest).builds, 14);
    EXPECT_EQ(patchcache_Stats(kFinest).builds, 0);

    patchcache_InvalidateAll();
    EXPECT_FALSE(Holds(1));
    EXPECT_EQ(patchcache_BuildDepth(9, twice, 9), 0);
}

TEST(PatchCache, TheMorphStepChoosesAmongTheEightStrips) {
    DrawnGround ground;
    ground.LoadPlain();
    patchcache_BuildDepth(kFinest, Keys(0, 2), 2);
    const auto find = [](int step) { return *patchcache_Find(Keys(1, 1)[0], kFinest, step); };
    const LodLevel& level = polytrn_LodLevel(kFinest);
    EXPECT_EQ(find(0).base_vertex, level.max_vertices);
    for (const auto& [step, strip] : {std::pair{0, 0}, {1, 0}, {5, 2}, {15, 7}})
        EXPECT_EQ(find(step).first_index, level.max_indices + strip * find(0).strip.index_count);
}

// The sea's ground fills most of a view from the shore, and nobody sees its shape.
TEST(PatchCache, LevelGroundHasFewTriangles) {
    DrawnGround ground;
    ground.LoadPlain();
    for (const int depth : {1, kFinest}) {
        const uint32_t key = Keys(0, 1)[0] | kFlatPatch;
        patchcache_BuildDepth(depth, {&key, 1}, 1);
        const std::optional<PatchGeometry> flat = patchcache_Find(key, depth, 0);
        ASSERT_TRUE(flat);
        EXPECT_EQ(flat->strip.index_count, 3 * 2 * 8 * 8);
        const auto* vertices = reinterpret_cast<const PatchVertex*>(flat->vertices->Bytes().data()) + flat->base_vertex;
        const auto side = static_cast<float>(kMapSize >> depth);
        EXPECT_EQ(vertices[flat->strip.vertex_count - 1].position, (Vec3{side, 0, side}));
    }
}

TEST(PatchCache, APatchThatCouldNotBeWrittenIsNotShown) {
    DrawnGround ground;
    ground.LoadPlain();
    patchcache_SetDetail(0);
    patchcache_BuildDepth(kFinest, Keys(0, 12), 12);

    // While the device is being reset there are no buffers to lock.
    GStaticVB::PreResetCB();
    EXPECT_EQ(patchcache_BuildDepth(kFinest, Keys(20, 1), 1), 0);
    GStaticVB::PostResetCB();
    EXPECT_FALSE(Holds(20)) << "it would have the shape of the patch that was there before";
}

}  // namespace
