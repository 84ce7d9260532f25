#include "code/powerup.h"

#include "code/ammo/ammo_class.h"
#include "code/ammo/ammo_counts.h"
#include "code/weapons/inventory.h"
#include "netgame/net_game.h"
#include "tests/code/yard.h"
#include "weapons/local_player.h"

namespace {

using testing::HasSubstr;

class Powerups : public Yard {
protected:
    // A "First Aid Box" that gives what those lines say.
    DCB& Offer(std::string_view lines) {
        PutText("test.def", "powerup FIRST_AID\n" + std::string(lines) + "\nend\n");
        powerup_FreeDefs();
        EXPECT_EQ(ErrorsOf([] { EXPECT_TRUE(powerup_LoadDefs("test.def")); }), "");
        DCB& box = Place("First Aid Box", At(0, 0, 0));
        powerup_ResetAll();
        return box;
    }

    bool Takes(DCB& box) {
        const bool was_there = box.graphic;
        (NetGame.IsClient() ? powerup_Take : powerup_Touch)(box, player_);
        return was_there && !box.graphic;
    }

    PersonDcb& player_ = PlacePlayer(0, 0);
    const int16_t whole_ = player_.hit_points;
};

TEST_F(Powerups, HealOnlyTheWounded) {
    DCB& box = Offer("hp 50");
    EXPECT_FALSE(Takes(box));
    player_.flags.Set(DcbFlag::kDead);
    player_.hit_points = 0;
    EXPECT_FALSE(Takes(box));
    player_.flags.Clear(DcbFlag::kDead);
    player_.hit_points = whole_;
    player_.hit_points -= 10;
    EXPECT_TRUE(Takes(box));
    EXPECT_EQ(player_.hit_points, whole_ + 40);
    EXPECT_EQ(box.type_index, 0);

    for (const auto& [lines, expected] : {std::pair{"hp -1", whole_}, {"hp 40000", int16_t{INT16_MAX}}}) {
        player_.hit_points = 5;
        EXPECT_TRUE(Takes(Offer(lines)));
        EXPECT_EQ(player_.hit_points, expected);
    }
}

TEST_F(Powerups, ComeBackAfterTheirTimeAsOftenAsTheyMayOnEveryMachine) {
    for (const bool on_host : {true, false}) {
        DCB& box = Offer("ammo CLASS_PISTOL 1\nrespawn_time 10\nmax_respawns 2");
        NetGame.networked = true;
        NetGame.is_host = on_host;
        EXPECT_TRUE(Takes(box));
        Tick(619);
        powerup_Touch(box, player_);
        EXPECT_EQ(box.graphic, nullptr);
        Tick();
        EXPECT_TRUE(Takes(box));
        EXPECT_EQ(box.type_index, 0);
    }
}

TEST_F(Powerups, ComeBackInTimeAmongTheStaticThingsToo) {
    ItemDef[item_FindByName("First Aid Box")].type = ItemType::kDecoration;
    DCB& box = Offer("ammo CLASS_PISTOL 1\nrespawn_time 10");
    ASSERT_GE(dcb_PoolIndexOf(&box, PoolId::kStatics), 0);
    EXPECT_TRUE(Takes(box));
    Tick(610);
    EXPECT_EQ(box.graphic, nullptr);
    Tick(20);
    EXPECT_NE(box.graphic, nullptr);
}

TEST_F(Powerups, GiveAWeaponAndAmmunitionToWhoeverLacksThem) {
    const WeaponDef &rifle = *wpn_FindByName("WPN_MARKSMAN"), &carbine = *player_.cur_slot->weapon;
    DCB& weapon = Offer("weapon WPN_MARKSMAN\nammo CLASS_PISTOL -1\nrespawn_time 1");
    EXPECT_EQ(wpn_GetRecord(weapon.weapon_index), &rifle);
    EXPECT_TRUE(Takes(weapon));
    EXPECT_EQ((*LocalPlayer.slots)[rifle.SlotNumber()].weapon, &rifle);
    const int pistol = ammo_ClassByName("CLASS_PISTOL");
    EXPECT_EQ(inv_GetAmmoCount(player_, pistol), ammo_CarryLimit(pistol));
    Tick(62);
    EXPECT_FALSE(Takes(weapon));

    DCB& crate = Offer("allammo");
    EXPECT_FALSE(Takes(crate));
    inv_TakeAmmo(player_, carbine.ammo_class, 100);
    EXPECT_TRUE(Takes(crate));
    EXPECT_TRUE(inv_HasStartRounds(kEveryWeapon, player_));
}

TEST_F(Powerups, ALoadedGameKeepsThemWaiting) {
    DCB& box = Offer("mana 1\nrespawn_time 10");
    box.pu_countdown = 30;
    box.pu_def = nullptr;
    savefn_Find("POWERUP")(box, *reinterpret_cast<SavedObject*>(&box), SavePhase::kAfterReading);
    EXPECT_EQ(box.graphic, nullptr);
    Tick(30);
    EXPECT_TRUE(Takes(box));
}

TEST_F(Powerups, WrongLinesAreReportedAndTheRestIsKept) {
    PutText("test.def",
            "end\npowerup A\n hp 5\npowerup B\n weapon SLING\n ammo PEBBLES 3\n colour red\n action dance\n delay 3\n "
            "end\n mana 7\nend\n");
    const std::string errors = ErrorsOf([] { EXPECT_TRUE(powerup_LoadDefs("test.def")); });
    for (const char* expected :
         {"definition missing start", "test.def(4): A at powerup with param B: definition missing end",
          "Weapon not found", "ammo class error", "unrecognized token", "Invalid for powerup"}) {
        EXPECT_THAT(errors, HasSubstr(expected));
    }
    const PowerupDef* kept = powerup_FindDef("a");
    ASSERT_NE(kept, nullptr);
    EXPECT_TRUE(kept->hit_points == 5 && kept->mana == 7 && kept->pickup->routine == powerup_pickup);

    DCB& orphan = Place("First Aid Box", At(0, 0, 0));
    EXPECT_FALSE(powerup_LoadDefs("missing.def"));
    powerup_ResetAll();
    EXPECT_EQ(orphan.type_index, 0);
}

}  // namespace
