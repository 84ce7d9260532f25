// Sound sets, and how they are heard in the world.
#include <gmock/gmock.h>

#include <regex>

#include "audio/named_sounds.h"
#include "audio/sets/bank.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "audio/world/listener.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "core/files/file.h"
#include "core/math/geometry.h"
#include "effects/debris.h"
#include "session/session.h"
#include "tests/support/damage.h"
#include "tests/support/ear.h"
#include "tests/support/metres.h"
#include "tests/support/scratch_folder.h"
#include "weapons/local_player.h"

namespace {

const std::vector<SetPlan> kSets = {
    {"TONE", {{.files = {"a.wav"}, .far_range = 72}}, 72},
    {"FAR", {{.files = {"a.wav"}, .far_range = 900}}, 900},
    {"SHUFFLED", {{.files = {"a.wav", "b.wav", "c.wav"}, .flags = 0x86}}},
    {"OUTSIDE", {{.files = {"a.wav"}, .flags = kSoundModeOutside}}},
    {"ESCAPE", {{.files = {"sub/../a.wav"}}}},
};

// High above any ground.
FixVec3 Aloft(double x, double y) { return Metres(x, y) + FixVec3{0, 0, 900 * kFixOne}; }

int BusyChannels() {
    return std::ranges::count_if(snd_Channel,
                                 [](const MixerChannel& each) { return each.active.sample != &kSilentSample; });
}

class Sounds : public testing::Test {
protected:
    Sounds() {
        for (const char* name : {"a.wav", "b.wav", "c.wav", "sub/a.wav"})
            folder_.Put(name, EncodeWave(Tone(882, 20000), 44100));
        folder_.Put("test.lwf", EncodeSoundBank(kSets));
        sfx_LoadBank("test.lwf", 2);
        sfx_LoadMissionVoices();
        for (int i = 0; i < 2; ++i) Frame();
    }
    ~Sounds() override {
        sfx_FreeProfiles();
        sfx_FreeBanks();
    }

    void Frame() {
        ++gameTick;
        sfx_SetListener(camera_);
        sfx_Update(gameTick);
    }

    ScratchFolder folder_;
    Ear ear_;
    Placement camera_ = {.pos = Aloft(0, 0)};
    std::vector<DCB> objects_ = std::vector<DCB>(9, DCB{.type_index = 1});
};

TEST_F(Sounds, VolumeFallsWithTheSquareAndLayersKeepToTheirModes) {
    EXPECT_EQ(snd_DistanceVolume(0, 100 << 16, 255, 255).volume, 253);
    EXPECT_EQ(snd_DistanceVolume(50 << 16, 100 << 16, 255, 255).volume, 63);
    EXPECT_EQ(snd_DistanceVolume(50 << 16, 100 << 16, 255, 255).second_volume, 254);

    const uint32_t mode = sndtrig_SetMode(kSoundModeFirstPerson);
    sfx_PlayUI(sfx_FindSound("outside"));
    sfx_PlayUI(sfx_FindSound("ESCAPE"));
    EXPECT_EQ(BusyChannels(), 0);
    sndtrig_SetMode(mode);
    sfx_PlayUI(sfx_FindSound("outside"));
    EXPECT_EQ(BusyChannels(), 1);

    std::vector<const Sample*> played;
    for (int i = 0; i < 4; ++i) {
        snd_StopAll();
        sfx_PlayUI(sfx_FindSound("SHUFFLED"));
        played.push_back(snd_Channel[kFirstFreeChannel].active.sample);
    }
    EXPECT_EQ(played[0], played[1]);
    EXPECT_EQ(std::set(played.begin(), played.end()).size(), 3u);
}

TEST_F(Sounds, AWallThatIsStruckOnTheLeftIsLouderThereAndMovesOverAsHeTurns) {
    objects_[0].loc.pos = Aloft(0, -15);  // of the house
    sfx_Play3DFull(&objects_[0], sfx_FindSound("TONE"), Aloft(0, 10));
    Frame();
    const Recording before = ear_.HearSettled();
    EXPECT_GT(before.Loudness(0), 4 * before.Loudness(1));
    camera_.yaw = math_Degrees(180);
    Frame();
    const Recording after = ear_.HearSettled();
    EXPECT_GT(after.Loudness(1), 4 * after.Loudness(0));
}

TEST_F(Sounds, AFarShotComesLateAndNoneOutlivesItsBank) {
    sfx_Play3DFar(Aloft(330, 0), sfx_FindSound("FAR"), nullptr);
    int ticks = 0;
    for (; BusyChannels() == 0 && ticks < 100; ++ticks) sfx_TickDelayed();
    EXPECT_EQ(ticks, 15);

    sfx_Play3DFar(Aloft(40, 0), sfx_FindSound("FAR"), nullptr);
    sfx_PlayAttachedEx(objects_[0], sfx_FindSound("FAR"), {.position = Aloft(5, 0)});
    Frame();
    sfx_FreeBanks();
    for (int i = 0; i < 5; ++i) sfx_TickDelayed(), Frame();
    EXPECT_LT(ear_.HearSettled().Loudness(0), 1);
}

TEST_F(Sounds, AWreckRepeatsASoundEachSecondUntilItIsRemoved) {
    objects_[0].loc.pos = Aloft(3, 0);
    sndemit_Add(0, 0, sfx_FindSound("TONE"), objects_[0]);
    std::vector<int> played;
    for (int tick = 0; tick < 3 * kTicksPerSecond; ++tick) {
        debris_Tick();
        if (BusyChannels() > 0) played.push_back(tick);
        snd_StopAll();
    }
    EXPECT_THAT(played, testing::ElementsAre(played.at(0), played[0] + 62, played[0] + 124));

    debris_RemoveSoundEmitters(objects_[0]);
    for (int tick = 0; tick < kTicksPerSecond; ++tick) debris_Tick();
    EXPECT_EQ(BusyChannels(), 0);
}

TEST_F(Sounds, TheEightLoudestLoopsKeepTheirChannels) {
    const auto frame = [&](int from) {
        for (int i = from; i < 9; ++i)
            sfx_PlayAttachedEx(objects_[i], sfx_FindSound("TONE"), {.position = Aloft(5 + 4 * i, 0)});
        Frame();
        ear_.Hear(100);
    };
    frame(0);
    frame(0);
    EXPECT_EQ(BusyChannels(), 8);
    const int quietest = snd_Channel[11].active.volume;

    sfx_ForgetObject(objects_[0]);
    frame(1);
    EXPECT_LT(snd_Channel[4].active.volume, quietest);
    EXPECT_GT(snd_Channel[4].active.volume, 0);
    EXPECT_EQ(snd_Channel[11].position - snd_Channel[4].position, 200 << kPositionBits);  // it was not started again

    for (int i = 0; i < 17; ++i) frame(9);
    EXPECT_EQ(BusyChannels(), 0);
}

TEST_F(Sounds, ALoopGrowsWithEveryStepTowardsIt) {
    const auto volume_at = [&](double metres) {
        sfx_PlayAttachedEx(objects_[0], sfx_FindSound("TONE"), {.position = Aloft(metres, 0)});
        Frame();
        return snd_Channel[kFirstLoopChannel].active.volume;
    };
    EXPECT_GT(volume_at(9), volume_at(9.7));
}

// His other loops are all round him, also where he has moved on since they were asked for.
TEST_F(Sounds, RainIsHeardFromBothSides) {
    const std::unique_ptr<DCB*, void (*)(DCB**)> nobody_again(&LocalPlayer.dcb, [](DCB** dcb) { *dcb = nullptr; });
    LocalPlayer.dcb = &objects_[0];
    objects_[0].loc.pos = camera_.pos;
    const auto pan_at = [&](double east, bool has_side) {
        sfx_PlayAttachedEx(objects_[0], sfx_FindSound("TONE"),
                           {.position = camera_.pos + Metres(east, 0), .has_side = has_side});
        Frame();
        return snd_Channel[kFirstLoopChannel].active.pan;
    };
    EXPECT_EQ(pan_at(2, false), 0);
    EXPECT_EQ(static_cast<uint8_t>(pan_at(2, true) - pan_at(-2, true)), 128);
}

TEST_F(Sounds, WhoeverClosesInHearsAHigherPitch) {
    const int32_t step = kFixOne * 330 / 62 / 4;
    sfx_PlayAttachedEx(objects_[0], sfx_FindSound("TONE"), {.position = Aloft(20, 0), .velocity = {-step, 0, 0}});
    Frame();
    EXPECT_NEAR(ear_.HearSettled().Frequency(), 882 * 1.25, 12);

    sfx_PlayAttachedEx(objects_[0], sfx_FindSound("TONE"), {.position = Aloft(20, 0)});
    camera_.pos.x += step;
    Frame();
    EXPECT_NEAR(ear_.HearSettled().Frequency(), 882 * 1.25, 12);

    for (const FixVec3 jump : {Metres(0, 5), Metres(0, -5), Metres(5, 0)}) {
        sfx_PlayAttachedEx(objects_[0], sfx_FindSound("TONE"), {.position = Aloft(20, 0)});
        camera_.pos += jump;
        Frame();
        EXPECT_NEAR(ear_.HearSettled().Frequency(), 882, 12) << "a cut to another camera";
    }
}

TEST_F(Sounds, AnEngineClimbsThroughItsGears) {
    folder_.PutText("p.def", "begin first\nend\nbegin Car\n soundloop_3 TONE 0.5 1.5 4\n enginestop\nend\n");
    sfx_LoadProfiles("p.def");
    sfx_ResolveProfiles();
    EXPECT_EQ(sfx_FindProfile("unknown"), sfx_FindProfile("first"));
    const auto item = std::make_unique<ItemDefS>();
    item->sounds.profile = sfx_FindProfile("car");
    item->sounds.loops[2].set = item->sounds.profile->slots[2].set;
    objects_[0].def = item.get();
    objects_[0].loc.pos = Aloft(3, 0);

    const auto pitch_at = [&](int32_t speed) {
        sfx_VehicleLoop(speed, objects_[0], 0x40000, 0, 0x40000, false, 0);
        Frame();
        return snd_Channel[kFirstLoopChannel].active.pitch;
    };
    EXPECT_EQ(pitch_at(0x28000), 61696u);
    EXPECT_GT(pitch_at(0x2F000), 61696u);
    EXPECT_LT(pitch_at(0x31000), 61696u);
    EXPECT_GT(pitch_at(0x41000), 61696u) << "there is no fifth gear";
    EXPECT_NEAR(pitch_at(0x40000), pitch_at(0x3FFFF), 10) << "at top speed";
    sfx_VehicleLoop(0, objects_[0], 0, 0, 0, false, 0);
    Frame();
    EXPECT_EQ(BusyChannels(), 0);
}

TEST_F(Sounds, OneDamagedSetDoesNotSilenceItsBank) {
    Bytes file = EncodeSoundBank(kSets);
    ByteReader in(file);
    in.Seek(16);
    const size_t first_set = in.U32() + 12;
    file[first_set + 43] = 0x7F;  // its layer lies far past the end
    file.pop_back();              // of the last file's name
    SndTrigFile bank = {sndtrig_ReadBank(file)};
    EXPECT_FALSE(sndtrig_FindSet("TONE", bank));
    EXPECT_TRUE(sndtrig_PickSample(sndtrig_FindSet("FAR", bank)));
    sndtrig_Free(bank);
}

TEST_F(Sounds, DamagedBanksAreRefusedOrPlay) {
    ForEachDamage(EncodeSoundBank({kSets[0], kSets[2]}), [](const Bytes& file) {
        SndTrigFile bank = {sndtrig_ReadBank(file)};
        sndtrig_PlayByName("TONE", {.distance = 3 << 16}, bank);
        sndtrig_PickEntry(sndtrig_FindSet("SHUFFLED", bank));
        sndtrig_Free(bank);
    });
    EXPECT_EQ(BusyChannels(), 0);
}

TEST(SampleSounds, AllThatIsAskedForExistsAndIsClean) {
    const SampleGame game;
    sfx_LoadBank("game.lwf", 0);
    std::vector<std::string> names(kNamedSoundNames.begin(), kNamedSoundNames.end());
    names.insert(names.end(), {"BM1_RAD_1", "RF1_RAD_WL_50CAL2", "RM2_EMO_MEDIC3", "BF2_EMO_MP_A&S1"});
    const std::regex definition(R"(\n +(?:sound(?!_profile)\w+|ai_launch|\w+ +\w+(?= +\w+ +0\r)) +([A-Z_]+)\b)");
    const std::regex slot(R"(\n +\w+ +([A-Z_]+) )");
    for (const std::string file : {"weapon.def", "ammo.def", "items.def", "powerup.def", "SndProf.def"}) {
        const std::string text(AsText(file_Load(file)));
        const size_t before = names.size();
        std::copy(std::sregex_token_iterator(text.begin(), text.end(), file[0] == 'S' ? slot : definition, 1), {},
                  std::back_inserter(names));
        EXPECT_GT(names.size(), before) << file;
    }
    for (const std::string& name : names) {
        const SoundSet* set = sfx_FindSound(name);
        ASSERT_TRUE(set) << name;
        for (const SoundLayer& layer : set->layers) EXPECT_TRUE(sndtrig_LoadEntry(layer.members.at(0).entry)) << name;
    }

    // A loop's seam is no larger than its other steps.
    for (const char* name : {"ENGINE_IDLE", "ENGINE_DRIVE", "ROTOR_BLADES", "LOCK_TONE", "SURF", "SURF_LONG",
                             "QUAY_WATER", "WIND_WEST", "WIND_EAST", "WIND_RIDGE", "LEAVES"}) {
        const Sample& loop = *sndtrig_PickSample(sfx_FindSound(name))->sample;
        const std::span values(reinterpret_cast<const int16_t*>(loop.data), loop.count);
        int largest = 0;
        for (size_t i = 1; i < values.size(); ++i) largest = std::max(largest, std::abs(values[i] - values[i - 1]));
        EXPECT_LE(std::abs(values.front() - values.back()), largest) << name;
    }
    sfx_FreeBanks();
}

}  // namespace
