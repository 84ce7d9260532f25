#include "tarn/field_buffer.h"

#include <gmock/gmock.h>

#include <vector>

namespace {

struct Pair {
    uint8_t kind;
    int16_t value;
    void Fields(auto& io) { io(kind, value); }
};

struct Everything {
    bool flag;
    FixedText<4> text;
    TarnList<Pair, 2> pairs;
    uint32_t last;
    void Fields(auto& io) { io(flag, text, pairs, last); }
};

const std::vector<uint8_t> kBytes = {1, 'a', 'b', 0, 1, 7, 0xFE, 0xFF, 4, 3, 2, 1};

TEST(FieldBuffer, WritesLittleEndianAndReadsItBack) {
    std::array<uint8_t, 32> buffer;
    BoundedWriter out(buffer);
    tarn_WriteFields(out, Everything{true, AsFixedText{"ab"}, {1, {{{7, -2}}}}, 0x01020304});
    EXPECT_THAT(std::vector(out.Written().begin(), out.Written().end()), kBytes);

    const auto read = tarn_ReadFields<Everything>(kBytes);
    EXPECT_EQ(std::tuple(read.flag, read.text.view(), read.pairs.count, read.pairs.items[0].value, read.last),
              std::tuple(true, "ab", 1, -2, 0x01020304u));
}

TEST(FieldBuffer, WhatIsMissingAtTheEndReadsAsZero) {
    for (size_t size = 0; size < kBytes.size(); ++size) {
        const std::vector<uint8_t> cut(kBytes.begin(), kBytes.begin() + size);
        const auto read = tarn_ReadFields<Everything>(cut);
        EXPECT_EQ(read.last, 0u) << size;
        EXPECT_EQ(read.text.view(), std::string_view("ab").substr(0, size > 0 ? size - 1 : 0)) << size;
    }
}

// Else a peer could overrun a field, or shift those behind it.
TEST(FieldBuffer, ATextOrAListThatIsTooLongIsCutAndPassedWhole) {
    const std::vector<uint8_t> bytes = {200, 'a', 'b', 'c', 'd', 'e', 'f', 0, 3, 1, 0, 0, 2, 0, 0, 3, 0, 0, 9, 0, 0, 0};
    const auto read = tarn_ReadFields<Everything>(bytes);
    EXPECT_EQ(std::tuple(read.flag, read.text.view(), read.pairs.count, read.last), std::tuple(true, "abcd", 2, 9u));
}

}  // namespace
