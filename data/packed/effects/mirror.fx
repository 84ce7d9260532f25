// Rigid models that mirror the sky: metal and glass. A material says with its reflection colour how much of it.

#include "scene.fxh"
#include "shading.fxh"

string EffectInfo <
    string EffectTag = "MIRROR_OP";
    string EffectName = "Mirrors the sky, opaque";
>;

float4 ReflectColor = 0.25;

sampler2D Paint = sampler_state {
    Texture = <TexDiffuse1>; AddressU = Wrap; AddressV = Wrap;
    MinFilter = MIN_FILTER; MagFilter = Linear; MipFilter = MIP_FILTER; MaxAnisotropy = 8;
};
samplerCUBE Surroundings = sampler_state { Texture = <TexCubeEnvironment>; MinFilter = Linear; MagFilter = Linear; };

struct Seen {
    float4 place : POSITION;
    float4 light : COLOR0;
    float clearness : FOG;
    float2 uv : TEXCOORD0;
    float4 mirrored : TEXCOORD1;  // where the eye's ray goes on to, and how much of it comes back
};

Seen Stand(float4 place : POSITION, float3 normal : NORMAL, float2 uv : TEXCOORD0) {
    float3 world = mul(place, MatWorld).xyz;
    float3 way = normalize(mul(normal, (float3x3)MatWorld));
    float3 sun = DirLightColor.rgb * saturate(dot(way, DirLightVector.xyz));
    Seen seen;
    seen.place = mul(float4(world, 1), MatViewProj);
    seen.light = float4(LightAt(world, way) + sun, AlphaGenValue);
    seen.clearness = ClearnessAt(world, seen.place.w);
    seen.uv = uv;
    // What is seen aslant mirrors most; below the horizon and in the dark there is no sky to mirror.
    float3 ray = normalize(world - CameraPos.xyz);
    float3 back = reflect(ray, way);
    float slant = 1 - abs(dot(ray, way));
    float share = (0.25 + 0.75 * slant * slant) * saturate(0.6 + back.y);
    seen.mirrored = float4(back, share * saturate(2 * seen.light.g));
    return seen;
}

float4 Shade(Seen seen) : COLOR {
    float3 paint = tex2D(Paint, seen.uv).rgb * seen.light.rgb * 2;
    float3 sky = texCUBE(Surroundings, seen.mirrored.xyz).rgb * seen.mirrored.w;
    return float4(paint + sky * ReflectColor.rgb, seen.light.a);
}

technique Mirror < int ttype = 0; bool usevs = true; bool useps = true; > {
    pass < bool light_plv = true; > {
        #include "pass.fxh"
        FogEnable = true;
        VertexShader = compile vs_2_0 Stand();
        PixelShader = compile ps_2_0 Shade();
    }
}

#include "ffp_plain.fxh"
