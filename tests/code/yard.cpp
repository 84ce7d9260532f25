// tests/code/yard.cpp
#include "tests/code/yard.h"

#include "ai/ai_record.h"
#include "code/items/item_models.h"
#include "code/objects/objectives.h"
#include "code/powerup.h"
#include "code/weapons/inventory.h"
#include "mission/create_object.h"
#include "netgame/net_game.h"
#include "weapons/local_player.h"

namespace {

models::ModelPlan LorryModel() {
    models::ModelPlan lorry("lorry", "gnrc");
    const models::Mesh body = models::Box({-2, -1, 0}, {2, 1, 0.6f});
    lorry.AddLevels({0}).front().Add(models::kIron, body);
    lorry.AddSolid(SurfaceKind::kMetal, body);
    lorry.points = {
        {"sitex1", {-1.5f, 0.5f, 1}}, {"SITEX2", {-1.5f, -0.5f, 1}}, {"drvrx", {1.5f, 0.5f, 1}}, {"mount", {0, 0, 2}}};
    return lorry;
}

}  // namespace

Yard::Yard() {
    ai_RegisterClasses();
    ai_ResetAll();
    ItemDefS& lorry = ItemDef[item_AddRecord()];
    lorry.name = "Lorry";
    lorry.graphicName = "lorry";
    lorry.type_id = 19000;
    lorry.type = ItemType::kVehicle;
    lorry.hit_points = 1000;
    lorry.attrib = ItemAttrib::kPlayerControl;
    lorry.attached_weapons[0].name = "mount";
    lorry.attached_weapons[0].type_id = ItemDef[item_FindByName("Gun Post")].type_id;
    Put("lorry.3di", WriteModel(LorryModel()));
    item_LinkHandlers();
}

Yard::~Yard() {
    powerup_FreeDefs();
    dcb_ClearObjectLists();
}

PersonDcb& Yard::PlacePlayer(double x, double y) {
    PersonDcb& player = PlaceSoldier(x, y, 1);
    player.flags.Set(DcbFlag::kPlayer);
    player.hit_points = player.def->hit_points;
    player.view_offset = {0, 0, 3 * kFixOne / 4};
    NetGame.has_local_player = true;
    LocalPlayer.dcb = &player;
    LocalPlayer.slots = slots_.get();

    LoadoutEntry carbine = {};
    carbine.name = "WPN_CARBINE";
    wpnslots_loadall(player, *slots_, {&carbine, 1});
    inv_StartRoundsByClass(*slots_, player.char_class, LocalPlayer.class_counts);
    inv_RefillAll(*slots_, &player);
    LocalPlayer.wanted_slot = carbine.weapon->SlotNumber();
    player.cur_slot = LocalPlayer.chosen_slot = &(*slots_)[LocalPlayer.wanted_slot];
    return player;
}

Yard::Lorry Yard::PlaceLorry(FixVec3 position) {
    dcb_EnableItemType(item_FindByName("Gun Post"));
    VehicleDcb& vehicle = PlaceThing("Lorry", position);
    mission_CreateSubObjects(vehicle);
    collide_BuildLists();
    for (VehicleDcb& gun : dcb_Vehicles()) {
        if (gun.parent == &vehicle) return {vehicle, gun};
    }
    throw std::runtime_error("the lorry has no gun");
}

void Yard::Hit(DCB& object, int part, int damage) {
    object.ai_fn(object, ThinkEvent::kRoundHit, {.part = part, .damage = damage});
}

int Yard::CountOf(PoolId pool, std::string_view item) {
    int count = 0;
    for (const DCB& object : dcb_Objects(pool)) count += object.def->name.view() == item;
    return count;
}
