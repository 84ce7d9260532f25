// Included at the end of every effect for models made of rigid parts: the techniques beside the normal one. The file in
// front says FOG_MODE, the shadow's alpha test as SHADOW_ALPHA, and CLIP and AFTER_CLIP: the first stage that
// ffp_material.fxh leaves free, and the one after it.

technique Shadow < int ttype = 1; > {
    pass < int amode = SHADOW_ALPHA; > {
        #include "pass.fxh"
        #include "shadow.fxh"
        WorldTransform = <MatWorld>;
    }
}

technique OpaqueShadow < int ttype = 2; > {
    pass {
        #include "pass.fxh"
        #include "shadow.fxh"
        WorldTransform = <MatWorld>;
    }
}

// One more stage takes the alpha of everything under water to 0, and the alpha test drops it.
technique Clipped < int ttype = 3; bool useffplights = true; > {
    pass < int fogmode = FOG_MODE; int amode = 2; > {
        #include "ffp_material.fxh"
        Texture[CLIP] = <TexClip1D>;
        TexCoordIndex[CLIP] = CameraSpacePosition;
        TextureTransform[CLIP] = <MatTexClipPlane>;
        TextureTransformFlags[CLIP] = Count2;
        AddressU[CLIP] = Clamp;
        AddressV[CLIP] = Clamp;
        MinFilter[CLIP] = Point;
        MagFilter[CLIP] = Point;
        MipFilter[CLIP] = None;
        ColorOp[CLIP] = SelectArg2;
        ColorArg2[CLIP] = Current;
        AlphaOp[CLIP] = Modulate;
        AlphaArg1[CLIP] = Texture;
        AlphaArg2[CLIP] = Current;
        ResultArg[CLIP] = Current;
        ColorOp[AFTER_CLIP] = Disable;
    }
}

// It leaves the depth alone, for the person himself is drawn in the same place right after.
technique Terrain < int ttype = 5; bool usevs = true; > {
    pass < int zmode = 1; > {
        #include "pass.fxh"
        #include "ground.fxh"
        #include "vs_constants.fxh"
        VertexShaderConstant[11] = <TexProjMatrix1>;
        VertexShaderConstant[15] = <MatWorld>;
        VertexShader = asm {
            vs_1_1
            dcl_position v0
            dcl_normal v1

            m4x4    r0, v0, c15
            m3x3    r1.xyz, v1, c15
            #include "vs_fog.fxh"
            #include "vs_light.fxh"
            mov     oD0, r3
            m4x4    oT0, r0, c11
        };
    }
}
