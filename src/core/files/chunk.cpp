// core/files/chunk.cpp
#include "core/files/chunk.h"

#include <array>
#include <optional>
#include <string>

#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/files/file.h"

namespace {

// The file's own header has this form too.
struct ChunkHeader {
    uint32_t tag;
    uint32_t word;

    // The top byte of the word carries flags, so a length is at most 0xFFFFFF. It leaves out the
    // header itself.
    uint32_t ContentLength() const { return word & kChunkLengthMask; }
};
static_assert(sizeof(ChunkHeader) == kChunkHeaderSize);

std::optional<ChunkHeader> ReadHeader() {
    std::array<uint8_t, kChunkHeaderSize> bytes;
    if (file_Read(bytes) != bytes.size()) return std::nullopt;
    return ByteReader(bytes).Read<ChunkHeader>();
}

// All room is taken with the first node, so that the list never moves.
ChunkNode* NewNode(ChunkFile& tree, uint32_t tag) {
    // The limit equals the reserved room. One node more would make the vector grow and move, and
    // the pointers between nodes would dangle.
    if (tree.nodes.size() == kMaxChunkNodes) return nullptr;
    tree.nodes.reserve(kMaxChunkNodes);
    return &tree.nodes.emplace_back(ChunkNode{.tag = tag});
}

// Makes the root on first use; it takes up one of the nodes.
ChunkNode* RootOf(ChunkFile& tree) {
    if (!tree.root) tree.root = NewNode(tree, chunk_Tag("ROOT"));
    return tree.root;
}

bool ReadContent(ChunkFile& tree, ChunkNode& node, ChunkHeader header) {
    const uint32_t length = header.ContentLength();
    // Set before the content is read, because chunk_ReadChildren subtracts it from what is left of
    // the parent.
    node.size = kChunkHeaderSize + length;
    // An empty chunk is sound, list or not, and keeps neither payload nor children.
    if (length == 0) return true;
    // Recursion is safe for the held node pointer because nodes never move, and its depth is
    // bounded by the number of nodes.
    if (header.word & kChunkIsList) return chunk_ReadChildren(tree, &node, length) == ChunkResult::kOk;
    node.payload = mem_AllocBytes(length, "Chunk Payload");
    return node.payload && file_Read(node.payload) == length;
}

ChunkResult ReadCurrentFile(ChunkFile& tree, uint32_t expected_tag) {
    // Reading would run on past the end of an archive entry, so the size is taken first.
    const int64_t file_size = file_Seek(0, SeekOrigin::kEnd);
    file_Seek(0, SeekOrigin::kStart);

    const std::optional<ChunkHeader> file_header = ReadHeader();
    // The size is compared as well, since a read that runs on past an archive entry would still
    // deliver eight bytes.
    if (!file_header || file_size < kChunkHeaderSize) return ChunkResult::kDamaged;
    tree.file_tag = file_header->tag;
    tree.file_word = file_header->word;
    // Tested before the root's lengths, so that a file of another kind counts as a wrong tag and
    // not as damaged.
    if (expected_tag != 0 && expected_tag != tree.file_tag) return ChunkResult::kWrongTag;

    const std::optional<ChunkHeader> root = ReadHeader();
    // Two headers and the content must fit: a root with 100 bytes of content needs a file of at
    // least 116. Bytes behind it are ignored.
    if (!root || file_size < 2 * kChunkHeaderSize + root->ContentLength()) return ChunkResult::kDamaged;
    RootOf(tree)->size = kChunkHeaderSize + root->ContentLength();
    // The root's list flag is not consulted; its content is read as chunks in any case. The null
    // parent stands for the root.
    return chunk_ReadChildren(tree, nullptr, root->ContentLength());
}

}  // namespace

void chunk_Init(ChunkFile& tree) {
    chunk_Reset(tree);
    tree.nodes.reserve(kMaxChunkNodes);
}

void chunk_Reset(ChunkFile& tree) {
    tree.nodes.clear();
    tree.root = nullptr;
}

// Unlike chunk_Reset, this clears the file's tag and word too.
void chunk_Free(ChunkFile& tree) { tree = {}; }

ChunkNode* chunk_AddNode(ChunkFile& tree, ChunkNode* parent, uint32_t tag) {
    if (!parent) parent = RootOf(tree);
    // Taken before any link is changed, so a full tree leaves the parent as it was.
    ChunkNode* node = NewNode(tree, tag);
    if (!node) return nullptr;
    (parent->last_child ? parent->last_child->next_sibling : parent->first_child) = node;
    return parent->last_child = node;
}

ChunkResult chunk_ReadFile(std::string_view name, ChunkFile& tree, uint32_t expected_tag) {
    // A missing file leaves the tree's earlier content alone, as the reset comes only after the
    // opening.
    if (!file_Open(name)) return ChunkResult::kMissing;
    chunk_Reset(tree);
    const ChunkResult result = ReadCurrentFile(tree, expected_tag);
    if (result == ChunkResult::kDamaged) {
        sys_ReportError("%s: the chunk before byte %lld does not fit its file, its parent or the memory",
                        std::string(name).c_str(), static_cast<long long>(file_Seek(0, SeekOrigin::kCurrent)));
    }
    file_Close();
    return result;
}

ChunkResult chunk_ReadChildren(ChunkFile& tree, ChunkNode* parent, uint32_t length) {
    while (length > 0) {
        const std::optional<ChunkHeader> header = ReadHeader();
        // Keeps a chunk inside its parent and the subtraction below from wrapping. With 20 bytes
        // left, a content of 12 fits exactly and one of 13 is refused; so are 1 to 7 stray bytes
        // at the end.
        if (!header || kChunkHeaderSize + header->ContentLength() > length) return ChunkResult::kDamaged;
        ChunkNode* node = chunk_AddNode(tree, parent, header->tag);
        // The node is already linked here, so after damage the tree can hold a last node whose
        // content is incomplete.
        if (!node || !ReadContent(tree, *node, *header)) return ChunkResult::kDamaged;
        length -= node->size;
    }
    return ChunkResult::kOk;
}

const ChunkNode* chunk_FindChild(const ChunkNode* parent, uint32_t tag) {
    const ChunkNode* child = parent ? parent->first_child : nullptr;
    while (child && child->tag != tag) child = child->next_sibling;
    return child;
}
