// core/math/math_float.cpp
#include "core/math/math_float.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/math/math.h"

namespace {

// Carries placements, points and rotations between the fixed-point world and the float matrices of
// drawing, and does the vector, matrix and quaternion work there. Rows hold the images of the axes
// and the fourth row the offset, so the fixed-point matrices are transposed on the way as well as
// having their axes exchanged. Placements are built up step by step with math_MatMulF, using the
// same math_SinCos as the fixed-point matrices. The 3 x 3 products and the Euler angles borrow the
// 4 x 4 functions, with an offset of zero.
constexpr double kDegreesPerRadian = 57.29577951308232;

// Device axis i is world axis kWorldAxis[i], times kAxisSign[i].
constexpr int kWorldAxis[3] = {1, 2, 0};
// One sign among axes that are merely cycled changes the handedness, so turns must be expressed
// anew for the device, as ThenPlace does.
constexpr int kAxisSign[3] = {-1, 1, 1};

enum DeviceAxis { kX, kY, kZ };

Vec3 Row(const Mat4& matrix, int row) { return {matrix.m[row][0], matrix.m[row][1], matrix.m[row][2]}; }

Mat4 FromRows(Vec3 x, Vec3 y, Vec3 z, Vec3 offset) {
    return {{{x.x, x.y, x.z, 0}, {y.x, y.y, y.z, 0}, {z.x, z.y, z.z, 0}, {offset.x, offset.y, offset.z, 1}}};
}

// The rotation that takes one axis towards another.
Mat4 Turn(DeviceAxis from, DeviceAxis to, float sine, float cosine) {
    Mat4 turn = kMat4Identity;
    turn.m[from][from] = turn.m[to][to] = cosine;
    // Row `from` is where that axis ends up: cosine along itself, sine along `to`. Exchanging the
    // two arguments reverses the turn.
    turn.m[from][to] = sine;
    turn.m[to][from] = -sine;
    return turn;
}

Mat4 ThenTurn(const Mat4& matrix, DeviceAxis from, DeviceAxis to, int32_t angle) {
    if (angle == 0) return matrix;
    const SinCos turn = math_SinCos(angle);
    constexpr float kUnit = 1.0f / kRotOne;
    return math_MatMulF(Turn(from, to, static_cast<float>(turn.sin) * kUnit, static_cast<float>(turn.cos) * kUnit),
                        matrix);
}

Mat4 ThenPlace(Mat4 matrix, const Placement& placement) {
    // The world's roll takes y towards z. As y is -X and z is Y, that is Y towards X here; pitch
    // and yaw follow in the same way. The order must match math_MatFromPlacementScaled.
    matrix = ThenTurn(matrix, kY, kX, placement.roll);
    matrix = ThenTurn(matrix, kZ, kY, placement.pitch);
    matrix = ThenTurn(matrix, kX, kZ, placement.yaw);
    return math_MatMulF(mat4_Translation(math_VecToD3D(placement.pos)), matrix);
}

float Degrees(double radians) { return static_cast<float>(radians * kDegreesPerRadian); }

float Radians(float degrees) { return static_cast<float>(degrees * (std::numbers::pi / 180)); }

int LargestOfDiagonal(const Mat3& rotation) {
    const int of_two = rotation.m[0][0] > rotation.m[1][1] ? 0 : 1;
    return rotation.m[2][2] > rotation.m[of_two][of_two] ? 2 : of_two;
}

}  // namespace

// A float holds 24 significant bits, so coordinates beyond 256.0 can lose their lowest bits.
Vec3 math_VecToD3D(FixVec3 v) { return {math_FixToFloat(-v.y), math_FixToFloat(v.z), math_FixToFloat(v.x)}; }

FixVec3 math_VecFromD3D(Vec3 v) { return {math_FloatToFix(v.z), math_FloatToFix(-v.x), math_FloatToFix(v.y)}; }

FixVec3 math_VecFromD3DMatrixPos(const Mat4& matrix) { return math_VecFromD3D(Row(matrix, 3)); }

Mat4 math_MatToD3D(const FixMatrix& matrix) {
    Mat4 result = mat4_Translation(math_VecToD3D(math_MatPosition(matrix)));
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            // Row i, column j here is column i, row j there, with both axes exchanged. For i = 2
            // and j = 0 the entry is -m[1][0]: how far the world's x axis leans towards -y.
            const int32_t entry = kAxisSign[i] * kAxisSign[j] * matrix.m[kWorldAxis[j]][kWorldAxis[i]];
            result.m[i][j] = static_cast<float>(entry) * (1.0f / kRotOne);
        }
    }
    return result;
}

FixMatrix math_MatFromD3D(const Mat4& matrix) {
    FixMatrix result = math_MatIdentityAt(math_VecFromD3DMatrixPos(matrix));
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) {
            const double scale = kAxisSign[i] * kAxisSign[j] * kRotOne;
            result.m[kWorldAxis[j]][kWorldAxis[i]] = math_Trunc(matrix.m[i][j] * scale);
        }
    }
    return result;
}

FixMatrix math_Mat3ToFix(const Mat3& rotation) { return math_MatFromD3D(math_Mat4FromMat3(rotation)); }

Mat4 math_D3DMatFromPlacement(const Placement& placement) { return ThenPlace(kMat4Identity, placement); }

Mat4 math_D3DMatFromPlacementScaled(const Placement& placement, uint32_t scale) {
    const float k = static_cast<float>(scale) * (1.0f / kFixOne);
    // The scale comes first, so it stretches the object but not its position. 0x18000 gives 1.5.
    return ThenPlace(FromRows({k, 0, 0}, {0, k, 0}, {0, 0, k}, {}), placement);
}

Mat4 math_D3DMatFromObject(const Placement& placement) {
    // Moves the pivot to the origin, turns, and moves it back, so the position itself stays where
    // it is.
    return ThenPlace(mat4_Translation(-math_VecToD3D(placement.pos)), placement);
}

float vec_Length(Vec3 vector) { return std::sqrt(vec_Dot(vector, vector)); }

Vec3 vec_Normalize(Vec3 v) {
    const float length = vec_Length(v);
    return length == 0 ? Vec3{} : Vec3{v.x / length, v.y / length, v.z / length};
}

Vec4 vec4_DivScalar(Vec4 v, float divisor) {
    // A divisor of 0 is not caught here and gives infinities or NaNs.
    const float k = 1 / divisor;
    return {v.x * k, v.y * k, v.z * k, v.w * k};
}

float math_FloorF(float value) { return std::floor(value); }

Argb color_ScaleRGB(int red, int green, int blue, float factor) {
    const auto scaled = [factor](int channel) -> Argb {
        // Held at 255 before the conversion and at 0 after it, since a negative channel would set
        // bits of its neighbours. 200 times 1.5 gives 255, and a NaN gives 0.
        return std::max(0, math_Trunc(std::min(static_cast<float>(channel) * factor, 255.0f)));
    };
    return scaled(red) << 16 | scaled(green) << 8 | scaled(blue);
}

Vec3 mtx_TransformPoint(const Mat4& matrix, Vec3 point) { return mtx_RotateVector(matrix, point) + Row(matrix, 3); }

Vec3 mtx_RotateVector(const Mat4& matrix, Vec3 v) {
    return Row(matrix, 0) * v.x + Row(matrix, 1) * v.y + Row(matrix, 2) * v.z;
}

Vec4 math_TransformPoint4F(const Mat4& matrix, Vec3 point) {
    const Vec3 p = mtx_TransformPoint(matrix, point);
    const auto& m = matrix.m;
    // The fourth column gives w, which is 1 for an affine matrix. Nothing is divided by it here.
    return {p.x, p.y, p.z, point.x * m[0][3] + point.y * m[1][3] + point.z * m[2][3] + m[3][3]};
}

Mat4 mat4_Translation(Vec3 offset) { return FromRows({1, 0, 0}, {0, 1, 0}, {0, 0, 1}, offset); }

Mat4 mat4_RotationX(float radians) { return Turn(kY, kZ, std::sin(radians), std::cos(radians)); }

Mat4 mat4_RotationY(float radians) { return Turn(kZ, kX, std::sin(radians), std::cos(radians)); }

Mat4 mat4_RotationZ(float radians) { return Turn(kX, kY, std::sin(radians), std::cos(radians)); }

Mat4 math_MatMulF(const Mat4& second, const Mat4& first) {
    // The rows of `first` are taken through `second`, the offset as a point and the others as
    // directions. The fourth columns are ignored, so a projection needs math_Mat4MulF.
    return FromRows(mtx_RotateVector(second, Row(first, 0)), mtx_RotateVector(second, Row(first, 1)),
                    mtx_RotateVector(second, Row(first, 2)), mtx_TransformPoint(second, Row(first, 3)));
}

Mat4 math_Mat4MulF(const Mat4& first, const Mat4& second) {
    const auto& a = first.m;
    const auto& b = second.m;
    Mat4 product;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) {
            product.m[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j] + a[i][3] * b[3][j];
        }
    }
    return product;
}

Mat4 math_Mat4TransposeF(const Mat4& matrix) {
    Mat4 transposed;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) transposed.m[i][j] = matrix.m[j][i];
    }
    return transposed;
}

Mat4 math_Mat3InverseF(const Mat4& matrix) {
    const Vec3 x = Row(matrix, 0), y = Row(matrix, 1), z = Row(matrix, 2);
    // The cross products of the rows, divided by the determinant, are the columns of the inverse.
    // With a uniform scale of 2 they have length 4 and the determinant is 8, which leaves 0.5.
    const float determinant = vec_Dot(x, vec_Cross(y, z));
    if (determinant == 0) return kMat4Identity;

    const float k = 1 / determinant;
    const Mat4 inverse =
        math_Mat4TransposeF(FromRows(vec_Cross(y, z) * k, vec_Cross(z, x) * k, vec_Cross(x, y) * k, {}));
    // The offset is undone after the rotation, so it has to go through the inverse itself before
    // it is negated.
    return FromRows(Row(inverse, 0), Row(inverse, 1), Row(inverse, 2), -mtx_RotateVector(inverse, Row(matrix, 3)));
}

Mat4 math_MatFromDir(Vec3 direction) {
    const Vec3 forward = vec_Normalize(direction);
    // Level, and at right angles to the direction. Forward along Z gives right along X and up
    // along Y.
    const Vec3 right = vec_Normalize({forward.z, 0, -forward.x});
    // Transposed, so that a row vector times the matrix yields its dot products with the three
    // axes.
    return math_Mat4TransposeF(FromRows(right, vec_Normalize(vec_Cross(forward, right)), forward, {}));
}

Mat3 math_Mat3MulF(const Mat3& second, const Mat3& first) {
    return math_Mat3FromMat4(math_MatMulF(math_Mat4FromMat3(second), math_Mat4FromMat3(first)));
}

Mat3 math_Mat3FromMat4(const Mat4& matrix) {
    Mat3 rotation;
    for (int row = 0; row < 3; ++row) std::copy_n(matrix.m[row], 3, rotation.m[row]);
    return rotation;
}

Mat4 math_Mat4FromMat3(const Mat3& rotation) {
    Mat4 matrix = kMat4Identity;
    for (int row = 0; row < 3; ++row) std::copy_n(rotation.m[row], 3, matrix.m[row]);
    return matrix;
}

Mat3 math_Mat3FromEulerDeg(EulerDeg angles) {
    // Rolls first, then pitches, then turns by the heading. The negated angles make a positive
    // pitch raise the forward axis towards Y, while a positive heading takes it from Z towards X.
    const Mat4 tilted = math_MatMulF(mat4_RotationX(-Radians(angles.pitch)), mat4_RotationZ(-Radians(angles.roll)));
    return math_Mat3FromMat4(math_MatMulF(mat4_RotationY(Radians(angles.heading)), tilted));
}

EulerDeg math_Mat3ToEulerDeg(const Mat3& rotation) {
    const auto& m = rotation.m;
    // Row 2 is the forward axis. When it points straight up or down, both arguments are 0, so the
    // heading is 0 and the roll takes up the whole turn.
    const double heading = std::atan2(double{m[2][0]}, double{m[2][2]});
    const double sine = std::sin(heading), cosine = std::cos(heading);
    // The second argument is the level length of the forward axis and not negative, which keeps
    // the pitch within 90 degrees either way.
    const double pitch = std::atan2(m[2][1], m[2][0] * sine + m[2][2] * cosine);
    const double roll = std::atan2(m[1][0] * cosine - m[1][2] * sine,
                                   m[1][1] * std::cos(pitch) - (m[1][0] * sine + m[1][2] * cosine) * std::sin(pitch));
    return {Degrees(heading), Degrees(pitch), Degrees(roll)};
}

Mat3 math_QuatToMat3(Quat unit) {
    const auto [x, y, z, w] = unit;
    return {{{1 - 2 * (y * y + z * z), 2 * (x * y + z * w), 2 * (x * z - y * w)},
             {2 * (x * y - z * w), 1 - 2 * (x * x + z * z), 2 * (y * z + x * w)},
             {2 * (x * z + y * w), 2 * (y * z - x * w), 1 - 2 * (x * x + y * y)}}};
}

Quat math_Mat3ToQuat(const Mat3& rotation) {
    const auto& m = rotation.m;
    if (const float trace = m[0][0] + m[1][1] + m[2][2]; trace > 0) {
        // For a rotation the trace plus 1 is 4 w w, so the root is 2 w and f is 1 / (4 w). The
        // identity has a trace of 3 and gives w = 1.
        const float root = std::sqrt(trace + 1);
        const float f = 0.5f / root;
        return {f * (m[1][2] - m[2][1]), f * (m[2][0] - m[0][2]), f * (m[0][1] - m[1][0]), root / 2};
    }

    // Near a half turn w is too small to divide by: start from the largest of the other three.
    const int i = LargestOfDiagonal(rotation), j = (i + 1) % 3, k = (i + 2) % 3;
    const float root = std::sqrt(m[i][i] - m[j][j] - m[k][k] + 1);
    const float f = 0.5f / root;
    float axis[3];
    axis[i] = root / 2;
    axis[j] = f * (m[j][i] + m[i][j]);
    axis[k] = f * (m[k][i] + m[i][k]);
    return {axis[0], axis[1], axis[2], f * (m[j][k] - m[k][j])};
}

Quat math_QuatSlerp(Quat at_one, Quat at_zero, float t) {
    const Quat &a = at_one, &b = at_zero;
    const float dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
    float wa = t, wb = 1 - t;
    // Closer than this, at about 8 degrees of arc, the plain weights t and 1 - t stay, as the sine
    // of the arc nears 0. The test also keeps a dot product rounded past 1 away from acos.
    if (1 - std::abs(dot) > 0.01f) {
        const float arc = std::acos(std::abs(dot));
        wa = std::sin(t * arc) / std::sin(arc);
        wb = std::sin((1 - t) * arc) / std::sin(arc);
    }
    // A quaternion and its negative are the same rotation; changing the sign takes the shorter
    // arc. At t = 1 the result is then `at_one` negated.
    if (dot < 0) wa = -wa;
    return {wb * b.x + wa * a.x, wb * b.y + wa * a.y, wb * b.z + wa * a.z, wb * b.w + wa * a.w};
}
