// code/objects/carrying.cpp
#include "code/objects/carrying.h"

#include <utility>

#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "characters/ground.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/geometry.h"
#include "effects/scars.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "server/settings.h"
#include "weapons/collide.h"
#include "weapons/line_of_sight.h"

namespace {

// Moves a thing between the world and a carrier's hands by way of two pointers, `holder` on the
// thing and `carried` on the carrier, with kHidden marking it as taken. Picking up sets the three
// together and dropping undoes them, then lets the thing fall from the carrier's position. A
// separate path takes an object back to the home in its placement record. Each path ends in
// Announce, which sends something only on the host.
constexpr int32_t kFlagItemIds[] = {4091, 4093, 4095};
constexpr int32_t kLeastFlagTicks = 5, kUsualFlagTicks = 210;

constexpr int32_t kNearHome = 2 * kFixOne;
constexpr int32_t kDropHeight = kFixOne / 4;
constexpr int32_t kTossSpeed = 1024;  // upwards, for one who looks straight up
constexpr uint8_t kDroppedBounces = 16;

void Announce(const DCB& thing) {
    if (NetGame.IsNetworkHost()) server_SendDestroyed(thing);
}

void PutAtHome(DCB& object, const PlacementRec& record) {
    object.loc.pos = record.home;
    object.loc.yaw = record.home_yaw;
    object.mat = dcb_BuildMatrix(object);
    // The line runs from 10 units below home to half a unit above it, so the parent becomes what
    // is found under the object there.
    object.parent =
        los_NearestHit(record.home - FixVec3{0, 0, 10 * kFixOne}, record.home + FixVec3{0, 0, kFixOne / 2}, &object);
}

}  // namespace

bool dcb_IsGameFlag(const DCB& object) {
    return object.def && std::ranges::count(kFlagItemIds, object.def->type_id) != 0;
}

bool dcb_MayBeCarried(const DCB& object) {
    return dcb_IsGameFlag(object) || (object.def && object.def->attrib.Has(ItemAttrib::kTakeable));
}

// A setting below 5 is replaced, not raised to the least: 4 gives 210 ticks, while 5 stays 5.
int32_t dcb_FlagReturnTicks() {
    return ServerSettings.mp_flagreturntime < kLeastFlagTicks ? kUsualFlagTicks : ServerSettings.mp_flagreturntime;
}

void dcb_PickUp(DCB& thing, DCB& carrier) {
    if (!thing.def) return;
    carrier.carried = &thing;
    thing.holder = &carrier;
    thing.parent = nullptr;
    thing.flags.Set(DcbFlag::kHidden);
    scar_RemoveObject(thing);
    if (!dcb_IsGameFlag(thing)) {
        sfx_Play3DFull(&carrier, sfx_NamedSound("SPGOAL_PU"), carrier.loc.pos);
        return Announce(thing);
    }

    // A flag that was dropped before may still have item_FallStep from dcb_DropCarried, so its
    // item's own routine is put back.
    thing.move_fn = thing.def->move_fn;
    server_NotifyGoalEvent(carrier, thing);
    if (NetGame.IsNetworkHost()) thing.flag_ticks = dcb_FlagReturnTicks();
    Announce(thing);
}

void dcb_TryPickUp(DCB& thing, DCB& carrier) {
    if (!thing.flags.Has(DcbFlag::kHidden) && !NetGame.IsClient()) dcb_PickUp(thing, carrier);
}

void dcb_DropCarried(DCB& carrier) {
    if (!carrier.carried) return;
    DCB& thing = *std::exchange(carrier.carried, nullptr);
    thing.holder = nullptr;
    thing.flags.Clear(DcbFlag::kHidden);
    // The thing may have been taken somewhere else, so its indoor state and interior come from the
    // carrier, whose place it now shares.
    thing.flags.SetIf(carrier.flags.Has(DcbFlag::kIndoors), DcbFlag::kIndoors);
    thing.interior_refs = carrier.interior_refs;

    thing.loc.pos = carrier.loc.pos + FixVec3{0, 0, kDropHeight};
    thing.loc.yaw = carrier.loc.yaw + kQuarterTurn;
    // The sine of his pitch scales the toss: looking level gives 0, 30 degrees up about 512, and
    // looking down a downward speed.
    thing.vel = {0, 0, math_MulRot(math_SinCos(carrier.loc.pitch).sin, kTossSpeed)};
    thing.bounces = kDroppedBounces;
    thing.move_fn = item_FallStep;
    dcb_UpdateWorldMatrix(thing);
    collide_ResolveObject(thing);

    if (thing.def) sfx_Play3DFar(carrier.loc.pos, thing.def->sounds.death.set, &thing);
    Announce(thing);
}

bool dcb_ReturnToPlacement(DCB& object) {
    const PlacementRec* record = object.placement_rec;
    if (!record || (object.loc.pos == record->home && object.loc.yaw == record->home_yaw)) return false;

    const FixVec3 away = object.loc.pos - record->home;
    // Flat distance and height are tested apart, so 1.5 units off in both still counts as near. A
    // near object is not moved, but it is still resolved against its surroundings and announced.
    const bool has_strayed = math_FlatLength(away) >= kNearHome || math_Abs(away.z) >= kNearHome;
    if (has_strayed) PutAtHome(object, *record);
    collide_ResolveObject(object);
    Announce(object);
    return has_strayed;
}
