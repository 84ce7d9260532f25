// hud/marks/world_symbols.h
//
// Symbols that stand over places of the world: a stalk, a shape on it, and up to three labels.
#pragma once

#include <string_view>

#include "core/types.h"

enum class SymbolShape {
    kRing,
    kTriangleUp,    // an outline
    kTriangleDown,  // filled
    kChevrons,      // through which a light runs down
    kSquare,
    kHelicopter,  // these three are logos in a ring, smaller with the distance
    kCar,
    kBoat,
    kAttack,
    kDefend,
};

struct WorldSymbol {
    SymbolShape shape = SymbolShape::kRing;
    float size = 1;
    Argb color = 0;
    Argb ring_inner = 0;
    std::string_view top = {}, middle = {};  // with a top label, the shape is sized to hold it
    std::string_view bottom = {};            // no symbol has one
};

// False when the point is not in view.
bool hud_DrawWorldSymbol(FixVec3 point, const WorldSymbol& symbol);

// Over the objective points that the player knows of, and over his side's vehicle bays.
void hud_DrawObjectiveSymbols();
void hud_DrawVehicleClassSymbols();
