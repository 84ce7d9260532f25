// Included by the effects for skinned models: one texture, lit per vertex by the sun, the sky, the ground and up to three
// point lights.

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
