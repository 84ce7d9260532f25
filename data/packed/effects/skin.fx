// Skinned models: opaque, one texture, up to four of a batch's sixteen bones to a vertex, lit per vertex by the sun,
// the sky, the ground and up to three point lights.

#include "scene.fxh"

string EffectInfo <
    string EffectTag = "SKIN_ST_OP";
    string EffectName = "Skinned, one texture, opaque";
>;

float4x3 SkinWorldMatrixArray[16];  // model to world

float4 PointLightCoordArray[3];  // in the world
float4 PointLightColorArray[3];
float4 PointLightAttenArray[3];  // a light is divided by x + z * distance squared
int CurNumPointLights = 0;

// Three registers to a bone, and a little more so that no index is rounded down too far; then the lights' numbers.
#define SKIN_CONSTANTS \
    VertexShaderConstant[15] = {765.3, 0, 1, 2}; \
    VertexShaderConstant[28] = <SkinWorldMatrixArray>

vertexshader Lit = asm {
    vs_1_1
    #include "vs_skin.fxh"
    #include "vs_fog.fxh"
    #include "vs_light.fxh"

    sub     r2, c16, r0
    mov     r4, c19
    mov     r5, c22
    mov     r6.x, c15.y
    #include "vs_lamp.fxh"

    sub     r2, c17, r0
    mov     r4, c20
    mov     r5, c23
    mov     r6.x, c15.z
    #include "vs_lamp.fxh"

    sub     r2, c18, r0
    mov     r4, c21
    mov     r5, c24
    mov     r6.x, c15.w
    #include "vs_lamp.fxh"

    mov     oD0, r3
    mov     oT0, v4
};

vertexshader Unlit = asm {
    vs_1_1
    #include "vs_skin.fxh"
    m4x4    oPos, r0, c0
    mov     oT0, v4
};

vertexshader LikeTheGround = asm {
    vs_1_1
    #include "vs_skin.fxh"
    #include "vs_fog.fxh"
    #include "vs_light.fxh"
    mov     oD0, r3
    m4x4    oT0, r0, c11
};

technique Normal < int ttype = 0; bool usevs = true; > {
    pass < bool light_plv = true; > {
        #include "pass.fxh"
        #include "vs_constants.fxh"
        SKIN_CONSTANTS;
        FogEnable = true;
        VertexShaderConstant[16] = <PointLightCoordArray>;
        VertexShaderConstant[19] = <PointLightColorArray>;
        VertexShaderConstant[22] = <PointLightAttenArray>;
        VertexShaderConstant[25] = <CurNumPointLights>;
        VertexShaderConstant[26] = {1.5, 0.000001};  // the gain of point lights; their least distance, squared
        VertexShader = <Lit>;
    }
}

technique Shadow < int ttype = 1; bool usevs = true; > {
    pass {
        #include "pass.fxh"
        #include "shadow.fxh"
        #include "vs_constants.fxh"
        SKIN_CONSTANTS;
        VertexShader = <Unlit>;
    }
}

technique OpaqueShadow < int ttype = 2; bool usevs = true; > {
    pass {
        #include "pass.fxh"
        #include "shadow.fxh"
        #include "vs_constants.fxh"
        SKIN_CONSTANTS;
        VertexShader = <Unlit>;
    }
}

technique Terrain < int ttype = 5; bool usevs = true; > {
    pass < int zmode = 1; > {
        #include "pass.fxh"
        #include "ground.fxh"
        #include "vs_constants.fxh"
        SKIN_CONSTANTS;
        VertexShaderConstant[11] = <TexProjMatrix1>;
        VertexShader = <LikeTheGround>;
    }
}
