// code/weapons/placed_charges.h
//
// Satchels, claymores and vehicle mines that have come to lie somewhere. They were rounds and are objects now, among
// the moving things; their `holder` is who placed them.
#pragma once

#include "core/byte_reader.h"

struct DCB;

bool objwpn_IsPlacedCharge(const DCB& object);

// Whether a satchel lies in the mission area of that index, borders included.
bool objwpn_SatchelInBox(int area_index);

// His satchels go off with their next update.
void objwpn_DetonateSatchels(const DCB& owner);

// On the host: removes all his charges.
void objwpn_RemovePlacedCharges(const DCB& owner);

// Makes the object, a slot from dcb_Clone, what the round is. The round ends with its next step.
void objwpn_CopyObject(DCB& round, DCB& object);

// On a client: makes the charge that the host announces, out of the round that flies here if there is one. A body that
// is too short or names no slot is ignored.
inline constexpr size_t kPlacedChargeBytes = 30;
void dcb_ClientCreateFromMsg(ByteSpan body);
