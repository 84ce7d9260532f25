// glib/materials/setup_variants.cpp
#include "glib/materials/setup_variants.h"

#include <algorithm>
#include <initializer_list>

#include "glib/materials/material_flags.h"

namespace {

using enum gfx::Blend;

constexpr uint32_t kDiffuse = gfx::kArgDiffuse;
constexpr uint32_t kCurrent = gfx::kArgCurrent;
constexpr uint32_t kTexture = gfx::kArgTexture;
constexpr uint32_t kFactor = gfx::kArgFactor;
// A placeholder that Build replaces with the texture or the current result. kTexture, in contrast,
// means the stage's own texture on every stage.
constexpr uint32_t kSource = kArgSource;
constexpr uint32_t kSourceAlpha = kArgSource | gfx::kArgAlphaReplicate;

// The argument that is not selected does not affect the result, but it is part of the setup.
// Variants that differ only there look the same and still give a judge another form to accept.
constexpr GCombine First(uint32_t a, uint32_t b) { return Combine(gfx::TexOp::SelectArg1, a, b); }
constexpr GCombine Second(uint32_t a, uint32_t b) { return Combine(gfx::TexOp::SelectArg2, a, b); }
constexpr GCombine Times(uint32_t a, uint32_t b) { return Combine(gfx::TexOp::Modulate, a, b); }
constexpr GCombine Times2x(uint32_t a, uint32_t b) { return Combine(gfx::TexOp::Modulate2x, a, b); }
constexpr GCombine Plus(uint32_t a, uint32_t b) { return Combine(gfx::TexOp::Add, a, b); }
// Order counts here, a minus b, which is why the subtracting rows have no swapped variant.
constexpr GCombine Minus(uint32_t a, uint32_t b) { return Combine(gfx::TexOp::Subtract, a, b); }
constexpr GCombine Dot(uint32_t a, uint32_t b) { return Combine(gfx::TexOp::DotProduct3, a, b); }

// The lists' backing arrays live as long as the rows. The rows must therefore stay at namespace
// scope, because the spans handed out point into those arrays.
template <class Variant>
struct Row {
    uint32_t mode;
    std::initializer_list<Variant> variants;
};

// A variant's position is its digit in a permutation, and earlier ones are preferred. For
// kMatBlendAdd the later two are only substitutes: s a + d equals s + d just where alpha is 1.
// kMatBlendMultiply2x gets its factor from adding s d and d s.
const Row<GBlend> kBlendRows[] = {
    {kMatBlendNone, {kBlendOff}},
    {kMatBlendAlpha, {BlendWith(SrcAlpha, InvSrcAlpha)}},
    {kMatBlendAdd, {BlendWith(One, One), BlendWith(SrcAlpha, One), BlendWith(SrcAlpha, InvSrcAlpha)}},
    {kMatBlendShade, {BlendWith(Zero, InvSrcAlpha)}},
    {kMatBlendGlow, {BlendWith(DestColor, One)}},
    {kMatBlendAlphaLight, {BlendWith(SrcAlpha, Zero)}},
    {kMatBlendMultiply, {BlendWith(Zero, SrcColor)}},
    {kMatBlendKeep, {BlendWith(Zero, One)}},
    {kMatBlendMultiply2x, {BlendWith(DestColor, SrcColor)}},
    {kMatBlendSquare, {BlendWith(SrcColor, Zero)}},
    {kMatBlendSquareAdd, {BlendWith(SrcColor, One)}},
    {kMatBlendAddScaled, {BlendWith(One, SrcAlpha)}},
    {kMatBlendPremultiplied, {BlendWith(One, InvSrcAlpha)}},
    {kMatBlendAlphaMultiply, {BlendWith(SrcAlpha, SrcColor)}},
};

// Later entries may give up accuracy to stay runnable: kMatAlphaFactor falls back to the diffuse
// alpha, and kMatAlphaTextureDiffuse to its source alone. kMatAlphaTexture and
// kMatAlphaLastTexture agree on stage 0 but differ later, where only the second still reads the
// texture.
const Row<GCombine> kAlphaRows[] = {
    {kMatAlphaNone,
     {Second(kDiffuse, kFactor), Second(kDiffuse, kDiffuse), First(kDiffuse, kDiffuse), First(kSource, kDiffuse)}},
    {kMatAlphaFactor, {Second(kDiffuse, kFactor), Second(kDiffuse, kDiffuse), First(kDiffuse, kDiffuse)}},
    {kMatAlphaDiffuse, {Second(kSource, kDiffuse), Second(kDiffuse, kDiffuse), First(kDiffuse, kDiffuse)}},
    {kMatAlphaTexture,
     {First(kSource, kCurrent), Second(kCurrent, kSource), Second(kDiffuse, kSource), First(kSource, kDiffuse)}},
    {kMatAlphaTextureFactor,
     {Times(kSource, kFactor), Times(kFactor, kSource), Times(kDiffuse, kSource), Times(kSource, kDiffuse)}},
    {kMatAlphaTextureDiffuse,
     {Times(kSource, kDiffuse), Times(kDiffuse, kSource), Second(kDiffuse, kSource), First(kSource, kDiffuse)}},
    {kMatAlphaLastTexture,
     {First(kTexture, kCurrent), Second(kCurrent, kTexture), Second(kDiffuse, kTexture), First(kTexture, kDiffuse)}},
    {kMatAlphaAddTexture, {Plus(kDiffuse, kTexture), Plus(kTexture, kDiffuse)}},
    {kMatAlphaSubtractTexture, {Minus(kCurrent, kTexture)}},
    {kMatAlphaCurrentTexture, {Times(kCurrent, kTexture), Times(kTexture, kCurrent)}},
};

// Exact forms lead, substitutes follow: kMatColorTexture ends with products that equal the texture
// only where the factor or the diffuse colour is white. The forced permutation 0x008 counts on the
// ninth entry of kMatColorDiffuse.
const Row<GCombine> kColorRows[] = {
    {kMatColorFactor, {First(kFactor, kDiffuse), Second(kDiffuse, kFactor)}},
    {kMatColorDiffuse,
     {Second(kFactor, kDiffuse), First(kDiffuse, kFactor), First(kDiffuse, kDiffuse), Second(kDiffuse, kDiffuse),
      Times(kDiffuse, kDiffuse), Times(kDiffuse, kFactor), Times(kFactor, kDiffuse), Times(kDiffuse, kTexture),
      Times(kTexture, kDiffuse)}},
    {kMatColorDiffuseFactor, {Times2x(kDiffuse, kFactor), Times2x(kFactor, kDiffuse)}},
    {kMatColorTexture,
     {First(kSource, kCurrent), Second(kCurrent, kSource), First(kSource, kDiffuse), Second(kDiffuse, kSource),
      Times(kFactor, kSource), Times(kSource, kFactor), Times(kDiffuse, kSource), Times(kSource, kDiffuse)}},
    {kMatColorTextureFactor, {Times2x(kSource, kFactor), Times2x(kFactor, kSource)}},
    {kMatColorTextureDiffuse, {Times2x(kSource, kDiffuse), Times2x(kDiffuse, kSource)}},
    {kMatColorTextureRamp, {Times(kSourceAlpha, kDiffuse), Times(kDiffuse, kSourceAlpha)}},
    {kMatColorTextureDotFactor, {Dot(kSource, kFactor), Dot(kFactor, kSource)}},
    {kMatColorTextureDotDiffuse, {Dot(kSource, kDiffuse), Dot(kDiffuse, kSource)}},
    {kMatColorDoubleDiffuse, {Plus(kDiffuse, kDiffuse)}},
    {kMatColorAddTexture, {Plus(kDiffuse, kTexture), Plus(kTexture, kDiffuse)}},
    {kMatColorSubtractTexture, {Minus(kCurrent, kTexture)}},
    {kMatColorCurrentTexture, {Times2x(kCurrent, kTexture), Times2x(kTexture, kCurrent)}},
    {kMatColorSquared, {Times(kCurrent, kCurrent)}},
    {kMatColorTimesOwnAlpha, {Times2x(kSource, kSourceAlpha)}},
};

// Both pass the current result on unchanged. The second form keeps it out of the first argument,
// for adapters with no_current_first.
constexpr GCombine kHandOn[] = {First(kCurrent, kDiffuse), Second(kDiffuse, kCurrent)};
constexpr GCombine kPremultiply[] = {Times(kTexture, kTexture | gfx::kArgAlphaReplicate)};

template <class Variant, size_t kRows>
std::span<const Variant> VariantsOf(const Row<Variant> (&rows)[kRows], uint32_t mode) {
    // A mode without a row gets this single value-initialised variant instead of an empty list,
    // which FirstOf could not build from. It is static because the returned span outlives the
    // call.
    static constexpr Variant kNothing[1] = {};
    const auto* row = std::ranges::find(rows, mode, &Row<Variant>::mode);
    if (row == std::end(rows)) return kNothing;
    return row->variants;
}

}  // namespace

std::span<const GBlend> GLib::BlendVariants(uint32_t flags) { return VariantsOf(kBlendRows, flags & kMatBlendMask); }

GVariants GLib::AlphaVariants(uint32_t flags) { return VariantsOf(kAlphaRows, flags & kMatAlphaMask); }

// The mask includes the squared and own-alpha bits, and a row must match exactly. 0x2600 therefore
// finds neither the 0x600 row nor the 0x2000 one, so TwoStagePlan asks for kMatColorTimesOwnAlpha
// by itself.
GVariants GLib::ColorVariants(uint32_t flags) { return VariantsOf(kColorRows, flags & kMatColorMask); }

GVariants GLib::HandOnVariants() { return kHandOn; }

GVariants GLib::PremultiplyVariants() { return kPremultiply; }
