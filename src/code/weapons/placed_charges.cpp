// code/weapons/placed_charges.cpp
#include "code/weapons/placed_charges.h"

#include "code/ammo/ammodef.h"
#include "code/classes/movers.h"
#include "code/dcb_pool.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "mission/areas.h"
#include "mission/create_object.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

// Every ordinary object has the ammunition 0, and so has a charge that "ammo.def" lacks.
bool IsAmmo(const DCB& object, int ammo_index) { return ammo_index != 0 && object.ammo_type == ammo_index; }

void Settle(DCB& charge) { charge.move_fn = charge.parent ? move_FollowLink : nullptr; }

// The message has type ids; here they are indexes into ItemDef, and 0 for one that is unknown.
struct Announcement {
    int plain_item;
    DCB* thrower;
    int friends_item, foes_item;
    DcbHandle handle;
    DCB* parent;
    Placement loc;

    bool IsAbout(const RoundSlot& round) const {
        if (!round.def || round.type_index <= 0 || !rounds_IsActive(round)) return false;
        return round.type_index == friends_item || (round.type_index == foes_item && round.holder == thrower);
    }

    int ItemAsSeenHere() const {
        if (!thrower || !LocalPlayer.dcb || friends_item == 0 || foes_item == 0) return plain_item;
        const bool is_friend =
            thrower == LocalPlayer.dcb || (NetGame.HasSides() && thrower->team == LocalPlayer.dcb->team);
        return is_friend ? friends_item : foes_item;
    }
};

DCB* LiveObject(DcbHandle handle) {
    DCB* object = dcb_FromHandle(handle);
    return object && object->type_index != 0 ? object : nullptr;
}

Announcement Read(ByteReader& in) {
    const auto item = [&] { return item_IndexById(in.U16()); };
    const auto object = [&] { return LiveObject(in.U16()); };
    const auto angle = [&] { return in.U16() << 16; };
    return {item(),
            object(),
            item(),
            item(),
            in.U16(),
            object(),
            {{in.I32(), in.I32(), in.I32()}, angle(), angle(), angle()}};
}

void MakeFromItem(DCB& charge, int item_index) {
    if (item_index == 0) return;
    dcb_EnableItemType(item_index);
    charge.type_index = item_index;
    item_ApplyToObject(charge);
    dcb_InitFromDef(charge);
    charge.ai_fn = charge.def->ai.think;  // the host says when it goes off
    charge.think_timer = 0;
    charge.ammo_flags = AmmoFlag::kNoAge;
}

}  // namespace

bool objwpn_IsPlacedCharge(const DCB& object) {
    if (object.def && object.def->attrib.HasAny({ItemAttrib::kPlayerControl, ItemAttrib::kEWeap})) return false;
    return IsAmmo(object, SpecialAmmo.satchel) || IsAmmo(object, SpecialAmmo.claymore) ||
           IsAmmo(object, SpecialAmmo.vehicle_mine);
}

bool objwpn_SatchelInBox(int area_index) {
    if (area_index < 0 || area_index >= std::ssize(mission_Areas())) return false;
    for (const VehicleDcb& object : dcb_Vehicles()) {
        if (IsAmmo(object, SpecialAmmo.satchel) && mission_Areas()[area_index].Holds(object.loc.pos)) return true;
    }
    return false;
}

void objwpn_DetonateSatchels(const DCB& owner) {
    for (VehicleDcb& object : dcb_Vehicles()) {
        if (object.holder == &owner && IsAmmo(object, SpecialAmmo.satchel)) object.hit_points = -1;
    }
}

void objwpn_RemovePlacedCharges(const DCB& owner) {
    if (!NetGame.is_host) return;
    for (VehicleDcb& object : dcb_Vehicles()) {
        if (object.holder == &owner && objwpn_IsPlacedCharge(object)) server_RemoveObject(&object);
    }
}

void objwpn_CopyObject(DCB& round, DCB& object) {
    if (round.def) {
        dcb_CopyCommonPart(round, object);
        dcb_InitFromDef(object);
    }
    round.ammo_flags.Clear(AmmoFlag::kNoAge);
    round.think_timer = 1;
    Settle(object);
}

void dcb_ClientCreateFromMsg(ByteSpan body) {
    ByteReader in(body);
    Announcement told = Read(in);
    // A charge lies among the moving things. Any other slot may be a soldier's, or one of the mission's own.
    if (!in.Ok() || dcb_PoolIndexOf(dcb_FromHandle(told.handle), PoolId::kVehicles) < 0) return;

    DCB& charge = *dcb_ClaimHandle(told.handle);
    if (charge.type_index != 0) dcb_Free(&charge);
    dcb_BlankRecord(charge);
    if (told.parent && told.parent->type_index == 0) told.parent = nullptr;

    for (RoundSlot& round : rounds_GetTable()) {
        if (!told.IsAbout(round)) continue;
        round.parent = told.parent;
        objwpn_CopyObject(round, charge);
    }
    if (charge.type_index == 0) MakeFromItem(charge, told.ItemAsSeenHere());
    if (charge.type_index == 0) return;

    charge.holder = told.thrower;
    charge.parent = told.parent;
    charge.loc = charge.prev_loc = told.loc;
    charge.mat = dcb_BuildMatrix(charge);
    charge.vel = {};
    Settle(charge);
}
