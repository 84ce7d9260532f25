// tests/core/system_services_test.cpp
//
// The checksum, the error log, and what the machine says of its memory and caches.
#include <gmock/gmock.h>

#include "core/error_log.h"
#include "core/files/crc32.h"
#include "core/machine/cpu_cache.h"
#include "core/memory/memory_status.h"
#include "tests/support/scratch_folder.h"

using testing::FieldsAre;

namespace {

TEST(Crc32, GivesTheCheckValueOfItsStandard) {
    EXPECT_EQ(sys_Crc32(AsBytes("123456789")), 0x0376E6E7u);
    EXPECT_EQ(sys_Crc32({}), 0xFFFFFFFFu);
}

TEST(ErrorLog, StartsAfreshAndWritesOnlyWhileItIsOn) {
    const ScratchFolder folder;
    folder.PutText("_errlog.txt", "an earlier run\n");
    sys_ErrLogEnable(true);
    sys_ErrLog("100%s");
    EXPECT_EQ(ErrorsOf([] { sys_ReportError("line %d", 7); }), "line 7\n");
    const std::string stamp = " - [0-9]+/[0-9]+/[0-9]{4}, [0-9]+:[0-9]{2}:[0-9]{2}\r\n";
    EXPECT_THAT(folder.Read("_errlog.txt"), testing::MatchesRegex("100%s" + stamp + "line 7" + stamp));

    sys_ErrLogEnable(false);
    sys_ErrLog("unheard");
    EXPECT_FALSE(folder.Has("_errlog.txt"));
}

TEST(MemoryStatus, ASampleLiesBetweenTheExtremes) {
    const uint64_t available = sys_TrackMemoryStatus();
    const MemoryExtremes seen = sys_MemoryExtremes();
    EXPECT_GT(available, 0u);
    EXPECT_LE(seen.least_page_file, available);
    EXPECT_GE(seen.most_page_file, available);
    EXPECT_LE(seen.least_physical, seen.most_physical);
}

TEST(CacheDescriptors, LaterBytesOverrideAndAMarkedRegisterSaysNothing) {
    EXPECT_THAT(sys_DecodeCacheDescriptors({}, 0x00080C43), FieldsAre(16, 16, 512));
    EXPECT_THAT(sys_DecodeCacheDescriptors({1, 2, 3}, 0x40007745), FieldsAre(1, 2, 0));
    EXPECT_THAT(sys_DecodeCacheDescriptors({1, 2, 3}, 0x80080C43), FieldsAre(1, 2, 3));
}

}  // namespace
