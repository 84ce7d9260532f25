// vehicles/body/probes.cpp
#include "vehicles/body/probes.h"

#include "ai/ai_record.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "session/session.h"
#include "terrain/query.h"

namespace {

constexpr int32_t kFaintPush = 128;  // a shorter one has no direction to speak of

// Cosines, 10.22: the steeper a face, the smaller its own.
struct SlopeLimits {
    int32_t slip, wall;

    Slope Of(int64_t uprightness) const {
        if (uprightness < wall) return Slope::kWall;
        if (uprightness < (wall + slip) >> 1) return Slope::kSteep;
        return uprightness < slip ? Slope::kSlippery : Slope::kGentle;
    }
};

// One sphere's share of the answer.
struct Probe {
    const HullSphere& sphere;
    int index;
    const SlopeLimits& limits;
    ProbeContacts& contacts;

    FixVec3& Push() const { return contacts.push[index]; }

    void Meet(Slope slope, FixVec3 into, int shift) const {
        contacts.slope = std::max(contacts.slope, slope);
        Push() -= {into.x >> shift, into.y >> shift, 0};
    }
};

int32_t Quotient(int64_t dividend, int64_t divisor) {
    return divisor != 0 ? static_cast<int32_t>(std::clamp<int64_t>(dividend / divisor, -kLongestLength, kLongestLength))
                        : 0;
}

// A sphere that is clear of the ground below it may still reach into a bank at its side.
bool ReachesBank(int32_t& reach, int32_t clearance, int32_t radius, int32_t rise) {
    const int32_t gap = Quotient(int64_t{clearance} * -2 * radius, rise);
    if (math_Abs(gap) >= math_Abs(reach)) return false;
    reach += gap;
    return true;
}

void TouchGround(const Probe& probe, bool is_wheel) {
    const auto [x, y, z] = probe.sphere.centre;
    const int32_t r = std::max(probe.sphere.radius, 0);
    const int32_t west = polytrn_GetHeightInterp(x - r, y), east = polytrn_GetHeightInterp(x + r, y);
    const int32_t south = polytrn_GetHeightInterp(x, y - r), north = polytrn_GetHeightInterp(x, y + r);
    const int32_t above = z - (west >> 2) - (east >> 2) - (south >> 2) - (north >> 2);

    // From the centre to where it meets the ground's plane; then z becomes the clearance there.
    const int32_t length = math_Length(east - west, north - south, 2.0 * r);
    FixVec3 reach = {Quotient(int64_t{r} * (east - west), length), Quotient(int64_t{r} * (north - south), length),
                     Quotient(int64_t{r} * -2 * r, length) + above};
    probe.contacts.clearance[probe.index] = std::max(reach.z, 0);
    if (!is_wheel && z > std::max({west, east, south, north}) + r) return;
    if (reach.z >= 0) {
        const bool along_x = ReachesBank(reach.x, reach.z, r, east - west);
        if (!ReachesBank(reach.y, reach.z, r, north - south) && !along_x) return;
        reach.z = 0;
    }

    probe.Push().z -= reach.z;
    const int32_t lever = math_Length(reach.x, reach.y, reach.z - above);
    const Slope slope = lever != 0 ? probe.limits.Of(int64_t{above - reach.z} * kRotOne / lever) : Slope::kGentle;
    if (slope != Slope::kGentle) probe.Meet(slope, reach, slope == Slope::kWall ? 0 : slope == Slope::kSteep ? 2 : 3);
}

// What is not pushed back sideways is climbed.
void Climb(const Probe& probe, FixVec3 into, int64_t x, int64_t y) {
    if (into.z == 0 || (math_Abs(into.x) + math_Abs(into.y)) >> 3 >= math_Abs(into.z)) return;
    const int64_t z = into.z;
    probe.Push().z -= Quotient(x * x + z * z, z) + Quotient(y * y + z * z, z);
}

void TouchHull(const Probe& probe, const DCB& vehicle, DCB& partner, FixVec3 into, bool always_a_wall) {
    const int32_t length = math_Length(into);
    const Slope slope = probe.limits.Of(length <= kFaintPush ? kRotOne : int64_t{math_Abs(into.z)} * kRotOne / length);
    const bool pulls_outward = math_Dot({into.x, into.y, 0}, probe.sphere.centre - vehicle.loc.pos) < 0;
    probe.Push().z -= into.z;

    if (pulls_outward) {
        Climb(probe, into, into.x, into.y);
    } else if (slope == Slope::kWall || into.z > 0 || always_a_wall) {
        probe.Meet(Slope::kWall, into, 0);
        probe.contacts.obstacle = &partner;
        if (slope == Slope::kWall) probe.contacts.at_wall |= 1u << probe.index;
    } else if (slope == Slope::kSteep) {
        probe.Meet(slope, into, 1);
        Climb(probe, into, into.x >> 1, into.y >> 1);
    } else if (slope == Slope::kSlippery) {
        probe.Meet(slope, into, 2);
        Climb(probe, into, into.x - (into.x >> 2), into.y - (into.y >> 2));
    } else {
        Climb(probe, into, into.x, into.y);
    }
}

bool IsDrivable(const DCB* object) {
    return object && object->def && object->def->attrib.Has(ItemAttrib::kPlayerControl);
}

bool RidesOn(const DCB& other, const DCB& vehicle) {
    return &other == &vehicle || other.parent == &vehicle || (other.parent && other.parent->parent == &vehicle);
}

// A gun stands for the vehicle that it is mounted on.
DCB& WholeOf(DCB& part) {
    return part.def->attrib.Has(ItemAttrib::kEWeap) && !IsDrivable(&part) && IsDrivable(part.parent) ? *part.parent
                                                                                                     : part;
}

// Too light to stop it.
bool GivesWay(const DCB& other, const DCB& vehicle) {
    return int64_t{other.def->physics.mass} * 2 < vehicle.def->physics.mass ||
           vehicle.bound_radius > int64_t{other.bound_radius} * 2;
}

void Wake(DCB& object) {
    object.flags.Set(DcbFlag::kKeptAwake);
    if (VehicleDcb* vehicle = AsVehicle(&object); vehicle && dcb_IsVehicle(object))
        vehicle->active_tick = static_cast<int32_t>(gameTick);
}

}  // namespace

ProbeContacts aiveh_ProbeContacts(VehicleDcb& vehicle, std::span<const HullSphere> spheres, size_t wheels) {
    const ItemDefS& item = *vehicle.def;
    const SlopeLimits limits = {math_SinCos(item.physics.slip_slope).cos, math_SinCos(item.physics.max_slope).cos};
    ProbeContacts contacts;
    const auto probe = [&](size_t i) { return Probe{spheres[i], static_cast<int>(i), limits, contacts}; };
    for (size_t i = 0; i < spheres.size() && !vehicle.flags.Has(DcbFlag::kIndoors); ++i)
        TouchGround(probe(i), i < wheels);

    FlagSet<ContactMode> mode = ContactMode::kVehicle;
    mode.SetIf(item.attrib2.Has(ItemAttrib2::kUseVK), ContactMode::kHeavyVehicle);
    vehicle.flags2.Clear(DcbFlag2::kOnServiceFace);
    for (DCB* partner : collide_Partners(vehicle)) {
        if (!partner->def || RidesOn(*partner, vehicle)) continue;
        DCB& whole = WholeOf(*partner);
        if (IsDrivable(&whole) && GivesWay(*partner, vehicle)) {
            Wake(*partner);  // its own probes push it aside; a wreck has none and is driven through, on purpose
            continue;
        }
        const bool stands_against_it = vehicle.ai && vehicle.ai->want_speed == 0 && aiveh_IsLighter(&whole, vehicle);
        for (size_t i = 0; i < spheres.size(); ++i) {
            const HullContact contact = collide_HullContact(vehicle, spheres.subspan(i, 1), whole, mode);
            if (contact.flags.Has(Contact::kServiceFace)) vehicle.flags2.Set(DcbFlag2::kOnServiceFace);
            if (!contact.touched || whole.def->attrib.Has(ItemAttrib::kMovecb)) continue;
            if (vehicle.speed != 0 && IsDrivable(&whole)) Wake(whole);  // else it rests askew, as it was pushed
            TouchHull(probe(i), vehicle, *partner, contact.push, stands_against_it);
        }
    }
    return contacts;
}

bool aiveh_IsLighter(const DCB* other, const DCB& vehicle) {
    return IsDrivable(other) && other->def->physics.mass < int64_t{vehicle.def->physics.mass} * 2 &&
           other->bound_radius < int64_t{vehicle.bound_radius} * 2;
}
