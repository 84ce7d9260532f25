// tests/core/math/math_test.cpp
//
// When these fail, objects stand or aim differently on the server and on its clients.
#include "core/math/math.h"

#include <gtest/gtest.h>

#include "core/math/math_float.h"
#include "core/random.h"

namespace {

constexpr Placement kTilted = {{100 * kFixOne, 200 * kFixOne, 5 * kFixOne}, 0x20000000, 0x10000000, 0x08000000};
constexpr FixVec3 kPoint = {10 * kFixOne, 2 * kFixOne, -3 * kFixOne};

template <class Matrix>
void ExpectNear(const Matrix& a, const Matrix& b, double tolerance) {
    for (size_t i = 0; i < std::size(a.m); ++i) {
        for (size_t j = 0; j < std::size(a.m); ++j) EXPECT_NEAR(a.m[i][j], b.m[i][j], tolerance) << i << ", " << j;
    }
}

void ExpectNear(FixVec3 a, FixVec3 b, int tolerance) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

TEST(FixedMath, APlacementTakesPointsThereAndBackToTheLastBit) {
    const FixMatrix matrix = math_MatFromPlacement(kTilted);
    EXPECT_EQ(matrix, (FixMatrix{{{2739980, -3130329, -534534, 100 * kFixOne},
                                  {2740112, 2687318, -1691826, 200 * kFixOne},
                                  {1605137, 755999, 3800549, 5 * kFixOne}}}));
    const FixVec3 in_world = math_TransformPoint(matrix, kPoint);
    EXPECT_EQ(in_world, (FixVec3{6908955, 13698626, 423957}));
    EXPECT_EQ(mtx_TransformPointFixed(math_MatTransposeInv(matrix), in_world), (FixVec3{655359, 131072, -196608}));
    EXPECT_EQ(math_MatToAngles(matrix), (Placement{kTilted.pos, 0x20004051, 0x10002087, 0x07FFF683}));
}

TEST(FixedMath, ProductsAndScalesAgreeWithTheirSteps) {
    const FixMatrix outer = math_MatFromPlacement(kTilted);
    const FixMatrix inner = math_MatFromPlacementScaled({{kFixOne, 0, 0}, -0x30000000, 0, 0x01000000}, 3 * kFixOne);
    const FixVec3 scaled = math_TransformPoint(inner, kPoint);
    ExpectNear(math_TransformPoint(math_MatMul(outer, inner), kPoint), math_TransformPoint(outer, scaled), 2);
    ExpectNear(mtx_TransformPointFixed(math_MatInverseScaled(inner, 3 * kFixOne), scaled), kPoint, 4);
    EXPECT_EQ(mtx_TransformFixed(math_MatInverseScaled(inner, 0), kPoint), FixVec3{});
    EXPECT_EQ(math_DirFromAngles({{1, 2, 3}, kQuarterTurn, 0, 0}, kFixOne), (FixVec3{-2, kFixOne + 2, 3}));
}

TEST(FixedMath, TheSineTableIsExactAtTheQuarterTurns) {
    math_InitSinTable();
    const int cases[][2] = {{0, 0},   {1, 25735},      {128, 2965820}, {256, kRotOne},
                            {512, 0}, {768, -kRotOne}, {1280, kRotOne}};
    for (const auto& [index, sine] : cases) EXPECT_EQ(math_SinTable[index], sine) << index;
    EXPECT_EQ(math_Sin(0xFFF00000), 0);
    EXPECT_EQ(math_Sin(0x3FE00000), kRotOne);
    EXPECT_EQ(math_Cos(0x3FE00000), 0);
}

TEST(FixedMath, VectorsNumbersAndPowers) {
    EXPECT_EQ(math_Cross({kFixOne, 0, 0}, {0, kFixOne, 0}), (FixVec3{0, 0, -kFixOne}));
    EXPECT_EQ(math_NormalizeFixed({3 << 28, 0, -(4 << 28)}), (FixVec3{39321, 0, -52428}));
    EXPECT_EQ(math_NormalizeFixed({}), FixVec3{});

    const std::pair<const char*, int32_t> numbers[] = {
        {"1.5", 0x18000}, {"0.1", 0x199A}, {"12.345", 0xC5852}, {"2", 0x20000}, {"-2", 0}};
    for (const auto& [text, value] : numbers) EXPECT_EQ(math_ParseFixed(text), value) << text;

    const int powers[][3] = {{2, 10, 1024}, {2, -1, 0}, {-3, 3, -27}, {0, -1, 0}, {-1, INT32_MIN, 1}};
    for (const auto& [base, exponent, power] : powers) EXPECT_EQ(math_IPowI(base, exponent), power);
    EXPECT_EQ(math_PowI(2, -2), 0.25);
}

TEST(FloatMath, ObjectsAreDrawnWhereTheWorldHasThem) {
    const FixMatrix fixed = math_MatFromPlacement(kTilted);
    const Mat4 world = math_D3DMatFromPlacement(kTilted);
    ExpectNear(world, math_MatToD3D(fixed), 1e-5);
    ExpectNear(math_MatFromD3D(math_MatToD3D(fixed)), fixed, 1);
    ExpectNear(math_VecFromD3D(mtx_TransformPoint(world, math_VecToD3D(kPoint))), math_TransformPoint(fixed, kPoint),
               3);
    ExpectNear(math_D3DMatFromPlacementScaled(kTilted, 0x28000),
               math_MatToD3D(math_MatFromPlacementScaled(kTilted, 0x28000)), 1e-5);
    const Vec3 pivot = math_VecToD3D(kTilted.pos);
    ExpectNear(math_VecFromD3D(mtx_TransformPoint(math_D3DMatFromObject(kTilted), pivot)), kTilted.pos, 4);
    EXPECT_EQ(math_VecToD3D({kFixOne, 2 * kFixOne, 3 * kFixOne}), (Vec3{-2, 3, 1}));
    EXPECT_EQ(math_VecFromD3D({-1.9f / 65536, 0, 0}).y, 1);
}

TEST(FloatMath, ProductsKeepTheirOrderAndInversesUndoThem) {
    const Mat4 move = mat4_Translation({1, 0, 0}), turn = mat4_RotationY(1.5707964f);
    EXPECT_NEAR(mtx_TransformPoint(math_MatMulF(turn, move), {}).z, -1, 1e-6);
    ExpectNear(math_Mat4MulF(move, turn), math_MatMulF(turn, move), 0);

    const Mat4 world = math_D3DMatFromPlacementScaled(kTilted, 0x28000);
    ExpectNear(math_MatMulF(math_Mat3InverseF(world), world), kMat4Identity, 1e-4);
    EXPECT_EQ(math_MatFromDir({0, 0, 5}), kMat4Identity);
    EXPECT_NEAR(mtx_RotateVector(math_MatFromDir({3, 0, 4}), {3, 0, 4}).z, 5, 1e-6);
    EXPECT_EQ(color_ScaleRGB(200, 100, 50, 2), 0x00FFC864u);
}

TEST(FloatMath, RotationsSurviveEulerAnglesAndQuaternions) {
    // The last three are near half turns, one about each axis.
    for (const EulerDeg angles : {EulerDeg{30, 20, -10}, {175, 5, 170}, {170, 3, 4}, {2, -3, 178}}) {
        const Mat3 rotation = math_Mat3FromEulerDeg(angles);
        const EulerDeg back = math_Mat3ToEulerDeg(rotation);
        EXPECT_NEAR(back.heading, angles.heading, 1e-3);
        EXPECT_NEAR(back.pitch, angles.pitch, 1e-3);
        EXPECT_NEAR(back.roll, angles.roll, 1e-3);
        ExpectNear(math_QuatToMat3(math_Mat3ToQuat(rotation)), rotation, 1e-5);
    }
    const Quat east = math_Mat3ToQuat(math_Mat3FromEulerDeg({80, 0, 0}));
    for (const Quat north : {Quat{0, 0, 0, 1}, Quat{0, 0, 0, -1}}) {
        EXPECT_NEAR(math_Mat3ToYawDeg(math_QuatToMat3(math_QuatSlerp(east, north, 0.25f))).heading, 20, 1e-3);
    }
}

TEST(Random, EveryMissionBeginsWithTheSameNumbers) {
    math_Rand16();
    math_SeedMissionStreams();
    for (const int expected : {0x0EA8, 0x3F00, 0x3C15, 0x52BD}) EXPECT_EQ(math_Rand16(), expected);
    EXPECT_EQ(math_Rand16A(), 0x0908);
    EXPECT_EQ(math_Rand16B(), 0x87B4);
}

}  // namespace
