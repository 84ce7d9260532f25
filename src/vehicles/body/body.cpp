// vehicles/body/body.cpp
#include "vehicles/body/body.h"

#include "core/math/math_float.h"
#include "render/models/gpm_model.h"
#include "session/session.h"
#include "vehicles/recoil.h"

namespace {

constexpr int32_t kRockingTicks = 40;
constexpr int32_t kHitLift = 650;  // for each unit of an impulse's magnitude
constexpr int32_t kRecoilDip = 300;
constexpr Quat kNoTurn = {0, 0, 0, 1};

// Edge n joins corner n and the next.
enum Edge { kFrontEdge, kRightEdge, kRearEdge, kLeftEdge };

FixVec3 Unit(FixVec3 v) { return math_NormalizeFixed(v); }
FixVec3 UnitMean(FixVec3 sum, int32_t count) { return Unit({sum.x / count, sum.y / count, sum.z / count}); }

BodyAxes aiveh_FrameFromUpright(const CornerSet& c) {
    const FixVec3 forward = UnitMean(Unit(c[0] - c[1]) + Unit(c[3] - c[2]), 2);
    const FixVec3 left = Unit(aiveh_Cross(UnitMean(Unit(c[3] - c[0]) + Unit(c[2] - c[1]), 2), forward));
    const FixVec3 up = Unit(aiveh_Cross(forward, left));
    return {Unit(aiveh_Cross(left, up)), left, up};
}

FixMatrix Transposed(const FixMatrix& matrix) {
    FixMatrix transposed = {};
    for (int row = 0; row < 3; ++row) {
        for (int column = 0; column < 3; ++column) transposed.m[row][column] = matrix.m[column][row];
    }
    return transposed;
}

std::array<float, 4> QuatOf(const FixMatrix& turn) {
    const Mat4 whole = math_MatToD3D(turn);
    Mat3 rotation;
    for (int row = 0; row < 3; ++row) std::copy_n(whole.m[row], 3, rotation.m[row]);
    const Quat quat = math_Mat3ToQuat(rotation);
    return {quat.x, quat.y, quat.z, quat.w};
}

void Fade(VehicleDcb& vehicle) {
    BodyBlend& blend = vehicle.body_blend;
    if (blend.ticks <= 0) return;
    const float faded =
        static_cast<float>(static_cast<int32_t>(gameTick) - blend.start) / static_cast<float>(blend.ticks);
    if (faded >= 1) return aiveh_ResetBlend(vehicle);
    const auto [x, y, z, w] = blend.quat;
    blend.matrix = math_Mat3ToFix(math_QuatToMat3(math_QuatSlerp(kNoTurn, {x, y, z, w}, faded)));
}

void PushEdge(VehicleDcb& vehicle, const CornerSet& corners, Edge edge, int32_t distance, FixVec3 direction) {
    for (const int corner : {int{edge}, (edge + 1) % 4}) aiveh_ForceCorner(vehicle, corner, distance, direction);
    aiveh_ClearForces(vehicle, corners);
}

void StartRocking(VehicleDcb& vehicle, int32_t magnitude, FixVec3 direction) {
    vehicle.body_blend.start = static_cast<int32_t>(gameTick);
    vehicle.body_blend.ticks = kRockingTicks;
    vehicle.blend_hold = 1;
    vehicle.recoil_dir = Unit(direction);
    vehicle.recoil_force = magnitude;
}

// The first of those that lie most along the way; the first of all when none does.
int MostAlong(const std::array<FixVec3, 4>& directions, FixVec3 way) {
    const auto along = [&](FixVec3 direction) { return std::max(math_Dot(direction, way), 0); };
    return static_cast<int>(std::ranges::max_element(directions, {}, along) - directions.begin());
}

std::array<FixVec3, 4> Spokes(const DCB& vehicle, CornerSet corners) {
    for (FixVec3& corner : corners) corner = Unit(corner - vehicle.loc.pos);
    return corners;
}

}  // namespace

BodyAxes aiveh_AxesOf(const FixMatrix& body) {
    return {math_MatAxis(body, Axis::kX), math_MatAxis(body, Axis::kY), math_MatAxis(body, Axis::kZ)};
}

FixMatrix aiveh_MatrixOf(const BodyAxes& axes) {
    FixMatrix body = {};
    math_MatSetAxis(body, Axis::kX, axes.forward);
    math_MatSetAxis(body, Axis::kY, axes.left);
    math_MatSetAxis(body, Axis::kZ, axes.up);
    return body;
}

BodyAxes aiveh_FrameFromFootprint(const CornerSet& c) {
    const FixVec3 left_side = Unit(c[0] - c[3]), right_side = Unit(c[1] - c[2]);
    const FixVec3 rear = Unit(c[3] - c[2]), front = Unit(c[0] - c[1]);
    const FixVec3 rear_left = Unit(aiveh_Cross(left_side, rear));
    return {UnitMean(left_side + right_side, 2), UnitMean(rear + rear + rear + front, 4),
            UnitMean(rear_left + rear_left + Unit(aiveh_Cross(right_side, rear)) + Unit(aiveh_Cross(right_side, front)),
                     4)};
}

CornerSet aiveh_GetCorners(const DCB& vehicle, const BodyAxes& axes, int32_t width, int32_t length,
                           CornerLayout layout) {
    const FixVec3 centre = vehicle.loc.pos;
    if (layout == CornerLayout::kLying) {
        const FixVec3 side = math_Scale(axes.left, width / 2), nose = math_Scale(axes.forward, length / 2);
        return {centre + side + nose, centre - side + nose, centre - side - nose, centre + side - nose};
    }
    const GpmBox box = vehicle.graphic ? vehicle.graphic->collision.box : GpmBox{};
    const FixVec3 top = centre + math_Scale(aiveh_AxesOf(vehicle).up, math_Abs(box.max.z - box.min.z) / 2);
    const FixVec3 nose = math_Scale(axes.forward, std::max(math_Abs(width), math_Abs(length)) / 2);
    return {centre + nose, centre - nose, top - nose, top + nose};
}

CornerSet aiveh_FootprintCorners(const DCB& vehicle, const BodyAxes& axes) {
    const GpmFootprint base = vehicle.graphic ? vehicle.graphic->collision.lower_footprint : GpmFootprint{};
    return aiveh_GetCorners(vehicle, axes, math_Abs(base.max_y - base.min_y), math_Abs(base.max_x - base.min_x));
}

void aiveh_PushCorner(VehicleDcb& vehicle, int corner, int32_t distance, FixVec3 direction) {
    if (corner < 0 || corner >= std::ssize(vehicle.force_slots)) return;
    if (!vehicle.blend_hold && vehicle.force_slots[corner].magnitude <= 0)
        aiveh_ForceCorner(vehicle, corner, distance, direction);
}

void aiveh_Integrate(VehicleDcb& vehicle, CornerSet corners, CornerLayout layout) {
    for (size_t i = 0; i < corners.size(); ++i) {
        const ForceSlot& push = vehicle.force_slots[i];
        const auto part = [&](int32_t share) {
            return static_cast<int32_t>(int64_t{share} * push.magnitude / kFixOne);
        };
        const FixVec3 direction = Unit(push.dir);
        corners[i] += {part(direction.x), part(direction.y), part(direction.z)};
    }
    const BodyAxes pushed =
        layout == CornerLayout::kLying ? aiveh_FrameFromFootprint(corners) : aiveh_FrameFromUpright(corners);
    if (pushed.up == FixVec3{}) return;  // a model without a footprint has no corners to turn it by

    const FixMatrix turn = math_MatMul(Transposed(math_MatFromPlacement(vehicle.loc)), aiveh_MatrixOf(pushed));
    BodyBlend& blend = vehicle.body_blend;
    blend.matrix = blend.active ? math_MatMul(blend.matrix, turn) : turn;
    blend.quat = QuatOf(blend.matrix);
    blend.active = 1;
}

void aiveh_ClearForces(VehicleDcb& vehicle, const CornerSet& corners, CornerLayout layout) {
    if (std::ranges::any_of(vehicle.force_slots, &ForceSlot::magnitude)) aiveh_Integrate(vehicle, corners, layout);
    vehicle.force_slots = {};
}

void aiveh_ApplyBlend(VehicleDcb& vehicle, FixMatrix& body) {
    if (!vehicle.body_blend.active) return;
    vehicle.wheel_air = {};
    const BodyAxes turned = aiveh_AxesOf(math_MatMul(body, vehicle.body_blend.matrix));
    body = aiveh_MatrixOf({Unit(turned.forward), Unit(turned.left), Unit(turned.up)});
    Fade(vehicle);
}

void aiveh_ResetBlend(DCB& object) {
    VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle) return;
    vehicle->body_blend = {};
    vehicle->blend_hold = 0;
}

// The edge that was struck rises; a hit from the side also swings the nearer end round.
void aiveh_ApplyHitImpulse(DCB& object, int32_t magnitude, FixVec3 direction, FixVec3 point) {
    VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle || magnitude == 0) return;
    const BodyAxes axes = aiveh_AxesOf(object);
    const CornerSet corners = aiveh_FootprintCorners(object, axes);
    const std::array spokes = Spokes(object, corners);
    const FixVec3 towards_hit = aiveh_Flat(point - object.loc.pos);

    const int corner = MostAlong(spokes, towards_hit);
    const bool on_left = corner == 0 || corner == 3;
    const Edge end = corner < 2 ? kFrontEdge : kRearEdge;
    const int32_t sideways = math_Dot(towards_hit, on_left ? axes.left : -axes.left);
    const bool from_side = sideways >= math_Dot(spokes[0], axes.left);

    aiveh_ResetBlend(object);
    const int32_t lift = magnitude * kHitLift / 2;
    PushEdge(*vehicle, corners, !from_side ? end : on_left ? kLeftEdge : kRightEdge, lift, kUpward);
    if (from_side) PushEdge(*vehicle, corners, end, math_MulFix(sideways, lift), direction);
    StartRocking(*vehicle, magnitude, direction);
}

// The edge that it is pushed towards dips.
void aiveh_ApplyRecoil(DCB& object, int32_t magnitude, FixVec3 direction) {
    VehicleDcb* vehicle = AsVehicle(&object);
    if (!vehicle || magnitude == 0) return;
    const BodyAxes axes = aiveh_AxesOf(object);
    const CornerSet corners = aiveh_FootprintCorners(object, axes);
    const std::array spokes = Spokes(object, corners);
    const int edge = MostAlong({axes.forward, -axes.left, -axes.forward, axes.left}, direction);

    const int32_t length = math_Length(corners[0] - corners[3]);
    const bool at_an_end = (edge == kFrontEdge || edge == kRearEdge) && length != 0;
    const double dip = magnitude * kRecoilDip * (at_an_end ? 1.0 * math_Length(corners[0] - corners[1]) / length : 1);
    for (const int corner : {edge, (edge + 1) % 4}) {
        aiveh_ForceCorner(*vehicle, corner, math_Trunc(math_Dot(spokes[corner], direction) * dip / kFixOne), -axes.up);
    }
    aiveh_ResetBlend(object);
    aiveh_ClearForces(*vehicle, corners);
    StartRocking(*vehicle, magnitude, direction);
}
