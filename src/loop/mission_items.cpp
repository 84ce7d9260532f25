// loop/mission_items.cpp
#include "loop/mission_items.h"

#include <algorithm>

#include "ai/ai_record.h"
#include "characters/animation/anim_map.h"
#include "code/avatars/charattr.h"
#include "code/classes/structures.h"
#include "code/dcb_pool.h"
#include "code/items/item_models.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "code/objects/reactions.h"
#include "code/vehicle_spawn_list.h"
#include "effects/object_effects.h"
#include "effects/particle_system.h"
#include "glib/load_screen.h"
#include "mission/events/events.h"
#include "mission/events/reinforcements.h"
#include "mission/mission_header.h"
#include "mission/placement_rec.h"
#include "netgame/client.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "session/game_record.h"
#include "session/game_text.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/collide.h"
#include "weapons/hull_traces.h"

namespace {

// Items that the game's own rules may create in any mission.
constexpr int32_t kItemsOfEveryMission[] = {2143, 900};

// In DCB::marker_mode.
constexpr int16_t kGoalMarker = 3, kTargetMarker = 4, kTargetBuildingMarker = 6;

// An item type with a text of its own: `item` is the key among the "Overlays" texts, and a goal
// also gets the goal marker.
struct StockName {
    int32_t type_id;
    const char* item;
    bool is_goal = false;
};

constexpr StockName kStockNames[] = {
    {4091, "STROVER20"},       {4093, "STROVER19"},       {4095, "STROVER60"},       {4098, "STROVER21"},
    {4100, "STROVER22"},       {4102, "STROVER68"},       {4103, "STROVER67"},       {6026, "STROVER23", true},
    {6027, "STROVER24", true}, {6028, "STROVER25", true}, {6092, "STROVER69", true}, {6093, "STROVER70", true},
};

// Visits the objects of those pools that have an item.
void ForEachObject(std::initializer_list<PoolId> pools, void (*visit)(DCB&)) {
    // Pools are visited in the order given. The test inside lets the visitors use `object.def`
    // without a check of their own.
    for (const PoolId pool : pools) {
        for (DCB& object : dcb_Objects(pool)) {
            if (object.def) visit(object);
        }
    }
}

void EnableType(int32_t type_id) {
    // Index 0 stands for no such item, so an unknown id is passed over.
    if (const int index = item_IndexById(type_id)) dcb_EnableItemType(index);
}

CharAttr CamouflageAttribute() {
    if (BmsHeader.camouflage == Camouflage::kJungle) return CharAttr::kJungleItem;
    return BmsHeader.camouflage == Camouflage::kArctic ? CharAttr::kArcticItem : CharAttr::kDesertItem;
}

void EnablePlayerTypes() {
    // Outside a network game one soldier is enough, that of the class of side 0. A network game
    // enables one for each class from kClassMedic to kClassEngineer, whichever are in play.
    if (!NetGame.networked)
        return EnableType(charattr_GetIntAttribute(GameRecord.sides[0].char_class, CamouflageAttribute()).value_or(0));
    for (int char_class = kClassMedic; char_class <= kClassEngineer; ++char_class)
        EnableType(charattr_GetItemType(char_class, CamouflageAttribute()));
}

// A class without a soldier of its own leaves him the one that the mission gave him.
void DressPlayer(DCB& soldier) {
    const int index = item_IndexById(charattr_GetItemType(soldier.char_class, CamouflageAttribute()));
    if (index == 0) return;
    soldier.type_index = index;
    soldier.ai_fn = ItemDef[index].ai.think;
    soldier.move_fn = ItemDef[index].move_fn;
}

int16_t HitPointsByDifficulty(int hit_points) {
    // With 100 points in the definition, difficulty -1 gives 200 and 1 gives 50. Doubling 20000
    // would leave the range of int16_t, so it stops at 32767.
    if (GameRecord.difficulty == -1) return static_cast<int16_t>(std::clamp(hit_points * 2, INT16_MIN, INT16_MAX));
    return static_cast<int16_t>(GameRecord.difficulty == 1 ? hit_points / 2 : hit_points);
}

// Goes by `type_index`, which must be final by now. The hit points are set anew from the
// definition, so whatever changes them, such as HitPointsByDifficulty or ReplayDestruction, has to
// come later.
void BindToItem(DCB& object) {
    dcb_EnableItemType(object.type_index);
    ItemDefS& item = ItemDef[object.type_index];
    object.def = &item;
    object.graphic = item.graphic;
    object.graphicx = item.graphicx;
    object.husk_final = item.husk_final;
    object.hit_points = item.hit_points;
}

// What was destroyed before a client joined must look it. All but structures are destroyed once more for that.
void ReplayDestruction(DCB& object) {
    const FlagSet<DcbFlag> destroyed = {DcbFlag::kDead, DcbFlag::kHusk};
    if (NetGame.is_host || object.flags.Has(DcbFlag::kPlayer) || !object.flags.HasAny(destroyed)) return;
    if (worldobj_LieAsRuin(object)) return;
    // The object goes back to a living one without hit points, so that event 1 does not find it
    // already dead.
    object.flags.Clear(destroyed);
    object.hit_points = 0;
    dcb_SendEventByHandle(1, dcb_GetHandle(&object));
}

void EnableThings(PoolId pool) {
    for (DCB& object : dcb_Objects(pool)) {
        BindToItem(object);
        object.destroy_delay = object.def->destroy_timing[0];
        ReplayDestruction(object);
    }
    vid_RedrawLoadProgress();
}

void EnablePeople() {
    for (PersonDcb& person : dcb_People()) {
        const bool is_player = person.flags.Has(DcbFlag::kPlayer);
        // Dressing must come before binding, which goes by the type that it sets. The difficulty
        // counts only outside a network game, and is applied after binding, which would overwrite
        // it.
        if (is_player) DressPlayer(person);
        BindToItem(person);
        if (is_player && !NetGame.networked) person.hit_points = HitPointsByDifficulty(person.hit_points);
        anim_SetUpFromItem(person);
        ReplayDestruction(person);
    }
}

void EnableBayVehicles(DCB& bay) {
    if (!bay.def->attrib2.Has(ItemAttrib2::kVehicleBay)) return;
    const std::span<const VehicleSpawnEntry> offers = spawnlist_Entries();
    for (size_t entry = 0; entry < offers.size(); ++entry) {
        // Bit n of the mask stands for entry n of the spawn list: a mask of 5 offers entries 0 and
        // 2.
        const int index = bay.def->spawn_mask >> entry & 1 ? item_IndexById(offers[entry].type_id) : 0;
        if (index == 0) continue;
        dcb_EnableItemType(index);
        // The guns on a vehicle are items of their own, so they have to be enabled along with it.
        for (const AttachedWeapon& gun : ItemDef[index].attached_weapons) {
            if (!gun.name.empty()) EnableType(gun.type_id);
        }
    }
}

void NameObject(DCB& object) {
    // A marker that the object already has is kept.
    const auto mark = [&](int16_t mode) {
        if (object.marker_mode == 0) object.marker_mode = mode;
    };
    if (object.def->attrib.Has(ItemAttrib::kSearchAndDestroy)) {
        mark(object.def->type == ItemType::kBuilding ? kTargetBuildingMarker : kTargetMarker);
        // A target of another team keeps the name it has. Either way the stock names are not
        // looked at.
        if (object.team == 1 || object.team == 2)
            object.name = text_Get("Overlays", object.team == 1 ? "STROVER71" : "STROVER72");
        return;
    }
    const auto stock = std::ranges::find(kStockNames, object.def->type_id, &StockName::type_id);
    if (stock == std::end(kStockNames)) return;
    object.name = text_Get("Overlays", stock->item);
    if (stock->is_goal) mark(kGoalMarker);
}

// Looks up the effect and its alternate by name, and the points of the model that match
// `point_name`. An alternate without a name becomes 0; an effect without a name is left as it is.
void ResolveEffect(ItemEffect& effect, const GpmModel* model, std::string_view point_name) {
    if (effect.name.empty()) return;
    effect.effect = ptl_FindEffect(effect.name);
    effect.alternate = effect.alternate_name.empty() ? 0 : ptl_FindEffect(effect.alternate_name);
    effect.points = modelgpm_MatchUserpoints(model, point_name);
}

void ResolveEffectsOf(ItemDefS& item) {
    ItemEffects& effects = item.effects;
    // These and the `fxw` effects take their point names from the definition; the four at the end
    // use fixed ones.
    for (ItemEffect* effect : {&effects.fx, &effects.fxs, &effects.finale, &effects.spawn})
        ResolveEffect(*effect, item.graphic, effect->point_name);
    for (ItemEffect& effect : effects.fxw) ResolveEffect(effect, item.graphic, effect.point_name);
    ResolveEffect(effects.death, item.graphic, "Dead");
    ResolveEffect(effects.water_death, item.graphic, "Dead");
    ResolveEffect(effects.fire, item.graphic, "Fire");
    ResolveEffect(effects.other, item.graphic, "Other");
}

// Power-ups and the players' vehicles start theirs themselves.
void StartEmitters(DCB& object) {
    const ItemDefS& item = *object.def;
    // An item that a player can control is held back only in the vehicle pool; among the statics
    // its emitters start here.
    const bool driven = item.attrib.Has(ItemAttrib::kPlayerControl) && dcb_Pool(PoolId::kVehicles).Holds(&object);
    if (!item.effects.fx.name.empty() && !item.attrib.Has(ItemAttrib::kPowerup) && !driven)
        dcb_StartEffectEmitters(object);
}

const DCB* FirstTarget() {
    // Statics are searched before vehicles, and the team of the first target found decides for
    // game_FindDefenders, whatever the others are.
    for (const PoolId pool : {PoolId::kStatics, PoolId::kVehicles}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (object.def && object.def->attrib.Has(ItemAttrib::kSearchAndDestroy)) return &object;
        }
    }
    return nullptr;
}

}  // namespace

// Has to run before the other functions here that visit objects: it gives vehicles and statics the
// `def` without which ForEachObject skips them. Types that may have no object in the mission yet,
// such as the players' soldiers, are enabled as well.
void game_EnableMissionItems() {
    EnablePlayerTypes();
    for (const int32_t type_id : kItemsOfEveryMission) EnableType(type_id);
    dcb_EnableStandardItems();
    vid_RedrawLoadProgress();

    EnableThings(PoolId::kVehicles);
    EnableThings(PoolId::kStatics);
    EnablePeople();
    // Comes after EnableThings has bound the statics, since a bay is known by its definition.
    ForEachObject({PoolId::kStatics}, EnableBayVehicles);
    if (event_HasReinforcements()) event_InsertionsPreload();
}

void game_NameMissionObjects() { ForEachObject({PoolId::kVehicles, PoolId::kStatics, PoolId::kMarkers}, NameObject); }

void game_SettleObjects() {
    // Vehicles are settled first, then the statics; buildings are left where they stand.
    ForEachObject({PoolId::kVehicles}, collide_ResolveObject);
    ForEachObject({PoolId::kStatics}, [](DCB& object) {
        if (object.def->type != ItemType::kBuilding) collide_ResolveObject(object);
    });
}

void game_StartObjectEffects() {
    ForEachObject({PoolId::kVehicles, PoolId::kStatics}, [](DCB& object) {
        if (object.graphic && !object.graphic->lights.empty()) obj_CreateModelLights(object);
    });
}

void game_ResolveItemEffects() {
    // The definitions come first, so that effects and points are looked up before any emitter
    // starts.
    for (ItemDefS& item : ItemDef) ResolveEffectsOf(item);
    ForEachObject({PoolId::kVehicles, PoolId::kStatics, PoolId::kMarkers}, StartEmitters);
}

void game_FindDefenders() {
    // In other game types, or without a target in the mission, the defending team is kNoTeam.
    const DCB* target = NetGame.game_type == GameType::kAttackAndDefend ? FirstTarget() : nullptr;
    GameStanding.defending_team = target ? target->team : kNoTeam;
}
