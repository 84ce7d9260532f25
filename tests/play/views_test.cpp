// tests/play/views_test.cpp
//
// What the player sees, through his own eyes and through each optic. With GALESWORN_PICTURES set, these plays leave the
// pictures by which the frame is judged.
#include "characters/chase_camera.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/search.h"
#include "code/seats/seats.h"
#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "core/random.h"
#include "glib/glib.h"
#include "glib/images/image_import.h"
#include "picture/frame.h"
#include "picture/scene/player_view.h"
#include "picture/scene/thumbnail.h"
#include "picture/shadows/shadow.h"
#include "picture/video/video.h"
#include "session/game_loop.h"
#include "session/overlays.h"
#include "session/session.h"
#include "settings/game_cfg.h"
#include "terrain/plants/foliage.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/island_view.h"
#include "tests/support/mission_text.h"
#include "tests/support/relay_station.h"
#include "tests/support/scripted_player.h"
#include "tests/support/test_device.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/weapon_choice.h"

namespace {

// The station's door looks south, at (224, -565.3).
constexpr std::string_view kStation = R"(
    terrain isle1
    hour 12
    class 1
    weapon WPN_CARBINE
    weapon WPN_MARKSMAN
    weapon WPN_TOP_ATTACK
    weapon WPN_SCOUT_RIFLE
    weapon WPN_THERMAL_RIFLE
    weapon WPN_CAMERA_RIFLE
    include isle1.scenery
    include isle1_lamps.scenery
    start 224 -605 heading 0
    place "Relay Station" 224 -560 heading 180
    place "Yard Wall" 214 -576 heading 180
    place "Scout Car" 232 -574 heading 60 key 12
    place "Galesworn Rifleman" 225 -572 heading 180 side 1 key 11 guard blind
    place "Galesworn Rifleman" 227.8 -563 heading 180 side 1 above 0.2 guard blind
    place "Gun Truck" 452 -470 heading 0 key 13
    place "Scout Car" 798 -636 heading 0
    place "Patrol Boat" 812 -622)";

// What the tick decides. Two players of one game may draw at different speeds, and a server not at all.
std::vector<std::pair<std::string, std::string>> StateOfTheGame() {
    std::vector<std::pair<std::string, std::string>> state;
    const auto add = [&](std::string name, const void* data, size_t size) {
        state.emplace_back(std::move(name), std::string(static_cast<const char*>(data), size));
    };
    for (const PoolId pool : kAllPools) {
        for (DCB& object : dcb_Objects(pool)) {
            // A matrix that is worked out when it is asked for, and the renderer's own note of who was in sight.
            const auto notes = std::pair(std::exchange(object.mat, {}), std::exchange(object.los_wait, 0));
            add(std::string(object.def ? object.def->name.view() : "?"), &object, dcb_Pool(pool).stride);
            std::tie(object.mat, object.los_wait) = notes;
        }
    }
    add("LocalPlayer", &LocalPlayer, sizeof LocalPlayer);
    add("ChaseCamera", &ChaseCamera, sizeof ChaseCamera);
    add("OverlayState", &OverlayState, sizeof OverlayState);
    add("MissionState", &MissionState, sizeof MissionState);
    add("EnvDef", &EnvDef, sizeof EnvDef);
    for (const uint32_t* stream : {&math_RandState, &math_RandStateA, &math_RandStateB, &math_RandStateC})
        add("a random stream", stream, sizeof *stream);
    return state;
}

void ExpectPicturesChangeNothing() {
    kGameLoopState.tick();
    const auto before = StateOfTheGame();
    for (int picture = 0; picture < 2; ++picture) render_Frame();
    const auto after = StateOfTheGame();
    ASSERT_EQ(before.size(), after.size());
    for (size_t i = 0; i < before.size(); ++i) {
        const std::string &was = before[i].second, &is = after[i].second;
        if (was != is)
            ADD_FAILURE() << before[i].first << ", byte " << std::ranges::mismatch(was, is).in1 - was.begin();
    }
}

class Sightseer : public ScriptedPlayer {
public:
    explicit Sightseer(int shader_level, bool opengl = false)
        : ScriptedPlayer({.opengl = opengl, .ticks_per_frame = 30}),
          prefix_("level" + std::to_string(shader_level) + '_') {
        PutMission(Folder(), "views", kStation);
        Launch();
        QualitySettings& quality = GameCfg.quality;
        quality.shader_usage_level = shader_level;
        quality.water_quality = quality.fbeffects_level = shader_level + 1;
        vid_ApplyShaderLevel();
        WhileLoading([this] { linked_by_the_menu_ = GLib::GetDevice()->Stats().programs_linked_late; });
        EXPECT_TRUE(StartMission("views.bms"));
        EXPECT_TRUE(vid_ChangeDisplayMode({true, kMode640x480}));
        quality.display_16x9 = 0;  // or everything is squeezed, for a monitor that would stretch it
        Wait(Seconds(2));
    }

    void Look(const std::string& name) {
        SCOPED_TRACE(name);
        for (int frame = 0; frame < 2; ++frame) Wait(1);
        Picture(prefix_ + name);
        ExpectPicturesChangeNothing();
    }

    // Puts him down somewhere else, looking at a point so high above the ground there.
    void Visit(double x, double y, double at_x, double at_y, double at_height = 1.5) {
        Soldier().loc.pos = Soldier().prev_loc.pos = OnGround(x, y, 1.3);
        collide_BuildLists();
        Wait(Seconds(1));
        AimAt(OnGround(at_x, at_y, at_height));
    }

    void Raise(std::string_view weapon) {
        for (InvSlot& slot : *LocalPlayer.slots) {
            if (slot.weapon && slot.weapon->name == weapon) player_SelectSlot(slot);
        }
        EXPECT_TRUE(WaitUntil([&] { return player_HeldWeapon()->name == weapon; }, Seconds(5), 30)) << weapon;
        Wait(Seconds(1.5));
        ToggleAim();
    }

    void ToggleAim() {
        Click(Button::kRight);
        Wait(Seconds(1.5));
    }

    void SetHour(double hour) {
        env_JumpToTime(math_Trunc(hour * kClockHour));
        Wait(Seconds(4));
    }

    // A failure here asks for new lines in data/packed/programs.txt; its top says how to get them.
    void ExpectNoHitch() const {
        EXPECT_EQ(GLib::GetDevice()->Stats().programs_linked_late, linked_by_the_menu_);
        EXPECT_EQ(GLib::GetDevice()->Stats().refused_draws, 0u);
    }

    static FixVec3 OnGround(double x, double y, double height) {
        FixVec3 point = Metres(x, y, height);
        point.z += std::max(polytrn_GetHeightInterp(point.x, point.y), EnvDef.water_level);
        return point;
    }

private:
    std::string prefix_;
    int linked_by_the_menu_ = 0;
};

void TryOptics(Sightseer& player) {
    const struct {
        const char* weapon;
        Optic optic;
        bool thermal, monitor;
        const char* picture;
    } cases[] = {
        {"WPN_CARBINE", Optic::kNone, false, false, "aimed"},
        {"WPN_TOP_ATTACK", Optic::kSights, false, false, "sights"},
        {"WPN_SCOUT_RIFLE", Optic::kInset, false, false, "inset"},
        {"WPN_THERMAL_RIFLE", Optic::kScope, true, false, "heat"},
        {"WPN_CAMERA_RIFLE", Optic::kScope, false, true, "monitor"},
        {"WPN_MARKSMAN", Optic::kScope, false, false, "scope"},
    };
    for (const auto& c : cases) {
        player.Raise(c.weapon);
        player.Look(c.picture);
        const PlayerView view = render_FindPlayerView();
        EXPECT_EQ(std::tuple(view.optic, view.thermal, view.monitor), std::tuple(c.optic, c.thermal, c.monitor))
            << c.weapon;
        player.ToggleAim();
    }

    player.Raise("WPN_THERMAL_RIFLE");
    player.Press('B');
    player.Wait(Seconds(1));
    player.Look("binoculars");
    EXPECT_EQ(SceneCamera.fov, 20 * kFixOne);
    EXPECT_FALSE(render_FindPlayerView().thermal) << "that is the rifle's sight, which he does not look through";
    player.Press('B');
    player.ToggleAim();
    player.Raise("WPN_MARKSMAN");
    player.ToggleAim();
}

void TryTheNight(Sightseer& player) {
    player.SetHour(18.2);
    player.Look("dusk");
    player.SetHour(23);
    player.Look("night");
    player.Press('N');
    for (int frame = 0; frame < 12; ++frame) player.Wait(5);
    player.Look("night_vision");
    EXPECT_TRUE(render_FindPlayerView().night_vision);
    player.ToggleAim();
    player.Look("night_scope");
    EXPECT_EQ(SceneCamera.fov, 80 * kFixOne / 6);
    player.ToggleAim();
    player.Press('N');
    player.SetHour(12);
}

void Tour(int shader_level) {
    Sightseer player(shader_level, true);
    player.Visit(223, -588, 225, -565);
    player.Look("noon");
    ASSERT_TRUE(thumb_WritePcx("slot.bmx"));
    TryOptics(player);
    TryTheNight(player);

    player_DamageFeedback(nullptr, {});
    player.Look("hit");
    player.Visit(226.2, -568.5, 224.5, -563);
    player.Look("into_the_hall");
    player.Visit(223, -561.3, 226, -570);
    player.Look("out_of_the_hall");
    player.ExpectNoHitch();

    PffImage thumbnail;
    ASSERT_EQ(ImportPCXFromPff32(thumbnail, "slot.pcx"), ImportResult::kOk);
    EXPECT_EQ(std::pair(thumbnail.width, thumbnail.height), std::pair(128, 128));
    EXPECT_GT(thumbnail.pixels[10 * 128 + 64] & 0xFF, thumbnail.pixels[120 * 128 + 20] & 0xFF) << "the sky is above";
    if (const char* folder = getenv("GALESWORN_PICTURES"))
        img_WriteFile(thumbnail, std::string(folder) + "/level" + std::to_string(shader_level) + "_thumbnail.pcx");
}

void Outing(int shader_level) {
    Sightseer player(shader_level, true);
    player.SetHour(15);
    player.Wait(Seconds(15));  // the truck rolls to rest
    const FixVec3 truck = dcb_FindByKeyInPool(PoolId::kVehicles, 13)->loc.pos;
    const double x = math_FixToFloat(truck.x), y = math_FixToFloat(truck.y);
    for (const int metres : {9, 25, 55}) {
        player.Visit(x - metres * 0.7, y - metres * 0.7, x, y, 1);
        player.Look("shadow_on_a_slope_" + std::to_string(metres));
    }
    player.SetHour(9);
    player.Visit(818, -636, 800, -634, 0);
    player.Soldier().loc.pos.z = EnvDef.water_level - 2 * kFixOne;
    player.Look("under_water");
    player.Soldier().loc.pos.z = EnvDef.water_level + 2 * kFixOne;
    player.Look("mirrored");
    player.Visit(232, -578, 232, -574, 1);
    DCB& car = *dcb_FindByKeyInPool(PoolId::kVehicles, 12);
    seat_Enter(seat_FindFree(&player.Soldier(), car).value().point, car, player.Soldier());
    player.Wait(Seconds(2));
    player.Press(kKeyF4);
    player.Wait(Seconds(2));
    player.Look("chase");
    EXPECT_EQ(ChaseCamera.mode, kCameraChase);
    player.Soldier().hit_points = 0;
    player.Wait(Seconds(3));
    player.Look("death");
    EXPECT_EQ(ChaseCamera.mode, kCameraDeathView);
    player.ExpectNoHitch();
}

}  // namespace

PLAY(Views, OpticsAndRoomsWithoutPixelShaders) { Tour(0); }
PLAY(Views, OpticsAndRoomsWithPixelShaders) { Tour(2); }
PLAY(Views, SeaChaseAndDeathWithoutPixelShaders) { Outing(0); }
PLAY(Views, SeaChaseAndDeathWithPixelShaders) { Outing(2); }

PLAY(Views, ScopeAndShadowsComeBackAfterALostDeviceAndAnotherResolution) {
    Sightseer player(2, true);
    foliage_Release();  // the grass sways and the clouds drift
    sky_Release();
    player.Visit(226, -582, 232, -574, 0);
    player.Raise("WPN_SCOUT_RIFLE");
    const auto draw = [&] {
        for (int frame = 0; frame < 4; ++frame) render_Frame();
        return test::Screenshot(*GLib::GetDevice());
    };
    const gfx::Picture before = draw();

    for (const gfx::DeviceStatus status : {gfx::DeviceStatus::Lost, gfx::DeviceStatus::NotReset}) {
        GLib::GetDevice()->ProvokeStatus(status);
        render_Frame();
    }
    EXPECT_LT(PixelsThatDiffer(draw(), before), 500);

    ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode1280x720}));
    draw();
    player.Picture("wide");
    ASSERT_TRUE(vid_ChangeDisplayMode({true, kMode640x480}));
    EXPECT_LT(PixelsThatDiffer(draw(), before), 500);
    player.ExpectNoHitch();
}

PLAY(Station, IsWalkedThroughDownToItsCellar) {
    Sightseer player(2);
    player.Visit(224, -569, 224, -560);
    for (const auto& [x, y] : kWayToTheCellar)
        ASSERT_TRUE(player.WalkTo(Metres(x, y), 0.3, Seconds(30))) << x << ", " << y;
    player.AimAt(player.Soldier().loc.pos + Metres(0, -5, 0));
    player.Picture("cellar");
    EXPECT_LT(player.Soldier().loc.pos.z, Sightseer::OnGround(224, -560, -1).z);

    ASSERT_TRUE(player.LeaveMission());
    EXPECT_TRUE(player.StartMission("m3_relay.bms"));
}
