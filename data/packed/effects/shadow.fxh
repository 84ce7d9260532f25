// Included in a pass after pass.fxh: black, with the texture's alpha for the alpha test.

TextureFactor = 0xFF000000;
ColorOp[0] = SelectArg1;
ColorArg1[0] = TFactor;
AlphaOp[0] = SelectArg1;
