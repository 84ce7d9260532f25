// tests/picture/scene/visibility_test.cpp
//
// When these fail, rooms or enemies are missing from the picture, or everything behind every wall is drawn.
#include "picture/scene/visibility.h"

#include "code/items/itemdef.h"
#include "code/objects/wreck_stages.h"
#include "core/files/file.h"
#include "core/math/geometry.h"
#include "picture/scene/light_levels.h"
#include "picture/scene/object_passes.h"
#include "picture/scene/occluders.h"
#include "picture/scene/player_view.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "session/session.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "terrain/plants/foliage.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/sky.h"
#include "tests/support/island_view.h"
#include "tests/support/test_device.h"
#include "tools/models/floor_plan.h"
#include "weapons/collide.h"
#include "weapons/rounds.h"

namespace {

constexpr uint32_t kShell = 1, kHall = 2, kRadioRoom = 4, kStore = 8, kStairs = 16, kCellar = 32;

// About the middle of the station's yard.
constexpr Placement At(double x, double y, double z = 0, double heading = 0, double pitch = 0) {
    return EyeAt(224 + x, -560 + y, z, heading, pitch);
}

Placement Eye(double x, double y, double z, double heading, double pitch = 0) {
    return At(x, y, z + math_FixToFloat(polytrn_GetHeightInterp(At(0, 0).pos.x, At(0, 0).pos.y)), heading, pitch);
}

bool IsDrawn(const DCB& object) {
    const auto listed = [&](const std::vector<VisEntry>& list) {
        return std::ranges::count(list, &object, &VisEntry::object) > 0;
    };
    return listed(Visible.hulls) ||
           ((listed(Visible.objects) || listed(Visible.persons)) && (object.interior_refs[0] || !render_TOC(object)));
}

// For as long as the folders come first.
ItemDefS& BuildAsYardWall(const models::FloorPlan& rooms, const IslandView& island) {
    models::ModelPlan plan("rooms", "bldg");
    plan.AddLevels({0});
    rooms.Build(plan);
    island.folder.Put("rooms.3di", WriteModel(plan));
    file_SetFoldersFirst(true);
    ItemDefS& item = ItemDef[item_FindByName("Yard Wall")];
    item.graphicName = "rooms";
    return item;
}

TEST(Visibility, RoomsAreSeenThroughTheirDoorsAndWindows) {
    const IslandView island(test::Drawing::Recorded);
    const DCB& station = island.Place("Relay Station", At(0, 0));
    const DCB& in_the_hall = island.Place("Galesworn Rifleman", At(2.5, 0, 1.15));
    const DCB& in_the_store = island.Place("Crate", At(-3, -2.5, 0.2));
    const DCB& in_the_yard = island.Place("Crate", At(14, 0));
    const DCB& behind = island.Place("Crate", At(-12, -2));
    island.Settle();

    const struct {
        Placement eye;
        uint32_t rooms;
        std::vector<const DCB*> drawn;
    } cases[] = {
        {Eye(20, 0, 1.7, 180), kShell | kHall | kRadioRoom, {&in_the_hall, &in_the_yard}},
        {Eye(-20, -4, 1.7, 0), kShell | kRadioRoom, {&behind}},
        {Eye(1.5, 0, 1.9, 0), kShell | kHall, {&in_the_hall, &in_the_yard}},
        {Eye(3.5, -1, 1.9, 180), kHall, {&in_the_hall}},
        {Eye(-5.5, -1, 1.9, -40), kStore | kStairs, {&in_the_store}},
        {Eye(-3, -2, -0.7, 0), kCellar, {}},
        {Eye(5.17, 0, 1.9, 0), kShell | kHall, {&in_the_yard}},  // in the door, past its portal
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        island.DrawFrame(c.eye);
        EXPECT_EQ(render_RoomsSeen(station) & kEveryRoom, c.rooms);
        for (const DCB* object : {&in_the_hall, &in_the_store, &in_the_yard, &behind})
            EXPECT_EQ(IsDrawn(*object), std::ranges::count(c.drawn, object) > 0)
                << object->def->name.c_str() << " at " << object->loc.pos.x / kFixOne;
    }

    island.DrawFrame(Eye(200, 0, 150, 180, -37));  // too small to hide anything, so all of it is drawn
    EXPECT_EQ(render_RoomsSeen(station), kEveryRoom);
}

TEST(Visibility, ADoorShowsNoMoreWhenItShowsAnotherBuilding) {
    const IslandView island(test::Drawing::Recorded);
    island.Place("Relay Station", At(0, 0));
    const DCB& other = island.Place("Relay Station", At(40, 0));
    const DCB& before_the_door = island.Place("Crate", At(14, 0));
    const DCB& beside_it = island.Place("Crate", At(14, 7));
    island.Settle();

    island.DrawFrame(Eye(1.5, 0, 1.9, 0));
    EXPECT_TRUE(render_RoomsSeen(other) & kSeenFromOutside);
    EXPECT_TRUE(IsDrawn(before_the_door));
    EXPECT_FALSE(IsDrawn(beside_it));
}

TEST(Visibility, AWallHidesOnlyWhatIsWhollyBehindIt) {
    const IslandView island(test::Drawing::Recorded);
    DCB& wall = island.Place("Yard Wall", At(0, 0));
    const DCB& behind = island.Place("Crate", At(3, 0));
    const DCB& before = island.Place("Crate", At(-2, 0));
    const DCB& at_its_end = island.Place("Crate", At(3, 6.4));
    const DCB& tall = island.Place("Oak", At(6, 0));
    island.Settle();

    island.DrawFrame(Eye(-10, 0, 1.7, 0));
    EXPECT_FALSE(IsDrawn(behind));
    for (const DCB* object : {static_cast<const DCB*>(&wall), &before, &at_its_end, &tall})
        EXPECT_TRUE(IsDrawn(*object));
    island.DrawFrame(Eye(0, 0, 1, 0));
    EXPECT_TRUE(IsDrawn(behind)) << "a watcher flies through the wall";

    wall.graphicx = before.graphic;  // its wreck hides nothing
    wall.flags.Set(DcbFlag::kHusk);
    island.DrawFrame(Eye(-10, 0, 1.7, 0));
    EXPECT_TRUE(IsDrawn(behind));
}

TEST(Visibility, FromAfarEveryRoomOfALargeBuildingIsSeen) {
    const IslandView island(test::Drawing::Recorded);
    models::FloorPlan rooms(models::kConcrete);
    rooms.AddBlock({{-3, 0, -1}, {3, 88, 3}});
    int last = 0;
    for (float y = 0.5f; last < 29; y += 3) {
        last = rooms.AddRoom({{-2.7f, y, 0}, {2.7f, y + 2.7f, 2.6f}}, models::kConcrete, models::kConcrete);
        rooms.AddOpening({{2.7f, y, 0}, {3, y + 2.7f, 2.6f}}, models::Axis::kX);
    }
    BuildAsYardWall(rooms, island);
    const DCB& hotel = island.Place("Yard Wall", At(0, 0));
    island.Settle();
    island.DrawFrame(Eye(200, 0, 150, 180, -37));
    EXPECT_TRUE(render_RoomsSeen(hotel) >> last & 1);
    file_SetFoldersFirst(false);
}

TEST(Visibility, TunnelPiecesThatTouchAreLookedThrough) {
    const IslandView island(test::Drawing::Recorded);
    models::FloorPlan rooms(models::kConcrete);
    rooms.AddBlock({{-4, -1.3f, -0.3f}, {4, 1.3f, 2.8f}});
    rooms.AddRoom({{-3.9f, -1, 0}, {3.9f, 1, 2.5f}}, models::kConcrete, models::kConcrete);
    for (const float x : {-4.0f, 3.9f}) rooms.AddOpening({{x, -1, 0}, {x + 0.1f, 1, 2.5f}}, models::Axis::kX);
    ItemDefS& item = BuildAsYardWall(rooms, island);

    const DCB& first = island.Place("Yard Wall", At(0, 0));
    const DCB& second = island.Place("Yard Wall", At(8, 0));
    const DCB& apart = island.Place("Yard Wall", At(16.5, 0));
    island.Settle();
    EXPECT_FALSE(render_IsPortalLinked(first, 1)) << "neither is a tunnel piece";

    item.attrib2.Set(ItemAttrib2::kTunnelPiece);
    island.Settle();
    EXPECT_TRUE(render_IsPortalLinked(first, 1) && render_IsPortalLinked(second, 0));
    EXPECT_FALSE(render_IsPortalLinked(second, 1) || render_IsPortalLinked(apart, 0));

    island.DrawFrame(Eye(0, 0, 1.7, 0));
    EXPECT_EQ(PortalViews.links.size(), 1u);
    EXPECT_EQ(render_RoomsSeen(second), 0b11u);
    EXPECT_EQ(render_RoomsSeen(apart), kSeenFromOutside | 0b11) << "the shared model's doors stay open for the third";
    file_SetFoldersFirst(false);
}

TEST(Visibility, HillsDistanceAndFlagsKeepObjectsOut) {
    const IslandView island(test::Drawing::Recorded);
    DCB& over_the_ridge = island.Place("Gun Truck", EyeAt(760, -420, 0, 0));
    DCB& near = island.Place("Gun Truck", At(20, 0));
    const DCB& crate = island.Place("Crate", At(20, 5));
    const DCB& out_of_view = island.Place("Crate", At(-20, 0));
    island.Settle();

    const Placement eye = Eye(0, 0, 1.7, 0);
    island.DrawFrame(eye);
    EXPECT_TRUE(IsDrawn(near) && IsDrawn(crate));
    EXPECT_FALSE(IsDrawn(over_the_ridge) || IsDrawn(out_of_view));
    EXPECT_TRUE(near.los_wait >= 14 && near.los_wait <= 23);

    over_the_ridge.los_wait = 1;  // it was seen a moment ago
    render_CollectObjects(DcbFlag::kReflected);
    EXPECT_TRUE(IsDrawn(near) && IsDrawn(over_the_ridge));
    EXPECT_FALSE(IsDrawn(crate)) << "water mirrors only vehicles";
    over_the_ridge.los_wait = 0;
    render_CollectObjects(DcbFlag::kReflected, false);
    EXPECT_TRUE(IsDrawn(over_the_ridge)) << "or a boat's mirror image blinks whenever the hills are asked again";

    near.flags.Set(DcbFlag::kHidden);
    render_CollectVisible();
    EXPECT_FALSE(IsDrawn(near) || IsDrawn(over_the_ridge));

    rounds_Init();
    RoundSlot& round = rounds_Alloc();
    round.type_index = 1;
    round.graphic = crate.graphic;
    round.loc = Eye(10, 0, 1.7, 0);
    round.vel = {kFixOne / 2, 0, 0};
    round.max_life = 100;
    for (const auto& [ticks_left, shown] : {std::pair(100, false), {99, true}, {3, true}, {2, false}}) {
        round.think_timer = ticks_left;
        render_CollectVisible();
        EXPECT_EQ(IsDrawn(round), shown) << ticks_left;
    }
    round.think_timer = round.max_life;
    round.ammo_flags = AmmoFlag::kNoAge;
    render_CollectVisible();
    EXPECT_TRUE(IsDrawn(round)) << "a thrown charge is seen flying, though it does not age";
    rounds_Init();
}

TEST(Visibility, ARotorOrAFallenRoofIsSeenWhenTheRestIsBesideThePicture) {
    const IslandView island(test::Drawing::Recorded);
    const DCB& rotor_in_view = island.Place("Light Helicopter", At(10, 15.5));
    const DCB& beside = island.Place("Light Helicopter", At(10, -19.5));
    const DCB& roof_in_view = island.Place("Hut", At(8, 12.3));  // its last wreck is wider than it was
    island.Settle();
    island.DrawFrame(Eye(0, 0, 1.7, 0));
    EXPECT_TRUE(IsDrawn(rotor_in_view));
    EXPECT_TRUE(IsDrawn(roof_in_view));
    EXPECT_FALSE(IsDrawn(beside));
}

TEST(Visibility, AWatcherSeesTheSkyOverTheOneHeFollows) {
    const IslandView island(test::Drawing::Recorded);
    island.Place("Relay Station", At(0, 0));
    DCB& in_the_yard = island.Place("Galesworn Rifleman", At(14, 0, 1));
    island.Settle();
    const Placement in_the_cellar = Eye(-3, -2, -1.5, 0);
    island.DrawFrame(in_the_cellar);
    EXPECT_EQ(SceneView.hides, kAreaNoTerrain | kAreaNoSky);
    Spectator = {.on = true, .mode = SpectateMode::kFollow, .target = &in_the_yard};
    island.DrawFrame(in_the_cellar);
    EXPECT_EQ(SceneView.hides, 0u);
    Spectator = {};
}

TEST(Visibility, AWalkThroughTheStationMissesNothing) {
    const IslandView island(test::Drawing::OpenGL,
                            [] { GameCfg.quality = {.object_polydetail = 2, .water_quality = 1}; });
    island.SetHour(12);
    EnvDef.iris_percent = 0;
    foliage_Release();  // the grass sways and the clouds drift
    sky_Release();
    DCB& station = island.Place("Relay Station", At(0, 0));
    DCB& wall = island.Place("Yard Wall", At(13, -6));
    for (int step = 0; step < 36; ++step)
        island.Place(step % 3 ? "Crate" : "Fuel Barrel",
                     {At(0, 0).pos + math_AlongYaw(math_Degrees(10 * step), (11 + step % 4 * 2) * kFixOne)});
    for (const Placement& indoors : {At(3, 5, 0.2), At(-5, 4, 0.2), At(-3, -2.5, 0.2), At(-4, -2, -2.4)})
        island.Place("Fuel Barrel", indoors);
    island.Settle();

    const auto look_at_everything = [&](const Placement& eye) {
        const uint32_t area = AreaViewFlags;
        const auto occluders =
            std::pair(std::exchange(station.graphic->occluders, {}), std::exchange(wall.graphic->occluders, {}));
        const auto hull = std::exchange(station.graphic->collision.objects, {});  // so the camera is in no room
        island.DrawFrame(eye, area);
        station.graphic->collision.objects = hull;
        std::tie(station.graphic->occluders, wall.graphic->occluders) = occluders;
        return test::Screenshot(*GLib::GetDevice());
    };
    const auto objects_drawn = [] {
        return std::ranges::count_if(Visible.objects, [](const VisEntry& row) { return IsDrawn(*row.object); });
    };

    const Vec3 stops[] = {{19, -7, 1.7f},       {0, -10, 1.7f},      {-11, 2, 1.7f},    {-2.6f, 7.3f, 1.7f},
                          {7, 3, 1.7f},         {5.16f, 0, 1.9f},    {2.5f, 1, 1.9f},   {0.15f, 3.8f, 1.9f},
                          {-4, 3.5f, 1.9f},     {-6.2f, 0.1f, 1.9f}, {-1, -3.6f, 1.9f}, {-3, -5.6f, 1.0f},
                          {-6.3f, -4.5f, -0.7f}};
    int64_t with = 0, without = 0;
    for (const Vec3 stop : stops) {
        for (const double heading : {20, 110, 200, 290}) {
            const Placement eye = Eye(stop.x, stop.y, stop.z, heading, -8);
            const gfx::Picture culled = island.Look(eye, 1);
            with += objects_drawn();
            const gfx::Picture whole = look_at_everything(eye);
            without += objects_drawn();
            EXPECT_LT(PixelsThatDiffer(culled, whole), 40) << stop.x << ", " << stop.y << " towards " << heading;
        }
    }
    EXPECT_LT(with, without * 2 / 3);
    std::printf("objects drawn: %ld with portals and occluders, %ld without\n", with, without);
}

TEST(Light, ObjectsDarkenInTheShadeAndTheEyeOpensIndoors) {
    const IslandView island(test::Drawing::Recorded);
    island.SetHour(8);  // the sun stands in the east
    island.Place("Relay Station", At(0, 0));
    const DCB& shaded = island.Place("Galesworn Rifleman", At(-8.2, -2, 0.95));
    const DCB& sunlit = island.Place("Galesworn Rifleman", At(8, -2, 0.95));
    island.Settle();
    EXPECT_EQ(render_ObjectSunlight(shaded), 0.75f) << "walls this thin stop only the first of the three rays";
    EXPECT_EQ(render_ObjectSunlight(sunlit), 1);

    EnvDef.iris_percent = 100;
    const int32_t in_the_sun = render_LightLevelAt(sunlit.loc.pos, sunlit);
    const int32_t in_the_shade = render_LightLevelAt(shaded.loc.pos, shaded);
    EXPECT_LT(in_the_sun, in_the_shade);
    EXPECT_LT(in_the_shade, render_LightLevelAt(Eye(2.5, 0, 1.5, 0).pos, sunlit));
    EnvDef.ceiling = EnvDef.floor = {};
    for (const float percent : {100.0f, 50.0f}) {
        EnvDef.iris_percent = percent;
        EXPECT_EQ(render_LightLevelAt(Eye(2.5, 0, 1.5, 0).pos, sunlit), 255) << percent;
    }
}

TEST(Wrecks, FadeInStagesAndGiveWayToTheSecondOne) {
    static const GpmModel* drawn_last;
    ItemDefS item = {};
    item.draw_fn = [](GpmRModel& mesh, uint32_t, DCB&, int) { drawn_last = mesh.model; };
    GpmModel first, second;
    for (GpmModel* model : {&first, &second}) {
        model->level_count = 1;
        model->levels[0] = std::make_unique<GpmRModel>();
        model->levels[0]->model = model;
    }
    DCB wreck = {.flags = DcbFlag::kHusk, .def = &item, .death_tick = 100, .destroy_delay = 10};
    wreck.graphicx = &first;
    wreck.husk_final = &second;
    const struct {
        uint32_t tick;
        double whole, first_stage, second_stage;
        GpmModel* shown;
    } cases[] = {{109, 0, 0, 0, &first},   {110, 0, 0, 0, &first},           {135, 1 / 6.0, 0.5, 0, &first},
                 {185, 0.5, 1, 1, &first}, {259, 149 / 150.0, 1, 1, &first}, {260, 1, 1, 1, &second}};
    for (const auto& c : cases) {
        gameTick = c.tick;
        render_DrawObject(kFixOne, nullptr, wreck, 0);
        EXPECT_EQ(drawn_last, c.shown) << c.tick;
        wreck_Settle(wreck);
        EXPECT_NEAR(ControlRegisters[ControlDriver("OBJECT_DESTROY")].value, c.whole * kFixOne, 2) << c.tick;
        EXPECT_NEAR(ControlRegisters[ControlDriver("OBJECT_DESTROY01")].value, c.first_stage * kFixOne, 2) << c.tick;
        EXPECT_NEAR(ControlRegisters[ControlDriver("OBJECT_DESTROY02")].value, c.second_stage * kFixOne, 2) << c.tick;
        EXPECT_EQ(wreck.graphicx, c.shown) << c.tick;
    }
    gameTick = 0;
}

}  // namespace
