// program/statics.cpp
#include "program/statics.h"

#include <cstdlib>

#include "netgame/net_game.h"
#include "platform/instance.h"
#include "session/team_spawn.h"

namespace {

// A release may come after shutdown has emptied the object already.
struct StaticObject {
    void (*construct)();
    void (*release)();
};

// The order for rooms that have no row yet: the network library's memory, random generator and sockets, the
// browser's caches and the remote administration come before the instance number; the online service's gate and
// client and the position recorder after the network context; the waveform tables last.
constexpr StaticObject kStaticObjects[] = {
    {nullptr, pl_ReleaseInstance},
    {nullptr, net_Shutdown},
    {spawn_Clear, spawn_Clear},
};

}  // namespace

void sys_ConstructStatics() {
    for (const StaticObject& object : kStaticObjects) {
        if (object.construct != nullptr) object.construct();
        if (object.release != nullptr) std::atexit(object.release);
    }
}
