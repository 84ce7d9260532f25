// tools/models/harbour.cpp
//
// What belongs to a working harbour: a coaster at the quay, and the containers that she brings.
#include <ranges>

#include "tools/models/depot/framework.h"

namespace models {
namespace {

// The coaster, with her origin amidships at the waterline. Her port side lies at the quay, 2 m above the water.
constexpr float kBeam = 4, kDeckHeight = 1.7f, kRail = 2.55f;
constexpr float kStern = -18, kBow = 19, kShoulder = 11;  // from there on she narrows towards the bow
constexpr float kGangwayX = -2, kGangwayHalf = 0.8f;

// Warm by night beside the white wall, which a lamp would outshine.
constexpr Paint kLitPane = Plain(0x9C8C66, Finish::kSelfLit);

struct Frame {
    float x, half_beam, deck, keel;
};

constexpr Frame kFrames[] = {
    {kStern, 3.2f, 1.9f, -0.4f}, {-15, kBeam, kDeckHeight, -2}, {kShoulder, kBeam, kDeckHeight, -2},
    {15, 2.7f, 2.2f, -1.8f},     {17.5f, 1.2f, 2.8f, -1},       {kBow, 0.15f, 3.2f, 0.6f}};

void AddShipHull(SmallModel& ship) {
    std::vector<Ring> sections;
    for (const Frame& f : kFrames) {
        sections.push_back(
            Section(f.x, {{0.02f, f.keel}, {0.8f * f.half_beam, f.keel}, {f.half_beam, 0.1f}, {f.half_beam, f.deck}}));
    }
    const auto [deck, shell] = Loft(sections).Split([](Vec3, Vec3 normal) { return normal.z > 0.7f; });
    const auto [bottom, sides] = shell.Split([](Vec3 middle, Vec3) { return middle.z < 0.1f; });
    ship.Add(kIron, deck);
    ship.Add(kNavyPaint, sides);
    ship.Add(kRed, bottom);

    // Her sides bend, so what bodies meet is a row of upright prisms.
    for (size_t i = 0; i + 1 < std::size(kFrames); ++i) {
        const Frame &aft = kFrames[i], &fore = kFrames[i + 1];
        const auto plan = [&](float aft_z, float fore_z) -> Ring {
            return {{aft.x, aft.half_beam, aft_z},
                    {aft.x, -aft.half_beam, aft_z},
                    {fore.x, -fore.half_beam, fore_z},
                    {fore.x, fore.half_beam, fore_z}};
        };
        ship.AddSolid(SurfaceKind::kMetal, Loft({plan(-2, -2), plan(aft.deck, fore.deck)}));
    }

    const auto outline = [](float z) {
        Ring ring;
        for (const Frame& f : kFrames) ring.push_back({f.x, -f.half_beam, z});
        for (const Frame& f : std::views::reverse(kFrames)) ring.push_back({f.x, f.half_beam, z});
        return ring;
    };
    ship.AddOccluder(Loft({outline(0), outline(0.1f)}));  // as flat as a footprint
}

// The port side is open where the gangway meets it.
void AddBulwarks(SmallModel& ship) {
    const auto plate = [&](float from, float to, float side) {
        ship.AddBlock(kNavyPaint, SurfaceKind::kMetal,
                      Box({from, side - 0.06f, kDeckHeight}, {to, side + 0.06f, kRail}));
    };
    const float side = kBeam - 0.06f;
    plate(-15, kShoulder, -side);
    plate(-15, kGangwayX - kGangwayHalf, side);
    plate(kGangwayX + kGangwayHalf, kShoulder, side);
    for (const float y : {-side, side}) ship.Add(kWhite, Beam({-15, y, kRail}, {kShoulder, y, kRail}, 0.09f));
}

void AddDeckhouse(SmallModel& ship) {
    ship.AddBlock(kWhite, SurfaceKind::kMetal, Box({-15.5f, -3, kDeckHeight}, {-8.5f, 3, 4.3f}));
    ship.AddBlock(kWhite, SurfaceKind::kMetal, Box({-14, -2.6f, 4.3f}, {-9, 2.6f, 6.7f}));
    ship.AddBlock(kNavyPaint, SurfaceKind::kMetal, Box({-14.3f, -3.1f, 6.7f}, {-8.6f, 3.1f, 6.9f}));
    for (float y = -2.3f; y < 2; y += 0.95f) ship.Add(kLitPane, Box({-9.02f, y, 5.4f}, {-8.97f, y + 0.8f, 6.1f}));
    ship.Add(kGlass, Box({-13, -2.63f, 5.3f}, {-9.6f, 2.63f, 6.2f}));
    for (const float x : {-14.3f, -12.6f, -10.9f}) ship.Add(kLitPane, Box({x, -3.03f, 2.9f}, {x + 0.5f, 3.03f, 3.4f}));
    ship.Add(kDarkWood, Box({-8.5f, -0.45f, kDeckHeight}, {-8.45f, 0.45f, 3.7f}));
    ship.AddBlock(kRedPaint, SurfaceKind::kMetal,
                  Tube({-13, 0, 6.9f},
                       {
                           -13.2f,
                           0,
                           9,
                       },
                       0.85f, 0.75f, 10));
    ship.Add(kRubber, Tube({-13.2f, 0, 9}, {-13.23f, 0, 9.4f}, 0.78f, 0.74f, 10));
    ship.Add(kWhite, Beam({-10, 0, 6.9f}, {-10, 0, 10.5f}, 0.06f) + Beam({-10, -1, 9.4f}, {-10, 1, 9.4f}, 0.04f));
}

void AddHold(SmallModel& ship) {
    ship.AddBlock(kArmyPaint, SurfaceKind::kMetal, Box({-5, -2.4f, kDeckHeight}, {9, 2.4f, 2.6f}));
    for (float x = -2.2f; x < 9; x += 2.8f) ship.Add(kIron, Box({x - 0.05f, -2.45f, 2.6f}, {x + 0.05f, 2.45f, 2.66f}));
    // A derrick, swung out over the quay.
    const Vec3 foot = {-6.4f, 0, kDeckHeight}, head = {-6.4f, 0, 9}, tip = {-1.5f, 6.5f, 8.2f};
    ship.AddBlock(kAmber, SurfaceKind::kMetal, Tube(foot, head, 0.22f, 0.16f, 6));
    ship.Add(kAmber, Tube({-6.2f, 0.2f, 3.2f}, tip, 0.13f, 0.08f, 6));
    ship.Add(kGunMetal, Beam(head, tip, kRope) + Beam(tip, tip - Vec3{0, 0, 3.4f}, kRope));
}

// From the deck over the sloping wall to the top of the quay.
void AddGangway(SmallModel& ship) {
    const float from = kBeam - 0.3f, to = kBeam + 9;
    const auto plank = [&](float x, float half, float low, float high, const Paint& paint) {
        const Ring foot = {{x - half, from, kDeckHeight + low},
                           {x + half, from, kDeckHeight + low},
                           {x + half, from, kDeckHeight + high},
                           {x - half, from, kDeckHeight + high}};
        const Ring head = {{x - half, to, 2.02f + low},
                           {x + half, to, 2.02f + low},
                           {x + half, to, 2.02f + high},
                           {x - half, to, 2.02f + high}};
        ship.AddBlock(paint, SurfaceKind::kWood, Loft({foot, head}));
    };
    plank(kGangwayX, kGangwayHalf, -0.12f, 0.03f, kPlanks);
    for (const float side : {-1.0f, 1.0f}) plank(kGangwayX + side * kGangwayHalf, 0.03f, 0.8f, 0.88f, kSteel);
}

}  // namespace

ModelPlan Coaster() {
    SmallModel ship("coaster", "gnrc");
    AddShipHull(ship);
    AddBulwarks(ship);
    AddDeckhouse(ship);
    AddHold(ship);
    AddGangway(ship);
    ship.lamps.push_back({{-8.2f, 0, 6.4f}, 11, 0xFF483C2A});
    ship.lamps.push_back({{-10, 0, 10.5f}, 4, 0xFF802C20});
    return ship;
}

ModelPlan Container() {
    SmallModel box("container", "gnrc");
    const Vec3 half = {3, 1.2f, 1.3f};
    box.AddBlock(kRedPaint, SurfaceKind::kMetal, Box({-half.x, -half.y, 0.05f}, {half.x, half.y, 2 * half.z}));
    box.AddFootprint({-half.x, -half.y, 0.05f}, {half.x, half.y, 0});
    // A motorbike would slip in underneath.
    box.AddVehicleStop(Box({-half.x, -half.y, -0.5f}, {half.x, half.y, 2 * half.z}));
    Mesh ribs;
    for (float x = -2.7f; x < 2.8f; x += 0.6f)
        ribs += Box({x - 0.08f, half.y, 0.2f}, {x + 0.08f, half.y + 0.04f, 2.4f});
    box.Add(kRedPaint, ribs.BothSides());
    for (const float x : {-half.x, half.x})
        box.Add(kGunMetal, Beam({x, half.y, 0}, {x, half.y, 2 * half.z + 0.02f}, 0.07f).BothSides());
    box.Add(kSteel, Beam({half.x + 0.04f, 0.3f, 0.2f}, {half.x + 0.04f, 0.3f, 2.4f}, 0.03f).BothSides());
    return box;
}

}  // namespace models
