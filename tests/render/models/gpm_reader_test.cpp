// tests/render/models/gpm_reader_test.cpp
//
// Offsets in here are written by hand, from the start of a chunk's payload, so that a record that reader and writer
// both lay out wrongly does not pass.
#include "render/models/gpm_reader.h"

#include <gmock/gmock.h>

#include "render/models/gpm_model.h"
#include "tests/support/damage.h"
#include "tests/support/model_file.h"
#include "tests/support/scratch_folder.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// One triangle with one material, and all other tables empty.
Bytes SmallestFile() {
    // Zeros fill whatever is not written below, which covers the empty tables' counts and most of
    // the material.
    Bytes file(1262);
    // Writes its values one behind the other as raw bytes, so each argument's type decides how
    // wide the field is: a plain 1 takes four bytes, uint8_t{1} only one.
    const auto put = [&]<class... Value>(size_t at, Value... values) {
        ((std::memcpy(&file.at(at), &values, sizeof values), at += sizeof values), ...);
    };
    const auto text = [&](size_t at, std::string_view letters) { std::ranges::copy(letters, &file.at(at)); };
    // A chunk is a tag, a word with its size, and that many bytes. The top bit of the word marks a
    // chunk that holds other chunks: ROOT at 8 says 0x4DE, and 16 + 1246 is the end of the file at
    // 1262.
    const struct {
        size_t at;
        const char* tag;
        uint32_t word;
    } headers[] = {
        {0, "3DI3", 0x0103},        {8, "ROOT", 0x800004DE},   {16, "GHDR", 0x1C},  {52, "MTRL", 0x250},
        {652, "RDTA", 0x80000142},  {660, "RLOD", 0x8000013A}, {668, "RMDL", 0xC},  {688, "VERT", 0x84},
        {828, "INDX", 0xE},         {850, "STRP", 0x38},       {914, "ROBJ", 0x3C}, {982, "CDTA", 0x800000B8},
        {990, "CMDL", 0x40},        {1062, "CVRT", 8},         {1078, "CNRM", 8},   {1094, "CFAC", 8},
        {1110, "BPLN", 8},          {1126, "BVOL", 8},         {1142, "COBJ", 8},   {1158, "CXLT", 8},
        {1174, "OCCL", 0x80000040}, {1182, "OVRT", 8},         {1198, "OPLN", 8},   {1214, "OFAC", 8},
        {1230, "OOBJ", 8},          {1246, "LGHT", 8},
    };
    for (const auto& header : headers) {
        text(header.at, header.tag);
        put(header.at + 4, header.word);
    }
    // Tables open with a count and a record size. These are the second words of the empty tables,
    // which name their record size though they have no records.
    const std::pair<size_t, int> record_sizes[] = {{1074, 8},  {1090, 8},  {1106, 44}, {1122, 12},
                                                   {1138, 36}, {1154, 88}, {1170, 12}, {1194, 12},
                                                   {1210, 16}, {1226, 12}, {1242, 36}, {1258, 116}};
    for (const auto& [at, size] : record_sizes) put(at, size);

    text(24, "sail");
    // Lengths in this chunk are fixed point with 16 fraction bits, so 0x40000 is 4.
    put(40, 1, 1, 0x40000);  // segmented, one level, a radius of 4 m
    put(60, 1, 584);
    text(68, "FF_ST_OP");
    put(100, 1);
    text(104, "sail.tga");
    put(120, uint8_t{1});
    text(676, "crng");
    put(680, 7, 1);
    put(696, 3, 40, 0);
    // A vertex is ten floats: position, normal and two texture coordinates, 40 bytes. The points
    // are already in device axes (-y, z, x), and the second and third have changed places compared
    // with the polygon given to the writer.
    put(708, 0.0f, 0.0f, 0.0f, 0.0f, 0.0f, 1.0f, 0.0f, 0.0f, 0.0f, 0.0f);
    put(748, 0.0f, 4.0f, 0.0f, 0.0f, 0.0f, 1.0f, 0.0f, -2.0f, 0.0f, -2.0f);
    put(788, -2.0f, 0.0f, 0.0f, 0.0f, 0.0f, 1.0f, 1.0f, 0.0f, 1.0f, 0.0f);
    put(836, 3, 2, uint16_t{0}, uint16_t{1}, uint16_t{2});
    put(858, 1, 48, 0, 0, uint16_t{3}, uint16_t{1}, 0, 0, 3, -2.0f, 0.0f, 0.0f, 0.0f, 4.0f, 0.0f);
    put(922, 1, 52, 1, 0);
    put(998, 0, 0, 0, 0, 0x20000, 0x40000);
    return file;
}

// Follows every index the way the game will; the sanitizers and the checked spans judge.
size_t WalkLevel(const GpmRModel& level) {
    size_t sum = 0;
    const std::span<const GpmSubObject> parts = level.sub_objects;
    for (const GpmStrip& strip : level.strips) {
        // A triangle list reads three indices for each triangle, a strip two more than it has
        // triangles.
        const int used =
            strip.primitive == gfx::Prim::TriangleList ? 3 * strip.primitive_count : strip.primitive_count + 2;
        // Without the test for a count above 0, an empty strip would be walked as if it had two
        // indices.
        for (int i = 0; strip.primitive_count > 0 && i < used; ++i) {
            const size_t vertex = size_t{strip.base_vertex} + std::span(level.indices)[size_t{strip.first_index} + i];
            // Reads the vertex's last byte, so a vertex that is only partly inside the buffer is
            // caught too.
            sum += std::span(level.vertex_data)[(vertex + 1) * level.layout.Stride() - 1];
        }
        for (const uint8_t bone : std::span(strip.palette).first(strip.palette_size)) sum += parts[bone].parent;
        // The pointer is turned back into an index, so the span can check that it lies within the
        // model's materials.
        if (strip.material)
            sum += std::span(level.model->materials)[strip.material - level.model->materials.data()].Stages().size();
    }
    for (const GpmSubObject& part : parts) sum += parts[part.parent].opaque.size();
    for (const GpmSubObjAnim& anim : level.anims) {
        sum += parts[anim.parent].parent + parts[anim.source].parent;
        // Index 0 means no free matrix, and the level may then have none.
        if (anim.free_matrix > 0) sum += level.matrices[anim.free_matrix] == kMat4Identity;
    }
    return sum;
}

size_t Walk(const GpmModel& model) {
    // A name without its closing zero would run on here.
    size_t sum = std::strlen(model.name);
    for (const auto& level : std::span(model.levels).first(model.level_count)) sum += level ? WalkLevel(*level) : 0;
    for (const GpmUserpoint& point : model.userpoints) {
        // The parts that points refer to belong to level 0. That level can be absent when memory
        // was short, and -1 stands for no part.
        if (model.levels[0] && point.sub_object != -1)
            sum += std::span(model.levels[0]->sub_objects)[point.sub_object].parent;
    }
    for (const GpmCObject& object : model.collision.objects) {
        // Collision parts are checked against their own table; its parents do not refer to the
        // drawn levels.
        sum += model.collision.objects[object.parent].parent;
        for (const GpmCFace& face : object.faces) {
            for (const uint16_t vertex : face.vertices)
                sum += object.vertices[vertex].x + object.normals[face.normal].x;
        }
        for (const GpmCVolume& volume : object.volumes)
            sum += volume.planes.empty() ? 0 : volume.planes.back().distance;
    }
    for (const GpmOccluder& occluder : model.occluders) {
        for (const GpmOccluderFace& face : occluder.faces) {
            sum += occluder.planes[face.plane].d > 0;
            for (const uint8_t vertex : face.vertices) sum += occluder.vertices[vertex].x > 0;
            // An edge packs two vertex numbers: the low byte, and the seven bits above it. The top
            // bit is not part of a number and is masked away.
            for (const uint16_t edge : face.edges)
                sum += occluder.vertices[edge & 0xFF] == occluder.vertices[edge >> 8 & 0x7F];
        }
    }
    // The sum means nothing; it uses each value read, and being above 0 it shows that the walk
    // took place.
    return sum;
}

models::ModelPlan SkinnedCart() {
    models::ModelPlan plan = CartPlan();
    plan.skinned = true;
    return plan;
}

class GpmReader : public testing::Test {
protected:
    // Answers the fault.
    std::string Read(const Bytes& file) {
        // Each read gets a new model, so pointers taken from the model before are no longer valid.
        // An empty answer means that the file was accepted.
        folder.Put("test.3DI", file);
        model = std::make_unique<GpmModel>();
        return modelgpm_ReadFile("test.3DI", *model).fault;
    }
    std::string Read(const ModelFile& file) { return Read(file.Encode()); }

    ScratchFolder folder;
    std::unique_ptr<GpmModel> model;
    // Shared by the reads of one test: what Set() changes stays changed for the later reads.
    ModelFile cart{CartPlan()};
};

TEST_F(GpmReader, TheSmallestFileIsWrittenByteForByte) {
    models::ModelPlan sail("sail", "gnrc");
    // The polygon's points are (0, 0, 0), (0, 2, 0) and (0, 0, 4) in model axes; SmallestFile()
    // has them by hand in device axes.
    sail.AddLevels({7}).front().Add({"sail.tga", models::Finish::kLit, 2},
                                    models::Polygon({{0, 0, 0}, {0, 2, 0}, {0, 0, 4}}));
    const Bytes written = WriteModel(sail), expected = SmallestFile();
    // Compared first, since the loop below indexes both files by the expected length.
    ASSERT_EQ(written.size(), expected.size());
    for (size_t at = 0; at < expected.size(); ++at) EXPECT_EQ(written[at], expected[at]) << "byte " << at;
}

TEST_F(GpmReader, ReadsTheSmallestFile) {
    ASSERT_EQ(Read(SmallestFile()), "");
    EXPECT_STREQ(model->name, "sail");
    EXPECT_EQ(model->kind, GpmModelKind::kSegmented);
    EXPECT_EQ(model->radius, 4 << 16);
    EXPECT_EQ(model->level_count, 1);
    // Four letters read as one little-endian number: the file's "crng" is 0x676E7263, the reverse
    // of the writer's "gnrc".
    EXPECT_EQ(model->render_tags[0], 0x676E7263u);
    EXPECT_EQ(model->switch_sizes[0], 7 << 16);
    EXPECT_EQ(model->collision.box, (GpmBox{{0, 0, 0}, {0, 2 << 16, 4 << 16}}));
    // Tables without records get no memory at all.
    EXPECT_FALSE(model->collision.block || model->occluder_block || model->lights || model->userpoints);

    ASSERT_EQ(model->materials.size(), 1u);
    EXPECT_STREQ(model->materials[0].name, "FF_ST_OP");
    ASSERT_EQ(model->materials[0].stage_count, 1);
    EXPECT_STREQ(model->materials[0].stages[0].name, "sail.tga");

    const GpmRModel& level = *model->levels[0];
    EXPECT_EQ(level.vertex_count, 3u);
    EXPECT_EQ(level.Vertex(2).position, (Vec3{-2, 0, 0}));
    // Two texture coordinates are stored for each vertex; this one takes its v of -2 from the
    // second pair.
    EXPECT_EQ(level.Vertex(1).uv[1].v, -2);
    EXPECT_THAT(std::span(level.indices), ElementsAre(0, 1, 2));
    ASSERT_EQ(level.sub_objects[0].opaque.size(), 1u);
    const GpmStrip& strip = level.sub_objects[0].opaque[0];
    EXPECT_EQ(strip.material, &model->materials[0]);
    EXPECT_EQ(strip.primitive, gfx::Prim::TriangleList);
    EXPECT_EQ(strip.primitive_count, 1);
    EXPECT_EQ(strip.index_count, 3);
    // The middle of the batch's stored box, which runs from (-2, 0, 0) to (0, 4, 0).
    EXPECT_EQ(strip.centre, (Vec3{-1, 2, 0}));
    EXPECT_TRUE(level.anims.empty());
}

TEST_F(GpmReader, RefusesWhatLeadsNowhereAndSaysWhy) {
    // Each case changes one byte of a valid file, at an offset from the chunk's payload; 8 skips
    // the count and the record size. The fault must name the place: 3 in the sixth index is a
    // valid vertex by itself, but with the second batch's base vertex of 3 it reaches vertex 6 of
    // 6.
    const struct {
        const char* tag;
        size_t offset;
        uint8_t byte;
        const char* fault;
        bool skinned = false;
    } cases[] = {
        {"GHDR", 16, 3, "GHDR: kind 3"},
        {"GHDR", 20, 0, "GHDR: 0 levels"},
        {"GHDR", 20, 9, "GHDR: 9 levels"},
        {"MTRL", 0, 2, "MTRL: 2 records, room for 1"},
        {"MTRL", 8 + 32, 25, "25 texture stages"},
        {"USRP", 8 + 24, 2, "USRP: sub-object 2, of 2"},
        {"RMDL", 8, 3, "RMDL: 3 sub-objects"},
        {"VERT", 0, 7, "VERT: 7 records, room for 6"},
        {"VERT", 8, 0x40, "VERT: format 0x40 in a segmented model"},
        {"VERT", 8, 0, "VERT: format 0x0 in a skinned model", true},
        {"INDX", 8 + 10, 3, "STRP: vertex 6, of 6"},  // only with the second batch's base vertex
        {"STRP", 8, 1, "STRP: material 1, of 1"},
        {"STRP", 8 + 4, 4, "STRP: index 6, of 6"},
        {"STRP", 8 + 20, 7, "STRP: vertex 6, of 6"},
        {"STRP", 8 + 49, 2, "STRP: bone 2, of 2", true},
        {"STRP", 8 + 64, 17, "a palette of 17", true},
        {"ROBJ", 8 + 52 + 4, 1, "ROBJ: batches"},
        {"PANM", 0, 1, "PANM: 1 records for 2"},
        {"PANM", 8 + 4, 2, "PANM: parent 2"},
        {"PANM", 8 + 5, 2, "PANM: source 2"},
        {"PANM", 8 + 68 + 6, 1, "PANM: matrix 1, of 0"},
        {"PANM", 8 + 68 + 21, 1, "CTRL: register 1, of 1"},
        {"CMDL", 44, 5, "CFAC: 4 records, CMDL says 5"},
        {"CFAC", 8 + 4, 4, "CFAC: vertex 4, of 4"},
        {"CFAC", 8 + 6, 4, "CFAC: normal 4, of 4"},
        {"COBJ", 8 + 88 + 16, 1, "COBJ: volumes"},
        {"BVOL", 8 + 32, 5, "BVOL: planes"},
        {"OFAC", 8 + 3, 4, "OFAC: plane 4, of 4"},
        {"OFAC", 8 + 5, 0x84, "OFAC: vertex 4, of 4"},
        {"OOBJ", 8 + 36 + 1, 32, "OOBJ: room 32"},
        {"OOBJ", 8 + 36 + 32, 0, "a portal without a face"},
        {"LGHT", 8 + 35, 2, "LGHT: sub-object 2"},
    };
    for (const auto& c : cases) {
        // A new file for each case keeps the damage of one from hiding the next one's fault.
        EXPECT_THAT(Read(ModelFile(c.skinned ? SkinnedCart() : CartPlan()).Set(c.tag, c.offset, c.byte)),
                    HasSubstr(c.fault));
    }

    // Chunks that must be there even when their tables are empty. MTRL and CTRL are not among
    // them; the next test does without both.
    for (const std::string tag : {"GHDR", "RMDL", "VERT", "INDX", "STRP", "ROBJ", "CMDL", "CXLT", "OPLN", "LGHT"}) {
        ModelFile without = cart;
        without.leaves.erase(tag);
        EXPECT_EQ(Read(without), tag + ": missing");
    }
    // The versions accepted elsewhere in these tests are 0x0103 and 0x0104.
    cart.version = 0x0102;
    EXPECT_THAT(Read(cart), HasSubstr("version 0x0102"));
    EXPECT_EQ(Read(ToBytes("3DI2 and so on, and on")), "not a model file");
}

TEST_F(GpmReader, AcceptsWhatIsOddButHarmless) {
    // The upper half of the version word is not looked at, and 0x0104 is as good as 0x0103.
    cart.version = 0xFFFF0104;
    cart.branches = false;
    // Two levels are written, but the header is set to three below; the third then stays empty
    // instead of failing the load.
    cart.level_copies = 2;
    cart.leaves.erase("MTRL");
    cart.leaves.erase("CTRL");
    cart.leaves["LGHT"].clear();
    // All sixteen letters are used and leave no closing zero, so the reader keeps fifteen and ends
    // the name itself.
    cart.Set("GHDR", 0, std::to_array("sixteen letters!")).Set("GHDR", 16, 1).Set("GHDR", 20, 3);
    cart.Set("USRP", 8 + 24, -1).Set("ROBJ", 8 + 20, -1);
    // With no CTRL chunk, an index is not limited by a list of names.
    cart.Set<uint8_t>("PANM", 8 + 68 + 21, 200);                      // a register's own number
    cart.Set<uint8_t>("PANM", 8 + 6, 99).Set("PANM", 8 + 36, ~0ull);  // in a record that neither turns nor scales
    ASSERT_EQ(Read(cart), "");

    EXPECT_STREQ(model->name, "sixteen letters");
    EXPECT_EQ(model->level_count, 3);
    EXPECT_TRUE(model->levels[1] && !model->levels[2]);
    // Two levels of 6 vertices; the absent third adds nothing.
    EXPECT_EQ(model->total_vertices, 12u);
    EXPECT_EQ(model->levels[1]->device_state, &model->device_states[1]);
    EXPECT_EQ(model->levels[0]->strips[0].material, nullptr);
    EXPECT_EQ(model->levels[0]->anims[1].rotation[1].index, 200);
    // The 99 written there belongs to a rotation that the record does not use, so it is dropped
    // rather than checked.
    EXPECT_EQ(model->levels[0]->anims[0].free_matrix, 0);
    EXPECT_EQ(model->collision.objects.size(), 2u);
    EXPECT_EQ(model->occluders.size(), 2u);
}

TEST_F(GpmReader, ConvertsMaterialsAndListsTheirRegisters) {
    // The file lists registers by name and its controllers refer to them by position. DOOR_03,
    // third in the list, becomes register 19, small letters do as well as capitals, and an unknown
    // name ends up as register 0.
    const char* names[] = {"flicker", "SWING", "DOOR_03", "nonsense", "TEX_CAMO1"};
    // A record takes 24 bytes. Writing the last byte of the fifth makes the chunk long enough for
    // the names that follow.
    cart.Set("CTRL", 0, 5).Set<uint8_t>("CTRL", 8 + 5 * 24 - 1, 0);
    for (int i = 0; i < 5; ++i) std::strcpy(reinterpret_cast<char*>(&cart.leaves["CTRL"][8 + 24 * i]), names[i]);
    // Offsets count from the start of the first material's record, behind the count and record
    // size.
    const auto set = [&](size_t offset, std::initializer_list<uint8_t> bytes) {
        for (const uint8_t byte : bytes) cart.Set("MTRL", 8 + offset++, byte);
    };
    set(32, {3});
    set(36 + 16, {3, 3, 3, 7});
    set(56, {'x'});
    set(56 + 16, {8, 17});
    set(76 + 16, {1});  // without a name
    set(516, {113, 3});
    set(524, {114, 2, 0, 0, 1, 2, 3, 4});
    set(536, {117, 4});
    set(548, {113, 1});
    set(556, {115, 0});
    set(564, {5, 6, 7, 8, 0, 0, 0, 0, 2, 3, 1, 0, 0x06, 99, 0, 0, 4, 1, 2, 0});
    ASSERT_EQ(Read(cart), "");

    const GpmMaterial& m = model->materials[0];
    EXPECT_EQ(m.stages[0].kind, GpmStageKind::kNormal1);
    EXPECT_EQ(m.stages[0].source, GpmTextureSource::kImage);
    EXPECT_TRUE(m.stages[0].is_frame && m.stages[0].takes_override && m.stages[0].frame == 7);
    EXPECT_EQ(m.stages[1].kind, GpmStageKind::kNone);
    EXPECT_EQ(m.stages[1].source, GpmTextureSource::kStoredHorizon);
    EXPECT_EQ(m.stages[2].kind, GpmStageKind::kNone);
    EXPECT_THAT(m.registers, ElementsAre(4, 3, 19, 93));
    EXPECT_EQ(m.scalar.index, 0);
    // The frame's register is stored as position 2 and comes out as that name's number in the
    // game.
    EXPECT_EQ(m.frame_register, 19);
    // Colours are read as little-endian words: the bytes 1, 2, 3, 4 give 0x04030201.
    EXPECT_EQ(m.color_controllers[0].start, 0x04030201u);
    EXPECT_EQ(m.constant_colors[0], 0x08070605u);
    EXPECT_THAT(m.color_controller_slots, ElementsAre(GpmColorSlot::kSelfLum, GpmColorSlot::kNone));
    EXPECT_THAT(m.constant_color_slots, ElementsAre(GpmColorSlot::kReflect, GpmColorSlot::kNone));
    // Flags 0x06 have the lowest bit clear, so there is no alpha test, while the next two bits are
    // kept even so.
    EXPECT_TRUE(!m.alpha_test && m.alpha_test_inverted && m.two_sided && m.alpha_reference == 99);

    set(581, {0, 0, 0});  // by time, with no period
    ASSERT_EQ(Read(cart), "");
    // A period of 0 becomes 1, because the clock is divided by it to find the frame.
    EXPECT_EQ(model->materials[0].frame_period_ms, 1);
    set(581, {1, 5, 0});
    // Five names allow the positions 0 to 4.
    EXPECT_THAT(Read(cart), HasSubstr("register 5, of 5"));

    // The same 5 is accepted once there is no list, and the numbers are kept as they stand.
    cart.leaves.erase("CTRL");  // it names the game's registers directly
    ASSERT_EQ(Read(cart), "");
    EXPECT_THAT(model->materials[0].registers, ElementsAre(1, 0, 2, 4));
}

TEST_F(GpmReader, ReadsPartsPointsAndLights) {
    // A part's animation record takes 68 bytes, so the second part, the wheel, begins at 8 + 68.
    // It is pointed at matrix 1, the second of the two now in the table.
    cart.Set("MTRX", 0, 2).Set("MTRX", 8 + 64, kMat4Identity).Set<uint8_t>("PANM", 8 + 68 + 6, 1);
    cart.Set("PANM", 8, std::to_array<uint8_t>({1, 0, 0, 3})).Set("PANM", 8 + 36, GpmController{113, 0, 0, 256, 512});
    // Source 17 runs by the clock, and its index is an offset into the wave, not a register. It
    // must therefore stay 9, while the index 0 of source 113 is looked up and becomes 60.
    cart.Set("PANM", 8 + 60, GpmController{17, 9, 64, -5, 5})
        .Set("ROBJ", 8 + 48, -2.9f)
        .Set<uint8_t>("LGHT", 8 + 33, 0xFF);
    ASSERT_EQ(Read(cart), "");

    const GpmRModel& level = *model->levels[0];
    const GpmSubObjAnim &body = level.anims[0], &wheel = level.anims[1];
    EXPECT_TRUE(body.animated && body.scale_kind == GpmScaleKind::kUniform && body.slide_kind == GpmSlideKind::kAlongZ);
    EXPECT_EQ(body.scale[0].index, 60);
    EXPECT_EQ(body.slide.index, 9);
    EXPECT_EQ(wheel.rotation_kind, GpmRotationKind::kAngles);
    EXPECT_EQ(wheel.rotation[1].index, 60);
    EXPECT_EQ(level.matrices[wheel.free_matrix], kMat4Identity);
    // Cut towards zero: -2.9 becomes -2, not -3.
    EXPECT_EQ(level.sub_objects[0].value, -2);
    // Drawn parts have their pivot in device axes as floats; the collision part beside it keeps
    // (1, 2, 3) in model axes and fixed point.
    EXPECT_EQ(level.sub_objects[1].pivot, (Vec3{-2, 3, 1}));
    EXPECT_EQ(model->collision.objects[1].pivot, (FixVec3{1 << 16, 2 << 16, 3 << 16}));
    EXPECT_EQ(model->userpoints[0].direction, (FixVec3{0, 1 << 16, 0}));

    // Looks the light up at each call, since every Read() replaces the model.
    const auto light = [&] {
        const GpmLight& l = model->lights[0];
        return std::tuple(l.position.z, l.radius, l.color.start, int{l.flags}, l.sub_object);
    };
    // Of the flag byte 0xFF the low four bits are kept.
    EXPECT_EQ(light(), std::tuple(2 << 16, 5.0f, 0xFF102030, 0xF, 1));
    // The record size tells which form of light follows. The short one of 36 bytes has only three
    // flags and no sub-object, so the light belongs to part 0. A size of 40 fits no known form and
    // leaves the light empty.
    ASSERT_EQ(Read(cart.Set("LGHT", 4, 36)), "");
    EXPECT_EQ(light(), std::tuple(2 << 16, 5.0f, 0xFF102030, 0x7, 0));
    ASSERT_EQ(Read(cart.Set("LGHT", 4, 40)), "");
    EXPECT_EQ(light(), std::tuple(0, 0.0f, 0u, 0, 0));

    // When no part is animated the whole table is dropped, so even a parent of 99 is not a fault.
    ASSERT_EQ(Read(cart.Set("PANM", 8, 0).Set<uint8_t>("PANM", 8 + 68 + 1, 0).Set<uint8_t>("PANM", 8 + 4, 99)), "");
    EXPECT_TRUE(model->levels[0]->anims.empty());
}

TEST_F(GpmReader, KnowsTheFourVertexLayouts) {
    // 0x40 marks a skinned format. The formats 0x04 and 0x10 share a stride of 64, which is why
    // five formats make four layouts.
    const struct { uint32_t format, stride; } cases[] = {{0, 40}, {0x04, 64}, {0x10, 64}, {0x40, 56}, {0x50, 80}};
    for (const auto& c : cases) {
        const bool skinned = c.format & 0x40;
        ModelFile file(skinned ? SkinnedCart() : CartPlan());
        // Writing the last byte stretches the chunk to its 12 bytes of header and six vertices of
        // the new stride.
        file.Set("VERT", 8, c.format).Set<uint8_t>("VERT", 12 + 6 * c.stride - 1, 0);
        // The normal follows the position at 12, or at 28 in skinned formats, which keep 16 more
        // bytes between the two. The last vertex is used, so a wrong stride would miss it.
        ASSERT_EQ(Read(file.Set("VERT", 12 + 5 * c.stride + (skinned ? 28 : 12), Vec3{7, 8, 9})), "");
        EXPECT_EQ(model->IsSkinned(), skinned);
        EXPECT_EQ(model->levels[0]->layout.Stride(), c.stride);
        EXPECT_EQ(model->levels[0]->Vertex(5).normal, (Vec3{7, 8, 9}));
    }
}

// Vehicles rest on the lower footprint: turned inside out, they would tip over.
TEST_F(GpmReader, FindsFootprintsAndVolumeKinds) {
    // The whole is 8 high, so the body begins at 1 / 8 and the rotor at 4 / 8.
    models::ModelPlan plan = BoxPlan();
    plan.AddVolume(models::Box({-2, -0.5f, 0}, {1, 0.5f, 1}));  // wheels
    plan.AddVolume(models::Box({-3, -2, 1}, {4, 2, 4}));        // a body, beginning at an eighth of the height
    plan.AddVolume(models::Box({-9, -9, 4}, {9, 9, 8}));        // a rotor, beginning at half of it
    ModelFile file(plan);
    ASSERT_EQ(Read(file), "");
    // The body alone sets the upper footprint, -3 to 4 by -2 to 2; the rotor, wider by far, is
    // left out.
    EXPECT_EQ(model->collision.upper_footprint, (GpmFootprint{-0x30000, 0x40000, -0x20000, 0x20000}));
    // The wheels' sides at 1 and 0.5 are moved out to 1.125, and the one at -2, already farther
    // out, stays.
    EXPECT_EQ(model->collision.lower_footprint, (GpmFootprint{-0x20000, 0x12000, -0x12000, 0x12000}));
    EXPECT_EQ(model->collision.objects[0].first_vehicle_solid, -1);
    // Six planes for each box, so the third volume's begin at 12.
    EXPECT_EQ(model->collision.volumes[2].planes.data(), &model->collision.planes[12]);

    // A volume record takes 36 bytes and opens with its kind. 15 and 20 are read as plain, while 7
    // makes volume 1 the first vehicle solid.
    ASSERT_EQ(Read(file.Set("BVOL", 8, 15).Set("BVOL", 8 + 36, 7).Set("BVOL", 8 + 72, 20)), "");
    EXPECT_EQ(model->collision.volumes[0].kind, GpmVolumeKind::kPlain);
    EXPECT_EQ(model->collision.volumes[2].kind, GpmVolumeKind::kPlain);
    EXPECT_EQ(model->collision.objects[0].first_vehicle_solid, 1);
    EXPECT_EQ(model->collision.upper_footprint, (GpmFootprint{-0x90000, 0x90000, -0x90000, 0x90000}));
    EXPECT_EQ(model->collision.lower_footprint, (GpmFootprint{-0x4A000, 0x4A000, -0x4A000, 0x4A000}));
}

TEST_F(GpmReader, LeavesOutWhatMemoryHasNoRoomFor) {
    const Bytes file = cart.Encode();
    int without_level = 0;
    // Steps through budgets from nothing to almost six times the file, so the memory runs out at
    // one allocation after another.
    for (size_t room = 0; room < 6 * file.size(); room += 64) {
        // The last model must go first, or its memory would add to the room that is meant to be
        // left.
        model = nullptr;
        // This block is taken before the ballast and given back after it, so about that much is
        // free for the reader.
        MemBytes kept_free = mem_AllocBytes(room, "room");
        std::vector<MemBytes> ballast;
        // Halving the size fills smaller and smaller gaps until not even one byte is to be had.
        for (size_t size = kMainHeapBytes; size > 0; size /= 2) {
            while (MemBytes block = mem_AllocBytes(size, "ballast")) ballast.push_back(std::move(block));
        }
        kept_free = {};
        if (!Read(file).empty()) continue;
        Walk(*model);
        // A file may load without its first level; Walk() has just shown that the rest can be used
        // even so.
        without_level += !model->levels[0];
    }
    EXPECT_GT(without_level, 0);
    // The last round had the most room, so nothing may be absent there.
    EXPECT_TRUE(model->levels[0] && model->lights);
}

// In an archive the next file follows at once, and must not be taken for the rest of this one.
TEST_F(GpmReader, RefusesAnArchiveEntryThatIsCutShort) {
    const Bytes whole = SmallestFile();
    // The last 8 bytes go into the next entry, so a reader that ran past the end of the first
    // would find exactly what it lacked.
    const auto cut = whole.end() - 8;
    folder.Mount({{"a.3di", Bytes(whole.begin(), cut)}, {"b.3di", Bytes(cut, whole.end())}});
    GpmModel cut_short;
    EXPECT_EQ(modelgpm_ReadFile("a.3DI", cut_short).fault, "its chunks do not add up");
}

// The parameter chooses the skinned cart, whose vertices and bone palettes take other checks than
// the rigid one's.
class DamagedModel : public GpmReader, public testing::WithParamInterface<bool> {};

TEST_P(DamagedModel, IsRefusedOrSafeToUse) {
    const Bytes whole = WriteModel(GetParam() ? SkinnedCart() : CartPlan());
    // Measured while no model is loaded, to be compared once the last one has been released.
    const size_t in_use = HeapBytesInUse();
    int loaded = 0;
    ForEachDamage(whole, [&](const Bytes& file) {
        // A refusal is a good answer; only what was accepted is walked.
        if (!Read(file).empty()) return;
        EXPECT_EQ(file.size(), whole.size()) << "loaded although it was cut short";
        loaded += Walk(*model) > 0;
    });
    // If all damage were refused, the walk would never have run and the test would show nothing.
    EXPECT_GT(loaded, 0);
    model = nullptr;
    EXPECT_EQ(HeapBytesInUse(), in_use);
}
INSTANTIATE_TEST_SUITE_P(RigidAndSkinned, DamagedModel, testing::Bool());

}  // namespace
