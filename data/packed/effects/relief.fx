// Rigid models with relief and shine. A material gives it a picture, a normal map and a map of what shines.

#include "scene.fxh"
#include "shading.fxh"

string EffectInfo <
    string EffectTag = "RELIEF_OP";
    string EffectName = "Relief and shine, opaque";
>;

#include "relief.fxh"

Seen Stand(float4 place : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0, float3 tangent : TANGENT,
           float3 binormal : BINORMAL) {
    return See(place, (float4x3)MatWorld, normal, tangent, binormal, uv);
}

technique Relief < int ttype = 0; bool usevs = true; bool useps = true; > {
    pass < bool light_plv = true; > {
        #include "pass.fxh"
        FogEnable = true;
        VertexShader = compile vs_2_0 Stand();
        PixelShader = compile ps_2_0 Shade();
    }
}

#include "ffp_plain.fxh"
