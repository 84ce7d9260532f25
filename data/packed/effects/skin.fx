// Skinned models: opaque, one texture, up to four of a batch's sixteen bones to a vertex.

#include "scene.fxh"

string EffectInfo <
    string EffectTag = "SKIN_ST_OP";
    string EffectName = "Skinned, one texture, opaque";
>;

#include "skin_bones.fxh"
#include "lamps.fxh"

#include "skin_plain.fxh"
#include "skin_others.fxh"
