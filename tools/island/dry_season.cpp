// tools/island/dry_season.cpp
//
// The pictures of the expansion "The Dry Season": those of the island, with the green gone from them.
#include "tools/archive_writer.h"
#include "tools/island/island.h"

namespace {

constexpr size_t kTgaHeader = 18;

constexpr struct {
    const char* picture;
    float dryness;  // 1: as yellow as straw
} kGreenThings[] = {
    {"isle1c.tga", 1}, {"grasstuft.tga", 1}, {"bushleaf.tga", 0.8f}, {"leafmass.tga", 0.5f}, {"leafspray.tga", 0.5f}};

Argb Dried(Argb color, float dryness) {
    const Vec3 rgb = ToRgb(color);
    const float green = std::max(rgb.y - std::max(rgb.x, rgb.z), 0.0f) * dryness;
    return ToArgb(rgb + Vec3{1.5f, 0.1f, 0.1f} * green, static_cast<float>(color >> 24));
}

}  // namespace

void DryIslandOut(GameFiles& game) {
    for (const auto& [picture, dryness] : kGreenThings) {
        Bytes tga = game.packed.at(picture);
        for (size_t at = kTgaHeader; at < tga.size(); at += sizeof(Argb)) {
            Argb color;
            std::memcpy(&color, &tga[at], sizeof color);
            color = Dried(color, dryness);
            std::memcpy(&tga[at], &color, sizeof color);
        }
        game.expansions["dry"][picture] = EncodeCompressed(tga);
    }
}
