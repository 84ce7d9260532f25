// code/objects/state_messages.cpp
#include "code/objects/state_messages.h"

#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/netstream.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "weapons/rounds.h"

namespace {

struct StateHeader {
    DcbHandle handle;
    uint16_t identity;
    int8_t kind;
};

NetFn RoutineOf(const DCB& object) { return object.def ? object.def->ai.net : nullptr; }

std::optional<size_t> Pack(DCB& object, StateMode mode, const StateHeader& header, std::span<uint8_t> body) {
    if (!RoutineOf(object) || body.size() < kStateHeaderBytes) return std::nullopt;
    BoundedWriter out(body);
    out.U16(header.handle);
    out.U16(header.identity);
    out.I8(header.kind);

    StateStream stream = {
        .object = object, .mode = mode, .kind = header.kind, .out = BoundedWriter(body.subspan(kStateHeaderBytes))};
    if (!RoutineOf(object)(stream) || !stream.Ok()) return std::nullopt;
    return kStateHeaderBytes + stream.out.Written().size();
}

std::optional<StateHeader> ReadHeader(ByteSpan body) {
    ByteReader in(body);
    const StateHeader header = {in.U16(), in.U16(), in.I8()};
    return in.Ok() ? std::optional(header) : std::nullopt;
}

void Unpack(DCB& object, StateMode mode, int8_t kind, ByteSpan body) {
    StateStream stream = {
        .object = object, .mode = mode, .kind = kind, .in = ByteReader(body.subspan(kStateHeaderBytes))};
    if (RoutineOf(object)) RoutineOf(object)(stream);
}

bool IsWhatTheHostMeans(const DCB& object, uint16_t type_id) {
    return object.def && object.type_index != 0 && object.def->type_id == type_id &&
           object.type_index == item_IndexById(type_id);
}

}  // namespace

std::optional<size_t> objsync_PackOwnedObject(DCB& missile, std::span<uint8_t> body, int8_t kind) {
    if (!NetGame.is_host) return std::nullopt;
    return Pack(missile, StateMode::kHostWrites,
                {dcb_GetHandle(missile.holder), static_cast<uint16_t>(missile.net_id), kind}, body);
}

std::optional<size_t> objsync_ClientPackObject(DCB& object, std::span<uint8_t> body, int8_t kind) {
    if (!NetGame.IsClient() || !object.def) return std::nullopt;
    return Pack(object, StateMode::kClientWrites,
                {dcb_GetHandle(&object), static_cast<uint16_t>(object.def->type_id), kind}, body);
}

void objsync_ClientUnpackObject(ByteSpan body) {
    const std::optional<StateHeader> header = ReadHeader(body);
    DCB* object = header && NetGame.IsClient() ? dcb_FromHandle(header->handle) : nullptr;
    if (!object) return;
    if (IsWhatTheHostMeans(*object, header->identity))
        return Unpack(*object, StateMode::kClientReads, header->kind, body);
    net_SendToHost(ClientRequestObject{.object = header->handle});
}

void objsync_ClientUnpackPending(ByteSpan body) {
    const std::optional<StateHeader> header = ReadHeader(body);
    if (!header || !NetGame.IsClient() || ammo_Defs().empty()) return;
    RoundSlot* missile = rounds_FindById(header->identity);
    if (missile && missile->think_timer > 0) Unpack(*missile, StateMode::kClientReads, header->kind, body);
}

void objsync_ServerUnpackObject(DCB** sender, ByteSpan body) {
    const std::optional<StateHeader> header = ReadHeader(body);
    DCB* object = header && NetGame.is_host ? dcb_FromHandle(header->handle) : nullptr;
    if (object && sender && *sender == object) Unpack(*object, StateMode::kHostReads, header->kind, body);
}
