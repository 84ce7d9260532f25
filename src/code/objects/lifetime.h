// code/objects/lifetime.h
//
// How objects come into a running mission, and how every object leaves it. (Those that the mission itself places are
// made by mission_CreateObject.) Whatever creates answers null when the pool is full, and has then changed nothing.
#pragma once

#include <cstdint>

#include "code/dcb.h"

struct SrvPlayer;

// Clears a slot for a new object: all zero, but without an owner and with every seat free.
void dcb_BlankRecord(DCB& object);

// A player's soldier, at one of his spawn points, and still hidden. Null also when no item fits the class.
PersonDcb* dcb_CreatePlayer(SrvPlayer& player, uint16_t avatar, int32_t char_class);

// Gives a player's soldier the uniform of his class and of the mission's country.
void dcb_DressForClass(PersonDcb& soldier);

// A copy of the DCB part, or of a whole person, in the pool for its item's type, with a copy of the placement record.
// The source may be any record, such as a round; its AI, effect, light, shadow, face, seats and load are not copied.
// Null also for a marker, and when no placement record is left.
DCB* dcb_Clone(const DCB& object);

// The same over a record that is taken already, which keeps its own placement record and animation.
void dcb_CopyCommonPart(const DCB& source, DCB& copy);

// Copies of whole prepared records.
VehicleDcb* dcb_CopyItemTemplate(const VehicleDcb& prepared);
PersonDcb* dcb_CopyOrganicTemplate(const PersonDcb& prepared);

// Lets go of all that it holds, cuts every link to it, and frees its slot. The guns of its group go with it.
// Nothing for null; harmless for a free slot.
void dcb_Free(DCB* object);
