// ai/ai_record.cpp
#include "ai/ai_record.h"

#include <algorithm>

#include "ai/bound_guns.h"
#include "ai/event_routines.h"
#include "ai/messages.h"
#include "ai/net_state.h"
#include "ai/states.h"
#include "ai/targets.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/random.h"
#include "core/text/strings.h"
#include "effects/wash.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "vehicles/body/noises.h"
#include "vehicles/crew.h"

namespace {

constexpr int32_t kFirstLiftHeight = 25 * kFixOne;
constexpr int32_t kAltitudeOffsets = 20;  // whole metres
constexpr uint32_t kRandomSeed = 0x2A5B17C3;
constexpr std::string_view kFallbackDefinition = "helo1";  // for ground vehicles as well, on purpose

std::array<AiRecord, kMaxAiRecords> g_records;
int32_t g_stagger = 0;  // the first think of the next vehicle, so that they do not all think in one tick
uint32_t g_random = kRandomSeed;

int32_t BaseOffset(const GpmModel& model) { return math_Abs(model.collision.box.min.z); }

void MeasureModels(const DCB& vehicle, AiRecord& ai) {
    if (vehicle.graphic) ai.ground_offset = BaseOffset(*vehicle.graphic);
    const GpmModel* wreck = vehicle.husk_final ? vehicle.husk_final : vehicle.graphicx;
    if (wreck) ai.husk_ground_offset = BaseOffset(*wreck);
}

void Arm(AiRecord& ai) {
    const AiDef& def = *ai.def;
    ai.primary.rounds = def.primary.weapon != 0 ? def.primary.rounds : 0;
    ai.secondary.rounds = def.secondary.weapon != 0 ? def.secondary.rounds : 0;
    ai.hold_fire = false;
    for (const AiWeaponDef* weapon : {&def.secondary, &def.primary}) {
        if (weapon->flags.Has(AiWeaponFlag::kTurret)) ai.turret_place.yaw = ai.turret_place2.yaw = weapon->facing;
    }
}

// Saved games write "null" for a name that is not given.
std::string_view NameOr(std::string_view name, std::string_view otherwise) {
    return name.empty() || str_EqualNoCase(name, std::string_view("null")) ? otherwise : name;
}

std::string DefinitionFile(const DCB& vehicle, AiType type) {
    const std::string_view placed = vehicle.placement_rec->ai_name;
    if (type == AiType::kHelo) return std::string(NameOr(placed, kFallbackDefinition)) + ".aip";
    const std::string_view of_item = vehicle.def ? vehicle.def->default_aip.view() : "";
    return sys_ChangeExt(FileExt("aip"), NameOr(placed, NameOr(of_item, kFallbackDefinition)));
}

void Init(DCB& vehicle, AiType type) {
    vehicle.prev_loc = vehicle.loc;
    const PlacementRec* placement = vehicle.placement_rec;
    if (!placement) return;
    if (!vehicle.ai) ai_CreateRecord(vehicle, DefinitionFile(vehicle, type));
    if (!vehicle.ai) return;

    AiRecord& ai = *vehicle.ai;
    if (type == AiType::kHelo || ai.def->subtype != AiSubtype::kBoat) MeasureModels(vehicle, ai);
    if (placement->patrol != 0) {
        ai.target.kind = GoalKind::kWaypoint;
        ai.target.group = placement->order;
        ai.target.member = placement->order_key;
    }
    Arm(ai);
    if (NetGame.IsClient() && vehicle.holder) aiveh_Latch(vehicle, Noise::kEngine);  // it was started before he joined
    ai.goal = vehicle.loc;  // it stands as it was placed, until its state wants something
    ai.cruise_speed = ai.def->combat_speed;
    ai.patrol_speed = ai.def->patrol_speed;
    if (type == AiType::kHelo) ai.alt_offset = ai_Rand16() % kAltitudeOffsets * kFixOne;

    ai.think_interval = kCalmThinkTicks;
    vehicle.think_timer = g_stagger;
    g_stagger = (g_stagger + 1) % kCalmThinkTicks;
    ai_EnterState(vehicle, ai.state);
    if (vehicle.def && vehicle.def->is_parent) ai_BindGuns(vehicle);
}

void ai_InitVehicle(DCB& vehicle) { Init(vehicle, AiType::kGround); }

void ai_InitHelo(DCB& vehicle) {
    Init(vehicle, AiType::kHelo);
    aiveh_InitWeaponMounts(vehicle);
}

void ForgetIn(DCB& other, const DCB& gone) {
    if (AiRecord* ai = other.ai) {
        if (ai->enemy == &gone) ai_SetTarget(other, nullptr);
        if (ai->assigned_target == &gone) ai->assigned_target = nullptr;
        if (ai->attacker == &gone) ai->attacker = nullptr;
        if (ai->target.marker == &gone) ai->target.marker = nullptr;
    } else if (other.placement_rec && other.placement_rec->lock_target == &gone) {
        other.placement_rec->lock_target = nullptr;
    }
}

}  // namespace

AiMounts ai_FindMounts(const GpmModel* model, std::initializer_list<std::string_view> prefixes) {
    AiMounts mounts = {};
    if (!model) return mounts;
    for (const GpmUserpoint& point : model->userpoints) {
        const auto begins_with = [&](std::string_view prefix) {
            return str_PrefixNoCase(point.name, prefix).has_value();
        };
        if (mounts.count < std::ssize(mounts.points) && std::ranges::any_of(prefixes, begins_with)) {
            mounts.points[mounts.count++] = &point;
        }
    }
    return mounts;
}

std::span<AiRecord> ai_Records() { return g_records; }

void ai_ResetAll() {
    ai_DropMessages(nullptr);
    ai_ForgetDefs();
    g_records = {};
    g_stagger = 0;
    g_random = kRandomSeed;
}

void ai_CreateRecord(DCB& object, std::string_view definition) {
    const auto free = std::ranges::find(g_records, nullptr, &AiRecord::owner);
    if (free == g_records.end()) return;

    const AiDef& def = ai_FindOrLoadDef(definition);
    AiRecord& ai = *(object.ai = &*free) = {.owner = &object, .def = &def};
    ai.aim_skill = def.aim_skill;
    ai.drive_skill = def.drive_skill;
    ai.alert = ai.alert_req = def.alert;
    ai.use_waypoint_z = def.use_waypoint_z;
    ai.weapon_pitch = def.primary.pitch;
    ai.sweep = -kSweepReach;
    ai.lift_height = kFirstLiftHeight;
    ai.net_heading = object.loc.yaw;
    // "bullet02" is a muzzle of both, on purpose.
    ai.primary.mounts = ai_FindMounts(object.graphic, {"prim", "bullet01", "bullet02"});
    ai.secondary.mounts = ai_FindMounts(object.graphic, {"sec", "bullet02"});
    ai.flare_mounts = ai_FindMounts(object.graphic, {"flare"});

    object.net_target = object.loc.pos;
    object.net_yaw = object.loc.yaw;
    object.net_pitch = object.loc.pitch;
    object.net_roll = object.loc.roll;
    object.net_tick = 0;
}

void ai_FreeRecord(DCB& object) {
    AiRecord* ai = object.ai;
    if (ai && ai->owner == &object) {  // a clone has only copied the link
        ai_SetTarget(object, nullptr);
        if (ai->cursor.wash_zone != kNoWash) wash_Free(ai->cursor.wash_zone, dcb_GetHandle(&object));
        ai_DropMessages(ai);
        *ai = {};
    }
    object.ai = nullptr;
}

void ai_ForgetDcb(DCB& object) {
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) {
        for (DCB& other : dcb_Objects(pool)) ForgetIn(other, object);
    }
    for (AiRecord& ai : g_records) {
        for (BoundGun& bound : std::span(ai.guns).first(ai.gun_count)) {
            if (bound.gun == &object) bound.gun = nullptr;
        }
    }
}

int32_t ai_Rand16() { return math_RandStep(g_random); }

void ai_RegisterClasses() {
    for (const char* name : {"cveh", "cbot", "ctrn"}) {
        aifn_Register(name, {ai_GroundEvent, ai_InitVehicle, ai_GetTarget, ai_NetPackVehicle});
    }
    for (const char* name : {"CHel", "cpln"}) {
        aifn_Register(name, {ai_HeloEvent, ai_InitHelo, ai_GetTarget, ai_NetPackVehicle});
    }
    aifn_RegisterWorldObjects();
}
