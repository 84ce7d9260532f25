// tools/models/floor_plan.cpp
#include "tools/models/floor_plan.h"

#include <algorithm>
#include <set>

namespace models {
namespace {

constexpr int kSolid = -1, kOutside = 0;
constexpr float kHair = 0.005f;
constexpr float Vec3::*kAxes[] = {&Vec3::x, &Vec3::y, &Vec3::z};

bool Holds(const Bounds& box, Vec3 point) {
    return std::ranges::all_of(kAxes,
                               [&](auto axis) { return point.*axis > box.min.*axis && point.*axis < box.max.*axis; });
}

Vec3 Along(int axis, float length) {
    Vec3 vector = {};
    vector.*kAxes[axis] = length;
    return vector;
}

// Where the box meets a plane across that axis, facing its higher or its lower end.
Ring CrossSection(Bounds box, int axis, float at, bool faces_up) {
    box.min.*kAxes[axis] = at;
    const auto side = [&](int other) { return Along(other, (box.max - box.min).*kAxes[other]); };
    const Vec3 first = side((axis + 1) % 3), second = side((axis + 2) % 3);
    Ring ring = {box.min, box.min + first, box.min + first + second, box.min + second};
    if (!faces_up) std::ranges::reverse(ring);
    return ring;
}

}  // namespace

// The space cut along every side of every box, so that each cell is all wall or all of one room.
class FloorPlan::Cells {
public:
    void CutAlong(const Bounds& box) {
        for (int axis = 0; axis < 3; ++axis) {
            for (const Vec3 corner : {box.min, box.max}) {
                std::vector<float>& cuts = cuts_[axis];
                const float at = corner.*kAxes[axis];
                const auto next = std::ranges::lower_bound(cuts, at - kHair);
                if (next == cuts.end() || *next > at + kHair) cuts.insert(next, at);
            }
        }
    }

    // The cells that pass the test, joined into few boxes. They do not grow along `flat_axis`.
    std::vector<Bounds> Gather(auto wanted, int flat_axis = -1) const {
        std::set<Index> left;
        for (const Index cell : Between({}, {Count(0), Count(1), Count(2)})) {
            if (wanted(BoundsOf(cell, {cell[0] + 1, cell[1] + 1, cell[2] + 1}))) left.insert(cell);
        }
        std::vector<Bounds> boxes;
        while (!left.empty()) {
            const Index from = *left.begin();
            Index to = {from[0] + 1, from[1] + 1, from[2] + 1};
            for (const int axis : {2, 0, 1}) {
                for (Index more = to; axis != flat_axis; to = more) {
                    ++more[axis];
                    if (!std::ranges::all_of(Between(from, more), [&](Index cell) { return left.contains(cell); }))
                        break;
                }
            }
            for (const Index cell : Between(from, to)) left.erase(cell);
            boxes.push_back(BoundsOf(from, to));
        }
        return boxes;
    }

private:
    using Index = std::array<int, 3>;

    int Count(int axis) const { return static_cast<int>(cuts_[axis].size()) - 1; }

    Bounds BoundsOf(Index from, Index to) const {
        const auto point = [this](Index at) { return Vec3{cuts_[0][at[0]], cuts_[1][at[1]], cuts_[2][at[2]]}; };
        return {point(from), point(to)};
    }

    static std::vector<Index> Between(Index from, Index to) {
        std::vector<Index> cells;
        for (int x = from[0]; x < to[0]; ++x) {
            for (int y = from[1]; y < to[1]; ++y) {
                for (int z = from[2]; z < to[2]; ++z) cells.push_back({x, y, z});
            }
        }
        return cells;
    }

    std::array<std::vector<float>, 3> cuts_;
};

int FloorPlan::AddRoom(const Bounds& air, const Paint& walls, const Paint& floor, Outlook outlook) {
    rooms_.push_back({air, walls, floor, outlook});
    return static_cast<int>(rooms_.size()) - 1;
}

void FloorPlan::AddOpening(const Bounds& air, Axis through) {
    const int axis = static_cast<int>(through);
    const Vec3 out = Along(axis, (air.max - air.min).*kAxes[axis] / 2 + kHair);
    openings_.push_back({air, axis, RoomAt(air.Centre() - out), RoomAt(air.Centre() + out)});
}

int FloorPlan::RoomAt(Vec3 point) const {
    for (const auto& [air, axis, low_room, high_room] : openings_) {
        if (Holds(air, point)) return point.*kAxes[axis] < air.Centre().*kAxes[axis] ? low_room : high_room;
    }
    for (size_t room = 1; room < rooms_.size(); ++room) {
        if (Holds(rooms_[room].air, point)) return static_cast<int>(room);
    }
    return std::ranges::any_of(blocks_, [&](const Bounds& block) { return Holds(block, point); }) ? kSolid : kOutside;
}

void FloorPlan::AddFaces(ModelPlan& model, const Cells& cells, int room) const {
    Mesh walls, floor;
    for (int axis = 0; axis < 3; ++axis) {
        for (const bool faces_up : {false, true}) {
            const auto side_of = [&](const Bounds& box) { return (faces_up ? box.max : box.min).*kAxes[axis]; };
            const auto looks_into_room = [&](const Bounds& cell) {
                Vec3 beyond = cell.Centre();
                beyond.*kAxes[axis] = side_of(cell) + (faces_up ? kHair : -kHair);
                return RoomAt(cell.Centre()) == kSolid && RoomAt(beyond) == room;
            };
            for (const Bounds& box : cells.Gather(looks_into_room, axis))
                (axis == 2 && faces_up ? floor : walls) += Polygon(CrossSection(box, axis, side_of(box), faces_up));
        }
    }

    model.AddScreen(SurfaceKind::kStone, walls + floor, room);
    for (Level& level : model.levels) {
        const float cell = room == kOutside ? 2 : 0.8f;  // lamps need small faces to show on
        level.Add(rooms_[room].walls, level.index == 0 ? walls.Diced(cell) : walls, room);
        level.Add(rooms_[room].floor, level.index == 0 ? floor.Diced(cell) : floor, room);
    }
}

void FloorPlan::AddDoorway(ModelPlan& model, const Opening& opening) const {
    const auto& [air, axis, low_room, high_room] = opening;
    const bool leads_up = low_room != kOutside;
    const auto [from, to] = leads_up ? std::pair(low_room, high_room) : std::pair(high_room, low_room);
    model.AddPortal(CrossSection(air, axis, air.Centre().*kAxes[axis], leads_up), static_cast<uint8_t>(from),
                    static_cast<uint8_t>(to));
    if (to == kOutside) return;

    // Who stands in an inner door is in both rooms.
    const Vec3 reach = Along(axis, kRoomMargin);
    for (const int room : {from, to}) model.AddRoom(Box(air.min - reach, air.max + reach), room, rooms_[room].outlook);
}

void FloorPlan::Build(ModelPlan& model) const {
    Cells cells;
    for (const Bounds& block : blocks_) cells.CutAlong(block);
    for (const Room& room : std::span(rooms_).subspan(1)) cells.CutAlong(room.air);
    for (const Opening& opening : openings_) {
        Bounds half = opening.air;
        half.max.*kAxes[opening.axis] = opening.air.Centre().*kAxes[opening.axis];
        cells.CutAlong(half);
        cells.CutAlong(opening.air);
    }

    for (const Bounds& box : cells.Gather([this](const Bounds& cell) { return RoomAt(cell.Centre()) == kSolid; }))
        model.AddVolume(Box(box.min, box.max));
    AddFaces(model, cells, kOutside);
    for (const Room& room : std::span(rooms_).subspan(1)) {
        const int part = model.AddPart({});
        AddFaces(model, cells, part);
        const Vec3 margin = {kRoomMargin, kRoomMargin, kRoomMargin};
        model.AddRoom(Box(room.air.min + margin, room.air.max - margin), part, room.outlook);
    }
    for (const Opening& opening : openings_) AddDoorway(model, opening);
}

}  // namespace models
