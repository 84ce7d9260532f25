// program/statics.cpp
#include "program/statics.h"

#include <cstdlib>

#include "netgame/net_game.h"
#include "netgame/online/service.h"
#include "platform/instance.h"
#include "server/administration/reports.h"
#include "session/position_history.h"
#include "session/team_spawn.h"

namespace {

// A release may come after shutdown has emptied the object already.
struct StaticObject {
    void (*construct)();
    void (*release)();
};

// They also end the recording and the connection of a game that dies of a fatal error.
constexpr StaticObject kStaticObjects[] = {
    {nullptr, pl_ReleaseInstance}, {nullptr, net_Shutdown},          {nullptr, vhu_Disconnect},
    {nullptr, trackrec_Close},     {nullptr, met_ReportServerTimes}, {spawn_Clear, spawn_Clear},
};

}  // namespace

void sys_ConstructStatics() {
    for (const StaticObject& object : kStaticObjects) {
        if (object.construct != nullptr) object.construct();
        if (object.release != nullptr) std::atexit(object.release);
    }
}
