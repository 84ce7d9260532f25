// tests/code/actions/action_effects_test.cpp
//
// Which point of which model, on which object, an effect is put at.
#include "code/actions/action_effects.h"

#include "code/items/itemdef.h"
#include "render/models/gpm_model.h"
#include "tests/support/armoury.h"

namespace {

struct ThreePoints : GpmModel {
    ThreePoints() {
        userpoints = mem_AllocArray<GpmUserpoint>(3, "points");
        for (int i = 0; i < 3; ++i)
            userpoints[i] = {.position = {0, 0, (i + 1) * kFixOne}, .direction = {kFixOne, 0, 0}};
    }
    const GpmUserpoint* Point(int number) const { return &userpoints[number - 1]; }
};

class ActionEffects : public testing::Test, public LocalSoldier {
protected:
    ActionEffects() {
        soldier.graphic = &body_;
        gun_.graphic = &mount_;
        gun_.loc.pos.x = 100 * kFixOne;
        gun_.parent = &tank_;
        tank_.graphic = &hull_;
        tank_.loc.pos.x = 200 * kFixOne;
    }

    void Seat(SeatKind seat, DCB* vehicle) {
        soldier.ride_state = seat;
        soldier.controlled = vehicle;
    }

    EffectPlace Place() { return action_PlaceOnWeapon(action_, &slot_, soldier).value(); }

    ThreePoints body_, view_model_, held_model_, mount_, hull_;
    ItemDefS gun_item_ = {.attrib = ItemAttrib::kEWeap};
    ItemDefS tank_item_ = {.type = ItemType::kVehicle, .attrib = {ItemAttrib::kEWeap, ItemAttrib::kPlayerControl}};
    VehicleDcb& gun_ = *AsVehicle(&pools.Add(PoolId::kVehicles, &gun_item_));
    DCB& tank_ = pools.Add(PoolId::kVehicles, &tank_item_);

    WeaponDef weapon_ = {.first_person_model = &view_model_, .launch_point = 1};
    InvSlot slot_ = {.weapon = &weapon_, .effect_point = 2};
    ItemAction action_ = {.particle = 5, .first_person_point = 3};
};

TEST_F(ActionEffects, OnFootItIsTheWeaponsModelOrElseHisOwn) {
    EXPECT_EQ(Place().point, body_.Point(2));
    EXPECT_EQ(Place().position, soldier.loc.pos + body_.Point(2)->position);

    weapon_.third_person_model = &held_model_;
    EXPECT_EQ(Place().point, held_model_.Point(1));
    action_.third_person_point = 3;
    EXPECT_EQ(Place().point, held_model_.Point(3));
    EXPECT_EQ(action_UserpointPlacement(soldier, {}, weapon_).point, held_model_.Point(1));
}

TEST_F(ActionEffects, WithoutAPointItIsWhereHeStands) {
    for (const int number : {0, 4, 255}) {
        slot_.effect_point = static_cast<uint8_t>(number);
        EXPECT_EQ(Place().position, soldier.loc.pos);
        EXPECT_FALSE(Place().direction || Place().point);
        EXPECT_EQ(action_PointPlacement(number, soldier, &body_, &slot_, true).point, nullptr);
    }
}

TEST_F(ActionEffects, ASeatHandsItToTheGunOrVehicleButNotFromTheViewModel) {
    Seat(SeatKind::kGunner, &gun_);
    EXPECT_EQ(std::pair(Place().point, Place().position.x), std::pair(mount_.Point(2), gun_.loc.pos.x));
    gun_.gun_mode = GunMode::kUseParentWeapon;
    EXPECT_EQ(std::pair(Place().point, Place().position.x), std::pair(hull_.Point(2), tank_.loc.pos.x));

    soldier.cur_slot = &slot_;
    slot_.view_flags = SlotView::kFirstPerson;
    EXPECT_EQ(std::pair(Place().point, Place().position.x), std::pair(view_model_.Point(3), 0));

    slot_.view_flags = {};
    Seat(SeatKind::kController, &tank_);
    EXPECT_EQ(Place().point, hull_.Point(2));
    EXPECT_EQ(action_UserpointPlacement(soldier, {}, weapon_).position.x, tank_.loc.pos.x);
    Seat(SeatKind::kController, nullptr);
    EXPECT_FALSE(action_PlaceOnWeapon(action_, &slot_, soldier));
}

TEST_F(ActionEffects, TheSlotRemembersThePlaceAndKeepsOnlyTheEffectOfAShot) {
    slot_.state = WeaponState::kReload;
    slot_.view_flags = SlotView::kKeepOrigin;
    action_SpawnParticle(action_, &slot_, soldier, Follow::kYes);
    EXPECT_EQ(slot_.origin.pos, FixVec3{});
    EXPECT_EQ(slot_.action_effect_state, WeaponState::kIdle);

    slot_.state = WeaponState::kFire;
    slot_.view_flags = {};
    action_SpawnParticle(action_, &slot_, soldier, Follow::kYes);
    EXPECT_EQ(slot_.origin.pos, Place().position);
    EXPECT_EQ(slot_.action_effect_state, WeaponState::kFire);

    // An older effect that ends must not make it forget the newer one.
    EffectInstance *older = reinterpret_cast<EffectInstance*>(&body_),
                   *newer = reinterpret_cast<EffectInstance*>(&hull_);
    slot_.action_effect = newer;
    wpn_EffectEnded(older, &slot_);
    EXPECT_EQ(slot_.action_effect, newer);
    wpn_EffectEnded(newer, &slot_);
    EXPECT_EQ(slot_.action_effect, nullptr);
}

}  // namespace
