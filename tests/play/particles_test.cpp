// Particle effects in the running game, in the field above the south beach. The player looks along y.
#include "code/objects/lifetime.h"
#include "code/objects/mission_actions.h"
#include "code/objects/search.h"
#include "code/weapons/weapondef.h"
#include "effects/particle_system.h"
#include "effects/particles/definition_files.h"
#include "effects/particles/manager.h"
#include "glib/glib.h"
#include "mission/script/wac.h"
#include "platform/gfx/device.h"
#include "terrain/query.h"
#include "tests/support/mission_text.h"
#include "tests/support/scripted_player.h"
#include "vehicles/body/emitters.h"
#include "weapons/local_player.h"

namespace {

void StartInField(ScriptedPlayer& player, const std::string& more = "hour 11\n") {
    PutMission(player.Folder(), "field",
               "terrain isle1\nweapon WPN_CARBINE\nweapon WPN_GRENADE\nstart 262 -660 heading 0\n" + more);
    ASSERT_TRUE(player.StartMission("field.bms"));
    player.Wait(Seconds(2));
}

FixVec3 Ground(double right, double ahead) {
    FixVec3 place = Metres(262 + right, -660 + ahead);
    place.z = polytrn_GetHeightInterp(place.x, place.y);
    return place;
}

bool Plays(std::string_view part_of_name) {
    return std::ranges::any_of(ptl_Manager()->live, [&](const EffectInstance* instance) {
        return instance->def->name.find(part_of_name) != std::string::npos;
    });
}

}  // namespace

// Otherwise the player sees a grey puff, a bare square or nothing where an effect was meant.
PLAY(Particles, EveryEffectThatTheGameNamesIsDefinedAndHasItsPictures) {
    ScriptedPlayer player;
    StartInField(player);
    for (const std::string_view name : {kSmokeEffect, kSmallFire, kMediumFire, kLargeFire}) ptl_FindEffect(name);
    for (const std::string name :
         {"FlashPop", "ShockWaterBrdg", "BldDustExp", "BldFireExp", "BldGlassExp", "BldPaperExp"})
        ptl_FindEffect("Effect_" + name);

    ParticleLibrary& library = ptl_Manager()->library;
    EXPECT_TRUE(library.ResolveDefs());
    ParticleLibrary written;
    DefinitionReader(written).ReadAll("ptl\\", ".ptu");
    for (const EffectDef& effect : library.effects) EXPECT_TRUE(written.FindEffect(effect.name)) << effect.name;
    for (const ParticleDef& def : library.particles) EXPECT_TRUE(def.IsUsable()) << def.name;
    for (const PtlTexRef& picture : library.textures.pictures) EXPECT_TRUE(picture.page) << picture.name;
}

PLAY(Particles, AShotFlashesAndRaisesDustAndAGrenadeBurstsAndAllOfItEnds) {
    ScriptedPlayer player;
    StartInField(player);
    ASSERT_TRUE(player.AimAt(Ground(0, 7)));
    player.Hold(Button::kLeft);
    EXPECT_TRUE(player.WaitUntil([] { return Plays("Muzzle"); }, Seconds(1)));
    player.Picture("flash");
    player.Wait(1);
    player.Picture("flash_later");
    EXPECT_TRUE(player.WaitUntil([] { return Plays("BullV"); }, Seconds(1)));
    player.Wait(12);
    player.Release(Button::kLeft);
    player.Picture("impact");

    // He still sees what he aims at.
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    player.Hold(Button::kLeft);
    EXPECT_TRUE(player.WaitUntil([] { return Plays("Muzzle"); }, Seconds(1)));
    player.Picture("flash_aimed");
    player.Release(Button::kLeft);
    player.Click(Button::kRight);

    player.Wait(Seconds(1));
    player.Press('0' + wpn_FindByName("WPN_GRENADE")->category);
    player.Wait(Seconds(2));
    ASSERT_TRUE(player.AimAt(Ground(0, 12)));
    player.Click();
    ASSERT_TRUE(player.WaitUntil([] { return Plays("Exp"); }, Seconds(8), 2));
    for (const int ticks : {6, 16, 50}) {
        player.Wait(ticks);
        player.Picture("grenade_" + std::to_string(ticks));
    }
    EXPECT_GT(ptl_ParticleCount(), 20);
    EXPECT_TRUE(player.WaitUntil([] { return ptl_InstanceCount() == 0; }, Seconds(8), 16));
    EXPECT_EQ(ptl_Manager()->world.pool_bytes_left, kParticlePoolBytes);
}

// Else a cloud stands where the car took off, or where it went out of sight.
PLAY(Particles, DustStaysWithItsCar) {
    ScriptedPlayer player;
    StartInField(player, "hour 11\nplace \"Scout Car\" 262 -638 heading 70 key 1\n");
    VehicleDcb& car = *AsVehicle(dcb_FindByKey(1));
    const FixVec3 field = car.loc.pos;
    const auto raises_dust = [&] { return std::ranges::any_of(car.fx_emitters, std::identity()); };
    const auto drive_at = [&](FixVec3 place) {
        car.loc.pos = place;
        car.speed = 20000;
        player.Wait(8);
    };
    drive_at(field);
    EXPECT_TRUE(raises_dust());
    drive_at(field + Metres(0, 0, 30));
    EXPECT_FALSE(raises_dust());
    drive_at(field);
    ASSERT_TRUE(raises_dust());
    car.loc.pos += Metres(700, 0, 0);
    aiveh_UpdateEmitters(car, EmitterKind::kDust, car.speed);
    EXPECT_FALSE(raises_dust());
    drive_at(field);
    ASSERT_TRUE(raises_dust());
    mission_ApplyState(car, {kStateFrozen, 1});
    player.Wait(8);
    EXPECT_FALSE(raises_dust());
}

PLAY(Particles, EventsAndScriptsStartTheirs) {
    ScriptedPlayer player;
    StartInField(player, "marker signal 262 -640 effect Effect_smkSigB\nwhen always after 1 do start effect signal\n");
    EXPECT_TRUE(Plays("smkSigB"));
    const std::pair<const char*, const char*> cases[] = {
        {"targetfx 1", "smkSigB"}, {"fx2tgt Effect_DirtExp 1", "DirtExp"}, {"fxrain Effect_WaterExp", "WaterExp"}};
    for (const auto& [line, effect] : cases) {
        ptl_KillAll();
        player.Wait(1);
        ASSERT_FALSE(Plays(effect));
        wac_RunConsoleLine(line);
        EXPECT_TRUE(Plays(effect)) << line;
    }
}

PLAY(Particles, ImpactsBlastsAndFiresAreDrawn) {
    ScriptedPlayer player;
    StartInField(player);
    const auto show = [&](std::string name, std::vector<std::string> effects, double apart, double ahead,
                          std::vector<int> waits) {
        player.AimAt(Ground(0, ahead) + FixVec3{0, 0, static_cast<int32_t>(apart * kFixOne / 2)});
        double right = -apart * (effects.size() - 1) / 2;
        for (const std::string& effect : effects) {
            EXPECT_TRUE(ptl_SpawnEffect({.name = "Effect_" + effect, .position = Ground(right, ahead)})) << effect;
            right += apart;
        }
        for (const int ticks : waits) {
            player.Wait(ticks);
            player.Picture(name + "_" + std::to_string(ticks));
        }
        const uint64_t before = GLib::GetDevice()->Stats().primitives;
        ptl_DrawWaterPass(false, true, false);
        EXPECT_GT(GLib::GetDevice()->Stats().primitives, before) << name;
        ptl_KillAll();
    };
    show("impacts", {"BullVDirt", "BullVStone", "BullVMetal", "BullVWood", "WaterSplash", "BullVFlesh"}, 1, 6, {4, 10});
    show("blasts", {"DirtExp", "VehicleExp", "WaterExp"}, 11, 26, {8, 18, 60});
    show("fires", {"vehicleFireSmall", "WreckFire", "smkSigB", "Boat01Steam"}, 4.5, 14, {200});
    EXPECT_EQ(GLib::GetDevice()->Stats().refused_draws, 0u);
}

PLAY(Particles, AWreckBurnsAndLeavesNothingBehindWhenItIsTakenAway) {
    ScriptedPlayer player({.ticks_per_frame = 30});
    StartInField(player, "hour 11\nweapon WPN_LAUNCHER\nplace \"Scout Car\" 262 -638 heading 70 side 2 key 1\n");
    DCB& car = *dcb_FindByKey(1);
    player.Press('0' + wpn_FindByName("WPN_LAUNCHER")->category);
    player.Wait(Seconds(2));
    player.Click(Button::kRight);
    player.Wait(Seconds(1));
    ASSERT_TRUE(player.AimAt(Ground(0, 22) + Metres(0, 0, 0.7)));
    player.Click();
    ASSERT_TRUE(player.WaitUntil([] { return Plays("VehicleExp"); }, Seconds(15), 10));
    player.Click(Button::kRight);
    player.Wait(20);
    player.Picture("wrecked");
    player.Wait(Seconds(6));
    player.Picture("wreck");
    EXPECT_TRUE(Plays("WreckFire"));

    dcb_Free(&car);
    for (int tick = 0; tick < Seconds(10); ++tick) ptl_Tick();
    EXPECT_FALSE(Plays("WreckFire"));
}
