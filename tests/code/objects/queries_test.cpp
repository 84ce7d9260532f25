// Frames, points, hit points, lists and loads.
#include "characters/ground.h"
#include "code/items/item_models.h"
#include "code/objects/carrying.h"
#include "code/objects/frames.h"
#include "code/objects/hit_points.h"
#include "code/objects/lifetime.h"
#include "code/objects/load_request.h"
#include "code/objects/mission_queries.h"
#include "code/objects/object_bounds.h"
#include "code/objects/objectives.h"
#include "code/objects/search.h"
#include "core/error_log.h"
#include "loop/saves/save_file.h"
#include "mission/areas.h"
#include "mission/groups.h"
#include "mission/mission.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "session/game_record.h"
#include "session/messages.h"
#include "session/session.h"
#include "tests/code/yard.h"

namespace {

using testing::ElementsAre;
using Objects = Yard;

TEST(ObjectFrames, APointGoesIntoTheWorldAndComesBack) {
    const Placement ahead = {{kFixOne, 0, 0}, 100, 200, 300};
    const FixVec3 origin = Metres(500, -300, 20);
    EXPECT_THAT(dcb_LocalToWorld(ahead, {origin, kQuarterTurn, 0, 0}).pos, IsNear(origin + Metres(0, 1, 0), 1e-4));
    EXPECT_THAT(dcb_LocalToWorld(ahead, {origin, 0, kQuarterTurn, 0}).pos, IsNear(origin + Metres(0, 0, 1), 1e-4));

    const Placement frame = {origin, math_Degrees(130), math_Degrees(-25), math_Degrees(70)};
    const Placement local = {Metres(3, -7, 2), 100, 200, 300};
    const Placement world = dcb_LocalToWorld(local, frame);
    EXPECT_THAT(world.pos, IsNear(math_TransformPoint(math_MatFromPlacement(frame), local.pos), 1e-3));
    const Placement back = dcb_WorldToLocal(world, frame);
    EXPECT_THAT(back.pos, IsNear(local.pos, 2e-4));
    EXPECT_EQ(back, (Placement{back.pos, 100, 200, 300}));
}

TEST_F(Objects, AreSeenAndAimFromTheBestPointThatTheyHave) {
    PersonDcb& soldier = PlaceSoldier(0, 0);
    soldier.ssn = 1;
    soldier.view_offset = {4000, 8000, 48000};
    gameTick = 100;
    const FixVec3 wandered = soldier.loc.pos + FixVec3{1000 - 4096, 2000 - 2048, 24000};
    EXPECT_EQ(dcb_GetViewPoint(soldier), wandered);
    gameTick += 256;
    EXPECT_EQ(dcb_GetViewPoint(soldier), wandered);
    EXPECT_EQ(dcb_GetAimPoint(soldier), soldier.loc.pos + soldier.view_offset);

    models::ModelPlan mast("mast", "gnrc");
    mast.AddLevels({0}).front().Add(models::kIron, models::Box({-1, -1, 0}, {1, 1, 4}));
    DCB& plain = Place(mast, At(10, 0, 0));
    EXPECT_THAT(dcb_GetViewPoint(plain), IsNear(At(10, 0, 2), 0.01));
    EXPECT_EQ(dcb_GetAimPoint(plain), At(10, 0, 0.75));
    plain.own_scale = 2 * kFixOne;
    dcb_UpdateWorldMatrix(plain);
    render_CalcObjectSphere(plain);
    EXPECT_THAT(dcb_GetViewPoint(plain), IsNear(At(10, 0, 4), 0.01));

    mast.points = {{"TARGET", {0, 0, 1}}, {"LOOK", {1, 0, 4}}};
    DCB& marked = Place(mast, At(20, 0, 0));
    EXPECT_THAT(dcb_GetAimPoint(marked), IsNear(At(21, 0, 4), 0.01));
    marked.graphicx = std::exchange(marked.graphic, nullptr);
    marked.flags.Set(DcbFlag::kDead);
    EXPECT_THAT(dcb_GetViewPoint(marked), IsNear(At(20, 0, 1), 0.01));
}

TEST_F(Objects, OnlyTheLonePlayersHitPointsFollowTheDifficulty) {
    PersonDcb &player = PlacePlayer(0, 0), &other = PlaceSoldier(5, 0);
    const struct {
        int16_t item;
        int difficulty;
        bool networked;
        int expected;
    } cases[] = {{100, -1, false, 200},
                 {75, 1, false, 37},
                 {100, 0, false, 100},
                 {100, -1, true, 100},
                 {30000, -1, false, 32767}};
    for (const auto& c : cases) {
        player.def->hit_points = c.item;
        GameRecord.difficulty = c.difficulty;
        NetGame.networked = c.networked;
        EXPECT_EQ(dcb_GetMaxHitPoints(player), c.expected);
        EXPECT_EQ(dcb_GetMaxHitPoints(other), c.item);
    }
}

TEST(DeathPoses, ShowThePartAndTheSide) {
    const struct {
        int part, direction, kind, pose;
    } cases[] = {{40, 2, 1, 182}, {7, 1, 1, 217}, {7, 5, 1, 216}, {14, 0, 1, 188}, {18, 3, 1, 239}, {26, 0, 1, 208},
                 {27, 0, 1, 212}, {3, 3, 2, 179}, {3, 0, 3, 173}, {3, 0, 5, 175},  {3, 0, 9, 174}};
    for (const auto& c : cases) EXPECT_EQ(dcb_DeathPoseId(c.part, c.direction, DeathKind{c.kind}), c.pose) << c.part;
}

TEST_F(Objects, ObjectivesAreListedByTheirOrderAndLeaveTheListWhenFreed) {
    ItemDef[item_FindByName("Generator")].attrib.Set(ItemAttrib::kSpawnPoint);
    std::vector<DCB*> points;
    for (const auto& [order, ssn] : {std::pair{2, 5}, {0, 9}, {0x21, 7}, {0, 3}}) {
        points.push_back(&Place("Generator", At(ssn, 0, 0)));
        points.back()->objective_no = static_cast<uint8_t>(order);
        points.back()->ssn = ssn;
    }
    dcb_BuildObjectiveList();
    EXPECT_THAT(dcb_Objectives(), ElementsAre(points[3], points[1], points[2], points[0]));
    EXPECT_EQ(std::pair(dcb_ObjectiveRect().min.x, dcb_ObjectiveRect().max.x), std::pair(0, At(9, 0, 0).x));

    dcb_Free(points[1]);
    EXPECT_EQ(dcb_ObjectiveIndex(points[2]), 1);
    EXPECT_EQ(dcb_FindByKey(9), nullptr);
    for (int i = 0; i < 70; ++i) Place("Generator", At(i, 5, 0));
    dcb_BuildObjectiveList();
    EXPECT_NE(dcb_ObjectiveAt(63), nullptr);
    EXPECT_EQ(dcb_ObjectiveAt(64), nullptr);
}

TEST_F(Objects, ThePlayerIsOutsideOnlyWhereThereIsABoundary) {
    PersonDcb& player = PlacePlayer(0, 0);
    const FixVec3 at = player.loc.pos;
    BmsHeader.area_count = 1;
    MissionPlaces.areas[0] = {1, at.x + 1, at.x + 100, at.y, at.y + 100, 0, 1, AreaFlag::kHasHeight};
    EXPECT_FALSE(mission_PlayerOutsideAreas());
    MissionPlaces.areas[0].flags.Set(AreaFlag::kBoundary);
    EXPECT_TRUE(mission_PlayerOutsideAreas());
    ++player.loc.pos.x;
    EXPECT_FALSE(mission_PlayerOutsideAreas());

    mission_SetGroupTimer(60, 0);
    mission_SetGroupTimer(1, 64);
    EXPECT_EQ(MissionGroups[0].timer, 1092266);
}

TEST_F(Objects, ASavedGameIsAskedForOnlyAloneAndOnlyWhenItExists) {
    SaveFileHeader header = {.length = sizeof header, .tag = kSaveTag, .mission_crc = mission_GetCrc() + 1};
    const auto put = [&] { Put("1a.bmx", {reinterpret_cast<const uint8_t*>(&header), sizeof header}); };
    put();
    game_RequestLoad("1a.bmx");
    EXPECT_FALSE(LoadRequest.pending) << "it was saved in another version of the mission";

    header.mission_crc = mission_GetCrc();
    put();
    game_RequestLoad("1b.bmx");
    NetGame.networked = true;
    game_RequestLoad("1a.bmx");
    EXPECT_FALSE(LoadRequest.pending);
    NetGame.networked = false;
    game_RequestLoad("1a.bmx");
    EXPECT_EQ(std::exchange(MissionState, MissionCode::kRunning), MissionCode::kRestart);
    EXPECT_EQ(std::exchange(LoadRequest, {}).name, "1a.bmx");
}

TEST_F(Objects, EnablingAnItemLoadsItsWrecksAndFindsItsSeats) {
    const int hut = item_FindByName("Hut"), lorry = item_FindByName("Lorry");
    ItemDef[hut].huskName = "HUT_XA";
    for (const int index : {hut, lorry, -1, ItemDef.Count()}) dcb_EnableItemType(index);
    ASSERT_NE(ItemDef[hut].husk_final, nullptr);
    EXPECT_STREQ(ItemDef[hut].husk_final->name, "hut_xb");
    EXPECT_NE(ItemDef[hut].husk_final->draw_routines[0], nullptr);
    EXPECT_THAT(ItemDef[lorry].seat_points, ElementsAre(1, 2, 0, 0, 0, 0, 0, 0, 3, 0));
}

TEST_F(Objects, ACarriedThingFallsWhereItIsDroppedAndGoesHomeFromAfar) {
    PersonDcb& player = PlacePlayer(30, 0);
    DCB& thing = Place("Dispatch Case", At(0, 0, 0));
    NetGame = {.networked = true, .is_host = false};
    dcb_TryPickUp(thing, player);
    EXPECT_EQ(player.carried, nullptr);

    NetGame = {.is_host = true};
    dcb_TryPickUp(thing, player);
    PersonDcb& other = PlaceSoldier(31, 0);
    dcb_TryPickUp(thing, other);
    EXPECT_EQ(thing.holder, &player);
    EXPECT_EQ(other.carried, nullptr);

    dcb_DropCarried(player);
    Tick(100);
    EXPECT_FALSE(thing.holder || player.carried || thing.flags.Has(DcbFlag::kHidden));
    EXPECT_THAT(math_MatPosition(dcb_CurrentMatrix(thing)), IsNear(At(30, 0, 0), 0.05));

    thing.loc.pos = At(1.5, 0, 0);
    EXPECT_FALSE(dcb_ReturnToPlacement(thing));
    thing.loc.pos = At(2, 0, 0);
    EXPECT_TRUE(dcb_ReturnToPlacement(thing));
    EXPECT_EQ(math_MatPosition(thing.mat), At(0, 0, 0));
}

}  // namespace
