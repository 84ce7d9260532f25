// tests/code/weapons/weapon_effects_test.cpp
//
// What a weapon asks of the other rooms: its rounds, its sounds, its particle effects, its kick.
#include <gmock/gmock.h>

#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "code/ammo/ammo_counts.h"
#include "code/ammo/ammo_effects.h"
#include "code/items/itemdef.h"
#include "code/weapons/inventory.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/weapon_firing.h"
#include "core/math/math_float.h"
#include "effects/particle_system.h"
#include "effects/particles/definition_files.h"
#include "effects/particles/manager.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "netgame/sessions.h"
#include "netgame/weapon_messages.h"
#include "render/models/gpm_model.h"
#include "server/players.h"
#include "session/input/key_actions.h"
#include "session/input/mouse.h"
#include "session/session.h"
#include "tarn/connection.h"
#include "tests/support/armoury.h"
#include "tests/support/ear.h"
#include "weapons/local_player.h"
#include "weapons/rounds.h"

namespace {

using enum WeaponState;
using testing::ElementsAre;
using testing::IsEmpty;

// User point n of the model lies at x = n. Two barrels take turns; a clip of seven rounds begins with the left one.
constexpr uint8_t kMuzzle = 2, kEjection = 3, kLeftMuzzle = 5, kLeftEjection = 6;

// The rate tells the intensity: 1 at none, 201 at full.
constexpr char kParticles[] =
    "[particledef]\n{\nid = puff;\nflags = EMITVECTOR;\nemit_dur = 1;\nemit_rate = 101;\nemit_rate_adj = 100;\nage = "
    "1;\n}\n"
    "[effectdef]\n{\nid = one;\npdefs = puff;\n}\n[effectdef]\n{\nid = two;\npdefs = puff;\n}\n";

// Nothing steps the particles here, so every effect stays in the list.
const std::vector<EffectInstance*>& Effects() { return ptl_Manager()->live; }
const ParticleSystem& Emitter(size_t effect) { return *Effects().at(effect)->systems.at(0); }
int PlaceOf(size_t effect) { return math_VecFromD3D(Emitter(effect).position).x; }
double IntensityOf(size_t effect) { return (1 / Emitter(effect).clock.interval - 1) / 200 * kFullIntensity; }
bool IsStopped(size_t effect) { return Emitter(effect).clock.left == 0; }

class WeaponEffects : public testing::Test, public Armoury, public LocalSoldier {
protected:
    WeaponEffects() {
        folder.PutText("ptl/test.ptl", kParticles);
        auto manager = std::make_unique<ParticleManager>();
        DefinitionReader(manager->library).ReadAll("ptl\\", ".ptu");
        EXPECT_TRUE(manager->library.ResolveDefs());
        ptl_SetManager(std::move(manager));
        EXPECT_EQ(ptl_FindEffect("one"), 1);
        EXPECT_EQ(ptl_FindEffect("two"), 2);
        rounds_Init();
        model_.userpoints = mem_AllocArray<GpmUserpoint>(6, "points");
        for (int i = 0; i < 6; ++i) model_.userpoints[i] = {.position = {i + 1, 0, 0}, .direction = {kFixOne, 0, 0}};
        for (VehicleDcb* object : {&gun_, &tank_}) {
            object->graphic = &model_;
            object->loc = soldier.loc;
        }
        for (int entry = 0; entry < 12; ++entry) barrels_[entry] = static_cast<uint8_t>(entry % 6 + 1);
        gun_.parent = &tank_;
    }

    ~WeaponEffects() override {
        ptl_DestroyManager();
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
                       "ammo default\nai_launcheffect one\nend\nammo Slug\nvelocity 62\nmax_age 1\nend"),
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

TEST_F(WeaponEffects, AClientFiresItsShotOnceAndAtOnce) {
    Gun("flags PowerThrow");
    NetGame = {.networked = true};
    wpn_RequestFire(soldier.cur_slot, 200, kActionFireWeapon);
    Tick(20);
    ASSERT_EQ(rounds_CountActive(), 1);
    EXPECT_EQ(std::tuple(FirstRound().holder, FirstRound().ammo_type), std::tuple(&soldier, 1));
    EXPECT_EQ(FirstRound().vel, (FixVec3{200 << 8, 0, 0}));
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
        ptl_KillAll();
        NetGame.is_host = c.is_host;
        gun_.holder = c.holder;
        c.launch({}, &gun_, 0);
        EXPECT_EQ(FirstRound().holder, c.shooter);
        EXPECT_EQ(rounds_CountActive(), c.shooter != nullptr);
        EXPECT_EQ(Effects().size(), c.effects);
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
    const Ear ear;
    std::vector<SetPlan> sets;
    for (const std::string name : {"begin", "close", "head", "loop", "tail"}) {
        folder.Put(name + ".wav", EncodeWave(Tone(882, 50), 44100));
        sets.push_back({name, {{.files = {name + ".wav"}, .far_range = 200}}, 200});
    }
    folder.Put("game.lwf", EncodeSoundBank(sets));
    InvSlot& slot = Gun("action fire\ndelay 3\nsoundset begin\nsoundsetend close\ndupsound 3 15\nend");
    slot.weapon->head.set = sfx_FindSound("head");
    slot.weapon->fire_loop.set = sfx_FindSound("loop");
    slot.weapon->trail_off.set = sfx_FindSound("tail");
    sfx_SetListener(soldier.loc);

    std::map<std::string, std::vector<int>> heard;  // in which ticks
    wpn_RequestFireSimple(&slot);
    for (int tick = 0; tick < 50; ++tick) {
        sfx_TickDelayed();
        Tick();
        sfx_Update(gameTick);
        for (const SetPlan& set : sets) {
            if (snd_CountSampleUsers(sndtrig_PickSample(sfx_FindSound(set.name))->sample) != 0)
                heard[set.name].push_back(tick);
        }
        ear.Hear(700);
    }
    EXPECT_THAT(heard["begin"], ElementsAre(0));
    EXPECT_THAT(heard["head"], ElementsAre(0));
    EXPECT_THAT(heard["close"], ElementsAre(0, 15, 30));
    EXPECT_THAT(heard["tail"], ElementsAre(10));
    EXPECT_EQ(heard["loop"].size(), 9u + AttachedLoop().lifetime);
}

TEST_F(WeaponEffects, TheFlashStaysAtTheMuzzleWhileTheCaseIsThrownOut) {
    gun_.gun_barrels = barrels_;
    InvSlot& slot = Man(SeatKind::kGunner, gun_, Gun().weapon);
    ActionOf(slot, kFire).particle = 1;
    ActionOf(slot, kFire).start_delay = 2;  // the flash comes before the shot, and from the same barrel
    ActionOf(slot, kRecoil).particle = 2;
    struct {
        DCB* local_player;
        int muzzle, ejection;
    } const cases[] = {{&soldier, kLeftMuzzle, kLeftEjection}, {nullptr, kMuzzle, kEjection}};
    for (const auto& [local_player, muzzle, ejection] : cases) {
        ptl_KillAll();
        LocalPlayer.dcb = local_player;
        FireOnce(12);
        ASSERT_EQ(Effects().size(), 2u);
        EXPECT_EQ(std::pair(PlaceOf(0), PlaceOf(1)), std::pair(muzzle, ejection));
        ptl_KillAll();
        EXPECT_EQ(slot.action_effect, nullptr);
    }
}

TEST_F(WeaponEffects, ThePlayerCanDoWithoutCasesAndSmoke) {
    InvSlot& slot = Gun("heat_values 50 100\nheat_effect Smoke 0.1");
    for (const WeaponState state : {kFire, kRecoil, kOverheated}) ActionOf(slot, state).particle = 1;
    GameRecord.no_casings = GameRecord.no_smoke = true;
    FireOnce(10);
    EXPECT_EQ(Effects().size(), 1u);  // the flash
    GameRecord.no_casings = GameRecord.no_smoke = false;
    FireOnce(10);
    EXPECT_EQ(Effects().size(), 4u);
}

// Otherwise flash and smoke come out of the middle of the hull.
TEST_F(WeaponEffects, AVehiclesOwnGunShowsAtItsBarrelWhoeverFiresIt) {
    tank_.mount_table = barrels_;
    gun_.gun_mode = GunMode::kUseParentWeapon;
    for (const auto& [seat, object] : {std::pair(SeatKind::kController, &tank_), {SeatKind::kGunner, &gun_}}) {
        ptl_KillAll();
        InvSlot& slot = Man(seat, *object, Gun("heat_values 10 2").weapon);
        ActionOf(slot, kFire).particle = 1;
        ActionOf(slot, kOverheated).particle = 2;
        FireOnce();
        EXPECT_EQ(PlaceOf(0), kLeftMuzzle);
        Tick(20);
        ASSERT_EQ(Effects().size(), 2u);
        EXPECT_EQ(Effects()[0]->owner, &tank_);
        EXPECT_GT(Emitter(0).direction.z, 0.99f);  // ahead
        EXPECT_EQ(std::pair(PlaceOf(0), PlaceOf(1)), (std::pair<int, int>(kLeftMuzzle, kLeftMuzzle)));
    }
}

TEST_F(WeaponEffects, HeatShowsAboveItsThresholdAndNotWhereAWeaponWasPutAway) {
    InvSlot& slot = Gun("heat_values 25 100\nheat_effect Smoke 0.5");
    ActionOf(slot, kOverheated).particle = 1;
    wpn_AddHeat(slot);
    Tick();
    EXPECT_THAT(Effects(), IsEmpty());

    for (int shot = 0; shot < 2; ++shot) wpn_AddHeat(slot);
    Tick();
    ASSERT_EQ(Effects().size(), 1u);
    EXPECT_NEAR(IntensityOf(0), (47 * 1057 - 32768) * 65536 / 32767, 1);
    Tick(15);
    EXPECT_NEAR(IntensityOf(0), 2112, 1);
    EXPECT_FALSE(IsStopped(0));
    Tick();
    EXPECT_TRUE(IsStopped(0));

    for (int shot = 0; shot < 3; ++shot) wpn_AddHeat(slot);
    LocalPlayer.chosen_slot = &Give("Spare");
    wpn_RequestSwitchFrom(&slot);
    Tick(100);
    ASSERT_EQ(Effects().size(), 2u);
    EXPECT_TRUE(IsStopped(1));
}

// When this fails, it stays in the air for the rest of the mission.
TEST_F(WeaponEffects, SmokeEndsWithTheUseOfItsWeapon) {
    InvSlot& slot = Gun("heat_values 25 100\nheat_effect Smoke 0.5");
    ActionOf(slot, kOverheated).particle = 1;
    const auto ends_with = [](InvSlot& hot, auto loss) {
        ptl_KillAll();
        for (int shot = 0; shot < 3; ++shot) wpn_AddHeat(hot);
        wpn_UpdateAll();
        EXPECT_FALSE(IsStopped(0));
        loss();
        wpn_UpdateAll();
        return IsStopped(0);
    };
    WeaponDef* weapon = slot.weapon;
    EXPECT_TRUE(ends_with(slot, [&] { inv_InitSlot(slot, &soldier, nullptr); })) << "dropped";
    EXPECT_TRUE(ends_with(Man(SeatKind::kGunner, gun_, weapon), [&] {
        soldier.cur_slot = nullptr;
        gun_.flags.Set(DcbFlag::kHidden);
    })) << "on a wreck";
}

TEST_F(WeaponEffects, AHotWeaponThatAGunnerHasFromHisVehicleFiresNoFaster) {
    gun_.gun_mode.Set(GunMode::kUseParentWeapon);
    InvSlot& slot = Man(SeatKind::kGunner, gun_, Gun("heat_values 25 100").weapon);
    tank_.cur_slot = &slot;
    wpn_AddHeat(slot);
    FireOnce(9);
    EXPECT_EQ(slot.state, kRecoil);
    Tick();
    EXPECT_EQ(slot.state, kIdle);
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
