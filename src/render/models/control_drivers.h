// render/models/control_drivers.h
//
// The control registers: the values through which the game moves a model's doors, rotors, lamps and textures.
// Models and item actions name a register by its driver; the game sets it just before it draws the model.
//
//     ControlRegisters[ControlDriver("HELO_ROTOR")].value = turn;
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "core/text/strings.h"

// A driver's place in this list is the number of its register.
// clang-format off
inline constexpr std::array<std::string_view, 96> kControlDriverNames = {
    "LOD_FRAC", "LOD_FADE_IN", "LOD_FADE_OUT", "FLICKER", "SWING", "TALK", "DEATH", "NVG_FLIP", "TEAMSWING",
    "HUD_HEALTH", "HUD_MANA", "HUD_COMPASS", "WPN_TRIGGER", "WPN_HAMMER", "PARA", "PARA_O", "DOOR_00", "DOOR_01",
    "DOOR_02", "DOOR_03", "DOOR_04", "DOOR_05", "DOOR_06", "DOOR_07", "DOOR_08", "DOOR_09", "DOOR_10", "DOOR_11",
    "DOOR_12", "DOOR_13", "DOOR_14", "DOOR_15", "UPL_INTENSITY", "LIGHTSWITCH0", "LIGHTSWITCH1", "LIGHTSWITCH2",
    "LIGHTSWITCH3", "PARTICLE_ALPHA", "PARTICLE_RGB", "HELO_REAR_GEAR", "HELO_GEARDOORS", "HELO_GEAR", "HELO_GEARB",
    "HELO_BAYDOORS", "HELO_PCANOPY", "HELO_CPCANOPY", "HELO_ROTOR", "HELO_TAILROTOR", "HELO_PILOTYAW",
    "HELO_PILOTPITCH", "HELO_CPILOTYAW", "HELO_CPILOTPITCH", "HELO_GUNYAW", "HELO_GUNPITCH", "HEAT_GLOW",
    "EWEAP_GUNYAW", "EWEAP_GUNPITCH", "WEAP_SPIN", "TRACER_SCALE", "TRACER_WIDTH", "VEHICLE_WHEELS",
    "VEHICLE_STEERING", "VEHICLE_SPEED", "VEHICLE_GUNYAW", "VEHICLE_GUNPITCH", "OBJECT_DESTROY", "OBJECT_DESTROY01",
    "OBJECT_DESTROY02", "OBJECT_DESTROY03", "OBJECT_DESTROY04", "OBJECT_DESTROY05", "VEHICLE_SPECIAL1",
    "VEHICLE_SPECIAL2", "VEHICLE_TIRE00", "VEHICLE_TIRE01", "VEHICLE_TIRE02", "VEHICLE_TIRE03", "VEHICLE_TIRE04",
    "VEHICLE_TIRE05", "VEHICLE_TIRE06", "VEHICLE_TIRE07", "VEHICLE_TIRE08", "VEHICLE_TIRE09", "VEHICLE_TIRE10",
    "VEHICLE_TIRE11", "VEHICLE_TIRE12", "VEHICLE_TIRE13", "VEHICLE_WHEELS00", "VEHICLE_WHEELS01", "VEHICLE_WHEELS02",
    "VEHICLE_WHEELS03", "LFP_CAMPPERCENT", "TEX_TEAM", "TEX_CAMO1", "TEX_CAMO2", "TEX_CAMO3",
};
// clang-format on

enum class RegisterMode : int32_t { kFraction = 0, kCount = 1 };

struct ControlRegister {
    int32_t value;  // a 16.16 fraction, or a whole count
    RegisterMode mode;
};

// The register of a driver that the code names. A misspelt name does not compile.
consteval int ControlDriver(std::string_view name) {
    int index = 0;
    while (kControlDriverNames.at(index) != name) ++index;
    return index;
}

// A team's or a camouflage's number is the number of the texture frame that shows it; all else runs from 0 to 1.
inline constinit std::array<ControlRegister, 256> ControlRegisters = [] {
    std::array<ControlRegister, 256> registers = {};
    for (int number = ControlDriver("TEX_TEAM"); number <= ControlDriver("TEX_CAMO3"); ++number)
        registers[number].mode = RegisterMode::kCount;
    return registers;
}();

// The register of a driver that a file names, without regard to case. An unknown name gives 0, like "LOD_FRAC".
inline int anim_DriverByName(std::string_view name) {
    for (size_t index = 0; index < kControlDriverNames.size(); ++index) {
        if (str_EqualNoCase(kControlDriverNames[index], name)) return static_cast<int>(index);
    }
    return 0;
}
