// tools/models/ground_vehicles.cpp
//
// What runs on wheels. A seat's point is where the rider's pelvis goes; a number in its name is his posture.
#include "tools/models/cockpits.h"
#include "tools/models/recipes.h"

namespace models {
namespace {

struct Axle {
    float x;
    bool steered;
};

struct Chassis {
    std::vector<Axle> axles;  // the front one first
    float half_track;
    float wheel_radius, wheel_width;
};

// About the origin, with its outer side to the left. The lugs and the nuts show that it turns.
void AddWheel(Level& level, const Chassis& chassis, Vec3 hub, int part) {
    const float r = chassis.wheel_radius, w = chassis.wheel_width / 2;
    const int sides = level.Sides(18);
    const auto add = [&](const Paint& paint, const Mesh& flat) {
        level.Add(paint, flat.Turned(Axis::kX, hub.y < 0 ? 90 : -90).Moved(hub), part);
    };
    const std::vector<Vec2> tyre = {{0, -w},        {0.86f * r, -w}, {0.98f * r, -0.6f * w}, {0.98f * r, 0.6f * w},
                                    {0.86f * r, w}, {0.56f * r, w}};
    const std::vector<Vec2> disc = {
        {0.56f * r, w}, {0.46f * r, 0.4f * w}, {0.2f * r, 0.4f * w}, {0.16f * r, w}, {0, w}};
    if (level.index == 2) {  // what of it is seen from afar, which is flat
        add(kRubber, Lathe({{0, -w}, {0.98f * r, -w}, {0.98f * r, w}, {0.56f * r, w}}, sides).Smooth(50));
        return add(kOlive, Lathe({{0.56f * r, w}, {0, w}}, sides));
    }
    add(kRubber, Lathe(tyre, sides).Smooth(50));
    add(kOlive, Lathe(disc, sides).Smooth(35));
    if (level.index > 0) return;

    const Mesh lug = Box({0.84f * r, -0.075f * r, -1.03f * w}, {r, 0.075f * r, 1.03f * w});
    const Mesh nut = Box({0.29f * r, -0.035f * r, 0}, {0.36f * r, 0.035f * r, 0.6f * w});
    add(kRubber, lug.Around(Axis::kZ, 14));
    add(kSteel, nut.Around(Axis::kZ, 5));
}

// The registers of how far the ground lifts the left and the right wheel of the front axle, of those between, and of
// the rear one.
constexpr std::string_view kSprings[][2] = {
    {"VEHICLE_TIRE00", "VEHICLE_TIRE01"}, {"VEHICLE_TIRE02", "VEHICLE_TIRE03"}, {"VEHICLE_TIRE04", "VEHICLE_TIRE05"}};

// The wheels become parts 1 and up. The box between them is the footprint that the vehicle drives on.
void AddChassis(ModelPlan& vehicle, const Chassis& chassis) {
    const float r = chassis.wheel_radius, front = chassis.axles.front().x, rear = chassis.axles.back().x;
    for (const Axle& axle : chassis.axles) {
        const Vec3 left = {axle.x, chassis.half_track, r}, right = {axle.x, -chassis.half_track, r};
        const auto& springs = kSprings[axle.x == front ? 0 : axle.x == rear ? 2 : 1];
        for (const Vec3 hub : {left, right}) {
            const int part = vehicle.AddPart({.pivot = hub,
                                              .rolled_by = "VEHICLE_WHEELS",
                                              .steered_by = axle.steered ? "VEHICLE_STEERING" : "",
                                              .lowered_by = springs[hub.y < 0],
                                              .drop = -1});
            for (Level& level : vehicle.levels) AddWheel(level, chassis, hub, part);
            const Vec3 half_width = {0, chassis.wheel_width / 2, 0};
            vehicle.AddScreen(SurfaceKind::kNull, Tube(hub - half_width, hub + half_width, r, r, 8), part);
        }
        for (Level& level : vehicle.levels) level.Add(kRubber, Tube(left, right, 0.15f * r, 0.15f * r, 4));
    }
    const float side = chassis.half_track + chassis.wheel_width / 2;
    vehicle.AddVolume(Box({rear - r, -side, 0}, {front + r, side, 1.3f * r}));
    for (const float y : {side, -side}) vehicle.points.push_back({"DUST", {rear - r, y, 0.1f}, {-1, 0, 0}});
}

// Three plates over a wheel on the left.
Mesh Mudguard(float x, float from_z, float top, float reach, float inner_y, float outer_y) {
    const float flat = 0.6f * reach, thick = 0.04f;
    const auto plate = [&](Vec2 a, Vec2 b) {
        return Slab({a, b, {b.u, b.v + thick}, {a.u, a.v + thick}}, inner_y, outer_y);
    };
    return plate({x - reach, from_z}, {x - flat, top}) + plate({x - flat, top}, {x + flat, top}) +
           plate({x + flat, top}, {x + reach, from_z});
}

// Bars and two headlamps on a nose that ends at x.
void AddFace(Level& level, float x, float half_width, float from_z, float to_z) {
    const float lamp_z = (from_z + to_z) / 2 + 0.04f, lamp_y = half_width + 0.15f;
    const Mesh headlamp = Tube({x, lamp_y, lamp_z}, {x + 0.05f, lamp_y, lamp_z}, 0.1f, 0.085f, level.Sides(12));
    level.Add(kRubber, Box({x, -half_width, from_z}, {x + 0.015f, half_width, to_z}));
    level.Add(kWhite, headlamp.Smooth().BothSides());
    if (level.index > 0) return;

    for (float z = from_z + 0.05f; z < to_z - 0.04f; z += 0.09f) {
        level.Add(kDarkOlive, Box({x, -half_width, z}, {x + 0.035f, half_width, z + 0.035f}));
    }
    const Mesh indicator = Box({x, lamp_y - 0.06f, from_z - 0.02f}, {x + 0.03f, lamp_y + 0.06f, from_z + 0.04f});
    level.Add(kAmber, indicator.BothSides());
}

void AddExits(ModelPlan& vehicle, float x, float y) {
    vehicle.points.push_back({"E1", {x, y, 1}, {0, 1, 0}});
    vehicle.points.push_back({"E2", {x, -y, 1}, {0, -1, 0}});
}

void AddCarBody(Level& level) {
    const Mesh bonnet = Loft({Section(0.5f, {{0.7f, 0.5f}, {0.78f, 1.1f}, {0.7f, 1.19f}}),
                              Section(1.9f, {{0.56f, 0.55f}, {0.64f, 1.04f}, {0.56f, 1.12f}})});
    const Mesh flank = Box({-0.7f, 0.7f, 0.48f}, {0.62f, 0.8f, 0.86f}) +
                       Slab({{0.62f, 0.86f}, {0.62f, 1.15f}, {0.48f, 1.15f}, {0.3f, 0.86f}}, 0.7f, 0.8f) +
                       Slab({{-1.9f, 0.86f}, {-0.4f, 0.86f}, {-0.58f, 1.12f}, {-1.9f, 1.12f}}, 0.7f, 0.8f);
    const Mesh tailgate = Box({-1.9f, -0.7f, 0.55f}, {-1.82f, 0.7f, 1.12f});
    const Mesh guards =
        Mudguard(1.25f, 0.55f, 0.9f, 0.68f, 0.55f, 0.94f) + Mudguard(-1.22f, 0.55f, 0.88f, 0.62f, 0.6f, 0.94f);
    const Mesh floor =
        Box({-0.7f, -0.7f, 0.46f}, {0.5f, 0.7f, 0.72f}) + Box({-1.82f, -0.62f, 0.5f}, {-0.7f, 0.62f, 0.87f});
    const Mesh bumpers =
        Box({1.88f, -0.86f, 0.48f}, {2.04f, 0.86f, 0.61f}) + Box({-2, -0.8f, 0.47f}, {-1.86f, 0.8f, 0.58f});
    const Mesh spare_tyre = Tube({-2.14f, 0, 0.98f}, {-1.9f, 0, 0.98f}, 0.36f, 0.39f, level.Sides(18));
    const Mesh spare_disc = Tube({-2.16f, 0, 0.98f}, {-2.1f, 0, 0.98f}, 0.19f, 0.22f, level.Sides(12));
    const Mesh tail_lamp = Box({-1.93f, 0.6f, 0.9f}, {-1.89f, 0.76f, 1.02f});
    level.Add(kArmyPaint, bonnet + flank.BothSides() + tailgate);
    level.Add(kDarkOlive, guards.BothSides() + floor);
    level.Add(kGunMetal, bumpers);
    level.Add(kRubber, spare_tyre.Smooth());
    level.Add(kOlive, spare_disc.Smooth());
    level.Add(kRed, tail_lamp.BothSides());
    AddFace(level, 1.9f, 0.3f, 0.7f, 1.04f);
}

void AddCarCockpit(Level& level, const std::vector<Point>& seats) {
    const int sides = level.Sides(6);
    const Mesh screen_post = Rod({{0.6f, 0.74f, 1.15f}, {0.42f, 0.7f, 2.0f}}, 0.035f, sides);
    const Mesh screen_top = Rod({{0.42f, -0.72f, 2.0f}, {0.42f, 0.72f, 2.0f}}, 0.035f, sides);
    const Ring roll_bar = {{-0.62f, 0.76f, 1.05f}, {-0.62f, 0.72f, 2.02f}, {-0.62f, 0.6f, 2.1f}, {-0.62f, 0, 2.1f}};
    const Ring roof_bar = {{0.42f, 0.68f, 2.0f}, {-0.62f, 0.68f, 2.08f}, {-1.45f, 0.7f, 2.02f}, {-1.8f, 0.76f, 1.08f}};
    level.Add(kDarkOlive, screen_post.BothSides() + screen_top);
    level.Add(kGunMetal, (Rod(roll_bar, 0.035f, sides) + Rod(roof_bar, 0.03f, sides)).Smooth().BothSides());
    for (const Point& seat : seats) level.Add(kKhaki, Seat(level, seat.position));
    if (level.index > 0) return;

    const Mesh mirror =
        Rod({{0.55f, 0.72f, 1.3f}, {0.55f, 0.9f, 1.36f}}, 0.012f, 4) + Box({0.53f, 0.87f, 1.3f}, {0.56f, 0.98f, 1.46f});
    AddInstruments(level, {0.43f, 0, 1.11f}, 0.64f);
    level.Add(kRubber, SteeringWheel({0.27f, 0.39f, 1.25f}) + Rod({{0.3f, 0, 0.7f}, {0.16f, 0, 1.05f}}, 0.012f, 6) +
                           Ellipsoid({0.16f, 0, 1.07f}, {0.028f, 0.028f, 0.03f}, 8));
    level.Add(kDarkOlive, Rod({{0.6f, 0, 1.15f}, {0.42f, 0, 2.0f}}, 0.02f, 4));
    level.Add(kGunMetal, mirror.BothSides());
}

// The cab's lining leaves the windows open: their panes are seen from outside only.
void AddTruckCabInside(Level& level) {
    const Mesh below_screen = Box({1.9f, -1.05f, 1.1f}, {1.98f, 1.05f, 1.87f});
    const Mesh posts = Rod({{1.96f, 1.03f, 1.85f}, {1.75f, 1.03f, 2.52f}}, 0.05f, 6).BothSides() +
                       Rod({{1.97f, 0, 1.85f}, {1.76f, 0, 2.52f}}, 0.035f, 6);
    const Mesh door = Box({0.58f, 1.02f, 1.1f}, {1.97f, 1.06f, 1.9f}) + Box({0.56f, 1.02f, 1.9f}, {0.92f, 1.06f, 2.5f});
    const Mesh top = Box({0.58f, -1.06f, 2.49f}, {1.8f, 1.06f, 2.54f});
    const Mesh back = Box({0.56f, -1.05f, 1.1f}, {0.6f, 1.05f, 2.5f});
    const Mesh arm_rest = BevelledBox({0.95f, 0.96f, 1.72f}, {1.5f, 1.03f, 1.78f}, 0.015f);
    level.Add(kDarkOlive, below_screen + posts + door.BothSides() + back);
    level.Add(kKhaki, top);
    level.Add(kGunMetal, Box({0.58f, -1.05f, 1.06f}, {1.95f, 1.05f, 1.12f}));
    level.Add(kLeather, arm_rest.BothSides());
    for (const float y : {0.5f, -0.5f}) level.Add(kKhaki, Seat(level, {1.05f, y, 1.6f}));
    AddInstruments(level, {1.82f, 0, 1.8f}, 1);
    level.Add(kRubber, SteeringWheel({1.55f, 0.5f, 1.88f}));
}

void AddTruckCab(Level& level, const Mesh& cab) {
    const Vec3 inside = {1.2f, 0, 2};
    const Ring windscreen = {{2, 0, 1.85f}, {2, 1.08f, 1.85f}, {1.78f, 1.08f, 2.55f}, {1.78f, 0, 2.55f}};
    const Ring side_window = {{0.85f, 1.08f, 1.85f}, windscreen[1], windscreen[2], {0.85f, 1.08f, 2.55f}};
    const Mesh roof = Box({0.52f, -1.1f, 2.55f}, {1.86f, 1.1f, 2.61f});
    const Mesh gun_ring =
        Lathe({{0.46f, 0}, {0.46f, 0.12f}, {0.38f, 0.12f}, {0.38f, 0.02f}, {0, 0.02f}}, level.Sides(14));
    const Mesh tank = Rod({{0.1f, 0.85f, 0.82f}, {1.3f, 0.85f, 0.82f}}, 0.22f, level.Sides(10));
    level.Add(kArmyPaint, cab + roof);
    level.Add(kGlass, (Pane(windscreen, 0.07f, inside) + Pane(side_window, 0.09f, inside)).BothSides());
    level.Add(kDarkOlive, gun_ring.Smooth(40).Moved({1.15f, 0, 2.61f}));
    level.Add(kGunMetal, tank.Smooth().BothSides());
    if (level.index > 0) return;

    const Mesh door_edge = Box({0.86f, 1.08f, 1.1f}, {0.88f, 1.09f, 2.5f});
    const Mesh handle = Box({0.96f, 1.08f, 1.68f}, {1.12f, 1.11f, 1.72f});
    const Mesh mirror =
        Rod({{1.9f, 1.05f, 1.95f}, {1.95f, 1.3f, 2.1f}}, 0.015f, 4) + Box({1.93f, 1.25f, 1.95f}, {1.97f, 1.41f, 2.3f});
    AddTruckCabInside(level);
    const Mesh exhaust = Rod({{0.47f, -0.98f, 1}, {0.47f, -0.98f, 2.95f}}, 0.055f, 8);
    level.Add(kDarkOlive, (door_edge + handle).BothSides());
    level.Add(kGunMetal, mirror.BothSides());
    level.Add(kIron, exhaust.Smooth());
}

// Benches under a canvas that is open at the back. Answers the canvas.
Mesh AddTruckBed(Level& level) {
    constexpr float kFront = 0.35f, kBack = -3.4f;
    const std::vector<Vec2> hoop = {{1.17f, 1.8f}, {1.17f, 2.6f}, {0.95f, 2.92f}, {0.4f, 3.02f}};
    const Mesh closed = Loft({Section(kBack, hoop), Section(kFront, hoop)}).Smooth(50);
    const Mesh canvas = closed.Split([](Vec3, Vec3 normal) { return normal.x > -0.9f && normal.z > -0.9f; }).first;
    const Mesh floor = Box({kBack, -1.1f, 1.22f}, {kFront, 1.1f, 1.34f});
    const Mesh bench = Box({kBack + 0.1f, 0.68f, 1.68f}, {kFront, 1.1f, 1.74f});
    const Mesh side = Box({kBack, 1.1f, 1.2f}, {kFront, 1.16f, 1.82f});
    const Mesh headboard = Box({kFront - 0.06f, -1.1f, 1.2f}, {kFront, 1.1f, 1.82f});
    const Mesh tailgate = Box({kBack - 0.02f, -1.1f, 1.2f}, {kBack + 0.04f, 1.1f, 1.66f});
    const Mesh tail_lamp = Box({kBack - 0.02f, 0.85f, 1.05f}, {kBack + 0.05f, 1.08f, 1.16f});
    level.Add(kCanvas, canvas + canvas.InsideOut());
    level.Add(kPlanks, floor + bench.BothSides());
    level.Add(kArmyPaint, side.BothSides() + headboard + tailgate);
    level.Add(kRed, tail_lamp.BothSides());
    for (int i = 0; level.index < 2 && i < 6; ++i) {
        const float x = kBack + (kFront - kBack - 0.08f) * i / 5;
        level.Add(kDarkOlive, Box({x, 1.16f, 1.18f}, {x + 0.08f, 1.2f, 1.82f}).BothSides());
    }
    return canvas;
}

}  // namespace

ModelPlan Car() {
    ModelPlan car("car", "cveh");
    car.points = {{"drvrx01", {-0.2f, 0.39f, 0.98f}},
                  {"sitex", {-0.2f, -0.39f, 0.98f}},
                  {"sitex", {-1.3f, 0.34f, 1.08f}},
                  {"sitex", {-1.3f, -0.34f, 1.08f}}};
    for (Level& level : car.AddLevels({26, 12, 0})) {
        AddCarBody(level);
        AddCarCockpit(level, car.points);
    }
    AddChassis(car, {{{1.25f, true}, {-1.22f, false}}, 0.78f, 0.4f, 0.26f});
    car.AddSolid(SurfaceKind::kMetal, Box({-1.95f, -0.85f, 0.46f}, {2, 0.85f, 0.9f}));
    car.AddSolid(SurfaceKind::kMetal, Box({0.5f, -0.7f, 0.9f}, {1.9f, 0.7f, 1.15f}));
    AddExits(car, -0.2f, 1.6f);
    return car;
}

ModelPlan Truck() {
    ModelPlan truck("truck", "cveh");
    const Mesh cab = Slab({{0.55f, 1.05f}, {2, 1.05f}, {2, 1.85f}, {1.78f, 2.55f}, {0.55f, 2.55f}}, -1.08f, 1.08f);
    const Mesh bonnet = Loft({Section(2, {{0.72f, 0.95f}, {0.76f, 1.68f}, {0.62f, 1.82f}}),
                              Section(3.25f, {{0.68f, 0.95f}, {0.72f, 1.58f}, {0.58f, 1.7f}})});
    const Mesh mudguard = Mudguard(2.35f, 0.85f, 1.22f, 0.9f, 0.66f, 1.17f);
    const Mesh mud_flap = Box({-3.15f, 0.7f, 0.5f}, {-3.12f, 1.14f, 1.22f});
    const Mesh frame = Box({-3.3f, -0.5f, 0.72f}, {3.25f, 0.5f, 1.22f});
    const Mesh bumper = Box({3.25f, -1.15f, 0.76f}, {3.42f, 1.15f, 0.98f});
    Mesh canvas;
    for (Level& level : truck.AddLevels({40, 18, 0})) {
        AddTruckCab(level, cab);
        canvas = AddTruckBed(level);
        level.Add(kArmyPaint, bonnet);
        level.Add(kDarkOlive, (mudguard + mud_flap).BothSides());
        level.Add(kGunMetal, frame + bumper);
        AddFace(level, 3.25f, 0.4f, 1.08f, 1.6f);
    }
    AddChassis(truck, {{{2.35f, true}, {-1.15f, false}, {-2.42f, false}}, 0.95f, 0.55f, 0.36f});
    truck.AddSolid(SurfaceKind::kMetal, cab);
    truck.AddSolid(SurfaceKind::kMetal, Box({2, -0.72f, 0.76f}, {3.4f, 0.72f, 1.75f}));
    truck.AddSolid(SurfaceKind::kMetal, Box({-3.4f, -1.16f, 0.72f}, {0.55f, 1.16f, 1.34f}));
    truck.AddScreen(SurfaceKind::kCloth, canvas);

    truck.points.insert(truck.points.begin(), {{"drvrx01", {1.05f, 0.5f, 1.6f}}, {"sitex", {1.05f, -0.5f, 1.6f}}});
    for (const float x : {-0.5f, -1.6f, -2.7f}) {
        for (const float side : {1.0f, -1.0f})
            truck.points.push_back({"sitex", {x, 0.85f * side, 1.86f}, {0, -side, 0}});
    }
    truck.points.push_back({"GUN", {1.75f, 0, 1.75f}});
    AddExits(truck, 1.2f, 2);
    return truck;
}

ModelPlan Motorbike() {
    const Chassis wheels = {{}, 0, 0.34f, 0.12f};
    constexpr Vec3 kFront = {0.74f, 0, 0.34f}, kRear = {-0.72f, 0, 0.34f}, kHead = {0.42f, 0, 1.02f};
    ModelPlan bike("bike", "cveh");
    const int front =
        bike.AddPart({.pivot = kFront, .rolled_by = "VEHICLE_WHEELS", .lowered_by = kSprings[0][0], .drop = -1});
    const int rear =
        bike.AddPart({.pivot = kRear, .rolled_by = "VEHICLE_WHEELS", .lowered_by = kSprings[0][1], .drop = -1});
    const Vec3 aside = {0, 0.09f, 0};
    const Mesh frame = Rod({kFront + aside, kHead + aside}, 0.022f, 6) +
                       Rod({kRear + aside, {-0.15f, 0.09f, 0.4f}, {0.25f, 0.07f, 0.42f}, kHead}, 0.022f, 6) +
                       Rod({kRear + aside, {-0.5f, 0.09f, 0.76f}}, 0.028f, 6) +
                       Rod({kHead, {0.37f, 0.15f, 1.16f}, {0.29f, 0.22f, 1.19f}, {0.285f, 0.4f, 1.185f}}, 0.016f, 6);
    const Mesh guards =
        Mudguard(kFront.x, 0.56f, 0.72f, 0.33f, -0.07f, 0.07f) + Mudguard(kRear.x, 0.56f, 0.73f, 0.4f, -0.09f, 0.09f);
    for (Level& level : bike.AddLevels({14, 0})) {
        AddWheel(level, wheels, kFront, front);
        AddWheel(level, wheels, kRear, rear);
        level.Add(kSteel, frame.BothSides() + Rod({{0.2f, -0.17f, 0.36f}, {-0.9f, -0.17f, 0.48f}}, 0.035f, 6));
        level.Add(kGunMetal, BevelledBox({-0.2f, -0.14f, 0.3f}, {0.26f, 0.14f, 0.7f}, 0.05f));
        level.Add(kArmyPaint, Ellipsoid({0.12f, 0, 0.84f}, {0.3f, 0.16f, 0.14f}, level.Sides(12)).Smooth() + guards);
        level.Add(kLeather, BevelledBox({-0.75f, -0.13f, 0.76f}, {-0.12f, 0.13f, 0.86f}, 0.04f));
        level.Add(kWhite, Tube({0.5f, 0, 0.97f}, {0.66f, 0, 0.97f}, 0.06f, 0.085f, level.Sides(10)).Smooth());

        // It reaches high: the rider sees its instruments and mirrors while he looks ahead.
        const auto fairing = [&](float x, float z, float depth, float half_width) {
            return Oval({x, 0, z}, {depth, half_width, 0}, level.Sides(14), 3);
        };
        level.Add(kArmyPaint, Loft({fairing(0.57f, 1.42f, 0.03f, 0.165f), fairing(0.58f, 1.25f, 0.055f, 0.175f),
                                    fairing(0.56f, 1.02f, 0.085f, 0.13f), fairing(0.52f, 0.84f, 0.06f, 0.08f)})
                                  .Smooth());
        if (level.index > 0) continue;
        level.Add(kRubber, Tube({0.288f, 0.24f, 1.19f}, {0.285f, 0.41f, 1.185f}, 0.02f, 0.02f, 8).Smooth().BothSides());
        AddInstruments(level, {0.5f, 0, 1.33f}, 0.175f);
        level.Add(kGunMetal, (Rod({{0.57f, 0.15f, 1.35f}, {0.5f, 0.28f, 1.385f}}, 0.009f, 6) +
                              Ellipsoid({0.49f, 0.3f, 1.39f}, {0.014f, 0.07f, 0.045f}, 12))
                                 .BothSides());
        level.Add(kSteel, Ellipsoid({0.475f, 0.3f, 1.39f}, {0.012f, 0.062f, 0.038f}, 12).BothSides());
    }
    // Whoever gets off stands on the saddle, not as high as the handlebar.
    bike.AddVolume(Box({-1.06f, -0.25f, 0}, {0.2f, 0.25f, 0.86f}));
    bike.AddVolume(Box({0.2f, -0.25f, 0}, {1.08f, 0.25f, 1.18f}));
    bike.AddScreen(SurfaceKind::kMetal, Box({-0.9f, -0.15f, 0.25f}, {0.7f, 0.15f, 0.9f}));
    bike.points = {{"drvrx24", {-0.3f, 0, 0.98f}}, {"DUST", {-1, 0, 0.1f}, {-1, 0, 0}}};
    AddExits(bike, -0.3f, 1);
    return bike;
}

ModelPlan Amphibian() {
    ModelPlan atv("atv", "cveh");
    const Mesh tub = Slab({{-1.5f, 0.3f}, {1.1f, 0.3f}, {1.8f, 0.85f}, {-1.65f, 0.85f}}, -0.66f, 0.66f);
    const Mesh bow = Slab({{0.6f, 0.85f}, {1.8f, 0.85f}, {1.6f, 1.05f}, {0.6f, 1.2f}}, -0.9f, 0.9f);
    const Mesh coaming = Box({-1.65f, 0.66f, 0.78f}, {0.6f, 0.92f, 1.12f}).BothSides() +
                         Box({-1.7f, -0.92f, 0.85f}, {-1.25f, 0.92f, 1.15f});
    atv.points = {{"drvrx01", {-0.1f, 0.33f, 1.1f}}, {"sitex", {-0.1f, -0.33f, 1.1f}}, {"sitex", {-0.95f, 0, 1.1f}}};
    for (Level& level : atv.AddLevels({26, 12, 0})) {
        level.Add(kDarkOlive, tub);
        level.Add(kArmyPaint, bow + coaming);
        level.Add(kGunMetal, Rod({{0.62f, 0.85f, 1.15f}, {0.5f, 0.8f, 1.5f}, {0.5f, 0, 1.5f}}, 0.03f, 6).BothSides());
        for (const Point& seat : atv.points) level.Add(kKhaki, Seat(level, seat.position));
        if (level.index > 0) continue;
        AddInstruments(level, {0.56f, 0, 1.2f}, 0.6f);
        level.Add(kRubber, SteeringWheel({0.36f, 0.33f, 1.35f}));
    }
    AddChassis(atv, {{{0.9f, true}, {0, false}, {-0.9f, false}}, 0.8f, 0.37f, 0.28f});
    atv.AddSolid(SurfaceKind::kMetal, Box({-1.65f, -0.9f, 0.35f}, {1.7f, 0.9f, 0.95f}));
    atv.AddSolid(SurfaceKind::kMetal, bow);
    AddExits(atv, -0.1f, 1.6f);
    atv.points.push_back({"WAKE", {-1.7f, 0, 0}, {-1, 0, 0}});
    return atv;
}

// A mine's road locomotive, which carries its hopper on its back.
ModelPlan Train() {
    ModelPlan train("train", "cveh");
    const Mesh frame = Box({-4.4f, -1, 0.8f}, {4.4f, 1, 1.4f});
    const Mesh hood = BevelledBox({2.2f, -0.85f, 1.4f}, {4.3f, 0.85f, 2.5f}, 0.15f);
    const Mesh cab = Box({0.6f, -1.25f, 1.4f}, {2.2f, 1.25f, 3.4f});
    const std::vector<Vec2> trough = {{0.8f, 1.4f}, {1.35f, 2.9f}};
    const Mesh hopper = Loft({Section(-4.3f, trough), Section(0.4f, trough)});
    const Ring screen = {{2.2f, 0, 2.55f}, {2.2f, 1.25f, 2.55f}, {2.2f, 1.25f, 3.35f}, {2.2f, 0, 3.35f}};
    const Ring window = {{0.9f, 1.25f, 2.55f}, screen[1], screen[2], {0.9f, 1.25f, 3.35f}};
    const Vec3 inside = {1.4f, 0, 2.8f};
    for (Level& level : train.AddLevels({50, 20, 0})) {
        level.Add(kGunMetal, frame + Tube({3.4f, 0, 2.5f}, {3.4f, 0, 3.3f}, 0.14f, 0.18f, level.Sides(10)).Smooth());
        level.Add(kRedPaint, hood + cab);
        level.Add(kGlass, (Pane(screen, 0.1f, inside) + Pane(window, 0.1f, inside)).BothSides());
        level.Add(kIron, hopper);
        level.Add(kStonework, Ellipsoid({-1.95f, 0, 2.8f}, {2.2f, 1.15f, 0.6f}, level.Sides(12)).Roughened(0.1f, 7));
        AddFace(level, 4.3f, 0.45f, 1.6f, 2.2f);
    }
    AddChassis(train, {{{3.1f, true}, {-1.6f, false}, {-3.2f, false}}, 1.2f, 0.68f, 0.4f});
    for (const Mesh& block : {frame, hood, cab, hopper}) train.AddSolid(SurfaceKind::kMetal, block);
    return train;
}

ModelPlan Buggy() {
    ModelPlan buggy("Dbuggy1", "cveh");
    buggy.points = {{"drvrx01", {-0.1f, 0.34f, 0.78f}}, {"sitex", {-0.1f, -0.34f, 0.78f}}};
    const Mesh nose = Loft({Section(0.95f, {{0.52f, 0.38f}, {0.56f, 0.76f}, {0.44f, 0.86f}}),
                            Section(1.85f, {{0.3f, 0.44f}, {0.32f, 0.6f}, {0.24f, 0.66f}})});
    const Mesh tub = Box({-0.85f, -0.62f, 0.34f}, {0.95f, 0.62f, 0.44f}) +
                     Slab({{-0.85f, 0.4f}, {0.95f, 0.4f}, {0.95f, 0.76f}, {-0.85f, 0.6f}}, 0.58f, 0.64f).BothSides();
    const Ring cage = {{0.95f, 0.58f, 0.8f},
                       {0.4f, 0.54f, 1.58f},
                       {-0.6f, 0.54f, 1.62f},
                       {-1.45f, 0.5f, 0.85f},
                       {-1.7f, 0.42f, 0.45f}};
    const Ring brace = {{-0.6f, 0.54f, 1.62f}, {-0.75f, 0.6f, 0.5f}, {-1.45f, 0.5f, 0.85f}};
    for (Level& level : buggy.AddLevels({16, 0})) {
        const int sides = level.Sides(8);
        const Mesh hoops = Rod({{0.4f, -0.54f, 1.58f}, {0.4f, 0.54f, 1.58f}}, 0.028f, sides) +
                           Rod({{-0.6f, -0.54f, 1.62f}, {-0.6f, 0.54f, 1.62f}}, 0.028f, sides) +
                           Rod({{-1.45f, -0.5f, 0.85f}, {-1.45f, 0.5f, 0.85f}}, 0.028f, sides);
        const Mesh lamp = Tube({0.46f, 0.3f, 1.68f}, {0.54f, 0.3f, 1.68f}, 0.07f, 0.09f, level.Sides(12)).Smooth();
        level.Add(kArmyPaint, nose + tub);
        level.Add(kGunMetal, (Rod(cage, 0.03f, sides) + Rod(brace, 0.026f, sides)).Smooth().BothSides() + hoops);
        level.Add(kIron,
                  BevelledBox({-1.65f, -0.32f, 0.45f}, {-0.95f, 0.32f, 0.9f}, 0.06f) +
                      Rod({{-1.3f, 0.3f, 0.7f}, {-1.9f, 0.3f, 0.75f}, {-1.95f, 0.3f, 1}}, 0.04f, sides).BothSides());
        level.Add(kWhite, lamp.BothSides());
        for (const Point& seat : buggy.points) level.Add(kLeather, Seat(level, seat.position));
    }
    AddChassis(buggy, {{{1.45f, true}, {-1.35f, false}}, 0.84f, 0.42f, 0.32f});
    buggy.body_box = buggy.levels.front().Whole().Extent();
    return buggy;
}

ModelPlan Quad() {
    ModelPlan quad("Datv1", "cveh");
    const Mesh guards =
        Mudguard(0.62f, 0.56f, 0.8f, 0.4f, 0.26f, 0.6f) + Mudguard(-0.62f, 0.56f, 0.8f, 0.4f, 0.26f, 0.6f);
    const Mesh body = Loft({Section(0.15f, {{0.14f, 0.6f}, {0.2f, 0.84f}, {0.12f, 0.94f}}),
                            Section(0.95f, {{0.16f, 0.6f}, {0.2f, 0.76f}, {0.1f, 0.84f}})});
    for (Level& level : quad.AddLevels({14, 0})) {
        const int sides = level.Sides(6);
        const Mesh bars = Rod({{0.4f, 0, 0.9f}, {0.28f, 0, 1.1f}, {0.22f, 0.36f, 1.12f}}, 0.016f, sides);
        Mesh racks;
        for (const float y : {0.1f, 0.3f})
            racks += Rod({{0.4f, y, 0.9f}, {0.95f, y, 0.9f}}, 0.012f, 4) +
                     Rod({{-1, y, 0.92f}, {-0.5f, y, 0.92f}}, 0.012f, 4);
        level.Add(kGunMetal, BevelledBox({-0.5f, -0.2f, 0.28f}, {0.55f, 0.2f, 0.62f}, 0.05f));
        level.Add(kArmyPaint, body + guards.BothSides());
        level.Add(kLeather, BevelledBox({-0.62f, -0.16f, 0.76f}, {0.2f, 0.16f, 0.89f}, 0.04f).Smooth());
        level.Add(kSteel, (bars + racks).BothSides());
        level.Add(kWhite,
                  Tube({0.93f, 0.11f, 0.74f}, {0.99f, 0.11f, 0.74f}, 0.06f, 0.055f, level.Sides(10)).BothSides());
    }
    AddChassis(quad, {{{0.62f, true}, {-0.62f, false}}, 0.46f, 0.3f, 0.26f});
    quad.points.insert(quad.points.begin(), {"drvrx24", {-0.25f, 0, 1}});
    quad.body_box = quad.levels.front().Whole().Extent();
    return quad;
}

ModelPlan EstateCar() {
    ModelPlan car("Dsuv1", "cveh");
    const Vec3 inside = {-0.6f, 0, 1.3f};
    const Mesh body =
        Slab({{-2.25f, 0.5f}, {2.15f, 0.46f}, {2.2f, 0.95f}, {0.95f, 1.12f}, {-2.28f, 1.14f}}, -0.88f, 0.88f);
    const Mesh cabin =
        Loft({Section(-2.2f, {{0.86f, 1.1f}, {0.72f, 1.78f}}), Section(0.2f, {{0.86f, 1.1f}, {0.72f, 1.78f}}),
              Section(0.95f, {{0.86f, 1.08f}, {0.8f, 1.12f}})});
    const auto pane = [&](float from, float to, float from_top, float to_top) {
        return Pane({{from, 0.86f, 1.12f}, {to, 0.86f, 1.12f}, {to_top, 0.724f, 1.76f}, {from_top, 0.724f, 1.76f}},
                    0.04f, inside);
    };
    const Ring windscreen = {
        {0.92f, -0.8f, 1.13f}, {0.92f, 0.8f, 1.13f}, {0.22f, 0.7f, 1.765f}, {0.22f, -0.7f, 1.765f}};
    const Mesh guards =
        Mudguard(1.4f, 0.55f, 0.92f, 0.58f, 0.6f, 0.94f) + Mudguard(-1.35f, 0.55f, 0.92f, 0.58f, 0.6f, 0.94f);
    for (Level& level : car.AddLevels({26, 0})) {
        level.Add(kNavyPaint, body + cabin);
        level.Add(kGunMetal, guards.BothSides() + Box({2.1f, -0.9f, 0.42f}, {2.3f, 0.9f, 0.62f}) +
                                 Box({-2.38f, -0.88f, 0.44f}, {-2.2f, 0.88f, 0.62f}));
        level.Add(kGlass, (pane(-0.55f, 0.18f, -0.55f, 0.18f) + pane(-1.3f, -0.62f, -1.3f, -0.62f) +
                           pane(-2.12f, -1.38f, -2.12f, -1.38f))
                                  .BothSides() +
                              Pane(windscreen, 0.05f, inside));
        level.Add(kRed, Box({-2.3f, 0.7f, 0.8f}, {-2.26f, 0.84f, 1.05f}).BothSides());
        AddFace(level, 2.18f, 0.38f, 0.62f, 0.92f);
        if (level.index == 0) {
            const Mesh rail =
                Rod({{-2, 0.62f, 1.78f}, {-1.95f, 0.62f, 1.86f}, {0, 0.62f, 1.86f}, {0.05f, 0.62f, 1.78f}}, 0.02f, 6);
            level.Add(kSteel, rail.BothSides() + Box({-0.35f, 0.88f, 0.98f}, {-0.2f, 0.9f, 1.01f}).BothSides());
        }
    }
    AddChassis(car, {{{1.4f, true}, {-1.35f, false}}, 0.78f, 0.4f, 0.25f});
    car.body_box = car.levels.front().Whole().Extent();
    return car;
}

}  // namespace models
