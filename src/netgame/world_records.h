// netgame/world_records.h
//
// The records of a world state: where an object is and what it does, as its class writes it (code/netstream.h).
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "core/byte_reader.h"
#include "core/types.h"

struct DCB;

// Positions count from `reference`. Answers the record's length; 0 for an object that does not travel this way.
size_t net_PackWorldRecord(DCB& object, FixVec3 reference, std::span<uint8_t> record);

// Hands each record to its object. The host is asked for one that is not known here.
void net_TakeWorldRecords(ByteSpan records, FixVec3 reference);
