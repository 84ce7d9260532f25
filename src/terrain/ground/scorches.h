// terrain/ground/scorches.h
//
// Marks that blasts, fires and wrecks leave on the ground. They are painted into its tiles, and stay for the mission.
#pragma once

#include <span>

#include "terrain/ground/tile_cache.h"

// Pictures 0 to 2 are craters; 3 has none.
inline constexpr int kCraterPictures = 3;
inline constexpr int kBurnPicture = 4;
inline constexpr int kScorchPictures = 5;

inline constexpr int kMaxScorches = 4096;  // later ones leave no mark

struct Scorch {
    int picture;
    GroundRect rect;
};

// In the world's 16.16.
struct ScorchRequest {
    int32_t x, y;
    int32_t half_width, half_height;
    int picture;
};
void polytrn_AddScorch(const ScorchRequest& scorch);

// By an ammunition's "scorch_id": 1 is a bullet's mark, 2 and 7 are craters, 8 is a burn. Others leave none.
void polytrn_AddScorchByType(int32_t x, int type, int32_t y);

// Oldest first.
std::span<const Scorch> polytrn_Scorches();
void polytrn_ClearScorches();
