// glib/materials/setup_search.cpp
//
// A plan lists the variants of the blending and of each stage's alpha and colour. A permutation picks one of each:
// read as hexadecimal digits, it names the blend variant and then, stage by stage, the alpha and the colour variant.
// A search counts through the permutations like an odometer.
#include "glib/materials/setup_search.h"

#include <optional>
#include <utility>
#include <vector>

#include "glib/device/hardware.h"
#include "glib/materials/material_flags.h"
#include "glib/materials/setup_variants.h"

namespace {

using GLib::AlphaVariants;
using GLib::ColorVariants;

// One hexadecimal digit per choice, so no variant list may grow beyond 16 entries; the longest one
// now has nine. Three stages take six digits and the blending a seventh, 28 bits in all, which
// fits a uint32_t.
constexpr int kDigitBits = 4;
constexpr uint32_t kDigitMask = 0xF;

struct StagePlan {
    GVariants alpha;
    GVariants color;
    bool alpha_from_own_texture = false;  // on a later stage too, the alpha's source is the texture
};

struct Plan {
    uint32_t flags;  // for the blending
    std::vector<StagePlan> stages;
};

// The stage count also picks the plan that the permutation is read against: 1 for the material's
// modes alone, 2 for TwoStagePlan, 3 for ThreeStagePlan.
struct ForcedSetup {
    GForcedSetups table;
    int stage_count;  // more than 1: for materials with two textures
    uint32_t flags;
    uint32_t permutation;
};

// The permutations are indices into the variant tables, so reordering a row there silently changes
// what these entries mean. 0x3011 reads from the right: stage 1 colour 1 and alpha 1, stage 0
// colour 0 and alpha 3, blend 0.
constexpr ForcedSetup kForcedSetups[] = {
    {GForcedSetups::AtiA, 2, 0x600, 0x3011},        {GForcedSetups::AtiA, 2, 0x650, 0x3011},
    {GForcedSetups::AtiA, 2, 0x601, 0x3011},        {GForcedSetups::AtiA, 2, 0x651, 0x3011},
    {GForcedSetups::AtiB, 1, 0x251, 0x008},         {GForcedSetups::AtiB, 1, 0x231, 0x008},
    {GForcedSetups::ThreeDfxA, 1, 0x631, 0x030},    {GForcedSetups::ThreeDfxB, 1, 0x631, 0x030},
    {GForcedSetups::ThreeDfxC, 1, 0x631, 0x030},    {GForcedSetups::ThreeDfxC, 3, 0x600, 0x321000},
    {GForcedSetups::ThreeDfxC, 3, 0x650, 0x321000},
};

// The stages that plans are made of.

StagePlan ByModes(uint32_t flags) { return {AlphaVariants(flags), ColorVariants(flags)}; }
StagePlan PlainTexture() { return ByModes(kMatAlphaLastTexture | kMatColorTexture); }
// The colour product is doubled, the alpha product is not.
StagePlan TimesTexture() { return ByModes(kMatAlphaCurrentTexture | kMatColorCurrentTexture); }
StagePlan MinusTexture() { return ByModes(kMatAlphaSubtractTexture | kMatColorSubtractTexture); }

// The order of the tests matters: kSecondOwnAlpha wins even when the alpha mode is diffuse.
// Otherwise a diffuse alpha is handed on untouched, since multiplying would mix the second
// texture's alpha into it. For kMatAlphaLastTexture the second texture's alpha replaces the
// first's.
StagePlan SecondTexture(uint32_t flags, int second_key) {
    StagePlan stage = TimesTexture();
    const uint32_t alpha_mode = flags & kMatAlphaMask;
    if (second_key == kSecondOwnAlpha) return {AlphaVariants(flags), stage.color, true};
    if (second_key == kSecondNoAlpha || alpha_mode == kMatAlphaDiffuse) return {GLib::HandOnVariants(), stage.color};
    if (alpha_mode == kMatAlphaLastTexture) stage.alpha = AlphaVariants(flags);
    return stage;
}

// The material's modes first, then the second texture.
Plan TwoStagePlan(uint32_t flags, int second_key) {
    Plan plan = {flags, {ByModes(flags), SecondTexture(flags, second_key)}};
    // Each texture's contribution is scaled by alpha: stage 0 gives the first texture times its
    // own alpha, and an added third stage multiplies the combined colour by the combined alpha.
    // That stage hands the alpha on, so that the blending still sees the value from stage 1.
    if (flags & kMatColorTimesOwnAlpha) {
        plan.stages[0].color = ColorVariants(kMatColorTimesOwnAlpha);
        plan.stages.push_back({GLib::HandOnVariants(), ColorVariants(kMatColorTimesOwnAlpha)});
    } else if (flags & kMatColorSquared) {
        plan.stages[1].color = ColorVariants(kMatColorSquared);
    }
    return plan;
}

// The two textures first, then the material's modes.
Plan ThreeStagePlan(uint32_t flags) {
    // In the last stage the modes' source is the current result, so they act on the product of
    // both textures. With 0x651 the colour is 2 x (2 x first x second) x diffuse. The second key
    // plays no part here.
    Plan plan = {flags, {PlainTexture(), TimesTexture(), ByModes(flags)}};
    if (flags & kMatColorTimesOwnAlpha) plan.stages[0].color = GLib::PremultiplyVariants();
    return plan;
}

// The modes' colour goes to stage 0 if it has the texture bit, and stage 1 then subtracts the
// second texture. Without that bit, as in 0x800, stage 0 passes the plain texture and stage 1
// applies the mode. The alpha mode is not used: alpha is diffuse plus first minus second.
Plan TwoStageSubtractPlan(uint32_t flags) {
    const bool textured = flags & kMatColorTexture;
    return {flags,
            {{AlphaVariants(kMatAlphaAddTexture), ColorVariants(textured ? flags : kMatColorTexture)},
             {MinusTexture().alpha, textured ? MinusTexture().color : ColorVariants(flags)}}};
}

// From a plan and a permutation to a setup.

GCombine WithSource(GCombine combine, uint32_t source) {
    // Only the source bits are exchanged, so a modifier such as alpha replication stays on the
    // argument. The combine is a copy; the shared tables remain unchanged.
    for (uint32_t* argument : {&combine.arg1, &combine.arg2})
        if ((*argument & gfx::kArgSourceMask) == kArgSource) *argument = (*argument & ~gfx::kArgSourceMask) | source;
    return combine;
}

uint32_t TakeDigit(uint32_t& digits) { return std::exchange(digits, digits >> kDigitBits) & kDigitMask; }

// Nothing when a digit names a variant that does not exist.
std::optional<GStageSetup> Build(const Plan& plan, uint32_t permutation) {
    // The full permutation is stored before the loop uses up its digits, because NextOf counts on
    // from it.
    GStageSetup setup = {.stage_count = static_cast<int>(plan.stages.size()), .permutation = permutation};
    // The last stage owns the lowest digits, colour below alpha, so the loop runs backwards.
    for (int stage = setup.stage_count - 1; stage >= 0; --stage) {
        const StagePlan& variants = plan.stages[stage];
        const uint32_t color = TakeDigit(permutation);
        const uint32_t alpha = TakeDigit(permutation);
        if (color >= variants.color.size() || alpha >= variants.alpha.size()) return std::nullopt;

        // Stage 0 has no earlier result to work on, so its source is the texture; later stages
        // continue from the current result.
        const uint32_t source = stage == 0 ? gfx::kArgTexture : gfx::kArgCurrent;
        setup.stages[stage].color = WithSource(variants.color[color], source);
        setup.stages[stage].alpha =
            WithSource(variants.alpha[alpha], variants.alpha_from_own_texture ? gfx::kArgTexture : source);
    }
    const std::span<const GBlend> blends = GLib::BlendVariants(plan.flags);
    // What remains is the blend digit. It is not masked, so surplus higher digits also make it too
    // large and the permutation is refused.
    if (permutation >= blends.size()) return std::nullopt;
    setup.blend = blends[permutation];
    return setup;
}

// Dereferencing needs no check: every variant list has at least one entry, even for an unknown
// mode, so permutation 0 can be built for any plan.
GStageSetup FirstOf(const Plan& plan) { return *Build(plan, 0); }

// Steps the lowest digit that has a variant left, and sets those below it back to 0.
std::optional<GStageSetup> NextOf(const Plan& plan, uint32_t permutation) {
    // Two digits per stage and one for the blending, hence the <=. With 0x651 on one stage there
    // are two colour variants and four for alpha: after 0x01, 0x02 is refused and 0x10 comes next.
    // After 0x31 all three digits are exhausted and the search ends.
    for (size_t digit = 0; digit <= 2 * plan.stages.size(); ++digit) {
        const size_t shift = digit * kDigitBits;
        if (const auto next = Build(plan, ((permutation >> shift) + 1) << shift)) return next;
    }
    return std::nullopt;
}

// Begins at permutation 0 and returns the first candidate that the test accepts, or nothing once
// the plan is exhausted.
template <class Test>
std::optional<GStageSetup> Search(const Plan& plan, Test accepts) {
    std::optional<GStageSetup> candidate = FirstOf(plan);
    while (candidate && !accepts(*candidate)) candidate = NextOf(plan, candidate->permutation);
    return candidate;
}

// The searches.

std::optional<GStageSetup> SearchRunnable(const Plan& plan, const GSetupJudge& judge) {
    return Search(plan, [&](const GStageSetup& candidate) { return judge.passes_needed(candidate) > 0; });
}

std::optional<GStageSetup> SearchTwoStages(uint32_t flags, int second_key, const GSetupJudge& judge) {
    const Plan plan = TwoStagePlan(flags, second_key);
    if (flags & kMatColorTimesOwnAlpha) {
        std::optional<GStageSetup> found = SearchRunnable(plan, judge);
        // This must wait until the search is over, as NextOf needs the full number. 0x100 becomes
        // 0x1.
        if (found) found->permutation >>= 2 * kDigitBits;  // the stage that was added has no digits
        return found;
    }
    // Taken without asking the judge, so FindSetup2 never goes on to three stages for this mode.
    if (flags & kMatColorSquared) return FirstOf(plan);
    return Search(plan, [&](const GStageSetup& candidate) {
        const GStage& second = candidate.stages[1];
        // Colour and alpha must both avoid it. When both multiply, 0x00, 0x01 and 0x10 each still
        // have one with the current result first, and 0x11 is the earliest that passes.
        const bool current_first = second.color.arg1 == gfx::kArgCurrent || second.alpha.arg1 == gfx::kArgCurrent;
        return !(current_first && judge.workarounds.no_current_first) && judge.passes_needed(candidate) > 0;
    });
}

// Stricter than the two-stage search: a candidate that needs more than one pass is refused.
std::optional<GStageSetup> SearchThreeStages(uint32_t flags, const GSetupJudge& judge) {
    return Search(ThreeStagePlan(flags), [&](const GStageSetup& candidate) {
        const bool current_first = candidate.stages[1].color.arg1 == gfx::kArgCurrent;
        return !(current_first && judge.workarounds.no_current_first) && judge.passes_needed(candidate) == 1;
    });
}

GStageSetup FindSubtracting(uint32_t flags, const GSetupJudge& judge) {
    std::optional<GStageSetup> found;
    if (!judge.workarounds.prefers_three_stages) found = SearchRunnable(TwoStageSubtractPlan(flags), judge);
    if (!found) found = SearchRunnable({flags, {PlainTexture(), MinusTexture(), ByModes(flags)}}, judge);
    // If neither plan runs, the second texture is dropped and the modes are applied to the first
    // alone.
    return found.value_or(FirstOf({flags, {ByModes(flags)}}));
}

// A match bypasses the judge's passes_needed. The second key is not known here, so two-stage
// entries are built as kSecondMultiply. Should a digit not exist, Build returns nothing and the
// caller searches as usual.
std::optional<GStageSetup> FindForced(uint32_t flags, bool two_textures, const GSetupJudge& judge) {
    for (const ForcedSetup& forced : kForcedSetups) {
        if (forced.table != judge.workarounds.forced_setups || forced.flags != flags) continue;
        if ((forced.stage_count > 1) != two_textures) continue;

        const struct {
            const char* name;
            Plan plan;
        } forms[] = {
            {"S", {flags, {ByModes(flags)}}},
            {"DS", TwoStagePlan(flags, kSecondMultiply)},
            {"DC", ThreeStagePlan(flags)},
        };
        const auto& form = forms[forced.stage_count - 1];
        Ghw::Printf("Forced Permutation Match %s\n", form.name);
        return Build(form.plan, forced.permutation);
    }
    return std::nullopt;
}

// The device runs every operation with every argument; it can only run out of stages.
int DevicePassesNeeded(const GStageSetup& candidate) {
    // The stage count is the same for all candidates of a plan, so with this judge a plan passes
    // or fails as a whole, and only no_current_first can move a search past permutation 0.
    return candidate.stage_count <= Ghw::Hardware().usable_stages ? 1 : 0;
}

}  // namespace

GSetupJudge GLib::DeviceSetupJudge() { return {Ghw::Hardware().workarounds, DevicePassesNeeded}; }

GStageSetup GLib::FindSetup1(uint32_t flags, const GSetupJudge& judge) {
    // Forced entries are compared with the whole word, so state bits have to go first: 0x20651,
    // with fog, must match as 0x651.
    flags &= kMatSetupMask;
    if (const auto forced = FindForced(flags, false, judge)) return *forced;
    const Plan plan = {flags, {ByModes(flags)}};
    return SearchRunnable(plan, judge).value_or(FirstOf(plan));
}

GStageSetup GLib::FindSetup2(uint32_t flags, int second_key, const GSetupJudge& judge) {
    flags &= kMatSetupMask;
    // Subtraction comes before the forced setups, whose plans multiply.
    if (second_key == kSecondSubtract) return FindSubtracting(flags, judge);

    std::optional<GStageSetup> found = FindForced(flags, true, judge);
    if (!found && judge.workarounds.prefers_three_stages) found = SearchThreeStages(flags, judge);
    if (!found) found = SearchTwoStages(flags, second_key, judge);
    if (!found) found = SearchThreeStages(flags, judge);
    return found.value_or(FirstOf(TwoStagePlan(flags, second_key)));
}
