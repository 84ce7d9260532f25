// render/models/sub_objects.cpp
#include "render/models/sub_objects.h"

#include <algorithm>
#include <numbers>
#include <vector>

#include "core/math/math_float.h"
#include "render/context.h"
#include "render/models/controllers.h"
#include "render/models/gpm_model.h"

namespace {

constexpr float kValueOfOne = 256.0f * kGpmUnit;
constexpr float kRadiansPerValue = 2 * std::numbers::pi_v<float> / (256.0f * kGpmFullTurn);
constexpr int kOriginRow = 3;
constexpr Vec3 kUp = {0, 1, 0};

std::vector<Mat4> g_matrices;
std::vector<Mat4> g_earlier_matrices;  // the answer before, which may be this call's inputs or its instance

Vec3 Row(const Mat4& matrix, int row) { return {matrix.m[row][0], matrix.m[row][1], matrix.m[row][2]}; }

void SetRow(Mat4& matrix, int row, Vec3 value) {
    matrix.m[row][0] = value.x;
    matrix.m[row][1] = value.y;
    matrix.m[row][2] = value.z;
}

Mat4 Then(const Mat4& first, const Mat4& second) { return math_MatMulF(second, first); }

Mat4 WithoutTranslation(Mat4 matrix) {
    SetRow(matrix, kOriginRow, {});
    return matrix;
}

const Mat4& InputOf(std::span<const Mat4> inputs, size_t part) {
    return inputs.empty() ? kMat4Identity : inputs[std::min(part, inputs.size() - 1)];
}

float ScaleFactor(const GpmController& controller) {
    return controller.source == kGpmSourceNone ? 1 : modelgpm_EvalValueCtrl(controller) / kValueOfOne;
}

Vec3 ScaleOf(const GpmSubObjAnim& anim) {
    if (!anim.animated || anim.scale_kind == GpmScaleKind::kNone) return {1, 1, 1};
    const float first = ScaleFactor(anim.scale[0]);
    if (anim.scale_kind == GpmScaleKind::kUniform) return {first, first, first};
    return {first, ScaleFactor(anim.scale[1]), ScaleFactor(anim.scale[2])};
}

// Takes the pivot to the origin, and scales about it.
Mat4 ScaledFromPivot(Vec3 pivot, Vec3 scale) {
    return {{{scale.x, 0, 0, 0},
             {0, scale.y, 0, 0},
             {0, 0, scale.z, 0},
             {-scale.x * pivot.x, -scale.y * pivot.y, -scale.z * pivot.z, 1}}};
}

Mat4 TurnedByAngles(Mat4 matrix, const GpmSubObjAnim& anim, std::span<const Mat4> free_matrices) {
    constexpr Mat4 (*kRotations[])(float) = {mat4_RotationY, mat4_RotationX, mat4_RotationZ};
    const Mat4* frame = anim.free_matrix > 0 ? &free_matrices[anim.free_matrix] : nullptr;

    if (frame) matrix = Then(matrix, *frame);
    for (int step = 0; step < 3; ++step) {
        const int axis = anim.reversed ? 2 - step : step;
        if (anim.rotation[axis].source == kGpmSourceNone) continue;
        matrix = Then(matrix, kRotations[axis](modelgpm_EvalValueCtrl(anim.rotation[axis]) * kRadiansPerValue));
    }
    return frame ? Then(matrix, math_Mat3InverseF(WithoutTranslation(*frame))) : matrix;
}

// Its pivot stays where its own input puts it.
Mat4 FacingCamera(const Mat4& input, Vec3 pivot, Vec3 scale) {
    Mat4 camera = RenderContext.camera_rotation;
    SetRow(camera, kOriginRow, mtx_TransformPoint(input, pivot));
    return Then(ScaledFromPivot(pivot, scale), camera);
}

Mat4 UprightToCamera(const Mat4& input, Vec3 pivot) {
    Mat4 matrix = FacingCamera(input, pivot, {1, 1, 1});
    SetRow(matrix, 1, kUp);
    SetRow(matrix, 2, vec_Cross(Row(matrix, 0), kUp));
    return matrix;
}

// The source's input places it, and it follows whatever the controllers have done to its parent.
Mat4 CarriedByParent(const GpmRModel& level, const GpmSubObjAnim& anim, std::span<const Mat4> inputs) {
    const Vec3 pivot = level.sub_objects[anim.source].pivot;
    Mat4 matrix = ScaledFromPivot(pivot, ScaleOf(anim));
    if (anim.animated && anim.rotation_kind == GpmRotationKind::kAngles)
        matrix = TurnedByAngles(matrix, anim, level.matrices);

    const Vec3 own_offset = mtx_TransformPoint(InputOf(inputs, anim.source), pivot) -
                            mtx_TransformPoint(InputOf(inputs, anim.parent), pivot);
    Mat4 placed = InputOf(inputs, anim.source);
    SetRow(placed, kOriginRow, mtx_TransformPoint(g_matrices[anim.parent], pivot) + own_offset);
    return Then(matrix, placed);
}

Mat4 Posed(const GpmRModel& level, size_t part, std::span<const Mat4> inputs) {
    const GpmSubObjAnim& anim = level.anims[part];
    const Vec3 own_pivot = level.sub_objects[part].pivot;
    if (anim.animated && anim.rotation_kind == GpmRotationKind::kFaceCamera)
        return FacingCamera(InputOf(inputs, part), own_pivot, ScaleOf(anim));
    if (anim.animated && anim.rotation_kind == GpmRotationKind::kUprightToCamera)
        return UprightToCamera(InputOf(inputs, part), own_pivot);
    return CarriedByParent(level, anim, inputs);
}

void Animate(const GpmRModel& level, std::span<const Mat4> inputs) {
    for (size_t part = 0; part < level.anims.size(); ++part) {
        const GpmSubObjAnim& anim = level.anims[part];
        Mat4 matrix = Posed(level, part, inputs);
        if (anim.slide_kind != GpmSlideKind::kNone) {
            const int row = static_cast<int>(anim.slide_kind) - static_cast<int>(GpmSlideKind::kAlongX);
            const Vec3 slide = Row(InputOf(inputs, part), row) * (modelgpm_EvalValueCtrl(anim.slide) / kValueOfOne);
            SetRow(matrix, kOriginRow, Row(matrix, kOriginRow) + slide);
        }
        matrix.m[3][3] = InputOf(inputs, anim.source).m[3][3];
        g_matrices[part] = matrix;
    }
}

}  // namespace

std::span<const Mat4> modelgpm_CalcSubObjMatrices(const GpmRModel& level, std::span<const Mat4> inputs,
                                                  const Mat4* instance) {
    const size_t count = level.sub_objects.size();
    if (level.anims.empty() && !instance && inputs.size() >= count) return inputs.first(count);

    g_matrices.swap(g_earlier_matrices);
    g_matrices.resize(count);
    for (size_t part = 0; part < count; ++part) g_matrices[part] = InputOf(inputs, part);
    Animate(level, inputs);
    if (!instance) return g_matrices;

    for (size_t part = 0; part < count; ++part) {
        Mat4& matrix = g_matrices[part];
        const bool hidden = IsHiddenPart(matrix) || IsHiddenPart(InputOf(inputs, part));
        matrix = Then(matrix, *instance);
        if (hidden) HidePart(matrix);
    }
    return g_matrices;
}
