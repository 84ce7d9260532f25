// tools/models/depot/stores.cpp
//
// Where a soldier changes his weapons, where he calls for a vehicle, and where that one is rearmed.
#include "tools/models/depot/framework.h"

namespace models {
namespace {

// Upright, with its muzzle to the top.
void AddRackedWeapon(ModelPlan& rack, std::string_view weapon, Vec3 grip) {
    const ModelPlan held = HeldWeapon(weapon);
    for (Level& level : rack.levels) {
        for (const Piece& piece : held.levels[level.index + 1].pieces)
            level.pieces.push_back({piece.paint, piece.mesh.Turned(Axis::kY, -86).Moved(grip), 0});
    }
}

}  // namespace

ModelPlan Armoury() {
    constexpr float kHalf = 1.7f, kBack = -1.3f, kFront = 1.3f, kEaves = 2.1f, kRidge = 2.7f;
    SmallModel tent("armoury", "bldg");
    const Mesh roof = Loft({Section(kBack, {{kHalf, kEaves}, {kHalf, kEaves + 0.04f}, {0, kRidge + 0.04f}}),
                            Section(kFront, {{kHalf, kEaves}, {kHalf, kEaves + 0.04f}, {0, kRidge + 0.04f}})});
    const auto [canvas, ceiling] =
        roof.Split([](Vec3, Vec3 normal) { return normal.z > 0.1f || std::abs(normal.x) > 0.9f; });
    const Mesh back = Box({kBack - 0.02f, -kHalf, 0}, {kBack, kHalf, kEaves + 0.05f});
    tent.Add(kCanvas, canvas + ceiling + back + Box({kBack, kHalf, 0.2f}, {0.2f, kHalf + 0.02f, kEaves}).BothSides());
    for (const float x : {kBack, kFront}) {
        for (const float side : {1.0f, -1.0f})
            tent.AddBlock(kDarkWood, SurfaceKind::kWood,
                          Beam({x, side * kHalf, -0.4f}, {x, side * kHalf, kEaves + 0.04f}, 0.05f));
    }
    tent.AddScreen(SurfaceKind::kCloth, back);
    tent.AddVolume(Box({kBack - 0.1f, -kHalf, 0}, {kBack + 0.35f, kHalf, 1.5f}));

    const Mesh shelf = Box({kBack + 0.03f, -1.5f, 0.2f}, {kBack + 0.38f, 1.5f, 0.26f});
    const Mesh rest = Box({kBack + 0.05f, -1.5f, 1}, {kBack + 0.12f, 1.5f, 1.07f});
    tent.Add(kPlanks, shelf + rest + Box({kBack + 0.03f, 1.44f, 0}, {kBack + 0.38f, 1.5f, 1.07f}).BothSides());
    const Mesh table = Box({-0.2f, 0.85f, 0.78f}, {0.9f, 1.6f, 0.83f}),
               crate = BevelledBox({0, 0.95f, 0}, {0.7f, 1.5f, 0.42f}, 0.02f);
    tent.AddBlock(kPlanks, SurfaceKind::kWood, table);
    tent.Add(kPlanks, Beam({-0.12f, 1.52f, 0}, {-0.12f, 1.52f, 0.8f}, 0.04f) +
                          Beam({0.82f, 1.52f, 0}, {0.82f, 1.52f, 0.8f}, 0.04f) +
                          Beam({-0.12f, 0.93f, 0}, {-0.12f, 0.93f, 0.8f}, 0.04f) +
                          Beam({0.82f, 0.93f, 0}, {0.82f, 0.93f, 0.8f}, 0.04f));
    tent.Add(kArmyPaint, crate + BevelledBox({0.2f, 1, 0.83f}, {0.6f, 1.35f, 1.02f}, 0.02f));

    // Most of its triangles are weapons, which are simpler from afar.
    tent.levels = {{0, 30, tent.levels.front().pieces}, {1, 0, tent.levels.front().pieces}};
    float y = 1.25f;
    for (const std::string_view weapon :
         {"rifle", "longrifle", "shotgun", "selfload", "marksman", "mgun", "launcher"}) {
        AddRackedWeapon(tent, weapon, {kBack + 0.24f, y, 0.6f});
        y -= 0.41f;
    }
    tent.points = {{"armory01", {kBack + 0.55f, 0, 1.25f}}};  // where the HUD says what he can do here
    tent.AddTrigger(GpmVolumeKind::kArmoury, Box({kBack, -kHalf, 0}, {kFront + 0.6f, kHalf, 2}));
    return tent;
}

ModelPlan MotorPool() {
    constexpr float kHalf = 1.6f, kTop = 0.14f;
    SmallModel pad("motorpool", "gnrc");
    pad.AddBlock(kConcrete, SurfaceKind::kStone, Frustum(-0.4f, kTop, kHalf + 1.35f, kHalf));  // one can crawl onto it
    const Mesh stripe = Box({-kHalf + 0.08f, kHalf - 0.24f, kTop}, {kHalf - 0.08f, kHalf - 0.08f, kTop + 0.004f});
    const Mesh arrow = Slab({{0, 0}, {0.6f, 0}, {0.6f, 0.004f}, {0, 0.004f}}, -0.12f, 0.12f).Moved({-0.5f, 0, kTop}) +
                       Loft({{{0.1f, -0.4f, kTop}, {0.1f, 0.4f, kTop}, {0.8f, 0, kTop}},
                             {{0.1f, -0.4f, kTop + 0.004f}, {0.1f, 0.4f, kTop + 0.004f}, {0.8f, 0, kTop + 0.004f}}});
    pad.Add(kAmber, stripe.Around(Axis::kZ, 4) + arrow);
    pad.AddBlock(kSteel, SurfaceKind::kMetal, Tube({-1.4f, 1.4f, kTop}, {-1.4f, 1.4f, 3}, 0.04f, 0.03f, 6));
    pad.Add(kRed, Slab({{-1.4f, 2.4f}, {-0.5f, 2.68f}, {-1.4f, 2.95f}}, 1.39f, 1.41f));
    pad.AddTrigger(GpmVolumeKind::kVehicleBay, Box({-kHalf, -kHalf, kTop}, {kHalf, kHalf, 2}));
    return pad;
}

ModelPlan RearmingPad() {
    constexpr float kHalf = 3.2f, kTop = 0.1f, kFoot = 6.2f, kDepth = -0.4f;
    SmallModel pad("rearmpad", "bldg");
    const auto square = [](float half, float z) {
        return Ring{{-half, -half, z}, {-half, half, z}, {half, half, z}, {half, -half, z}};
    };
    pad.AddBlock(kConcrete, SurfaceKind::kStone,
                 Loft({square(kFoot, kDepth), square(kHalf, kTop)}));  // wheels climb it
    const Mesh stripe = Box({-kHalf + 0.1f, kHalf - 0.3f, kTop}, {kHalf - 0.1f, kHalf - 0.1f, kTop + 0.004f});
    const Mesh bar = Box({-1.6f, -0.15f, kTop}, {1.6f, 0.15f, kTop + 0.004f});
    pad.Add(kAmber, stripe.Around(Axis::kZ, 4) + bar.Moved({0, 0.9f, 0}) + bar.Moved({0, -0.9f, 0}));

    // The ammunition stands beside it.
    for (const float x : {-1.9f, -0.95f, 0.0f}) {
        pad.AddBlock(kArmyPaint, SurfaceKind::kWood,
                     BevelledBox({x, kHalf + 0.7f, -0.3f}, {x + 0.85f, kHalf + 1.25f, 0.5f}, 0.02f));
    }
    pad.AddBlock(kArmyPaint, SurfaceKind::kWood,
                 BevelledBox({-1.4f, kHalf + 0.72f, 0.5f}, {-0.55f, kHalf + 1.23f, 0.92f}, 0.02f));
    pad.AddTrigger(GpmVolumeKind::kServiceFace, Box({-kHalf, -kHalf, -0.6f}, {kHalf, kHalf, 3}));
    return pad;
}

}  // namespace models
