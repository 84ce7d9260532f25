// The template of the fixed-function effects, for models made of rigid parts. The game compiles it once for each
// choice of
//     TEX_SINGLE or TEX_MULTIPLE,  SELFLUM or not,  BLEND_NONE or BLEND_ALPHA or BLEND_ADD
// and names the results FF_ST_OP to FF_MT_AD_LUM; each again with TEX_UVXFORM, as FF_ST_OP#UV and so on.

#include "scene.fxh"

string EffectInfo <
    string EffectTag = "FF";
    string EffectName = "Fixed function";
    bool EffectAlt_UV = true;
>;

#ifdef BLEND_NONE
#define BLENDS false
#else
#define BLENDS true
#endif

// What is added to the picture must fade to black, not to the fog's colour.
#ifdef BLEND_ADD
#define FOG_MODE 2
#else
#define FOG_MODE 0
#endif

// What lets more than half of the light through throws no shadow: glass, and the blur of a fast rotor.
#ifdef BLEND_ALPHA
#define SHADOW_ALPHA 1
#else
#define SHADOW_ALPHA 0
#endif

// The first stage that ffp_material.fxh leaves free, and the one after it.
#ifdef TEX_MULTIPLE
#define CLIP 2
#define AFTER_CLIP 3
#else
#define CLIP 1
#define AFTER_CLIP 2
#endif

technique Normal < int ttype = 0; bool useffplights = true; bool blending = BLENDS; > {
    pass < int fogmode = FOG_MODE; > {
        #include "ffp_material.fxh"
    }
}

#include "ffp_others.fxh"
