// tests/core/files/chunk_test.cpp
#include "core/files/chunk.h"

#include <gmock/gmock.h>

#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/chunk_writer.h"

namespace {

// Builds chunk files in memory, reads them back out of a mounted archive and checks the tree they
// turn into. Leaf and the writer's helpers make the bytes, Read mounts them as test.3di and parses
// them into the fixture's tree, and Outline flattens that tree into one string to compare. Within
// a test the same tree takes one read after another, so each read must replace what the last one
// left, even when it fails.
Bytes Leaf(const char* tag, const char* payload) { return PayloadChunk(tag, AsBytes(payload)); }

const Bytes kModel = EncodeChunkFile(
    "MODL", 3,
    {Leaf("NAME", "oak"), ListChunk("LODS", {Leaf("NEAR", "12"), ListChunk("FAR_", {Leaf("MESH", "3")})}),
     Leaf("NONE", "")});

// "TAG=payload" or "TAG(children)", with its siblings.
std::string Outline(const ChunkNode* node) {
    if (!node) return "";
    const std::string tag(reinterpret_cast<const char*>(&node->tag), 4);
    // A list without children has no first_child and so prints like a leaf, as in "LIST=".
    const std::string content =
        node->first_child ? "(" + Outline(node->first_child) + ")" : "=" + std::string(AsText(node->payload));
    return tag + content + (node->next_sibling ? " " : "") + Outline(node->next_sibling);
}

class Chunks : public testing::Test {
protected:
    // From an archive, where other bytes follow the file's last.
    ChunkResult Read(const Bytes& file, uint32_t expected_tag = 0) {
        folder.Mount({{"test.3di", file}, {"zeros", Bytes(300)}});
        return chunk_ReadFile("test.3di", tree, expected_tag);
    }

    const ScratchFolder folder;
    ChunkFile tree;
};

TEST_F(Chunks, TheTreeKeepsTheFilesNestingAndOrder) {
    ASSERT_EQ(Read(kModel, chunk_Tag("MODL")), ChunkResult::kOk);
    EXPECT_EQ(Outline(tree.root), "ROOT(NAME=oak LODS(NEAR=12 FAR_(MESH=3)) NONE=)");
    EXPECT_EQ(tree.file_word, 3u);
    // A node's size counts its own 8-byte header: NEAR takes 8 + 2 = 10, FAR_ takes 8 + (8 + 1) =
    // 17, and LODS adds 8 to their sum.
    EXPECT_EQ(chunk_FindChild(tree.root, chunk_Tag("LODS"))->size, 8u + 10u + 17u);
    // The search stops at direct children, and MESH lies inside FAR_.
    EXPECT_EQ(chunk_FindChild(tree.root, chunk_Tag("MESH")), nullptr);

    EXPECT_EQ(chunk_ReadFile("none.3di", tree, 0), ChunkResult::kMissing);
    EXPECT_EQ(Read(kModel, chunk_Tag("TEXR")), ChunkResult::kWrongTag);
    EXPECT_EQ(tree.root, nullptr);
}

TEST_F(Chunks, AnEmptyListSwallowsNothingAndAPayloadMayBeLargerThanTheTemporaryHeap) {
    // The top bit of the size word marks a list, the rest is its length, here 0. NEXT must
    // therefore become its sibling, not its child.
    const Bytes empty_list = {'L', 'I', 'S', 'T', 0, 0, 0, 0x80};
    ASSERT_EQ(Read(EncodeChunkFile("MODL", 0, {empty_list, Leaf("NEXT", "x")})), ChunkResult::kOk);
    EXPECT_EQ(Outline(tree.root), "ROOT(LIST= NEXT=x)");

    constexpr uint32_t kSize = kTempHeapBytes + 1;
    ByteWriter large;
    // Sizes in the file leave out the chunk's own header, so ROOT holds the 8 header bytes of DATA
    // plus its payload.
    for (const uint32_t word : {chunk_Tag("MODL"), 0u, chunk_Tag("ROOT"), kSize + 8, chunk_Tag("DATA"), kSize})
        large.U32(word);
    large.Zeros(kSize);
    ASSERT_EQ(Read(large.bytes), ChunkResult::kOk);
    EXPECT_EQ(tree.root->first_child->payload.size(), kSize);
}

TEST_F(Chunks, OneNodeTooManyIsRefusedAndTheTreeStaysWalkable) {
    // The root takes a node too, hence one leaf less than the limit.
    std::vector<Bytes> leaves(kMaxChunkNodes - 1, Leaf("LEAF", "x"));
    EXPECT_EQ(Read(EncodeChunkFile("MODL", 0, leaves)), ChunkResult::kOk);
    leaves.push_back(leaves[0]);
    EXPECT_EQ(Read(EncodeChunkFile("MODL", 0, leaves)), ChunkResult::kDamaged);
    size_t count = 1;
    for (const ChunkNode* node = tree.root->first_child; node; node = node->next_sibling) ++count;
    EXPECT_EQ(count, kMaxChunkNodes);
}

TEST_F(Chunks, ADamagedFileIsRefusedOrHoldsNoMoreThanItsBytes) {
    // Read mounts two entries as well, so the archive's own memory is already part of the
    // baseline.
    folder.Mount({{"a", {}}, {"b", {}}});
    const size_t heap_before = HeapBytesInUse();
    ForEachDamage(kModel, [&](const Bytes& damaged) {
        const ChunkResult result = Read(damaged);
        EXPECT_TRUE(damaged.size() == kModel.size() || result == ChunkResult::kDamaged);
        size_t held = 0;
        // Chunks that overlapped or ran past the end would push this sum above the file's size.
        for (const ChunkNode& node : tree.nodes) held += kChunkHeaderSize + node.payload.size();
        EXPECT_LE(held, damaged.size());
    });
    chunk_Free(tree);
    EXPECT_EQ(HeapBytesInUse(), heap_before);
    EXPECT_THAT(ErrorsOf([&] { Read({}); }), testing::StartsWith("test.3di: "));
}

}  // namespace
