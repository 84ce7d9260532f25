// tests/code/items/itemdef_test.cpp
#include "code/items/itemdef.h"

#include <gmock/gmock.h>

#include "audio/sound_profiles.h"
#include "code/vehicle_spawn_list.h"
#include "core/error_log.h"
#include "core/files/seeds.h"
#include "core/switches.h"
#include "core/text/text.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/game_files.h"
#include "tools/string_table_writer.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class Items : public testing::Test {
protected:
    ~Items() override { item_FreeAll(); }

    // Answers what was reported.
    std::string Load(const std::string& text) {
        folder_.PutText("items.def", text);
        return ErrorsOf([] { EXPECT_TRUE(item_LoadAll("items.def", kTextSeed)); });
    }

    const ItemDefS& One(const std::string& lines) {
        EXPECT_EQ(Load("begin One\n" + lines + "\nend\n"), "");
        return ItemDef[0];
    }

    const ScratchFolder folder_;
};

TEST_F(Items, ValuesArriveInTheGamesUnits) {
    using I = const ItemDefS&;
    // clang-format off
    const struct { const char* lines; double (*read)(I); double expected; } cases[] = {
        {"ID 104091",                           [](I i) -> double { return i.type_id; }, 4091},
        {"scale 1.5",                           [](I i) -> double { return i.scale; }, 98304},
        {"acceleration 10",                     [](I i) -> double { return i.physics.deceleration; }, 80},
        {"acceleration 10\ndeceleration 3",     [](I i) -> double { return i.physics.deceleration; }, 12},
        {"deceleration 3\nacceleration 10",     [](I i) -> double { return i.physics.deceleration; }, 12},
        {"player_speed 100",                    [](I i) -> double { return i.physics.player_speed; }, 29300},
        {"turn_rate2 2",                        [](I i) -> double { return i.physics.turn_rate2; }, 384852},
        {"max_slope 45",                        [](I i) -> double { return i.physics.max_slope; }, 536870880},
        {"",                                    [](I i) -> double { return i.physics.flip; }, 45},
        {"armor 5",                             [](I i) -> double { return i.armor_rounds; }, 5},
        {"armor 5 9",                           [](I i) -> double { return i.armor_rounds * 10 + i.armor_blasts; }, 95},
        {"damage_reduc_pp 0.25",                [](I i) -> double { return i.max_damage_share; }, 0.75},
        {"husk_swap_at 50",                     [](I i) -> double { return i.husk_swap_at; }, 0.5},
        {"husk_swap_at_sec 2\nhusk_swap_at 50", [](I i) -> double { return i.husk_swap_at; }, 3100},
        {"husk_swap_at_sec 0",                  [](I i) -> double { return i.husk_swap_ticks; }, 1},
        {"destroy_timing 1 0.51 3",             [](I i) -> double { return i.destroy_timing[1]; }, 32},
        {"deathtime 0",                         [](I i) -> double { return i.death_time; }, 558},
        {"deathtime 3",                         [](I i) -> double { return i.death_time; }, 248},
        {"light_transfer 150",                  [](I i) -> double { return i.light_transfer; }, 1},
        {"num_doors 45",                        [](I i) -> double { return i.doors.count; }, 30},
        {"num_doors 200",                       [](I i) -> double { return i.doors.count; }, 0},
        {"attrib: Door",                        [](I i) -> double { return i.doors.count; }, 1},
        {"num_doors 3\nattrib: Door",           [](I i) -> double { return i.doors.count; }, 3},
        {"first_door 3",                        [](I i) -> double { return i.doors.first_door; }, 2},
        {"door_dir 1\ndoor_dir 0 1 0 5",        [](I i) -> double { return i.doors.direction_bits; }, 0x14},
        {"open_rate 2",                         [](I i) -> double { return i.doors.open_rate; }, 529},
        {"open_rate 0",                         [](I i) -> double { return i.doors.open_rate; }, 65536},
        {"max_angle 90",                        [](I i) -> double { return i.doors.max_angle; }, 1073741824},
        {"max_angle 270",                       [](I i) -> double { return i.doors.max_angle; }, -1073741825},
        {"sqb_rate 4",                          [](I i) -> double { return i.squib_interval; }, 15},
        {"sqb_rate 0",                          [](I i) -> double { return i.squib_interval; }, 62},
        {"sqb_rate 500",                        [](I i) -> double { return i.squib_interval; }, 1},
        {"duskshot OWL 2 5",                    [](I i) -> double { return i.sounds.shots[2].max_interval; }, 310},
        {"attrib: s&d 4Team Good Farp",         [](I i) -> double { return i.attrib.Bits(); }, 0x18000},
        {"attrib: Farp\nattrib: VehicleBay",    [](I i) -> double { return i.attrib2.Bits(); }, 0x2001},
        {"attrib: parent",                      [](I i) -> double { return i.is_parent; }, 1},
        {"default_aip a\nfirst_door 1",         [](I i) -> double { return i.attrib.Bits(); }, 0x100080},
        {"type foliage\ntool_help any thing",   [](I i) -> double { return static_cast<int>(i.type); }, 2},
    };
    // clang-format on
    for (const auto& c : cases) EXPECT_EQ(c.read(One(c.lines)), c.expected) << c.lines;
}

TEST_F(Items, KeysDoNotWriteOverEachOther) {
    const ItemDefS& item =
        One("powerupdef HealthPack\nclipsize 30\ndeathtime 1\nrotor_parts 1 2 3 4\naux_parts 5 6 7 8\n"
            "dawnshot COCK 1 2\nparticletesttime 3 4\nparticlefxw2 Wake E1 Spray\nweaprcup2 POD\nsoundloop_7 HUM\n"
            "graphic sixteen_letters_\nhusk wreck");
    EXPECT_EQ(item.powerup_def.view(), "HealthPack");
    EXPECT_TRUE(item.attrib.Has(ItemAttrib::kPowerup));
    EXPECT_EQ(item.clip_size, 30);
    EXPECT_THAT(item.rotor_parts, ElementsAre(1, 2, 3, 4));
    EXPECT_THAT(item.aux_parts, ElementsAre(5, 6, 7, 8));
    EXPECT_EQ(item.sounds.shots[0].min_interval, 62);
    EXPECT_THAT(item.effects.test_time, ElementsAre(186, 248));
    EXPECT_EQ(item.effects.fxw[1].point_name.view(), "E1");
    EXPECT_EQ(item.effects.fxw[1].alternate_name.view(), "Spray");
    EXPECT_EQ(item.weapon_pods[11].view(), "POD");
    EXPECT_EQ(item.sounds.loops[6].name.view(), "HUM");
    EXPECT_EQ(item.graphicName.view(), "sixteen_letters_");
}

TEST_F(Items, CarryFourWeaponsAtMost) {
    const ItemDefS& item =
        One("addeweap A 100001\naddeweapG B 100002 10 20 30 40\naddeweapC C 100003 1 2 3\naddeweap D 100004\n"
            "addeweapG E 100005");
    EXPECT_EQ(item.gunner_weapon, 2);
    EXPECT_EQ(item.controller_weapon, 3);
    EXPECT_EQ(item.attached_weapons[3].type_id, 4);
    EXPECT_THAT(item.attached_weapons[1].limits, ElementsAre(119304640, -238609280, 357913920, -477218560));
    EXPECT_THAT(item.attached_weapons[2].limits, testing::Each(0));
}

// Whoever edits the file has to learn where the mistake is, and the game still has to start.
TEST_F(Items, AWrongLineIsReportedAndTheRestIsKept) {
    const struct {
        const char* line;
        const char* report;
    } cases[] = {
        {"score lots", "\"lots\": not a number"},
        {"score", "\"score\": needs a value"},
        {"hp 50000", "\"50000\": must be from -32768 to 32767"},
        {"move_function hover", "\"hover\": unknown class"},
        {"render_function GNRC", "\"GNRC\": unknown class"},
        {"husk seventeen_letters", "\"seventeen_letters\": cut to 16 characters"},
    };
    for (const auto& c : cases) {
        const std::string errors = Load(std::string("begin A\ntype building\n") + c.line + "\nhp 5\nend\nbegin B\nend");
        EXPECT_EQ(errors, std::string("items.def, line 3, ") + c.report + "\n");
        ASSERT_EQ(ItemDef.Count(), 2);
        EXPECT_EQ(ItemDef[0].type, ItemType::kBuilding);
        EXPECT_EQ(ItemDef[0].hit_points, 5);
    }
}

TEST_F(Items, WordsThatItDoesNotKnowArePassedOverInSilence) {
    const ItemDefS& item =
        One("type building\ntype animal\ngrafic crate\ntool_help x\nattrib: Snap Shiny\nsoundloop_8 HUM\n"
            "husk_sub_part_types 17_HULL HULL\nfoliagedebris straw");
    EXPECT_EQ(std::pair(item.type, item.attrib), std::pair(ItemType::kBuilding, FlagSet(ItemAttrib::kSnap)));
}

TEST_F(Items, BlocksWithoutTheirEndsAreReportedAndKept) {
    EXPECT_EQ(Load("id 100009\nbegin A\nid 100001\nbegin B\nid 100002"),
              "items.def, line 1, \"id\": outside of any \"begin\" block\n"
              "items.def, line 2, \"A\": has no \"end\"\n"
              "items.def, line 4, \"B\": has no \"end\"\n");
    EXPECT_EQ(item_IndexBySid("S100002"), 1);
    EXPECT_FALSE(item_LoadAll("absent.def", kTextSeed));
    EXPECT_EQ(ItemDef.Count(), 0);
}

TEST_F(Items, SearchesGiveTheFirstMatchOrTheirOwnKindOfNothing) {
    Load("begin None\nsid ZERO\nend\nbegin Crate\nid 100042\nend\nbegin crate\nid 100042\nsid BOX\nend\nbegin " +
         std::string(40, 'x') + "\nend");
    EXPECT_EQ(item_IndexById(42), 1);
    EXPECT_EQ(item_IndexById(43), 0);
    EXPECT_EQ(item_FindByName("CRATE"), 1);
    EXPECT_EQ(item_FindByName(std::string(30, 'x')), 3);
    EXPECT_EQ(item_FindByName("Barrel"), -1);
    EXPECT_EQ(item_IndexBySid("s100042"), 1);
    EXPECT_EQ(item_IndexBySid("tin"), 0);
    EXPECT_EQ(item_FindBySid("zero"), &ItemDef[0]);
    EXPECT_EQ(item_FindBySid("tin"), nullptr);
}

TEST_F(Items, TakeTheirDisplayNamesFromTheStringTable) {
    Load("begin Crate\nid 100042\nend\nbegin Barrel\nid 100043\nend");
    folder_.Put("names.bin", EncodeStringTable("[Item Names]\nSTR_ITM0042=" + std::string(50, 'n') + "\n"));
    item_LoadNames(text_LoadResourceKeep("names.bin").get());
    EXPECT_EQ(ItemDef[0].name.view(), std::string(31, 'n'));
    EXPECT_EQ(ItemDef[1].name.view(), "Barrel");
}

// Objects point at their items: a record that moved would leave them all dangling.
TEST_F(Items, TheTableGrowsWithoutMovingARecord) {
    sys_ErrLogEnable(true);
    const size_t heap_before = HeapBytesInUse();
    std::vector<const ItemDefS*> addresses;
    for (int index = 0; index < 2200; ++index) {
        ASSERT_EQ(item_AddRecord(), index);
        ItemDef[index].type_id = index;
        addresses.push_back(&ItemDef[index]);
        ASSERT_EQ(ItemDef.Capacity(), index < 2047 ? 2048 : 2098 + (index - 2047) / 50 * 50);
    }
    item_Grow(256);
    EXPECT_THAT(folder_.Read("_errlog.txt"), HasSubstr("allocated 2098, used 2048"));
    sys_ErrLogEnable(false);

    EXPECT_EQ(ItemDef.Capacity(), 2298);
    for (const ItemDefS& item : ItemDef) ASSERT_EQ(&item, addresses[item.type_id]);
    item_FreeAll();
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

TEST_F(Items, LooseFilesComeFirstButOnlyForDevelopers) {
    folder_.PutText("mine.NSI", "begin Prototype\nid 100007\n");
    const std::string text = "begin Shipped\nid 100007\nend";
    Load(text);
    EXPECT_EQ(ItemDef.Count(), 1);

    sys_StartSwitches.folders_first = true;
    EXPECT_THAT(Load(text), HasSubstr("mine.NSI, line 1"));
    sys_StartSwitches.folders_first = false;
    EXPECT_EQ(ItemDef[item_IndexById(7)].name.view(), "Prototype");
    EXPECT_EQ(ItemDef[item_IndexById(999)].name.view(), "") << "what is unknown is the prototype";
    EXPECT_EQ(ItemDef.Count(), 3);
}

TEST_F(Items, ABayLearnsWhatKindsOfVehicleItOffers) {
    Load(
        "begin None\nend\n"
        "begin Harbour\nattrib: VehicleBay\npcvehicle_spawnlist 1\npcvehicle_spawnlist 3 2\nend\n"
        "begin Shed\npcvehicle_spawnlist 1 2\nend\n"
        "begin Car\nid 100001\nunit_type 12\nend\nbegin Heli\nid 100002\nunit_type 4\nend\n"
        "begin Boat\nid 100003\nunit_type 8\nend");
    ASSERT_EQ(spawnlist_Entries().size(), 3u);
    EXPECT_EQ(spawnlist_Entries()[0].name.view(), "Car");
    EXPECT_EQ(spawnlist_Entries()[0].kinds, SpawnKind::kGround);
    EXPECT_EQ(ItemDef[1].spawn_mask, 0b110u);
    EXPECT_EQ(ItemDef[1].spawn_kinds, FlagSet<SpawnKind>({SpawnKind::kAir, SpawnKind::kWater}));
    EXPECT_TRUE(ItemDef[2].spawn_kinds.Empty());

    for (int key = 4; key <= 32; ++key) EXPECT_EQ(spawnlist_AddKey(key), key - 1);
    EXPECT_EQ(spawnlist_AddKey(33), -1);
    EXPECT_EQ(spawnlist_AddKey(32), 31);
}

TEST_F(Items, SoundsComeFromTheProfilesUnlessTheItemNamesThem) {
    const char sets[3] = {};
    const auto set = [&](int n) { return reinterpret_cast<const SoundSet*>(&sets[n]); };
    SoundProfile male{}, female{};
    male.slots[kSoundSlotDeath].set = set(0);
    male.slots[kSoundSlotFirstShot + 1] = {set(1), 2 * kFixOne, 5 * kFixOne};
    female.slots[kSoundSlotDeath].set = female.slots[kSoundSlotDoorOpen].set = set(2);

    One("door_open_sound_id NO_SUCH_SOUND");
    ItemSounds& sounds = ItemDef[0].sounds;
    sounds.profile = &male;
    sounds.female_profile = &female;
    item_ResolveSounds();
    EXPECT_EQ(sounds.death.set, set(2));
    EXPECT_EQ(sounds.door_open.set, nullptr);
    EXPECT_EQ(sounds.shots[1].set, set(1));
    EXPECT_EQ(sounds.shots[1].max_interval, 310);
    EXPECT_TRUE(sounds.has_shots);
    EXPECT_EQ(sounds.slots, male.slots.data());
    EXPECT_EQ(sounds.female_slots, female.slots.data());

    item_ClearSoundRefs();
    EXPECT_EQ(sounds.death.set, nullptr);
    EXPECT_EQ(sounds.shots[1].set, nullptr);
}

TEST_F(Items, AnObjectBecomesItsItemBeforeItsClassSeesIt) {
    Load("begin None\nhp 9\nend\nbegin Lift\nhp 40\nmana 3\ndestroy_timing 2\nai_function ele0\nend");
    item_LinkHandlers();
    ItemDef[1].ai.init = [](DCB& object) { object.state_timer = object.hit_points; };

    DCB object{};
    for (const int no_item : {0, -1, 2}) {
        object.type_index = no_item;
        item_ApplyToObject(object);
        EXPECT_EQ(object.def, nullptr);
    }
    object.type_index = 1;
    item_ApplyToObject(object);
    EXPECT_EQ(object.def, &ItemDef[1]);
    EXPECT_EQ(object.ai_fn, ObjectClassAI_ele0);
    EXPECT_EQ(object.move_fn, movefn_Null);
    EXPECT_EQ(object.ammo_class1, 3);
    EXPECT_EQ(object.destroy_delay, 124);
    EXPECT_EQ(object.state_timer, 40);
    EXPECT_THAT(ErrorsOf([&] { item_DumpDcb(stderr, object); }), HasSubstr("\n  name = Lift  //"));

    ItemDef[1].ai.init = item_ApplyToObject;  // would never return if it were called
    item_ApplyToObject(object);
}

TEST_F(Items, DamagedFilesDoNoHarm) {
    const Bytes file = WithCrLf(
        "begin A\nid 100001\nattrib: Door VehicleBay\nopen_rate 1\nsqb_rate 1\nmax_angle 9e99\nsoundloop_7 X\n"
        "husk_sub_part_types 16_HULL\naddeweapG P 1 2 3 4 5\npcvehicle_spawnlist 1\ndoor_dir 1\nai_function "
        "door\nend\n");
    const size_t heap_before = HeapBytesInUse();
    ErrorsOf([&] {
        ForEachDamage(file, [&](const Bytes& damaged) {
            folder_.Put("items.def", damaged);
            item_LoadAll("items.def", kTextSeed);
            item_LinkHandlers();
        });
    });
    item_FreeAll();
    EXPECT_EQ(HeapBytesInUse(), heap_before);
}

}  // namespace
