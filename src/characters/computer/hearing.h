// characters/computer/hearing.h
//
// What computer soldiers hear of a fight that they don't see.
#pragma once

#include "core/types.h"

struct DCB;

// Those who stand within sixty metres turn towards the noise, and whoever hears it is on the alert for a while.
// Call on every machine for each shot and blast; only the host's soldiers have ears. `maker` may be null.
void trooper_HearNoise(FixVec3 place, const DCB* maker);
