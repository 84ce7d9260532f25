// Included by the effects whose shaders are functions: light and fog, as the other effects have them.

#include "lamps.fxh"

// Sky, ground and lamps. The sun comes on top.
float3 LightAt(float3 place, float3 normal) {
    float3 light = lerp(AmbientColor, HemiSkyColor, normal.y).rgb;
    for (int i = 0; i < 3; ++i) {
        float3 way = PointLightCoordArray[i].xyz - place;
        float squared = max(dot(way, way), 0.000001);
        float fall = max(PointLightAttenArray[i].x + PointLightAttenArray[i].z * squared, 1);
        float share = max(dot(way, normal), 0) * rsqrt(squared) * 1.5 / fall;
        light += PointLightColorArray[i].rgb * (i < CurNumPointLights ? share : 0);
    }
    return light;
}

// How much of the surface the fog lets through: linear fog goes by the distance, exponential fog by the depth.
float ClearnessAt(float3 place, float depth) {
    float linear_fog = 1 - (distance(place, CameraPos.xyz) - FogStart) * FogRangeRecip;
    return FogDensity > 0 ? exp(-FogDensity * max(depth, 0)) : linear_fog;
}
