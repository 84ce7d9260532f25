// code/netstream.h
//
// An object's state on its way between machines. The message's header (handle, identity, kind) is common to all
// objects; what follows belongs to the object's class, whose network routine (NetFn in code/classtables.h) is handed
// a StateStream. It looks at `mode`, then writes to `out` or reads from `in`, and answers false for a mode that it
// does not handle. Both remember an overrun, so it checks once at the end, before it applies anything.
#pragma once

#include <cstdint>

#include "core/bounded_writer.h"
#include "core/byte_reader.h"
#include "core/types.h"

struct DCB;

inline constexpr size_t kStateHeaderBytes = 5;

enum class StateMode : int32_t {
    kHostWrites = 1,    // the state of a missile in flight
    kClientReads = 2,   // the host's state, into the local copy
    kClientWrites = 3,  // the state of the client's own object
    kHostReads = 4,     // a client's state, into the host's copy
};

struct StateStream {
    DCB& object;  // a RoundSlot for a missile in flight
    StateMode mode;
    int8_t kind;             // what the class data describes; each class has its own numbers
    ByteReader in{{}};       // the class data, when reading
    BoundedWriter out{{}};   // room for it, when writing
    FixVec3 reference = {};  // positions in a world state are relative to it

    bool Writing() const { return mode == StateMode::kHostWrites || mode == StateMode::kClientWrites; }
    bool Ok() const { return in.Ok() && out.Ok(); }
};
