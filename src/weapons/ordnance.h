// weapons/ordnance.h
//
// Rounds that are more than bullets: rockets, guided missiles, shells, barrages, flares, grenades and charges; and the
// squib. A round gets its class from its ammunition's tracer item, so other rooms reach all of this through the class
// tables (code/classtables.h).
#pragma once

#include <cstdint>

struct RoundSlot;
struct SrvPlayer;

// Call at start-up, before the items are linked.
void ord_RegisterClasses();

// What a message about a missile in flight says: StateStream::kind.
enum class MissileNews : int8_t {
    kDetonate = 1,
    kTargetLost = 2,
    kNewTarget = 3,
    kPhase = 4,
    kAimPoint = 5,
    kLaunchAim = 6,
};

// On the host: those that lie about, to one who has just come.
void ord_TellOfCharges(const SrvPlayer& newcomer);

// One step of a fall through the air. It ends the round's life at the water or on the ground, and meets no objects.
void dcb_FallStep(RoundSlot& round);
