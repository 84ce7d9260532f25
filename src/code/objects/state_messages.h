// code/objects/state_messages.h
//
// Object states between machines. A body is a handle, an identity and a kind, and then what the object's class writes
// (code/netstream.h). A body that is too short, or names no object, is ignored.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "core/byte_reader.h"

struct DCB;

// These answer the length of the body. Nothing on a machine in the other role, for a class without a network routine,
// and when the routine fails or the room does not suffice.
std::optional<size_t> objsync_PackOwnedObject(DCB& missile, std::span<uint8_t> body, int8_t kind);  // on the host
std::optional<size_t> objsync_ClientPackObject(DCB& object, std::span<uint8_t> body, int8_t kind);

// On a client: the state of an object, which it asks the host for when it does not know it; and of a flying missile.
void objsync_ClientUnpackObject(ByteSpan body);
void objsync_ClientUnpackPending(ByteSpan body);

// On the host. `sender` is where it keeps the sending player's object; a state of any other object is ignored.
void objsync_ServerUnpackObject(DCB** sender, ByteSpan body);
