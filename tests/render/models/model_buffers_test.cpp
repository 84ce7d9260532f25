// tests/render/models/model_buffers_test.cpp
#include "render/models/model_buffers.h"

#include <gmock/gmock.h>

#include "platform/gfx/adapters.h"
#include "render/drawing/effect_library.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "tests/support/model_stage.h"

namespace {

using enum GpmRenderPath;

// The null adapter, with or without the transform that effects need.
struct Card {
    // The profile is global to the process, so the destructor puts the default back and the next
    // test does not inherit this card.
    explicit Card(bool effects) { gfx::SetNullAdapterProfile({.caps = {.hardware_transform = effects}}); }
    ~Card() { gfx::SetNullAdapterProfile({}); }
};

// Without a tangent frame the file stays as the plan encodes it. With one, the word at offset 8 of
// VERT is overwritten and the vertices are written anew in the longer layout.
ModelFile BoxFile(bool skinned, bool tangent_frame) {
    models::ModelPlan plan = BoxPlan();
    plan.skinned = skinned;
    ModelFile file(plan);
    if (!tangent_frame) return file;

    // Each vertex is filled with its own number.
    const size_t stride = GpmVertexLayout{skinned, true}.Stride();
    file.Set("VERT", 8, skinned ? 0x44 : 0x04);
    // Vertex data begins at byte 12. With a stride of 80, bytes 12 to 91 hold 0, the next 80 hold
    // 1, and so on up to 23, so a vertex fetched from the wrong place differs in its bytes.
    for (size_t at = 0; at < 24 * stride; ++at) file.Set<uint8_t>("VERT", 12 + at, at / stride);
    return file;
}

bool IsBound(const GpmBinding& binding) { return binding.vertex_buffer && binding.index_buffer; }

// The binding must show the device the level's own vertices, in the order of its indices.
void ExpectDrawsLevel(ModelStage& stage, const GpmBinding& binding, const GpmRModel& level) {
    // A fatal assertion leaves only this helper, not the calling test, but it keeps the null
    // buffers from being dereferenced below.
    ASSERT_TRUE(IsBound(binding));
    gfx::Device& device = stage.glib.Device();
    device.SetDeclaration(binding.declaration);
    device.SetStream(binding.vertex_buffer->Native(), 0, binding.stride);
    device.SetIndices(binding.index_buffer->Native());
    ASSERT_TRUE(device.DrawIndexed(gfx::Prim::TriangleList, binding.first_vertex, 0, level.vertex_count,
                                   binding.first_index, level.indices.size() / 3));
    Bytes expected;
    for (const uint16_t index : level.indices) {
        // The step through the data is the level's stride while the copy is as long as the
        // binding's. Where the binding is shorter, only the front of each vertex is expected, for
        // instance 40 bytes of 64.
        const uint8_t* vertex = &level.vertex_data[index * level.layout.Stride()];
        expected.insert(expected.end(), vertex, vertex + binding.stride);
    }
    EXPECT_EQ(stage.glib.calls.draws.back().vertex_bytes, expected);
}

TEST(ModelBuffers, TheCardDecidesPoolsAndStride) {
    // Without effects both paths are software. A skinned model needs vertex shaders as well, else
    // it is software too. A rigid one without them keeps its primary path in hardware, and its
    // secondary is software or absent, depending on the material. The tangent frame adds 24 bytes
    // (56 to 80, 40 to 64) and is dropped in the software rows that have one.
    const struct {
        bool skinned, tangent_frame, shader_material, effects, vertex_shaders;
        GpmRenderPath primary, secondary;
        uint32_t stride;
    } cases[] = {
        {true, true, true, true, true, kHardware, kHardware, 80},
        {true, true, true, false, false, kSoftware, kSoftware, 56},
        {true, false, true, true, false, kSoftware, kSoftware, 56},
        {false, true, false, false, true, kSoftware, kSoftware, 40},
        {false, true, false, true, true, kHardware, kHardware, 64},
        {false, false, true, true, false, kHardware, kSoftware, 40},
        {false, false, false, true, false, kHardware, kNone, 40},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // Declared before the stage, so the profile is in place when the stage is built and is
        // reset only after the stage is gone.
        const Card card(c.effects);
        ModelStage stage;
        // The limits and the effect's flag must be set before the box is loaded: its paths are
        // compared right after loading, before any buffers are prepared.
        GLib::SetShaderLimits(c.vertex_shaders ? kShader11 : kShaderNone, kShader11);
        GpmModel& other = stage.Load(ModelFile(CartPlan()), "other");  // so that the box is not first in its pools
        modelgpm_PrepareBuffers(*other.levels[0], other);

        // The last two rows differ in this flag alone, so it decides there whether a secondary
        // binding exists.
        fx_Effects()[fx_FindByName("FF_ST_OP")].uses_vertex_shaders = c.shader_material;
        GpmModel& box = stage.Load(BoxFile(c.skinned, c.tangent_frame));
        EXPECT_EQ(std::pair(box.primary_path, box.secondary_path), std::pair(c.primary, c.secondary));
        modelgpm_PrepareBuffers(*box.levels[0], box);

        stage.glib.BeginFrame();
        const GpmLodState& state = box.device_states[0];
        for (const auto& [binding, path] : {std::pair(state.primary, c.primary), {state.secondary, c.secondary}}) {
            EXPECT_EQ(IsBound(binding), path != kNone);
            if (path == kNone) continue;
            EXPECT_EQ(binding.stride, c.stride);
            EXPECT_EQ(binding.software, path == kSoftware);
            ExpectDrawsLevel(stage, binding, *box.levels[0]);
        }
    }
}

TEST(ModelBuffers, DeclaresTheFullestLayout) {
    using enum gfx::DeclType;
    using Usage = gfx::DeclUsage;
    ModelStage stage;
    GpmModel& box = stage.Load(BoxFile(true, true));
    modelgpm_PrepareBuffers(*box.levels[0], box);
    // Each element starts where the one before it ends: 12 bytes for Float3, 8 for Float2, 4 for
    // Color. The last ends at 68 + 12 = 80, the longest stride in the table above.
    const gfx::VertexElement expected[] = {{0, Float3, Usage::Position},     {12, Float3, Usage::BlendWeight},
                                           {24, Color, Usage::BlendIndices}, {28, Float3, Usage::Normal},
                                           {40, Float2, Usage::TexCoord, 0}, {48, Float2, Usage::TexCoord, 1},
                                           {56, Float3, Usage::Tangent},     {68, Float3, Usage::Binormal}};
    EXPECT_TRUE(std::ranges::equal(box.device_states[0].primary.declaration->Elements(), expected));
}

// Else models stay invisible after a change of the display mode.
TEST(ModelBuffers, UploadsAgainWheneverItsRoomIsGone) {
    ModelStage stage;
    GpmModel& box = stage.Load(BoxFile(false, false));
    GpmRModel& level = *box.levels[0];
    // Counts the buffer locks of a single call: one for the vertices and one for the indices when
    // the level must be uploaded, none while its data is still in place.
    const auto uploads_of_a_draw = [&] {
        stage.glib.calls.Clear();
        modelgpm_PrepareBuffers(level, box);
        return stage.glib.calls.Of(gfx::CallKind::LockBuffer).size();
    };
    EXPECT_EQ(uploads_of_a_draw(), 2u);
    EXPECT_EQ(uploads_of_a_draw(), 0u);

    // Three separate events after which a binding may not be used: the pools are flushed, the
    // state of the levels is cleared, or the vertex declarations are made anew.
    void (*const losses[])() = {vbpool_FlushAll, modelgpm_ClearLodState, modelgpm_CreateVertexDecls};
    for (const auto lose : losses) {
        lose();
        const GpmBinding& binding = level.device_state->secondary;
        EXPECT_FALSE(binding.vertex_buffer || binding.index_buffer || binding.declaration);
        EXPECT_EQ(uploads_of_a_draw(), 2u);
        // Still one allocation after each loss: the old room was given back before new room was
        // taken, otherwise the block would fill up a little with every loss.
        EXPECT_EQ(level.hw_vertices->block->allocs.size(), 1u);
    }

    // Without buffers nothing can be written, and no room is kept for it.
    VbPoolBlock& block = *level.hw_vertices->block;
    modelgpm_ClearLodState();
    vbpool_ReleaseAll();
    modelgpm_PrepareBuffers(level, box);
    EXPECT_FALSE(IsBound(level.device_state->primary));
    EXPECT_TRUE(block.allocs.empty());
    // Once the buffers exist again, an ordinary call is enough to bring the level back. The failed
    // attempt leaves nothing behind that would prevent it.
    vbpool_RecreateAll();
    modelgpm_PrepareBuffers(level, box);
    stage.glib.BeginFrame();
    ExpectDrawsLevel(stage, level.device_state->primary, level);

    modelgpm_Free(box);
    EXPECT_TRUE(block.allocs.empty());
}

TEST(ModelBuffers, AModelThatIsDrawnKeepsItsRoomAndAnIdleOneGivesWay) {
    ModelStage stage;
    // A box has 24 vertices of 40 bytes, 960 in all, so a second one does not fit. The indices
    // take 72 bytes a box and are not what runs out.
    vbpool_Init({.hw_vertices = {1, 1000}, .hw_indices = {1, 1000}});  // the vertices of one box
    vbpool_RecreateAll();
    GpmModel &first = stage.Load(BoxFile(false, false), "first"), &second = stage.Load(BoxFile(false, false), "second");
    const auto draw_frames = [](std::initializer_list<GpmModel*> models) {
        // The pool is updated once a frame, after the models have asked for their buffers. The
        // many frames give an unused model time to count as idle.
        for (int frame = 0; frame < 400; ++frame) {
            for (GpmModel* model : models) modelgpm_PrepareBuffers(*model->levels[0], *model);
            vbpool_FrameUpdate();
        }
    };
    draw_frames({&first, &second});
    EXPECT_TRUE(IsBound(first.device_states[0].primary));
    // The second model asks in every frame and is refused each time, because the first, which asks
    // before it, is still in use.
    EXPECT_FALSE(IsBound(second.device_states[0].primary));
    draw_frames({&second});
    EXPECT_FALSE(IsBound(first.device_states[0].primary));
    EXPECT_TRUE(IsBound(second.device_states[0].primary));
}

}  // namespace
