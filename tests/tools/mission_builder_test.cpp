// tests/tools/mission_builder_test.cpp
#include <gmock/gmock.h>

#include "audio/sound_banks.h"
#include "core/files/file.h"
#include "mission/mission.h"
#include "mission/object_record.h"
#include "terrain/query.h"
#include "tests/support/mission_text.h"
#include "tests/support/test_terrain.h"
#include "tools/island/island.h"
#include "tools/sounds/sound_files.h"
#include "tools/source_files.h"

namespace {

TEST(MissionBuilder, NamesTheFileAndLineOfAMistake) {
    MissionKit kit = SampleMissionKit();
    kit["a.scenery"] = ToBytes("\n\nplace Castle 0 0");
    kit["b.scenery"] = ToBytes("include b.scenery");
    kit["smoke.ptl"] = ToBytes("[particledef]\n{\n id = puff;\n}\n[effectdef]\n{\n id = Effect_Smoke;\n}");
    kit["weapon.def"] =
        ToBytes("weapon WPN_CARBINE\n category 3\n maxclips 8\nend\nweapon WPN_OWN\n category 3\n maxclips 8\nend");
    for (const char c : std::string_view("begin Twin\n id 105000\nend")) kit["items.def"].push_back(c);
    const std::pair<const char*, const char*> cases[] = {
        {"plcae House 0 0", "m, line 2: \"plcae\": unknown statement"},
        {"include A.scenery", "a.scenery, line 3: \"Castle\": \"items.def\" has no such item"},
        {"place Twin 0 0", "m, line 2: \"Twin\": in \"items.def\" it has the same id as \"Guard Recruit\""},
        {"include b.scenery", "b.scenery, line 1: \"b.scenery\": the file includes itself"},
        {"place House 0", "m, line 2: \"0\": a number must follow"},
        {"place house 0 0\n  heading north", "m, line 3: \"north\": expected a number"},
        {"place House 0 0 route nowhere", "m, line 2: \"nowhere\": no route has this name"},
        {"place House 0 0 as a\nplace House 1 1 as a", "m, line 3: \"a\": another object is named a"},
        {"place House 0 0 key 7\nplace House 1 1 key 7", "m, line 3: \"7\": another object has the key 7"},
        {"area 5 0 0 9 9\narea 5 9 9 20 20", "m, line 3: \"5\": another area has this number"},
        {"group guards 1", "m, line 2: \"1\": expected a whole number from 2 to 63"},
        {"marker here 0 0 effect effect_smoke\nmarker there 0 0 effect puff", "m, line 3: \"puff\": there is no such"},
        {"weapon wpn_carbine\nweapon WPN_CARBNE", "m, line 3: \"WPN_CARBNE\": \"weapon.def\" has no such weapon"},
        {"weapon WPN_CARBINE\nweapon WPN_OWN", "m, line 3: \"WPN_OWN\": he has WPN_CARBINE in its place"},
        {"weapon WPN_OWN 8\nweapon WPN_OWN 9", "m, line 3: \"9\": he carries no more than 8 clips"},
        {"route beat 1 1, 2 2\nwhen player reached beat point 2 do win",
         "m, line 3: \"2\": the route's points are 0 to 1"},
        {"route beat 1 1, 2 2\nat start do send player along beat from 2", "m, line 3: \"2\": the route's points"},
        {"place \"Guard Recruit\" 0 0 route beat from_point 2\nroute beat 1 1, 2 2",
         "m, line 3: \"2\": somebody starts from_point 2"},
        {"hour 9\nday_minutes 6", "m, line 3: \"6\": expected a whole number from 60"},
        {"name \"Open", "m, line 2: the text has no closing quote"},
        {"hour 9 30", "m, line 2: \"30\": the statement should have ended"},
        {"when player dead do\n  lose\n  destroy raidres", "m, line 4: \"raidres\": no action goes on like this"},
        {"when player deda do lose", "m, line 2: \"deda\": no trigger goes on like this"},
        {"when always after 40 do win", "m, line 2: \"40\": an event waits from 0 to 32 seconds"},
    };
    for (const auto& [text, message] : cases) {
        EXPECT_THAT([&] { BuildMission("m", std::string("flat 0\n") + text, kit); },
                    testing::ThrowsMessage<std::runtime_error>(testing::StartsWith(message)));
    }
}

// The game finds them in no other bank: his radio would be silent.
TEST(MissionBuilder, AMissionsBankHasWhateverItsDialogsPlay) {
    const ScratchFolder folder;
    folder.PutText("data/missions/toll.mission",
                   "terrain t\nflat 0\nstart 0 0\ndialog 1 recipe \"A\" recording \"B\"\ndialog 2 Recording \"B\"");
    folder.PutText("data/missions/other.mission", "terrain t\nflat 0\nstart 0 0\ndialog 1 recording \"B\"");
    GameFiles game{"data"};
    game.packed["items.def"] = {};
    game.packed["toll.lwf"] = EncodeSoundBank({}, {"recipe.wav", "unsaid.wav"});
    for (const char* sample : {"recipe.wav", "unsaid.wav", "recording.wav"})
        game.packed[sample] = EncodeWave(Signal(100), 22050);
    BuildMissions(game);

    folder.Mount(game.packed);
    const std::pair<const char*, const char*> played[] = {
        {"toll.lwf", "recipe"}, {"toll.lwf", "unsaid"}, {"toll.lwf", "recording"}, {"other.lwf", "recording"}};
    for (const auto& [file, sample] : played) {
        SndTrigFile bank;
        ASSERT_TRUE(sndtrig_Load(file, bank)) << file;
        EXPECT_NE(sndtrig_GetSample(sample, bank), nullptr) << file << ", " << sample;
        sndtrig_Free(bank);
    }
}

// One of the two would be played or read in place of the other.
TEST(MissionBuilder, ANameThatIsTakenIsRefused) {
    const struct {
        const char *file, *other, *message;
    } cases[] = {
        {"missions/toll.mission", "missions/old/toll.mission", "the game has toll.bms already"},
        {"missions/toll.wac", "missions/old/toll.wac", "the game has toll.wac already"},
        {"missions/toll.scenery", "missions/old/toll.scenery", "the game has toll.scenery already"},
        {"missions/toll.mission", "packed/toll.strings", "replace the game's own toll.bin"},
        {"expansions/toll/toll.mission", "expansions/toll/toll.strings", "no mission can be called toll"},
        {"expansions/toll/toll.npj", "expansions/toll/toll.strings", "no mission can be called toll"},
        {"expansions/toll/toll.mission", "expansions/toll/version.txt", ""},
        {"expansions/toll/toll.mission", "missions/toll.mission", ""},
    };
    for (const auto& [file, other, message] : cases) {
        const ScratchFolder folder;
        for (const std::string name : {file, other})
            folder.PutText("data/" + name, name.ends_with(".strings") ? "[Info]\n" : "terrain t\nflat 0\nstart 0 0");
        GameFiles game{"data"};
        game.packed["items.def"] = {};
        std::string error;
        try {
            AddSourceFiles(game);
            BuildMissions(game);
        } catch (const std::runtime_error& refused) {
            error = refused.what();
        }
        EXPECT_THAT(error, testing::HasSubstr(message)) << file;
        EXPECT_EQ(error.empty(), std::string_view(message).empty()) << error;
    }
}

// A mission file's heights are absolute: the builder must know the ground as the game does.
TEST(MissionBuilder, RangeOneIsPackedAndItsThingsStandOnTheIsland) {
    constexpr int32_t kPineBirds = 6117, kOakBirds = 6118;  // they sing in the crowns
    const SampleIsland island;
    const MemBytes file = file_Load("m1_range.bms");
    ASSERT_TRUE(file && file_Exists("m1_range.bin"));
    const MissionHeader header = mission_ReadHeader("m1_range.bms").value();
    ByteReader in(file);
    in.Skip(sizeof header + header.loadout_length + header.item_count * sizeof(MissionObjectRec));
    ASSERT_GT(header.decoration_count, 200);
    for (int i = 0; i < header.decoration_count + header.marker_count + header.organic_count; ++i) {
        const MissionObjectRec record = in.Read<MissionObjectRec>();
        const int32_t ground = polytrn_GetHeightInterp(record.position.x, record.position.y);
        const int32_t above = record.position.z - std::max(ground, math_FloatToFix(kSeaLevel));
        if (record.type_id == kLocationMarkerId || record.type_id == kPineBirds || record.type_id == kOakBirds)
            continue;
        EXPECT_TRUE(std::abs(above) < 256 || std::abs(above + kFixOne / 4) < 256) << record.type_id << ": " << above;
    }
}

}  // namespace
