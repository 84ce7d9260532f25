// picture/scene/coronas.cpp
#include "picture/scene/coronas.h"

#include <algorithm>
#include <cmath>

#include "code/objects/object_bounds.h"
#include "core/math/math_float.h"
#include "effects/effect_draw.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "render/context.h"
#include "render/lights/light_textures.h"
#include "render/lights/lights.h"
#include "render/models/controllers.h"
#include "render/view.h"

namespace {

constexpr double kFarthestCorona = 100.0 * kFixOne;
constexpr float kCoronaBrightness = 0.0625f;
constexpr int kLayers = 3;
constexpr float kLayerShrink = 0.66f;

// A corona trembles from frame to frame, which blurs the line where it cuts a wall.
constexpr int32_t kTremble = kFixOne / 128;
constexpr FixVec3 kTrembles[] = {{kTremble, 0, 0}, {-kTremble, 0, 0}, {0, kTremble, 0}, {0, -kTremble, 0}};

class SquareBatch {
public:
    void Add(Vec3 centre, Vec3 right, Vec3 up, Argb color) {
        if (count_ == vertices_.size()) Draw();
        constexpr float kCorners[][2] = {{0, 0}, {1, 0}, {0, 1}, {1, 0}, {1, 1}, {0, 1}};
        for (const auto& [u, v] : kCorners)
            vertices_[count_++] = {centre + right * (2 * u - 1) + up * (1 - 2 * v), color, 0, u, v, 0.5f, 0.5f};
    }

    void Draw() {
        if (count_ > 0) c4fx_DrawPrimitives(gfx::Prim::TriangleList, std::span(vertices_).first(count_));
        count_ = 0;
    }

private:
    std::array<EffectVertex, 32 * 6> vertices_;
    size_t count_ = 0;
};

bool HasCorona(const WorldLight& light, CoronaRooms rooms) {
    if (!light.Shines() || light.flags.Has(LightFlag::kNoCorona)) return false;
    return rooms == CoronaRooms::kAll || render_IsRoomVisible(light.owner, light.owner_room);
}

FixVec3 CentreOf(const WorldLight& light) {
    const int32_t drop = light.flags.Has(LightFlag::kLowCorona) ? light.radius / 2 : 0;
    return light.position - FixVec3{0, 0, drop} + kTrembles[light_FrameCount() % std::size(kTrembles)];
}

bool IsNearAndAhead(FixVec3 centre) {
    const FixVec3 way = centre - SceneCamera.position;
    return std::trunc(std::hypot(way.x, way.y, way.z)) <= kFarthestCorona &&
           math_TransformPoint(SceneCamera.view, centre).x > SceneCamera.near_plane.distance;
}

// Squares that shrink as they step towards the camera, so that some of the glow lies before the lamp that makes it.
void AddCorona(SquareBatch& batch, const WorldLight& light, FixVec3 world_centre) {
    const float radius = math_FixToFloat(light.radius), half_width = radius / 2;
    const Vec3 color = light_CurrentColor(light) * kCoronaBrightness;
    const Vec3 step = vec_Normalize(math_VecToD3D(SceneCamera.position - world_centre)) * (radius / 10);
    Vec3 right = mtx_RotateVector(SceneCamera.camera_rotation, {half_width, 0, 0});
    Vec3 up = mtx_RotateVector(SceneCamera.camera_rotation, {0, half_width, 0});

    for (int layer = 0; layer < kLayers; ++layer) {
        const Vec3 centre = math_VecToD3D(world_centre) + step * static_cast<float>(2 * layer + 1);
        const float depth = mtx_TransformPoint(SceneCamera.device_view, centre).z;
        const Vec3 faded = color * std::clamp(depth / half_width, 0.0f, 1.0f);
        batch.Add(centre, right, up, color_FromFloatRGB(faded.x, faded.y, faded.z));
        right = right * kLayerShrink;
        up = up * kLayerShrink;
    }
}

}  // namespace

void light_DrawCoronas(CoronaRooms rooms) {
    if (light_IsSuppressed() || !LightGraphics.corona.Get()) return;
    render_SetWorldMatrix(kMat4Identity);
    GLib::SetFogMode(kFogNear + kFogBlack);
    // Were depth written, the black corners of one corona would cut a square out of the next.
    GLib::SelectMaterial(LightGraphics.corona.Get(), kMatNoDepthWrite);

    SquareBatch batch;
    for (const WorldLight& light : light_Records()) {
        if (!HasCorona(light, rooms)) continue;
        const FixVec3 centre = CentreOf(light);
        if (IsNearAndAhead(centre)) AddCorona(batch, light, centre);
    }
    batch.Draw();
    GLib::SetFogMode(kFogNear + kFogOwnColor);
}
