// tests/support/battlefield.cpp
#include "tests/support/battlefield.h"

#include "characters/soldier.h"
#include "characters/world_update.h"
#include "code/classes/anim_states.h"
#include "code/classes/world_classes.h"
#include "code/items/item_models.h"
#include "core/files/seeds.h"
#include "core/random.h"
#include "effects/particle_system.h"
#include "mission/create_object.h"
#include "mission/mission.h"
#include "mission/object_record.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "terrain/ground/scorches.h"
#include "terrain/load.h"
#include "terrain/sky/env_def.h"
#include "tests/support/reset_game.h"
#include "weapons/collision/posed_hull.h"
#include "weapons/ordnance.h"

namespace {

// Whatever is not named here goes among the vehicles.
PoolId PoolOf(ItemType type) {
    switch (type) {
        case ItemType::kPerson: return PoolId::kPeople;
        case ItemType::kMarker: return PoolId::kMarkers;
        case ItemType::kBuilding:
        case ItemType::kDecoration: return PoolId::kStatics;
        default: return PoolId::kVehicles;
    }
}

// Takes an object through the steps of a mission's start, in this order: record, item, definition,
// then its init routine. The pool must have a free place, as the result is dereferenced.
DCB& Create(int item, FixVec3 position, int yaw_degrees, int team) {
    DCB& object = *dcb_PoolFindFree(PoolOf(ItemDef[item].type), Reuse::kNo);
    // A mission's heading and a yaw turn in opposite directions from different zeros: yaw 0 is
    // heading 90, and yaw 90 is heading 0.
    const MissionObjectRec record = {.type_id = ItemDef[item].type_id,
                                     .position = position,
                                     .heading = static_cast<int16_t>(90 - yaw_degrees),
                                     .team = static_cast<uint8_t>(team)};
    dcb_EnableItemType(item);
    EXPECT_TRUE(mission_CreateObject(object, record, nullptr));
    mission_BindToItem(object);
    dcb_InitFromDef(object);
    mission_RunInitRoutine(object);
    // Built anew after each placing, so that rounds can hit the new object.
    collide_BuildLists();
    return object;
}

}  // namespace

Placement Aimed(FixVec3 from, FixVec3 to) { return {from, math_Bearing(to - from), math_Elevation(to - from)}; }

// Index 0 means that there is no such ammunition. The test is then marked as failed but goes on
// with record 0.
AMMODEF& Ammo(std::string_view name) {
    EXPECT_NE(ammo_FindByName(name), 0) << name;
    return ammo_GetDef(ammo_FindByName(name));
}

Battlefield::Battlefield() {
    math_InitSinTable();
    math_SeedMissionStreams();
    LoadTestGround(*this, Grid<uint16_t>(1024, 1024, 10 * 256));
    EnvDef.water_level = 0;
    NetGame.is_host = true;
    gameTick = 1000;
    told.clear();

    EXPECT_TRUE(item_LoadAll("items.def", kTextSeed));
    // The classes are registered before item_LinkHandlers, which connects the items just read to
    // them.
    worldobj_RegisterClasses();
    soldier_RegisterClasses();
    ord_RegisterClasses();
    item_LinkHandlers();
    const bool particles_were_off = std::exchange(ParticlesOff, true);  // so that none is missed
    EXPECT_TRUE(LoadArmoury());
    ParticlesOff = particles_were_off;
    rounds_Init();
}

Battlefield::~Battlefield() {
    // Rounds go first, while the objects that fired them still exist.
    for (RoundSlot& round : rounds_GetTable()) rounds_Free(round);
    mission_Clear();
    animstate_Clear();
    polytrn_ClearScorches();
    polytrn_FreeMaps();
    ResetGame();
}

DCB& Battlefield::Place(std::string_view item, FixVec3 position, int yaw_degrees, int team) const {
    const int index = item_FindByName(item);
    if (index < 0) throw std::runtime_error("there is no item " + std::string(item));
    return Create(index, position, yaw_degrees, team);
}

// Makes an item for the model: index 12 gets type 20012 and the file test12.3di. The file is
// written, and the handlers are linked again for the new record, before Create makes the object.
DCB& Battlefield::Place(const models::ModelPlan& model, FixVec3 position, ItemType type) const {
    const int index = item_AddRecord();
    ItemDefS& item = ItemDef[index];
    item.type_id = 20000 + index;
    item.type = type;
    item.graphicName = "test" + std::to_string(index);
    Put(std::string(item.graphicName.view()) + ".3di", WriteModel(model));
    item_LinkHandlers();
    return Create(index, position, 0, 0);
}

DCB& Battlefield::PlaceBlock(FixVec3 position, Vec3 half_size, SurfaceKind surface) const {
    models::ModelPlan block("block", "bldg");
    // The same box goes in twice, once to be seen and once to be hit. It reaches half_size to
    // either side, so 1, 2, 3 gives a block of 2 by 4 by 6 around its origin.
    block.AddLevels({0}).front().Add(models::kIron, models::Box(-half_size, half_size));
    block.AddSolid(surface, models::Box(-half_size, half_size));
    return Place(block, position);
}

PersonDcb& Battlefield::PlaceSoldier(double x, double y, int team) const {
    PersonDcb& soldier = *AsPerson(&Place("Galesworn Rifleman", At(x, y, 0.95), 0, team));
    // Set again in case creating him has moved him, with the previous place alike, so that he does
    // not seem to be moving.
    soldier.loc.pos = soldier.prev_loc.pos = At(x, y, 0.95);
    soldier.hit_points = 1000;
    // Without a move function he stays put. His AI is replaced by one that notes what he is told,
    // except for the regular kThink; it captures nothing, so told is shared by the whole class and
    // the constructor empties it.
    soldier.move_fn = nullptr;
    soldier.ai_fn = [](DCB&, ThinkEvent event, const ObjectHit&) {
        if (event != ThinkEvent::kThink) told.push_back(event);
    };
    collide_BuildLists();
    return soldier;
}

// The centre of the bone's hull is relative to the bone; the matrix of the current pose takes it
// into the world.
FixVec3 Battlefield::Bone(DCB& soldier, int bone) {
    const PosedHull skeleton(soldier);
    if (bone >= skeleton.PartCount()) throw std::runtime_error("he has no pose");
    return math_TransformPoint(skeleton.Matrix(bone), skeleton.Shape(bone).centre);
}

RoundSlot* Battlefield::Fire(std::string_view ammo, const Placement& muzzle, DCB* shooter) {
    // Ammo returns a reference into the table itself, so the distance from its start is the index.
    const auto index = static_cast<int32_t>(&Ammo(ammo) - ammo_Defs().data());
    return rounds_Fire({.loc = muzzle, .shooter = shooter, .ammo = index, .no_scatter = true});
}

void Battlefield::Tick(int ticks) {
    for (; ticks > 0; --ticks) obj_UpdateAll(++gameTick);
}

// Answers how many ticks the round lasted: 0 if it was already over, and 3000 if it still flies
// when the limit is reached.
int Battlefield::Follow(const RoundSlot& round) {
    int ticks = 0;
    for (; rounds_IsActive(round) && ticks < 3000; ++ticks) Tick();
    return ticks;
}
