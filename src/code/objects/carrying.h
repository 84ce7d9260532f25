// code/objects/carrying.h
//
// Things that soldiers pick up and carry: capture flags and loose items. A carried thing is hidden, its `holder` is the
// carrier, and his `carried` is the thing. The host announces whatever happens to it.
#pragma once

#include <cstdint>

struct DCB;

bool dcb_IsGameFlag(const DCB& object);
bool dcb_MayBeCarried(const DCB& object);  // the flags too

// How long a flag lies about before it goes home, as the host has set it.
int32_t dcb_FlagReturnTicks();

// Nothing for a thing without an item. For the plot it stays where it was taken until it is dropped, on purpose: who
// is to bring it somewhere has to put it down there.
void dcb_PickUp(DCB& thing, DCB& carrier);

// The same unless it is carried already, or this machine is a client.
void dcb_TryPickUp(DCB& thing, DCB& carrier);

// What he carries falls from where he stands. Nothing when his hands are empty.
void dcb_DropCarried(DCB& carrier);

// Puts it back where the mission had it. False when it has no placement record, or is within 2 m of there.
bool dcb_ReturnToPlacement(DCB& object);
