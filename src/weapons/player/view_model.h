// weapons/player/view_model.h
//
// The local player's weapon as he sees it: a model before the camera, in his avatar's arms, or the marks of its sights.
#pragma once

#include <string>

#include "core/types.h"

// Works out LocalPlayer.weapon_matrix and weapon_loc from the camera and the gun's pose: whenever a shot or a picture
// is to come.
void player_UpdateWeaponMatrix();

// Draws the model with a projection of its own, at once. View and viewport are those that are set, and stay;
// `height_scale` is the `scale_y` of render_SetViewProj.
void player_DrawScope(float height_scale);

// The same in the shape of the screen, unless he is dead or the gun is hidden.
void player_DrawScopeIfAllowed();

// Where in the world a point of the model seems to be, which has a projection of its own. What is put there has the
// size that it would have at the model.
FixVec3 player_PlaceInView(FixVec3 point);

// Draws the marks over the screen. False when the weapon has none.
bool player_DrawSights();

// For the developers: the gun editor's line, and how far a shot at his pitch would carry without air.
std::string player_GunEditText();
std::string player_RangeText();
