#include "tarn/ping_manager.h"

#include <gmock/gmock.h>

namespace {

// Also where ordinary users may not ping.
TEST(PingManager, EveryEntryGetsOneResult) {
    TarnPingManager pings;
    for (int32_t i = 0; i < 40; ++i) pings.AddEntry(i == 3 ? "localhost" : "127.0.0.1", i);
    EXPECT_THAT(pings.Update(), testing::IsEmpty());

    pings.Start();
    std::vector<int> results(40);
    for (int count = 0, waits = 0; count < 40 && waits < 5000; ++waits, pl_Sleep(1)) {
        for (const TarnPingReport& report : pings.Update()) {
            EXPECT_EQ(report.result, TarnPingResult::kOk);
            ++results[report.user_value];
            ++count;
        }
    }
    EXPECT_THAT(results, testing::Each(1));
}

}  // namespace
