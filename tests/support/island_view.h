// tests/support/island_view.h
//
// The whole world as the program has it after its start: the sample game with its settings, the video system, and the
// island with its sky and sea. The game's own frame draws it, for a player who is nothing but an eye; nothing ticks.
#pragma once

#include "picture/video/video.h"
#include "platform/gfx/pictures/picture_codec.h"
#include "tests/support/glib_session.h"
#include "tests/support/object_pools.h"
#include "tests/support/test_terrain.h"

class IslandView {
public:
    // `adjust` may change GameCfg before anything is made of it. Throws when the island cannot be loaded.
    explicit IslandView(test::Drawing drawing, void (*adjust)() = nullptr);
    ~IslandView();

    // As a mission's start and end do. The constructor has loaded it.
    bool Load() const;
    void Unload() const;

    // An object of the sample game's item of that name, at rest. Its height counts from the ground, or from the sea.
    DCB& Place(std::string_view item, Placement where) const;

    // Call when all are placed: lists them, finds their rooms and lights their lamps.
    void Settle() const;

    // Stops the clock at that hour and lets the light settle.
    void SetHour(double hour) const;

    // With the AreaViewFlags of the room that the eye is in, unless others are given.
    void DrawFrame(const Placement& eye, std::optional<uint32_t> area_flags = std::nullopt) const;

    // After enough frames for the ground's tiles and the sun's glare to be as they will stay.
    gfx::Picture Look(const Placement& eye, int frames = 2) const;

    SampleGame folder;

private:
    ObjectPools pools_;
    mutable DCB eye_ = {};
};

// Degrees; a heading of 0 looks east, one of 90 north.
constexpr Placement EyeAt(double x, double y, double z, double heading, double pitch = 0, double roll = 0) {
    const auto angle = [](double degrees) {
        return static_cast<int32_t>(static_cast<int64_t>(degrees / 90 * kQuarterTurn));
    };
    return {Metres(x, y, z), angle(heading), angle(pitch), angle(roll)};
}

// Those that differ by more than a rounding.
int PixelsThatDiffer(const gfx::Picture& a, const gfx::Picture& b);
