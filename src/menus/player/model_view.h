// menus/player/model_view.h
//
// Models in the windows of menu pages. A menu has no level whose renderer it could use, so a page sets one up when it
// is shown, and releases it when it is left. In a running game the level's own serves.
//
//     modelview_Open(100);                       // the page is shown
//     {
//         const ModelView view(pixels, {.distance = 4});
//         view.Add(model, matrices);
//     }                                          // drawn now, and the device is the page's again
//     modelview_Close();                         // the page is left
#pragma once

#include <span>

#include "core/types.h"
#include "platform/gfx/states.h"

struct GpmModel;

// Forgets all models that are loaded. The far plane counts for everything that is drawn until the next mission.
void modelview_Open(float far_plane);
void modelview_Close();

// It stands 60 degrees round from behind the model, and looks at its middle.
inline constexpr float kModelFieldOfView = 30;

struct ModelCamera {
    float distance;                           // metres on the level
    float height = 0;                         // of the camera, ...
    float target_height = 0;                  // ... and of what it looks at
    float field_of_view = kModelFieldOfView;  // degrees, across the window
};

enum class ModelBackdrop { kPage, kDark };

class ModelView {
public:
    ModelView(const gfx::Rect& pixels, const ModelCamera& camera, ModelBackdrop backdrop);
    ~ModelView();
    ModelView(const ModelView&) = delete;
    ModelView& operator=(const ModelView&) = delete;

    // The finest level, with a matrix for each part; a single one places the whole model.
    void Add(const GpmModel& model, std::span<const Mat4> parts) const;
};

// What moves on a model that is shown by itself.
enum class ModelMotion { kNone, kWheels, kRotors };

// Turns a vehicle or a weapon slowly, seen whole, before a dark backdrop. A null model leaves that empty.
void modelview_DrawTurning(const gfx::Rect& pixels, const GpmModel* model, ModelMotion motion);
