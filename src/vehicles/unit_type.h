// vehicles/unit_type.h
//
// An item's "unit_type", as far as vehicles and wrecks go by it.
#pragma once

#include "code/items/itemdef.h"

enum class UnitType : uint8_t {
    kCar = 1,
    kArmour = 2,
    kHelicopter = 3,
    kBoat = 5,
    kSmallVessel = 6,
    kMediumVessel = 7,
    kLargeVessel = 8,
    kEmplacement = 10,
    kBridge = 11,
    kLightVehicle = 12,
};

inline UnitType aiveh_UnitType(const DCB& object) { return UnitType{object.def->unit_type}; }
