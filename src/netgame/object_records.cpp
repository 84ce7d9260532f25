// netgame/object_records.cpp
#include "netgame/object_records.h"

#include <algorithm>

#include "ai/ai_record.h"
#include "characters/animation/anim_map.h"
#include "code/avatars/avatars.h"
#include "code/avatars/charattr.h"
#include "code/classes/anim_states.h"
#include "code/dcb_pool.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "code/weapons/weapondef.h"
#include "mission/areas.h"
#include "mission/create_object.h"
#include "mission/object_record.h"
#include "mission/placement_rec.h"
#include "netgame/capture_progress.h"
#include "netgame/net_game.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/goals.h"

namespace {

// These are worked out by each machine for itself.
constexpr FlagSet<DcbFlag> kOwnFlags = {DcbFlag::kStatic, DcbFlag::kSeatChangeAsked};

// The host alone decides these. The low byte of soldiers and vehicles is in their own state, and whether something is
// destroyed is told as an event, which everybody sees.
constexpr FlagSet<DcbFlag> kLastingFlags = {DcbFlag::kIndestructible, DcbFlag::kNoTarget, DcbFlag::kDisabled,
                                            DcbFlag::kNoShadow};
constexpr FlagSet<DcbFlag> kFlagsOfThings = {DcbFlag::kHidden, DcbFlag::kHoldsHeight};
constexpr FlagSet<DcbFlag2> kLastingFlags2 = {DcbFlag2::kBodyArmour, DcbFlag2::kHasParachute, DcbFlag2::kNoRadar};

bool HasOwnState(const DCB& object) { return object.def && object.def->ai.net; }

FlagSet<DcbFlag> LastingFlagsOf(const DCB& object) {
    FlagSet<DcbFlag> flags = kLastingFlags;
    if (!HasOwnState(object)) flags.Set(kFlagsOfThings);
    return flags;
}

template <class Flag>
void Replace(FlagSet<Flag>& flags, FlagSet<Flag> which, FlagSet<Flag> by) {
    flags = FlagSet<Flag>::FromBits((flags.Bits() & ~which.Bits()) | (by.Bits() & which.Bits()));
}

template <class Flag>
FlagSet<Flag> Only(FlagSet<Flag> flags, FlagSet<Flag> which) {
    return FlagSet<Flag>::FromBits(flags.Bits() & which.Bits());
}

ObjectTraits TraitsOf(const DCB& object) {
    ObjectTraits traits = {.flags = object.flags,
                           .flags2 = object.flags2,
                           .orders = FlagSet<PlacementFlag>::FromBits(placement_RecordFlags(object.placement_rec)),
                           .hit_points = object.hit_points,
                           .team = object.team,
                           .home_team = object.home_team,
                           .own_scale = object.own_scale,
                           .hit_parts = object.hit_parts,
                           .hidden_parts = object.hidden_parts,
                           .name = object.name};
    if (const PersonDcb* soldier = AsPerson(&object)) traits.carried_weight = soldier->carried_weight;
    if (object.ai) {
        // A client's turret is on its way to where the host's was last.
        const Placement& turret = NetGame.is_host ? object.ai->turret_place : object.ai->turret_place2;
        traits.turret = static_cast<uint8_t>((turret.yaw + 0x800000) >> 24);
    }
    for (size_t i = 0; object.ai && i < object.ai->attachments.size(); ++i) {
        const AiAttachment& part = object.ai->attachments[i];
        const bool out = part.direction != 0 ? part.direction == 1 : part.position != 0;
        traits.parts_out |= static_cast<uint8_t>(out << i);
        traits.part_rates[i] = part.rate;
    }
    return traits;
}

// Each machine moves them by itself, and stops them at their ends.
void MoveAttachments(AiRecord& ai, const ObjectTraits& traits) {
    for (size_t i = 0; i < ai.attachments.size(); ++i) {
        AiAttachment& part = ai.attachments[i];
        const bool out = traits.parts_out >> i & 1;
        part.rate = traits.part_rates[i];
        part.direction = part.position == (out ? kFixOne : 0) ? 0 : out ? 1 : -1;
    }
}

DCB* AtHandle(DcbHandle handle) {
    DCB* object = dcb_FromHandle(handle);
    return object && object->type_index != 0 ? object : nullptr;
}

// A ring of carriers would never be walked to its end.
bool LeadsTo(const DCB* carrier, const DCB& object) {
    constexpr int kLongestChain = 8;
    for (int links = 0; carrier; carrier = carrier->parent) {
        if (carrier == &object || ++links > kLongestChain) return true;
    }
    return false;
}

void DescribeThing(const VehicleDcb& thing, ObjectRecord& record) {
    if (thing.placement_rec) record.ai_name = thing.placement_rec->ai_name;
    record.riders = thing.seat_riders;
    record.gun_yaw = thing.gun_yaw;
    record.gun_pitch = thing.gun_pitch;
    record.mount_index = thing.mount_index;
    record.weapon_index = thing.weapon_index;
    record.gun_rounds = thing.gun_reserve;
    record.break_state = static_cast<uint8_t>(thing.break_state);
    record.lift_state = static_cast<int8_t>(thing.lift_state);
    record.lift_height = thing.lift_height;
    for (int door = 0; const AnimState* slot = animstate_OfDoor(thing, door); ++door) {
        if (slot->object != &thing || !record.doors.Add({static_cast<uint8_t>(slot->state), slot->position})) break;
    }
}

void TakeIdentity(DCB& object, const ObjectRecord& record) {
    object.loc = object.prev_loc = {record.pos, record.yaw, record.pitch, record.roll};
    object.flags = record.traits.flags;
    object.flags.Clear(kOwnFlags);
    object.flags2 = record.traits.flags2;
    object.hit_points = record.traits.hit_points;
    object.team = record.traits.team;
    object.home_team = record.traits.home_team;
    object.player_no = record.player_no;
    object.capture = record.capture;
    object.zone_radius = record.zone_radius;
    object.own_scale = record.traits.own_scale;
    object.hit_parts = record.traits.hit_parts;
    object.hidden_parts = record.traits.hidden_parts;
    object.name = record.traits.name;
    if (object.placement_rec) object.placement_rec->flags = record.traits.orders;
    // The other may not have come yet: its slot does not change.
    object.parent = dcb_FromHandle(record.parent);
    object.holder = dcb_FromHandle(record.holder);
    if (LeadsTo(object.parent, object)) object.parent = nullptr;
}

void TakeLooks(PersonDcb& soldier, const ObjectRecord& record) {
    soldier.char_class = std::min<uint8_t>(record.char_class, kClassEngineer);
    soldier.loadout = record.voice;
    soldier.avatar = record.avatar;
    if (soldier.flags.Has(DcbFlag::kPlayer)) soldier.combo = combo_Resolve(soldier.player_no, soldier.avatar);
}

void TakePerson(PersonDcb& soldier, const ObjectRecord& record) {
    soldier.net_id = record.net_id;
    soldier.weapon_index = record.weapon_index;
    soldier.carried_weight = record.traits.carried_weight;
    if (!soldier.placement_rec && dcb_AllocPlacementRecord(soldier))
        soldier.placement_rec->flags = record.traits.orders;
    TakeLooks(soldier, record);
}

void TakeThing(VehicleDcb& thing, const ObjectRecord& record) {
    if (thing.placement_rec) thing.placement_rec->ai_name = record.ai_name;
    thing.seat_riders = record.riders;
    thing.gun_yaw = record.gun_yaw;
    thing.gun_pitch = record.gun_pitch;
    thing.mount_index = record.mount_index;
    thing.weapon_index = record.weapon_index;
    thing.gun_reserve = record.gun_rounds;
    thing.break_state = record.break_state;
    thing.lift_state = thing.lift_prev = record.lift_state;
    thing.lift_height = record.lift_height;
    for (int door = 0; door < record.doors.count; ++door) {
        AnimState* slot = animstate_OfDoor(thing, door);
        if (!slot || slot->object != &thing) break;
        slot->state = record.doors.items[door].state <= static_cast<uint8_t>(PartState::kClosing)
                          ? PartState{record.doors.items[door].state}
                          : PartState::kClosed;
        slot->position = std::clamp(record.doors.items[door].position, 0, kPartFullyOpen);
    }
}

void TakeMarker(DCB& marker, const ObjectRecord& record) {
    marker.marker_key = record.marker_key;
    marker.target_key = record.target_key;
    marker.name_no = record.name_no;
    marker.location = std::clamp(record.location, 0, kMaxLocations - 1);
    marker.bound_radius = record.bound_radius;
    marker.state_timer = record.wait;
    marker.marker_mode = record.marker_mode;
    marker.goal_claim = record.goal_event;
    marker.goal_teams = record.goal_teams;
    marker.goal_chain = record.goal_chain;
    marker.effect_name = record.effect_name;
}

void Complete(DCB& object, const ObjectRecord& record) {
    dcb_EnableItemType(object.type_index);
    mission_BindToItem(object);
    // A weapon that lies about.
    if (const WeaponDef* weapon = object.graphic ? nullptr : wpn_GetRecord(object.weapon_index))
        object.graphic = weapon->third_person_model;
    object.destroy_delay = object.def->destroy_timing[0];
    PersonDcb* person = AsPerson(&object);
    if (person) anim_SetUpFromItem(*person);
    dcb_InitFromDef(object);
    mission_RunInitRoutine(object);
    object.flags = record.traits.flags;
    object.hit_points = record.traits.hit_points;
    if (object.ai) MoveAttachments(*object.ai, record.traits);
    if (object.ai) object.ai->turret_place2.yaw = record.traits.turret << 24;
    collide_GatherObjects();
    collide_GatherPairs();
}

}  // namespace

ObjectRecord net_DescribeObject(const DCB& object) {
    ObjectRecord record = {.handle = dcb_GetHandle(&object),
                           .type_id = static_cast<uint16_t>(object.def->type_id),
                           .pos = object.loc.pos,
                           .yaw = object.loc.yaw,
                           .pitch = object.loc.pitch,
                           .roll = object.loc.roll,
                           .traits = TraitsOf(object),
                           .group = object.mission_group,
                           .ssn = object.ssn,
                           .parent = dcb_GetHandle(object.parent),
                           .holder = dcb_GetHandle(object.holder),
                           .player_no = object.player_no,
                           .gun_group = object.gun_group,
                           .objective_no = object.objective_no,
                           .budget = object.budget,
                           .zone_radius = object.zone_radius,
                           .capture = object.capture};
    if (const PersonDcb* soldier = AsPerson(&object)) {
        record.net_id = soldier->net_id;
        record.char_class = static_cast<uint8_t>(soldier->char_class);
        record.voice = soldier->loadout;
        record.weapon_index = soldier->weapon_index;
        record.avatar = soldier->avatar;
    } else if (const VehicleDcb* thing = AsVehicle(&object)) {
        DescribeThing(*thing, record);
    } else {
        record.marker_key = object.marker_key;
        record.target_key = object.target_key;
        record.name_no = object.name_no;
        record.location = object.location;
        record.bound_radius = object.bound_radius;
        record.wait = object.state_timer;
        record.marker_mode = object.marker_mode;
        record.goal_event = object.goal_claim;
        record.goal_teams = object.goal_teams;
        record.goal_chain = object.goal_chain;
        record.effect_name = object.effect_name;
    }
    return record;
}

DCB* net_PlaceObject(const ObjectRecord& record) {
    if (DCB* former = AtHandle(record.handle)) dcb_Free(former);
    DCB* slot = dcb_ClaimHandle(record.handle);
    const MissionObjectRec placed = {.type_id = record.type_id,
                                     .ssn = record.ssn,
                                     .team = static_cast<uint8_t>(record.traits.team),
                                     .group = static_cast<int8_t>(record.group),
                                     .gun_group = record.gun_group,
                                     .objective_no = record.objective_no,
                                     .budget = record.budget};
    if (!slot || !mission_CreateObject(*slot, placed, nullptr)) return nullptr;

    slot->mission_group = record.group;
    TakeIdentity(*slot, record);
    if (PersonDcb* soldier = AsPerson(slot)) {
        TakePerson(*soldier, record);
    } else if (VehicleDcb* thing = AsVehicle(slot)) {
        TakeThing(*thing, record);
    } else {
        TakeMarker(*slot, record);
    }
    return slot;
}

void net_AddObject(const ObjectRecord& record) {
    // He was told of it and asked for it at the same time, or a player has gone over to a side where he looks
    // otherwise.
    DCB* known = AtHandle(record.handle);
    if (known && net_IsSameObject(*known, record.type_id) && known->net_id == record.net_id &&
        known->ssn == record.ssn) {
        if (PersonDcb* soldier = AsPerson(known)) TakeLooks(*soldier, record);
        return;
    }
    DCB* object = net_PlaceObject(record);
    if (!object) return;
    Complete(*object, record);
    const bool own = object->flags.Has(DcbFlag::kPlayer) && object->net_id == net_GetLocalConnectionId();
    if (own) player_initPlayer();
}

bool net_IsSameObject(const DCB& object, uint16_t type_id) {
    if (object.type_index == 0 || !object.def) return false;
    return object.def->type_id == type_id ||
           (object.flags.Has(DcbFlag::kPlayer) && ItemDef[item_IndexById(type_id)].ai.net == object.def->ai.net);
}

ObjectTraits net_LastingTraits(const DCB& object) {
    ObjectTraits traits = TraitsOf(object);
    const bool player = object.flags.Has(DcbFlag::kPlayer), person = dcb_IsPerson(object);
    traits.flags = player ? FlagSet<DcbFlag>{} : Only(traits.flags, LastingFlagsOf(object));
    traits.flags2 = Only(traits.flags2, kLastingFlags2);
    if (player || !person || object.flags.Has(DcbFlag::kDead)) traits.hit_points = 0;
    if (player) {  // a player's own message has these
        traits.team = traits.home_team = 0;
        traits.name = "";
    }
    if (!person) traits.hit_parts = 0;
    if (HasOwnState(object)) traits.hidden_parts = 0;
    return traits;
}

void net_TakeTraits(DCB& object, const ChangedTraits& changed) {
    const ObjectTraits before = TraitsOf(object);
    ObjectTraits now = before, told = changed.traits;
    const auto take = [&]<size_t... kPart>(std::index_sequence<kPart...>) {
        ((changed.which >> kPart & 1 ? void(std::get<kPart>(now.Parts()) = std::get<kPart>(told.Parts())) : void()),
         ...);
    };
    take(std::make_index_sequence<kObjectTraits>());

    const bool was_hidden = object.flags.Has(DcbFlag::kHidden);
    Replace(object.flags, LastingFlagsOf(object), now.flags);
    Replace(object.flags2, kLastingFlags2, now.flags2);
    if (object.placement_rec) object.placement_rec->flags = now.orders;
    if (object.hit_points > 0 && now.hit_points > 0) object.hit_points = now.hit_points;
    object.home_team = now.home_team;
    object.own_scale = now.own_scale;
    object.hit_parts = now.hit_parts;
    object.hidden_parts = now.hidden_parts;
    object.name = now.name;
    if (PersonDcb* soldier = AsPerson(&object)) soldier->carried_weight = now.carried_weight;
    if (object.ai && (now.parts_out != before.parts_out || now.part_rates != before.part_rates))
        MoveAttachments(*object.ai, now);
    // One that somebody's gun turns follows that in every tick.
    if (object.ai && now.turret != before.turret) object.ai->turret_place2.yaw = now.turret << 24;
    if (now.team != before.team && object.def->attrib.Has(ItemAttrib::kChangeTeam)) obj_TakeOver(object, now.team);
    object.team = now.team;
    dcb_UpdateWorldMatrix(object);
    if (object.flags.Has(DcbFlag::kHidden) != was_hidden) collide_GatherObjects();
}
