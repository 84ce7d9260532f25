// tools/models/floor_plan.h
//
// Buildings of several rooms, cut out of solid blocks. Every face goes to the room that it looks into, and the portals
// lie exactly where one room's air meets another's, so nothing is missing however a room is looked into.
//
//     FloorPlan plan(kConcrete);
//     plan.AddBlock({{-3, -3, -1}, {3, 3, 3}});
//     const int hall = plan.AddRoom({{-2.7f, -2.7f, 0}, {2.7f, 2.7f, 2.7f}}, kPlaster, kPlanks);
//     plan.AddOpening({{2.7f, -0.6f, 0}, {3, 0.6f, 2.2f}}, Axis::kX);
//     plan.Build(model);
#pragma once

#include "tools/models/model_plan.h"

namespace models {

class FloorPlan {
public:
    explicit FloorPlan(const Paint& outside) : rooms_{{{}, outside, outside, Outlook::kOpen}} {}

    void AddBlock(const Bounds& solid) { blocks_.push_back(solid); }

    // Answers its number, from 1.
    int AddRoom(const Bounds& air, const Paint& walls, const Paint& floor, Outlook outlook = Outlook::kOpen);

    // A door or a window, right through a wall along that axis. The rooms on its two sides are added before it.
    void AddOpening(const Bounds& air, Axis through);

    // Adds a part for each room, the faces to the model's levels, and hull, rooms and portals.
    void Build(ModelPlan& model) const;

private:
    struct Room {
        Bounds air;
        Paint walls, floor;
        Outlook outlook;
    };
    struct Opening {
        Bounds air;
        int axis;
        int low_room, high_room;  // on its two sides; 0 is the outside
    };
    class Cells;

    int RoomAt(Vec3 point) const;  // kSolid within a wall
    void AddFaces(ModelPlan& model, const Cells& cells, int room) const;
    void AddDoorway(ModelPlan& model, const Opening& opening) const;

    std::vector<Bounds> blocks_;
    std::vector<Room> rooms_;
    std::vector<Opening> openings_;
};

}  // namespace models
