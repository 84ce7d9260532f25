// mission/complete_object.cpp
//
// What an object takes from its item and its model, once both are there.
#include "characters/face.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/object_bounds.h"
#include "core/math/geometry.h"
#include "mission/create_object.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "picture/shadows/shadow.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "settings/game_cfg.h"
#include "weapons/collide.h"

namespace {

constexpr int32_t kRadiusMargin = kFixOne / 16;

void MakeIndestructible(DCB& object) {
    object.flags.Set(DcbFlag::kIndestructible);
    object.def->armor_rounds = object.def->armor_blasts = -1;
    object.hit_points = 1;
    object.destroy_state = kIndestructibleState;
}

void FindUserpoints(ItemDefS& item, const GpmModel& model) {
    const auto find = [&](uint8_t& number, std::string_view name) {
        const GpmUserpoint* point = number ? nullptr : modelgpm_FindUserpointByName(&model, name);
        if (point) number = static_cast<uint8_t>(point - model.userpoints.data() + 1);
    };
    find(item.target_point, "TARGET");
    find(item.look_point, "LOOK");
    find(item.sound_point, "SOUND");
    for (AttachedWeapon& weapon : item.attached_weapons) find(weapon.point, weapon.name);
}

void MeasureBounds(DCB& object) {
    const int32_t scale = dcb_Scale(object);
    const auto scaled = [scale](int32_t length) { return scale ? math_MulFixRound(length, scale) : length; };
    render_CalcObjectSphere(object);
    // A gun turns about its origin, so its sphere stays there.
    if (object.def->type == ItemType::kObject && object.def->attrib.Has(ItemAttrib::kEWeap)) {
        object.sphere_centre = {};
        object.sphere_radius = scaled(math_Length(object.graphic->collision.box.max));
    }
    object.bound_radius = scaled(object.graphic->radius);
    // Wrecks are not scaled here, on purpose.
    for (const GpmModel* wreck : {object.graphicx, object.husk_final}) {
        if (wreck) object.bound_radius = std::max(object.bound_radius, wreck->radius);
    }
    object.bound_radius += kRadiusMargin;
}

void SettleAtHome(DCB& object) {
    const ItemType type = object.def->type;
    object.mat = dcb_BuildMatrix(object);
    if (!object.move_fn || type == ItemType::kDecoration || type == ItemType::kBuilding || type == ItemType::kObject)
        object.flags.Set(DcbFlag::kStatic);
    object.prev_loc = object.start_loc = object.loc;
    if (!object.placement_rec) return;
    object.placement_rec->home = object.loc.pos;
    object.placement_rec->home_yaw = object.loc.yaw;
}

void GiveShadowAndFace(DCB& object) {
    const bool person = dcb_IsPerson(object);
    if (!object.shadow_id && (person || object.def->attrib2.Has(ItemAttrib2::kDynamicShadow)))
        object.shadow_id = shadow_Register(object);
    if (!object.face_id && person) object.face_id = face_LoadGrmForModel(object, object.def->graphicName);
}

void CompleteAll(PoolId pool) {
    for (DCB& object : dcb_Objects(pool)) dcb_InitFromDef(object);
}

void InitAll(PoolId pool) {
    for (DCB& object : dcb_Objects(pool)) mission_RunInitRoutine(object);
}

}  // namespace

void dcb_InitFromDef(DCB& object) {
    if (!object.def) return;
    ItemDefS& item = *object.def;
    if (item.attrib.Has(ItemAttrib::kNoTarget)) object.flags.Set(DcbFlag::kNoTarget);
    if (NetGame.is_host) object.seat_riders.fill(kNoHandle);
    if (item.hit_points == 0) MakeIndestructible(object);
    if (item.type == ItemType::kVehicle) {
        object.flags.Set(DcbFlag::kVehicleItem);
        if (VehicleDcb* vehicle = AsVehicle(&object)) vehicle->body_blend.matrix = math_MatIdentityAt({});
    }
    if (object.graphic) {
        FindUserpoints(item, *object.graphic);
        MeasureBounds(object);  // also a hull without parts has a box: a minefield's says how far it reaches
    }
    SettleAtHome(object);
    object.heat = item.heat_signature;
    object.radar = item.radar_signature;
    if (GameCfg.quality.object_polydetail > 0) GiveShadowAndFace(object);
}

void mission_GiveShadowsAndFaces() {
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles, PoolId::kPeople}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.def) GiveShadowAndFace(object);
        }
    }
}

void mission_BindToItem(DCB& object) {
    const ItemDefS& item = *object.def;
    object.graphic = item.graphic;
    object.graphicx = item.graphicx;
    object.husk_final = item.husk_final;
    object.hit_points = item.hit_points;
    object.ammo_class1 = item.mana;
}

void mission_RunInitRoutine(DCB& object) {
    if (object.def && object.def->ai.init) object.def->ai.init(object);
}

void mission_InitAllObjects() {
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles, PoolId::kPeople}) CompleteAll(pool);
    InitAll(PoolId::kStatics);
    for (DCB& marker : dcb_Objects(PoolId::kMarkers)) {
        dcb_InitFromDef(marker);
        mission_RunInitRoutine(marker);
    }
    collide_BuildLists();  // what moves settles onto what stands
    InitAll(PoolId::kVehicles);
    InitAll(PoolId::kPeople);
}
