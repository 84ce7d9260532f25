// terrain/view.cpp
#include "terrain/view.h"

#include "core/math/math_float.h"
#include "render/view.h"
#include "terrain/sky/env_def.h"

TerrainView polytrn_CameraView(float lod_multiplier) {
    return {.view = SceneCamera.device_view,
            .eye = math_VecToD3D(SceneCamera.position),
            .fov_degrees = SceneCamera.FovDegrees(),
            .lod_multiplier = lod_multiplier,
            .far_distance = static_cast<float>(EnvDef.fog_distance.current >> 16),
            .under_water = env_IsUnderWater(SceneCamera.position.z)};
}
