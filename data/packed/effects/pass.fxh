// Included at the top of a pass: one plain texture stage with TexDiffuse1, opaque, without fog or lighting.
// It undoes whatever was drawn before, so that the pass need only say what is special to it.
// Culling, depth writes, the depth function, the alpha test and the fog's range and colour are the renderer's.

ZEnable = true;
AlphaBlendEnable = false;
SpecularEnable = false;
FogEnable = false;
Lighting = false;
VertexShader = NULL;
PixelShader = NULL;

Texture[0] = <TexDiffuse1>;
TexCoordIndex[0] = 0;
TextureTransformFlags[0] = Disable;
AddressU[0] = Wrap;
AddressV[0] = Wrap;
MinFilter[0] = MIN_FILTER;
MagFilter[0] = Linear;
MipFilter[0] = MIP_FILTER;
MaxAnisotropy[0] = 8;

ColorOp[0] = Modulate2x;
ColorArg1[0] = Texture;
ColorArg2[0] = Diffuse;
AlphaOp[0] = Modulate;
AlphaArg1[0] = Texture;
AlphaArg2[0] = Diffuse;
ResultArg[0] = Current;
ColorOp[1] = Disable;
