// render/drawing/material_binding.h
//
// Gives the materials of models their textures and their effect, which belong to the graphics layer and are released
// and rebuilt without regard to the models. What cannot be had is replaced by something that shows, and reported once.
#pragma once

class GTexture;
struct GpmMaterial;
struct GpmModel;
struct GpmStage;

// 0 to 2 halve the stages' textures once or twice; any other keeps them whole. For textures loaded from now on.
void modelgpm_SetTextureDetail(int detail);

// A grey checker, and one line of report, when the stage's own cannot be made. Null only without a device.
GTexture* modelgpm_LoadStageTexture(const GpmStage& stage);

// The effect that draws the material: the one of its name, else the library's first. kGpmNoEffect without a library.
int modelgpm_FindEffect(const GpmMaterial& material);

// Loads its textures and finds its effect. An unknown effect is reported once.
void modelgpm_BindMaterial(GpmMaterial& material);

// Needed after the textures were released or the effect library was rebuilt. The second keeps the loading screen alive.
void modelgpm_RebindModelTextures(GpmModel& model);
void modelgpm_RebindAllTextures();

// Its materials let go of their textures and effects, which are about to be released.
void modelgpm_UnbindMaterials(GpmModel& model);
