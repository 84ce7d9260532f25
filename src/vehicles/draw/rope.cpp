// vehicles/draw/rope.cpp
#include "vehicles/draw/rope.h"

#include "characters/model_points.h"
#include "code/dcb.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "effects/effect_draw.h"
#include "glib/glib.h"
#include "glib/materials/material.h"
#include "render/context.h"
#include "render/view.h"
#include "session/session.h"

namespace {

constexpr float kHalfWidth = 0.05f;
constexpr Argb kHemp = 0xFF3C3428;
constexpr double kSmallSway = 3224, kLargeSway = 4224;

using RopePoints = std::array<FixVec3, kRopeSegments + 1>;

// It trails behind the nose, whips with the rotor, and wanders in slow waves that run down it.
RopePoints Hang(const DCB& helicopter, FixVec3 hook) {
    const int32_t length = aiveh_RopeSegmentLength(*helicopter.ai);
    const double t = gameTick / 64.0;
    const int32_t sin = math_Sin(helicopter.loc.yaw), cos = math_Cos(helicopter.loc.yaw);
    const int32_t whip_sin = math_Sin(gameTick << 27), whip_cos = math_Cos(gameTick << 27);
    const int32_t drift_x =
        (cos >> 10) + math_MulRot(sin >> 15, whip_sin + whip_cos) + math_MulRot(cos >> 13, whip_sin);
    const int32_t drift_y =
        (sin >> 10) + math_MulRot(cos >> 15, whip_cos - whip_sin) + math_MulRot(sin >> 13, whip_cos);

    RopePoints points;
    int32_t sway_x = 0, sway_y = 0;
    for (int i = 0; i < std::ssize(points); ++i) {
        const int32_t z = hook.z - i * length + (i > 0 ? math_Trunc(kSmallSway * std::cos(4.5 * t + i / 2)) : 0);
        if (z > helicopter.ai->rope_level) sway_x = sway_y = 0;
        points[i] = {hook.x + ((sway_x >> 8) * (length >> 7) * i >> 5),
                     hook.y + ((sway_y >> 8) * (length >> 7) * i >> 5), z};
        sway_x +=
            math_Trunc(kSmallSway * std::sin(0.41 * i + 4.1 * t) + kLargeSway * std::cos(0.31 * i + 6.1 * t)) - drift_x;
        sway_y +=
            math_Trunc(kLargeSway * std::cos(0.36 * i + 5.1 * t) + kSmallSway * std::sin(0.21 * i + 7.1 * t)) - drift_y;
    }
    return points;
}

}  // namespace

void aiveh_DrawFastRope(DCB& helicopter) {
    if (!helicopter.ai || aiveh_RopeSegmentLength(*helicopter.ai) == 0) return;
    const std::optional<Placement> hook = model_FindNode(helicopter, "attach");
    if (!hook) return;

    const RopePoints points = Hang(helicopter, hook->pos);
    std::array<EffectVertex, 2 * kRopeSegments> ribbon = {};
    for (int i = 0; i < kRopeSegments; ++i) {
        const FixVec3 across = math_Cross(math_NormalizeFixed(points[i + 1] - points[i]),
                                          math_NormalizeFixed(points[i] - SceneCamera.position));
        ribbon[2 * i] = {math_VecToD3D(points[i]) + math_VecToD3D(across) * kHalfWidth, kHemp};
        ribbon[2 * i + 1] = {math_VecToD3D(points[i]) - math_VecToD3D(across) * kHalfWidth, kHemp};
    }
    render_SetWorldMatrix(kMat4Identity);
    GLib::SetFogMode(kFogNear + kFogOwnColor);
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kMatUnlit | kMatNoCull | kMatFog);
    c4fx_DrawPrimitives(gfx::Prim::TriangleStrip, ribbon);
}
