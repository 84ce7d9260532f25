// tests/support/proving_ground.h
//
// A battlefield on which vehicles move. In the places of At: a slope of 15 degrees rises from x 0 to -100, the plain
// sinks into a lake 8 m deep beyond x 700, and from y -200 down it rolls in hills.
#pragma once

#include "tests/support/battlefield.h"

inline constexpr double kLakeLevel = -2;

// The directions of a driver's keys.
enum class Keys { kAhead, kAheadLeft, kLeft, kBackLeft, kBack, kBackRight, kRight, kAheadRight, kNone };

class ProvingGround : public Battlefield {
public:
    ProvingGround();
    ~ProvingGround();

    // With its wheels so far above the ground or the water.
    VehicleDcb& Park(std::string_view item, double x, double y, int yaw_degrees = 0, double above = 0) const;

    // Seats somebody at its controls whom it takes for a player. An aircraft's rotor is at full speed.
    PersonDcb& Man(VehicleDcb& vehicle) const;
    static void Hold(DCB& driver, Keys keys, FlagSet<Control> more = {});

    // In place of Park: a mission in the form of docs/missions.md, without its terrain. Its places are the map's own.
    void Start(std::string_view text, std::string_view script = "") const;

    // The world, and the mission's events and script. True as soon as the condition holds.
    static bool RunUntil(const std::function<bool()>& condition, double most_seconds);
};

// Of its lowest point when it stands level, in metres.
double HeightAboveGround(const DCB& vehicle);
double KmPerHour(const DCB& vehicle);
