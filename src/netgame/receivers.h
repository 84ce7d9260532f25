// netgame/receivers.h
//
// Where messages arrive. Each side has a table with one row for every message that it knows; the row reads the
// message and hands it to its handler. A message without a row is dropped.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <span>

#include "tarn/connection.h"
#include "tarn/field_buffer.h"

void server_Receive(TarnNPConnection& from, uint8_t id, ByteSpan body);
void client_Receive(TarnNPConnection& from, uint8_t id, ByteSpan body);

// Either calls it first.
void net_NoteForCrashDump(const TarnNPConnection& from, uint8_t id, ByteSpan body);

// What must hold for a message to be handled. Loading pumps the network between its steps, so a handler may run while
// there is no world.
enum class Needs : uint8_t {
    kNothing,
    kMission,       // it is running
    kMissionLater,  // on the host: that, and until then the message waits
    kCompany,       // on the host: the sender has come into the mission, which may be over
    kSoldier,       // on the host: it is running, and the sender is in it with a soldier whom the others see
    kPresence,      // the same, or he only looks on, or has not chosen yet where he comes in
    kRemoteHost,    // on a client: he plays, and the world is run elsewhere. While he still loads it, the message waits
    kRemoteNow,     // the same, for what is over by then
    kObjects,       // as kRemoteHost, but while the world is sent to him it is handled at once
};

// Whether no two rows of a table have the same id: the second would never be reached.
constexpr bool net_HasOneRowEach(const auto& table, auto id_of) {
    return std::ranges::all_of(
        table, [&](const auto& row) { return std::ranges::count(table, std::invoke(id_of, row), id_of) == 1; });
}

// `Sender` is what a handler gets before the message.
template <class... Sender>
struct MessageRow {
    uint8_t id;
    Needs needs;
    TarnDelivery delivery;
    void (*handle)(Sender..., ByteSpan body);

    template <auto kHandler>
    static constexpr MessageRow For(Needs needs) {
        return Make<kHandler>(kHandler, needs);
    }

    static const MessageRow* Find(std::span<const MessageRow> table, uint8_t id) {
        const auto row = std::ranges::find(table, id, &MessageRow::id);
        return row == table.end() ? nullptr : &*row;
    }

private:
    template <auto kHandler, class M>
    static constexpr MessageRow Make(void (*)(Sender..., const M&), Needs needs) {
        return {M::kId, needs, M::kDelivery,
                [](Sender... sender, ByteSpan body) { kHandler(sender..., tarn_ReadFields<M>(body)); }};
    }
};
