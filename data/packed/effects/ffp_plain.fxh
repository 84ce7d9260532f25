// Included at the end of effects with shaders for models made of rigid parts: how they look to players who have switched
// shaders off, and the techniques beside the normal one.

#define BLEND_NONE
#define FOG_MODE 0
#define SHADOW_ALPHA 0
#define CLIP 1
#define AFTER_CLIP 2

technique Plain < int ttype = 0; bool useffplights = true; > {
    pass {
        #include "ffp_material.fxh"
    }
}

#include "ffp_others.fxh"
