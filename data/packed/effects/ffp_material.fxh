// Included by _ffp.fx, in the passes that draw the material itself.

#include "pass.fxh"

WorldTransform = <MatWorld>;
FogEnable = true;

Lighting = true;
DiffuseMaterialSource = Material;
AmbientMaterialSource = Material;
EmissiveMaterialSource = Material;
MaterialAmbient = 0;
#ifdef SELFLUM
// No light reaches it. Its colour is not half-bright: white shows the texture as it is.
MaterialDiffuse = {0, 0, 0, <AlphaGenValue>};
MaterialEmissive = <SelfLumColor>;
ColorOp[0] = Modulate;
#else
// The renderer's device lights add the sun, and what sky and ground differ from their mean.
MaterialDiffuse = {1, 1, 1, <AlphaGenValue>};
MaterialEmissive = <AmbientColor>;
#endif

#ifdef TEX_UVXFORM
TextureTransform[0] = <MatTexCoord1>;
TextureTransformFlags[0] = Count2;
#endif

#ifdef TEX_MULTIPLE
// A detail or light map on the second coordinate set; mid-grey changes nothing.
Texture[1] = <TexDiffuse2>;
TexCoordIndex[1] = 1;
TextureTransformFlags[1] = Disable;
AddressU[1] = Wrap;
AddressV[1] = Wrap;
MinFilter[1] = MIN_FILTER;
MagFilter[1] = Linear;
MipFilter[1] = MIP_FILTER;
MaxAnisotropy[1] = 8;
ColorOp[1] = Modulate2x;
ColorArg1[1] = Texture;
ColorArg2[1] = Current;
AlphaOp[1] = SelectArg2;
AlphaArg2[1] = Current;
ResultArg[1] = Current;
ColorOp[2] = Disable;
#endif

#ifndef BLEND_NONE
AlphaBlendEnable = true;
SrcBlend = SrcAlpha;
#ifdef BLEND_ADD
DestBlend = One;
#else
DestBlend = InvSrcAlpha;
#endif
#endif
