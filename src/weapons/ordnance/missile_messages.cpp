// weapons/ordnance/missile_messages.cpp
//
// What the host tells the other machines about a missile in flight. They fly their own copy, and obey.
#include "code/dcb_pool.h"
#include "code/netstream.h"
#include "code/objects/state_messages.h"
#include "netgame/messages/to_clients.h"
#include "netgame/net_game.h"
#include "weapons/ordnance/classes.h"
#include "weapons/rounds.h"

namespace {

constexpr size_t kLongestMessage = 128;

void Put(BoundedWriter& out, FixVec3 point) {
    for (const int32_t coordinate : {point.x, point.y, point.z}) out.I32(coordinate);
}

bool Write(BoundedWriter& out, const MissileTail& missile, MissileNews news, bool from_host) {
    switch (news) {
        case MissileNews::kDetonate:
        case MissileNews::kTargetLost: out.U8(0); return true;
        case MissileNews::kNewTarget:
            out.U16(dcb_GetHandle(missile.target));
            if (from_host) Put(out, missile.aim);
            return true;
        case MissileNews::kPhase:
            if (from_host) out.U16(dcb_GetHandle(missile.target));
            out.I32(missile.phase);
            Put(out, missile.aim);
            return true;
        case MissileNews::kAimPoint: Put(out, missile.aim); return true;
        case MissileNews::kLaunchAim: Put(out, missile.launch_aim); return true;
    }
    return false;
}

DCB* ReadTarget(ByteReader& in) {
    DCB* target = dcb_FromHandle(in.U16());
    return target && target->type_index != 0 ? target : nullptr;
}

void ObeyHost(MissileTail& missile, DCB* target) {
    missile.target = target;
    missile.missile_flags.SetIf(target, MissileFlag::kHasTarget);
    missile.lock_timer = -1;
}

bool Read(ByteReader& in, MissileTail& missile, MissileNews news) {
    switch (news) {
        case MissileNews::kDetonate: missile.missile_flags.Set(MissileFlag::kFinished); return true;
        case MissileNews::kTargetLost: ObeyHost(missile, nullptr); return true;
        case MissileNews::kNewTarget:
            ObeyHost(missile, ReadTarget(in));
            missile.aim = in.Read<FixVec3>();
            return true;
        case MissileNews::kPhase:
            missile.target = ReadTarget(in);
            missile.phase = std::min(static_cast<uint16_t>(in.I32()), kTerminalPhase);
            missile.aim = in.Read<FixVec3>();
            return true;
        case MissileNews::kAimPoint:
            ObeyHost(missile, nullptr);
            missile.aim = in.Read<FixVec3>();
            return true;
        case MissileNews::kLaunchAim: missile.launch_aim = in.Read<FixVec3>(); return true;
    }
    return false;
}

}  // namespace

bool ord_NetPackMissile(StateStream& stream) {
    RoundSlot* round = AsRound(&stream.object);
    if (!round) return false;
    const MissileNews news{stream.kind};
    if (stream.Writing())
        return Write(stream.out, round->missile, news, stream.mode == StateMode::kHostWrites) && stream.Ok();
    if (stream.mode == StateMode::kHostReads) return true;  // the host takes no client's word for a missile
    if (stream.mode != StateMode::kClientReads) return false;
    if (!NetGame.IsClient()) return true;

    MissileTail told = round->missile;
    if (!Read(stream.in, told, news) || !stream.Ok()) return false;
    round->missile = told;
    if (news == MissileNews::kDetonate) round->ammo_flags.Set(AmmoFlag::kDetonateNow);
    return true;
}

void ord_SendState(RoundSlot& round, MissileNews news) {
    if (!NetGame.IsNetworkHost()) return;
    std::array<uint8_t, kLongestMessage> body;
    if (const std::optional<size_t> size = objsync_PackOwnedObject(round, body, static_cast<int8_t>(news)))
        net_SendMessage(kToOthers, ServerPendingObjectState{{.body = std::span(body).first(*size)}});
}
