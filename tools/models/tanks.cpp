// tools/models/tanks.cpp
//
// One tank in two forms: the players' hull carries its turret as a gun of its own, the computer's is in one piece.
#include <cmath>

#include "tools/models/recipes.h"

namespace models {
namespace {

constexpr Vec3 kRing = {-0.3f, 0, 1.5f};
constexpr Vec3 kTrunnion = {0.9f, 0, 0.4f};  // from the ring
constexpr float kBarrel = 3.6f;

struct Colours {
    Paint hull, fittings, wheels;
};
constexpr Colours kPlayers = {kArmyPaint, kDarkOlive, kOlive}, kComputers = {kSlatePaint, kIron, kIron};

// Along the outline of a track, across its width.
Mesh TrackLinks(const std::vector<Vec2>& outline) {
    constexpr float kPitch = 0.17f;
    Mesh links;
    for (size_t i = 0; i < outline.size(); ++i) {
        const Vec2 a = outline[i], b = outline[(i + 1) % outline.size()];
        const float length = std::hypot(b.u - a.u, b.v - a.v), slope = std::atan2(b.v - a.v, b.u - a.u) * 57.3f;
        const Mesh link = Box({0.02f, 1.08f, -0.035f}, {0.11f, 1.6f, 0.02f});
        for (float along = 0; along < length - 0.1f; along += kPitch)
            links += link.Moved({along, 0, 0}).Turned(Axis::kY, -slope).Moved({a.u, 0, a.v});
    }
    return links;
}

void AddHull(ModelPlan& tank, const Colours& colours) {
    const Mesh hull = Slab({{-2.9f, 0.45f}, {2.4f, 0.45f}, {3.15f, 1}, {2.9f, 1.1f}, {-3.1f, 1.1f}}, -1.1f, 1.1f);
    const Mesh deck = Slab({{-3.1f, 1.05f}, {3.05f, 1.05f}, {1.9f, 1.5f}, {-3, 1.5f}}, -1.62f, 1.62f);
    const std::vector<Vec2> outline = {{-2.4f, 0.03f}, {2.3f, 0.03f},  {3.05f, 0.6f},
                                       {2.9f, 1.02f},  {-2.9f, 1.02f}, {-3.05f, 0.6f}};
    const Mesh track = Slab(outline, 1.1f, 1.58f),
               headlamp = Tube({2.6f, 1.3f, 1.3f}, {2.75f, 1.3f, 1.3f}, 0.09f, 0.11f, 10);
    for (Level& level : tank.AddLevels({30, 0})) {
        level.Add(colours.hull, hull + deck);
        level.Add(kRubber, track.BothSides());
        if (level.index == 0) level.Add(kGunMetal, TrackLinks(outline).BothSides());
        level.Add(colours.fittings, Tube({1.45f, 0.9f, 1.5f}, {1.45f, 0.9f, 1.57f}, 0.36f, 0.33f, level.Sides(12)));
        for (float x = -2.85f; x < -1.9f; x += 0.2f) level.Add(kGunMetal, Box({x, -1, 1.5f}, {x + 0.1f, 1, 1.53f}));
        level.Add(colours.fittings, headlamp.BothSides());
        level.Add(kWhite, Tube({2.74f, 1.3f, 1.3f}, {2.76f, 1.3f, 1.3f}, 0.09f, 0.09f, 10).BothSides());
    }
    tank.AddSolid(SurfaceKind::kMetal, Box({-3, -1.6f, 0}, {3, 1.6f, 1.05f}));
    tank.AddSolid(SurfaceKind::kMetal, deck);
    for (const float y : {1.35f, -1.35f}) tank.points.push_back({"DUST", {-2.9f, y, 0.1f}, {-1, 0, 0}});
    for (const float y : {0.8f, -0.8f}) tank.points.push_back({"EXHAUST", {-3.15f, y, 1.2f}, {-0.7f, 0, 0.7f}});
}

void AddRoadWheels(ModelPlan& tank, const Paint& paint) {
    for (const float side : {1.0f, -1.0f}) {
        for (const float x : {-2.2f, -1.32f, -0.44f, 0.44f, 1.32f, 2.2f}) {
            const Vec3 hub = {x, 1.6f * side, 0.48f};
            const int part =
                tank.AddPart({.pivot = hub, .rolled_by = side > 0 ? "VEHICLE_WHEELS00" : "VEHICLE_WHEELS01"});
            const Mesh bolts = Box({0.18f, -0.05f, -0.04f}, {0.26f, 0.05f, 0.04f}).Around(Axis::kY, 5);
            for (Level& level : tank.levels) {
                level.Add(paint, Tube({0, -0.03f, 0}, {0, 0.03f, 0}, 0.38f, 0.38f, level.Sides(12)).Moved(hub), part);
                if (level.index == 0) level.Add(kGunMetal, bolts.Moved(hub), part);
            }
        }
    }
}

Mesh TurretShell() {
    return Loft({Oval({-0.2f, 0, 0}, {1.45f, 1.2f, 0}, 8, 3), Oval({-0.3f, 0, 0.75f}, {1.15f, 0.9f, 0}, 8, 3)});
}

void AddTurret(ModelPlan& plan, const Colours& colours, Vec3 ring, int turret, int gun) {
    const auto tube = [&](float from, float to, float radius, int sides) {
        return Tube({from, 0, 0}, {to, 0, 0}, radius, radius, sides).Smooth().Moved(ring + kTrunnion);
    };
    for (Level& level : plan.levels) {
        const int sides = level.Sides(12);
        level.Add(colours.hull, TurretShell().Moved(ring), turret);
        level.Add(colours.fittings, Tube({-0.4f, 0, 0.75f}, {-0.4f, 0, 0.88f}, 0.42f, 0.4f, sides).Moved(ring), turret);
        level.Add(colours.fittings, tube(-0.1f, 0.55f, 0.26f, sides) + tube(1.7f, 2.2f, 0.14f, sides), gun);
        level.Add(kGunMetal, tube(0.5f, kBarrel, 0.09f, sides), gun);
    }
    plan.AddScreen(SurfaceKind::kMetal, TurretShell().Moved(ring), turret);
}

}  // namespace

ModelPlan TankHull() {
    ModelPlan tank("tankhull", "tank");
    AddHull(tank, kPlayers);
    AddRoadWheels(tank, kPlayers.wheels);
    tank.points.insert(tank.points.begin(), {{"drvrx01", {1.45f, 0.9f, 1.15f}},
                                             {"TURRET", kRing},
                                             {"E1", {0.5f, 2.5f, 1}, {0, 1, 0}},
                                             {"E2", {0.5f, -2.5f, 1}, {0, -1, 0}}});
    return tank;
}

// A manned gun's angles count to the right and downwards.
ModelPlan TankTurret() {
    ModelPlan plan("turret", "ewep");
    plan.AddLevels({15, 0});
    const int turret = plan.AddPart({.steered_by = "EWEAP_GUNYAW", .steer_degrees = -360});
    const int gun = plan.AddPart({.parent = turret,
                                  .pivot = kTrunnion,
                                  .rolled_by = "EWEAP_GUNPITCH",
                                  .steered_by = "EWEAP_GUNYAW",
                                  .steer_degrees = -360});
    for (Level& level : plan.levels) level.Add(kGunMetal, Tube({}, {0, 0, 0.05f}, 1, 1, 8));
    AddTurret(plan, kPlayers, {}, turret, gun);
    plan.points = {{"UseGun", {-0.4f, 0, 0.55f}, {1, 0, 0}, turret},
                   {"CAMERA", kTrunnion + Vec3{0.1f, 0, 0.5f}, {1, 0, 0}, gun},
                   {"MUZZLE", kTrunnion + Vec3{kBarrel, 0, 0}, {1, 0, 0}, gun}};
    return plan;
}

// The computer's angles count to the right and upwards.
ModelPlan Tank() {
    ModelPlan tank("tank", "tank");
    AddHull(tank, kComputers);
    const int turret = tank.AddPart({.pivot = kRing, .steered_by = "VEHICLE_GUNYAW", .steer_degrees = -360});
    const int gun = tank.AddPart({.parent = turret,
                                  .pivot = kRing + kTrunnion,
                                  .rolled_by = "VEHICLE_GUNPITCH",
                                  .steered_by = "VEHICLE_GUNYAW",
                                  .roll_degrees = -360,
                                  .steer_degrees = -360});
    AddTurret(tank, kComputers, kRing, turret, gun);
    AddRoadWheels(tank, kComputers.wheels);
    tank.points.push_back({"prim", kRing + kTrunnion + Vec3{kBarrel, 0, 0}, {1, 0, 0}, gun});
    return tank;
}

}  // namespace models
