// tests/glib/materials/setup_search_test.cpp
//
// When these fail, materials combine their textures and colours wrongly.
#include "glib/materials/setup_search.h"

#include <gmock/gmock.h>

#include <span>

#include "glib/device/log.h"
#include "glib/materials/material_flags.h"

namespace {

using namespace gfx;

// Checks which texture stages and blending the search picks for a set of material flags. Each test
// hands FindSetup1 or FindSetup2 a judge, made of a card's limits and a function that scores a
// candidate, and compares the setup that comes back with a table. Text turns the stages into a
// short formula, so that a failure can be read at a glance. The scoring functions here take the
// place of a real card: 1 accepts a candidate and 0 refuses it.
int AcceptsAll(const GStageSetup&) { return 1; }
int AcceptsNone(const GStageSetup&) { return 0; }

std::string Text(const GCombine& combine) {
    // The masked source indexes the four letters, so 0 prints D and 3 prints F; a source numbered
    // above 3 would need a letter of its own.
    const auto argument = [](uint32_t value) {
        return std::string(1, "DCTF"[value & kArgSourceMask]) + (value & kArgAlphaReplicate ? "a" : "");
    };
    const std::string a = argument(combine.arg1), b = argument(combine.arg2);
    switch (combine.op) {
        case TexOp::SelectArg1: return a;
        case TexOp::SelectArg2: return b;
        case TexOp::Modulate: return a + "*" + b;
        case TexOp::Modulate2x: return "2*" + a + "*" + b;
        case TexOp::Add: return a + "+" + b;
        case TexOp::Subtract: return a + "-" + b;
        case TexOp::DotProduct3: return a + "." + b;
        // Covers a stage that is switched off as well as operations without a case above, so a new
        // operation shows up as "-" until it is added here.
        default: return "-";
    }
}

// "colour alpha" for each stage, from Diffuse, Current, Texture and Factor; "a" marks an alpha used as colour.
std::string Text(const GStageSetup& setup) {
    std::string text;
    // Entries behind stage_count are not part of the setup and are left out of the text.
    for (const GStage& stage : std::span(setup.stages).first(setup.stage_count))
        text += (text.empty() ? "" : " | ") + Text(stage.color) + " " + Text(stage.alpha);
    return text;
}

TEST(SetupSearch, OneTextureTakesTheFirstVariantOfEachMode) {
    const struct {
        uint32_t flags;
        const char* stages;
        GBlend blend;
    } cases[] = {
        {0x300651, "2*T*D T*D", BlendWith(Blend::SrcAlpha, Blend::InvSrcAlpha)},
        {0x401, "T F", BlendWith(Blend::SrcAlpha, Blend::InvSrcAlpha)},
        {0x222, "D D", BlendWith(Blend::One, Blend::One)},
        {0x80200, "D F", kBlendOff},
        {0x748, "Ta*D T*F", BlendWith(Blend::DestColor, Blend::SrcColor)},
        {0x8DC, "T.F D+T", BlendWith(Blend::One, Blend::InvSrcAlpha)},
        {0xB7E, "- -", {}},  // none of its three modes exists
    };
    for (const auto& c : cases) {
        // Both judges must lead to the same result: when no candidate is accepted, the search
        // falls back to the first one, permutation 0.
        for (const auto judge : {AcceptsAll, AcceptsNone}) {
            const GStageSetup setup = GLib::FindSetup1(c.flags, {{}, judge});
            EXPECT_EQ(Text(setup), c.stages);
            EXPECT_EQ(setup.blend, c.blend) << c.stages;
            EXPECT_EQ(setup.permutation, 0u);
        }
    }
}

TEST(SetupSearch, TheSecondKeyAndTheModesDecideHowASecondTextureJoins) {
    const struct {
        uint32_t flags;
        int second_key;
        const char* stages;
    } cases[] = {
        {0x431, kSecondMultiply, "T T | 2*C*T C*T"},
        {0x421, kSecondMultiply, "T D | 2*C*T C"},
        {0x660, 0, "2*T*D T | 2*C*T T"},
        {0x650, kSecondOwnAlpha, "2*T*D T*D | 2*C*T T*D"},
        {0x650, kSecondNoAlpha, "2*T*D T*D | 2*C*T C"},
        {0x1030, kSecondMultiply, "C*C T | C*C C*T"},
        {0x2630, kSecondMultiply, "2*T*Ta T | 2*C*T C*T | 2*C*Ca C"},
        {0x602, kSecondSubtract, "2*T*D D+T | C-T C-T"},
        {0x902, kSecondSubtract, "T D+T | C.D C-T"},
    };
    // With every candidate accepted the first one wins, so the table shows the preferred form. The
    // two rows with 0x650 differ in the key alone, and with it only the second stage's alpha: T*D
    // against C.
    for (const auto& c : cases) EXPECT_EQ(Text(GLib::FindSetup2(c.flags, c.second_key, {{}, AcceptsAll})), c.stages);
}

TEST(SetupSearch, ColourVariesFastestThenAlphaThenBlending) {
    // Static, because a lambda without captures can still reach it, and only such a lambda
    // converts to a plain function pointer.
    static std::vector<uint32_t> tried;
    // A static list outlives the test body, so a repeated run would otherwise start with the old
    // entries.
    tried.clear();
    const auto wants_scaled_add = [](const GStageSetup& candidate) -> int {
        tried.push_back(candidate.permutation);
        return candidate.blend.source == Blend::SrcAlpha && candidate.stages[0].color.arg1 == kArgDiffuse;
    };
    const GStageSetup setup = GLib::FindSetup1(0x6D2, {{}, wants_scaled_add});
    // The lowest hex digit counts the colour variants, the next alpha and the third blending. This
    // material has two of each for colour and alpha, so blending moves on after four tries, and
    // the sixth candidate, 0x101, is the first to satisfy the judge.
    EXPECT_THAT(tried, testing::ElementsAre(0x000, 0x001, 0x010, 0x011, 0x100, 0x101));
    EXPECT_EQ(Text(setup), "2*D*T D+T");
    EXPECT_EQ(setup.blend, BlendWith(Blend::SrcAlpha, Blend::One));
}

TEST(SetupSearch, CardsWithLimitsGetAnotherFormOfTheSameMaterial) {
    const auto three_only = [](const GStageSetup& candidate) -> int { return candidate.stage_count == 3; };
    // The answer 2 is weaker than 1: the three stages that three_only obtains are passed over
    // here, and the search returns its first form with two stages.
    const auto three_slowly = [](const GStageSetup& candidate) { return candidate.stage_count == 3 ? 2 : 0; };
    const struct {
        GSetupJudge judge;
        int second_key;
        const char* stages;
        uint32_t permutation;
    } cases[] = {
        {{{}, three_only}, kSecondMultiply, "T T | 2*C*T C*T | 2*C*D C*D", 0},
        {{{}, three_slowly}, kSecondMultiply, "2*T*D T*D | 2*C*T C*T", 0},
        {{{.prefers_three_stages = true}, AcceptsAll}, kSecondMultiply, "T T | 2*C*T C*T | 2*C*D C*D", 0},
        {{{.no_current_first = true}, AcceptsAll}, kSecondMultiply, "2*T*D T*D | 2*T*C T*C", 0x11},
        {{{.no_current_first = true}, three_only}, kSecondMultiply, "T T | 2*T*C C*T | 2*C*D C*D", 0x100},
        {{{.prefers_three_stages = true}, AcceptsAll}, kSecondSubtract, "T T | C-T C-T | 2*C*D C*D", 0},
        {{{}, AcceptsNone}, kSecondSubtract, "2*T*D T*D", 0},
    };
    for (const auto& c : cases) {
        // The flags stay the same for all rows, so differences come from the card, the judge and
        // the second key. In the last row nothing is accepted, and the setup shrinks to one stage
        // without the second texture.
        const GStageSetup setup = GLib::FindSetup2(0x650, c.second_key, c.judge);
        EXPECT_EQ(Text(setup), c.stages);
        EXPECT_EQ(setup.permutation, c.permutation) << c.stages;
    }
}

TEST(SetupSearch, ForcedSetupsAreTakenWithoutAsking) {
    std::string log;
    Ghw::DivertLog(&log);
    // The judge refuses everything, so a result other than the fallback can only come from the
    // card's table.
    const auto card = [](GForcedSetups table) { return GSetupJudge{{.forced_setups = table}, AcceptsNone}; };
    EXPECT_EQ(Text(GLib::FindSetup1(0x80251, card(GForcedSetups::AtiB))), "T*D T*D");
    EXPECT_EQ(Text(GLib::FindSetup2(0x600, kSecondMultiply, card(GForcedSetups::AtiA))), "2*T*D T | 2*T*C T*C");
    EXPECT_EQ(GLib::FindSetup2(0x650, kSecondMultiply, card(GForcedSetups::ThreeDfxC)).permutation, 0x321000u);

    // Not for one texture, not for another card, and never when subtracting.
    EXPECT_EQ(GLib::FindSetup1(0x600, card(GForcedSetups::AtiA)).permutation, 0u);
    EXPECT_EQ(GLib::FindSetup1(0x251, card(GForcedSetups::AtiA)).permutation, 0u);
    EXPECT_EQ(GLib::FindSetup2(0x600, kSecondSubtract, card(GForcedSetups::AtiA)).permutation, 0u);
    // The three searches that hit a table write one line each, in the order of the calls; the
    // three that miss write nothing.
    EXPECT_EQ(log, "Forced Permutation Match S\nForced Permutation Match DS\nForced Permutation Match DC\n");
    // The log holds a pointer to the local string, so it must be turned back before the string
    // goes out of scope.
    Ghw::DivertLog(nullptr);
}

}  // namespace
