#include "core/sys.h"

#include <gmock/gmock.h>

#include "core/files/file_copy.h"
#include "core/machine/cpu_info.h"
#include "core/release_marks.h"
#include "core/text/text_expand.h"
#include "platform/files.h"
#include "program/startup.h"
#include "tests/support/glib_session.h"
#include "tests/support/scratch_folder.h"
#include "tools/picture.h"

namespace {

using testing::HasSubstr;

TEST(Boxes, AnEarlyErrorIsItsLineOfTheFile) {
    const ScratchFolder folder;
    const auto shown = [](EarlyError error) { return ErrorsOf([&] { sys_EarlyErrorBox(error); }); };
    EXPECT_EQ(shown(EarlyError::kNoMmx), "Error: Unable to open EARLYERR.TXT\n");

    folder.PutText("EARLYERR.TXT", "first\n\n" + std::string(2000, 'x') + "\nlast");
    EXPECT_EQ(shown(EarlyError::kNoMmx), "first\n");
    EXPECT_EQ(shown(EarlyError::kNoHeap), std::string(1023, 'x') + "\n");
    EXPECT_EQ(shown(EarlyError::kNoArchive), "last\n");
    EXPECT_EQ(shown(EarlyError::kNoErrorStrings), "\n");
}

// A server must never wait for a click.
TEST(Boxes, WithNobodyThereAWarningGoesOnAndAFatalErrorEnds) {
    EXPECT_EQ(ErrorsOf([] { sys_WarningBox(nullptr, nullptr); }), "SOFTWARE WARNING: NULL\n");
    EXPECT_EXIT(sys_FatalError("no ground"), testing::ExitedWithCode(255), "Program Error: no ground");
}

TEST(LoadErrors, TheFirst64AreKept) {
    sys_AddError(LoadError::kOutOfMemory, "", "An earlier mission");
    sys_ClearErrors();
    sys_AddError(LoadError::kFileNotFound, "isle1.trn", "Polytrn");
    sys_AddError(LoadError::kOutOfMemory, "", "Polytrn");
    for (int i = 0; i < 70; ++i) sys_AddError(LoadError::kTooMuchMemory, std::string(100, 'd'), "M");

    EXPECT_EQ(sys_FormatErrors(0), "Polytrn: Critical file not found - 'isle1.trn'\n");
    EXPECT_EQ(sys_FormatErrors(1), "Polytrn: Memory allocation failed\n");
    EXPECT_EQ(sys_FormatErrors(63), "M: Too much memory allocated - '" + std::string(63, 'd') + "'\n");
    EXPECT_EQ(sys_FormatErrors(64), std::nullopt);
    EXPECT_EQ(sys_FormatErrors(-1), std::nullopt);
    sys_ClearErrors();
}

TEST(CpuInfo, ReadsEachMakersLeaves) {
    static std::map<uint32_t, PlCpuLeaf> leaves;
    const auto report = [] { return sys_DescribeSystem(sys_DetectCpu([](uint32_t leaf) { return leaves[leaf]; })); };
    leaves = {
        {0, {.eax = 2, .ebx = 0x756E6547, .ecx = 0x6C65746E, .edx = 0x49656E69}},
        {1, {.eax = 0x1683, .edx = 1 << 23 | 1 << 25}},
        {2, {.eax = 0x0C01, .edx = 0x4308}},
        {0x80000000, {.eax = 0x80000006}},
        {0x80000001, {.edx = 1u << 31}},
        {0x80000005, {.ecx = 64u << 24, .edx = 32 << 24}},
        {0x80000006, {.ecx = 256 << 16}},
    };
    EXPECT_THAT(report(),
                HasSubstr("CPU Vendor: GenuineIntel\nCPU type/family/model/stepping: 1/6/8/3\n"
                          "L1 chip cache: 16K/16K (code/data)\nL2 chip cache: 512K\nMMX/3DNow/SIMD: 1/0/1\n"));
    leaves[0].eax = 1;
    EXPECT_THAT(report(), HasSubstr("chip cache: unknown"));

    leaves[0] = {.eax = 1, .ebx = 0x68747541, .ecx = 0x444D4163, .edx = 0x69746E65};
    EXPECT_THAT(report(), HasSubstr("32K/64K (code/data)\nL2 chip cache: 256K\nMMX/3DNow/SIMD: 1/1/1\n"));
    leaves[0x80000000].eax = 0x80000005;
    EXPECT_THAT(report(), HasSubstr("L2 chip cache: 0K"));

    leaves[0].ebx = 0x20202020;
    EXPECT_THAT(report(), HasSubstr("0/0/0/0\nchip cache: unknown\nMMX/3DNow/SIMD: 0/0/0"));
}

TEST(ReleaseMarks, AreTheFirstBytesOfTheirFileHoweverShortItIs) {
    const ScratchFolder folder;
    EXPECT_EQ(sys_ReadReleaseMarks().channel_code, "");

    folder.Put("cc.bin", Bytes{'u', 'k', 'x', 'x', 0x78, 0x56, 0x34, 0x12, 0xFF});
    const ReleaseMarks marks = sys_ReadReleaseMarks();
    EXPECT_EQ(marks.channel_code, "uk");
    EXPECT_EQ(marks.channel_word, 0x12345678u);

    folder.Put("cc.bin", Bytes{'u'});
    EXPECT_EQ(sys_ReadReleaseMarks().channel_code, "u");
    EXPECT_EQ(sys_ReadReleaseMarks().channel_word, 0u);
}

TEST(LoadingImage, IsShownOnlyWhenTheGameHasOne) {
    const ScratchFolder folder;
    test::GLibSession glib;
    sys_ShowLoadingImage();
    EXPECT_EQ(glib.calls.Of(gfx::CallKind::PresentPicture).size(), 0u);

    folder.Put("loading.pcx", EncodePcx(Picture(4, 4, 0xFF336699)));
    sys_ShowLoadingImage();
    EXPECT_EQ(glib.calls.Of(gfx::CallKind::PresentPicture).size(), 1u);
}

TEST(ExpandABC, FillsThreePlaceholdersAndLeavesOtherDollars) {
    EXPECT_EQ(text_ExpandABC("$A-$D$", "1", "2", "3"), "1-$D$");
    EXPECT_EQ(text_ExpandABC("$C$B$$A$a", "$B", nullptr, "3"), "3$$B$a");
    EXPECT_EQ(text_ExpandABC("$A$A", std::string(200, 'x').c_str()).size(), 255u);
}

TEST(FileCopy, ReplacesTheDestinationAndGivesItTheSourcesTimes) {
    const ScratchFolder folder;
    folder.PutText("intro.cin", "new");
    folder.PutText("intro.bak", "old and longer");
    pl_SetFileTimes("intro.cin", {.read = 5'000'000'000, .written = 7'000'000'000});

    ASSERT_TRUE(sys_CopyFileKeepTime({.to = "intro.bak", .from = "INTRO.CIN"}));
    const PlFileTimes times = pl_FileInfo("intro.bak")->times;
    EXPECT_EQ(times.read, 5'000'000'000);
    EXPECT_EQ(times.written, 7'000'000'000);
    EXPECT_EQ(folder.Read("intro.bak"), "new");

    const FileCopy refused[] = {
        {"INTRO.BAK", "./intro.bak"}, {"intro.bak", "missing"}, {"intro.bak", "."}, {"", "intro.cin"},
        {"no/where", "intro.cin"},
    };
    for (const FileCopy& copy : refused) EXPECT_FALSE(sys_CopyFileKeepTime(copy)) << copy.to << " from " << copy.from;
    EXPECT_EQ(folder.Read("intro.bak"), "new");
}

}  // namespace
