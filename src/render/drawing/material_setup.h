// render/drawing/material_setup.h
//
// Tells an effect what it needs to draw a batch: the material's textures and animated values, the scene's textures,
// view and fog, and where the batch stands.
#pragma once

#include "core/types.h"

class GTexture;
struct FxEffect;
struct GpmMaterial;

// Which of its animated textures a material shows now.
int mdltex_CurrentFrame(const GpmMaterial& material);

// Without `with_material` the effect keeps the textures and values of the call before. What all effects share is sent
// only when the render context says that it has changed. `world` and `override_texture` may be null.
void mdltex_SetupStages(const GpmMaterial& material, const FxEffect& fx, bool with_material, const Mat4* world,
                        GTexture* override_texture);
