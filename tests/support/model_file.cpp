// tests/support/model_file.cpp
#include "tests/support/model_file.h"

#include "core/files/chunk.h"
#include "tools/chunk_writer.h"

using namespace models;

namespace {

constexpr Paint kBoxPaint = {"box.tga", Finish::kLit, 2};

// Flattens the tree: a list chunk is entered and its own tag forgotten. When a tag occurs more
// than once, the last payload stays. The size word holds the list flag beside the length, so the
// length has to be masked out.
void CollectLeaves(ByteReader in, std::map<std::string, Bytes>& leaves) {
    while (in.Left() > 0) {
        const std::string tag(in.Text(4));
        const uint32_t size_word = in.U32();
        const ByteSpan content = in.Take(size_word & kChunkLengthMask);
        if (size_word & kChunkIsList) {
            CollectLeaves(ByteReader(content), leaves);
        } else {
            leaves[tag].assign(content.begin(), content.end());
        }
    }
}

}  // namespace

ModelPlan BoxPlan() {
    ModelPlan box("box", "gnrc");
    box.AddLevels({0}).front().Add(kBoxPaint, Box({-1, -1, -1}, {1, 1, 1}));
    return box;
}

ModelPlan CartPlan() {
    // The tip is three times the same point, so the loft from the triangle closes to a
    // tetrahedron.
    const Ring base = {{0, 0, 0}, {2, 0, 0}, {0, 1, 0}}, tip(3, Vec3{0, 0, 1});
    const Mesh tetrahedron = Loft({base, tip});
    ModelPlan cart("cart", "cveh");
    const int wheel = cart.AddPart({.pivot = {1, 2, 3}, .rolled_by = "VEHICLE_WHEELS"});
    Level& level = cart.AddLevels({0}).front();
    level.Add(kBoxPaint, Polygon(base));
    // The same triangle, moved so that its first corner lies on the wheel's pivot.
    level.Add(kBoxPaint, Polygon(base).Moved({1, 2, 3}), wheel);
    cart.AddSolid(SurfaceKind::kMetal, tetrahedron);
    cart.AddOccluder(tetrahedron);
    cart.AddPortal(base, 1);
    cart.points.push_back({"Hub", {1, 2, 3}, {0, 1, 0}, wheel});
    cart.lamps.push_back({{0, 0, 2}, 5, 0xFF102030, wheel});
    return cart;
}

ModelFile::ModelFile(const ModelPlan& plan) {
    const Bytes file = WriteModel(plan);
    // The first 8 bytes come before the chunks; Encode writes that header anew.
    CollectLeaves(ByteReader(ByteSpan(file).subspan(8)), leaves);
}

// Only the tags named here are written, in this order and not in the map's. A leaf that a test has
// erased is simply left out, and one with another tag is ignored.
Bytes ModelFile::Encode() const {
    const auto chunks = [&](std::initializer_list<const char*> tags) {
        std::vector<Bytes> found;
        for (const char* tag : tags) {
            if (leaves.contains(tag)) found.push_back(PayloadChunk(tag, leaves.at(tag)));
        }
        return found;
    };
    std::vector<Bytes> root = chunks({"GHDR", "MTRL", "USRP", "CTRL", "MTRX", "LGHT"});
    const auto add_branch = [&](const char* tag, const std::vector<Bytes>& children) {
        // Without branches the children join the root directly, and the branch's tag is not
        // written.
        if (branches) return root.push_back(ListChunk(tag, children));
        root.insert(root.end(), children.begin(), children.end());
    };
    const Bytes level = ListChunk("RLOD", chunks({"RMDL", "VERT", "INDX", "STRP", "ROBJ", "PANM"}));
    // The copies are identical, and GHDR is not adapted to their number; a test that needs it to
    // agree must set it.
    add_branch("RDTA", std::vector(level_copies, level));
    add_branch("CDTA", chunks({"CMDL", "CVRT", "CNRM", "CFAC", "BPLN", "BVOL", "COBJ", "CXLT"}));
    add_branch("OCCL", chunks({"OVRT", "OPLN", "OFAC", "OOBJ"}));
    return EncodeChunkFile("3DI3", version, root);
}
