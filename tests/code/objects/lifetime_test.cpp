#include "code/objects/lifetime.h"

#include <random>

#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "code/avatars/charattr.h"
#include "code/objects/carrying.h"
#include "code/objects/reactions.h"
#include "code/seats/seats.h"
#include "code/weapons/gun_groups.h"
#include "code/weapons/mounted_weapon.h"
#include "effects/debris.h"
#include "hud/context.h"
#include "hud/hud.h"
#include "hud/map/radar.h"
#include "hud/markers.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/players.h"
#include "session/session.h"
#include "tests/code/yard.h"
#include "tests/effects/particles/particle_stage.h"
#include "tests/support/ear.h"
#include "weapons/local_player.h"

namespace {

using Lifetime = Yard;

TEST_F(Lifetime, AFreedSoldierDropsHisLoadAndLeavesHisSeatFirst) {
    PersonDcb& soldier = PlaceSoldier(0, 0);
    VehicleDcb &gun = PlaceThing("Gun Post", At(1, 0, 0)), &thing = PlaceThing("Dispatch Case", At(50, 0, 0));
    dcb_PickUp(thing, soldier);
    seat_Enter(kUseGunPoint, gun, soldier);
    ASSERT_EQ(gun.holder, &soldier);

    const FixVec3 stood = soldier.loc.pos;
    dcb_Free(&soldier);
    dcb_Free(&soldier);
    EXPECT_EQ(thing.loc.pos, stood + Metres(0, 0, 0.25));
    EXPECT_FALSE(thing.holder || gun.holder);
    EXPECT_THAT(gun.seat_riders, testing::Each(kNoHandle));
    EXPECT_TRUE(soldier.type_index == 0 && soldier.player_no == kNoPlayer && soldier.freed);
    EXPECT_NE(dcb_PoolFindFree(PoolId::kPeople, Reuse::kNo), &soldier);

    // On a guest's machine nobody leaves a seat by himself, and the gun would stay taken.
    PersonDcb& gunner = PlaceSoldier(0, 0);
    seat_Enter(kUseGunPoint, gun, gunner);
    NetGame = {.networked = true};
    dcb_Free(&gunner);
    EXPECT_THAT(gun.seat_riders, testing::Each(kNoHandle));
}

TEST_F(Lifetime, APlayerWhoseGunIsFreedHasHisOwnWeaponAtOnce) {
    PersonDcb& player = PlacePlayer(0, 0);
    InvSlot* carbine = player.cur_slot;
    const Lorry lorry = PlaceLorry(At(1, 0, 0));
    const uint8_t group = lorry.vehicle.gun_group;
    seat_Enter(kUseGunPoint, lorry.gun, player);
    for (int tick = 0; tick < 200; ++tick) wpn_UpdateAll();
    ASSERT_EQ(player.cur_slot, &lorry.gun.gun_slot);

    dcb_Free(&lorry.vehicle);
    EXPECT_EQ(lorry.gun.type_index, 0);
    EXPECT_FALSE(GunGroups[group].in_use);
    EXPECT_EQ(player.controlled, nullptr);
    EXPECT_EQ(player.cur_slot, carbine);
    for (int tick = 0; tick < 200; ++tick) wpn_UpdateAll();
    EXPECT_TRUE(inv_IsSlotReady(player.cur_slot));
}

// His claymore goes off while he sits at a gun.
TEST_F(Lifetime, FreeingWhatHePlacedLeavesHimInHisSeat) {
    PersonDcb& soldier = PlaceSoldier(0, 0);
    DCB &gun = Place("Gun Post", At(1, 0, 0)), &charge = Place("Crate", At(20, 0, 0));
    seat_Enter(kUseGunPoint, gun, soldier);
    charge.holder = &soldier;
    dcb_Free(&charge);
    EXPECT_EQ(soldier.controlled, &gun);
}

TEST_F(Lifetime, TheDisplayForgetsWhatIsFreedAndNothingElse) {
    DCB &player = PlacePlayer(0, 0), &enemy = PlaceSoldier(9, 0), &gun = Place("Gun Post", At(1, 0, 0));
    hud_ViewObject = HudContext.object = &player;
    hud_CrosshairObject = hud_GoalMarkerObject = HudContext.target = HudSpot.object = &enemy;
    HudContext.vehicle = &gun;
    hud_ResetMarkers();
    for (const DCB* marked : {&enemy, &gun}) hud_AddMarker({.handle = dcb_GetHandle(marked)});
    hud_SetTargetMarker(&enemy, At(50, 0, 0), 5, 100, 1);
    ASSERT_TRUE(hud_FindNearestTargetMarker({}, 1, kNoTeam));

    dcb_Free(&enemy);
    hud_AgeMarkers(99);
    EXPECT_TRUE(hud_FindNearestTargetMarker({}, 1, kNoTeam)) << "what was reported stays marked for its time";
    EXPECT_EQ(std::ranges::count(hud_Markers(), dcb_GetHandle(&enemy), &HudMarker::handle), 0);
    EXPECT_NE(hud_FindMarker(gun), nullptr);
    EXPECT_FALSE(hud_CrosshairObject || hud_GoalMarkerObject || HudContext.target || HudSpot.object);
    EXPECT_EQ(HudContext.vehicle, &gun);
    dcb_Free(&gun);
    EXPECT_EQ(HudContext.vehicle, nullptr);
    EXPECT_EQ(std::exchange(hud_ViewObject, nullptr), &player);
}

// Or a house with two chimneys leaves one of them smoking in the air.
TEST_F(Lifetime, AllEmittersEndWithTheirObject) {
    const ParticleStage stage(Emitter("smoke", "flags = FOREVEREMIT;emit_rate = 90;age = 0.1"));
    DCB& thing = Place("Gun Post", At(0, 0, 0));
    thing.def->effects.fx.effect = ptl_FindEffect("smoke");
    thing.def->effects.fx.points = 0b11;
    for (int start = 0; start < 2; ++start) {
        dcb_StartEffectEmitters(thing);
        stage.Run(30);
        EXPECT_EQ(ptl_InstanceCount(), 2);
    }
    dcb_Free(&thing);
    stage.Run(30);
    EXPECT_EQ(ptl_InstanceCount(), 0);
}

TEST_F(Lifetime, ARepeatedSoundEndsWithItsObject) {
    const Ear ear;
    DCB& thing = Place("Crate", At(0, 0, 0));
    sfx_Listener.pos = thing.loc.pos;
    sndemit_Add(0, 0, sfx_FindSound("DRY_CLAYSATCH"), thing);
    const auto is_heard = [&] {
        for (int tick = 0; tick < kTicksPerSecond; ++tick) debris_Tick();
        return std::exchange(snd_Channel[kFirstFreeChannel].active, {}).sample != &kSilentSample;
    };
    EXPECT_TRUE(is_heard());
    dcb_Free(&thing);
    thing.loc.pos = sfx_Listener.pos;  // where the next in its slot may stand
    EXPECT_FALSE(is_heard());
}

TEST_F(Lifetime, ACloneSharesNothingThatFreeingItWouldTakeAway) {
    PersonDcb& soldier = PlaceSoldier(0, 0);
    DCB& thing = Place("Dispatch Case", At(5, 0, 0));
    dcb_PickUp(thing, soldier);
    soldier.respawns = 3;
    soldier.placement_rec->order = 7;

    PersonDcb* clone = AsPerson(dcb_Clone(soldier));
    ASSERT_NE(clone, nullptr);
    EXPECT_EQ(clone->respawns, 0);
    EXPECT_EQ(clone->placement_rec->order, 7);
    EXPECT_EQ(clone->placement_rec->object, clone);
    EXPECT_TRUE(clone->anim_main && clone->anim_main != soldier.anim_main);
    dcb_Free(clone);
    EXPECT_EQ(thing.holder, &soldier);
    EXPECT_EQ(soldier.placement_rec->object, &soldier);
    EXPECT_EQ(dcb_Clone(Place("Effect", At(0, 0, 0))), nullptr);
}

TEST_F(Lifetime, AFullPoolRefusesTheNextObjectAndLosesNone) {
    charattr_Load();
    for (const auto& [pool, item] :
         {std::pair{PoolId::kPeople, "Guard Rifleman"}, {PoolId::kVehicles, "Crate"}, {PoolId::kStatics, "Palm"}}) {
        SCOPED_TRACE(item);
        DCB& first = Place(item, At(0, 0, 0));
        const int capacity = dcb_Pool(pool).capacity;
        for (int ssn = 1; ssn < capacity; ++ssn) dcb_Clone(first)->ssn = ssn;
        EXPECT_EQ(dcb_Clone(first), nullptr);

        dcb_Free(dcb_Pool(pool).Slot(7));
        dcb_Clone(first)->ssn = 7;
        for (int slot = 0; slot < capacity; ++slot) ASSERT_EQ(dcb_Pool(pool).Slot(slot)->ssn, slot);
        EXPECT_EQ(CountOf(pool, item), capacity);
    }
    const auto player = std::make_unique<SrvPlayer>();
    EXPECT_EQ(dcb_CreatePlayer(*player, 0, kClassRifleman), nullptr);
    EXPECT_EQ(player->soldier, nullptr);

    // The palm breaks all the same, without a piece.
    DCB& palm = *dcb_Pool(PoolId::kStatics).Slot(0);
    Hit(palm, 0, 200);
    EXPECT_NE(palm.break_state, 0);
}

TEST_F(Lifetime, ACloneWithoutAPlacementRecordTakesNoSlot) {
    PersonDcb& soldier = PlaceSoldier(0, 0);
    DCB hoarder = {};
    while (dcb_AllocPlacementRecord(hoarder)) {
    }
    EXPECT_EQ(dcb_Clone(soldier), nullptr);
    EXPECT_EQ(CountOf(PoolId::kPeople, soldier.def->name), 1);
}

TEST_F(Lifetime, APlayerGetsTheSoldierOfHisClassOrNone) {
    charattr_Load();
    const auto player = std::make_unique<SrvPlayer>();
    player->number = 3;
    player->team = 2;
    EXPECT_NE(ErrorsOf([&] { EXPECT_EQ(dcb_CreatePlayer(*player, 0, 15), nullptr); }), "");
    EXPECT_EQ(dcb_Pool(PoolId::kPeople).used, 0);

    const PersonDcb* soldier = dcb_CreatePlayer(*player, 0, kClassSniper);
    ASSERT_NE(soldier, nullptr);
    EXPECT_EQ(player->soldier, soldier);
    EXPECT_EQ(soldier->def->name.view(), "Sniper");
    EXPECT_TRUE(soldier->flags.HasAll({DcbFlag::kPlayer, DcbFlag::kHidden}));
    EXPECT_TRUE(soldier->player_no == 3 && soldier->team == 2 && soldier->hit_points == soldier->def->hit_points);
    EXPECT_TRUE(soldier->anim_main && soldier->placement_rec && soldier->combo);
}

// Objects are made, linked in every way and freed at random. A link that outlives its object names a stranger as soon
// as the slot is taken again.
class Churn : public Yard {
protected:
    static std::vector<DCB*> Live() {
        std::vector<DCB*> all;
        for (const PoolId pool : kAllPools) {
            for (DCB& object : dcb_Objects(pool)) all.push_back(&object);
        }
        return all;
    }

    int Below(size_t count) { return static_cast<int>(dice_() % count); }

    void Create() {
        const FixVec3 at = At(Below(30), Below(30), 0);
        const bool has_room_for_more = dcb_Pool(PoolId::kVehicles).used < 1000;
        if (Below(8) == 0 && has_room_for_more) return void(PlaceLorry(at));
        if (DCB* copy = dcb_Clone(*patterns_[Below(patterns_.size())])) {
            copy->loc.pos = at;
            if (objwpn_IsMountedGun(*copy)) copy->def->ai.init(*copy);
        }
    }

    void Link(DCB& a, DCB& b) {
        PersonDcb* person = AsPerson(&a);
        if (&a == &b) return;
        switch (Below(6)) {
            case 0:
                if (person && b.def->attrib.Has(ItemAttrib::kTakeable) && !a.carried) dcb_TryPickUp(b, a);
                break;
            case 1:
                if (person) person->target_obj = person->look_target = person->last_attacker = person->fired_at = &b;
                if (a.placement_rec) a.placement_rec->lock_target = a.placement_rec->order_obj = &b;
                break;
            case 2:
                if (!objwpn_IsMountedGun(a) && !a.controlled && !AsPerson(&b) && !b.parent) a.parent = &b;
                a.killer = &b;
                break;
            case 3:
                if (person) Fire("AMMO_GRENADE", Aimed(At(0, 0, 900), At(0, 1, 900)), &a);
                break;
            default:
                if (const std::optional<Seat> seat = person ? seat_FindFree(&a, b) : std::nullopt)
                    seat_Enter(seat->point, *seat->carrier, a);
        }
    }

    static void CheckLinks(const DCB& object) {
        const auto check = [](auto... links) {
            const std::array<bool, sizeof...(links)> stale = {(links && links->type_index == 0)...};
            if (std::ranges::count(stale, true) != 0) ADD_FAILURE() << "stale: " << testing::PrintToString(stale);
        };
        check(object.killer, object.holder, object.carried, object.controlled, object.attached_to, object.parent);
        if (const PersonDcb* p = AsPerson(&object)) check(p->target_obj, p->look_target, p->last_attacker, p->fired_at);
        if (const VehicleDcb* v = AsVehicle(&object)) check(v->gun_slot.holder);
        if (const PlacementRec* r = object.placement_rec) check(r->lock_target, r->order_obj, r->object);
        check(dcb_FromHandle(dcb_GetHandle(object.cur_slot)), dcb_FromHandle(dcb_GetHandle(object.prev_slot)));

        ASSERT_TRUE(!object.carried || object.carried->holder == &object);
        ASSERT_EQ(object.controlled != nullptr, object.ride_state != SeatKind::kOnFoot);
        ASSERT_TRUE(!object.controlled ||
                    std::ranges::count(object.controlled->seat_riders, dcb_GetHandle(&object)) == 1);
        for (const DcbHandle rider : object.seat_riders)
            ASSERT_TRUE(rider == kNoHandle || dcb_FromHandle(rider)->controlled == &object);
        ASSERT_TRUE(object.gun_group == 0 || GunGroups[object.gun_group].in_use);
    }

    static void CheckTables() {
        for (const GunGroup& group : GunGroups) {
            for (const DCB* member : group.members) ASSERT_NE(member->type_index, 0);
        }
        for (const RoundSlot& round : rounds_GetTable()) {
            ASSERT_TRUE(!rounds_IsActive(round) || !round.holder || round.holder->type_index != 0);
        }
        ASSERT_TRUE(LocalPlayer.dcb->cur_slot && LocalPlayer.dcb->cur_slot->weapon);
    }

    std::mt19937 dice_{11};
    std::vector<DCB*> patterns_ = {&PlaceSoldier(0, 0, 1), &PlaceSoldier(2, 0, 1), &Place("Gun Post", At(4, 0, 0)),
                                   &Place("Dispatch Case", At(6, 0, 0)), &Place("Generator", At(8, 0, 0))};
};

TEST_F(Churn, NoLinkOutlivesItsObject) {
    const DCB& player = PlacePlayer(10, 0);
    int mounted = 0, freed_in_use = 0;
    for (int step = 0; step < 12000; ++step) {
        std::vector<DCB*> live = Live();
        std::erase_if(live, [&](DCB* object) { return std::ranges::count(patterns_, object) != 0; });
        DCB &a = *live[Below(live.size())], &b = *live[Below(live.size())];
        const int act = Below(10);
        if (act < 2 && live.size() < 24) {
            Create();
        } else if (act == 2 && &a != &player) {
            freed_in_use += a.holder || a.controlled || a.carried;
            dcb_Free(&a);
        } else {
            Link(a, b);
            mounted += a.controlled != nullptr;
        }
        if (step % 16 == 0) wpn_UpdateAll();
        for (const DCB* object : Live()) CheckLinks(*object);
        CheckTables();
        ASSERT_FALSE(HasFailure()) << "in step " << step;
    }
    EXPECT_GT(mounted, 300);
    EXPECT_GT(freed_in_use, 50);
}

}  // namespace
