// tests/weapons/collision/brute_force_test.cpp
//
// The quick tests against the sample game's hulls, beside slow ones in floating point that look at every face and every
// volume. Where a few millimetres would change the slow answer, the case is left out.
#include <gtest/gtest.h>

#include <random>

#include "tests/support/battlefield.h"
#include "weapons/collision/posed_hull.h"
#include "weapons/hull_traces.h"
#include "weapons/line_of_sight.h"

namespace {

constexpr double kNever = 1e9;
constexpr double kGrazing = 0.01;  // metres

struct Point {
    double x, y, z;

    Point operator+(Point b) const { return {x + b.x, y + b.y, z + b.z}; }
    Point operator-(Point b) const { return {x - b.x, y - b.y, z - b.z}; }
    Point operator*(double k) const { return {x * k, y * k, z * k}; }
    double Dot(Point b) const { return x * b.x + y * b.y + z * b.z; }
    Point Cross(Point b) const { return {y * b.z - z * b.y, z * b.x - x * b.z, x * b.y - y * b.x}; }
    double Length() const { return std::sqrt(Dot(*this)); }
};

Point Scaled(const auto& v, double one) { return {v.x / one, v.y / one, v.z / one}; }

// A point of the world in the frame of an object that is only yawed.
Point InFrameOf(const DCB& object, FixVec3 world) {
    const Point p = Scaled(world - object.loc.pos, kFixOne);
    const double yaw = math_AngleToRadians(object.loc.yaw);
    return {p.x * std::cos(yaw) + p.y * std::sin(yaw), p.y * std::cos(yaw) - p.x * std::sin(yaw), p.z};
}

// The distance to the first face, with each of them grown by the margin.
double FirstFace(const GpmCModel& hull, Point from, Point to, double margin) {
    const double length = (to - from).Length();
    const Point dir = (to - from) * (1 / length);
    double nearest = kNever;
    for (const GpmCObject& part : hull.objects) {
        for (const GpmCFace& face : part.faces) {
            const auto corner = [&](int n) { return Scaled(part.vertices[face.vertices[n % 3]], kGpmCVertexOne); };
            Point normal = (corner(1) - corner(0)).Cross(corner(2) - corner(0));
            normal = normal * (1 / normal.Length());
            const double slope = normal.Dot(dir), along = normal.Dot(corner(0) - from) / slope;
            const double slack = margin / std::abs(slope);  // a flat angle magnifies every rounding
            bool inside = along > -slack && along < length + slack;
            for (int n = 0; n < 3; ++n) {
                const Point edge = corner(n + 1) - corner(n);
                inside &= normal.Cross(edge).Dot(from + dir * along - corner(n)) / edge.Length() > -slack;
            }
            if (inside) nearest = std::min(nearest, along);
        }
    }
    return nearest;
}

double Outside(const GpmCPlane& plane, Point p) {
    return Scaled(plane, kGpmCNormalOne).Dot(p) + InMetres(plane.distance);
}

double FirstSolid(const GpmCModel& hull, Point from, Point to, double margin) {
    double nearest = kNever;
    for (const GpmCVolume& volume : hull.volumes) {
        double enters = 0, leaves = 1;
        for (const GpmCPlane& plane : volume.planes) {
            const double a = Outside(plane, from) - margin, b = Outside(plane, to) - margin;
            if (a > b) enters = std::max(enters, a / (a - b));
            if (a < b) leaves = std::min(leaves, a / (a - b));
            if (a > 0 && b > 0) leaves = -1;
        }
        if (volume.kind == GpmVolumeKind::kSolid && enters < leaves)
            nearest = std::min(nearest, enters * (to - from).Length());
    }
    return nearest;
}

// As far as a volume's sides and its box tell.
bool BallTouches(const GpmCModel& hull, Point centre, double radius) {
    return std::ranges::any_of(hull.volumes, [&](const GpmCVolume& volume) {
        const Point below = Scaled(volume.box.min, kFixOne) - centre, above = centre - Scaled(volume.box.max, kFixOne);
        return volume.kind == GpmVolumeKind::kSolid &&
               std::max({below.x, below.y, below.z, above.x, above.y, above.z}) < radius &&
               std::ranges::all_of(volume.planes,
                                   [&](const GpmCPlane& side) { return Outside(side, centre) < radius; });
    });
}

class BruteForce : public testing::Test, public Battlefield {
protected:
    // `check` answers whether the case was a hit; nothing for one that grazes.
    void ForAllModels(auto check) {
        int x = 0, hits = 0, misses = 0;
        for (const char* item : {"House", "Glazed Wall", "Crate", "Fuel Barrel", "Lamp Post", "Oak", "Pine",
                                 "Scout Car", "Gun Truck", "Patrol Boat", "Light Helicopter"}) {
            SCOPED_TRACE(item);
            x += 70;
            DCB& object = Place(item, At(x, 0, 100), x);
            object.flags.Clear(DcbFlag::kNoTarget);  // such things are in the way of no sight
            for (int i = 0; i < 1000 && !HasFailure(); ++i) {
                if (const std::optional<bool> hit = check(object, object.graphic->collision)) ++(*hit ? hits : misses);
            }
        }
        EXPECT_GT(std::min(hits, misses), 1000);
        EXPECT_GT(hits + misses, 9500);
    }

    double Between(double low, double high) { return std::uniform_real_distribution(low, high)(random_); }

    // In the box of its hull, grown by so much.
    FixVec3 Near(const DCB& object, double margin) {
        const GpmBox& box = object.graphic->collision.box;
        const auto pick = [&](int32_t low, int32_t high) {
            return Between(InMetres(low) - margin, InMetres(high) + margin);
        };
        const FixVec3 local =
            Metres(pick(box.min.x, box.max.x), pick(box.min.y, box.max.y), pick(box.min.z, box.max.z));
        return math_TransformPoint(math_MatFromPlacement(object.loc), local);
    }

    std::mt19937 random_{7};
    const DCB bystander_ = {};
};

TEST_F(BruteForce, RoundsAndScansFindTheNearestFace) {
    ForAllModels([&](DCB& object, const GpmCModel& hull) -> std::optional<bool> {
        RoundQuery query = *rounds_InitQuery(Near(object, 4), Near(object, 0.5));
        const Point from = InFrameOf(object, query.start), to = InFrameOf(object, query.end);
        const double expected = FirstFace(hull, from, to, -kGrazing);
        if (expected != FirstFace(hull, from, to, kGrazing)) return std::nullopt;

        const bool hit = expected != kNever;
        query.skip[1] = &bystander_;  // or the scan would see through cloth
        RoundQuery scan = query;
        objhull_SegmentNearestHit(static_cast<PoolId>(dcb_GetHandle(&object) >> 12), scan);
        for (const RoundQuery& found : {rounds_HitTestWorld(query), scan}) {
            EXPECT_EQ(found.hit ? found.hit_dcb : nullptr, hit ? &object : nullptr);
            EXPECT_NEAR(found.hit ? InMetres(found.hit_distance) : kNever, expected, 0.1);
        }
        return hit;
    });
}

TEST_F(BruteForce, ClipsAndLinesOfSightStopAtTheFirstSolid) {
    ForAllModels([&](DCB& object, const GpmCModel& hull) -> std::optional<bool> {
        const FixVec3 start = Near(object, 4), end = Near(object, 0.5);
        const Point from = InFrameOf(object, start), to = InFrameOf(object, end);
        const double earliest = FirstSolid(hull, from, to, 0.002), latest = FirstSolid(hull, from, to, -0.002);
        if (latest - earliest > 0.1) return std::nullopt;

        const HullTrace trace = objhull_RangeTest(start, nullptr, end);
        const bool hit = latest != kNever;
        EXPECT_EQ(trace.object, hit ? &object : nullptr);
        EXPECT_NEAR(InMetres(math_Distance(trace.point, start)), hit ? latest : (to - from).Length(), 0.1);
        EXPECT_EQ(los_TraceFrom({start}, {end}, 0), !hit);
        return hit;
    });
}

TEST_F(BruteForce, SpheresTouchWhatTheyReach) {
    ForAllModels([&](DCB& object, const GpmCModel& hull) -> std::optional<bool> {
        const double radius = Between(0.05, 0.8);
        const HullSphere ball[] = {{Near(object, 1), math_FloatToFix(radius)}};
        const Point centre = InFrameOf(object, ball[0].centre);
        const bool touches = BallTouches(hull, centre, radius - 0.002);
        if (touches != BallTouches(hull, centre, radius + 0.002)) return std::nullopt;

        const DCB mover = {.prev_loc = {ball[0].centre}, .bound_radius = kFixOne};
        EXPECT_EQ(collide_HullContact(mover, ball, object, {}).touched, touches);
        return touches;
    });
}

TEST_F(BruteForce, NoRoundIsFastEnoughToPassAThinWall) {
    PlaceBlock(At(0, 0, 50), {0.01f, 8, 8}, SurfaceKind::kMetal);
    AMMODEF& ammo = Ammo("AMMO_556");
    ammo.drag = 0;
    ammo.flags.Set(AmmoFlag::kNoGravity);
    for (int shot = 0; shot < 3000; ++shot) {
        ammo.velocity = static_cast<int32_t>(Between(100, 5000));
        const FixVec3 muzzle = At(-Between(0.1, 60), Between(-20, 20), Between(30, 70));
        const RoundSlot& round = *Fire("AMMO_556", Aimed(muzzle, At(0, Between(-5, 5), Between(45, 55))));
        Follow(round);
        ASSERT_NEAR(round.loc.pos.x, At(0, 0, 0).x, kFixOne / 16) << "shot " << shot << " at " << ammo.velocity;
    }
}

}  // namespace
