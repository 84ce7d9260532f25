// Placed charges, and what sets them off.
#include "code/objects/sensors.h"
#include "code/weapons/placed_charges.h"
#include "mission/areas.h"
#include "session/game_record.h"
#include "tests/code/yard.h"

namespace {

class Charges : public Yard {
protected:
    DCB& Lay(int ammo, DCB& owner, double x) {
        DCB& charge = Place("Dispatch Case", At(x, 0, 0), 0, owner.team);
        charge.ammo_type = ammo;
        charge.holder = &owner;
        return charge;
    }

    PersonDcb &owner_ = PlaceSoldier(-30, 0, 1), &rival_ = PlaceSoldier(-40, 0, 2);
};

TEST_F(Charges, AreSetOffAndRemovedByOwnerAndKind) {
    DCB &satchel = Lay(SpecialAmmo.satchel, owner_, 0), &claymore = Lay(SpecialAmmo.claymore, owner_, 5);
    DCB &foreign = Lay(SpecialAmmo.satchel, rival_, 10), &parcel = Lay(0, owner_, 15);
    objwpn_DetonateSatchels(owner_);
    EXPECT_EQ(satchel.hit_points, -1);
    EXPECT_TRUE(claymore.hit_points > 0 && foreign.hit_points > 0);

    SpecialAmmo.vehicle_mine = 0;  // as when "ammo.def" lacks it
    objwpn_RemovePlacedCharges(owner_);
    EXPECT_FALSE(satchel.def || claymore.def);
    EXPECT_TRUE(foreign.def && parcel.def);

    const FixVec3 at = foreign.loc.pos;
    BmsHeader.area_count = 1;
    MissionPlaces.areas[0] = {1, at.x, at.x + 9, at.y - 9, at.y};
    EXPECT_TRUE(objwpn_SatchelInBox(0));
    EXPECT_FALSE(objwpn_SatchelInBox(1));
    MissionPlaces.areas[0].flags = AreaFlag::kHasHeight;
    EXPECT_FALSE(objwpn_SatchelInBox(0));
}

TEST_F(Charges, AConeSeesEnemiesBeforeItAndInTheOpen) {
    const DCB& claymore = Lay(SpecialAmmo.claymore, owner_, 0);
    const auto sees = [&](DCB& soldier, double x, double y) {
        const FixVec3 before = std::exchange(soldier.loc.pos, At(x, y, 0.95));
        const bool seen = dcb_SensorConeHasEnemy(claymore, 10 * kFixOne, math_Degrees(30));
        soldier.loc.pos = before;
        return seen;
    };
    EXPECT_TRUE(sees(rival_, 8, 2));
    EXPECT_FALSE(sees(rival_, 11, 0));
    EXPECT_FALSE(sees(rival_, 5, 4));
    EXPECT_FALSE(sees(owner_, 8, 2));
    rival_.flags.Set(DcbFlag::kDead);
    EXPECT_FALSE(sees(rival_, 8, 2));
    rival_.flags.Clear(DcbFlag::kDead);
    GameRecord.attributes.Set(GameAttribute::kTeamTriggersClaymores);
    EXPECT_TRUE(sees(owner_, 8, 2));
    PlaceBlock(At(4, 0, 0), {0.2f, 3, 3});
    EXPECT_FALSE(sees(rival_, 8, 2));
}

TEST_F(Charges, AVehicleMineWaitsForAWholeVehicleThatMoves) {
    const DCB& mine = Lay(SpecialAmmo.vehicle_mine, owner_, 0);
    DCB& lorry = Place("Lorry", At(4, 0, 0), 0, 2);
    const auto goes_off = [&] { return dcb_SensorConeHasVehicle(mine, 5 * kFixOne, INT32_MAX); };
    lorry.speed = 3275;
    EXPECT_FALSE(goes_off());
    lorry.speed = -4000;
    EXPECT_TRUE(goes_off());
    lorry.flags.Set(DcbFlag::kDead);
    EXPECT_FALSE(goes_off());
}

}  // namespace
