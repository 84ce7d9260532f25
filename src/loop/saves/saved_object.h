// loop/saves/saved_object.h
//
// A world object in a saved game, with its orders and its AI. The mission has been started anew before objects are
// restored: each is laid over what the mission has put into its slot, and becomes another object where that differs.
#pragma once

#include <array>

#include "code/dcb_pool.h"
#include "core/byte_reader.h"

inline constexpr size_t kSavedObjectBytes = 1192;

// The save classes (code/classtables.h) are given it too.
struct SavedObject {
    std::array<uint8_t, kSavedObjectBytes> bytes = {};
};

SavedObject save_WriteObject(DCB& object);

// A record may be shorter than ours; what it lacks counts as 0.
SavedObject save_ObjectOf(ByteSpan record);

// Whether it names a slot of that pool, which is not the player's, an item that may be there, and only objects that
// exist.
bool save_IsSoundObject(const SavedObject& saved, PoolId pool);

// All seats and hands are empty. Call before the first object is restored ...
void save_EmptySeats();

// ... then this for each object: what else stands in its slot goes, and takes all links to it and its guns along ...
void save_MakeRoomFor(const SavedObject& saved);

// ... and this for each. Nothing for one that was removed, or that its class has no use for ...
void save_RestoreObject(const SavedObject& saved);

// ... and these after the last: links to what is not there are cut, and those who rode something take their seats.
void save_MendLinks();
void save_TakeSeats();

// Gives the save classes their routines, once, before the items are linked.
void save_RegisterClasses();
