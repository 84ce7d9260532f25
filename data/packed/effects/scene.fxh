// What every model effect declares, and what the renderer puts there.
//
// Light is half-bright: a light of 0.5 shows a texture as it is, and 1 doubles it.

// Of the scene. The renderer sets these when they change, through whichever effect it is about to draw with,
// so every effect must declare all that any effect reads.

shared float4x4 MatViewProj;
shared float4x4 MatCamToWorldRot;  // camera to world
shared float4x4 MatTexClipPlane;   // from camera space to TexClip1D, whose u is 0.5 at the water's surface
shared float4 CameraPos;           // in the world
shared float FogStart = 0;         // metres
shared float FogRangeRecip = 0;    // 1 / (where the fog ends - FogStart)
shared float FogDensity = 0;       // a metre; above 0 the fog is exponential, and the two lines above do not count
shared float FloatTicks;           // seconds
shared float4 DirLightVector = {0, 1, 0, 0};  // towards the sun
shared texture TexClip1D;
shared texture TexPhongMap;
shared texture TexCubeNormalize;
shared texture TexCubeEnvironment;
shared texture TexCubeRotSpecular;

// Of each batch.

float4x4 MatWorld;
float4 DirLightColor;
float4 HemiSkyColor;               // the light from above
float4 HemiGroundColor;            // and from below
float4 AmbientColor;               // the mean of the two
texture TexDiffuse1;
texture TexDiffuse2;
float4x4 MatTexCoord1 = {1, 0, 0, 0,  0, 1, 0, 0,  0, 0, 1, 0,  0, 0, 0, 1};  // takes (u, v, 1)
float4 SelfLumColor = 1;
float AlphaGenValue = 1;           // opacity

// For techniques of type 5: the terrain's tile under the model, and the way from the world to its coordinates.

texture TexCurProj;
float4x4 TexProjMatrix1;

#if defined ANISO
#define MIN_FILTER Anisotropic
#else
#define MIN_FILTER Linear
#endif

#if defined ANISO || defined TRILINEAR
#define MIP_FILTER Linear
#else
#define MIP_FILTER Point
#endif
