// effects/scars.h
//
// The marks that rounds leave on objects.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct RoundQuery;

// Breaks the pane at that position, or else leaves a hole or a scorch. Nothing for scar type 0 or without a hit.
void scar_OnHit(DCB& object, const RoundQuery* hit, FixVec3 position, int32_t scar_type);
