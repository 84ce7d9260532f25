// tests/core/files/parse_test.cpp
#include "core/files/parse.h"

#include <gmock/gmock.h>

#include "core/memory/mem.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tools/archive_writer.h"

using testing::ElementsAre;

namespace {

// Checks how a line is split into tokens and how definition files are fed to a callback line by
// line. Joined turns the tokens into one string with bars between them, Calls records every
// callback with its line number, and LinesOf runs a whole file through it. After the last line the
// callback gets one more call with a null line, recorded as "end". A callback returning 0 lets the
// reading go on, and another value stops it and becomes the result.
std::string Joined(const ParseTokens& line) {
    std::string text;
    for (int i = 0; i < line.count; ++i) text += (i ? "|" : "") + std::string(line.Word(i));
    return text;
}

// Every call of the callback, as "line number: tokens".
struct Calls {
    std::vector<std::string> seen;

    auto Callback() {
        // The lambda points back at its Calls object, which therefore has to outlive the parsing.
        return [this](const ParseTokens* line, int number) {
            seen.push_back(std::to_string(number) + ": " + (line ? Joined(*line) : "end"));
            return 0;
        };
    }
};

std::vector<std::string> LinesOf(std::string_view name, uint32_t seed = 0) {
    Calls calls;
    EXPECT_EQ(ParseASCIIFile(name, calls.Callback(), seed), 0);
    return calls.seen;
}

TEST(Tokenizer, SeparatesGroupsAndDropsComments) {
    // Quotes keep blanks and comment marks together and also split a token they touch, so a"b c"d
    // gives three. An empty pair gives none, and an unclosed one runs to the end. A single slash
    // is ordinary text. In the last case the 500 leading blanks cost no room, but the z no longer
    // fits.
    const std::pair<std::string, std::string> cases[] = {
        {"model, tank.3di ; main body", "model|tank.3di"},
        {" \tname \"Big Tank\" 3", "name|Big Tank|3"},
        {"a\"b c\"d, e//f", "a|b c|d|e"},
        {"a;b", "a"},
        {"\"x;y//z\" a/b /", "x;y//z|a/b|/"},
        {"\"\"", ""},
        {"a \"\" b", "a|b"},
        {"\" open, to the end", " open, to the end"},
        {std::string(500, ' ') + std::string(998, 'x') + " yz", std::string(998, 'x') + "|y"},
    };
    for (const auto& [line, tokens] : cases) EXPECT_EQ(Joined(sys_TokenizeLine(line)), tokens);

    std::string crowded;
    // Words beyond the thirtieth are dropped without disturbing those before them.
    for (int i = 1; i <= 40; ++i) crowded += "t" + std::to_string(i) + " ";
    const ParseTokens line = sys_TokenizeLine(crowded);
    EXPECT_EQ(line.count, 30);
    EXPECT_STREQ(line.Word(29), "t30");
}

TEST(Tokenizer, ArgumentsAreReadSafelyWhetherThereOrNot) {
    const ParseTokens line = sys_TokenizeLine("Rate -12x +.5 1e2 nan 4294967297");
    EXPECT_TRUE(line.Is(0, "RATE"));
    EXPECT_EQ(line.Int(1), -12);
    EXPECT_EQ(line.Float(2), 0.5f);
    EXPECT_EQ(line.Real(3), 100);
    // The fallback stands in for an absent word only; "nan" is there but is no number, so it gives
    // 0 and not 7.
    EXPECT_EQ(line.Real(4, 7), 0);
    // 4294967297 is 2^32 + 1, of which the low 32 bits remain.
    EXPECT_EQ(line.Int(5), 1);
    // These lie before the first word, just past the last, at the token limit and far beyond it.
    for (const int missing : {-1, 6, 30, 1000}) {
        EXPECT_STREQ(line.Word(missing), "");
        EXPECT_EQ(line.Int(missing, 7), 7);
        EXPECT_EQ(line.Float(missing), 0);
    }
}

TEST(DefinitionFile, LinesEndWithCrLfOnlyAndSkippedOnesAreCounted) {
    const ScratchFolder folder;
    // The lone LF stays inside the token "1\nb". The blank line and the two notes take numbers 2
    // to 4 without a call, so the last line, read even without an ending, is 5 and the end is 6.
    folder.Put("a.def", AsBytes("a 1\nb 2\r\n\r\n; note\r\n/* note\r\nlast line"));
    EXPECT_EQ(ErrorsOf([] { EXPECT_THAT(LinesOf("a.def"), ElementsAre("1: a|1\nb|2", "5: last|line", "6: end")); }),
              "a.def, line 1: it must end with CR LF, or the next line is lost\n");
    folder.Put("a.def", Bytes(64, 'x'));  // fills its block to the last byte
    EXPECT_THAT(LinesOf("a.def"), ElementsAre("1: " + std::string(64, 'x'), "2: end"));
    folder.Put("a.def", {});
    EXPECT_THAT(LinesOf("a.def"), ElementsAre("1: end"));
}

TEST(DefinitionFile, TheResultIsWhatStoppedTheReading) {
    const ScratchFolder folder;
    folder.PutText("a.def", "a\nb\nc\n");
    const size_t heap_before = HeapBytesInUse();
    int calls = 0;
    const auto stop_at_two = [&](const ParseTokens*, int number) { return ++calls, number == 2 ? 5 : 0; };
    EXPECT_EQ(ParseASCIIFile("a.def", stop_at_two, 0), 5);
    EXPECT_EQ(ParseASCIIFile("none.def", stop_at_two, 0), kParseMissing);
    EXPECT_EQ(ParseASCIIStdFile("none.def", stop_at_two), kParseMissing);
    // The value returned from the final call counts as well.
    EXPECT_EQ(ParseASCIIFile(
                  "a.def", [](const ParseTokens* line, int) { return line ? 0 : 9; }, 0),
              9);
    EXPECT_EQ(HeapBytesInUse(), heap_before);

    // A file as large as the whole temporary heap cannot be loaded into it. The callback must not
    // run then, so the count stays at the 2 calls of the first read.
    folder.Put("big.def", Bytes(kTempHeapBytes, ' '));
    mem_SelectTempHeap();
    EXPECT_EQ(ParseASCIIFile("big.def", stop_at_two, 0), kParseNoMemory);
    // The heap selection is global and would otherwise carry over into later tests.
    mem_RestoreHeap();
    EXPECT_EQ(calls, 2);
}

TEST(DefinitionFile, AWrongLineIsReportedWithFileLineAndWordEvenAfterANestedFile) {
    const ScratchFolder folder;
    folder.PutText("outer.def", "\ninclude inner.def\n");
    folder.PutText("inner.def", "something much longer\n");
    const auto read = [](const ParseTokens* line, int) {
        if (!line) return 0;
        // Reading another file from within the callback must not overwrite the outer line's words,
        // name or number, which the reports below still use.
        LinesOf(line->Word(1));
        // The message is printed as it is, not used as a format, so "%s" survives.
        line->Report(1, "not %s");
        // There is no word 2, so the report names the line's first word instead.
        line->Report(2, "needs a count");
        return 0;
    };
    EXPECT_EQ(ErrorsOf([&] { ParseASCIIFile("outer.def", read, 0); }),
              "outer.def, line 2, \"inner.def\": not %s\nouter.def, line 2, \"include\": needs a count\n");
}

TEST(DefinitionFile, AScrambledFileIsReadOnlyWithASeed) {
    const ScratchFolder folder;
    folder.Put("a.def", Bytes{'S', 'C', 'R', 1, 0xF9, 0x56, 0x42, 0xE9});
    EXPECT_THAT(LinesOf("a.def", 0x1A10101A), ElementsAre("1: ABCD", "2: end"));
    // With seed 0 the mark means nothing, and the raw bytes arrive as text.
    EXPECT_THAT(LinesOf("a.def", 0), ElementsAre("1: SCR\x01\xF9\x56\x42\xE9", "2: end"));
}

TEST(DefinitionFile, APlainFileMayEndItsLinesEitherWayAndLongOnesComeInPieces) {
    const ScratchFolder folder;
    folder.Mount({{"game.cfg", ToBytes("packed")}});
    // Loose and packed files differ here, so the result shows that the archive is passed over. A
    // piece takes 1023 characters: 1021 blanks and "ab". The rest, "cd", counts as a line of its
    // own.
    folder.Put("game.cfg", AsBytes("a 1\r\nb 2\n" + std::string(1021, ' ') + "abcd\n"));
    Calls calls;
    EXPECT_EQ(ParseASCIIStdFile("game.cfg", calls.Callback()), 0);
    EXPECT_THAT(calls.seen, ElementsAre("1: a|1", "2: b|2", "3: ab", "4: cd", "5: end"));
}

TEST(DefinitionFile, ADamagedFileIsStillReadToItsEnd) {
    const ScratchFolder folder;
    const Bytes plain = ToBytes("begin \"a b\", 1 // c\r\n/x\r\nrate 2.5;d\r\nend /");
    for (const Bytes& file : {plain, EncodeScrambledText(plain)}) {
        ForEachDamage(file, [&](const Bytes& damaged) {
            folder.Put("a.def", damaged);
            // Whatever the damage did to the text, the end call has to come last; LinesOf also
            // expects the result 0.
            EXPECT_THAT(LinesOf("a.def", kTextSeed).back(), testing::EndsWith(": end"));
        });
    }
}

}  // namespace
