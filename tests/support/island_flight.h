// tests/support/island_flight.h
//
// The whole world as the program has it after its start: the sample game with its settings, the video system, and the
// island with its sky, sea and scenery.
#pragma once

#include "platform/gfx/pictures/picture_codec.h"
#include "render/video/video.h"
#include "tests/support/glib_session.h"
#include "tests/support/object_pools.h"
#include "tests/support/test_terrain.h"

class IslandFlight {
public:
    // `adjust` may change GameCfg before anything is made of it. Throws when the island cannot be loaded.
    explicit IslandFlight(test::Drawing drawing, void (*adjust)() = nullptr);
    ~IslandFlight();

    // Stops the clock at that hour and lets the light and the lamps settle.
    void SetHour(double hour) const;

    void DrawFrame(const Placement& eye) const;

    // After enough frames for the ground's tiles and the sun's glare to be as they will stay.
    gfx::Picture Look(const Placement& eye, int frames = 2) const;

    SampleGame folder;

private:
    ObjectPools pools_;
};

// Degrees; a heading of 0 looks east, one of 90 north.
constexpr Placement EyeAt(double x, double y, double z, double heading, double pitch = 0, double roll = 0) {
    const auto angle = [](double degrees) {
        return static_cast<int32_t>(static_cast<int64_t>(degrees / 90 * kQuarterTurn));
    };
    return {Metres(x, y, z), angle(heading), angle(pitch), angle(roll)};
}
