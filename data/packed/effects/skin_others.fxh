// Included at the end of every effect for skinned models: the techniques beside the normal one.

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
