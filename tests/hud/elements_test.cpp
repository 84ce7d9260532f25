// Single elements, from a context that the test fills: where they point, and what they write.
#include <gmock/gmock.h>

#include "code/items/itemdef.h"
#include "code/objects/objectives.h"
#include "code/weapons/inventory.h"
#include "code/weapons/weapondef.h"
#include "glib/materials/material.h"
#include "glib/materials/material_flags.h"
#include "glib/textures/texture.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/hud_font.h"
#include "hud/hud_images.h"
#include "hud/instruments/instruments.h"
#include "hud/instruments/status_texts.h"
#include "hud/layout.h"
#include "hud/map/map_symbols.h"
#include "hud/map/radar.h"
#include "hud/markers.h"
#include "hud/marks/aiming.h"
#include "hud/marks/hit_directions.h"
#include "hud/marks/name_tags.h"
#include "hud/marks/objective_panels.h"
#include "hud/projection.h"
#include "hud/textures.h"
#include "netgame/capture_progress.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "render/models/gpm_model.h"
#include "render/view.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"
#include "tests/support/armoury.h"
#include "tests/support/glib_session.h"
#include "tests/support/metres.h"
#include "tests/support/object_pools.h"
#include "tests/support/test_font.h"
#include "weapons/local_player.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;

// He stands at the origin and looks east.
class HudElements : public testing::Test {
protected:
    explicit HudElements(test::Drawing drawing = test::Drawing::Recorded, GSize size = {1024, 768})
        : glib(drawing, size) {
        HudScreen = ScreenRecord::OfSize(size.width, size.height);
        GameFonts.bold = GameFonts.plain = HudFont = font.ref;
        soldier_item.type = ItemType::kPerson;
        soldier_item.hit_points = 100;
        HudContext = {.object = LocalPlayer.dcb = &AddSoldier({})};
        view_SetupFrustum(view_WholeScreen({}, size.width, size.height, 80 * kFixOne), SceneCamera);
        hud_BeginProjection({kFixOne / 8, 0, 0});
        hud_Reset();
        glib.BeginFrame();
    }

    ~HudElements() override {
        GameFonts = {};
        HudFont = {};
        HudPos = {};
        HudContext = {};
        LocalPlayer.dcb = nullptr;
        OverlayState = {};
        client_PlayerList = {};
        NetGame.networked = false, NetGame.game_type = {};
        msg_ClearAllLines();
    }

    DCB& AddSoldier(FixVec3 at) {
        DCB& soldier = pools.Add(PoolId::kPeople, &soldier_item);
        soldier.loc.pos = at;
        soldier.hit_points = 100;
        return soldier;
    }

    std::string Written(void (*draw)()) {
        glib.calls = {};
        draw();
        return test::DrawnLines(glib.calls);
    }

    test::GLibSession glib;
    test::TestFont font;
    ObjectPools pools;
    ItemDefS soldier_item = {};
};

TEST_F(HudElements, APointIsProjectedOrPinnedToTheSideThatItLeftBy) {
    SceneCamera.focal_length = 600;
    SceneCamera.centre_x = 512, SceneCamera.centre_y = 384;
    const ScreenPoint ahead = hud_ProjectToScreen({10 * kFixOne, kFixOne, kFixOne / 2});
    EXPECT_TRUE(ahead.InView());
    EXPECT_EQ(ahead.pixel, (GPoint{452, 354}));

    const ScreenPoint left = hud_ProjectToScreen({10 * kFixOne, 50 * kFixOne, 0});
    EXPECT_EQ(left.flags, kPinnedLeft);
    EXPECT_EQ(left.pixel, (GPoint{0, 384}));
    const ScreenPoint below = hud_ProjectToScreen({10 * kFixOne, 0, -50 * kFixOne});
    EXPECT_EQ(below.flags, kPinnedBottom);
    EXPECT_EQ(below.pixel, (GPoint{512, 768}));
    EXPECT_FALSE(hud_ProjectToScreen({-10 * kFixOne, 0, 0}).InView());

    EXPECT_TRUE(hud_DrawWorldLine({-kFixOne, 0, 0}, {9 * kFixOne, kFixOne, 0}, kOpaque, 0));
    EXPECT_FALSE(hud_DrawWorldLine({-kFixOne, 0, 0}, {0, kFixOne, 0}, kOpaque, 0));
}

TEST_F(HudElements, AHitLightsItsSliceForASecondWhicheverWayHeFaces) {
    const struct {
        FixVec3 source;
        int32_t yaw;
        size_t slice;  // 2 is ahead, and they count to the left
    } cases[] = {{{kFixOne, 0, 0}, 0, 2},
                 {{0, kFixOne, 0}, 0, 5},
                 {{-kFixOne, 0, 0}, 0, 8},
                 {{kFixOne, 0, 0}, kQuarterTurn, 11}};
    for (const auto& c : cases) {
        hud_Reset();
        hud_AddHitDirection(c.source, nullptr, 0);
        for (int tick = 1; tick < kTicksPerSecond; ++tick) hud_TimeStep();
        EXPECT_EQ(hud_LitHitRings(c.yaw).wide.hit.to_ulong(), 1u << c.slice);
        hud_TimeStep();
        EXPECT_TRUE(hud_LitHitRings(c.yaw).wide.hit.none());
    }
}

TEST_F(HudElements, TheAmmunitionIsCountedAsTheWeaponHoldsIt) {
    const struct {
        int32_t clip_size, loaded, reserve;
        const char* written;
    } cases[] = {{30, 7, 90, "5,6:7/90"}, {1, 1, 3, "5,6:3"}, {-1, -1, -1, ""}, {30, -1, -1, ""}};
    WeaponDef weapon;
    HudPos.ammo_count.at = {5, 6};
    for (const auto& c : cases) {
        weapon.clip_size = c.clip_size;
        HudContext.weapon = &weapon, HudContext.loaded = c.loaded, HudContext.reserve = c.reserve;
        EXPECT_EQ(Written(hud_DrawWeaponName), c.written);
    }
}

TEST_F(HudElements, ChatLinesFadeAndCloseUpAndKeepTheirBrackets) {
    HudPos.declutter_masks[static_cast<size_t>(HudGroup::kChat)] = 1;
    hud_SetDeclutter(0);
    const char* texts[] = {"<b>", "gone", "a"};
    const int32_t ticks[] = {186, 0, 93};
    for (int i = 0; i < 3; ++i) {
        ChatLines.display[i] = {{}, kMsgWhite, ticks[i]};
        ChatLines.display[i].text = texts[i];
    }
    EXPECT_EQ(Written(hud_DrawMessageLog), "0,0:a|0,18:<b>");
    const std::vector<test::DrawnGlyph> glyphs = test::DrawnGlyphs(glib.calls);
    EXPECT_EQ(glyphs.front().color, 0x7F7F7F7Fu);
    EXPECT_EQ(glyphs.back().color, 0xFF7F7F7Fu);
}

TEST_F(HudElements, AFriendsTagHasTheColourOfHisHealthAndFadesWithDistance) {
    const struct {
        int metres, hit_points, squad, team;
        TagMode mode;
        Argb color;  // 0: no tag
    } cases[] = {
        {40, 100, 0, 0, TagMode::kFull, 0xFF00FF00}, {170, 74, 0, 0, TagMode::kFull, 0x9FFFFF00},
        {400, 10, 0, 0, TagMode::kFull, 0x3FFF0000}, {20, 100, 3, 0, TagMode::kFull, 0xFFFFCC99},
        {20, 60, 3, 0, TagMode::kFull, 0xFFB28E6B},  {20, 100, 200, 0, TagMode::kFull, 0xFF00FF00},
        {300, 100, 0, 0, TagMode::kNearOnly, 0},     {20, 100, 0, 2, TagMode::kFull, 0},
        {-20, 100, 0, 0, TagMode::kFull, 0},
    };
    HudPos.tag_colors = {0xFF0000, 0xFFFF00, 0x00FF00};
    DCB& other = AddSoldier({});
    other.flags.Set(DcbFlag::kPlayer);
    ClientPlayerEntry& entry = client_PlayerList[1] = {.in_use = true, .soldier = &other};
    entry.name = "Jo";
    entry.clan_tag = "B";
    for (const auto& c : cases) {
        other.loc.pos.x = c.metres * kFixOne, other.hit_points = c.hit_points, other.team = c.team;
        entry.color = c.squad;
        OverlayState.friendly_tags = static_cast<int32_t>(c.mode);
        Written(hud_DrawNameTags);
        std::string letters;
        for (const test::DrawnGlyph& glyph : test::DrawnGlyphs(glib.calls)) {
            if ((glyph.color & 0xFFFFFF) == 0) continue;  // of its shadow
            if (glyph.character != ' ') letters += glyph.character;
            EXPECT_EQ(glyph.color, font_HalveColor(c.color)) << c.metres;
        }
        EXPECT_EQ(letters, c.color ? "Jo<B>" : "") << c.metres;
    }

    // In a free-for-all it would show him an enemy, through walls too.
    other.loc.pos.x = 20 * kFixOne, other.team = 0;
    NetGame.networked = true, NetGame.game_type = GameType::kDeathmatch;
    Written(hud_DrawNameTags);
    EXPECT_TRUE(test::DrawnGlyphs(glib.calls).empty());
}

// The points are as server/players/takeovers.cpp leaves them. He is on side 1.
TEST_F(HudElements, TheBoxAtAPointSaysWhatHappensThereAndHowManyMoreItsHoldersHave) {
    constexpr ProgressBar kRests = {.total = 930}, kTaken = {300, 300, 930, 2, true}, kGone = {0, 0, 930, 0, true};
    constexpr ProgressBar kFalls = {300, 300, 930, -2, true}, kGrows = {300, 300, 930, 1, true};
    const struct {
        int8_t owner, team;
        ProgressBar takeover, camp;
        const char* status;
    } cases[] = {
        {2, 2, kRests, kFalls, "!Destroying enemy camp"}, {1, 1, kRests, kFalls, "!Enemy is destroying camp"},
        {2, 1, kTaken, kGone, "!Taking over LFP"},        {0, 1, kTaken, kGone, "!Taking over LFP"},
        {1, 1, kRests, kGrows, "!Setting up camp"},
    };
    ItemDefS outpost = {.type = ItemType::kBuilding};
    DCB& point = pools.Add(PoolId::kStatics, &outpost);
    point.objective_no = 1;
    point.zone_own = 1, point.zone_others = 4;
    HudContext.object->team = 1;
    for (const auto& c : cases) {
        CaptureProgress[0] = {&point, c.owner, c.team, c.takeover, c.camp};
        EXPECT_THAT(Written(hud_DrawObjectiveInfo), AllOf(HasSubstr(c.status), HasSubstr(":-3x")));
    }
    CaptureProgress = {};
}

// The display with pictures that hold nothing.
class HudMarks : public HudElements {
protected:
    HudMarks() {
        const std::vector<Argb> symbols(4 * 4 * kFrames);
        HudMapIcons = GImage::Create();
        HudMapIcons.Get()->UploadAnimated(symbols, {4, 4 * kFrames}, 4, {kMatTintedBlended, kTexOneLevel});
        hud_ResetMarkers();
    }
    ~HudMarks() override {
        HudPictures = {};
        hud_ResetMarkers();
        HudSpot = {};
        HudTargetTicks = 0;
    }

    static HudTexture Picture() { return {nullptr, GLib::GetDefaultMaterial(GBuiltIn::Blended), 4, 4}; }

    int PicturesDrawn(void (*draw)()) {
        glib.calls = {};
        draw();
        return static_cast<int>(
            std::ranges::count(glib.calls.draws, gfx::Prim::TriangleStrip, &gfx::RecordedDraw::prim));
    }

    struct Symbol {
        int frame;
        GPoint at;
        Argb color;  // as it is seen
    };

    // On a map of 328 by 164 m; its window's middle is at 500, 300.
    std::vector<Symbol> DrawMap(FixVec3 centre = {}) {
        glib.calls = {};
        hud_DrawMapView({.window = {100, 100, 900, 500},
                         .grid = false,
                         .waypoint_names = false,
                         .labels = false,
                         .centre = centre,
                         .scale = 1});
        std::vector<Symbol> symbols;
        for (const gfx::RecordedDraw& draw : glib.calls.draws) {
            const std::vector<GVertex2D> v = draw.Vertices<GVertex2D>();
            // Each is two triangles. The first runs from its top left corner to the bottom right one.
            if (draw.prim != gfx::Prim::TriangleFan || v.size() != 3 || v[0].u0 == v[2].u0) continue;
            symbols.push_back({static_cast<int>(std::lround(v[0].v0 * kFrames)),
                               {static_cast<int>(std::lround((v[0].x + v[2].x) / 2)),
                                static_cast<int>(std::lround((v[0].y + v[2].y) / 2))},
                               2 * (v[0].diffuse & 0x7F7F7F) | ((v[0].diffuse & 0x808080) ? 0xFFFFFF : 0)});
        }
        return symbols;
    }

    static constexpr int kFrames = 32;
};

TEST_F(HudMarks, OnEveryMapAGoalIsShownWhereItLiesOrOnACircleRoundThePlayer) {
    const struct {
        FixVec3 centre, goal;
        int frame;
        GPoint at;
    } cases[] = {
        {{}, Metres(150, 0), kFrameWaypoint, {866, 300}},
        {{}, Metres(160, 40), kFrameEdgeArrow, {876, 206}},
        {{}, Metres(-1000, 0), kFrameEdgeArrow, {112, 300}},
        {Metres(200, 0), Metres(300, 0), kFrameEdgeArrow, {400, 300}},  // the map was dragged away from him
    };
    HudContext.goal_number = 1;
    for (const auto& c : cases) {
        HudContext.goal = c.goal;
        const std::vector<Symbol> symbols = DrawMap(c.centre);
        ASSERT_EQ(symbols.size(), 1u);
        EXPECT_EQ(symbols[0].frame, c.frame);
        EXPECT_EQ(symbols[0].at, c.at);
    }
}

// A symbol that is too bright is white, and its blinking can't be seen.
TEST_F(HudMarks, OnMapsPointsHaveTheColourOfTheirSideAndBlinkAndSoDoesASpottedEnemy) {
    ItemDefS outpost = {.type = ItemType::kBuilding, .attrib = {ItemAttrib::kSpawnPoint, ItemAttrib::kChangeTeam}};
    DCB& point = pools.Add(PoolId::kStatics, &outpost);
    point.objective_no = 1;
    hud_ApplyMarkerUpdate({.handle = dcb_GetHandle(&point), .kind = kFrameBuilding, .parameter = kToAttack});
    HudSpot = {.object = &AddSoldier(Metres(20, 0)), .position = Metres(20, 0), .color = kHudWhite};
    HudTargetTicks = 496;
    for (const auto& [team, bright, dim] :
         {std::tuple(0, 0x00FE00u, 0x007E00u), {1, 0x80A0FEu, 0x40507Eu}, {2, 0xFE5050u, 0x7E2828u}}) {
        point.team = static_cast<int8_t>(team);
        SessionClock.unpaused_ticks = SessionClock.running_ticks = 0;
        std::vector<Symbol> symbols = DrawMap();
        ASSERT_EQ(symbols.size(), 2u);
        EXPECT_EQ(symbols[0].color, bright) << team;
        EXPECT_EQ(symbols[1].color, 0xFEFEFEu);
        SessionClock.unpaused_ticks = SessionClock.running_ticks = 0x20;
        symbols = DrawMap();
        EXPECT_EQ(symbols[0].color, dim) << team;
        EXPECT_EQ(symbols[1].color, 0x7E7E7Eu);
    }
}

// Two wings and a hatch between rooms. Whoever plans his way by the map must see every wing, and no openings.
TEST_F(HudMarks, OnMapsABuildingHasTheOutlineOfEachOfItsOccluders) {
    const Plane up[] = {{0, 1, 0, 0}, {0, -1, 0, 0}};
    const Vec3 hall[] = {{0, 0, 0}, {10, 0, 0}, {10, 0, 20}, {0, 0, 20}};  // 10 m to the south, 20 to the east
    const Vec3 wing[] = {{-10, 0, 0}, {0, 0, 0}, {0, 0, 10}, {-10, 0, 10}};
    const auto face = [](uint8_t a, uint8_t b, uint8_t c, uint8_t plane) {
        return GpmOccluderFace{{a, b, c}, plane, {gpm_MakeEdge(a, b), gpm_MakeEdge(b, c), gpm_MakeEdge(c, a)}, 0};
    };
    const GpmOccluderFace faces[] = {face(0, 2, 1, 0), face(0, 3, 2, 0), face(0, 1, 2, 1)};
    const auto occluder = [&](GpmOccluderKind kind, std::span<const Vec3> vertices) {
        return GpmOccluder{.kind = kind, .vertices = vertices, .planes = up, .faces = faces};
    };
    const GpmOccluder occluders[] = {occluder(GpmOccluderKind::kSolid, hall),
                                     occluder(GpmOccluderKind::kWithOpenings, wing),
                                     occluder(GpmOccluderKind::kExteriorPortal, hall)};
    GpmModel model;
    model.occluders = occluders;
    ItemDefS house = {.type = ItemType::kBuilding};
    DCB& building = pools.Add(PoolId::kStatics, &house);
    building.graphic = &model;
    hud_ApplyMarkerUpdate({.handle = dcb_GetHandle(&building), .kind = kFrameBuilding});

    EXPECT_TRUE(DrawMap().empty());
    std::vector<GPoint> filled, lined;
    for (const gfx::RecordedDraw& draw : glib.calls.draws) {
        for (const GVertex2D& v : draw.Vertices<GVertex2D>()) {
            const GPoint at = {static_cast<int>(std::lround(v.x)), static_cast<int>(std::lround(v.y))};
            if (draw.prim == gfx::Prim::TriangleList) filled.push_back(at);
            if (draw.prim == gfx::Prim::LineList && v.diffuse == 0x80000000) lined.push_back(at);
        }
    }
    const auto corners = [](int left, int top, int right, int bottom) {
        return std::vector<GPoint>{{left, top}, {right, top}, {left, bottom}, {right, bottom}};
    };
    EXPECT_EQ(filled.size(), 12u);
    EXPECT_EQ(lined.size(), 16u) << "the edge between two faces is no border";
    for (const GPoint corner : corners(500, 300, 549, 324)) EXPECT_THAT(lined, testing::Contains(corner));
    for (const GPoint corner : corners(500, 276, 524, 300)) EXPECT_THAT(lined, testing::Contains(corner));
}

// Whoever is only joining, or watches after his death, has a hidden soldier: it would show his friends where he looks.
TEST_F(HudMarks, OnMapsOnlyFriendsWhoAreInTheWorldAreSeen) {
    NetGame.networked = true, NetGame.game_type = GameType::kSearchAndDestroy;
    DCB& friendly = AddSoldier(Metres(20, 0));
    client_PlayerList[1] = {.in_use = true, .soldier = &friendly};
    EXPECT_EQ(DrawMap().size(), 1u);
    friendly.flags.Set(DcbFlag::kHidden);
    EXPECT_EQ(DrawMap().size(), 0u);
}

TEST_F(HudMarks, OnMapsAZoneHasTheColourOfTheSideThatHasHeldItLonger) {
    ItemDefS zone_item = {.type_id = kZoneMarkerType};
    DCB& zone = pools.Add(PoolId::kMarkers, &zone_item);
    zone.bound_radius = 30 * kFixOne;
    zone.team = 2;  // whoever defends it
    for (const auto& [lead, color] : {std::pair(0, kHudGreen), {1, Argb{0x604060FF}}, {-1, Argb{0x60FF2020}}}) {
        GameStanding.holds[0].seconds = 9 + lead, GameStanding.holds[1].seconds = 9;
        DrawMap();
        const bool drawn = std::ranges::any_of(glib.calls.draws, [&](const gfx::RecordedDraw& draw) {
            return std::ranges::count(draw.Vertices<GVertex2D>(), color, &GVertex2D::diffuse) != 0;
        });
        EXPECT_TRUE(drawn) << lead;
    }
    GameStanding = {};
}

TEST_F(HudMarks, ThePanelOfAPointHasAnArrowForEachSoldierThatOneSideHasMore) {
    const struct {
        int8_t team;
        uint8_t own, others;
        int arrows;
    } cases[] = {{1, 4, 1, 3}, {2, 1, 3, 2}, {0, 0, 4, 4}, {1, 3, 13, 5}, {2, 2, 2, 0}};
    ItemDefS outpost = {.type = ItemType::kBuilding, .attrib = {ItemAttrib::kSpawnPoint, ItemAttrib::kChangeTeam}};
    DCB& point = pools.Add(PoolId::kStatics, &outpost);
    point.objective_no = 1;
    dcb_BuildObjectiveList();
    hud_ApplyMarkerUpdate({.handle = dcb_GetHandle(&point), .parameter = kToAttack});
    for (const auto& c : cases) {
        point.team = c.team, point.zone_own = c.own, point.zone_others = c.others;
        CaptureProgress[0] = {&point, c.team, 1, {40, 40, 100, 1, true}, {}};
        Written(hud_DrawTakeoverState);
        int triangles = -4;  // of the flag
        for (const gfx::RecordedDraw& draw : glib.calls.draws) {
            const bool is_text = draw.Vertices<GVertex2D>().back().u0 != 0;
            if (draw.prim == gfx::Prim::TriangleList && !is_text) triangles += draw.prim_count;
        }
        EXPECT_EQ(triangles, 2 * c.arrows) << int{c.others};  // each has a shadow
    }

    // Below them are counted his side's soldiers, or the holders' for who has no side, and then the others'.
    point.team = 2, point.zone_own = 3, point.zone_others = 1;
    for (const auto& [team, order] : {std::pair(0, "31"), {1, "13"}, {2, "31"}}) {
        LocalPlayer.dcb->team = static_cast<int8_t>(team);
        Written(hud_DrawTakeoverState);
        std::string counts;
        for (const test::DrawnGlyph& glyph : test::DrawnGlyphs(glib.calls)) {
            if (glyph.character != '1' && glyph.character != '3') continue;
            counts += glyph.character;
            EXPECT_EQ(glyph.color, font_HalveColor(glyph.character == '3' ? kHudRed : kHudLightBlue)) << team;
        }
        EXPECT_EQ(counts, order) << team;
    }
    CaptureProgress = {};
    outpost.attrib = {};
    dcb_BuildObjectiveList();
}

TEST_F(HudMarks, AVehiclesGunHasNoMarkWhenItPointsPastTheCamera) {
    InvSlot slot;
    HudContext.object->cur_slot = &slot;
    HudContext.vehicle = &pools.Add(PoolId::kVehicles);
    HudPictures.rocket_pip = Picture();
    EXPECT_EQ(PicturesDrawn(hud_DrawGunAimPip), 1);
    HudContext.vehicle->loc.yaw = kHalfTurn;
    EXPECT_EQ(PicturesDrawn(hud_DrawGunAimPip), 0);
}

TEST_F(HudMarks, TheSlotBarMarksACategoryWithAWeaponBehindTheModesOfItsFirst) {
    const Armoury armoury;
    ASSERT_EQ(
        armoury.Load("weapon Charge\ncategory 7\nloadout_subclasses 1\nend\nweapon Trigger\ncategory 8\nend\n"
                     "weapon Mine\ncategory 7\nrank 1\nend\nweapon Bomb\ncategory 7\nrank 2\nend\n"
                     "weapon Tube\ncategory 9\nloadout_subclasses 1\nend\nweapon Flat\ncategory 9\nrank 1\nend\n"),
        "");
    HudPos.slot_bar = true;
    HudPos.slots.fill({10, 10});
    HudPictures.slot_more = Picture();
    const std::pair<std::vector<const char*>, int> cases[] = {
        {{"Charge", "Trigger", "Mine"}, 0}, {{"Charge", "Trigger", "Mine", "Bomb"}, 1}, {{"Tube", "Flat"}, 0}};
    for (const auto& [weapons, marks] : cases) {
        const auto slots = std::make_unique<Inventory>();
        LocalPlayer.slots = slots.get();
        for (const char* name : weapons) {
            WeaponDef* weapon = wpn_FindByName(name);
            (*slots)[weapon->SlotNumber()].weapon = weapon;
        }
        EXPECT_EQ(PicturesDrawn(hud_DrawSlotBar), marks) << weapons.back();
        LocalPlayer.slots = nullptr;
    }
}

TEST_F(HudElements, TheHeightGaugeWritesFeet) {
    HudPos.height_top = 300, HudPos.height_length = 100, HudPos.height_left = HudPos.height_right = 100;
    HudContext.height_above_ground = 100 * kFixOne;
    EXPECT_THAT(Written(hud_DrawHeightGauge), HasSubstr(":304"));
}

class HudPixels : public HudElements {
protected:
    HudPixels() : HudElements(test::Drawing::OpenGL, {1280, 720}) {}
};

TEST_F(HudPixels, TheHealthBarIsAsLongAsHisHealthAndHasItsColour) {
    HudPos.health = {24, 740, 174, 752};
    HudPos.health_border = 0xFF808080;
    HudPos.health_colors = {0xFFFF0000, 0xFFFFFF00, 0xFF00FF00};
    HudContext.object->hit_points = 50;
    HudContext = dcb_FillHudInfo(*HudContext.object);
    hud_DrawHealthBar();
    const std::vector<uint32_t> pixels = glib.Pixels();
    const std::pair<int, uint32_t> row[] = {{30, 0x808080}, {31, 0xFFFF00}, {123, 0xFFFF00}, {124, 0}, {218, 0x808080}};
    for (const auto& [x, color] : row) EXPECT_EQ(pixels[700 * 1280 + x], color) << x;
    HudContext.object->hit_points = -5;
    EXPECT_EQ(hud_HealthColor(*HudContext.object), 0xFFFF0000);
}

}  // namespace
