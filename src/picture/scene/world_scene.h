// picture/scene/world_scene.h
//
// What the views of the world have in common: the player's own, the inset scope's, the goggles' and the saved game's
// picture. Each goes:
//
//     render_PrepareView(view);
//     polytrn_PrepareFrame(false);
//     GLib::BeginScene();
//     render_ClearView(render_BackgroundColor());
//     render_DrawWorldView({.draw_ground = polytrn_DrawView});
#pragma once

#include "glib/screen.h"
#include "picture/frame.h"
#include "render/view.h"

// Makes it SceneCamera and the device's view, as far as the environment lets one see.
void render_SetUpView(ViewParams view);

// The same, once what the view needs is drawn: shadows, the water's mirror image, faces. Not within a scene.
void render_PrepareView(const ViewParams& view);

// Tells the device of the world lights as they are now.
void render_PrepareWorldLights();

// The fog on the camera's side of the water.
Argb render_BackgroundColor();

// Colour and depth of the viewport.
void render_ClearView(Argb color);

struct WorldView {
    void (*draw_ground)();  // one of terrain/draw.h
    ScenePass pass = {};
    bool masked = false;  // the depth buffer keeps a part of the viewport free
};

// The ground stays fine further out.
void render_DrawMagnifiedGround();

// Sky, ground and scene; less what cannot be seen from the local player's room.
void render_DrawWorldView(const WorldView& view);

// While it lives the screen has that size, and holds a picture of that shape (height / width), for all who ask.
// Afterwards screen, camera and view are as before.
class ScopedScreen {
public:
    ScopedScreen(int width, int height, float picture_shape);
    ~ScopedScreen();

private:
    ScreenRecord screen_;
    TerrainCamera camera_;
    float aspect_scale_;
};
