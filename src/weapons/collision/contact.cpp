// weapons/collision/contact.cpp
//
// Spheres against the convex volumes of a hull: walls that push, ladders, triggers and rooms.
#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "picture/scene/player_view.h"
#include "weapons/collide.h"
#include "weapons/collision/posed_hull.h"
#include "weapons/local_player.h"

namespace {

// Depths count in 1/32 of the world's finest step.
constexpr int kFineShift = 5;
constexpr int64_t kFine = 1 << kFineShift;
constexpr int32_t kBottomless = -0x40000000;
constexpr int32_t kSteepNormal = 0x2000;  // the z of a side's normal, which is 0x4000 long

constexpr int32_t kLadderReach = kFixOne / 2;  // of one who is on it
constexpr int32_t kLadderStandOff = 0x6000;
constexpr int32_t kRoomProbeRadius = kFixOne / 2;
constexpr int kRoomsWithReference = 16;  // of a model's interior volumes
constexpr size_t kBodySpheres = 2;       // only these enter rooms and armouries

constexpr struct {
    GpmVolumeKind kind;
    Contact flag;
} kMarkingVolumes[] = {
    {GpmVolumeKind::kCaptureArea, Contact::kCaptureArea}, {GpmVolumeKind::kVehicleBay, Contact::kVehicleBay},
    {GpmVolumeKind::kHeavyHazard, Contact::kHeavyHazard}, {GpmVolumeKind::kMediumHazard, Contact::kMediumHazard},
    {GpmVolumeKind::kLightHazard, Contact::kLightHazard},
};

bool IsBuilding(const DCB& object) { return object.def && object.def->type == ItemType::kBuilding; }

bool AnySphereIsNear(std::span<const HullSphere> spheres, const DCB& object) {
    return std::ranges::any_of(spheres, [&](const HullSphere& sphere) {
        return math_WithinBox(sphere.centre - object.loc.pos, sphere.radius + object.bound_radius);
    });
}

HullSphere InFrameOf(const PosedPart& part, const HullSphere& sphere) {
    return {part.Local(sphere.centre), part.LocalLength(sphere.radius)};
}

bool BoxIsNear(const GpmBox& box, const HullSphere& sphere) {
    return FixBox::Around(sphere.centre, sphere.radius).Overlaps(box);
}

bool ReachesInto(const GpmCVolume& volume, const HullSphere& sphere) {
    const auto is_behind = [&](const GpmCPlane& plane) {
        return hull_PlaneDistance(plane, sphere.centre) < sphere.radius;
    };
    return BoxIsNear(volume.box, sphere) && std::ranges::all_of(volume.planes, is_behind);
}

void AddRoom(Interiors& interiors, const DCB& building, int part, const GpmCVolume& room) {
    interiors.view_flags |= room.flags ^ (kGpmInteriorSeesTerrain | kGpmInteriorSeesSky);

    const GpmCVolume* first = hull_ModelOf(building)->collision.volumes.data();
    const auto rooms_before = std::ranges::count(first, &room, GpmVolumeKind::kInterior, &GpmCVolume::kind);
    const int slot = dcb_PoolIndexOf(&building, PoolId::kStatics);
    if (slot < 0 || rooms_before >= kRoomsWithReference || interiors.count == std::ssize(interiors.refs)) return;
    interiors.refs[interiors.count++] = collide_MakeInteriorRef(slot, part);
}

int64_t FineDistance(const GpmCPlane& plane, FixVec3 point) {
    return (hull_NormalDot(plane, point) >> (14 - kFineShift)) + plane.distance * kFine;
}

// The way out of a volume through one of its sides.
struct Exit {
    int32_t gap;  // fine; negative
    const GpmCPlane* side;

    // The normal counts as 16.16 here, which makes it a quarter.
    FixVec3 Push() const { return math_Scale({side->x, side->y, side->z}, gap); }
};

struct Overlap {
    Exit nearest, second;
};

// Walls are cut into blocks round their openings. The end of one lies against the next one, which a point just beyond
// it then lies in.
bool IsSeam(const GpmCVolume& volume, const GpmCPlane& side, FixVec3 mover, std::span<const GpmCVolume> of_part) {
    constexpr int32_t kJustBeyond = kFixOne / 64;
    const auto within = [](int32_t at, int32_t min, int32_t max) {
        return std::max(std::min(at, max - kJustBeyond), min + kJustBeyond);
    };
    const auto& [min, max] = volume.box;
    FixVec3 point = {within(mover.x, min.x, max.x), within(mover.y, min.y, max.y), within(mover.z, min.z, max.z)};
    const int32_t way = kJustBeyond - hull_PlaneDistance(side, point);
    point += math_Scale({side.x, side.y, side.z}, 4 * way);  // the normal counts as 16.16 here
    const bool for_vehicles = volume.kind == GpmVolumeKind::kVehicleSolid;
    return std::ranges::any_of(of_part, [&](const GpmCVolume& other) {
        const bool stops_it = for_vehicles ? other.kind == GpmVolumeKind::kVehicleSolid
                                           : other.kind == GpmVolumeKind::kPlain || other.kind == GpmVolumeKind::kSolid;
        return &other != &volume && stops_it && ReachesInto(other, {point, 0});
    });
}

// Where the mover was before it moved. For a land vehicle `place` is on the ground: from there it would be pushed under
// whatever stands on that.
struct Origin {
    FixVec3 place, middle;
};

// For one who sat deep inside, as in a cab: out on the side on which he sat.
std::optional<Overlap> FindDoor(const GpmCVolume& volume, const HullSphere& sphere) {
    const FixVec3 middle = FixBox{volume.box.min, volume.box.max}.Centre();
    Overlap overlap = {{kBottomless, &volume.planes[0]}, {kBottomless, &volume.planes[0]}};
    double least = INFINITY;
    for (const GpmCPlane& plane : volume.planes) {
        const int64_t distance = FineDistance(plane, sphere.centre), gap = distance - sphere.radius * kFine;
        if (gap >= 0) return std::nullopt;
        const double share = 1.0 * distance / std::min<int64_t>(FineDistance(plane, middle), -1);
        if (math_Abs(plane.z) > kSteepNormal || share >= least) continue;
        least = share;
        overlap.nearest = {static_cast<int32_t>(gap), &plane};
    }
    return overlap;
}

// A side that the mover was well behind before it moved is no way out: it would be pushed through the wall.
std::optional<Overlap> FindOverlap(const GpmCVolume& volume, const HullSphere& sphere, const Origin& came_from) {
    if (volume.planes.empty() || !BoxIsNear(volume.box, sphere)) return std::nullopt;
    Overlap overlap = {{kBottomless, &volume.planes[0]}, {kBottomless, &volume.planes[0]}};
    for (const GpmCPlane& plane : volume.planes) {
        const FixVec3 origin = plane.z < 0 ? came_from.middle : came_from.place;
        if (FineDistance(plane, origin) + sphere.radius * kFine < 0) continue;
        const int64_t gap = FineDistance(plane, sphere.centre) - sphere.radius * kFine;
        if (gap >= 0) return std::nullopt;
        if (gap > overlap.nearest.gap) {
            overlap = {{static_cast<int32_t>(gap), &plane}, overlap.nearest};
        } else if (gap > overlap.second.gap) {
            overlap.second = {static_cast<int32_t>(gap), &plane};
        }
    }
    return overlap.nearest.gap != kBottomless ? overlap : FindDoor(volume, sphere);
}

int32_t AddIfOutwards(int32_t push, int32_t more) {
    return math_Abs(push + more) > math_Abs(push) ? push + more : push;
}

class ContactTest {
public:
    ContactTest(const DCB& mover, DCB& other, FlagSet<ContactMode> mode, Interiors* interiors)
        : mover_(mover), other_(other), mode_(mode), interiors_(interiors) {}

    HullContact Run(std::span<const HullSphere> spheres) {
        const PosedHull hull(other_);
        if (VehicleDcb* building = AsVehicle(&other_); building && IsBuilding(other_)) building->door_touch_bits = 0;
        for (int index = 0; index < hull.PartCount(); ++index) {
            const std::optional<PosedPart> part = hull.WithVolumes(index);
            if (part && !IsPassableDoor(index)) TestPart(*part, spheres);
        }
        LimitPush();
        return result_;
    }

private:
    // What the spheres have met of one part, in its frame.
    struct PartContact {
        const PosedPart& part;
        Origin came_from;
        bool touched = false;
        FixVec3 push = {}, edge_push = {};
    };

    bool Climbing() const { return mode_.Has(ContactMode::kClimbing); }
    int DoorOf(int part) const { return part - (other_.def ? other_.def->doors.first_door : 0); }

    bool IsPassableDoor(int part) const {
        if (mode_.Has(ContactMode::kSolidDoors) || !IsBuilding(other_)) return false;
        const int door = DoorOf(part);
        const AnimState* slot = door >= 0 && door < other_.def->doors.count ? animstate_OfDoor(other_, door) : nullptr;
        return slot && (slot->state == PartState::kOpening || slot->state == PartState::kOpen);
    }

    bool Counts(GpmVolumeKind kind, bool vehicle_volumes_only) const {
        switch (kind) {
            case GpmVolumeKind::kVehicleSolid: return mode_.Has(ContactMode::kVehicle);
            case GpmVolumeKind::kConditionalSolid: return mode_.Has(ContactMode::kHeavyVehicle);
            case GpmVolumeKind::kConditionalSolid2: return !vehicle_volumes_only && mode_.Has(ContactMode::kPlayer);
            default: return !vehicle_volumes_only;
        }
    }

    FixVec3 ToMiddle() const {
        if (!mode_.Has(ContactMode::kVehicle) || !mover_.graphic) return {};
        const GpmBox& hull = mover_.graphic->collision.box;
        return mtx_TransformFixed(mover_.mat, {0, 0, (hull.min.z + hull.max.z) / 2});
    }

    void TestPart(const PosedPart& part, std::span<const HullSphere> spheres) {
        const FixVec3 place = mover_.prev_loc.pos;
        PartContact contact = {part, {part.Local(place), part.Local(place + ToMiddle())}};
        for (size_t i = 0; i < spheres.size(); ++i) {
            const HullSphere sphere = InFrameOf(part, spheres[i]);
            if (BoxIsNear(part.shape.box, sphere)) TestSphere(contact, sphere, i < kBodySpheres);
        }
        if (!contact.touched) return;

        result_.touched = true;
        const FixVec3 push = result_.push + mtx_TransformFixed(part.to_world, contact.push);
        const FixVec3 edge = mtx_TransformFixed(part.to_world, contact.edge_push);
        result_.push = {AddIfOutwards(push.x, edge.x >> 1), AddIfOutwards(push.y, edge.y >> 1),
                        AddIfOutwards(push.z, edge.z)};  // in height the whole, on purpose
    }

    void TestSphere(PartContact& contact, const HullSphere& sphere, bool is_body) {
        const GpmCObject& shape = contact.part.shape;
        const bool may_push = !(Climbing() && contact.touched);
        const bool vehicle_only = mode_.Has(ContactMode::kVehicle) && shape.first_vehicle_solid >= 0;
        for (const GpmCVolume& volume : shape.volumes.subspan(vehicle_only ? shape.first_vehicle_solid : 0)) {
            if (!Counts(volume.kind, vehicle_only)) continue;
            if (volume.kind == GpmVolumeKind::kLadder && Climbing()) {
                const bool holds_on = ReachesInto(volume, {sphere.centre, sphere.radius + kLadderReach});
                if (holds_on && !volume.planes.empty()) NoteLadder(contact.part, volume, sphere);
            } else if (const std::optional<Overlap> overlap = FindOverlap(volume, sphere, contact.came_from)) {
                if (!NoteTouch(contact, volume, sphere, is_body) && may_push) Push(contact, volume, *overlap, sphere);
            }
        }
    }

    // False for a solid volume.
    bool NoteTouch(PartContact& contact, const GpmCVolume& volume, const HullSphere& sphere, bool is_body) {
        switch (volume.kind) {
            case GpmVolumeKind::kContact: contact.touched = true; return true;
            case GpmVolumeKind::kLadder: NoteLadder(contact.part, volume, sphere); return true;
            case GpmVolumeKind::kDoorTrigger: NoteDoor(contact.part.index); return true;
            case GpmVolumeKind::kArmoury:
                if (is_body) result_.flags.Set(Contact::kArmoury);
                return true;
            case GpmVolumeKind::kInterior:
                if (is_body) NoteRoom(contact.part.index, volume);
                return true;
            case GpmVolumeKind::kServiceFace:
                if (mover_.parent == &other_) result_.flags.Set(Contact::kServiceFace);
                return true;
            default: break;
        }
        for (const auto& marking : kMarkingVolumes) {
            if (marking.kind != volume.kind) continue;
            result_.flags.Set(marking.flag);
            return true;
        }
        return false;
    }

    void NoteRoom(int part, const GpmCVolume& volume) {
        result_.flags.Set(Contact::kInterior);
        if (interiors_ && IsBuilding(other_)) AddRoom(*interiors_, other_, part, volume);
    }

    void NoteDoor(int part) {
        result_.flags.Set(Contact::kDoorTrigger);
        if (VehicleDcb* building = AsVehicle(&other_)) building->door_touch_bits |= PartBit(DoorOf(part));
    }

    // The first side of a ladder's volume is the one that is climbed.
    void NoteLadder(const PosedPart& part, const GpmCVolume& volume, const HullSphere& sphere) {
        const FixVec3 middle = FixBox{volume.box.min, volume.box.max}.Centre();
        const auto axis_at = [&](int32_t z) {
            return other_.loc.pos + mtx_TransformFixed(part.to_world, {middle.x, middle.y, z});
        };
        const FixVec3 normal = {volume.planes[0].x, volume.planes[0].y, volume.planes[0].z};
        const int32_t heading = other_.loc.yaw + math_Bearing(-normal);
        const FixVec3 hold = axis_at(sphere.centre.z) - math_AlongYaw(heading, kLadderStandOff);

        result_.flags.Set(Contact::kLadder);
        result_.ladder = {.pitch = other_.loc.pitch + math_Elevation(normal),
                          .heading = heading,
                          .x = hold.x,
                          .y = hold.y,
                          .top_z = axis_at(volume.box.max.z - kFixOne).z};
    }

    void Push(PartContact& contact, const GpmCVolume& volume, const Overlap& overlap, const HullSphere& sphere) {
        const auto is_seam = [&](const Exit& exit) {
            return IsSeam(volume, *exit.side, sphere.centre, contact.part.shape.volumes);
        };
        contact.touched = true;
        if (is_seam(overlap.nearest)) return;  // the next block pushes it out
        const bool is_over_edge = sphere.radius * kFine + overlap.second.gap > 0 && !is_seam(overlap.second);
        if (is_over_edge && !Climbing()) contact.edge_push += Exit{overlap.nearest.gap, overlap.second.side}.Push();
        contact.push += overlap.nearest.Push();
        depth_ = std::max(depth_, -int64_t{overlap.nearest.gap} * contact.part.scale / kFixOne);
    }

    void LimitPush() {
        const int32_t length = math_Length(result_.push);
        const int64_t limit = std::min(depth_, mover_.bound_radius * 4 * kFine);
        if (limit < length) result_.push = math_Scale(result_.push, math_DivFix(static_cast<int32_t>(limit), length));
        result_.push = math_ShiftRight(result_.push + FixVec3{kFine / 2, kFine / 2, kFine / 2}, kFineShift);
    }

    const DCB& mover_;
    DCB& other_;
    const FlagSet<ContactMode> mode_;
    Interiors* const interiors_;
    HullContact result_;
    int64_t depth_ = 0;  // fine
};

Interiors RoomsAround(const DCB& object) {
    if (IsBuilding(object)) return {};
    if (!dcb_IsVehicle(object) && !dcb_IsPerson(object)) return collide_TestPoint(object.loc.pos);

    Interiors interiors;
    const HullSphere probe[] = {{object.loc.pos, kRoomProbeRadius}};
    for (DCB* partner : collide_Partners(object)) collide_SpheresVsHull(probe, *partner, interiors);
    return interiors;
}

}  // namespace

bool Interiors::Indoors() const { return (view_flags & kAreaNoTerrain) != 0; }

bool collide_SpheresVsHull(std::span<const HullSphere> spheres, DCB& building, Interiors& interiors) {
    if (!IsBuilding(building) || !AnySphereIsNear(spheres, building)) return false;

    const PosedHull hull(building);
    bool inside = false;
    for (int index = 0; index < hull.PartCount(); ++index) {
        const std::optional<PosedPart> part = hull.WithVolumes(index);
        if (!part) continue;
        for (const HullSphere& in_world : spheres) {
            const HullSphere sphere = InFrameOf(*part, in_world);
            if (!BoxIsNear(part->shape.box, sphere)) continue;
            for (const GpmCVolume& volume : part->shape.volumes) {
                if (volume.kind != GpmVolumeKind::kInterior || !ReachesInto(volume, sphere)) continue;
                AddRoom(interiors, building, index, volume);
                inside = true;
            }
        }
    }
    return inside;
}

Interiors collide_TestPoint(FixVec3 point) {
    Interiors interiors;
    const HullSphere probe[] = {{point, kRoomProbeRadius}};
    CollideSet.statics.ForEachIn(FixBox::Around(point, kRoomProbeRadius), [&](const CollideRow& row) {
        if (math_WithinSphere(row.pos - point, row.radius + kRoomProbeRadius))
            collide_SpheresVsHull(probe, *row.object, interiors);
    });
    return interiors;
}

void collide_ResolveObject(DCB& object) {
    collide_Count(CollisionCounter::kResolves);
    const Interiors interiors = RoomsAround(object);
    object.interior_refs = interiors.refs;
    object.flags.SetIf(interiors.Indoors(), DcbFlag::kIndoors);
    if (player_IsLocal(object)) AreaViewFlags = interiors.view_flags;
}

HullContact collide_HullContact(const DCB& mover, std::span<const HullSphere> spheres, DCB& other,
                                FlagSet<ContactMode> mode, Interiors* interiors) {
    collide_Count(CollisionCounter::kContacts);
    if (other.bound_radius == 0 || other.flags.Has(DcbFlag::kHidden) || !AnySphereIsNear(spheres, other)) return {};
    return ContactTest(mover, other, mode, interiors).Run(spheres);
}

std::optional<ClimbContact> collide_ClimbProbe(const DCB& soldier, FixVec3 position) {
    constexpr int32_t kLift = kFixOne / 16;
    const bool climbing = soldier.flags.Has(DcbFlag::kOnLadder);
    FixVec3 lift = {0, 0, kLift};
    if (climbing) {  // his body leans as the ladder does
        lift = math_AlongYaw(soldier.prev_loc.yaw, math_MulRot(math_Sin(soldier.prev_loc.pitch), kLift));
        lift.z = math_MulRot(math_Cos(soldier.prev_loc.pitch), kLift);
    }
    const HullSphere spheres[] = {{position + lift, kFixOne}, {position + FixVec3{0, 0, kFixOne + kLift}, kFixOne}};

    FlagSet<ContactMode> mode = {};
    mode.SetIf(climbing, ContactMode::kClimbing);
    mode.SetIf(soldier.flags.Has(DcbFlag::kPlayer), {ContactMode::kPlayer, ContactMode::kSolidDoors});
    for (DCB* partner : collide_Partners(soldier)) {
        if (!partner->def) continue;
        const HullContact contact = collide_HullContact(soldier, spheres, *partner, mode);
        if (contact.flags.Has(Contact::kLadder)) return contact.ladder;
    }
    return std::nullopt;
}
