// tools/models/soldier_gear.cpp
//
// What the game draws with a soldier while he uses it, and the pack that his parachute comes in.
#include "tools/models/recipes.h"
#include "tools/models/rotation.h"

namespace models {

// The game draws it turned round: its +x is behind him.
ModelPlan Canopy() {
    constexpr float kShoulders = 0.5f, kSkirt = 5.2f, kRadius = 3;
    constexpr Vec3 kGather = {0, 0.35f, 1.5f};
    ModelPlan canopy("canopy", "gnrc");
    const int cloth = canopy.AddPart({.pivot = {0, 0, kShoulders}, .raised_by = "PARA", .spread_by = "PARA_O"});
    for (Level& level : canopy.AddLevels({40, 0})) {
        const int gores = level.Sides(16);
        const Mesh dome =
            Lathe({{kRadius, 0}, {kRadius * 1.03f, 0.5f}, {2.6f, 1.3f}, {1.6f, 1.9f}, {0.3f, 2.15f}}, gores)
                .Smooth()
                .Moved({0, 0, kSkirt});
        level.Add(kCanvas, dome + dome.InsideOut(), cloth);

        // The lines gather well above his head, so that he does not look out through a cage.
        Mesh rigging = Tube({0.1f, 0.2f, kShoulders}, kGather, 0.012f, 0.012f, 4);
        for (int gore = 0; gore < gores / 2; ++gore) {
            const float degrees = (static_cast<float>(gore) + 0.5f) * 360 / static_cast<float>(gores);
            rigging += Tube(kGather, Turned({kRadius, 0, kSkirt}, Axis::kZ, degrees), 0.003f, 0.01f, 3);
        }
        level.Add(kKhaki, rigging.BothSides(), cloth);
    }
    return canopy;
}

ModelPlan Goggles() {
    ModelPlan goggles("goggles", "gnrc");
    Level& level = goggles.AddLevels({0}).front();
    level.Add(kGunMetal, BevelledBox({0, -0.055f, -0.04f}, {0.04f, 0.055f, 0.015f}, 0.008f));
    level.Add(kGunMetal, Box({0, -0.012f, 0.015f}, {0.03f, 0.012f, 0.06f}));
    level.Add(kRubber, Tube({0.04f, 0.03f, -0.015f}, {0.1f, 0.03f, -0.015f}, 0.018f, 0.022f, 8).Smooth().BothSides());
    level.Add(kGlass, Tube({0.1f, 0.03f, -0.015f}, {0.102f, 0.03f, -0.015f}, 0.017f, 0.017f, 8).BothSides());

    // The game's point between the eyes is higher than theirs.
    for (Piece& piece : level.pieces) piece.mesh = piece.mesh.Moved({-0.005f, 0, -0.045f});
    return goggles;
}

ModelPlan Binoculars() {
    ModelPlan binoculars("binocs", "gnrc");
    Level& level = binoculars.AddLevels({0}).front();
    level.Add(kDarkOlive, Tube({-0.04f, 0.04f, 0}, {0.08f, 0.04f, 0}, 0.024f, 0.03f, 8).Smooth().BothSides());
    level.Add(kRubber, Tube({-0.075f, 0.032f, 0}, {-0.04f, 0.032f, 0}, 0.017f, 0.015f, 8).Smooth().BothSides());
    level.Add(kGlass, Tube({0.08f, 0.04f, 0}, {0.082f, 0.04f, 0}, 0.025f, 0.025f, 8).BothSides());
    level.Add(kGunMetal, Box({-0.03f, -0.02f, -0.008f}, {0.03f, 0.02f, 0.008f}));

    // The game lays them into his left hand at an angle of its own. This brings them before his eyes when he raises it.
    const Frame in_the_hand = {{0.028f, -0.1f, -0.069f}, Facing({-0.192f, 0.081f, 0.978f}, {-0.973f, 0.117f, -0.201f})};
    for (Piece& piece : level.pieces) piece.mesh = in_the_hand * piece.mesh;
    return binoculars;
}

ModelPlan ParachutePack() {
    ModelPlan pack("chutepack", "ewpn");
    Level& level = pack.AddLevels({0}).front();
    level.Add(kCanvas, BevelledBox({-0.25f, -0.17f, 0}, {0.25f, 0.17f, 0.18f}, 0.04f));
    level.Add(kLeather, Box({-0.255f, 0.07f, -0.005f}, {0.255f, 0.11f, 0.185f}).BothSides());
    level.Add(kRed, Box({0.1f, -0.03f, 0.18f}, {0.14f, 0.03f, 0.195f}));
    return pack;
}

ModelPlan BodyArmour() {
    ModelPlan vest("vest", "ewpn");
    Level& level = vest.AddLevels({0}).front();
    for (const float side : {-0.13f, 0.09f}) {
        level.Add(kDarkOlive, BevelledBox({side, -0.2f, 0}, {side + 0.04f, 0.2f, 0.46f}, 0.015f));
        level.Add(kCanvas, BevelledBox({side - 0.01f, -0.14f, 0.08f}, {side + 0.05f, 0.14f, 0.36f}, 0.01f));
    }
    for (const float shoulder : {-0.17f, 0.11f})
        level.Add(kCanvas, Box({-0.13f, shoulder, 0.46f}, {0.13f, shoulder + 0.06f, 0.48f}).BothSides());
    for (const float flank : {-0.2f, 0.19f})
        level.Add(kLeather, Box({-0.1f, flank, 0.1f}, {0.1f, flank + 0.01f, 0.2f}).BothSides());
    return vest;
}

}  // namespace models
