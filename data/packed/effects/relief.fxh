// Paint with relief, that shines in the sun: the part that rigid and skinned models share.

texture TexNormal1;       // which way the surface faces, in its own frame
texture TexSpecularCtrl;  // its alpha says how much it shines

sampler2D Paint = sampler_state {
    Texture = <TexDiffuse1>; AddressU = Wrap; AddressV = Wrap;
    MinFilter = MIN_FILTER; MagFilter = Linear; MipFilter = MIP_FILTER; MaxAnisotropy = 8;
};
sampler2D Relief = sampler_state {
    Texture = <TexNormal1>; AddressU = Wrap; AddressV = Wrap;
    MinFilter = Linear; MagFilter = Linear; MipFilter = Point;
};
sampler2D Gloss = sampler_state {
    Texture = <TexSpecularCtrl>; AddressU = Wrap; AddressV = Wrap;
    MinFilter = Linear; MagFilter = Linear; MipFilter = Point;
};
sampler2D Phong = sampler_state {
    Texture = <TexPhongMap>; MinFilter = Linear; MagFilter = Linear; AddressU = Clamp; AddressV = Clamp;
};

struct Seen {
    float4 place : POSITION;
    float4 light : COLOR0;  // all but the sun's
    float clearness : FOG;
    float2 uv : TEXCOORD0;
    float3 sun : TEXCOORD1;     // the way to the sun, in the surface's frame
    float3 middle : TEXCOORD2;  // between the sun and the eye
};

// `there` is the way from the model into the world; the last three are the surface's frame.
Seen See(float4 place, float4x3 there, float3 normal, float3 tangent, float3 binormal, float2 uv) {
    float3 world = mul(place, there);
    float3x3 turn = (float3x3)there;
    float3x3 frame = {normalize(mul(tangent, turn)), normalize(mul(binormal, turn)), normalize(mul(normal, turn))};
    float3 sun = DirLightVector.xyz;

    Seen seen;
    seen.place = mul(float4(world, 1), MatViewProj);
    seen.light = float4(LightAt(world, frame[2]), AlphaGenValue);
    seen.clearness = ClearnessAt(world, seen.place.w);
    seen.uv = uv;
    seen.sun = mul(frame, sun);
    seen.middle = mul(frame, normalize(normalize(CameraPos.xyz - world) + sun));
    return seen;
}

float4 Shade(Seen seen) : COLOR {
    float3 normal = tex2D(Relief, seen.uv).rgb * 2 - 1;
    float4 paint = tex2D(Paint, seen.uv);
    float shine = tex2D(Phong, float2(dot(normal, seen.middle), 0)).g * tex2D(Gloss, seen.uv).a;
    float3 light = saturate(seen.light.rgb + DirLightColor.rgb * saturate(dot(normal, seen.sun)));
    return float4(light * paint.rgb * 2 + DirLightColor.rgb * shine, seen.light.a);
}
