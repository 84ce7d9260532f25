// Included in a pass with a vertex shader: the constants that vs_fog.fxh and vs_light.fxh read.

VertexShaderConstant[0] = <MatViewProj>;  // to c3
VertexShaderConstant[4] = <CameraPos>;
VertexShaderConstant[5] = {<FogStart>, <FogRangeRecip>, <AlphaGenValue>, <FogDensity>};
VertexShaderConstant[6] = {0, 1, -1.442695};  // the last makes a power of 2 of e to the minus x
VertexShaderConstant[7] = <DirLightVector>;
VertexShaderConstant[8] = <DirLightColor>;
VertexShaderConstant[9] = <AmbientColor>;
VertexShaderConstant[10] = <HemiSkyColor>;
