// Included in a pass after pass.fxh: the terrain's tile in place of the model's own texture.
// The vertex shader supplies the coordinates.

FogEnable = true;
Texture[0] = <TexCurProj>;
AddressU[0] = Clamp;
AddressV[0] = Clamp;
AlphaOp[0] = SelectArg2;
