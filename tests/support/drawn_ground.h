// tests/support/drawn_ground.h
//
// The terrain with its graphics, and a camera to look at it:
//
//     DrawnGround ground({.drawing = test::Drawing::OpenGL});
//     ground.LoadIsland();
//     ground.LookFrom(Metres(300, -540, 12), {.heading = 90, .pitch = -10});
//     ground.DrawFrame();
//
// There is no sky and no water, the light is a fixed daylight, and the haze ends at 1,000 units.
#pragma once

#include "settings/game_cfg.h"
#include "tests/support/model_stage.h"
#include "tests/support/object_pools.h"
#include "tests/support/test_terrain.h"

struct GroundOptions {
    test::Drawing drawing = test::Drawing::Recorded;
    GSize size = {320, 240};
    int shader_level = 2;  // as the setting `shader_usage_level`
    int polydetail = 3;
    int shadow_quality = 1;
};

// Degrees. Heading 0 looks east, 90 north.
struct Gaze {
    double heading = 0, pitch = 0;
    int fov = 80;
};

class DrawnGround : public ModelStage {
public:
    static constexpr Argb kHaze = 0xA0B4D0;
    static constexpr Argb kSun = 0x707070, kAmbient = 0x383838;

    // The plain: level at 10 units, under a grey detail, with a colour for each quadrant.
    static constexpr int kPlainHeight = 10;
    static constexpr Argb kPlainColors[] = {0x806040, 0x408040, 0x406080, 0x707070};

    explicit DrawnGround(const GroundOptions& options = {});
    ~DrawnGround();

    void LoadIsland();

    // `more_keys` are further lines of the definition. Its pictures are "plain_c.tga" and "plain_d.tga", unless files
    // of those names have been put already.
    void LoadPlain(std::string_view more_keys = "");

    void Unload();

    void LookFrom(FixVec3 eye, Gaze gaze) const;
    void LookDownOn(double x, double y, double height) const { LookFrom(Metres(x, y, height), {90, -90}); }  // north up

    // The two halves of a frame: before the scene, and in it. The call log then holds only the second.
    void Prepare();
    void Draw();
    void DrawFrame();

    // The colour with which a point of the world was last drawn.
    Argb ColorAt(FixVec3 point) const;

    ObjectPools pools;

private:
    void Load(std::string_view terrain);

    GSize size_;
    QualitySettings quality_before_ = GameCfg.quality;
};
