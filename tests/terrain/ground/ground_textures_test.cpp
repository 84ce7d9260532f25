#include "core/random.h"
#include "core/sys.h"
#include "terrain/ground/ground_graphics.h"
#include "terrain/ground/map_view.h"
#include "terrain/ground/terrain_state.h"
#include "terrain/ground/terrain_textures.h"
#include "tests/support/damage.h"
#include "tests/support/drawn_ground.h"

namespace {

Argb FirstPixel(const GTex2D* texture) { return texture->Native()->Level(0)->ReadArgb().at(0); }

int LoadErrorCount() {
    int count = 0;
    while (sys_FormatErrors(count)) ++count;
    return count;
}

// The entry that making the textures adds to the loading screen's list, if any.
std::string ErrorOfBuilding() {
    const int before = LoadErrorCount();
    polytrn_BuildBlendMaps();
    return sys_FormatErrors(before).value_or("");
}

TEST(GroundTextures, MapsAreSplitIntoQuadrantsWeighedAndPremultiplied) {
    DrawnGround ground;
    Picture blend(2, 2, 0x11000000), colors(2, 2, 0xFF010203);
    blend.At(0, 1) = 0xFF1E3C5A;
    colors.At(1, 0) = 0x80C86432;
    ground.folder.Put("b.tga", EncodeTga(blend));
    ground.folder.Put("plain_c.tga", EncodeTga(colors));
    ground.LoadPlain("polytrn_detailblendmap b.tga\n");

    EXPECT_EQ(FirstPixel(Ground.textures.blend[0]), 0x11FF0000u) << "no weights: all of the first layer";
    EXPECT_EQ(FirstPixel(Ground.textures.blend[1]), 0xFF2A557Fu);
    EXPECT_EQ(FirstPixel(Ground.textures.colors[2]), 0x80C86432u);
    EXPECT_EQ(TerrainState.lit_colors[511 * kMapSize + 1023], 0x80643219u) << "stretched over the whole map";

    // Others draw on the same stream afterwards.
    uint32_t expected = math_RandStateA = 0x10101010;
    for (int step = 0; step < 65536; ++step) math_RandStep(expected);
    polytrn_BuildBlendMaps();
    EXPECT_EQ(math_RandStateA, expected);
}

TEST(GroundTextures, AMapThatCannotBeUsedIsListedAndLeavesTheGroundUndrawn) {
    DrawnGround ground;
    ground.folder.Put("b.tga", EncodeTga(Picture(4, 4)));
    ground.folder.Put("oblong.tga", EncodeTga(Picture(8, 4)));
    ground.folder.Put("stump.tga", Bytes(7, 0));
    ground.LoadPlain();
    ground.LookFrom(Metres(500, -500, 12), {});
    const struct {
        const char *colors, *blend, *item;
    } cases[] = {
        {"none.tga", "b.tga", "not found - 'colormap'"},
        {"oblong.tga", "b.tga", "'colortga'"},
        {"stump.tga", "b.tga", "'colortga'"},
        {"plain_c.tga", "none.tga", "not found - 'blendermap'"},
        {"plain_c.tga", "oblong.tga", "'blendermap'"},
    };
    for (const auto& c : cases) {
        TerrainState.def.color_map = c.colors;
        TerrainState.def.blend_map = c.blend;
        EXPECT_NE(ErrorOfBuilding().find(c.item), std::string::npos) << c.colors << " " << c.blend;
        ground.DrawFrame();
        polytrn_DrawMapView({.area = {0, 0, 99, 99}, .scale = 1});
        EXPECT_TRUE(ground.glib.calls.draws.empty());
    }
}

TEST(GroundTextures, TheIslandIsAsBrightWithoutPixelShadersAndAnyStripHasACell) {
    DrawnGround ground({.shader_level = 0});
    ground.folder.Put("isle1t.tga", EncodeTga(Picture(8, 8)));
    ground.LoadIsland();
    EXPECT_TRUE(std::ranges::all_of(TerrainState.lit_colors, [](Argb color) { return color >> 24 == 255; }));
    EXPECT_EQ(Ground.strip_cells.width * Ground.strip_cells.height, 1);
}

// Each of the map's pictures in turn is the damaged one. Whatever it gives must also be drawn with.
constexpr std::string TerrainDef::*kPictures[] = {&TerrainDef::color_map, &TerrainDef::blend_map,
                                                  &TerrainDef::detail_map, &TerrainDef::detail_map_dist,
                                                  &TerrainDef::tile_strip};
class DamagedGroundPicture : public testing::TestWithParam<size_t> {};

TEST_P(DamagedGroundPicture, GivesAnEntryInTheListOrSomeGround) {
    DrawnGround ground({.shader_level = 1, .polydetail = 0});
    const Bytes picture = EncodeTga(Picture(2, 2, 0xFF808080));
    ground.folder.Put("b.tga", picture);
    ground.LoadPlain("polytrn_detailblendmap b.tga\n");
    ground.glib.Device().Record(nullptr);
    ground.LookDownOn(100, -100, 30);
    LayTiles({{96 * kFixOne, -96 * kFixOne, 255, 7, 0}});
    TerrainState.normals = {};  // most of the time would go into these
    TerrainState.def.*kPictures[GetParam()] = "damaged.tga";

    ErrorsOf([&] {
        ForEachDamage(picture, [&](const Bytes& file) {
            ground.folder.Put("damaged.tga", file);
            const bool list_has_room = LoadErrorCount() < 64;
            const std::string error = ErrorOfBuilding();
            if (list_has_room) {
                EXPECT_NE(error.empty(), !Ground.IsReady());
            }
            ground.DrawFrame();
        });
    });
    EXPECT_EQ(ground.glib.Device().Stats().refused_draws, 0u);
}

INSTANTIATE_TEST_SUITE_P(Maps, DamagedGroundPicture, testing::Range<size_t>(0, std::size(kPictures)));

// A server changes maps for weeks.
TEST(GroundTextures, AMapThatIsUnloadedLeavesNothingBehind) {
    DrawnGround ground;
    const auto play = [&] {
        ground.LoadIsland();
        ground.LookFrom(Metres(300, -540, 12), {});
        ground.Prepare();
        ground.Unload();
        return std::pair(ground.glib.Device().LiveObjectCount(), HeapBytesInUse());
    };
    const int objects_before = ground.glib.Device().LiveObjectCount();
    const auto after_the_first = play();
    EXPECT_EQ(after_the_first.first, objects_before + 2) << "the two plants' textures stay until the level is swept";
    EXPECT_EQ(play(), after_the_first);
}

}  // namespace
