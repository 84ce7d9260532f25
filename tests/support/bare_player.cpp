// tests/support/bare_player.cpp
#include "tests/support/bare_player.h"

#include "code/weapons/weapondef.h"
#include "core/math/geometry.h"
#include "netgame/joining.h"
#include "netgame/messages/joining.h"
#include "netgame/object_records.h"

namespace {

// The counts below are in reports, so at 32 ms they come to at least 3.2 seconds between turns,
// 160 ms between shots and about 2 seconds between respawns.
constexpr uint32_t kMsBetweenReports = 32;
constexpr uint32_t kReportsBetweenTurns = 100;
constexpr uint32_t kReportsBetweenShots = 5;
constexpr uint32_t kReportsBetweenRespawns = 64;

constexpr int8_t kOwnSoldierState = 10;
constexpr int32_t kEyeHeight = 17 * kFixOne / 10;
// Splits the 16-bit round ids among the players: number 3 uses 1536 to 2047. Number 127 has the
// last block that fits, ending at 65535.
constexpr uint16_t kRoundsOfAPlayer = 512;

// Receive is static and is not told which player it serves, so Pump leaves him here. It is null
// outside Pump, and players must be pumped one after another.
BarePlayer* g_pumped = nullptr;  // whose messages are being handed over

}  // namespace

BarePlayer::BarePlayer(PlAddress host, const JoinRecord& record, uint32_t own_ip) {
    manager_.OpenSocket(std::array{PlAddress{own_ip}});
    // The record is captured by value, because the request is built when a challenge arrives, and
    // the caller's record may be a temporary that is gone by then.
    const auto request = [record](uint64_t challenge) { return net_MakeJoinRequest(record, challenge); };
    connection_ = manager_.Join(host, request, Receive);
}

void BarePlayer::Pump(uint32_t now) {
    g_pumped = this;
    manager_.SetLoading(stage_ != Stage::kPlaying);
    manager_.Pump(now);
    // The difference is unsigned, so it stays right when the clock wraps round.
    if (acts && IsPlaying() && now - reported_at_ >= kMsBetweenReports) {
        reported_at_ = now;
        Report();
        if (shoots && reports_ % kReportsBetweenShots == 0) Shoot();
        manager_.Flush(now);
    }
    g_pumped = nullptr;
}

void BarePlayer::Receive(TarnNPConnection&, uint8_t id, ByteSpan body) { g_pumped->Hear(id, body); }

void BarePlayer::Hear(uint8_t id, ByteSpan body) {
    // The remainder keeps any id inside the array; ids 128 apart share a counter.
    ++heard[id % heard.size()];
    switch (id) {
        case ServerAdmission::kId: number = tarn_ReadFields<ServerAdmission>(body).player_no; return BeginMission();
        case ServerMissionStart::kId: return BeginMission();
        // Steps that come twice or out of turn are ignored, so the world is requested once per
        // mission. ServerBeginPlay is guarded in the same way.
        case ServerMissionHeader::kId:
            if (stage_ != Stage::kMission) return;
            stage_ = Stage::kWorld;
            return Say(ClientRequestWorld{});
        case ServerObjects::kId: return LookForSoldier(body);
        case ServerBeginPlay::kId:
            if (stage_ != Stage::kWorld) return;
            stage_ = Stage::kEntering;
            return Say(ClientEnterGame{.version = kGameProtocolVersion});
        case ServerWelcome::kId: stage_ = Stage::kPlaying; return;
        case ServerEndSequence::kId: stage_ = Stage::kOver; return;
        case ServerInventory::kId: inventory = tarn_ReadFields<ServerInventory>(body); return;
        case ServerWorldState::kId:
            eye = tarn_ReadFields<ServerWorldState>(body).reference;
            if (on_state) on_state(tarn_ReadFields<ServerWorldState>(body));
            return;
    }
}

// Also runs in the middle of play, when the host starts the next mission: IsPlaying turns false
// and the reports stop until the next ServerWelcome. With loads off nothing is asked and the stage
// stays as it was.
void BarePlayer::BeginMission() {
    if (!loads) return;
    stage_ = Stage::kMission;
    soldier = kNoHandle;
    Say(ClientRequestSessionInfo{});
    Say(ClientRequestSessionSetup{});
    Say(ClientRequestMission{});
}

void BarePlayer::LookForSoldier(ByteSpan objects) {
    // Records follow one another without a count. A broken one ends the reading, but a soldier
    // found before it is kept.
    for (ByteReader in(objects); in.Left() > 0;) {
        const auto record = tarn_ReadFields<ObjectRecord>(in);
        if (!in.Ok()) return;
        if (!record.traits.flags.Has(DcbFlag::kPlayer) || record.net_id != connection_->Id()) continue;
        soldier = record.handle;
        soldier_item = record.type_id;
        eye = record.pos + FixVec3{0, 0, kEyeHeight};
    }
}

void BarePlayer::Report() {
    // Reports 1, 101, 201 and so on pick a new direction, so he has one from the very first.
    if (++reports_ % kReportsBetweenTurns == 1) yaw = static_cast<uint16_t>(random_());
    // Asked whether he is dead or not, since he does not keep track of that.
    if (reports_ % kReportsBetweenRespawns == 0) Say(ClientRespawn{.point = kSpawnAtHome});

    std::array<uint8_t, 64> body;
    BoundedWriter out(body);
    out.U16(soldier);
    out.U16(soldier_item);
    out.I8(kOwnSoldierState);
    // The lie is added to the report alone and eye stays as it was, so it does not grow from
    // report to report.
    const FixVec3 feet = eye - FixVec3{0, 0, kEyeHeight} + lie;
    TarnFieldWriter io(out);
    uint16_t parent = kNoHandle, pitch = 0;
    uint8_t status = 0, controls = walks ? static_cast<uint8_t>(Control::kMoving) : uint8_t{0};
    uint8_t flags = aims ? static_cast<uint8_t>(DcbFlag::kWeaponRaised) : 0;
    FixVec3 pos = feet;
    io(parent, pos, yaw, pitch, status, controls, flags);
    std::array<uint8_t, 3> axes = {};
    uint8_t weapon = inventory.slots.items[0].weapon;
    std::array<uint8_t, 2> timing = {60, 20};
    std::array<uint32_t, 4> targets = {};
    io(axes, weapon, timing, targets);
    Say(ClientObjectState::kId, out.Written(), ClientObjectState::kDelivery);
}

void BarePlayer::Shoot() {
    if (inventory.slots.count == 0) return;
    const ServerInventory::Slot& slot = inventory.slots.items[0];
    const WeaponDef* weapon = wpn_GetRecord(slot.weapon);
    if (!weapon) return;
    // Runs from 0 to 511 and starts at 1, so a reload follows when it reaches 16, 32 and so on,
    // and again when it wraps to 0.
    next_round_ = (next_round_ + 1) % kRoundsOfAPlayer;
    Say(ClientFireRound{.round = {.shooter = soldier,
                                  .id = static_cast<uint16_t>(number * kRoundsOfAPlayer + next_round_),
                                  .weapon_index = slot.weapon,
                                  .ammo_index = static_cast<int16_t>(weapon->round_type),
                                  .pos = eye + math_AlongYaw(yaw << 16, kFixOne / 2),
                                  .yaw = static_cast<int16_t>(yaw)}});
    if (next_round_ % 16 == 0) Say(ClientReload{.holder = soldier, .slot_number = static_cast<int16_t>(slot.number)});
}
