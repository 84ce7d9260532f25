#include "platform/gfx/matrix.h"

#include <gtest/gtest.h>

#include <numbers>

#include "core/math/math_float.h"

namespace {

constexpr float kQuarter = std::numbers::pi_v<float> / 2;

testing::AssertionResult Near(Vec3 found, Vec3 expected) {
    if (vec_Length(found - expected) < 1e-3f) return testing::AssertionSuccess();
    return testing::AssertionFailure() << found.x << ", " << found.y << ", " << found.z;
}

TEST(Matrix, ACameraSeesItsFrustumFillTheViewport) {
    // Looking along +X, so that -Z is to the right.
    const Mat4 camera =
        math_Mat4MulF(mat4_LookAtLH({10, 5, 0}, {20, 5, 0}, {0, 1, 0}), mat4_PerspectiveFovLH(kQuarter, 2, 1, 11));
    const gfx::Viewport viewport{100, 50, 400, 200, 0.5f, 1};
    EXPECT_TRUE(Near(mtx_Project(camera, viewport, {11, 5, 0}), {300, 150, 0.5f}));
    EXPECT_TRUE(Near(mtx_Project(camera, viewport, {21, 16, -22}), {500, 50, 1}));
}

TEST(Matrix, RotationsTurnInTheSenseAndOrderOfTheAxisRotations) {
    const Vec3 p{1, 2, 3};
    EXPECT_TRUE(Near(mtx_RotateVector(mat4_RotationYawPitchRoll(kQuarter, kQuarter, kQuarter), p), {1, -3, 2}));
    EXPECT_TRUE(Near(mtx_RotateVector(mat4_RotationQuaternion(quat_RotationAxis({0, 5, 0}, 0.7f)), p),
                     mtx_RotateVector(mat4_RotationY(0.7f), p)));
}

}  // namespace
