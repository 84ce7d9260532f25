// Skinned models with relief and shine, like relief.fx.

#include "scene.fxh"
#include "shading.fxh"
#include "skin_bones.fxh"

string EffectInfo <
    string EffectTag = "SKIN_RELIEF_OP";
    string EffectName = "Skinned, relief and shine, opaque";
>;

#include "relief.fxh"

// Up to four bones to a vertex; the last weight is what the others leave of 1.
Seen Bend(float4 place : POSITION, float3 weights : BLENDWEIGHT, float4 bones : BLENDINDICES, float3 normal : NORMAL,
          float2 uv : TEXCOORD0, float3 tangent : TANGENT, float3 binormal : BINORMAL) {
    int4 bone = D3DCOLORtoUBYTE4(bones);
    float4x3 there = SkinWorldMatrixArray[bone.x] * weights.x + SkinWorldMatrixArray[bone.y] * weights.y +
                     SkinWorldMatrixArray[bone.z] * weights.z +
                     SkinWorldMatrixArray[bone.w] * (1 - weights.x - weights.y - weights.z);
    return See(place, there, normal, tangent, binormal, uv);
}

technique Relief < int ttype = 0; bool usevs = true; bool useps = true; > {
    pass < bool light_plv = true; > {
        #include "pass.fxh"
        FogEnable = true;
        VertexShader = compile vs_2_0 Bend();
        PixelShader = compile ps_2_0 Shade();
    }
}

// For players who have switched shaders off.
#include "skin_plain.fxh"
#include "skin_others.fxh"
