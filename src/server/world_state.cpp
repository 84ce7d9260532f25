// server/world_state.cpp
#include "server/world_state.h"

#include <algorithm>
#include <array>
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

constexpr size_t kHeadBytes = 16;
constexpr size_t kMostBytes = 4000;

constexpr int32_t kMetresForATick = 25;  // what is farther away changes less in his eyes
constexpr int32_t kTicksBetweenStates = 3;
constexpr int32_t kRestingFall = 500;

// What he aims at comes each time, however far it is, and so does all that a scope may show him. What he does not see
// comes seldom; the angle leaves him room to turn round.
constexpr int32_t kAimedAngle = math_Degrees(5), kScopeAngle = math_Degrees(20);
constexpr int32_t kSeenAngle = math_Degrees(55);
constexpr int32_t kNearMetres = 3;
constexpr int32_t kUnseenFactor = 4;

// What must not wait may fill the packet, but for as much as the rest needs, up to this.
constexpr int32_t kMustNotWait = 10'000;
constexpr size_t kShareOfTheRest = 500;

struct Viewer {
    const DCB* soldier = nullptr;
    FixVec3 eye = {};
    bool looks_ahead = false;  // on his feet; the others look where they like
    int32_t yaw = 0;
    int32_t aimed_angle = kAimedAngle;
};

struct Candidate {
    const DCB* object;
    size_t place;
    int32_t overdue;  // per cent of the time between two words of it; or kMustNotWait and how long he has waited

    bool MustNotWait() const { return overdue >= kMustNotWait; }
};

// What stands still has gravity's last pull in its `vel.z`.
bool IsAtRest(const DCB& object) {
    const bool moves =
        object.speed != 0 || object.vel.x != 0 || object.vel.y != 0 || math_Abs(object.vel.z) > kRestingFall;
    const bool parked = dcb_IsVehicle(object) && !object.holder && !moves;
    return parked || object.flags.Has(DcbFlag::kHidden);
}

// In ticks; 0 for what must not wait.
int32_t IntervalOf(const DCB& object, const Viewer& viewer) {
    if (IsAtRest(object)) return kLongestSilence / 2;
    const FixVec3 way = object.loc.pos - viewer.eye;
    const int32_t metres = math_Length(way) / kFixOne;
    int32_t ticks = kTicksBetweenStates + metres / kMetresForATick;
    if (viewer.looks_ahead) {
        const int32_t off = math_AngleBetween(math_Bearing(way), viewer.yaw);
        const bool is_near = metres < kNearMetres + object.bound_radius / kFixOne;
        if (off < viewer.aimed_angle) return 0;
        if (off > kSeenAngle && !is_near) ticks *= kUnseenFactor;
    }
    return std::min(ticks, kLongestSilence / 2);
}

// Below 0 when he need not hear of it yet.
int32_t OverdueOf(const DCB& object, int32_t silence, const Viewer& viewer) {
    if (&object == viewer.soldier) return INT32_MAX;
    const int32_t interval = silence < kLongestSilence ? IntervalOf(object, viewer) : 0;
    return interval == 0 ? kMustNotWait + silence : (silence - interval) * 100 / interval;
}

// In SrvPlayer::told_at.
size_t PlaceOf(const DCB& object, PoolId pool) {
    const int before = pool == PoolId::kPeople ? 0 : dcb_Pool(PoolId::kPeople).capacity;
    return static_cast<size_t>(before + dcb_PoolIndexOf(&object, pool));
}

std::vector<Candidate> ListDue(SrvPlayer& player, const Viewer& viewer) {
    player.told_at.resize(
        static_cast<size_t>(dcb_Pool(PoolId::kPeople).capacity + dcb_Pool(PoolId::kVehicles).capacity),
        gameTick - kLongestSilence);
    std::vector<Candidate> due;
    for (const PoolId pool : {PoolId::kPeople, PoolId::kVehicles}) {
        for (const DCB& object : dcb_Objects(pool)) {
            if (!object.def || !object.def->ai.net) continue;
            const size_t place = PlaceOf(object, pool);
            const auto silence = static_cast<int32_t>(gameTick - player.told_at[place]);
            const int32_t overdue = OverdueOf(object, silence, viewer);
            if (overdue >= 0) due.push_back({&object, place, overdue});
        }
    }
    std::ranges::stable_sort(due, std::ranges::greater(), &Candidate::overdue);
    return due;
}

// As many as there is room for.
void Describe(SrvPlayer& player, std::span<const Candidate> objects, FixVec3 eye, BoundedWriter& out, size_t room) {
    for (const Candidate& candidate : objects) {
        std::array<uint8_t, UINT8_MAX> record;
        const size_t size = net_PackWorldRecord(const_cast<DCB&>(*candidate.object), eye, record);
        if (size == 0) continue;
        if (out.Written().size() + size > room) break;
        out.Append(std::span(record).first(size));
        player.told_at[candidate.place] = gameTick;
    }
}

void DescribeWorld(SrvPlayer& player, const Viewer& viewer, BoundedWriter& out, size_t room) {
    const std::vector<Candidate> due = ListDue(player, viewer);
    const auto rest = std::ranges::partition_point(due, &Candidate::MustNotWait);
    std::array<uint8_t, kShareOfTheRest> records;
    BoundedWriter out_of_rest(records);
    Describe(player, {rest, due.end()}, viewer.eye, out_of_rest, std::min(room / 2, kShareOfTheRest));
    Describe(player, {due.begin(), rest}, viewer.eye, out, room - out_of_rest.Written().size());
    out.Append(out_of_rest.Written());
}

}  // namespace

void server_SendWorldState(SrvPlayer& player) {
    const uint8_t halted = Server.halted ? ServerWorldState::kWorldHalted : 0;
    const DCB* soldier = player.LiveSoldier();
    Viewer viewer = {.soldier = player.soldier};
    if (soldier) {
        viewer.eye = soldier->loc.pos + soldier->view_offset;
        viewer.looks_ahead = !soldier->controlled && !soldier->flags.HasAny({DcbFlag::kDead, DcbFlag::kHidden});
        viewer.yaw = soldier->loc.yaw;
        const bool has_optics = soldier->flags.HasAny({DcbFlag::kWeaponRaised, DcbFlag::kBinoculars});
        viewer.aimed_angle = has_optics ? kScopeAngle : kAimedAngle;
    }

    // The host's own player sees the world itself, so his message is only its head.
    std::array<uint8_t, kMostBytes> records;
    BoundedWriter out(records);
    if (const TarnUdpLink* link = player.connection->Link(); link && player.has_world) {
        const size_t longest = std::min(link->LongestUnreliable(), kMostBytes);
        if (longest > kHeadBytes) DescribeWorld(player, viewer, out, longest - kHeadBytes);
    }
    net_SendMessage(ToPlayer(player), ServerWorldState{.reference = viewer.eye,
                                                       .flags = halted,
                                                       .hits = player.hits,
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
