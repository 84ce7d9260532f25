// tools/models/craft.cpp
//
// The boat and the aircraft. A seat's point is where the rider's pelvis goes; a number in its name is his posture.
#include <cmath>

#include "tools/models/cockpits.h"
#include "tools/models/recipes.h"

namespace models {
namespace {

// A cross-section of the boat: the keel, the chine where bottom and side meet, and the deck's edge.
struct Frame {
    float x, keel_z;
    Vec2 chine, edge;
};

constexpr Frame kBoatFrames[] = {
    {-3.6f, -0.35f, {1.05f, -0.1f}, {1.2f, 0.6f}},   {-1.5f, -0.45f, {1.15f, -0.1f}, {1.33f, 0.6f}},
    {0.8f, -0.45f, {1.08f, -0.05f}, {1.33f, 0.68f}}, {2.2f, -0.36f, {0.74f, 0.1f}, {1.05f, 0.8f}},
    {3.2f, 0, {0.3f, 0.36f}, {0.55f, 0.93f}},        {3.9f, 0.85f, {0.02f, 0.92f}, {0.05f, 1.03f}},
};

void AddBoatHull(Level& level) {
    std::vector<Ring> sections;
    std::vector<Vec3> edge, rail;
    for (const Frame& frame : kBoatFrames) {
        sections.push_back(Section(frame.x, {{0.01f, frame.keel_z}, frame.chine, frame.edge}));
        edge.push_back({frame.x, frame.edge.u, frame.edge.v});
        if (frame.x > 0) rail.push_back({frame.x - 0.1f, 0.9f * frame.edge.u, frame.edge.v + 0.5f});
    }
    const auto [deck, shell] = Loft(sections).Smooth(28).Split([](Vec3, Vec3 normal) { return normal.z > 0.8f; });
    const auto [bottom, sides] = shell.Split([](Vec3, Vec3 normal) { return normal.z < -0.62f; });
    level.Add(kPlanks, deck);
    level.Add(kNavyPaint, sides);
    level.Add(kRed, bottom);
    level.Add(kRubber, Rod(edge, 0.08f, level.Sides(8)).Smooth().BothSides());
    if (level.index == 2) return;

    Mesh railing = Rod(rail, 0.02f, 4);
    for (const Vec3 top : rail) railing += Tube(top - Vec3{0, 0, 0.52f}, top, 0.018f, 0.018f, 4);
    level.Add(kSteel, railing.BothSides());
}

// Open at the back, so that the helmsman is seen.
void AddWheelhouse(Level& level, const Mesh& console) {
    const Vec3 inside = {0, 0, 1.5f};
    const Ring screen = {{1, -0.7f, 1.55f}, {1, 0.7f, 1.55f}, {0.68f, 0.7f, 2.42f}, {0.68f, -0.7f, 2.42f}};
    const Mesh wall = Slab({{-0.7f, 0.6f}, {0.5f, 0.6f}, {0.5f, 1.55f}, {-0.45f, 1.55f}}, 0.66f, 0.72f);
    const Mesh roof = BevelledBox({-0.85f, -0.82f, 2.42f}, {0.9f, 0.82f, 2.53f}, 0.04f);
    const Mesh posts =
        Rod({screen[1], screen[2]}, 0.04f, 4) + Rod({{-0.42f, 0.69f, 1.55f}, {-0.6f, 0.69f, 2.42f}}, 0.04f, 4);
    const Mesh radar = Tube({0.1f, 0, 2.53f}, {0.1f, 0, 2.7f}, 0.27f, 0.22f, level.Sides(12));
    const Mesh aerial = Tube({-0.6f, 0.6f, 2.5f}, {-0.75f, 0.6f, 3.7f}, 0.018f, 0.008f, 4);
    level.Add(kNavyPaint, console + wall.BothSides());
    level.Add(kWhite, roof + posts.BothSides() + radar.Smooth());
    level.Add(kGlass, Pane(screen, 0.02f, inside));
    if (level.index > 0) return;
    level.Add(kGunMetal, aerial);
    AddInstruments(level, {0.78f, 0, 1.64f}, 0.6f);
    level.Add(kRubber, SteeringWheel({0.42f, 0, 1.62f}));
}

// A cross-section of the helicopter: where, how high its middle is, half its width and half its height.
struct Bulkhead {
    float x, z, half_width, half_height;
};

constexpr Bulkhead kFuselage[] = {
    {3.05f, -0.38f, 0.14f, 0.1f}, {2.8f, -0.34f, 0.5f, 0.32f},  {2.35f, -0.24f, 0.78f, 0.54f},
    {1.55f, 0, 0.95f, 0.85f},     {1.42f, 0.01f, 0.96f, 0.86f}, {0.55f, 0.02f, 1, 0.88f},
    {0.35f, 0.02f, 1, 0.88f},     {-0.6f, 0.02f, 0.98f, 0.88f}, {-1.3f, 0.1f, 0.84f, 0.76f},
    {-2.4f, 0.36f, 0.34f, 0.36f}, {-6.2f, 0.58f, 0.13f, 0.15f},
};

constexpr Vec3 kRotorHub = {0, 0, 1.85f}, kTailHub = {-6.45f, 0.22f, 1.3f};
constexpr float kSkids = -1.3f;

bool IsWindow(Vec3 middle, Vec3 normal) {
    const bool is_windscreen = middle.x > 1.55f && middle.x < 2.35f && normal.z > 0.02f;
    const bool in_door = (middle.x > 0.55f && middle.x < 1.42f) || (middle.x > -0.6f && middle.x < 0.35f);
    return is_windscreen || (in_door && middle.z > 0.05f && normal.z < 0.55f);
}

void AddAirframe(Level& level) {
    std::vector<Ring> rings;
    const int sides = level.index < 2 ? 18 : 10;  // a corner on the waist, where the windows begin
    for (const Bulkhead& b : kFuselage)
        rings.push_back(Oval({b.x, 0, b.z}, {0, b.half_width, b.half_height}, sides, 2.7f));
    const auto [windows, skin] = Loft(rings).Smooth(50).Split(IsWindow);
    level.Add(kGlass, windows);
    level.Add(kArmyPaint, skin);
    if (level.index == 0) {  // the cabin from inside: its windows are open, and its nose hides nothing
        level.Add(kDarkOlive,
                  skin.Split([](Vec3 middle, Vec3) { return std::abs(middle.x - 0.5f) < 1.85f; }).first.InsideOut());
        AddInstruments(level, {2.05f, 0, -0.08f}, 0.6f);
        level.Add(kGunMetal, Box({1.5f, -0.13f, -0.8f}, {2.05f, 0.13f, -0.22f}) +
                                 Box({0.9f, -0.85f, -0.8f}, {2.3f, 0.85f, -0.72f}));
        level.Add(kRubber, ControlStick({1.75f, 0.42f, -0.74f}).BothSides());
        for (const float y : {0.42f, -0.42f}) level.Add(kKhaki, Seat(level, {1.3f, y, -0.3f}));
    }

    const auto ring = [&](float x, float z, float size) {
        return Oval({x, 0, z}, {0, size, 0.7f * size}, level.Sides(12), 3);
    };
    const Mesh cowling =
        Loft({ring(1.1f, 0.82f, 0.2f), ring(0.5f, 1, 0.52f), ring(-1.1f, 1, 0.52f), ring(-2, 0.72f, 0.22f)});
    const Mesh fin = Slab({{-5.55f, 0.6f}, {-6.25f, 0.45f}, {-6.85f, 1.85f}, {-6.45f, 1.85f}}, -0.05f, 0.05f);
    const Mesh lower_fin = Slab({{-5.8f, 0.55f}, {-6.25f, 0.55f}, {-6.45f, -0.1f}, {-6.25f, -0.1f}}, -0.035f, 0.035f);
    const Mesh tailplane = Slab({{-4.5f, 0.52f}, {-4.7f, 0.56f}, {-5.1f, 0.52f}, {-4.7f, 0.48f}}, -1.1f, 1.1f);
    const Mesh exhaust = Tube({-1.1f, 0.38f, 1.05f}, {-1.75f, 0.52f, 1.12f}, 0.17f, 0.14f, level.Sides(10));
    level.Add(kArmyPaint, cowling.Smooth(50) + fin + lower_fin + tailplane);
    level.Add(kGunMetal, exhaust.Smooth().BothSides());

    const float z = kSkids + 0.05f;
    Mesh skid = Rod({{-1.4f, 1.1f, z}, {1.9f, 1.1f, z}, {2.3f, 1.1f, z + 0.22f}}, 0.05f, level.Sides(6));
    for (const float x : {-0.8f, 1.25f})
        skid += Rod({{x, 1.1f, z}, {x, 1, -0.92f}, {x, 0.6f, -0.72f}}, 0.045f, level.Sides(6));
    level.Add(kGunMetal, skid.Smooth().BothSides());
}

// Two parts turn about one hub: the blades, with marked tips, and the blur that an item shows in their place when they
// are fast.
struct Rotor {
    int blades;
    float length, chord;
    Axis axis;
    Vec3 hub;
};

void AddRotor(Level& level, const Rotor& rotor, int blades, int blur) {
    const auto add = [&](const Paint& paint, const Mesh& lying, int part) {
        level.Add(paint, lying.Turned(Axis::kX, rotor.axis == Axis::kY ? 90 : 0).Moved(rotor.hub), part);
    };
    const auto add_stretch = [&](const Paint& paint, float from, float to, float half_width, float half_height) {
        const Mesh blade = Box({from * rotor.length, -half_width * rotor.chord, -half_height * rotor.chord},
                               {to * rotor.length, half_width * rotor.chord, half_height * rotor.chord});
        add(paint, blade.Around(Axis::kZ, rotor.blades), blades);
    };
    add_stretch(kIron, 0, 0.12f, 0.2f, 0.17f);
    add_stretch(kRubber, 0.12f, 0.93f, 0.5f, 0.06f);
    add_stretch(kAmber, 0.93f, 1, 0.5f, 0.06f);

    const Mesh disc = Lathe({{0, 0}, {rotor.length, 0}}, 8 * rotor.blades, rotor.blades);
    add(kFastBlades, disc + disc.InsideOut(), blur);
}

// The blades are parts 1 and 2, their blurs 3 and 4.
void AddRotors(ModelPlan& heli, Vec3 hub, float length, Vec3 tail_hub) {
    const Part main = {.pivot = hub, .steered_by = "HELO_ROTOR"};
    const Part tail = {.pivot = tail_hub, .rolled_by = "HELO_TAILROTOR"};
    for (const Part& part : {main, tail, main, tail}) heli.AddPart(part);
    for (Level& level : heli.levels) {
        const Mesh mast = Tube(hub - Vec3{0, 0, 0.55f}, hub + Vec3{0, 0, 0.1f}, 0.13f, 0.08f, level.Sides(8));
        level.Add(kIron, mast.Smooth() + Tube({tail_hub.x, 0, tail_hub.z}, tail_hub, 0.08f, 0.05f, level.Sides(6)));
        AddRotor(level, {4, length, 0.34f, Axis::kZ, hub}, 1, 3);
        AddRotor(level, {3, length / 6.35f, 0.16f, Axis::kY, tail_hub}, 2, 4);
    }
}

}  // namespace

ModelPlan Boat() {
    ModelPlan boat("boat", "cveh");
    const Mesh console = Slab({{0.5f, 0.6f}, {1.9f, 0.6f}, {1.7f, 1.15f}, {1, 1.55f}, {0.5f, 1.55f}}, -0.72f, 0.72f);
    const Mesh bench = BevelledBox({-3, 0.55f, 0.58f}, {-1.3f, 1.05f, 1}, 0.05f);
    const Mesh motor = BevelledBox({-4.15f, 0.22f, 0.55f}, {-3.5f, 0.66f, 1.1f}, 0.1f).Smooth() +
                       Slab({{-3.7f, 0.6f}, {-3.98f, 0.6f}, {-4.05f, -0.6f}, {-3.85f, -0.6f}}, 0.39f, 0.49f);
    for (Level& level : boat.AddLevels({40, 16, 0})) {
        AddBoatHull(level);
        AddWheelhouse(level, console);
        level.Add(kSeaBlue, bench.BothSides());
        level.Add(kGunMetal, motor.BothSides());
    }
    const std::vector<Vec2> midships = {{1, -0.45f}, {1.3f, 0.62f}};
    boat.AddSolid(SurfaceKind::kMetal, Loft({Section(-3.6f, midships), Section(1.6f, midships)}));
    boat.AddSolid(SurfaceKind::kMetal,
                  Slab({{1.6f, -0.45f}, {2.9f, -0.2f}, {3.7f, 0.95f}, {1.6f, 0.72f}}, -0.65f, 0.65f));
    boat.AddSolid(SurfaceKind::kMetal, console);

    boat.points = {{"drvrx01", {-0.05f, 0, 1.4f}}};
    for (const float x : {-1.7f, -2.6f}) {
        for (const float side : {1.0f, -1.0f}) boat.points.push_back({"sitex", {x, 0.8f * side, 1.12f}, {0, -side, 0}});
    }
    boat.points.push_back({"WAKE", {-4.1f, 0, 0}, {-1, 0, 0}});
    boat.points.push_back({"GUN", {3.05f, 0, 0.85f}});
    boat.points.push_back({"E1", {-1, 2.1f, 1}, {0, 1, 0}});
    boat.points.push_back({"E2", {-1, -2.1f, 1}, {0, -1, 0}});
    return boat;
}

ModelPlan Dinghy() {
    ModelPlan dinghy("Dzdiac1", "cveh");
    const std::vector<Vec3> tube = {
        {-2.35f, 0.72f, 0.12f}, {0.9f, 0.72f, 0.14f}, {1.6f, 0.6f, 0.22f}, {2.05f, 0.36f, 0.34f}, {2.25f, 0, 0.4f}};
    const Mesh floor = Slab({{-1.95f, -0.08f}, {1.5f, -0.02f}, {1.9f, 0.14f}, {1.5f, 0.04f}, {-1.95f, 0}}, -0.6f, 0.6f);
    const Mesh transom = Box({-2, -0.55f, -0.1f}, {-1.92f, 0.55f, 0.42f});
    const Mesh motor = BevelledBox({-2.5f, -0.17f, 0.42f}, {-2, 0.17f, 0.85f}, 0.07f).Smooth() +
                       Slab({{-2.12f, 0.45f}, {-2.32f, 0.45f}, {-2.36f, -0.5f}, {-2.2f, -0.5f}}, -0.05f, 0.05f);
    for (Level& level : dinghy.AddLevels({18, 0})) {
        const int sides = level.Sides(14);
        const Mesh cone = Tube({-2.35f, 0.72f, 0.12f}, {-2.7f, 0.72f, 0.16f}, 0.25f, 0.06f, sides);
        level.Add(kGunMetal, (Rod(tube, 0.25f, sides) + cone).Smooth().BothSides());
        level.Add(kPlanks, floor + transom);
        level.Add(kRubber, motor + Rod({{-2.05f, 0, 0.7f}, {-1.5f, 0.1f, 0.76f}}, 0.022f, 6));
        level.Add(kDarkOlive,
                  Box({-0.6f, -0.55f, 0.2f}, {-0.3f, 0.55f, 0.27f}) + Box({0.6f, -0.55f, 0.2f}, {0.9f, 0.55f, 0.27f}));
        if (level.index > 0) continue;
        std::vector<Vec3> line;
        for (int i = 0; i <= 12; ++i)
            line.push_back({-1.8f + 0.22f * static_cast<float>(i), 0.96f, i % 2 == 0 ? 0.24f : 0.15f});
        level.Add(kWhite, Rod(line, 0.012f, 4).BothSides());
    }
    dinghy.AddVolume(Box({-2.3f, -0.9f, -0.1f}, {2, 0.9f, 0.4f}));
    dinghy.points = {{"drvrx01", {-1.3f, 0.4f, 0.5f}}};
    dinghy.body_box = dinghy.levels.front().Whole().Extent();
    return dinghy;
}

namespace {

// Flares leave to both sides, and a little upwards.
void AddFlarePoints(ModelPlan& aircraft, Vec3 right) {
    aircraft.points.push_back({"flare1", right, {-0.3f, -1, 0.2f}});
    aircraft.points.push_back({"flare2", {right.x, -right.y, right.z}, {-0.3f, 1, 0.2f}});
}

ModelPlan Unarmed(std::string_view name) {
    ModelPlan heli(name, "chel");
    for (Level& level : heli.AddLevels({90, 36, 0})) AddAirframe(level);
    AddRotors(heli, kRotorHub, 5.4f, kTailHub);
    heli.AddSolid(SurfaceKind::kMetal,
                  Slab({{-1.2f, -0.82f}, {2.4f, -0.75f}, {3, -0.35f}, {1.5f, 0.85f}, {-0.6f, 1.35f}, {-2.3f, 0.6f}},
                       -0.9f, 0.9f));
    heli.AddSolid(SurfaceKind::kMetal, Tube({-2.2f, 0, 0.45f}, {-6.5f, 0, 0.65f}, 0.4f, 0.25f, 4));
    heli.AddVolume(Box({-1.4f, -1.15f, kSkids}, {2, 1.15f, -0.8f}));

    heli.points = {{"ctrlx01", {1.3f, -0.42f, -0.3f}},  {"sitex", {1.3f, 0.42f, -0.3f}},
                   {"sitex", {-0.3f, 0.42f, -0.3f}},    {"sitex", {-0.3f, -0.42f, -0.3f}},
                   {"E1", {0.5f, 2, -0.3f}, {0, 1, 0}}, {"E2", {0.5f, -2, -0.3f}, {0, -1, 0}}};
    AddFlarePoints(heli, {-2.6f, -0.6f, 0.4f});
    return heli;
}

}  // namespace

// Its rockets hang low, where nobody who gets in or out would hit his head.
ModelPlan Helicopter() {
    constexpr Vec3 kPodFront = {0.85f, 1.35f, -0.86f};
    ModelPlan heli = Unarmed("heli");
    for (Level& level : heli.levels) {
        const Mesh pod = Tube(kPodFront - Vec3{1.3f, 0, 0}, kPodFront, 0.12f, 0.15f, level.Sides(10)).Smooth();
        level.Add(kDarkOlive, (pod + Box({0, 0.7f, -0.82f}, {0.25f, 1.35f, -0.75f})).BothSides());
    }
    heli.points.push_back({"ROCKET_R", {kPodFront.x, -kPodFront.y, kPodFront.z}, {1, 0, 0}});
    heli.points.push_back({"ROCKET_L", kPodFront, {1, 0, 0}});
    return heli;
}

ModelPlan Gunship() {
    ModelPlan gunship = Unarmed("gunship");
    for (Level& level : gunship.levels) {
        const Mesh pod = Tube({-0.6f, 1.6f, -0.45f}, {1, 1.6f, -0.45f}, 0.22f, 0.24f, level.Sides(10)).Smooth();
        level.Add(kDarkOlive, (pod + Box({-0.3f, 0.9f, -0.25f}, {0.5f, 1.7f, -0.17f})).BothSides());
        level.Add(kGunMetal, Tube({2.3f, 0, -0.85f}, {3.5f, 0, -0.85f}, 0.09f, 0.04f, level.Sides(8)).Smooth());
    }
    gunship.points = {{"prim1", {1.4f, 1.6f, -0.45f}}, {"prim2", {1.4f, -1.6f, -0.45f}}, {"sec", {3.6f, 0, -0.85f}}};
    AddFlarePoints(gunship, {-2.6f, -0.6f, 0.4f});
    return gunship;
}

// Those who are fetched by it expect its floor, and the way in on its right, where they are here.
ModelPlan Transport() {
    constexpr float kWheels = -2.72f, kFloor = -2.47f, kCeiling = -0.35f, kSide = 1.35f, kDoor = 2.3f;
    ModelPlan heli("transport", "chel");
    const auto section = [](float x, float half_width, float bottom, float top) {
        const float corner = 0.2f * (top - bottom);
        return Section(x, {{0.8f * half_width, bottom},
                           {half_width, bottom + corner},
                           {half_width, top - corner},
                           {0.8f * half_width, top}});
    };
    const Ring front = section(kDoor, kSide, kFloor - 0.1f, kCeiling + 0.1f);
    const Ring rear = section(-kDoor, kSide, kFloor - 0.1f, kCeiling + 0.1f);
    const Mesh nose = Loft({front, section(3.3f, 1.25f, -2.55f, -0.4f), section(4.5f, 1, -2.5f, -1.45f),
                            section(5.3f, 0.45f, -2.3f, -1.8f)});
    const Mesh tail = Loft({section(-9.2f, 0.15f, -1.1f, -0.7f), section(-4.2f, 0.55f, -1.6f, -0.5f), rear});
    const Mesh floor = Box({-kDoor, -kSide, kWheels}, {kDoor, kSide, kFloor});
    const Mesh roof = BevelledBox({-kDoor, -kSide, kCeiling - 0.1f}, {kDoor, kSide, kCeiling + 0.15f}, 0.1f);
    const Mesh wall = Box({-kDoor, kSide - 0.08f, kFloor}, {kDoor, kSide, kCeiling});
    const Mesh fin = Slab({{-8.3f, -0.9f}, {-9.3f, -1.1f}, {-10.1f, 1}, {-9.5f, 1}}, -0.07f, 0.07f);
    const Mesh tailplane = Box({-8.9f, -1.7f, -0.95f}, {-8.1f, 1.7f, -0.88f});
    const auto [windows, skin] =
        nose.Split([](Vec3 middle, Vec3) { return middle.x > 3.3f && middle.x < 4.5f && middle.z > -1.5f; });
    for (Level& level : heli.AddLevels({90, 0})) {
        const Mesh engine = Tube({-2.6f, 0.55f, 0.05f}, {1.2f, 0.55f, 0.05f}, 0.33f, 0.42f, level.Sides(10)).Smooth();
        level.Add(kArmyPaint, skin + tail + roof + wall + fin + tailplane);
        level.Add(kGlass, windows);
        level.Add(kGunMetal, floor);
        if (level.index == 0) {
            level.Add(kDarkOlive, skin.InsideOut());
            AddInstruments(level, {4.15f, 0, -1.42f}, 0.72f);
            level.Add(kRubber, ControlStick({3.85f, 0.45f, -2.2f}).BothSides());
        }
        level.Add(kDarkOlive, engine.BothSides() + Rod({{0, -0.8f, -0.2f}, {0, -2, -0.2f}}, 0.05f, 6));
    }
    AddRotors(heli, {0, 0, 0.85f}, 7.6f, {-9.7f, 0.25f, 0.6f});
    for (const Mesh& block :
         {floor, roof, wall, Box({kDoor, -1.2f, kWheels}, {4.8f, 1.2f, -0.6f}),
          Box({-3.6f, -1.1f, kWheels}, {-kDoor, 1.1f, -0.4f}), Box({-9.3f, -0.35f, -1.2f}, {-3.6f, 0.35f, -0.6f})}) {
        heli.AddSolid(SurfaceKind::kMetal, block);
    }
    heli.points = {{"attach", {0, -1.9f, -0.25f}}};
    return heli;
}

// The same with somebody at the controls, who can hold it low enough for the rope.
ModelPlan TroopCarrier() {
    ModelPlan heli = Transport();
    heli.name = "carrier";
    heli.points.push_back({"ctrlx01", {3.4f, -0.45f, -1.7f}});
    return heli;
}

ModelPlan Aeroplane() {
    constexpr Bulkhead kBody[] = {{3.7f, 0, 0.4f, 0.4f},
                                  {2.9f, 0, 0.58f, 0.62f},
                                  {0.6f, 0, 0.62f, 0.72f},
                                  {-1.5f, 0.08f, 0.48f, 0.58f},
                                  {-4.9f, 0.3f, 0.1f, 0.16f}};
    constexpr Vec3 kSpinner = {3.85f, 0, 0};
    const auto airfoil = [](float y, float z, float front, float chord) {
        return Ring{{front, y, z},
                    {front - 0.3f * chord, y, z + 0.08f * chord},
                    {front - chord, y, z},
                    {front - 0.3f * chord, y, z - 0.04f * chord}};
    };
    const Mesh wing = Loft({airfoil(0, -0.4f, 2, 2.3f), airfoil(5.6f, 0.05f, 1.6f, 1.2f)});
    const Mesh tailplane = Loft({airfoil(0, 0.35f, -3.7f, 1.2f), airfoil(2, 0.35f, -4.1f, 0.7f)});
    const Mesh fin = Slab({{-3.4f, 0.4f}, {-4.9f, 0.3f}, {-5.1f, 1.9f}, {-4.5f, 1.9f}}, -0.05f, 0.05f);
    ModelPlan plane("plane", "cpln");
    const int propeller = plane.AddPart({.pivot = kSpinner});
    for (Level& level : plane.AddLevels({60, 0})) {
        std::vector<Ring> rings;
        for (const Bulkhead& b : kBody)
            rings.push_back(Oval({b.x, 0, b.z}, {0, b.half_width, b.half_height}, level.Sides(14)));
        const Mesh pod = Tube({0.2f, 2.6f, -0.5f}, {1.9f, 2.6f, -0.5f}, 0.17f, 0.19f, level.Sides(8)).Smooth();
        const Mesh wheel = Tube({1.4f, 1.3f, -1.2f}, {1.4f, 1.5f, -1.2f}, 0.3f, 0.3f, level.Sides(10)) +
                           Rod({{1.4f, 1.4f, -1.2f}, {1.3f, 1.3f, -0.3f}}, 0.05f, 4);
        level.Add(kNavyPaint, Loft(rings).Smooth(50) + (wing + tailplane).BothSides() + fin);
        level.Add(kGlass, Ellipsoid({0.5f, 0, 0.62f}, {1.3f, 0.42f, 0.48f}, level.Sides(12)).Smooth());
        level.Add(kGunMetal, (pod + wheel).BothSides());
        level.Add(kRed, Tube({3.7f, 0, 0}, {4.3f, 0, 0}, 0.3f, 0.03f, level.Sides(10)).Smooth(), propeller);
        level.Add(kWindowPane, Tube(kSpinner, kSpinner + Vec3{0.01f, 0, 0}, 1.3f, 1.3f, level.Sides(20)), propeller);
    }
    plane.AddSolid(SurfaceKind::kMetal, Box({-4.9f, -0.55f, -0.6f}, {3.8f, 0.55f, 0.8f}));
    plane.AddVolume(Box({-2.5f, -1.5f, -1.5f}, {2, 1.5f, -0.5f}));
    plane.points = {{"prim1", {2.3f, 2.6f, -0.5f}}, {"prim2", {2.3f, -2.6f, -0.5f}}};
    AddFlarePoints(plane, {-2, -0.7f, 0});
    return plane;
}

}  // namespace models
