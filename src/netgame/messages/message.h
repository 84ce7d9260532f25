// netgame/messages/message.h
//
// What all messages of the game have in common. The two directions number theirs apart, from 1 to 127.
// Objects are named by their handles (code/dcb_pool.h), players by their numbers.
#pragma once

#include <array>
#include <cstdint>

#include "tarn/field_buffer.h"
#include "tarn/message.h"

template <uint8_t kNumber, TarnDelivery kHow = TarnDelivery::kReliable>
struct Message {
    static constexpr uint8_t kId = kNumber;
    static constexpr TarnDelivery kDelivery = kHow;
};

template <uint8_t kNumber>
struct EmptyMessage : Message<kNumber> {
    void Fields(auto&) {}
};

// Its body is written and read by another room: `ServerScriptCommand{{.body = out.Written()}}`.
template <uint8_t kNumber, TarnDelivery kHow = TarnDelivery::kReliable>
struct RawMessage : Message<kNumber, kHow> {
    ByteSpan body;
    void Fields(auto& io) { io(body); }
};

// A message's bytes.
class PackedMessage {
public:
    explicit PackedMessage(const auto& message) { tarn_WriteFields(out_, message); }
    PackedMessage(const PackedMessage&) = delete;
    PackedMessage& operator=(const PackedMessage&) = delete;

    bool Ok() const { return out_.Ok(); }
    ByteSpan Bytes() const { return out_.Written(); }

private:
    std::array<uint8_t, kTarnMaxMessage> buffer_;
    BoundedWriter out_{buffer_};
};

// A round as every machine fires it: the muzzle has the scatter already.
struct FiredRound {
    uint16_t shooter;
    uint16_t id;
    uint8_t weapon_index;  // 255: not from a weapon's slot
    int16_t ammo_index;
    uint8_t flags;  // of a Shot (netgame/weapon_messages.h)
    uint8_t mode;
    FixVec3 pos;
    int16_t yaw, pitch;  // their upper halves
    void Fields(auto& io) { io(shooter, id, weapon_index, ammo_index, flags, mode, pos, yaw, pitch); }
};

// A named place that a player shows to his squad. Its handle is that on his own machine: together with his number it
// names the waypoint everywhere.
struct PlayerWaypoint {
    uint16_t handle;
    int32_t x, y;
    FixedText<31> name;
    void Fields(auto& io) { io(handle, x, y, name); }
};

enum class ChatChannel : uint8_t {
    kAll = 1,
    kTeam = 2,
    kRedTeam = 4,  // these two come from a host without a player
    kBlueTeam = 5,
    kDebug = 8,
    kHiddenAction = 9,
    kServer = 10,
    kCrew = 11,
    kSquad = 12,
    kLocal = 13,
};

// The values are the ids of the key actions.
enum class Posture : uint16_t { kCrouch = 169, kProne = 170, kStand = 172 };

inline constexpr uint8_t kServerSender = 255;  // in place of a player's number

// Players and host must have the same. Raise it when a message, or a record in one, gets another layout or meaning.
inline constexpr uint32_t kGameProtocolVersion = 0x01060908;
