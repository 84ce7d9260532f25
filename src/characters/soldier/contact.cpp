// characters/soldier/contact.cpp
//
// A soldier's body is three spheres against the hulls around him, and his feet are a line down from his pelvis: what is
// lower than the lowest sphere he steps onto.
#include "characters/soldier/steps.h"
#include "characters/world_update.h"
#include "code/powerup.h"
#include "picture/scene/player_view.h"
#include "terrain/query.h"
#include "weapons/hull_traces.h"
#include "weapons/local_player.h"

namespace {

using enum DcbFlag;

constexpr int32_t kRestingFall = -420;  // what gravity adds between two contacts
constexpr int32_t kRestingDrift = 200;
constexpr int32_t kOverrunning = 1016;  // a metre a second
constexpr uint8_t kRestsAfter = 10;
constexpr uint8_t kRestingTurns = 64, kTroopersRestingTurns = 32;  // who has one in every second tick

constexpr int32_t kClimberRadius = 0x6200, kHeadRadius = 0x5000, kLeastRadius = 0x1800;
constexpr int32_t kBodySpan = 0xE000, kSphereGap = 0x1000;

constexpr int32_t kHeadBumpFall = -167, kHeadGrazeBrake = 83;
constexpr int32_t kWalkingStraight = 0x5B05B00, kHeadOn = 0xAAAAAA0;  // 8 and 15 degrees
constexpr int32_t kCanopyRadius = math_Metres(2);
constexpr int32_t kPitchRecoveryRate = 0x1E00000;
constexpr int32_t kSupportDepth = math_Metres(2);  // he jumps higher, on purpose: a moving deck slips away below him
constexpr uint8_t kInTallFoliage = 3;

// One soldier's pass over the things around him.
struct Contacts {
    PersonDcb& soldier;
    bool held;  // by a seat or a post: nothing pushes him
    bool was_climbing;
    bool rests;
    std::array<HullSphere, 3> spheres = {};

    bool touched = false;
    FixVec3 push = {};
    DCB* pusher = nullptr;
    Interiors rooms = {};
    std::optional<ClimbContact> ladder = {};

    HullContact With(DCB& other, Interiors* found_rooms) const {
        FlagSet<ContactMode> mode = {};
        mode.SetIf(was_climbing, ContactMode::kClimbing);
        mode.SetIf(soldier.flags.Has(kPlayer), {ContactMode::kPlayer, ContactMode::kSolidDoors});
        return collide_HullContact(soldier, std::span(spheres).first(was_climbing ? 2 : 3), other, mode, found_rooms);
    }
};

bool IsMoving(const PersonDcb& soldier) {
    const FixVec3 drift = soldier.loc.pos - soldier.prev_loc.pos;
    return soldier_ActionIs(soldier, AnimFlag::kLocomotion) || soldier.flags.HasAny({kAirborne, kOnLadder}) ||
           soldier.vel.x != 0 || soldier.vel.y != 0 || soldier.vel.z > 0 || soldier.vel.z < kRestingFall ||
           math_Abs(drift.x) > kRestingDrift || math_Abs(drift.y) > kRestingDrift;
}

// It may be upon him before he is looked at again.
bool IsVehicleDrivingNear(const PersonDcb& soldier) {
    return std::ranges::any_of(collide_Partners(soldier), [](const DCB* other) {
        return dcb_IsVehicle(*other) && !math_WithinBox(other->loc.pos - other->prev_loc.pos, kRestingDrift);
    });
}

// Most soldiers stand still most of the time. They are looked at once a second.
bool Rests(PersonDcb& soldier) {
    if (IsMoving(soldier) || IsVehicleDrivingNear(soldier)) {
        soldier.support_count = 0;
        return false;
    }
    const int turns = soldier.flags.Has(kPlayer) ? kRestingTurns : kTroopersRestingTurns;
    if (soldier.support_count == kRestsAfter + turns) soldier.support_count = kRestsAfter;
    return soldier.support_count++ > kRestsAfter;
}

// Chest, head and hips. A low body is given a wide chest, which stands for its length.
std::array<HullSphere, 3> BodySpheres(const PersonDcb& soldier, const AnimMotion& motion, bool climbing) {
    int32_t chest = math_Abs(motion.p - motion.h) / 2 + motion.h / 16;
    int32_t hips = motion.h / 2;
    if (const int32_t wide = std::max(kBodySpan - 2 * chest, kSphereGap); chest < wide) {
        chest = wide;
        hips -= kSphereGap;
    }
    chest = std::max(chest, kLeastRadius);
    hips = std::max(hips, kLeastRadius);

    const FixVec3 pelvis = soldier.loc.pos;
    const FixVec3 breast = pelvis + FixVec3{0, 0, chest - motion.h / 16 + kSphereGap};
    if (climbing) return {{{breast, kClimberRadius}, {pelvis, kClimberRadius}}};
    return {{{breast, chest}, {soldier_Eye(soldier), kHeadRadius}, {pelvis, hips}}};
}

// The way out of a hull. What he stands on does not push him up: his feet see to that.
FixVec3 WayOut(PersonDcb& soldier, FixVec3 in) {
    if (in.z < 0) return math_Abs(in.x) + math_Abs(in.y) < -in.z ? FixVec3{} : FixVec3{-in.x, -in.y, 0};

    if (in.z > 0 && soldier.flags.Has(kAirborne) && soldier.vel.z > kHeadBumpFall) {
        const bool grazes = math_Abs(in.x) >= in.z || math_Abs(in.y) >= in.z;
        soldier.vel.z = grazes ? soldier.vel.z - kHeadGrazeBrake : kHeadBumpFall;
    }
    return -in;
}

bool Pushes(const DCB& other) {
    return other.def && !other.def->attrib.HasAny({ItemAttrib::kPowerup, ItemAttrib::kMovecb});
}

// A fallen man is neither swept along nor picked up by what runs over him. On a vehicle's bed he rides on.
bool DrivesOver(const DCB& vehicle, const PersonDcb& soldier) {
    if (!soldier_IsDead(soldier) || &vehicle == soldier.parent || !dcb_IsVehicle(vehicle)) return false;
    const FixVec3 motion = vehicle.loc.pos - vehicle.prev_loc.pos, own = soldier.loc.pos - soldier.prev_loc.pos;
    return !math_WithinBox(motion - own, kOverrunning);
}

void Touch(Contacts& contacts, DCB& other, FixVec3 into) {
    PersonDcb& soldier = contacts.soldier;
    contacts.touched = true;
    if (other.def->attrib.Has(ItemAttrib::kPowerup)) {
        if (soldier.flags.Has(kPlayer)) powerup_Touch(other, soldier);
    } else if (other.def->attrib.Has(ItemAttrib::kMovecb)) {
        soldier_TouchObject(other, soldier);
    } else if (!contacts.held) {
        contacts.push += WayOut(soldier, into);
        contacts.pusher = &other;
    }
}

void MeetPartners(Contacts& contacts) {
    PersonDcb& soldier = contacts.soldier;
    // By number, since what he touches may have the partners gathered anew.
    for (int i = 0; i < soldier.pair_count; ++i) {
        DCB& other = *soldier.pair_list[i];
        if (!other.def || DrivesOver(other, soldier)) continue;
        const HullContact contact = contacts.With(other, &contacts.rooms);
        if (contact.touched) Touch(contacts, other, contact.push);
        if (!other.def || contact.flags.Empty()) continue;

        if (contact.flags.Has(Contact::kLadder) && !contacts.ladder &&
            soldier_GripLadder(soldier, contact.ladder, contacts.was_climbing)) {
            contacts.ladder = contact.ladder;
        }
        FlagSet<Contact> volumes = contact.flags;
        if (contacts.rests) volumes.Clear({Contact::kLightHazard, Contact::kMediumHazard, Contact::kHeavyHazard});
        soldier_TouchVolumes(other, soldier, volumes);
    }
}

// One push takes him only a quarter of the way out, and in a corner it may take him into the other wall.
void PushOnceMore(Contacts& contacts) {
    if (contacts.was_climbing) return;
    for (HullSphere& sphere : contacts.spheres) sphere.centre += contacts.push;
    FixVec3 further = {};
    for (DCB* other : collide_Partners(contacts.soldier)) {
        if (!Pushes(*other) || DrivesOver(*other, contacts.soldier)) continue;
        const HullContact contact = contacts.With(*other, nullptr);
        if (contact.touched) further += WayOut(contacts.soldier, contact.push);
    }
    contacts.push += math_ShiftRight(further, 1);
}

void GiveWay(PersonDcb& soldier, FixVec3 push) {
    soldier.loc.pos += push;
    soldier.support_count = 0;
    const bool pushed_back = (push.x != 0 || push.y != 0) &&
                             math_AngleBetween(soldier.heading, soldier_BodyYaw(soldier)) < kWalkingStraight &&
                             math_AngleBetween(soldier.heading, math_Bearing(-push)) < kHeadOn;
    if (pushed_back) soldier.bumped = kBlocked;
}

void NoteRooms(PersonDcb& soldier, const Interiors& rooms) {
    soldier.interior_refs = rooms.refs;
    soldier.flags.SetIf(rooms.Indoors(), kIndoors);
    if (player_IsLocal(soldier)) AreaViewFlags = rooms.view_flags;
}

bool MindsOthers(const PersonDcb& soldier) {
    const int32_t action = soldier.anim_request;
    const bool huddles = action == kAnimWashIdle || (action >= kAnimDraggerIdle && action <= kAnimDraggee);
    return !huddles && !soldier.flags.HasAny({kHidden, kDead});
}

void KeepApartFromOthers(PersonDcb& soldier) {
    const int32_t radius = soldier.bound_radius + (soldier.flags.Has(kParachuteOpen) ? kCanopyRadius : 0);
    for (const CollideRow& other : CollideSet.people.Rows()) {
        const int32_t reach = (radius + other.radius) * 3 / 10;
        const FixVec3 apart = soldier.loc.pos - other.pos;
        if (!math_WithinBox(apart, reach) || other.object == &soldier || soldier_IsDead(*other.object)) continue;

        const int32_t distance = math_FlatLength(apart);
        if (distance >= reach) continue;
        // On the very same spot each steps aside his own way.
        const int32_t away = distance > 0              ? math_Bearing(apart)
                             : other.object < &soldier ? soldier.loc.yaw
                                                       : soldier.loc.yaw + kHalfTurn;
        soldier.loc.pos += math_AlongYaw(away, (reach - distance) / 4);
    }
}

// After a ladder the local player's view comes level by itself.
void RecoverPitch(PersonDcb& soldier) {
    if (!soldier.flags2.Has(DcbFlag2::kPitchRecovery)) return;
    math_Ease(soldier.loc.pitch, soldier.target_pitch, 2, kPitchRecoveryRate);
    if (math_AngleBetween(soldier.loc.pitch, soldier.target_pitch) > 16) return;
    soldier.loc.pitch = std::exchange(soldier.target_pitch, 0);
    soldier.flags2.Clear(DcbFlag2::kPitchRecovery);
}

int32_t FindSupport(PersonDcb& soldier) {
    const FixVec3 pelvis = soldier.loc.pos;
    const int32_t just_above = (pelvis.z + 0x17FF) & ~0x17FF;  // 0x1800 is no power of two, on purpose
    const FixVec3 end = {pelvis.x, pelvis.y, just_above - kSupportDepth};
    const HullTrace below = objhull_SegmentTest({pelvis.x, pelvis.y, just_above}, soldier, end);
    const bool runs_over_him = below.object && DrivesOver(*below.object, soldier);
    soldier.parent = runs_over_him ? nullptr : below.object;
    if (runs_over_him) return polytrn_GetHeightInterp(pelvis.x, pelvis.y);

    // A line that starts under the ground misses it, and he would fall for ever.
    const bool met_nothing = !below.object && below.point == end;
    return met_nothing && !soldier.flags.Has(kIndoors) ? polytrn_GetHeightInterp(pelvis.x, pelvis.y) : below.point.z;
}

}  // namespace

Footing soldier_GroundContact(PersonDcb& soldier, const AnimMotion& motion) {
    const bool local = player_IsLocal(soldier);
    if (local) RecoverPitch(soldier);
    // A player who rests is spared hazards only: he leans, turns and looks down, and his head would be in a wall.
    const bool rests = Rests(soldier);
    if (rests && !soldier.flags.Has(kPlayer)) {
        soldier.loc.pos.z -= 2 * soldier.vel.z;  // gravity is undone
        soldier.vel.z = 0;
        return {};
    }

    Contacts contacts = {.soldier = soldier,
                         .held = soldier_IsRiding(soldier) || soldier.flags.Has(kOnGuard),
                         .was_climbing = soldier.flags.Has(kOnLadder),
                         .rests = rests};
    soldier.flags.Clear({kInVehicleBay, kOnLadder, kInArmoury});
    soldier.flags2.Clear(DcbFlag2::kOnServiceFace);

    contacts.spheres = BodySpheres(soldier, motion, contacts.was_climbing);
    MeetPartners(contacts);
    NoteRooms(soldier, contacts.rooms);
    if (contacts.push != FixVec3{}) {
        PushOnceMore(contacts);
        GiveWay(soldier, contacts.push);
    }
    if (contacts.pusher) soldier_MeetVehicle(*contacts.pusher, soldier);
    if (!contacts.touched && !contacts.held && MindsOthers(soldier)) KeepApartFromOthers(soldier);
    if (contacts.was_climbing && !contacts.ladder && soldier.flags.Has(kPlayer) && !soldier_IsDead(soldier)) {
        player_LeaveLadderAtItsEnd(soldier);
    }

    const int32_t support = FindSupport(soldier);
    soldier.cover = polytrn_GetFoliageByte(soldier.loc.pos.x, soldier.loc.pos.y) ? kInTallFoliage : 0;
    return {soldier.loc.pos.z - motion.h - support, contacts.ladder};
}
