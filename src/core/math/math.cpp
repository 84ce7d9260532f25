// core/math/math.cpp
#include "core/math/math.h"

#include <cmath>

#include "core/text/strings.h"

int32_t math_SinTable[1281];

namespace {

using Rows = int32_t[4][4];

constexpr int kFixToRotShift = 6;

// The two rows that a turn about an axis mixes; it takes the first towards the second.
struct TurnPlane {
    int from, to;
};
// Indexed by the value of Axis, so the order must follow that enum. A positive yaw takes x towards
// y, a positive pitch takes x towards z.
constexpr TurnPlane kTurnPlanes[] = {{1, 2}, {0, 2}, {0, 1}};

int32_t RoundedDot(const int32_t (&row)[4], FixVec3 v) {
    // Half of 2^22 is added to the 64-bit sum, so the three products are rounded once, to the
    // nearest. The row's fourth entry, the position, stays out.
    return static_cast<int32_t>((int64_t{row[0]} * v.x + int64_t{row[1]} * v.y + int64_t{row[2]} * v.z + (1 << 21)) >>
                                22);
}

FixVec3 Rotate(const Rows& m, FixVec3 v) { return {RoundedDot(m[0], v), RoundedDot(m[1], v), RoundedDot(m[2], v)}; }

FixVec3 Column(const Rows& m, int column) { return {m[0][column], m[1][column], m[2][column]}; }

void SetColumn(Rows& m, int column, FixVec3 v) {
    m[0][column] = v.x;
    m[1][column] = v.y;
    m[2][column] = v.z;
}

FixMatrix Diagonal(int32_t entry) { return {{{entry, 0, 0, 0}, {0, entry, 0, 0}, {0, 0, entry, 0}}}; }

// Multiplies an axis' rotation on from the left, each term rounded down by itself.
void Turn(FixMatrix& matrix, Axis axis, SinCos turn) {
    const TurnPlane plane = kTurnPlanes[static_cast<int>(axis)];
    for (int column = 0; column < 3; ++column) {
        // Both old entries are read before either is written, as each new one needs the two.
        const int32_t a = matrix.m[plane.from][column];
        const int32_t b = matrix.m[plane.to][column];
        // The sine is negated before the product: rounding down turns -0.5 into -1, where negating
        // the rounded product would give 0.
        matrix.m[plane.from][column] = math_MulRot(turn.cos, a) + math_MulRot(-turn.sin, b);
        matrix.m[plane.to][column] = math_MulRot(turn.sin, a) + math_MulRot(turn.cos, b);
    }
}

FixInverse TransposeTimes(const FixMatrix& matrix, int32_t factor) {
    FixInverse inverse{};
    for (int i = 0; i < 3; ++i) {
        for (int j = 0; j < 3; ++j) inverse.m[i][j] = math_MulRot(factor, matrix.m[j][i]);
        // Negated but not rotated: mtx_TransformPointFixed adds it to the point before it rotates.
        inverse.m[i][3] = -matrix.m[i][3];
    }
    return inverse;
}

int32_t ArcTangent(int32_t y, int32_t x) { return math_RadiansToAngle(std::atan2(y, x)); }

template <class Number>
Number PowerOfMagnitude(Number base, int32_t exponent) {
    Number result = 1;
    // The unsigned subtraction gives the magnitude even of INT32_MIN. For an exponent of 5, binary
    // 101, the result takes in the base and then its fourth power.
    for (uint32_t bits = exponent < 0 ? 0u - exponent : exponent; bits; bits >>= 1) {
        if (bits & 1) result *= base;
        base *= base;
    }
    return result;
}

}  // namespace

void math_InitSinTable() {
    // Multiplied, not summed: a sum drifts and misses the exact 1.0 at the quarter turns.
    constexpr double kStep = 0.006135923151542565;
    for (int i = 0; i <= 1280; ++i) math_SinTable[i] = math_Trunc(std::sin(i * kStep) * kRotOne);
}

// Not interchangeable with the table. At a quarter turn, 0x40000000, the slightly large
// kRadiansPerAngle gives a sine of 4194303 and a cosine of -201, where the table has 4194304 and
// 0.
SinCos math_SinCos(int32_t angle) {
    const double radians = math_AngleToRadians(angle);
    return {math_Trunc(std::sin(radians) * kRotOne), math_Trunc(std::cos(radians) * kRotOne)};
}

FixMatrix math_MatIdentityAt(FixVec3 position) {
    FixMatrix matrix = Diagonal(kRotOne);
    math_MatSetPosition(matrix, position);
    return matrix;
}

FixMatrix math_MatAboutAxis(Axis axis, SinCos turn) {
    FixMatrix matrix = Diagonal(kRotOne);
    Turn(matrix, axis, turn);
    return matrix;
}

FixMatrix math_MatFromPlacement(const Placement& placement) { return math_MatFromPlacementScaled(placement, kFixOne); }

FixMatrix math_MatFromPlacementScaled(const Placement& placement, int32_t scale) {
    // A scale of 1.0 is 65536 and becomes 4194304; 512.0 would become 2^31 and no longer fit. Each
    // turn goes on from the left, so the roll acts first. Skipping an angle of 0 changes no entry.
    FixMatrix matrix = Diagonal(scale << kFixToRotShift);
    if (placement.roll) Turn(matrix, Axis::kX, math_SinCos(placement.roll));
    if (placement.pitch) Turn(matrix, Axis::kY, math_SinCos(placement.pitch));
    if (placement.yaw) Turn(matrix, Axis::kZ, math_SinCos(placement.yaw));
    math_MatSetPosition(matrix, placement.pos);
    return matrix;
}

FixMatrix math_MatRotateAngles(const FixMatrix& matrix, int32_t yaw, int32_t pitch, int32_t roll) {
    // The new rotation stands on the right, so it acts before the matrix does. Its own position is
    // zero, which leaves the matrix's position as it was.
    return math_MatMul(matrix, math_MatFromPlacement({{}, yaw, pitch, roll}));
}

FixMatrix math_MatMul(const FixMatrix& a, const FixMatrix& b) {
    FixMatrix product{};
    for (int column = 0; column < 3; ++column) SetColumn(product.m, column, Rotate(a.m, Column(b.m, column)));
    math_MatSetPosition(product, math_TransformPoint(a, math_MatPosition(b)));
    return product;
}

FixInverse math_MatTransposeInv(const FixMatrix& matrix) { return TransposeTimes(matrix, kRotOne); }

FixInverse math_MatInverseScaled(const FixMatrix& matrix, int32_t scale) {
    // The entries already hold the scale once, so the transpose is divided by its square. For 2.0
    // the square is 4.0 and the factor 2^20, or 0.25: an entry of 2.0 becomes 0.5. A scale below
    // 32 has a square of 0.
    const int32_t square = math_MulRot(scale << kFixToRotShift, scale << kFixToRotShift);
    return TransposeTimes(matrix, square ? static_cast<int32_t>((int64_t{1} << 44) / square) : 0);
}

Placement math_MatToAngles(const FixMatrix& matrix) {
    const Rows& r = matrix.m;
    // Read from the x axis, the first column. If that has no level part, the yaw is 0 and the roll
    // takes up the whole turn. A uniform scale cancels out in each arc tangent.
    const int32_t yaw = -ArcTangent(-r[1][0], r[0][0]);

    // With the yaw taken out again, pitch and roll can be read off.
    const SinCos y = math_SinCos(yaw);
    const int32_t forward_x = math_MulRot(r[0][0], y.cos) - math_MulRot(-r[1][0], y.sin);
    const int32_t up_x = math_MulRot(r[0][2], y.cos) - math_MulRot(-r[1][2], y.sin);
    const int32_t up_right = math_MulRot(-r[1][2], y.cos) + math_MulRot(r[0][2], y.sin);
    const int32_t pitch = ArcTangent(r[2][0], forward_x);

    const SinCos p = math_SinCos(pitch);
    const int32_t roll = ArcTangent(up_right, math_MulRot(r[2][2], p.cos) - math_MulRot(up_x, p.sin));
    return {math_MatPosition(matrix), yaw, pitch, roll};
}

void math_MatSetPosition(FixMatrix& matrix, FixVec3 position) { SetColumn(matrix.m, 3, position); }

FixVec3 math_MatAxis(const FixMatrix& matrix, Axis axis) {
    const FixVec3 v = Column(matrix.m, static_cast<int>(axis));
    // Six bits are dropped, rounding down, so reading an axis and setting it again can change the
    // matrix.
    return {v.x >> kFixToRotShift, v.y >> kFixToRotShift, v.z >> kFixToRotShift};
}

void math_MatSetAxis(FixMatrix& matrix, Axis axis, FixVec3 v) {
    SetColumn(matrix.m, static_cast<int>(axis), {v.x << kFixToRotShift, v.y << kFixToRotShift, v.z << kFixToRotShift});
}

FixVec3 math_TransformPoint(const FixMatrix& matrix, FixVec3 point) {
    return Rotate(matrix.m, point) + math_MatPosition(matrix);
}

FixVec3 mtx_TransformPointFixed(const FixInverse& inverse, FixVec3 point) {
    return Rotate(inverse.m, point + Column(inverse.m, 3));
}

FixVec3 mtx_TransformFixed(const FixMatrix& matrix, FixVec3 vector) { return Rotate(matrix.m, vector); }

FixVec3 mtx_TransformFixed(const FixInverse& inverse, FixVec3 vector) { return Rotate(inverse.m, vector); }

FixVec3 math_DirFromAngles(const Placement& placement, int32_t length) {
    return math_TransformPoint(math_MatFromPlacement(placement), {length, 0, 0});
}

FixVec3 math_Cross(FixVec3 a, FixVec3 b) {
    // Each product is rounded by itself. With a along x and b along y the result is -1.0 along z.
    return {math_MulFixRound(a.z, b.y) - math_MulFixRound(a.y, b.z),
            math_MulFixRound(a.x, b.z) - math_MulFixRound(a.z, b.x),
            math_MulFixRound(a.y, b.x) - math_MulFixRound(a.x, b.y)};
}

FixVec3 math_NormalizeFixed(FixVec3 vector) {
    const double x = vector.x, y = vector.y, z = vector.z;
    // 64 bits, since three large components can give a length beyond int32_t. A raw (3, 4, 0) has
    // length 5 and becomes (39321, 52428, 0).
    const auto length = static_cast<int64_t>(std::sqrt(x * x + y * y + z * z));
    if (length == 0) return {};
    const auto scaled = [length](int64_t component) { return static_cast<int32_t>(component * kFixOne / length); };
    return {scaled(vector.x), scaled(vector.y), scaled(vector.z)};
}

int32_t math_ParseFixed(const char* text) {
    int32_t whole = 0;
    for (; str_IsDigit(*text); ++text) whole = whole * 10 + (*text - '0');
    if (*text != '.') return whole << 16;

    constexpr int32_t kTenth = 0x66666;  // 10.22
    int32_t place = 1 << 24;             // the fraction is summed in 8.24
    // In "1.5" the 5 adds 5 * 1677720 = 8388600, which alone would shift down to 32767; with 127
    // more it gives 32768, exactly a half. From the eighth digit on, the place is 0 and digits add
    // nothing.
    int32_t fraction = 127;              // about half of what the last shift drops
    for (++text; str_IsDigit(*text); ++text) {
        place = math_MulRot(place, kTenth);
        fraction += (*text - '0') * place;
    }
    return (whole << 16) + (fraction >> 8);
}

int32_t math_IPowI(int32_t base, int32_t exponent) {
    const int32_t power = PowerOfMagnitude(base, exponent);
    if (exponent >= 0) return power;
    // The quotient is 0 unless the power is 1 or -1.
    return power ? 1 / power : 0;
}

double math_PowI(double base, int32_t exponent) {
    const double power = PowerOfMagnitude(base, exponent);
    return exponent < 0 ? 1 / power : power;
}
