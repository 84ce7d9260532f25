// code/classes/movers.h
//
// The move routines of things that do little: they stick to what carries them, make the sound of the hour, or wait
// for their wreck to fall in.
#pragma once

struct DCB;

// Moves and turns the object as its `parent` has moved and turned in this tick. False when that left it where it was,
// and for an item with "physics".
bool dcb_FollowLink(DCB& object);

// The same as a move routine.
void move_FollowLink(DCB& object);

// "genx": follows its parent, and falls when that is destroyed.
void move_Generic(DCB& object);

// "envs": keeps up the loop of the phase of the day.
void move_Ambient(DCB& object);

// "upfx": a building's wreck goes up in a blast once it has fallen in.
void move_StagedDestruction(DCB& object);

// "door": its model is drawn, and collided with, as a door, whatever tag it has.
void move_Door(DCB& object);

// "ele0": rises by up to 8 m while a soldier stands on it, and sinks back when he has left.
void move_Lift(DCB& platform);
