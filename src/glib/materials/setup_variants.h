// glib/materials/setup_variants.h
//
// The ways in which each blend, alpha and colour mode of a material can be expressed, the most natural first.
// A mode that does not exist has one variant, which sets nothing.
#pragma once

#include <span>

#include "glib/materials/stage_setup.h"

// An argument that stands for the picture so far: the texture on stage 0, the result of the stage before on the others.
inline constexpr uint32_t kArgSource = gfx::kArgSourceMask;

using GVariants = std::span<const GCombine>;

namespace GLib {

// Each reads its own bits of a material's flag word.
std::span<const GBlend> BlendVariants(uint32_t flags);
GVariants AlphaVariants(uint32_t flags);
GVariants ColorVariants(uint32_t flags);

// For either channel: the result of the stage before, unchanged.
GVariants HandOnVariants();

// The texture's colour times its own alpha.
GVariants PremultiplyVariants();

}  // namespace GLib
