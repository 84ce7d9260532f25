/*
 * Checks a pool that hands out byte ranges of a few large vertex and index buffers to meshes, and
 * takes them back from meshes that are no longer drawn. Mesh() asks for room and stores the answer
 * in the owner, RunFrames() marks the owners as drawn and then lets the pool do its work for the
 * frame, and Place() tells where a mesh has ended up. The pool is global, so each test first sets
 * up the blocks it needs.
 */
#include "render/models/buffer_pool.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>

#include "tests/support/glib_session.h"

namespace {

constexpr int32_t kKB = 1024, kMB = 1024 * kKB;
constexpr VbPoolKind kKind = VbPoolKind::kHwVertices;

class BufferPool : public testing::Test {
protected:
    // Runs before the meshes are destroyed, so the pool lets go of its owners while they still
    // exist.
    ~BufferPool() override { vbpool_Init({}); }

    static void Configure(int blocks, int32_t block_bytes) { vbpool_Init({.hw_vertices = {blocks, block_bytes}}); }

    MeshRecord& Mesh(int32_t bytes, int32_t alignment = 1) {
        MeshRecord& mesh = meshes.emplace_back();
        mesh.hw_vertices = vbpool_Alloc(kKind, bytes, alignment, mesh);
        return mesh;
    }

    // Frames in which every mesh but the idle ones is drawn.
    void RunFrames(int frames, std::initializer_list<const MeshRecord*> idle = {}) {
        for (int frame = 0; frame < frames; ++frame) {
            for (MeshRecord& mesh : meshes) {
                // The pool clears hw_vertices of a mesh it evicts, so a mesh without room is
                // passed over.
                if (mesh.hw_vertices && std::ranges::count(idle, &mesh) == 0) vbpool_MarkUsed(*mesh.hw_vertices);
            }
            vbpool_FrameUpdate();
        }
    }

    static std::string Place(const MeshRecord& mesh) {
        if (!mesh.hw_vertices) return "none";
        const std::string name = vbpool_BlockName(*mesh.hw_vertices->block);
        // Cuts the pool's name off and appends the start, so "[0]120" means byte 120 of block 0.
        return name.substr(name.find('[')) + std::to_string(mesh.hw_vertices->start);
    }

    std::deque<MeshRecord> meshes;
};

TEST_F(BufferPool, BlocksFollowTheVideoMemoryAndCanBeWrittenWhereRoomWasGiven) {
    const auto hardware = [](uint32_t video_memory) {
        const VbPoolConfig c = vbpool_ConfigFor(video_memory);
        return std::array{c.hw_vertices.blocks, c.hw_vertices.block_bytes, c.hw_indices.blocks,
                          c.hw_indices.block_bytes};
    };
    EXPECT_EQ(hardware(0), (std::array{4, 2 * kMB, 3, 512 * kKB}));
    EXPECT_EQ(hardware(128 * kMB), (std::array{8, 2 * kMB, 4, 512 * kKB}));
    EXPECT_EQ(hardware(1024 * kMB), (std::array{8, 16 * kMB, 4, 4 * kMB}));

    const test::GLibSession glib;
    const int objects_before = glib.Device().LiveObjectCount();
    // The 99 blocks asked for are cut down to kVbPoolMaxBlocks; the one index block makes the last
    // object.
    vbpool_Init({.sw_vertices = {99, 64}, .hw_indices = {1, 64}});
    vbpool_RecreateAll();
    EXPECT_EQ(glib.Device().LiveObjectCount(), objects_before + kVbPoolMaxBlocks + 1);

    MeshRecord& mesh = meshes.emplace_back();
    VbPoolBlock& vertices = *vbpool_Alloc(VbPoolKind::kSwVertices, 40, 40, mesh)->block;
    VbPoolBlock& indices = *vbpool_Alloc(VbPoolKind::kHwIndices, 64, 2, mesh)->block;
    EXPECT_EQ(vertices.vertices.Native()->GetPool(), gfx::Pool::System);
    EXPECT_EQ(indices.indices.Native()->GetPool(), gfx::Pool::Default);
    EXPECT_EQ(vbpool_BlockName(indices), "hw_index_pool[0]");
    EXPECT_EQ(vbpool_Alloc(VbPoolKind::kHwVertices, 1, 1, mesh), nullptr);
    EXPECT_EQ(vbpool_Alloc(VbPoolKind{5}, 1, 1, mesh), nullptr);
    vbpool_ReleaseAll();
    EXPECT_EQ(glib.Device().LiveObjectCount(), objects_before);
}

TEST_F(BufferPool, RoomIsTakenFromTheFrontTheTightestGapOrTheEnd) {
    Configure(2, 1000);
    EXPECT_EQ(Place(Mesh(1001)), "none");  // room in an empty block that could never be locked
    // Aligned to 40, the second mesh starts at 120 instead of 90. The rest follow closely: 160 to
    // 360, 360 to 400, 400 to 500.
    MeshRecord &front = Mesh(90), &first = Mesh(40, 40), &wide = Mesh(200), &second = Mesh(40), &tight = Mesh(100);
    EXPECT_EQ(Place(front) + Place(first) + Place(second) + Place(Mesh(40)), "[0]0[0]120[0]360[0]500");
    for (MeshRecord* mesh : {&front, &wide, &tight}) vbpool_FreeOwner(*mesh);
    EXPECT_EQ(Place(front), "none");

    // The gap at the front, 0 to 120, is taken before the tighter one of 100 at 400, which gets
    // the next mesh. The last one would end at 739 + 400, beyond 1000, and so opens block 1.
    EXPECT_EQ(Place(Mesh(95)), "[0]0");
    EXPECT_EQ(Place(Mesh(95)), "[0]400");
    EXPECT_EQ(Place(Mesh(199)), "[0]540");  // the gap of 200 lacks the room to align it
    EXPECT_EQ(Place(Mesh(400)), "[1]0");
}

TEST_F(BufferPool, WithoutFreeRoomAnIdleMeshMakesWayButNeverOneStillDrawn) {
    Configure(1, 16 * kMB);
    // The records run out here, not the bytes: new room can only come from a mesh that gives up
    // its own.
    for (int i = 0; i < kVbPoolRecords; ++i) ASSERT_TRUE(Mesh(i < 2 ? 100 : 1).hw_vertices);
    RunFrames(3, {&meshes[0], &meshes[1]});
    EXPECT_EQ(Place(Mesh(50)), "none");

    // The fourth idle frame makes the two reclaimable. 99 bytes do not go into a place of 100,
    // just as 199 did not go into 200 above; 50 do, in the second mesh's place.
    RunFrames(1, {&meshes[0], &meshes[1]});
    EXPECT_EQ(Place(Mesh(99)), "none");
    EXPECT_EQ(Place(Mesh(50)), "[0]100");
    EXPECT_EQ(Place(meshes[0]) + Place(meshes[1]), "[0]0none");

    vbpool_FlushAll();
    EXPECT_TRUE(std::ranges::none_of(meshes, &MeshRecord::hw_vertices));
    EXPECT_EQ(Place(Mesh(50)), "[0]0");
}

TEST_F(BufferPool, UnderPressureTheLongestIdleMeshIsReclaimedOneAFrame) {
    Configure(1, 10 * kMB);
    // Together 5 MB, exactly half of the block, so even ten idle frames cost nobody their room.
    MeshRecord &newer = Mesh(kMB), &older = Mesh(kMB), &drawn = Mesh(3 * kMB);
    RunFrames(2, {&older});
    RunFrames(10, {&older, &newer});
    EXPECT_EQ(vbpool_Report(kKind), "Active 3072k  Used 5120k  Fragments 0k  Alloc 10240k\n");

    // Now 7 MB are in use. The next frame takes the older mesh, which leaves 6 MB and a hole of 1
    // MB between the others, reported as 1023k.
    Mesh(2 * kMB);  // now more than half full
    RunFrames(1, {&older, &newer});
    EXPECT_EQ(Place(older) + Place(newer), "none[0]0");
    EXPECT_EQ(vbpool_Report(kKind), "Active 5120k  Used 6144k  Fragments 1023k  Alloc 10240k\n");
    RunFrames(10, {&newer});
    EXPECT_FALSE(newer.hw_vertices);
    EXPECT_TRUE(drawn.hw_vertices);
    EXPECT_EQ(vbpool_Report(VbPoolKind::kSwIndices), "Active 0k  Used 0k  Fragments 0k  Alloc 0k\n");
}

TEST_F(BufferPool, AMeshThatFitsAnEarlierHoleIsEvictedAndItsRoomHeldWhileTheCardMayReadIt) {
    Configure(2, 100 * kKB);
    Mesh(60 * kKB);
    MeshRecord& leaving = Mesh(39 * kKB);
    // Freeing the 39 KB leaves 40 KB at the end of block 0. Of the meshes in block 1 the largest
    // that fits is evicted; the last one stays, though it is 100 bytes smaller than the hole.
    MeshRecord &small = Mesh(10 * kKB), &best = Mesh(35 * kKB), &too_large = Mesh(40 * kKB - 100);
    vbpool_FreeOwner(leaving);
    RunFrames(1);
    EXPECT_EQ(Place(small) + Place(best) + Place(too_large), "[1]0none[1]46080");

    EXPECT_EQ(Place(Mesh(35 * kKB)), "[0]61440");
    // Block 1 has about 15 KB free at its end, so 20 KB must wait for the evicted mesh's place,
    // held until three frames have passed.
    RunFrames(2);
    EXPECT_EQ(Place(Mesh(20 * kKB)), "none");
    RunFrames(1);
    EXPECT_EQ(Place(Mesh(20 * kKB)), "[1]10240");
}

// Two meshes in one place would draw each other's triangles.
TEST_F(BufferPool, UnderChurnRoomNeverOverlapsNorLeavesItsBlock) {
    Configure(3, 20000);
    meshes.resize(60);
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(1);
    for (int step = 0; step < 5000; ++step) {
        MeshRecord& mesh = meshes[random() % meshes.size()];
        if (random() % 8 == 0) vbpool_FrameUpdate();
        if (random() % 4 == 0) vbpool_FreeOwner(mesh);
        if (mesh.hw_vertices) continue;
        const int32_t stride = std::array{2, 40, 56, 80}[random() % 4];
        mesh.hw_vertices = vbpool_Alloc(kKind, stride * (1 + random() % 80), stride, mesh);
        if (!mesh.hw_vertices) continue;

        ASSERT_EQ(mesh.hw_vertices->start % stride, 0);
        int32_t end = 0;
        for (const VbPoolAlloc& alloc : mesh.hw_vertices->block->allocs) {
            ASSERT_GE(alloc.start, end);
            // A range has either an owner that points back to it, or none while it waits to be
            // freed.
            ASSERT_TRUE(alloc.owner ? alloc.owner->hw_vertices == &alloc : alloc.pending_free > 0);
            end = alloc.end;
        }
        ASSERT_LE(end, 20000);
    }
}

}  // namespace
