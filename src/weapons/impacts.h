// weapons/impacts.h
//
// What rounds and explosions do to the world. A round's hit does its damage at once. Blasts, knife strikes and medic
// kits are kill zones, which wait in a list and are applied together once a tick. Only the host takes hit points away;
// a client shows the effects.
#pragma once

#include <span>
#include <string_view>

#include "code/ammo/ammodef.h"
#include "code/dcb.h"

struct RoundQuery;
struct RoundSlot;

// Hits

// Hurts the target and tells it so. True when the round must stop there, false when it flies on.
bool rounds_ComputeDamage(DCB& target, const RoundQuery& hit, RoundSlot& round);

// What the round's weight and speed do at that spot, before the target's armour class. A body slows the round.
int32_t rounds_HitDamage(RoundSlot& round, const RoundQuery& hit, const AMMODEF& ammo, DCB& target);

// Whether the rules protect the target from this shooter, who may be null.
bool rounds_IsFriendlyHit(const DCB& target, const DCB* shooter);

// What is left of the damage to a vehicle whose riders take their share.
int32_t rounds_ReduceByRiders(DCB& vehicle, int32_t damage);

// Kill zones

struct ImpactRecord {
    Placement loc;  // its yaw is the middle of a slice
    KillZone kz_type;
    const AMMODEF* ammo;
    DCB* owner;   // may be null
    DCB* target;  // what the round struck, or null
    int16_t attacker_id;
    float radius;  // metres; 0 = the ammunition's
};

// Further ones in a tick are dropped, and so are those that are added while the list is applied.
inline constexpr int kMaxImpacts = 64;

// Only on the host.
void rounds_AddImpact(FixVec3 position, const AMMODEF& ammo, DCB* owner, int16_t attacker_id, float radius);

// On every machine.
void rounds_AddImpactAt(const Placement& loc, const AMMODEF& ammo, DCB* owner, DCB* target, int16_t attacker_id);

// One of 5 m at each user point of that name; without any, one of the item's "kz" or else the object's size.
void rounds_AddImpactAtNode(DCB& object, const AMMODEF& ammo, const GpmModel* model, std::string_view point_name,
                            int16_t attacker_id);

ImpactRecord* rounds_NewImpact();  // cleared; null when the list is full
std::span<ImpactRecord> rounds_PendingImpacts();
void rounds_ClearImpacts();

// Applies the list and empties it. Once a tick.
void rounds_ProcessImpacts();

// Its "kz_damage"; 0 on a client.
int32_t ammo_GetDamage(const AMMODEF& ammo);
