// tests/code/weapons/weapon_effects_test.cpp
//
// What a weapon asks of the other rooms: its rounds, its sounds, its particle effects, its kick. Sounds, particles
// and the shots of a client are overheard: the linker leads those calls through this file (see CMakeLists.txt).
#include <gmock/gmock.h>

#include <deque>

#include "audio/positional.h"
#include "audio/sound_system.h"
#include "code/ammo/ammo_counts.h"
#include "code/ammo/ammo_effects.h"
#include "code/items/itemdef.h"
#include "code/weapons/inventory.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_firing.h"
#include "effects/effect_instance.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "netgame/sessions.h"
#include "netgame/weapon_messages.h"
#include "render/models/gpm_model.h"
#include "server/players.h"
#include "session/input/key_actions.h"
#include "session/input/mouse.h"
#include "tarn/connection.h"
#include "tests/support/armoury.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

struct SeenEffect : EffectSpawn {
    bool stopped = false;
};

struct Witness {
    std::vector<Shot> shots_for_host;
    std::deque<SeenEffect> effects;  // an instance is the address of its entry
    std::string sounds;              // a sound set is the address of a letter
    std::vector<int32_t> echo_ticks;

    void Hear(const SoundSet* set) {
        if (set) sounds += *reinterpret_cast<const char*>(set);
    }
};

Witness* g_witness = nullptr;

SeenEffect& EffectOf(EffectInstance* instance) { return *reinterpret_cast<SeenEffect*>(instance); }
const SoundSet* Sound(const char* letter) { return reinterpret_cast<const SoundSet*>(letter); }

}  // namespace

// The body that follows stands in for the function of that symbol while there is a witness.
#define OVERHEAR(symbol, Result, parameters, arguments)                            \
    extern "C" Result __real_##symbol parameters;                                  \
    static Result Overhear##symbol parameters;                                     \
    extern "C" Result __wrap_##symbol parameters {                                 \
        return g_witness ? Overhear##symbol arguments : __real_##symbol arguments; \
    }                                                                              \
    static Result Overhear##symbol parameters

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"
// clang-format off
OVERHEAR(_Z18client_FireForHostRK4Shot, void, (const Shot& shot), (shot)) {
    g_witness->shots_for_host.push_back(shot);
}
OVERHEAR(_Z15ptl_SpawnEffectRK11EffectSpawn, EffectInstance*, (const EffectSpawn& spawn), (spawn)) {
    return reinterpret_cast<EffectInstance*>(&g_witness->effects.emplace_back(SeenEffect{spawn}));
}
OVERHEAR(_Z16ptl_MoveInstanceP14EffectInstance7FixVec3St8optionalIS1_Ei, void,
         (EffectInstance* instance, FixVec3 to, std::optional<FixVec3> direction, int32_t intensity),
         (instance, to, direction, intensity)) {
    EffectOf(instance).position = to;
    EffectOf(instance).intensity = intensity;
}
OVERHEAR(_Z23ptl_InstanceStopCheckedP14EffectInstance, void, (EffectInstance* instance), (instance)) {
    EffectOf(instance).stopped = true;
}
OVERHEAR(_Z14sfx_Play3DFullPK3DCBPK8SoundSet7FixVec3, void,
         (const DCB* source, const SoundSet* set, FixVec3 position), (source, set, position)) {
    g_witness->Hear(set);
}
OVERHEAR(_Z16sfx_PlayAttachedRK3DCBPK8SoundSet, void, (const DCB& owner, const SoundSet* set), (owner, set)) {
    g_witness->Hear(set);
}
OVERHEAR(_Z16sfx_QueueDelayed12DelayedSound7FixVec3iPK8SoundSet, void,
         (DelayedSound kind, FixVec3 position, int32_t ticks, const SoundSet* set), (kind, position, ticks, set)) {
    g_witness->echo_ticks.push_back(ticks);
}
// clang-format on
#pragma GCC diagnostic pop

namespace {

using enum WeaponState;
using testing::ElementsAre;
using testing::IsEmpty;

// User point n of the model lies at x = n.
constexpr uint8_t kMuzzle = 2, kEjection = 3;

class WeaponEffects : public testing::Test, public Armoury, public LocalSoldier, public Witness {
protected:
    WeaponEffects() {
        g_witness = this;
        rounds_Init();
        model_.userpoints = mem_AllocArray<GpmUserpoint>(3, "points");
        for (int i = 0; i < 3; ++i) model_.userpoints[i] = {.position = {i + 1, 0, 0}};
        for (VehicleDcb* object : {&gun_, &tank_}) {
            object->graphic = &model_;
            object->loc = soldier.loc;
        }
        for (int entry = 0; entry < 12; ++entry) barrels_[entry] = static_cast<uint8_t>(entry % 3 + 1);
        gun_.parent = &tank_;
    }

    ~WeaponEffects() override {
        g_witness = nullptr;
        sfx_SoundOn = false;
        MouseState = {};
        input_ClearActionQueues();
        server_ClearPlayerSlots();
    }

    // In his hand: a gun that shoots in the tick of the request, recoils from tick 4 and is idle again in tick 9.
    InvSlot& Gun(const std::string& lines = "") {
        EXPECT_EQ(Load("ammoclass_max_carry Bullets 999\n"
                       "weapon Gun\ncategory 3\nround_type Slug\nammoclass Bullets 1\nclipsize 7\nstartrounds 20\n"
                       "action fire\ndelay 3\naction_value 50\nend\naction recoil\ndelay 4\nend\n"
                       "action overheated\nend\n" +
                           lines + "\nend\nweapon Spare\ncategory 2\nend",
                       "ammo default\nend\nammo Slug\nvelocity 62\nmax_age 1\nend"),
                  "");
        return Take("Gun");
    }

    // He takes the seat, and that weapon becomes the one of the gun or of the tank.
    InvSlot& Man(SeatKind seat, VehicleDcb& object, WeaponDef* weapon) {
        InvSlot& slot = *objwpn_GetMountedSlot(object);
        inv_InitSlot(slot, &object, weapon);
        slot.clip_rounds = 7;
        soldier.ride_state = seat;
        soldier.controlled = &object;
        return *(soldier.cur_slot = &slot);
    }

    void FireOnce(int ticks = 1) {
        wpn_RequestFireSimple(soldier.cur_slot);
        Tick(ticks);
    }

    static const RoundSlot& FirstRound() { return *rounds_GetSlot(1); }

    static ItemAction& ActionOf(const InvSlot& slot, WeaponState state) {
        return *slot.weapon->actions[static_cast<size_t>(state)];
    }

    GpmModel model_;
    std::array<uint8_t, 13> barrels_ = {};
    ItemDefS gun_item_ = {.attrib = ItemAttrib::kEWeap};
    ItemDefS tank_item_ = {.type = ItemType::kVehicle, .attrib = {ItemAttrib::kEWeap, ItemAttrib::kPlayerControl}};
    VehicleDcb& gun_ = *AsVehicle(&pools.Add(PoolId::kVehicles, &gun_item_));
    VehicleDcb& tank_ = *AsVehicle(&pools.Add(PoolId::kVehicles, &tank_item_));
};

TEST_F(WeaponEffects, AShotBecomesOneRoundWithThePowerOfItsRequest) {
    InvSlot& slot = Gun("flags PowerThrow");
    wpn_RequestFire(&slot, 200, kActionFireWeapon);
    Tick(20);
    ASSERT_EQ(rounds_CountActive(), 1);
    const RoundSlot& round = FirstRound();
    EXPECT_EQ(std::tuple(round.holder, round.cur_slot, round.ammo_type), std::tuple(&soldier, &slot, 1));
    EXPECT_EQ(round.vel, (FixVec3{200 << 8, 0, 0}));
}

TEST_F(WeaponEffects, AClientHandsItsShotOnOnceWithItsBarrelAndMode) {
    PlacementRec record = {.flags = FlagSet<PlacementFlag>::FromBits(0x40)};
    soldier.placement_rec = &record;
    InvSlot& slot = Gun();
    NetGame = {.networked = true};
    wpn_RequestFire(&slot, 200, kActionFireWeapon);
    Tick(20);
    ASSERT_EQ(shots_for_host.size(), 1u);
    const Shot& shot = shots_for_host[0];
    EXPECT_EQ(std::tuple(shot.shooter, shot.weapon, shot.ammo_index), std::tuple(&soldier, slot.weapon, 1));
    EXPECT_EQ(std::tuple(shot.record_flags, shot.flags, shot.mode), std::tuple(0x40u, 2 + 16 * (7 & 3), 200));
}

// Otherwise every machine of a network game fires the same mine or script shot once more.
TEST_F(WeaponEffects, AClientLaunchesNothingButTheLocalPlayersRounds) {
    struct {
        bool is_host;
        void (*launch)(const Placement&, DCB*, int);
        DCB *holder, *shooter;  // null = no shot
        size_t effects;
    } const cases[] = {
        {true, wpn_LaunchRound, &soldier, &gun_, 1},        {false, wpn_LaunchRound, &soldier, nullptr, 0},
        {true, wpn_PlayFireEffect, &tank_, &tank_, 1},      {false, wpn_PlayFireEffect, &tank_, nullptr, 1},
        {false, wpn_PlayFireEffect, &soldier, &soldier, 1},
    };
    Gun();
    NetGame.networked = true;
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        rounds_Init();
        shots_for_host.clear();
        effects.clear();
        NetGame.is_host = c.is_host;
        gun_.holder = c.holder;
        c.launch({}, &gun_, 0);
        EXPECT_EQ(shots_for_host.empty() ? FirstRound().holder : shots_for_host[0].shooter, c.shooter);
        EXPECT_EQ(rounds_CountActive(), c.is_host);
        EXPECT_EQ(effects.size(), c.effects);
    }
}

TEST_F(WeaponEffects, AHeldTriggerAsksForTheNextShotAsTheRecoilEnds) {
    input_OrderActionsById();
    MouseState.buttons = input_Action(kActionFireWeapon).mouse;
    const auto next_input = [] {
        input_FlushDeferred();
        return input_PopAction().value_or(InputAction{}).id;
    };
    for (const auto& [lines, asks] : {std::pair("flags Auto", true), {"", false}, {"flags Auto\nclipsize 1", false}}) {
        SCOPED_TRACE(lines);
        Gun(lines);
        FireOnce(7);
        EXPECT_EQ(next_input(), 0);
        Tick();
        EXPECT_EQ(next_input(), asks ? kActionFireWeapon : 0);
        EXPECT_EQ(next_input(), 0);
    }
}

TEST_F(WeaponEffects, AShotSoundsWithItsEchoesAndTheLoopTrailsOff) {
    sfx_SoundOn = true;
    InvSlot& slot = Gun("action fire\ndelay 3\ndupsound 3 10\nend");
    ActionOf(slot, kFire).sound = Sound("B");
    ActionOf(slot, kFire).closing_sound = Sound("C");
    slot.weapon->head.set = Sound("H");
    slot.weapon->fire_loop.set = Sound("-");
    slot.weapon->trail_off.set = Sound("T");
    FireOnce(50);
    EXPECT_EQ(sounds, "BHC---------T");
    EXPECT_THAT(echo_ticks, ElementsAre(10, 20));
}

TEST_F(WeaponEffects, TheFlashStaysAtTheMuzzleWhileTheCaseIsThrownOut) {
    gun_.gun_barrels = barrels_;
    InvSlot& slot = Man(SeatKind::kGunner, gun_, Gun().weapon);
    ActionOf(slot, kFire).particle = 1;
    ActionOf(slot, kRecoil).particle = 2;
    for (DCB* local_player : {&soldier, static_cast<DCB*>(nullptr)}) {
        effects.clear();
        LocalPlayer.dcb = local_player;
        FireOnce(10);
        ASSERT_EQ(effects.size(), 2u);
        EXPECT_EQ(std::pair(effects[0].position.x, effects[1].position.x), (std::pair<int, int>(kMuzzle, kEjection)));
        effects[0].free_hook(slot.action_effect, effects[0].hook_argument);
        EXPECT_EQ(slot.action_effect, nullptr);
    }
}

// Otherwise flash and smoke come out of the middle of the hull.
TEST_F(WeaponEffects, AVehiclesOwnGunShowsAtItsBarrelWhoeverFiresIt) {
    tank_.mount_table = barrels_;
    gun_.gun_mode = GunMode::kUseParentWeapon;
    for (const auto& [seat, object] : {std::pair(SeatKind::kController, &tank_), {SeatKind::kGunner, &gun_}}) {
        effects.clear();
        InvSlot& slot = Man(seat, *object, Gun("heat_values 10 2").weapon);
        ActionOf(slot, kFire).particle = 1;
        ActionOf(slot, kOverheated).particle = 2;
        FireOnce();
        EXPECT_EQ(slot.effect_point, kMuzzle);
        Tick(10);
        ASSERT_EQ(effects.size(), 2u);
        EXPECT_EQ(std::pair(effects[0].owner, effects[0].direction.has_value()), (std::pair<DCB*, bool>(&tank_, true)));
        EXPECT_EQ(effects[1].position.x, kMuzzle);
    }
}

TEST_F(WeaponEffects, HeatShowsAboveItsThresholdAndNotWhereAWeaponWasPutAway) {
    InvSlot& slot = Gun("heat_values 25 100\nheat_effect Smoke 0.5");
    ActionOf(slot, kOverheated).particle = 1;
    wpn_AddHeat(slot);
    Tick();
    EXPECT_THAT(effects, IsEmpty());

    for (int shot = 0; shot < 2; ++shot) wpn_AddHeat(slot);
    Tick();
    ASSERT_EQ(effects.size(), 1u);
    EXPECT_EQ(effects[0].intensity, (47 * 1057 - 32768) * 65536 / 32767);
    Tick(15);
    EXPECT_EQ(std::pair(effects[0].intensity, effects[0].stopped), std::pair(2112, false));
    Tick();
    EXPECT_TRUE(effects[0].stopped);

    for (int shot = 0; shot < 3; ++shot) wpn_AddHeat(slot);
    LocalPlayer.chosen_slot = &Give("Spare");
    wpn_RequestSwitchFrom(&slot);
    Tick(100);
    ASSERT_EQ(effects.size(), 2u);
    EXPECT_TRUE(effects[1].stopped);
}

TEST_F(WeaponEffects, OnlyATankIsRockedByItsGunAndNoneFiresAtAServicePoint) {
    Man(SeatKind::kGunner, gun_, Gun().weapon);
    soldier.parent = &gun_;
    FireOnce(10);
    EXPECT_EQ(tank_.recoil_force, 0);
    tank_item_.move_function = "ctank";
    FireOnce(10);
    EXPECT_EQ(std::pair(tank_.recoil_force, tank_.recoil_dir), std::pair(50, FixVec3{-kFixOne, 0, 0}));

    ItemDefS pad_item = {.attrib2 = ItemAttrib2::kFarp};
    tank_.parent = &pools.Add(PoolId::kStatics, &pad_item);
    tank_.flags2.Set(DcbFlag2::kOnServiceFace);
    FireOnce(10);
    EXPECT_EQ(rounds_CountActive(), 2);
}

TEST_F(WeaponEffects, TheHostOfANetworkGameReloadsFromThePlayersRecord) {
    const InvSlot& local = Gun();
    NetGame.networked = true;
    SrvPlayer* server_record = server_PlayerAdd({}, std::make_shared<TarnNPConnection>(1, nullptr));
    server_record->soldier = &soldier;
    InvSlot& kept = server_record->slots[local.weapon->SlotNumber()];
    inv_InitSlot(kept, &soldier, local.weapon);
    inv_SetAmmoCount(soldier, local.weapon->ammo_class, 9);
    inv_RepackClips(local.weapon->SlotNumber(), soldier);
    EXPECT_EQ(std::tuple(kept.clip_rounds, server_record->class_counts[11], LocalPlayer.class_counts[11]),
              std::tuple(7, 2, 13));
}

}  // namespace
