// weapons/collide.h
//
// Bodies against the world's objects. Three lists say where the objects are; from them every soldier and every moving
// thing is given its partners, the few objects near enough to touch it. A mover is a handful of spheres, and is tested
// against the convex volumes of a partner's hull:
//
//     for (DCB* partner : collide_Partners(soldier)) {
//         const HullContact contact = collide_HullContact(soldier, spheres, *partner, {});
//         if (contact.touched) soldier.loc.pos -= contact.push;
//     }
//
// Lines against hulls are in weapons/hull_traces.h and weapons/line_of_sight.h.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "code/dcb.h"
#include "core/math/geometry.h"
#include "core/tick_stats.h"

// The lists

// Where an object was when its list was made. It may have been freed since.
struct CollideRow {
    DCB* object;
    FixVec3 pos;
    int32_t radius;
};

class CollideList {
public:
    static constexpr int kMaxRows = 1200;

    void Clear();
    void Add(const CollideRow& row);  // dropped when the list is full

    std::span<const CollideRow> Rows() const { return {rows_.data(), count_}; }

    // Visits, in list order, the rows whose position give or take their radius meets the box.
    void ForEachIn(const FixBox& box, auto visit) const {
        std::array<uint16_t, kMaxRows> found;
        for (const uint16_t index : std::span(found).first(Find(box, found))) visit(rows_[index]);
    }

private:
    // The map is cut into strips along each axis, which repeat. A strip has a bit for every row that reaches into it.
    using RowBits = std::array<uint64_t, (kMaxRows + 63) / 64>;
    using Strips = std::array<RowBits, 64>;

    size_t Find(const FixBox& box, std::span<uint16_t, kMaxRows> found) const;

    std::array<CollideRow, kMaxRows> rows_;
    size_t count_;
    Strips x_strips_, y_strips_;
};

struct CollideLists {
    CollideList people;
    CollideList movers;
    CollideList statics;  // buildings first; rounded to whole metres, with a radius that makes up for it
    size_t building_count;
    int32_t ticks_since_pairs;  // the world update counts it up

    std::span<const CollideRow> Buildings() const { return statics.Rows().first(building_count); }
};

inline CollideLists CollideSet;

inline constexpr int kMaxCollidePairs = 3000;  // when they are used up, later objects get no partners
inline constexpr int kTicksBetweenPairs = 16;  // partners are gathered from far enough to last so long

void collide_SortObjects();    // the statics: when a mission starts, and after one was moved, made or removed
void collide_GatherObjects();  // the movers and the people that are not hidden: every tick
void collide_GatherPairs();    // everybody's partners, from the lists. People are nobody's partners
void collide_BuildLists();     // all three
void collide_ClearLists();     // when the pools are emptied

inline std::span<DCB* const> collide_Partners(const DCB& object) {
    return {object.pair_list, static_cast<size_t>(object.pair_count)};
}

// Rooms

// An entry of DCB::interior_refs: a building's slot among the statics, and a part of its hull.
using InteriorRef = uint32_t;
constexpr InteriorRef collide_MakeInteriorRef(int building, int room) { return building << 20 | (room & 31) << 12; }
constexpr int collide_BuildingOf(InteriorRef ref) { return static_cast<int>(ref >> 20); }
constexpr int collide_RoomOf(InteriorRef ref) { return static_cast<int>(ref >> 12 & 31); }

// The rooms that a series of tests has found. Further ones than four only add their flags.
struct Interiors {
    uint32_t view_flags = 0;  // what cannot be seen from them, as in AreaViewFlags (picture/scene/player_view.h)
    std::array<InteriorRef, 4> refs = {};
    int count = 0;

    bool Indoors() const;  // the terrain is out of sight
};

struct HullSphere {
    FixVec3 centre;
    int32_t radius;
};

// Whether a sphere reaches into a room of the building; those rooms are added. False for any other kind of object.
bool collide_SpheresVsHull(std::span<const HullSphere> spheres, DCB& building, Interiors& interiors);

// The rooms within half a metre of a point.
Interiors collide_TestPoint(FixVec3 point);

// Refreshes an object's `interior_refs` and its flag kIndoors; for the local player's soldier AreaViewFlags too.
void collide_ResolveObject(DCB& object);

// Contact

enum class ContactMode : uint32_t {
    kClimbing = 0x1,       // ladders are found from further away, and each part pushes only one sphere
    kPlayer = 0x2,         // the volumes that stop only players count
    kVehicle = 0x8,        // a part that has volumes for vehicles is tested with those alone
    kHeavyVehicle = 0x10,  // the volumes of kind kConditionalSolid count
    kSolidDoors = 0x100,   // an open door is in the way where it stands; without this it is walked through
};

// The volumes that do not push, but tell that they were touched.
enum class Contact : uint32_t {
    kLadder = 0x1,
    kArmoury = 0x4,    // by the first two spheres only ...
    kInterior = 0x10,  // ... and so is this
    kDoorTrigger = 0x20,
    kLightHazard = 0x40,
    kMediumHazard = 0x80,
    kHeavyHazard = 0x100,
    kCaptureArea = 0x200,
    kVehicleBay = 0x400,
    kServiceFace = 0x800,  // of the mover's `parent` only
};

struct ClimbContact {
    int32_t pitch, heading;  // of one who faces the ladder
    int32_t x, y;            // where he hangs on it
    int32_t top_z;           // a metre below the volume's top
};

struct HullContact {
    bool touched = false;  // a solid volume, or one of the kind kContact
    FixVec3 push = {};     // a quarter of the depth, pointing INTO the solid: subtract it
    FlagSet<Contact> flags = {};
    ClimbContact ladder = {};  // with Contact::kLadder
};

// The mover's spheres against the other's hull. Its `prev_loc` tells from which side it came. Sets the other's
// `door_touch_bits`, and adds the rooms of a building to `interiors`.
HullContact collide_HullContact(const DCB& mover, std::span<const HullSphere> spheres, DCB& other,
                                FlagSet<ContactMode> mode, Interiors* interiors = nullptr);

// The ladder that a soldier at that position would touch on one of his partners.
std::optional<ClimbContact> collide_ClimbProbe(const DCB& soldier, FixVec3 position);

// Statistics

enum class CollisionCounter { kRoundSteps, kContacts, kResolves, kModels, kFaces, kSkeletons };

inline TickStats CollisionStats;

inline void collide_Count(CollisionCounter counter) { ++CollisionStats.current[static_cast<size_t>(counter)]; }
