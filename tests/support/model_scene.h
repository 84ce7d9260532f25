// tests/support/model_scene.h
//
// Models before a camera, lit and drawn the way a frame of the game does it. Places are in metres, in the world's axes.
//
//     ModelScene scene(test::Drawing::OpenGL, {64, 48});
//     scene.Look({-5, 0, 1}, {0, 0, 1});
//     scene.Begin();
//     scene.Add(modelgpm_LoadByName("crate"), {0, 0, 0});
//     scene.End();
#pragma once

#include "core/math/math.h"
#include "render/drawing/drawlist.h"
#include "tests/support/model_stage.h"

constexpr FixVec3 Metres(Vec3 at) { return {math_FloatToFix(at.x), math_FloatToFix(at.y), math_FloatToFix(at.z)}; }

struct ModelScene : ModelStage {
    static constexpr Argb kBackground = 0x204060;

    // It looks from the origin along +x, 1,000 m far and without fog.
    explicit ModelScene(test::Drawing drawing = test::Drawing::Recorded, GSize size = {640, 480});
    ~ModelScene();

    void Look(Vec3 eye, Vec3 target, float fov_degrees = 80);

    void Begin(Argb background = kBackground);

    // Culled, lit by the world lights near it, and at the level of detail that its size asks for. Answers that level,
    // or -1 when it is not drawn.
    int Add(GpmModel* model, Vec3 at, int32_t heading = 0, uint32_t flags = 0);

    // Draws the models, then the coronas.
    void End();

    GSize size;
    LightEnv light = {.upper = {0.5f, 0.5f, 0.5f}, .lower = {0.5f, 0.5f, 0.5f}};  // shows textures as they are
};
