// loop/saves/saved_object.cpp
#include "loop/saves/saved_object.h"

#include <algorithm>

#include "ai/ai_record.h"
#include "ai/saved_record.h"
#include "characters/animation/actions.h"
#include "characters/animation/anim_map.h"
#include "characters/ground.h"
#include "characters/model_points.h"
#include "characters/soldier.h"
#include "code/ammo/ammodef.h"
#include "code/classes/movers.h"
#include "code/classes/structures.h"
#include "code/classes/tower.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "code/objects/search.h"
#include "code/saved_fields.h"
#include "code/seats/gunner.h"
#include "code/seats/seats.h"
#include "code/weapons/gun_groups.h"
#include "code/weapons/mounted_weapon.h"
#include "core/files/crc32.h"
#include "effects/effect_instance.h"
#include "mission/create_object.h"
#include "mission/placement_rec.h"
#include "session/session.h"
#include "vehicles/body/noises.h"
#include "vehicles/crew.h"
#include "vehicles/wreck.h"
#include "weapons/collide.h"

namespace {

// An object whose handle stands in the record without being a link.
struct Identity {
    int32_t type_index = 0, removed = 0;
    uint32_t handle = kNoHandle;
};

void LayoutIdentity(auto&& identity, auto& io) {
    io(0, identity.type_index);
    io(32, identity.handle);
    io(40, identity.removed);
}

constexpr size_t kWeaponAt = 196, kAmmoAt = 200;

void LayoutObject(auto& o, auto& io) {
    io(4, o.loc, o.flags);
    io(36, o.ssn);
    io(48, o.prev_loc, o.vel, o.spin, o.z_step);
    io(100, o.hit_points, o.ammo_class1);
    io(128, o.control_bits, o.hit_parts, o.hidden_parts, o.state_timer);
    io.Words(144, o.mission_group, o.team);
    io(152, o.seat);
    io(154, o.heat, o.radar);
    io(164, o.death_tick, o.destroy_delay);
    io(184, o.think_timer, o.destroy_state);
    io.Words(kWeaponAt, o.weapon_index);
    io(kAmmoAt, o.ammo_type, o.carried);
    io(216, o.controlled, o.holder, o.killer, o.parent, o.attached_to);
    io(1176, o.key_obj1, o.key_obj2, o.key_player1, o.key_player2);
}

void LayoutPerson(auto& p, auto& io) {
    io.Words(124, p.respawns);
    io(160, p.heading);
    io(192, p.anim_request);
}

void LayoutVehicle(auto& v, auto& io) { io(124, v.respawn_count); }

// Three words have a meaning of their own for each kind of thing.
void LayoutKind(auto& v, auto& io) {
    if (v.def->attrib.Has(ItemAttrib::kPowerup)) {
        io(172, v.pu_countdown, v.pu_respawns);
    } else if (v.def->type == ItemType::kVehicle) {
        io(172, v.speed, v.rotor_speed);
        if (v.ai) io(180, v.ai->lift_height);
    } else if (objwpn_IsMountedGun(v)) {
        io.Words(172, v.gun_slot.clip_rounds, v.gun_reserve);
    } else if (v.def->move_fn == move_Lift) {
        io(172, v.lift_state, v.lift_prev, v.lift_height);
    } else {
        io(172, v.break_state, v.break_damage);
    }
}

void LayoutOrders(auto& p, auto& io) {
    io(236, p.flags, p.lock_target, p.aim_error, p.aim_error_new, p.fire_interval, p.lock_on, p.respawn_time,
       p.tracer_count, p.sight_range, p.close_range, p.fire_range, p.skill, p.heading, p.alert);
    io(296, p.patrol, p.order);
    io(308, p.order_key, p.ai_name);
}

// A record names its item, its weapon and its ammunition by their places in the definition files, which others before
// them change. These names last. Where one is 0, as in older files, the place counts.
struct LastingNames {
    int32_t item = 0;    // its "id"
    int32_t weapon = 0;  // its "statid"
    uint32_t ammo = 0;   // a hash of its name
};

void Layout(auto&& names, auto& io) {
    io(44, names.item);
    io(116, names.weapon, names.ammo);
}

constexpr int32_t kLyingWeapon = -1;  // as the item: what the weapon is in the world, whose "id" follows from its place
constexpr int32_t kNoSuchItem = -1;   // as a place

LastingNames NamesOf(const DCB& object) {
    const int32_t type_id = ItemDef[object.type_index].type_id;
    const WeaponDef* weapon = wpn_GetRecord(object.weapon_index);
    LastingNames names;
    if (item_IndexById(type_id) == object.type_index) names.item = type_id;
    if (weapon) names.weapon = weapon->stat_id;
    if (names.weapon != 0 && names.item != 0 && names.item == weapon->pickup_type_id) names.item = kLyingWeapon;
    if (object.ammo_type > 0) names.ammo = sys_NameHash(ammo_GetDef(object.ammo_type).name);
    return names;
}

int AmmoNamed(uint32_t hash) {
    const auto found =
        std::ranges::find(ammo_Defs(), hash, [](const AMMODEF& ammo) { return sys_NameHash(ammo.name); });
    return found != ammo_Defs().end() ? static_cast<int>(found - ammo_Defs().begin()) : 0;
}

// Puts the places of today into the record.
void FindAgain(SavedObject& saved) {
    LastingNames names;
    SavedReader reader(saved.bytes);
    Layout(names, reader);
    SavedWriter writer(saved.bytes);
    const WeaponDef* weapon = names.weapon != 0 ? wpn_FindRecordByKey(names.weapon) : nullptr;
    if (names.weapon != 0) writer.Words(kWeaponAt, wpn_GetIndexOfRecord(weapon));
    if (names.ammo != 0) writer(kAmmoAt, AmmoNamed(names.ammo));
    if (names.item == 0) return;
    if (names.item == kLyingWeapon) names.item = weapon ? weapon->pickup_type_id : 0;
    const int item = names.item != 0 ? item_IndexById(names.item) : 0;
    writer(0, item != 0 ? item : kNoSuchItem);
}

constexpr size_t kConditionAt = 104;
constexpr int32_t kTicksOfFire = 45 * kTicksPerSecond;  // as the sample wrecks burn
constexpr size_t kMarkerShownAt = 1172;
constexpr size_t kMoveRoutineAt = 1188;
constexpr uint32_t kOwnMoveRoutine = 0xFFFF;  // its class's
constexpr int32_t kFileAge = 4;

// Orders to hold still, and what somebody wears. Old files know nothing of them, and newer ones more than that.
struct Condition {
    static constexpr FlagSet<DcbFlag2> kKept = {DcbFlag2::kHoldsStill, DcbFlag2::kBodyArmour, DcbFlag2::kHasParachute};

    int32_t age = 0;
    uint32_t flags = 0;
    int32_t carried_weight = 0;
};

// What later versions keep besides, where the record was empty.
void LayoutFurther(auto& object, auto& io) {
    if (auto* person = AsPerson(&object)) {
        io(344, person->aim_point, person->aim_yaw, person->target_pitch, person->clip_rounds);
    } else if (auto* thing = AsVehicle(&object)) {
        io(208, thing->gun_reserve, thing->veh_reserve);
        io(328, thing->veh_slot.clip_rounds, thing->gear_anim, thing->mount_index);
    }
}
constexpr size_t kGunGroupAt = 189;
constexpr size_t kNameAt = 560;  // from version 4 on: a script may have given it another than the mission

// What is on a soldier's mind, from version 3 on: whom he remembers, how alarmed he is, and how far he is with his
// errand. The bytes before it are the player's own clocks (saved_player.cpp).
void LayoutMind(auto& p, auto& io) {
    io(416, p.target_obj, p.last_attacker, p.fired_at, p.drag_link, p.alert_count, p.sight_count, p.wait_ticks,
       p.goal_point, p.detour);
    io(472, p.alert, p.hit_reaction, p.last_mode, p.approach_step, p.exit_slot, p.bumped);
}

// By their numbers in the file.
constexpr MoveFn kMoveRoutines[] = {nullptr,           aiveh_WreckFall, aiveh_WreckDrift,          aiveh_HelicopterFall,
                                    aiveh_CrashSettle, aiveh_WreckRest, aiveh_WreckRestHelicopter, towr_Topple,
                                    cran_FallStep,     item_FallStep,   soldier_MoveOrg0,          move_FollowLink};

Identity IdentityOf(const SavedObject& saved) {
    Identity identity;
    SavedReader reader(saved.bytes);
    LayoutIdentity(identity, reader);
    return identity;
}

void LayoutAll(auto& object, auto& io) {
    LayoutObject(object, io);
    if (auto* person = AsPerson(&object)) LayoutPerson(*person, io);
    if (auto* vehicle = AsVehicle(&object)) {
        LayoutVehicle(*vehicle, io);
        if (vehicle->def) LayoutKind(*vehicle, io);
    }
    if (object.placement_rec) LayoutOrders(*object.placement_rec, io);
}

bool FitsPool(const ItemDefS& item, PoolId pool) {
    return (item.type == ItemType::kPerson) == (pool == PoolId::kPeople) &&
           (item.type != ItemType::kVehicle || pool == PoolId::kVehicles) &&
           (item.type == ItemType::kMarker || pool != PoolId::kMarkers);
}

void CutLinks(DCB& object) {
    object.carried = object.controlled = object.holder = object.killer = object.parent = object.attached_to = nullptr;
    if (object.placement_rec) object.placement_rec->lock_target = nullptr;
}

// Makes what the mission does not have at its start, as if it had come into the world at that place.
void MakeAnew(DCB& object, int type_index, const SavedObject& saved) {
    if (object.type_index != 0) dcb_Free(&object);
    dcb_BlankRecord(object);
    dcb_EnableItemType(type_index);
    object.type_index = type_index;
    object.def = &ItemDef[type_index];
    object.ai_fn = object.def->ai.think;
    object.move_fn = object.def->move_fn;
    if (object.def->attrib.Has(ItemAttrib::kAidata)) dcb_AllocPlacementRecord(object);

    SavedReader reader(saved.bytes);
    LayoutAll(object, reader);
    CutLinks(object);
    mission_BindToItem(object);
    if (dcb_IsPerson(object)) anim_SetUpFromItem(object);
    dcb_InitFromDef(object);
    mission_RunInitRoutine(object);
}

void WriteCondition(const DCB& object, SavedWriter& writer) {
    const PersonDcb* person = AsPerson(&object);
    writer(kConditionAt, kFileAge, object.flags2.Bits() & Condition::kKept.Bits(), person ? person->carried_weight : 0);
    writer(kGunGroupAt, object.gun_group);
    writer(kNameAt, object.name);
    LayoutFurther(object, writer);
    if (person) LayoutMind(*person, writer);
}

// Only its weapon can give it rounds without limit.
void CheckRounds(const InvSlot& slot, int16_t& loaded, int32_t& reserve) {
    const WeaponDef* weapon = slot.weapon;
    if (!weapon) return;
    loaded = static_cast<int16_t>(std::clamp<int32_t>(loaded, 0, std::max(weapon->clip_size, 0)));
    if (weapon->start_rounds >= 0) reserve = std::clamp(reserve, 0, weapon->start_rounds);
}

void TakeFurther(DCB& object, const SavedObject& saved) {
    SavedReader reader(saved.bytes);
    LayoutFurther(object, reader);
    if (VehicleDcb* thing = AsVehicle(&object))
        CheckRounds(thing->veh_slot, thing->veh_slot.clip_rounds, thing->veh_reserve);
    uint8_t group = 0;
    reader(kGunGroupAt, group);
    if (group == object.gun_group) return;
    objwpn_LeaveGroup(object);
    objwpn_JoinGroup(object, group);
}

void TakeCondition(DCB& object, const SavedObject& saved) {
    Condition then;
    SavedReader(saved.bytes)(kConditionAt, then.age, then.flags, then.carried_weight);
    if (then.age == 0) return;
    object.flags2.Clear(Condition::kKept);
    object.flags2.Set(FlagSet<DcbFlag2>::FromBits(then.flags & Condition::kKept.Bits()));
    if (then.age >= 2) TakeFurther(object, saved);
    if (then.age >= 4) SavedReader(saved.bytes)(kNameAt, object.name);
    PersonDcb* person = AsPerson(&object);
    if (!person) return;
    person->carried_weight = then.carried_weight;
    SavedReader reader(saved.bytes);
    if (then.age >= 3) LayoutMind(*person, reader);
}

void TakeMoveRoutine(DCB& object, const SavedObject& saved) {
    uint32_t number = kOwnMoveRoutine;
    SavedReader reader(saved.bytes);
    reader(kMoveRoutineAt, number);
    if (number < std::size(kMoveRoutines)) object.move_fn = kMoveRoutines[number];
}

// The second stage of a wreck takes the place of the first.
void TakeWreck(DCB& object) {
    if (object.flags.Has(DcbFlag::kDead) && object.husk_final)
        object.graphicx = std::exchange(object.husk_final, nullptr);
    VehicleDcb* wreck = AsVehicle(&object);
    const bool burns = static_cast<int32_t>(gameTick) - object.death_tick < kTicksOfFire;
    if (wreck && burns && object.flags.Has(DcbFlag::kHusk) && dcb_IsVehicle(object)) aiveh_BurnOn(*wreck);
}

void TakePose(PersonDcb& person) {
    if (!anim_HasAction(person, person.anim_request))
        person.anim_request = person.flags.Has(DcbFlag::kDead) ? kAnimDeathPungi : kAnimIdle;
    person.anim_upper_request = person.anim_request;
    person.step_yaw_a = person.step_yaw_b = person.step_target_a = person.step_target_b = person.prev_loc.yaw;
}

// The file has what he hangs on, but not by which point. Who has himself there stands at a post.
void TakeRope(PersonDcb& person) {
    const bool hangs = person.attached_to && person.attached_to != &person;
    person.attach_index = hangs ? static_cast<uint8_t>(model_FindPoint(*person.attached_to, "attach")) : uint8_t{0};
}

void TakeOrders(DCB& object) {
    PlacementRec& orders = *object.placement_rec;
    orders.alert = std::min(orders.alert, kAlertRed);
    orders.order_obj = orders.order == kOrderFollow ? dcb_FindByKey(orders.order_key) : nullptr;
}

void RunSaveClass(DCB& object, SavedObject& saved, SavePhase phase) {
    const SaveFn routine = object.def ? savefn_Find(object.def->disk_function) : nullptr;
    if (routine) routine(object, saved, phase);
}

// The save classes

// The ground under it is measured anew, or it would hold its height above that of its starting place.
void SaveHelicopter(DCB& object, SavedObject&, SavePhase phase) {
    if (phase != SavePhase::kAfterReading) return;
    if (!object.placement_rec && object.def->attrib.Has(ItemAttrib::kAidata)) dcb_AllocPlacementRecord(object);
    if (VehicleDcb* aircraft = AsVehicle(&object)) aircraft->dyn_ran = 0;
}

// A charge has its ammunition's flags, as it had in flight.
void SaveCharge(DCB& object, SavedObject&, SavePhase phase) {
    if (phase != SavePhase::kAfterReading || object.ammo_type < 0 || object.ammo_type >= std::ssize(ammo_Defs()))
        return;
    object.ammo_flags = ammo_GetDef(object.ammo_type).flags;
}

void SaveMarker(DCB& marker, SavedObject& saved, SavePhase phase) {
    int32_t shown = marker.effect != nullptr;
    if (phase == SavePhase::kBeforeWriting) return SavedWriter(saved.bytes)(kMarkerShownAt, shown);
    SavedReader(saved.bytes)(kMarkerShownAt, shown);
    if (shown == 0 || marker.effect || marker.effect_name.empty()) return;
    marker.effect = ptl_SpawnEffect({.name = marker.effect_name, .owner = &marker, .position = marker.loc.pos});
}

struct Ride {
    PersonDcb* rider;
    DCB* carrier;
    int point;
};

// Leaves the rider standing; the seat's own rules then let him in again.
Ride GetOut(PersonDcb& rider) {
    DCB* carrier = std::exchange(rider.controlled, nullptr);
    if (carrier->holder == &rider) carrier->holder = nullptr;
    rider.ride_state = SeatKind::kOnFoot;
    return {&rider, carrier, std::exchange(rider.seat, uint8_t{0})};
}

void TakeSeat(const Ride& ride) {
    if (!AsVehicle(ride.carrier) || !ride.carrier->def || ride.carrier->flags.Has(DcbFlag::kDead)) return;
    const auto& points = ride.carrier->def->seat_points;
    const SeatKind kind = seat_KindOfPoint(*ride.carrier, ride.point);
    if (kind == SeatKind::kOnFoot || std::ranges::find(points, ride.point) == points.end()) return;
    if (kind == SeatKind::kGunner)
        objwpn_SetOccupant(*ride.carrier, *ride.rider, ride.point, true);
    else
        aiveh_EnterSeat(*ride.rider, *ride.carrier, ride.point, kind);
    const AiRecord* ai = ride.carrier->ai;
    if (ai && ai->def->type == AiType::kGround && ride.carrier->holder == ride.rider)
        aiveh_Latch(*ride.carrier, Noise::kEngine);  // which runs already
}

void ForEachSavedObject(auto visit) {
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics, PoolId::kMarkers}) {
        for (DCB& object : dcb_Objects(pool)) visit(object);
    }
}

// The counts of attackers follow from the enemies.
void CountAttackers() {
    ForEachSavedObject([](DCB& object) { object.attackers = 0; });
    ForEachSavedObject([](DCB& object) {
        if (object.ai && object.ai->enemy) ++object.ai->enemy->attackers;
    });
}

}  // namespace

SavedObject save_WriteObject(DCB& object) {
    SavedObject saved;
    SavedWriter writer(saved.bytes);
    LayoutIdentity(Identity{object.type_index, object.freed, dcb_GetHandle(&object)}, writer);
    if (object.type_index == 0) return saved;

    Layout(NamesOf(object), writer);
    LayoutAll(object, writer);
    WriteCondition(object, writer);
    const auto routine = std::ranges::find(kMoveRoutines, object.move_fn);
    const auto number = static_cast<uint32_t>(routine - std::begin(kMoveRoutines));
    writer(kMoveRoutineAt, routine != std::end(kMoveRoutines) ? number : kOwnMoveRoutine);
    ai_SaveRecord(object, saved.bytes);
    RunSaveClass(object, saved, SavePhase::kBeforeWriting);
    return saved;
}

SavedObject save_ObjectOf(ByteSpan record) {
    SavedObject saved;
    std::ranges::copy(record.first(std::min(record.size(), saved.bytes.size())), saved.bytes.begin());
    FindAgain(saved);
    return saved;
}

bool save_IsSoundObject(const SavedObject& saved, PoolId pool) {
    const Identity identity = IdentityOf(saved);
    if (identity.handle == kNoHandle) return true;
    const DCB* slot = identity.handle < kNoHandle ? dcb_FromHandle(static_cast<DcbHandle>(identity.handle)) : nullptr;
    if (!slot || player_IsLocal(*slot) || dcb_PoolIndexOf(slot, pool) < 0) return false;
    if (identity.type_index == 0) return true;
    if (identity.type_index < 0 || identity.type_index >= ItemDef.Count()) return false;
    if (!FitsPool(ItemDef[identity.type_index], pool)) return false;

    static DCB scratch;
    SavedReader reader(saved.bytes);
    LayoutObject(scratch, reader);
    // Older files have no "id". They are refused where the mission's own things would become others.
    const bool is_the_missions = slot->type_index != 0 && slot->ssn != 0 && slot->ssn == scratch.ssn;
    return reader.Sound() && (!is_the_missions || slot->type_index == identity.type_index);
}

void save_EmptySeats() {
    for (PersonDcb& person : dcb_People()) {
        if (!person.controlled) continue;
        GetOut(person);
        if (!person.flags.Has(DcbFlag::kPlayer)) person.cur_slot = nullptr;
    }
    ForEachSavedObject([](DCB& object) { object.seat_riders.fill(kNoHandle); });
}

void save_MakeRoomFor(const SavedObject& saved) {
    const Identity identity = IdentityOf(saved);
    DCB* object = identity.handle < kNoHandle ? dcb_ClaimHandle(static_cast<DcbHandle>(identity.handle)) : nullptr;
    if (!object) return;
    if (object->type_index != 0 && object->type_index != identity.type_index) dcb_Free(object);
    if (identity.type_index == 0) object->freed = 1;
}

void save_RestoreObject(const SavedObject& saved) {
    const Identity identity = IdentityOf(saved);
    DCB* object = identity.handle < kNoHandle ? dcb_FromHandle(static_cast<DcbHandle>(identity.handle)) : nullptr;
    if (!object || identity.type_index == 0) return;
    if (object->type_index != identity.type_index) MakeAnew(*object, identity.type_index, saved);
    if (object->type_index == 0) return;  // its class has no use for it

    SavedReader reader(saved.bytes);
    LayoutAll(*object, reader);
    TakeCondition(*object, saved);
    TakeMoveRoutine(*object, saved);
    TakeWreck(*object);
    if (object->flags.HasAny({DcbFlag::kDead, DcbFlag::kHusk})) worldobj_LieAsRuin(*object);
    if (PersonDcb* person = AsPerson(object)) TakePose(*person);
    if (VehicleDcb* gun = AsVehicle(object); gun && objwpn_IsMountedGun(*gun))
        CheckRounds(gun->gun_slot, gun->gun_slot.clip_rounds, gun->gun_reserve);
    if (object->placement_rec) TakeOrders(*object);
    ai_LoadRecord(*object, saved.bytes);
    object->mat = dcb_BuildMatrix(*object);

    SavedObject copy = saved;
    RunSaveClass(*object, copy, SavePhase::kAfterReading);
}

void save_MendLinks() {
    const auto mend = [](auto&... links) { ((links = links && links->type_index != 0 ? links : nullptr), ...); };
    ForEachSavedObject([&](DCB& object) {
        mend(object.carried, object.controlled, object.holder, object.killer, object.parent, object.attached_to);
        if (object.placement_rec) mend(object.placement_rec->lock_target);
        if (AiRecord* ai = object.ai) mend(ai->enemy, ai->assigned_target, ai->attacker);
        if (object.placement_rec) TakeOrders(object);
        if (PersonDcb* person = AsPerson(&object)) {
            mend(person->target_obj, person->last_attacker, person->fired_at, person->drag_link);
            TakeRope(*person);
        }
    });
    CountAttackers();
}

void save_TakeSeats() {
    std::vector<Ride> rides;
    for (PersonDcb& person : dcb_People()) {
        if (person.controlled) rides.push_back(GetOut(person));
    }
    std::ranges::for_each(rides, TakeSeat);
}

void save_RegisterClasses() {
    savefn_Register("HELO", SaveHelicopter);
    savefn_Register("EXPLOSV", SaveCharge);
    savefn_Register("MARKER", SaveMarker);
}
