// tools/models/model_plan.h
//
// A model as a recipe describes it: painted meshes for each level of detail, convex solids to collide with, named
// points. All of it is in metres and in the world's axes, about the model's origin. WriteModel makes the file.
//
//     ModelPlan post("post", "gnrc");
//     for (Level& level : post.AddLevels({20, 0})) level.Add(kIron, Tube(foot, top, 0.1f, 0.1f, level.Sides(12)));
//     post.AddSolid(SurfaceKind::kMetal, Tube(foot, top, 0.1f, 0.1f, 4));
#pragma once

#include <optional>
#include <string>

#include "render/models/gpm_hull_records.h"
#include "tools/byte_writer.h"
#include "tools/models/paints.h"
#include "tools/models/shapes.h"

namespace models {

// A piece of the model that moves, hides or breaks off as one. Part 0 is the body; in a building, part n is room n.
struct Part {
    int parent = 0;
    Vec3 pivot = {};

    // The control registers that turn it about its pivot, by so many degrees over their range.
    std::string_view rolled_by;   // about the y axis, its top going forward
    std::string_view steered_by;  // about the z axis, to the left
    float roll_degrees = 360, steer_degrees = 360;
    bool faces_camera = false;

    std::string_view lowered_by;  // the one that lets it sink ...
    float drop = 0;               // ... by so many metres

    // The control registers that let it grow out of its pivot, from nothing to its full size.
    std::string_view raised_by;  // along z
    std::string_view spread_by;  // along x and y

    // The sphere of a bone; other parts take the one about their solids.
    Vec3 hit_centre = {};
    float hit_radius = 0;
};

struct Piece {
    Paint paint;
    Mesh mesh;
    int part;
};

struct Level {
    int index;        // 0 is the finest
    int switch_size;  // it is drawn while the model's radius covers more pixels than this, on a screen 640 wide
    std::vector<Piece> pieces;

    void Add(const Paint& paint, const Mesh& mesh, int part = 0);

    // How many sides to give something round that has `finest` at close range.
    int Sides(int finest) const;

    // Every triangle of the level, or of one part.
    Mesh Whole() const;
    Mesh OfPart(int part) const;
};

struct Volume {
    Mesh shape;  // convex
    int part;
    GpmVolumeKind kind;
    uint32_t flags;
};

// Triangles for rounds and lines of sight to meet.
struct Screen {
    Mesh shape;
    int part;
    SurfaceKind surface;
};

struct Occluder {
    Mesh shape;
    GpmOccluderKind kind;
    uint8_t room_a, room_b;
};

// A room below the ground must be sealed: the terrain is then neither drawn nor stood on while one is in it.
enum class Outlook { kOpen, kSealed };

// The camera is in every room within half a metre of it. So that this ends within the wall, a room's volume keeps
// this far from its walls.
inline constexpr float kRoomMargin = 0.3f;

struct Point {
    std::string name;
    Vec3 position;
    Vec3 direction = {1, 0, 0};
    int part = 0;
};

struct Lamp {
    Vec3 position;
    float radius;
    Argb color;
    int part = 0;
    bool corona = true;
    std::string_view switched_by = "";  // a register; it burns while that is 1
};

struct ModelPlan {
    ModelPlan(std::string_view model_name, std::string_view tag) : name(model_name), render_tag(tag) {}

    std::vector<Level>& AddLevels(const std::vector<int>& switch_sizes);  // falling, the last one 0
    int AddPart(const Part& part);                                        // answers its number

    void AddVolume(const Mesh& convex, int part = 0);                       // stops bodies
    void AddGuard(const Mesh& convex, int part = 0);                        // the same, where nothing is seen
    void AddVehicleStop(const Mesh& convex, int part = 0);                  // vehicles then meet nothing else
    void AddFender(float half, float height);                               // a vehicle stop about a trunk or a post
    void AddScreen(SurfaceKind surface, const Mesh& mesh, int part = 0);    // stops rounds and sight
    void AddSolid(SurfaceKind surface, const Mesh& convex, int part = 0);   // both
    void AddTrigger(GpmVolumeKind kind, const Mesh& convex, int part = 0);  // only tells that it is touched
    void AddRoom(const Mesh& convex, int room, Outlook outlook = Outlook::kOpen);
    void AddPortal(const Ring& opening, uint8_t room, uint8_t beyond = 0);  // anticlockwise as seen from `beyond`
    void AddOccluder(const Mesh& closed);
    // What the maps draw of it. It is flat, so that nothing vanishes that looks out from behind the model.
    void AddFootprint(Vec3 least, Vec3 most) { AddOccluder(Box(least, {most.x, most.y, least.z + 0.1f})); }
    void AddWindowOccluder(const Mesh& closed);  // hides all but what shows through the portals

    std::string name;
    std::string render_tag;  // four characters that choose its draw routine
    bool skinned = false;    // its pieces then bend where two parts meet

    std::optional<Bounds> body_box;  // the room that it takes up, where that is not the box about its hull

    std::vector<Part> parts = {Part{}};
    std::vector<Level> levels;
    std::vector<Volume> volumes;
    std::vector<Screen> screens;
    std::vector<Occluder> occluders;
    std::vector<Point> points;
    std::vector<Lamp> lamps;
    std::vector<Vec3> offsets;  // where a palm breaks; what a swivel turns about
};

// The bytes of its ".3DI" file.
Bytes WriteModel(const ModelPlan& plan);

}  // namespace models
