// The list of programs. When these fail, the game hitches at the first sight of each material.
#include <cstdlib>

#include "glib/device/program_list.h"
#include "platform/gfx/effects/text_cursor.h"
#include "platform/gfx/opengl/program_key.h"
#include "tests/platform/gfx/opengl/gl_fixture.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"

namespace {

using namespace gfx;
using namespace test;

TEST(ProgramKey, IsReadBackFromItsTextAndNothingElseIs) {
    for (const char* line :
         {"world -", "lit f ps:0be3a712", "manylit -", "screen f modulate2x(texture,diffuse)/modulate(texture,diffuse)",
          "vs:0d0c11aa f-cv ps:0be3a712", "screen+fog+specular - select1(diffuse)/select1(current)",
          "world -c select2(factor)/select1(current)>temp lerp(1-temp,texture.a,specular)/add(current,temp)"}) {
        const std::optional<ProgramKey> key = KeyFromText(line);
        ASSERT_TRUE(key) << line;
        EXPECT_EQ(KeyToText(*key), line);
    }
    for (const char* line :
         {"", "moon -", "unlit -", "world", "world+rain -", "world+specular+fog -", "vs:00000000 -",
          "world f ps:00000000", "world f", "world fffffffff ps:0be3a712", "world - select1(texture)/select1(current)",
          "world - add(diffuse)/select1(current)", "world - select1(paint)/select1(current)",
          "world - ps:0be3a712 select1(diffuse)/select1(current)"})
        EXPECT_FALSE(KeyFromText(line)) << line;
}

class GlLinking : public GlTest {
protected:
    void DrawThreeMaterials(bool alpha_test) {
        device->SetRenderState(RS::AlphaTestEnable, alpha_test);
        Fill(kWhole);
        Show(kArgFactor | kArgComplement);
        Fill(kWhole);
        const auto shader = device->CreateShader("ps.1.1\ntex t1\nmov r0, t1");
        const auto cube = device->CreateCube(1, 1, 0, Format::A8R8G8B8, Pool::Managed);
        const int linked = device->Stats().programs_linked;
        device->SetPixelShader(shader.get());
        device->SetTexture(1, cube.get());
        Fill(kWhole);
        linked_by_last_draw = device->Stats().programs_linked - linked;
    }

    int linked_by_last_draw = 0;
};

TEST_F(GlLinking, KeysMetInPlayAreRecordedOnceAndSpareTheNextRunItsLinks) {
    ScratchFolder folder;
    setenv("GALESWORN_NEW_PROGRAMS", (folder.Path() + "/new.txt").c_str(), 1);
    DrawThreeMaterials(false);
    EXPECT_EQ(device->Stats().programs_linked_late, 3);
    EXPECT_EQ(linked_by_last_draw, 1);
    device->Reset(kParams);
    DrawThreeMaterials(true);
    unsetenv("GALESWORN_NEW_PROGRAMS");
    const std::string list = folder.Read("new.txt");
    EXPECT_EQ(Split(list, '\n').size(), 3u) << list;

    device = TestDevice(BackendChoice::Null);
    device = TestDevice(BackendChoice::OpenGL, kParams);
    EXPECT_EQ(ErrorsOf([&] { device->LinkPrograms("// kept up\r\n\r\nnonsense\n" + list); }),
              "program list, line 3: not a program's key\n");
    for (const bool alpha_test : {true, false}) {
        DrawThreeMaterials(alpha_test);
        device->Reset(kParams);
    }
    EXPECT_EQ(device->Stats().programs_linked_late, 0);
    EXPECT_EQ(device->Stats().programs_linked, 6);
}

TEST_F(GlLinking, NumbersAndStatesThatCannotShowNeedNoProgramOfTheirOwn) {
    Show(kArgDiffuse);
    Fill(kWhole);
    const auto cube = device->CreateCube(1, 1, 0, Format::A8R8G8B8, Pool::Managed);
    device->SetTexture(0, cube.get());
    device->SetStage(0, TS::ColorArg2, kArgTexture);
    device->SetStage(2, TS::ColorOp, TexOp::Add);
    device->SetStage(0, TS::TexCoordIndex, kCoordCameraPosition);
    for (const RS state : {RS::RangeFogEnable, RS::AlphaBlendEnable, RS::AlphaRef}) device->SetRenderState(state, 1);
    Fill(kWhole);
    EXPECT_EQ(device->Stats().programs_linked, 1);
}

TEST(ProgramList, SampleGamesListIsReadAndLinkedWithoutComplaint) {
    SampleGame game;
    GLibSession glib(Drawing::OpenGL, {32, 32});
    EXPECT_EQ(ErrorsOf(vid_LinkPrograms), "");
    EXPECT_GT(glib.Device().Stats().programs_linked, 0);
}

}  // namespace
