// server/world_state.cpp
#include "server/world_state.h"

#include <algorithm>
#include <array>
#include <utility>
#include <vector>

#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/netstream.h"
#include "core/math/geometry.h"
#include "netgame/messages/to_clients.h"
#include "netgame/world_records.h"
#include "server/host.h"
#include "server/players.h"
#include "session/session.h"
#include "tarn/connection.h"
#include "tarn/udp_link.h"

namespace {

constexpr size_t kHeadBytes = 15;
constexpr size_t kMostBytes = 4000;

// Nobody is left without word for longer than this, or his machine would freeze what it has not heard of.
constexpr int32_t kLongestSilence = 124;
constexpr int32_t kMetresForATick = 25;  // what is farther away changes less in his eyes
constexpr int32_t kTicksBetweenStates = 3;
constexpr int32_t kRestingFall = 500;

struct Candidate {
    const DCB* object;
    size_t place;
    int32_t overdue;  // ticks
};

// What stands still has gravity's last pull in its `vel.z`.
bool IsAtRest(const DCB& object) {
    const bool moves =
        object.speed != 0 || object.vel.x != 0 || object.vel.y != 0 || math_Abs(object.vel.z) > kRestingFall;
    const bool parked = dcb_IsVehicle(object) && !object.holder && !moves;
    return parked || object.flags.Has(DcbFlag::kHidden);
}

int32_t IntervalOf(const DCB& object, FixVec3 eye) {
    if (IsAtRest(object)) return kLongestSilence / 2;
    const int32_t metres = math_Length(object.loc.pos - eye) / kFixOne;
    return std::min(kTicksBetweenStates + metres / kMetresForATick, kLongestSilence / 2);
}

// In SrvPlayer::told_at.
size_t PlaceOf(const DCB& object, PoolId pool) {
    const int before = pool == PoolId::kPeople ? 0 : dcb_Pool(PoolId::kPeople).capacity;
    return static_cast<size_t>(before + dcb_PoolIndexOf(&object, pool));
}

std::vector<Candidate> ListDue(SrvPlayer& player, FixVec3 eye) {
    player.told_at.resize(
        static_cast<size_t>(dcb_Pool(PoolId::kPeople).capacity + dcb_Pool(PoolId::kVehicles).capacity),
        gameTick - kLongestSilence);
    std::vector<Candidate> due;
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (!object.def || !object.def->ai.net) continue;
            const size_t place = PlaceOf(object, pool);
            const auto silence = static_cast<int32_t>(gameTick - player.told_at[place]);
            const int32_t overdue = silence - (&object == player.soldier ? 0 : IntervalOf(object, eye));
            if (overdue >= 0) due.push_back({&object, place, overdue});
        }
    }
    std::ranges::stable_sort(due, std::ranges::greater(), &Candidate::overdue);
    const auto own = std::ranges::find(due, player.soldier, &Candidate::object);
    if (own != due.end()) std::rotate(due.begin(), own, own + 1);
    return due;
}

// The host's own player sees the world itself, so his message is only its head.
void Describe(SrvPlayer& player, FixVec3 eye, BoundedWriter& out, size_t room) {
    for (const Candidate& candidate : ListDue(player, eye)) {
        std::array<uint8_t, UINT8_MAX> record;
        const size_t size = net_PackWorldRecord(const_cast<DCB&>(*candidate.object), eye, record);
        if (size == 0) continue;
        if (out.Written().size() + size > room) break;
        out.Append(std::span(record).first(size));
        player.told_at[candidate.place] = gameTick;
    }
}

}  // namespace

void server_SendWorldState(SrvPlayer& player) {
    const uint8_t halted = Server.halted ? ServerWorldState::kWorldHalted : 0;
    const uint8_t hit = std::exchange(player.hit_confirmed, false) ? ServerWorldState::kHitConfirmed : 0;
    const DCB* soldier = player.LiveSoldier();
    const FixVec3 eye = soldier ? soldier->loc.pos + soldier->view_offset : FixVec3{};

    std::array<uint8_t, kMostBytes> records;
    BoundedWriter out(records);
    if (const TarnUdpLink* link = player.connection->Link(); link && player.has_world) {
        const size_t longest = std::min(link->LongestUnreliable(), kMostBytes);
        if (longest > kHeadBytes) Describe(player, eye, out, longest - kHeadBytes);
    }
    net_SendMessage(ToPlayer(player), ServerWorldState{.reference = eye,
                                                       .flags = static_cast<uint8_t>(halted | hit),
                                                       .hit_points = soldier ? soldier->hit_points : int16_t{0},
                                                       .records = out.Written()});
}

void server_HurryState(const DCB& object) {
    const PoolId pool = AsPerson(&object) ? PoolId::kPeople : PoolId::kVehicles;
    if (!dcb_Pool(pool).Holds(&object)) return;
    for (SrvPlayer* player : server_Players()) {
        const size_t place = PlaceOf(object, pool);
        if (place < player->told_at.size()) player->told_at[place] = gameTick - kLongestSilence;
    }
}
