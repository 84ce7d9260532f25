// characters/animation/anim_map.h
//
// Animation maps (".adm") say which bone files play for each action; a layer plays from one map. A person has two
// layers: the main one poses the whole body and moves it, the upper one may take over arms and head. The game does
// not start their animations. It writes what it wants into the object and updates it once a tick:
//
//     soldier.anim_request = kAnimWalkForward;
//     const AnimMotion motion = anim_UpdateDcb(soldier);
//
// A weapon's first-person model has a layer of its own, which is started and stepped directly.
#pragma once

#include <cstdint>
#include <string_view>

#include "characters/animation/actions.h"
#include "characters/animation/bone_player.h"

struct AnimEntry;
struct AnimMap;
struct DCB;
struct GpmModel;

struct AnimLayer {
    AnimMap* map = nullptr;
    BonePlayer player;
    int32_t action = kAnimReset;       // that plays, or is being blended in
    const AnimEntry* entry = nullptr;  // its variant ...
    const BoneFile* file = nullptr;    // ... and that one's file; never null in a layer that was handed out
    int32_t last_height = 0;           // AnimMotion::h of the tick before; 0 = none

    bool operator==(const AnimLayer&) const = default;
};

// What the main layer does to the body in one tick, 16.16.
struct AnimMotion {
    int32_t x = 0, y = 0, z = 0;  // forward, left and up
    int32_t h = 0;                // height of the pelvis over the feet
    int32_t p = 0;                // height of the eye over the feet
    FlagSet<AnimMarker> markers = {};
};

// Maps. They last, with their files and layers, from the start of a mission to its end.

// When the maps are up already it restarts every layer.
void animmap_Init();

// Objects and weapons must not use their layers afterwards; detaching them is still harmless.
void animmap_Shutdown();

// The map of that name, whatever its extension, or else "default.adm". It is read once. Null when the maps are down,
// the name is empty, or the file is missing or gives nothing to play.
AnimMap* animmap_Load(std::string_view name, uint32_t seed);

// A new layer that plays the map's "reset".
AnimLayer* animmap_AddLayer(AnimMap& map);

// Makes the model's levels draw, and its parts collide, by the bones. The model may be null.
void modelgpm_BindRenderHooks(GpmModel* model);

// The layers of an object

// Gives it two layers of the map, in place of any that it has.
void anim_AttachToDcb(DCB& object, AnimMap& map);
void anim_DetachFromDcb(DCB& object);

// All that a new person needs: loads the map that his item names, binds the item's models, and attaches him unless he
// has layers. False when he is left without.
bool anim_SetUpFromItem(DCB& person);

// For a copy of an object, whose pointers are still the original's: gives it layers of its own in the same state.
void anim_UnshareLayers(DCB& copy);

// One tick of both layers. Without a main layer the motion is all zero.
AnimMotion anim_UpdateDcb(DCB& object);

// Whether the map gives the action files of its own, in place of those of "reset". Both take any id.
bool anim_HasAction(const AnimLayer& layer, int32_t action);
bool anim_HasAction(const DCB& object, int32_t action);

// A layer by itself

// The action's length, and 1 more; 0 for "reset" and for a still pose. It moves on to the next variant, as a start
// does.
int32_t anim_ActionTicks(AnimLayer& layer, int32_t action);

void anim_StartSlot(AnimLayer& layer, int32_t action);  // at once, without a blend; "reset" is not started
void anim_RestartLayer(AnimLayer& layer);               // at the start of "reset"
void anim_StepLayer(AnimLayer& layer);                  // one tick
