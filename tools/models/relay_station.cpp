// tools/models/relay_station.cpp
//
// A concrete relay station with its door towards +x, and the wall for its yard.
//
//         +y  +--  -----+--  --+
//             |  radio          window
//        window         |      |
//             +-  ------+ hall  door
//             |  store  |      |        The cellar lies under the store.
//             +------  -+       window
//             | <stairs |      |        From the stairs the terrain is not drawn, so the two doors before them are set
//         -y  +---------+--  --+        at opposite ends: no window can be seen from there.
#include "tools/models/floor_plan.h"
#include "tools/models/recipes.h"

namespace models {
namespace {

constexpr float kWall = 0.3f;
constexpr float kFloor = 0.2f, kCeiling = 3, kRoof = kCeiling + kWall;
constexpr float kCellarFloor = -2.4f, kCellarCeiling = kFloor - kWall;
constexpr float kBack = -7, kFront = 5, kSide = 6.5f;  // of the rooms
constexpr float kDoorHeight = 2.2f, kSill = 1.1f, kLintel = 2.3f;

constexpr float kStairsWall = -4.4f;  // the store's side of it
constexpr float kTopStep = -1.6f, kBottomStep = -5.6f;
constexpr int kSteps = 13;

constexpr uint32_t kLamp = 0xFF504A3E, kDimLamp = 0xFF28251F;

constexpr int kHall = 1, kRadioRoom = 2, kStore = 3, kStairs = 4, kCellar = 5;

// Openings in a wall that begins at `x`, or at `y`.
Bounds AcrossX(float x, float y, float from_z, float to_z) {
    return {{x, y - 0.65f, from_z}, {x + kWall, y + 0.65f, to_z}};
}
Bounds AcrossY(float x, float y, float from_z, float to_z) {
    return {{x - 0.65f, y, from_z}, {x + 0.65f, y + kWall, to_z}};
}

std::vector<std::pair<Bounds, Axis>> Windows() {
    return {
        {AcrossX(kFront, 3.8f, kSill, kLintel), Axis::kX}, {AcrossX(kFront, -3.8f, kSill, kLintel), Axis::kX},
        {AcrossY(2.6f, kSide, kSill, kLintel), Axis::kY},  {AcrossY(2.6f, -kSide - kWall, kSill, kLintel), Axis::kY},
        {AcrossY(-2.6f, kSide, kSill, kLintel), Axis::kY}, {AcrossX(kBack - kWall, 3.8f, kSill, kLintel), Axis::kX}};
}

void BuildRooms(ModelPlan& station) {
    FloorPlan plan(kConcrete);
    plan.AddBlock({{kBack - kWall, -kSide - kWall, kCellarFloor - kWall}, {kFront + kWall, kSide + kWall, kRoof}});
    plan.AddRoom({{kWall, -kSide, kFloor}, {kFront, kSide, kCeiling}}, kPlaster, kStonework);
    plan.AddRoom({{kBack, kWall, kFloor}, {0, kSide, kCeiling}}, kPlaster, kPlanks);
    plan.AddRoom({{kBack, kStairsWall, kFloor}, {0, 0, kCeiling}}, kConcrete, kPlanks);
    plan.AddRoom({{kBack, -kSide, kCellarFloor}, {0, kStairsWall - kWall, kCeiling}}, kConcrete, kConcrete,
                 Outlook::kSealed);
    plan.AddRoom({{kBack, kStairsWall, kCellarFloor}, {0, 0, kCellarCeiling}}, kStonework, kConcrete, Outlook::kSealed);

    plan.AddOpening(AcrossX(kFront, 0, kFloor, kFloor + kDoorHeight), Axis::kX);
    plan.AddOpening(AcrossX(0, 3.8f, kFloor, kFloor + kDoorHeight), Axis::kX);
    plan.AddOpening(AcrossY(-6.2f, 0, kFloor, kFloor + kDoorHeight), Axis::kY);
    plan.AddOpening(AcrossY(-0.8f, kStairsWall - kWall, kFloor, kFloor + kDoorHeight), Axis::kY);
    plan.AddOpening(AcrossY(-6.3f, kStairsWall - kWall, kCellarFloor, kCellarFloor + kDoorHeight), Axis::kY);
    for (const auto& [air, through] : Windows()) {
        plan.AddOpening(air, through);
        station.AddGuard(Box(air.min, air.max));
    }
    plan.Build(station);

    // The ground must be gone before the well of the stairs comes into sight.
    station.AddRoom(Box({-1.4f, kStairsWall, kFloor + 1}, {-kRoomMargin, kStairsWall + 1, kCeiling - kRoomMargin}),
                    kStore, Outlook::kSealed);
    station.AddWindowOccluder(
        Box({kBack - kWall / 2, -kSide - kWall / 2, 0}, {kFront + kWall / 2, kSide + kWall / 2, kCeiling}));
}

void Show(ModelPlan& model, const Paint& paint, const Mesh& mesh, int room = 0) {
    for (Level& level : model.levels) level.Add(paint, mesh, room);
}

void Stand(ModelPlan& model, const Paint& paint, SurfaceKind surface, const Mesh& convex, int room = 0) {
    Show(model, paint, convex, room);
    model.AddSolid(surface, convex, room);
}

// Feet walk on a ramp through the steps' edges.
void BuildStairs(ModelPlan& station) {
    constexpr float kInner = kStairsWall - kWall;
    Stand(station, kConcrete, SurfaceKind::kStone, Box({kTopStep, -kSide, kCellarFloor}, {0, kInner, kFloor}), kStairs);
    station.AddSolid(SurfaceKind::kStone,
                     Slab({{kBottomStep, kCellarFloor}, {kTopStep, kCellarFloor}, {kTopStep, kFloor}}, -kSide, kInner),
                     kStairs);
    for (int step = 0; step < kSteps; ++step) {
        constexpr float kTread = (kTopStep - kBottomStep) / kSteps, kRise = (kFloor - kCellarFloor) / kSteps;
        const Vec3 foot = {kBottomStep + step * kTread, -kSide, kCellarFloor + step * kRise};
        Show(station, kConcrete, Box(foot, {foot.x + kTread, kInner, foot.z + kRise}), kStairs);
        Show(station, kAmber,
             Box({foot.x - 0.01f, -kSide, foot.z + kRise - 0.04f}, {foot.x + 0.05f, kInner, foot.z + kRise + 0.005f}),
             kStairs);
    }
}

void HangLamp(ModelPlan& station, Vec3 at_ceiling, int room, uint32_t color = kLamp) {
    Show(station, kIron, Box({-0.2f, -0.2f, -0.04f}, {0.2f, 0.2f, 0}).Moved(at_ceiling), room);
    Show(station, kRoomLamp, Ellipsoid(at_ceiling - Vec3{0, 0, 0.05f}, {0.14f, 0.14f, 0.08f}, 8), room);
    station.lamps.push_back({.position = at_ceiling - Vec3{0, 0, 1},
                             .radius = 6,
                             .color = color,
                             .part = room,
                             .corona = false,
                             .switched_by = SwitchOf(Finish::kRoomLamp)});
}

void Furnish(ModelPlan& station) {
    Stand(station, kPlanks, SurfaceKind::kWood, Box({kWall, -5.5f, kFloor}, {0.8f, -2.5f, 0.65f}), kHall);
    for (const float y : {-1.6f, -0.9f, -0.2f, 0.5f})
        Stand(station, kNavyPaint, SurfaceKind::kMetal, Box({kWall, y, kFloor}, {0.85f, y + 0.66f, 2.1f}), kHall);

    Stand(station, kPlanks, SurfaceKind::kWood, Box({-4.6f, kWall, kFloor}, {-0.8f, 1.1f, 1}), kRadioRoom);
    for (const float x : {-4.3f, -3.1f, -1.9f}) {
        Show(station, kDarkOlive, BevelledBox({x, 0.35f, 1}, {x + 0.9f, 0.8f, 1.5f}, 0.02f), kRadioRoom);
        Show(station, kLampLight, Box({x + 0.1f, 0.8f, 1.3f}, {x + 0.4f, 0.81f, 1.42f}), kRadioRoom);
        Show(station, kRubber, Tube({x + 0.65f, 0.8f, 1.25f}, {x + 0.65f, 0.84f, 1.25f}, 0.08f, 0.07f, 8), kRadioRoom);
    }

    Stand(station, kPlanks, SurfaceKind::kWood, Box({-4, -1, kFloor}, {-1.5f, 0, 1.3f}), kStore);
    Stand(station, kArmyPaint, SurfaceKind::kMetal,
          Box({-2.4f, -2.9f, kCellarFloor}, {-0.5f, -1.5f, kCellarFloor + 1.3f}), kCellar);
    Show(station, kIron, Rod({{-1.4f, -2.2f, kCellarFloor + 1.3f}, {-1.4f, -2.2f, -0.4f}, {0, -2.2f, -0.4f}}, 0.08f, 6),
         kCellar);

    HangLamp(station, {2.6f, 0, kCeiling}, kHall);
    HangLamp(station, {-3.5f, 3.4f, kCeiling}, kRadioRoom);
    HangLamp(station, {-3.5f, -2.2f, kCeiling}, kStore);
    // Here a wall and there the floor is an arm's length away.
    HangLamp(station, {-2.5f, -5.6f, kCeiling}, kStairs, kDimLamp);
    HangLamp(station, {-4, -2.2f, kCellarCeiling}, kCellar, kDimLamp);
}

void AddOutworks(ModelPlan& station) {
    constexpr float kEaves = kWall + 0.25f;
    // Bodies meet a slope, on which one can crawl in.
    constexpr float kDoorstep = kFront + 1.2f;
    const Mesh step = Box({kFront + kWall, -1.2f, -1}, {kDoorstep, 1.2f, kFloor / 2});
    Show(station, kConcrete, step);
    station.AddScreen(SurfaceKind::kStone, step);
    station.AddVolume(
        Slab({{kFront + kWall, -1}, {kDoorstep + 0.4f, -1}, {kDoorstep + 0.4f, -0.05f}, {kFront + kWall, kFloor}},
             -1.2f, 1.2f));
    Stand(station, kIron, SurfaceKind::kStone,
          Box({kBack - kEaves, -kSide - kEaves, kRoof}, {kFront + kEaves, kSide + kEaves, kRoof + 0.15f}));
    Show(station, kRedPaint, Box({kFront + kWall, -1.2f, 2.55f}, {kFront + 1.3f, 1.2f, 2.65f}));
    for (const auto& [air, through] : Windows()) {
        const Vec3 out =
            Unit(through == Axis::kX ? Vec3{air.min.x, 0, 0} : Vec3{0, air.min.y, 0}) * (kWall / 2 + 0.04f);
        const Vec3 half = through == Axis::kX ? Vec3{0.04f, 0.75f, 0.04f} : Vec3{0.75f, 0.04f, 0.04f};
        Show(station, kIron, Box(-half, half).Moved(Vec3{air.Centre().x, air.Centre().y, kSill - 0.04f} + out));
    }

    const Vec3 foot = {-3.5f, 3.4f, kRoof};
    const Mesh mast = Tube(foot, foot + Vec3{0, 0, 5.5f}, 0.1f, 0.04f, 6);
    Stand(station, kSteel, SurfaceKind::kMetal, mast);
    // A car would squeeze through the door.
    station.AddVehicleStop(Box({kBack - kWall, -kSide - kWall, -1}, {kFront + kWall, kSide + kWall, kRoof + 0.15f}));
    station.AddVehicleStop(mast);
    for (const float height : {3.6f, 4.3f, 5.0f})
        Show(station, kRed, Tube(foot + Vec3{0, -0.8f, height}, foot + Vec3{0, 0.8f, height}, 0.025f, 0.025f, 4));
}

}  // namespace

ModelPlan RelayStation() {
    ModelPlan station("station", "bldg");
    station.AddLevels({90, 0});
    BuildRooms(station);
    BuildStairs(station);
    Furnish(station);
    AddOutworks(station);
    return station;
}

ModelPlan YardWall() {
    constexpr float kHalfLength = 5, kHalfThickness = 0.25f, kHeight = 2.8f;
    ModelPlan wall("yardwall", "bldg");
    wall.AddLevels({0});
    const Mesh masonry = Box({-kHalfThickness, -kHalfLength, -1}, {kHalfThickness, kHalfLength, kHeight});
    Stand(wall, kStonework, SurfaceKind::kStone, masonry);
    Stand(wall, kConcrete, SurfaceKind::kStone,
          Slab({{-0.33f, kHeight}, {0.33f, kHeight}, {0, kHeight + 0.2f}}, -kHalfLength, kHalfLength));
    for (const float y : {-kHalfLength, kHalfLength})
        Stand(wall, kConcrete, SurfaceKind::kStone, Box({-0.4f, y - 0.4f, -1}, {0.4f, y + 0.4f, kHeight + 0.4f}));
    wall.AddOccluder(masonry);
    return wall;
}

}  // namespace models
