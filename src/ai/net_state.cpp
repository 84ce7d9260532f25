// ai/net_state.cpp
#include "ai/net_state.h"

#include "ai/ai_record.h"
#include "code/dcb_pool.h"
#include "code/netstream.h"
#include "code/objects/frames.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "netgame/packed_value.h"
#include "vehicles/wreck.h"

using enum DcbFlag;

namespace {

// The host's word counts for these; the client keeps its own of the others.
constexpr FlagSet<DcbFlag> kHostsFlags = {kHidden, kHandBrakeWanted, kRigidBody, kExtraKey, kHorn};

struct VehicleState {
    DcbHandle support;
    Placement loc;  // roll and pitch of a wreck only
    FlagSet<DcbFlag> flags;
    int32_t fall_speed, speed, side_speed, heading;
    int16_t hit_points;
};

void WriteLength(BoundedWriter& out, int32_t length) { out.U16(net_PackValue16(length)); }
void WriteAngle(BoundedWriter& out, int32_t angle) { out.I16(static_cast<int16_t>((angle + 0x8000) >> 16)); }
int32_t ReadLength(ByteReader& in) { return net_UnpackValue16(in.U16()); }
int32_t ReadAngle(ByteReader& in) { return in.I16() * 0x10000; }

void Write(const DCB& vehicle, FixVec3 reference, BoundedWriter& out) {
    const DcbHandle support = dcb_GetHandle(vehicle.parent);
    const Placement at = support != kNoHandle ? dcb_WorldToLocal(vehicle.loc, vehicle.parent->loc)
                                              : Placement{vehicle.loc.pos - reference, vehicle.loc.yaw};
    out.U16(support);
    for (const int32_t length : {at.pos.x, at.pos.y, at.pos.z}) WriteLength(out, length);
    WriteAngle(out, at.yaw);
    out.U8(static_cast<uint8_t>(vehicle.flags.Bits()));
    if (vehicle.flags.Has(kHusk)) {
        WriteAngle(out, vehicle.loc.roll);
        WriteAngle(out, vehicle.loc.pitch);
        return;
    }
    WriteLength(out, vehicle.vel.z);
    out.I16(vehicle.hit_points);
    WriteLength(out, vehicle.ai->want_speed);
    WriteLength(out, vehicle.ai->ai_heading_copy);
    WriteAngle(out, vehicle.ai->goal.yaw);
}

VehicleState Read(ByteReader& in) {
    VehicleState state = {.support = in.U16(),
                          .loc = {{ReadLength(in), ReadLength(in), ReadLength(in)}, ReadAngle(in)},
                          .flags = FlagSet<DcbFlag>::FromBits(in.U8())};
    if (state.flags.Has(kHusk)) {
        state.loc.roll = ReadAngle(in);
        state.loc.pitch = ReadAngle(in);
        return state;
    }
    state.fall_speed = ReadLength(in);
    state.hit_points = in.I16();
    state.speed = ReadLength(in);
    state.side_speed = ReadLength(in);
    state.heading = ReadAngle(in);
    return state;
}

void SetNetTarget(DCB& vehicle, const VehicleState& state) {
    vehicle.net_target = state.loc.pos;
    vehicle.net_yaw = state.loc.yaw;
    vehicle.net_pitch = state.loc.pitch;
    vehicle.net_roll = state.loc.roll;
    vehicle.net_tick = 0;
    vehicle.ai->net_speed = state.speed;
    vehicle.ai->net_side = state.side_speed;
    vehicle.ai->net_heading = state.flags.Has(kHusk) ? state.loc.yaw : state.heading;
}

void Place(DCB& vehicle, const Placement& loc) {
    vehicle.prev_loc = vehicle.loc = loc;
    vehicle.mat = dcb_BuildMatrix(vehicle);
    vehicle.flags.Set(kStatic);
}

void FollowFate(DCB& vehicle, const VehicleState& state) {
    const bool dead_there = state.flags.Has(kDead);
    if (!dead_there) vehicle.vel.z = state.fall_speed;
    if (!dead_there && vehicle.flags.Has(kDead)) {
        vehicle.loc = state.loc;
        aiveh_Restore(vehicle);
    }
    if (state.flags.Has(kHusk) && vehicle.flags.Has(kHusk)) {
        Place(vehicle, state.loc);
        aiveh_CarryFire(vehicle);
    }
    if (dead_there && !vehicle.flags.Has(kDead)) {
        Place(vehicle, {state.loc.pos, state.loc.yaw, vehicle.loc.pitch, vehicle.loc.roll});
        if (vehicle.hit_points != 0) dcb_SendEventByHandle(0, dcb_GetHandle(&vehicle));
    }
    vehicle.flags.Clear(kHostsFlags);
    vehicle.flags.Set(FlagSet<DcbFlag>::FromBits(state.flags.Bits() & kHostsFlags.Bits()));
    vehicle.hit_points = dead_there ? 0 : state.hit_points;
}

void Apply(DCB& vehicle, VehicleState state, FixVec3 reference) {
    DCB* support = dcb_FromHandle(state.support);
    if (support == &vehicle) return;
    if (support && support->type_index == 0) {
        net_SendToHost(ClientRequestObject{.object = state.support});
        return;
    }

    if (support) {
        state.loc = dcb_LocalToWorld(state.loc, support->loc);
    } else {
        state.loc.pos += reference;
    }
    vehicle.parent = support;
    SetNetTarget(vehicle, state);
    FollowFate(vehicle, state);
}

}  // namespace

bool ai_NetPackVehicle(StateStream& stream) {
    if (stream.kind != kVehicleStateKind) return false;
    if (stream.mode == StateMode::kHostWrites && stream.object.ai) {
        Write(stream.object, stream.reference, stream.out);
        return stream.Ok();
    }
    if (stream.mode != StateMode::kClientReads) return false;

    const VehicleState state = Read(stream.in);
    if (stream.Ok() && stream.object.ai) Apply(stream.object, state, stream.reference);
    return stream.Ok();
}
