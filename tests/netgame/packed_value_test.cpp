#include "netgame/packed_value.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

TEST(PackedValue, RoundsToTheNearestStepOfItsSize) {
    EXPECT_EQ(net_PackValue16(1000 << 16), 0x7D0A);
    EXPECT_EQ(net_PackValue16(1 << 16), 0x8000);
    for (int64_t size = 1; size < 32000ll << 16; size += size / 7 + 1) {
        for (const int64_t value : {size, -size}) {
            const int64_t back = net_UnpackValue16(net_PackValue16(static_cast<int32_t>(value)));
            EXPECT_LE(std::abs(back - value), std::max<int64_t>(32, size / 2048)) << value;
        }
    }
    EXPECT_EQ(net_UnpackValue16(net_PackValue16(INT32_MAX)), 32760 << 16);
    EXPECT_EQ(net_UnpackValue16(net_PackValue16(INT32_MIN)), ~(32760 << 16));
}

}  // namespace
