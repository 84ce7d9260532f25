// tools/models/house.cpp
//
// A cottage of one room, with its door towards +x. Each opening is a portal, so the room is drawn only when it can be
// seen. Walls are shaped as if they faced +x, and turned into their places.
#include <cmath>

#include "tools/models/recipes.h"

namespace models {
namespace {

constexpr int kRoom = 1;
constexpr int kShell = 1;  // the level that is seen from afar

constexpr float kHalfDepth = 2.4f, kHalfWidth = 3.4f;  // of the room
constexpr float kThickness = 0.3f;                     // of the walls
constexpr float kFoundation = -1, kFloor = 0.15f, kCeiling = 3, kRidge = 4.9f;
constexpr float kOuterX = kHalfDepth + kThickness, kOuterY = kHalfWidth + kThickness;
constexpr Vec3 kLamp = {0, 0, 2.45f};

struct Opening {
    float from_y, to_y, from_z, to_z;

    bool IsDoor() const { return from_z == kFloor; }
};

constexpr Opening Window(float y) { return {y - 0.5f, y + 0.5f, 1.1f, 2.3f}; }

struct Wall {
    float degrees;
    float inner_x, half_length;
    std::vector<Opening> openings;  // by rising y

    Mesh Placed(const Mesh& mesh) const { return mesh.Moved({inner_x, 0, 0}).Turned(Axis::kZ, degrees); }
    Mesh Block(float from_y, float to_y, float from_z, float to_z) const {
        return Placed(Box({0, from_y, from_z}, {kThickness, to_y, to_z}));
    }
};

std::vector<Wall> Walls() {
    return {{0, kHalfDepth, kHalfWidth, {Window(-2.15f), {-0.6f, 0.6f, kFloor, 2.35f}, Window(2.15f)}},
            {90, kHalfWidth, kHalfDepth, {Window(0)}},
            {180, kHalfDepth, kHalfWidth, {}},
            {270, kHalfWidth, kHalfDepth, {Window(0)}}};
}

std::vector<Mesh> BlocksAroundOpenings(const Wall& wall) {
    std::vector<Mesh> blocks;
    float y = -wall.half_length;
    for (const Opening& o : wall.openings) {
        blocks.push_back(wall.Block(y, o.from_y, kFloor, kCeiling));
        blocks.push_back(wall.Block(o.from_y, o.to_y, o.to_z, kCeiling));
        if (!o.IsDoor()) blocks.push_back(wall.Block(o.from_y, o.to_y, kFloor, o.from_z));
        y = o.to_y;
    }
    blocks.push_back(wall.Block(y, wall.half_length, kFloor, kCeiling));
    return blocks;
}

bool FacesRoom(Vec3 middle, Vec3 normal) {
    const Vec3 p = middle + normal * 0.01f;
    return std::abs(p.x) < kHalfDepth && std::abs(p.y) < kHalfWidth && p.z > kFloor && p.z < kCeiling;
}

// The faces that bound the room are the room's, to look at and to hit; the rest is the outside's.
void ShowMasonry(ModelPlan& house, const Mesh& block, const Paint& outer, const Paint& inner) {
    const auto [inside, outside] = block.Split(FacesRoom);
    for (Level& level : house.levels) {
        level.Add(outer, outside);
        if (!inside.triangles.empty() && level.index != kShell) level.Add(inner, inside.Diced(0.6f), kRoom);
    }
    house.AddScreen(SurfaceKind::kStone, outside);
    house.AddScreen(SurfaceKind::kStone, inside, kRoom);
}

void AddMasonry(ModelPlan& house, const Mesh& block, const Paint& outer, const Paint& inner = kPlaster) {
    ShowMasonry(house, block, outer, inner);
    house.AddVolume(block);
}

void AddJoinery(Level& level, const Wall& wall, const Opening& o) {
    const float face = kThickness, middle_y = (o.from_y + o.to_y) / 2, half = (o.to_y - o.from_y) / 2;
    const auto both = [&](const Mesh& left) { return wall.Placed(left.BothSides().Moved({0, middle_y, 0})); };
    level.Add(kDarkWood, both(Box({face - 0.1f, 0, o.to_z - 0.02f}, {face + 0.05f, half + 0.2f, o.to_z + 0.16f})));
    level.Add(o.IsDoor() ? kDarkWood : kWhite,
              both(Box({face - 0.14f, half - 0.06f, o.from_z}, {face + 0.02f, half + 0.02f, o.to_z - 0.02f})));
    if (o.IsDoor()) return;

    level.Add(kSteel, both(Box({face - 0.16f, 0, o.from_z - 0.06f}, {face + 0.1f, half + 0.1f, o.from_z + 0.02f})));
    level.Add(kSeaBlue, both(Box({face, half + 0.04f, o.from_z + 0.02f}, {face + 0.05f, half + 0.5f, o.to_z - 0.02f})));
    level.Add(kWhite, both(Box({face - 0.12f, 0, o.from_z}, {face - 0.08f, 0.02f, o.to_z}) +
                           Box({face - 0.115f, 0, o.to_z - 0.44f}, {face - 0.085f, half, o.to_z - 0.4f})));
    for (const float z : {o.from_z + 0.2f, o.to_z - 0.26f}) {
        if (level.index == 0)
            level.Add(kGunMetal, both(Box({face, half + 0.02f, z}, {face + 0.06f, half + 0.42f, z + 0.05f})));
    }
}

void AddWall(ModelPlan& house, const Wall& wall) {
    for (const Mesh& block : BlocksAroundOpenings(wall)) AddMasonry(house, block, kPlaster);
    const float corner = wall.half_length;
    // The corner stones stand out, to the eye only.
    ShowMasonry(house,
                wall.Placed(Box({0, corner, kFloor}, {kThickness + 0.04f, corner + kThickness + 0.04f, kCeiling})),
                kStonework, kPlaster);
    const Mesh behind_them = wall.Block(corner, corner + kThickness, kFloor, kCeiling);
    house.AddVolume(behind_them);
    house.levels[kShell].Add(kStonework, behind_them);  // or one would look in between them and the wall
    if (wall.openings.empty()) house.AddOccluder(wall.Block(-corner, corner, kFloor, kCeiling));

    for (const Opening& o : wall.openings) {
        // Nobody gets through a window, but he would be caught in it as he runs along the wall.
        if (!o.IsDoor()) house.AddGuard(wall.Block(o.from_y, o.to_y, o.from_z, o.to_z));
        for (Level& level : house.levels) AddJoinery(level, wall, o);
        const auto place = [&](float y, float z) {
            return Turned({wall.inner_x + kThickness / 2, y, z}, Axis::kZ, wall.degrees);
        };
        house.AddPortal(
            {place(o.from_y, o.from_z), place(o.to_y, o.from_z), place(o.to_y, o.to_z), place(o.from_y, o.to_z)},
            kRoom);
    }
}

void AddRoof(ModelPlan& house) {
    AddMasonry(house, Slab({{-kOuterX, kCeiling}, {kOuterX, kCeiling}, {0, kRidge}}, -kOuterY, kOuterY), kPlaster,
               kPlanks);
    house.AddFootprint({-kOuterX, -kOuterY, kFloor - 0.2f}, {kOuterX, kOuterY, 0});
    const Mesh chimney = Box({-1.3f, -2.5f, 3.5f}, {-0.6f, -1.7f, 5.5f});
    AddMasonry(house, chimney, kStonework);
    house.AddVehicleStop(chimney);

    const float eaves_x = kOuterX + 0.45f, eaves_z = kRidge - (kRidge - kCeiling) * eaves_x / kOuterX,
                end = kOuterY + 0.35f;
    const Mesh slope =
        Slab({{0, kRidge}, {eaves_x, eaves_z}, {eaves_x, eaves_z + 0.16f}, {0, kRidge + 0.16f}}, -end, end);
    const Mesh roof = slope.Around(Axis::kZ, 2);
    const auto [tiles, boards] = roof.Split([](Vec3, Vec3 normal) { return normal.z > 0.5f; });
    house.AddScreen(SurfaceKind::kStone, tiles);
    for (Level& level : house.levels) {
        level.Add(kRoofTiles, tiles);
        level.Add(kDarkWood, boards);
        level.Add(kRed, Tube({0, -end - 0.02f, kRidge + 0.13f}, {0, end + 0.02f, kRidge + 0.13f}, 0.11f, 0.11f,
                             level.Sides(8))
                            .Smooth());
        level.Add(kIron, Box({-1.37f, -2.57f, 5.5f}, {-0.53f, -1.63f, 5.6f}));
        level.Add(kRed, Tube({-0.95f, -2.1f, 5.6f}, {-0.95f, -2.1f, 5.95f}, 0.16f, 0.12f, level.Sides(8)).Smooth());
    }
}

void Furnish(ModelPlan& house) {
    const Vec3 table = {-0.7f, 1.7f, kFloor};
    const Mesh top = Box({-0.5f, -0.9f, 0.72f}, {0.5f, 0.9f, 0.78f}).Moved(table);
    const Mesh legs = Box({0.36f, 0.74f, 0}, {0.44f, 0.82f, 0.72f}).BothSides().Around(Axis::kZ, 2).Moved(table);
    const Mesh bench = Box({-kHalfDepth + 0.05f, 0.6f, kFloor}, {-kHalfDepth + 0.5f, 2.8f, 0.6f});
    const Mesh hearth = Box({-kHalfDepth, -2.8f, kFloor}, {-kHalfDepth + 0.5f, -1.4f, kCeiling});
    house.AddSolid(SurfaceKind::kWood, top, kRoom);
    house.AddSolid(SurfaceKind::kWood, bench, kRoom);
    house.AddSolid(SurfaceKind::kStone, hearth, kRoom);
    house.lamps.push_back({.position = kLamp - Vec3{0, 0, 0.15f},
                           .radius = 5,
                           .color = 0xFF443A28,
                           .part = kRoom,
                           .switched_by = SwitchOf(Finish::kRoomLamp)});

    for (Level& level : house.levels) {
        level.Add(kStonework, hearth, kRoom);
        if (level.index == kShell) break;
        level.Add(kPlanks, top + bench, kRoom);
        level.Add(kRubber, Box({-kHalfDepth + 0.4f, -2.5f, kFloor}, {-kHalfDepth + 0.52f, -1.7f, 1}), kRoom);
        level.Add(kRoomLamp, Ellipsoid(kLamp, {0.08f, 0.08f, 0.08f}, level.Sides(8)), kRoom);
        level.Add(kDarkWood,
                  legs + Box({-kHalfDepth, 1.1f, kCeiling - 0.18f}, {kHalfDepth, 1.26f, kCeiling}).BothSides(), kRoom);
        const Mesh shade = Lathe(
            {{0, 0.06f}, {0.26f, 0}, {0.04f, 0.16f}, {0.012f, 0.18f}, {0.012f, kCeiling - kLamp.z}}, level.Sides(12));
        level.Add(kDarkOlive, shade.Smooth(40).Moved(kLamp), kRoom);
    }
}

bool IsSeenFromAfar(Vec3 middle, Vec3 normal) {
    constexpr float kNearly = 0.99f;
    const bool is_roof = middle.z > kCeiling, is_step = normal.z > 0 && middle.z < kFloor;
    return is_roof || is_step || normal.x * middle.x > kNearly * kOuterX || normal.y * middle.y > kNearly * kOuterY;
}

// Leaves what faces outwards, about a room that reaches as far: else one would look out between the two. Its only
// openings are the gables' windows, as one looks through both. The sides of doors and windows stay, for they hide the
// lit room from who looks along the wall.
void MakeShell(Level& level) {
    for (Piece& piece : level.pieces) {
        if (piece.part != kRoom) piece.mesh = piece.mesh.Split(IsSeenFromAfar).first;
    }
    for (const Wall& wall : Walls()) {
        for (const Opening& o : wall.openings) {
            const Mesh hole = Box({0, o.from_y, o.from_z}, {kThickness, o.to_y, o.to_z}).InsideOut();
            const Mesh sides = hole.Split([](Vec3, Vec3 normal) { return normal.y != 0; }).first;
            level.Add(o.IsDoor() ? kDarkWood : kPlaster, wall.Placed(sides));
        }
    }
    const Mesh room = Box({-kOuterX, -kOuterY, kFloor}, {kOuterX, kOuterY, kCeiling}).InsideOut().Diced(2.4f);
    const auto [boards, walls] = room.Split([](Vec3, Vec3 normal) { return normal.z != 0; });
    level.Add(kPlanks, boards, kRoom);
    level.Add(kPlaster, walls.Split([](Vec3, Vec3 normal) { return normal.x != 0; }).first, kRoom);
    for (const Mesh& block : BlocksAroundOpenings({90, kHalfWidth, kOuterX, {Window(0)}})) {
        const Mesh gable = block.Split([](Vec3, Vec3 normal) { return normal.y > 0.5f; }).first.InsideOut();
        level.Add(kPlaster, gable.Around(Axis::kZ, 2), kRoom);
    }
}

}  // namespace

ModelPlan House() {
    ModelPlan house("house", "bldg");
    house.AddPart({});
    house.AddLevels({40, 0});

    // The foundation reaches down for sloping ground.
    AddMasonry(
        house,
        Box({-kOuterX - 0.08f, -kOuterY - 0.08f, kFoundation}, {kOuterX + 0.08f, kOuterY + 0.08f, kFloor - 0.03f}),
        kStonework);
    AddMasonry(house, Box({-kOuterX, -kOuterY, kFloor - 0.03f}, {kOuterX, kOuterY, kFloor}), kStonework, kPlanks);
    AddMasonry(house, Box({kOuterX + 0.08f, -0.9f, kFoundation}, {kOuterX + 0.7f, 0.9f, 0.06f}), kStonework);
    for (const Wall& wall : Walls()) AddWall(house, wall);
    AddRoof(house);
    // A car would squeeze through the door.
    house.AddVehicleStop(
        Slab({{-kOuterX, kFoundation}, {kOuterX, kFoundation}, {kOuterX, kCeiling}, {0, kRidge}, {-kOuterX, kCeiling}},
             -kOuterY, kOuterY));
    Furnish(house);
    MakeShell(house.levels[kShell]);
    constexpr float kReachX = kHalfDepth - kRoomMargin, kReachY = kHalfWidth - kRoomMargin;
    house.AddRoom(Box({-kReachX, -kReachY, kFloor}, {kReachX, kReachY, kCeiling}), kRoom);
    return house;
}

}  // namespace models
