// Lighting, fog and generated coordinates on the card, against their formulas. When these fail, models are lit from
// the wrong side, the haze is at the wrong distance, and shadows and reflections slide.
#include <random>

#include "core/math/math_float.h"
#include "platform/gfx/matrix.h"
#include "tests/platform/gfx/opengl/gl_fixture.h"
#include "tests/platform/gfx/reference_color.h"

namespace {

using namespace gfx;
using namespace test;

// Draws a tiny triangle through the fixed vertex pipeline and compares its colour with the formula
// worked out here. The base fixture gives the device a world and a view matrix and uses the same
// two for its own sums. ColorAt sets the projection anew for each vertex and draws at once, so
// lights, render states and textures must be set before the call. Lighting and fog show directly
// in that colour; coordinates are read off a texture whose colour tells the place. The random
// numbers start from a fixed seed, so a failing round can be repeated.
struct Vertex {
    // The vertices go to the device as raw memory, so the fields below must keep the order and
    // sizes named here: set 0 is the pair, set 1 the three floats.
    static constexpr uint32_t kFormat =
        kVertexXyz | kVertexNormal | kVertexDiffuse | kVertexSpecular | VertexSets(2) | VertexSetOf3(1);
    Vec3 position, normal;
    Argb diffuse = kWhite, specular = kBlack;
    float pair[2];
    Vec3 triple;
};

Vec3 VecOf(const float (&v)[3]) { return {v[0], v[1], v[2]}; }
Float4 Channels(const ColorF& color) { return {color.r, color.g, color.b, color.a}; }

// A turned, unevenly scaled and mirrored object, seen by a turned camera.
class GlVertices : public GlTest {
protected:
    GlVertices() {
        constexpr Mat4 kScale = {{{2, 0, 0, 0}, {0, -0.5f, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};
        // The left matrix acts first: scale, then turn, then move. The -0.5 mirrors and squashes
        // y, which brings out normals that are transformed like positions.
        world = math_Mat4MulF(math_Mat4MulF(kScale, mat4_RotationYawPitchRoll(0.4f, 1.1f, -0.3f)),
                              mat4_Translation({1, 2, 3}));
        device->SetTransform(Xf::World, world);
        device->SetTransform(Xf::View, view);
        device->SetRenderState(RS::ZEnable, false);
    }

    // The generator gives 32 bits, so dividing by 2 to the 32nd yields 0 up to just below 1;
    // rounding to float can still return the upper bound itself.
    float Random(float least, float most) { return least + (most - least) * (random() / 4294967296.0); }
    Vec3 RandomVec() { return {Random(-1, 1), Random(-1, 1), Random(-1, 1)}; }
    ColorF RandomColor(float least, float most) {
        return {Random(least, most), Random(least, most), Random(least, most), Random(least, most)};
    }
    Vertex RandomVertex() {
        return {RandomVec(), RandomVec(), Argb(random()), Argb(random()), {Random(0, 1), Random(0, 1)}, RandomVec()};
    }

    Vec3 InWorld(const Vertex& vertex) const { return mtx_TransformPoint(world, vertex.position); }
    Vec3 InCamera(const Vertex& vertex) const { return mtx_TransformPoint(view, InWorld(vertex)); }
    Vec3 WorldNormal(const Vertex& vertex) const {
        // The inverse transpose keeps normals upright under uneven scale: where y is scaled by
        // -0.5, the normal's y is scaled by -2. The length changes with it, hence the normalizing.
        return vec_Normalize(mtx_RotateVector(math_Mat4TransposeF(math_Mat3InverseF(world)), vertex.normal));
    }

    // The colour at one vertex: a tiny triangle round it is magnified over the back buffer.
    Argb ColorAt(const Vertex& vertex, uint32_t format = Vertex::kFormat) {
        constexpr float kTiny = 1.0f / 512;
        constexpr Mat4 kMagnify = {{{1 / kTiny, 0, 0, 0}, {0, 1 / kTiny, 0, 0}, {0, 0, 0, 0}, {0, 0, 0.5f, 1}}};
        // Undoes world and view and moves the vertex to the origin, so that the device's product
        // of all three matrices leaves just the offset from the vertex. The magnifier then
        // multiplies it by 512 and puts everything at depth 0.5.
        const Mat4 back_to_vertex =
            math_Mat4MulF(math_Mat3InverseF(math_Mat4MulF(world, view)), mat4_Translation(-vertex.position));
        device->SetTransform(Xf::Projection, math_Mat4MulF(back_to_vertex, kMagnify));
        Vertex triangle[] = {vertex, vertex, vertex};
        // The offsets add up to zero, so the vertex itself lands in the middle of the picture. On
        // screen the corners run clockwise even though the world matrix mirrors, because the
        // projection undoes that too.
        triangle[0].position += Vec3{-1, 1, 0} * kTiny;
        triangle[1].position += Vec3{2, 1, 0} * kTiny;
        triangle[2].position += Vec3{-1, -2, 0} * kTiny;
        Wipe(0);
        device->SetVertexFormat(format);
        device->DrawUp(Prim::TriangleList, 1, triangle, sizeof(Vertex));
        return Pixel();
    }

    std::mt19937 random{3};
    Mat4 world;
    const Mat4 view = mat4_LookAtLH({-6, 5, -4}, {0, 0, 0}, {0, 1, 0});
};

class GlLighting : public GlVertices {
protected:
    GlLighting() { Show(kArgDiffuse); }

    Light RandomLight() {
        const Vec3 place = RandomVec() * 6, way = RandomVec();
        // Colours below 0 and above 1 are meant to meet in the sum, and some ranges are too short
        // to reach the vertex. The constant attenuation is at least 0.5, so the divisor in
        // Reference cannot be zero.
        return {random() % 2 ? LightType::Point : LightType::Directional,
                RandomColor(-0.6f, 1.5f),
                RandomColor(0, 0.1f),
                {place.x, place.y, place.z},
                {way.x, way.y, way.z},
                Random(4, 12),
                {Random(0.5f, 1), Random(0, 0.1f), Random(0, 0.05f)}};
    }

    // `colors`: diffuse, ambient and emissive, from wherever they come.
    Argb Reference(const Vertex& vertex, const std::array<Float4, 3>& colors, Argb ambient_state,
                   std::span<const Light> lights) const {
        Float4 direct = {}, ambient = ToFloat4(ambient_state);
        for (const Light& light : lights) {
            const bool point = light.type == LightType::Point;
            const Vec3 to_light = point ? VecOf(light.position) - InWorld(vertex) : -VecOf(light.direction);
            const float d = vec_Length(to_light);
            // Directional lights do not fade, and beyond its range a point light gives nothing at
            // all. With attenuation {0.5, 0.1, 0.05} and d = 2 the share is 1 / 0.9, about 1.11:
            // close lights may exceed 1.
            const float share = !point ? 1 : d > light.range ? 0 : 1 / vec_Dot(VecOf(light.attenuation), {1, d, d * d});
            for (int i = 0; i < 3; ++i) {
                // A light behind the surface adds no direct part, but its ambient part below still
                // counts.
                direct[i] += Channels(light.diffuse)[i] * share *
                             std::max(vec_Dot(WorldNormal(vertex), vec_Normalize(to_light)), 0.0f);
                ambient[i] += Channels(light.ambient)[i] * share;
            }
        }
        Float4 lit = colors[0];
        // Alpha stays that of the diffuse colour, whatever the lights do. Nothing is clamped
        // before the whole sum is made, so a negative light can take back what another one gave.
        for (int i = 0; i < 3; ++i) lit[i] = colors[2][i] + colors[1][i] * ambient[i] + colors[0][i] * direct[i];
        return ToArgb(lit);
    }
};

TEST_F(GlLighting, EqualsTheFormulaForRandomLightsMaterialsAndSources) {
    for (int round = 0; round < 300; ++round) {
        const Vertex vertex = RandomVertex();
        const Material material = {RandomColor(0, 1), RandomColor(0, 1), RandomColor(0, 0.3f)};
        const Argb ambient = random() & 0xFF3F3F3F;
        device->SetMaterial(material);
        device->SetRenderState(RS::Ambient, ambient);

        // Slots far apart, up to one more than is used; a slot that is off between them.
        std::vector<Light> lights(round % (kMaxActiveLights + 2));
        // Goes through all the slots, used or not, because lights switched on in an earlier round
        // would otherwise go on shining.
        for (size_t n = 0; n <= kMaxActiveLights; ++n) {
            if (n < lights.size()) device->SetLight(500 * n, lights[n] = RandomLight());
            device->EnableLight(500 * n, n < lights.size());
        }
        // Set but not switched on, so it must add nothing.
        device->SetLight(7, RandomLight());
        // The light in the highest slot is the one too many. The device must leave it out, as the
        // formula now does.
        lights.resize(std::min<size_t>(lights.size(), kMaxActiveLights));

        const bool vertex_has_colors = round % 7 != 0, vertex_colors_count = round % 11 != 0;
        device->SetRenderState(RS::ColorVertex, vertex_colors_count);
        std::array<Float4, 3> colors = {Channels(material.diffuse), Channels(material.ambient),
                                        Channels(material.emissive)};
        for (int n = 0;
             const RS state : {RS::DiffuseMaterialSource, RS::AmbientMaterialSource, RS::EmissiveMaterialSource}) {
            const uint32_t source = random() % 3;
            device->SetRenderState(state, source);
            // Source 0 is the material, 1 the diffuse and 2 the specular colour of the vertex. If
            // the vertex has no colours, or they are told not to count, the material is used
            // whatever the source says.
            if (source > 0 && vertex_has_colors && vertex_colors_count)
                colors[n] = ToFloat4(source == 1 ? vertex.diffuse : vertex.specular);
            ++n;
        }
        const Argb seen = ColorAt(vertex, vertex_has_colors ? Vertex::kFormat : kVertexXyz | kVertexNormal);
        ASSERT_TRUE(IsNear(seen, Reference(vertex, colors, ambient, lights))) << "round " << round;
    }
}

TEST_F(GlLighting, SwitchedOffHandsOnTheVertexColourOrWhite) {
    // A light that is on must make no difference once lighting as a whole is off.
    device->EnableLight(0, true);
    device->SetRenderState(RS::Lighting, false);
    const Vertex vertex = RandomVertex();
    EXPECT_EQ(ColorAt(vertex), vertex.diffuse);
    EXPECT_EQ(ColorAt(vertex, kVertexXyz), kWhite);
}

TEST_F(GlLighting, FogThickensWithDepthOrRangeAndLeavesAlphaAlone) {
    constexpr float kStart = 8, kEnd = 12, kDensity = 0.1f;
    constexpr Argb kFogColor = 0x0020F080;
    device->SetRenderState(RS::Lighting, false);
    device->SetRenderState(RS::FogEnable, true);
    device->SetRenderState(RS::FogColor, kFogColor);
    device->SetRenderState(RS::FogStart, kStart);
    device->SetRenderState(RS::FogEnd, kEnd);
    device->SetRenderState(RS::FogDensity, kDensity);
    for (int round = 0; round < 96; ++round) {
        Vertex vertex = RandomVertex();
        vertex.position = vertex.position * 3;
        const int mode = round % 4;
        // Sixteen rounds go through all the combinations of mode, range and table. Round 13 has
        // mode 1, by range, as table fog.
        const bool by_range = round / 4 % 2, as_table = round / 8 % 2;
        device->SetRenderState(RS::FogVertexMode, as_table ? 0 : mode);
        device->SetRenderState(RS::FogTableMode, as_table ? mode : 0);
        device->SetRenderState(RS::RangeFogEnable, by_range);

        const float d = by_range ? vec_Length(InCamera(vertex)) : InCamera(vertex).z;
        // Indexed by mode: none takes the specular alpha, then come exponential, squared
        // exponential and linear. The result is the share of the vertex colour that is kept. At d
        // = 10 both exponentials give e to the -1, about 0.37, and the linear one (12 - 10) / 4 =
        // 0.5.
        const float by_mode[] = {ToFloat4(vertex.specular)[3], std::exp(-kDensity * d),
                                 std::exp(-kDensity * d * kDensity * d),
                                 std::clamp((kEnd - d) / (kEnd - kStart), 0.0f, 1.0f)};
        Float4 expected = ToFloat4(vertex.diffuse);
        for (int i = 0; i < 3; ++i) expected[i] = std::lerp(ToFloat4(kFogColor)[i], expected[i], by_mode[mode]);
        ASSERT_TRUE(IsNear(ColorAt(vertex), ToArgb(expected))) << "round " << round;
    }
}

TEST_F(GlVertices, CoordinatesComeFromTheirSourceThroughTheirMatrix) {
    // Red and green tell where the texture was read.
    Picture ramp(256, 256);
    // One texel is one step of a byte: red is the column and green the row, so the colour seen is
    // the coordinate pair itself.
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x) ramp.At(x, y) = kBlack | x << 16 | y << 8;
    const auto texture = MakeTexture(256, 256, ramp.pixels);
    device->SetTexture(1, texture.get());
    device->SetStage(1, TS::ColorOp, TexOp::SelectArg1);
    device->SetStage(1, TS::AlphaOp, TexOp::SelectArg1);
    // Coordinates outside 0 to 1 then read the edge texel, full or zero, instead of starting again
    // from the other side.
    for (const SS axis : {SS::AddressU, SS::AddressV}) device->SetSampler(1, axis, Address::Clamp);
    constexpr Mat4 kMatrix = {
        {{0.2f, -0.1f, 0.1f, 9}, {0.1f, 0.15f, 0, 9}, {0.02f, 0.03f, 0.05f, 9}, {0.3f, 0.4f, 1.5f, 9}}};
    device->SetTransform(TextureXf(1), kMatrix);

    for (int round = 0; round < 8; ++round) {
        const Vertex vertex = RandomVertex();
        const Vec3 eye = InCamera(vertex), normal = mtx_RotateVector(view, WorldNormal(vertex));
        // The last source is the reflected view direction, E - 2 (E . N) N. A surface facing the
        // camera, E = (0, 0, 1) and N = (0, 0, -1), sends it straight back as (0, 0, -1).
        const std::pair<uint32_t, Vec3> sources[] = {
            {0, {vertex.pair[0], vertex.pair[1], 1}},
            {1, vertex.triple},
            {kCoordCameraPosition, eye},
            {kCoordCameraNormal, normal},
            {kCoordCameraReflection, vec_Normalize(eye) - normal * (2 * vec_Dot(vec_Normalize(eye), normal))}};
        for (const auto& [index, given] : sources) {
            // A pair is (u, v, 1, 0): the matrix's last row has no say.
            const Vec3 moved = index == 0 ? mtx_RotateVector(kMatrix, given) : mtx_TransformPoint(kMatrix, given);
            // The matrix stays set throughout, so the first case shows that "off" ignores it. The
            // pair (0.5, 0.5) moves to (0.17, 0.055, 0.1); projected, it is divided by its third
            // part and reads (1.7, 0.55), where 1.7 is held at the edge.
            const std::pair<uint32_t, Vec3> transforms[] = {
                {kTransformOff, given},
                {kTransformCount2, moved},
                {kTransformCount3, moved},
                {kTransformCount3 | kTransformProjected, moved * (1 / moved.z)}};
            for (const auto& [flags, at] : transforms) {
                device->SetStage(1, TS::TexCoordIndex, index);
                device->SetStage(1, TS::TextureTransformFlags, flags);
                ASSERT_TRUE(IsNear(ColorAt(vertex), ToArgb({at.x, at.y, 0, 1})))
                    << std::hex << index << ", flags " << flags;
            }
        }
    }
}

TEST_F(GlVertices, CubeFacesAndVolumeLayersLieWhereTheirCoordinatesPoint) {
    const auto cube = device->CreateCube(2, 1, 0, Format::A8R8G8B8, Pool::Managed);
    // The top left texel alone is marked, with the face's number plus one, so a swapped, turned or
    // mirrored face gives a wrong number or 0.
    for (Argb face = 0; face < kCubeFaceCount; ++face)
        cube->Level(0, face)->WriteArgb(std::vector<Argb>{face + 1, 0, 0, 0});
    const auto volume = device->CreateVolume(1, 1, 2, 1, Format::A8R8G8B8, Pool::Managed);
    volume->Level(0)->WriteArgb(std::vector{kRed, kGreen});
    Show(kArgTexture);
    device->SetStage(0, TS::TexCoordIndex, 1);

    // Towards the top left texel of each face.
    constexpr Vec3 kWays[] = {{2, 1, 1}, {-2, 1, -1}, {-1, 2, -1}, {-1, -2, 1}, {-1, 1, 2}, {1, 1, -2}};
    device->SetTexture(0, cube.get());
    for (Argb face = 0; face < kCubeFaceCount; ++face) EXPECT_EQ(ColorAt({.triple = kWays[face]}), face + 1);
    device->SetTexture(0, volume.get());
    // 0.25 and 0.75 are the middles of the two layers, so neither read mixes them.
    EXPECT_EQ(ColorAt({.triple = {0, 0, 0.25f}}), kRed);
    EXPECT_EQ(ColorAt({.triple = {0, 0, 0.75f}}), kGreen);
}

}  // namespace
