// tests/support/battle.cpp
#include "tests/support/battle.h"

#include <stdexcept>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/random.h"
#include "core/text/text.h"
#include "mission/placement_rec.h"
#include "session/game_loop.h"
#include "session/input/input_record.h"
#include "tests/support/mission_text.h"
#include "weapons/rounds.h"

namespace {

// Effects and other pools are left out of the count and the digest. The order matters to Digest.
constexpr PoolId kWorldPools[] = {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics, PoolId::kMarkers};

// Every third has a crew of its own; a soldier steps into each of the others.
struct VehicleKind {
    const char* item;
    bool needs_driver;
    const char* placing;
};
constexpr VehicleKind kVehicles[] = {
    {"Galesworn Tank", false, "route road"},
    {"Scout Car", true, "route road"},
    {"Gunship", false, "above 25 hover route sky ai gunship"},
    {"Gun Truck", true, "route road"},
    {"Tank", true, "route road"},
    {"Strike Plane", false, "above 25 hover route sky ai plane"},
    {"Motorbike", true, "route road"},
    {"Ore Train", false, "route road"},
    {"Amphibian", true, "route road"},
    {"Patrol Boat", true, "route lane"},
};

// The seed is fixed, so the same size gives the same mission in each run.
std::string Things(const BattleSize& size) {
    std::string text;
    uint32_t seed = 7;
    const auto place = [&](int count, std::initializer_list<const char*> items) {
        for (int i = 0; i < count; ++i) {
            const int x = 180 + math_RandStep(seed) % size.ground, y = -740 + math_RandStep(seed) % 500;
            text += text_Format("place \"%s\" %d %d heading %d\n", {items.begin()[i % items.size()], x, y, i % 360});
        }
    };
    // With the default 3000 objects the pool is 1200: 1160 crates and barrels, 1200 trees, lamps
    // and houses, and 536 effects. With 64 soldiers and 20 vehicles that makes 2980; the 20 left
    // over are for the guns, as each vehicle is counted twice.
    const int pool = size.objects * 2 / 5;  // some vehicles have guns that are objects too
    place(pool - 2 * size.vehicles, {"Crate", "Fuel Barrel", "Crate"});
    place(pool, {"Pine", "Oak", "Lamp Post", "Pine", "Oak", "House", "Pine", "Oak"});
    place(size.objects - 2 * pool - size.soldiers, {"Effect"});
    return text;
}

// Fills script along with the text, because the lines that put drivers into vehicles use the keys
// given out here.
std::string MissionText(const BattleSize& size, std::string& script) {
    std::string text = R"(
terrain isle1
hour 9
weapon WPN_M4AUTO
start 292 -580
route road 250 -600 radius 12, 420 -600 radius 12, 420 -420 radius 12, 250 -420 radius 12
route lane 850 -600 radius 12, 900 -700 radius 12, 950 -600 radius 12
route sky 250 -600 above 25 radius 25, 450 -600 above 25 radius 25, 450 -400 above 25 radius 25
)";
    for (int i = 0; i < size.vehicles; ++i) {
        const VehicleKind& kind = kVehicles[i % std::size(kVehicles)];
        const bool sails = std::string_view(kind.item) == "Patrol Boat";
        // Land and air vehicles stand five to a row: number 7 is at 320 -560. Boats start in the
        // water further east.
        text += text_Format("place \"%s\" %d %d side %d group vehicles key %d %s\n",
                            {kind.item, sails ? 850 + i : 230 + i % 5 * 45, sails ? -640 : -620 + i / 5 * 60, 1 + i % 2,
                             100 + i, kind.placing});
        // Vehicle i has key 100 + i and its driver is soldier 200 + i. So there must be more
        // soldiers than vehicles, and no more than 100 vehicles, or the keys would overlap. Both
        // take their side from i, which puts the driver on the side of his vehicle.
        if (kind.needs_driver) script += text_Format("IF past 0 ENTER ssn2ssn %d %d END\n", {200 + i, 100 + i});
    }
    for (int i = 0; i < size.soldiers - 1; ++i) {
        const int side = 1 + i % 2;
        text += text_Format("place \"%s Rifleman\" %d %d heading %d side %d key %d alert red\n",
                            {side == 1 ? "Guard" : "Galesworn", 220 + i * size.ground * 2 / 5 / size.soldiers,
                             side == 1 ? -570 : -510, side == 1 ? 0 : 180, side, 200 + i});
    }
    return text + Things(size) + "at start do set vehicles patrolling\n";
}

}  // namespace

Battle::Battle(const BattleSize& size, const PlayOptions& options) : player(options), size_(size) {
    std::string script;
    const std::string text = MissionText(size, script);
    PutMission(player.Folder(), "battle", text, script);
    if (!player.StartMission("battle.bms")) throw std::runtime_error("the battle does not start");
    player.Soldier().flags.Set(DcbFlag::kRoundsPass);  // or he would see little but his own blood
    // Twenty seconds pass before anyone measures, so that the drivers are aboard, the vehicles
    // under way and the rounds in the air. Some frames are drawn too, so that the first measured
    // one is not the first of all.
    for (int ticks = 0; ticks < Seconds(20); ++ticks) {
        Prepare();
        Tick();
        if (ticks % 8 == 0) Draw();
    }
}

// Hit points are filled up before each tick, so that nobody wears down, and rounds are replaced as
// they end: if 180 of 200 still fly, 20 are fired.
void Battle::Prepare() {
    std::vector<DCB*> soldiers;
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles}) {
        for (DCB& object : dcb_Objects(pool)) {
            if (dcb_IsPerson(object) || dcb_IsVehicle(object)) object.hit_points = 30000;
        }
    }
    for (PersonDcb& soldier : dcb_People()) soldiers.push_back(&soldier);
    // Picks with a seed of its own and so takes no numbers from the game's streams, which Digest
    // includes.
    const auto any = [&]() -> DCB& { return *soldiers[math_RandStep(seed_) % soldiers.size()]; };
    while (rounds_CountActive() < size_.rounds) {
        DCB& shooter = any();
        const FixVec3 line = any().loc.pos - shooter.loc.pos;
        rounds_Fire({.loc = {shooter.loc.pos + shooter.view_offset, math_Bearing(line), math_Elevation(line), 0},
                     .shooter = &shooter,
                     .ammo = 1});
    }
}

void Battle::Tick() { kGameLoopState.tick(); }

void Battle::Draw() { kGameLoopState.draw(); }

int Battle::Objects() const {
    int count = 0;
    for (const PoolId pool : kWorldPools) {
        for ([[maybe_unused]] const DCB& object : dcb_Objects(pool)) ++count;
    }
    return count;
}

uint32_t Battle::Digest() const {
    uint32_t digest = 0;
    // The rotation makes the order count: 1 then 2 gives 32 * 31 + 2 = 994, while 2 then 1 gives
    // 1985.
    const auto add = [&](int32_t value) { digest = std::rotl(digest, 5) * 31 + static_cast<uint32_t>(value); };
    for (const PoolId pool : kWorldPools) {
        for (const DCB& object : dcb_Objects(pool)) {
            const auto& [pos, yaw, pitch, roll] = object.loc;
            for (const int32_t value : std::to_array<int32_t>({pos.x, pos.y, pos.z, yaw, pitch, roll})) add(value);
        }
    }
    // A run that drew one random number more differs here, even if nothing has moved differently
    // yet.
    for (const uint32_t stream : {math_RandState, math_RandStateB, math_RandStateC}) add(static_cast<int32_t>(stream));
    return digest;
}
