// server/object_changes.cpp
#include "server/object_changes.h"

#include <array>
#include <utility>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "session/session.h"

namespace {

constexpr int kTicksBetweenLooks = 16;

struct Told {
    uint32_t tick;   // of the last look
    int type_index;  // what was in the slot then
    ObjectTraits traits;
};
std::array<std::vector<Told>, 3> g_told;  // by pool and slot

template <class Trait>
bool IsSame(const Trait& a, const Trait& b) {
    return a == b;
}
template <size_t N>
bool IsSame(const FixedText<N>& a, const FixedText<N>& b) {
    return a.view() == b.view();
}

uint16_t Differences(ObjectTraits& a, ObjectTraits& b) {
    const auto compare = [&]<size_t... kPart>(std::index_sequence<kPart...>) {
        return ((!IsSame(std::get<kPart>(a.Parts()), std::get<kPart>(b.Parts())) << kPart) | ...);
    };
    return static_cast<uint16_t>(compare(std::make_index_sequence<kObjectTraits>()));
}

// Ticks start anew with the mission.
bool IsKnown(const Told& told, const DCB& object) {
    return told.type_index == object.type_index && gameTick - told.tick <= kTicksBetweenLooks;
}

void Look(const DCB& object, Told& told) {
    // What has just come may have changed since it was announced.
    if (!IsKnown(told, object)) told.traits = {};
    ChangedTraits changed = {.traits = net_LastingTraits(object)};
    changed.which = Differences(told.traits, changed.traits);
    told = {gameTick, object.type_index, changed.traits};
    if (changed.which == 0) return;
    net_SendMessage(kToOthers, ServerObjectChange{.object = dcb_GetHandle(&object),
                                                  .type_id = static_cast<uint16_t>(object.def->type_id),
                                                  .changed = changed});
}

}  // namespace

void server_TellObjectChanges() {
    if (!NetGame.IsNetworkHost()) return;
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles, PoolId::kStatics}) {
        std::vector<Told>& told = g_told[static_cast<size_t>(pool)];
        told.resize(dcb_Pool(pool).capacity);
        for (int slot = gameTick % kTicksBetweenLooks; slot < dcb_Pool(pool).used; slot += kTicksBetweenLooks) {
            const DCB& object = *dcb_Pool(pool).Slot(slot);
            if (object.type_index != 0 && object.def) Look(object, told[slot]);
        }
    }
}
