// terrain/ground/scorches.cpp
#include "terrain/ground/scorches.h"

#include <cstdlib>
#include <vector>

namespace {

std::vector<Scorch> g_scorches;

constexpr int kAnyCrater = -1;

struct ScorchType {
    int id;
    int32_t half_width, half_height;
    int picture;
};

constexpr ScorchType kScorchTypes[] = {
    {1, kFixOne / 4, kFixOne / 4, kAnyCrater},
    {2, 4 * kFixOne, 4 * kFixOne, kAnyCrater},
    {7, 4 * kFixOne, 4 * kFixOne, kAnyCrater},
    {8, 12 * kFixOne, 20 * kFixOne, kBurnPicture},
};

}  // namespace

void polytrn_AddScorch(const ScorchRequest& scorch) {
    if (g_scorches.size() == kMaxScorches || scorch.picture < 0 || scorch.picture >= kScorchPictures) return;
    const GroundRect rect = {scorch.x - scorch.half_width, scorch.y - scorch.half_height, scorch.x + scorch.half_width,
                             scorch.y + scorch.half_height};
    g_scorches.push_back({scorch.picture, rect});
    polytrn_InvalidateRect(rect);
}

void polytrn_AddScorchByType(int32_t x, int type, int32_t y) {
    for (const ScorchType& known : kScorchTypes) {
        if (known.id != type) continue;
        // A matter of looks, so it takes nothing from the streams that the game's rules draw on.
        const int picture = known.picture == kAnyCrater ? std::rand() % kCraterPictures : known.picture;
        polytrn_AddScorch({x, y, known.half_width, known.half_height, picture});
    }
}

std::span<const Scorch> polytrn_Scorches() { return g_scorches; }

void polytrn_ClearScorches() { g_scorches.clear(); }
