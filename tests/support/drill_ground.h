// tests/support/drill_ground.h
//
// The battlefield with soldiers who move and think.
#pragma once

#include <functional>

#include "mission/placement_rec.h"
#include "tests/support/battlefield.h"

inline constexpr double kPelvis = 0.94;  // of a sample soldier who stands

constexpr double InDegrees(int32_t angle) { return angle / (4294967296.0 / 360); }

class DrillGround : public Battlefield {
public:
    DrillGround();

    // The local player's soldier, on team 1, with his feet at that place. The test sets his `control_bits`.
    PersonDcb& PlacePlayer(FixVec3 feet, int yaw_degrees = 0) const;

    // A rifleman who sees 100 m, fires 80 m once a second without error, and stays where he is.
    PersonDcb& PlaceTrooper(FixVec3 feet, int yaw_degrees = 0, int team = 1) const;

    // A thing of the moving pool that does nothing by itself, with a solid box about its origin and these points.
    DCB& PlaceProp(FixVec3 position, Vec3 half_size, const std::vector<models::Point>& points = {},
                   ItemType type = ItemType::kVehicle) const;

    // Gives the riflemen who are placed from now on these lines of an animation map besides their own.
    void TeachRiflemen(std::string_view lines) const;

    // False when the time runs out first.
    static bool TickUntil(const std::function<bool()>& condition, int most_ticks);
};
