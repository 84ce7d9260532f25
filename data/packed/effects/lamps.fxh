// Included by the effects that light a model by the nearest lamps themselves, in passes with `light_plv`.

float4 PointLightCoordArray[3];  // in the world
float4 PointLightColorArray[3];
float4 PointLightAttenArray[3];  // a light is divided by x + z * distance squared
int CurNumPointLights = 0;
