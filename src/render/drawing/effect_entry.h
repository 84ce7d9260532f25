// render/drawing/effect_entry.h
//
// Reads what the renderer needs to know out of a compiled effect. Used by the effect library only.
#pragma once

#include "render/drawing/effect_library.h"

// Fills the entry's techniques, features, sort key and parameter slots from its effect. Without `pixel_shaders`,
// techniques that ask for them are passed over. False, with nothing to draw in the entry, when no normal one is left.
bool fx_DescribeEffect(FxEffect& entry, bool pixel_shaders);

FxTechnique fx_ReadTechniqueInfo(const gfx::EffectTechnique& technique);

// The annotation of that name on the parameter `EffectInfo`; 0 and an empty text when there is none.
gfx::EffectAnnotation fx_EffectInfo(const gfx::Effect& effect, std::string_view name);
