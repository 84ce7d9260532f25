// code/objects/object_bounds.h
//
// What the visibility tests want to know of an object beforehand: the sphere round it, and whether it can be looked
// into.
#pragma once

struct DCB;

// Fills `sphere_centre` and `sphere_radius` from the box of its model's hull. Without a model they stay as they are.
void render_CalcObjectSphere(DCB& object);

// Sets `exterior_portal` of the static hull objects whose models have occluders: whether a door or a window of theirs
// opens to the outside. Call at the start of a mission, once the portals are paired.
void render_FlagOccluderKinds();

// In this frame. Only static things have rooms that can be out of sight.
bool render_IsRoomVisible(const DCB* object, int room);
