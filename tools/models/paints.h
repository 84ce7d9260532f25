// tools/models/paints.h
//
// What the sample game's models are painted with: one palette of plain colours, which share a texture and so a draw
// call, and a few patterns. The pictures themselves are painted in tools/models/textures.cpp.
#pragma once

#include <string_view>

#include "core/types.h"

namespace models {

enum class Finish {
    kLit,
    kCutOut,      // two-sided, and nothing where the picture's alpha is low
    kClear,       // lets as much through as the picture's alpha says
    kSelfLit,     // as bright by night as by day
    kStreetLamp,  // the same while missions leave this group of lamps on
    kRoomLamp,    // likewise
    kFace,        // lit; gives way to the animated face of whoever wears it
    kSkyGlow,     // added to what lies behind, as strongly as the sky asks
    kRelief,      // lit, and uneven where the picture is; what stands out shines in the sun. From near only
    kPolished,    // lit, and mirrors the sky
};

// The register by which a mission switches the lamps of that finish; empty for any other.
constexpr std::string_view SwitchOf(Finish finish) {
    return finish == Finish::kStreetLamp ? "LIGHTSWITCH0" : finish == Finish::kRoomLamp ? "LIGHTSWITCH1" : "";
}

struct Paint {
    std::string_view texture;
    Finish finish = Finish::kLit;
    float metres_per_repeat = 0;  // above 0 the picture is tiled over the shape; else the shape says where it goes
    int swatch = -1;              // a colour of the palette
    bool is_cloth = false;        // the tiles then run on over every fold

    bool IsBlended() const { return finish == Finish::kClear || finish == Finish::kSkyGlow; }
    bool SharesMaterialWith(const Paint& other) const { return texture == other.texture && finish == other.finish; }
};

inline constexpr std::string_view kPaletteTexture = "palette.tga";
inline constexpr int kPaletteColumns = 8;

inline constexpr Argb kPalette[] = {
    0x1E2022, 0x33373B, 0x5A6066, 0x9BA1A4, 0xE4E0D4, 0x2F4658, 0x48523A, 0x646B48, 0x9C8C66,
    0x3B3026, 0x6B4E32, 0xC8997A, 0x9A3324, 0xD9A436, 0x3F6272, 0xFFE9B8, 0x57503E, 0xFF2A1A,
};

// The compiler refuses a colour that is not in the palette.
consteval Paint Plain(Argb color, Finish finish = Finish::kLit) {
    int swatch = 0;
    while (kPalette[swatch] != color) ++swatch;
    return {kPaletteTexture, finish, 0, swatch};
}

inline constexpr Paint kRubber = Plain(0x1E2022);
inline constexpr Paint kGunMetal = Plain(0x33373B);
inline constexpr Paint kIron = Plain(0x5A6066);
inline constexpr Paint kSteel = Plain(0x9BA1A4);
inline constexpr Paint kWhite = Plain(0xE4E0D4);
inline constexpr Paint kGlass = Plain(0x2F4658, Finish::kPolished);
inline constexpr Paint kDarkOlive = Plain(0x48523A);
inline constexpr Paint kOlive = Plain(0x646B48);
inline constexpr Paint kKhaki = Plain(0x9C8C66);
inline constexpr Paint kLeather = Plain(0x3B3026);
inline constexpr Paint kDarkWood = Plain(0x6B4E32);
inline constexpr Paint kSkin = Plain(0xC8997A);
inline constexpr Paint kRed = Plain(0x9A3324);
inline constexpr Paint kAmber = Plain(0xD9A436);
inline constexpr Paint kSeaBlue = Plain(0x3F6272);
inline constexpr Paint kGlove = Plain(0x57503E);
inline constexpr Paint kSightDot = Plain(0xFF2A1A, Finish::kSelfLit);
inline constexpr Paint kLampLight = Plain(0xFFE9B8, Finish::kSelfLit);
inline constexpr Paint kStreetLamp = Plain(0xFFE9B8, Finish::kStreetLamp);
inline constexpr Paint kRoomLamp = Plain(0xFFE9B8, Finish::kRoomLamp);

inline constexpr Paint kWoodlandCloth = {"camowood.tga", Finish::kLit, 0.7f, -1, true};
inline constexpr Paint kSlateCloth = {"camoslate.tga", Finish::kLit, 0.7f, -1, true};
inline constexpr Paint kArmyPaint = {"armypaint.tga", Finish::kLit, 2.5f};
inline constexpr Paint kBurntPaint = {"burntpaint.tga", Finish::kLit, 2.5f};
inline constexpr Paint kSlatePaint = {"slatepaint.tga", Finish::kLit, 2.5f};
inline constexpr Paint kNavyPaint = {"navypaint.tga", Finish::kLit, 2.5f};
inline constexpr Paint kWornMetal = {"gunmetal.tga", Finish::kPolished, 0.16f};
inline constexpr Paint kGloveCloth = {"gloves.tga", Finish::kLit, 0.05f};
inline constexpr Paint kRedPaint = {"redpaint.tga", Finish::kLit, 1.2f};
inline constexpr Paint kCanvas = {"canvas.tga", Finish::kLit, 2};
inline constexpr Paint kPlanks = {"planks.tga", Finish::kRelief, 1};
inline constexpr Paint kPlaster = {"plaster.tga", Finish::kLit, 3};
inline constexpr Paint kStonework = {"stonework.tga", Finish::kRelief, 1.2f};
inline constexpr Paint kConcrete = {"concrete.tga", Finish::kLit, 2.4f};
inline constexpr Paint kRoofTiles = {"rooftiles.tga", Finish::kRelief, 2};
inline constexpr Paint kMossyRock = {"mossyrock.tga", Finish::kLit, 2, -1, true};
inline constexpr Paint kBark = {"bark.tga", Finish::kLit, 0.9f};
inline constexpr Paint kLeafMass = {"leafmass.tga", Finish::kLit, 2.2f};

inline constexpr Paint kWindowPane = {"windowpane.tga", Finish::kClear, 1.5f};
inline constexpr Paint kFastBlades = {"fastblades.tga", Finish::kClear};

// Painted in tools/models/faces.cpp.
inline constexpr Paint kGuardFace = {"faceguard.tga", Finish::kFace};
inline constexpr Paint kRaiderFace = {"faceraider.tga", Finish::kFace};

inline constexpr Paint kLeafSpray = {"leafspray.tga", Finish::kCutOut};
inline constexpr Paint kPineBoughs = {"boughs.tga", Finish::kCutOut};
inline constexpr Paint kGrassBlades = {"grasstuft.tga", Finish::kCutOut};
inline constexpr Paint kBushLeaves = {"bushleaf.tga", Finish::kCutOut};

inline constexpr Paint kSunDisc = {"sundisc.tga", Finish::kSkyGlow};
inline constexpr Paint kMoonDisc = {"moondisc.tga", Finish::kSkyGlow};
inline constexpr Paint kGlare = {"sunglare.tga", Finish::kSkyGlow};
inline constexpr Paint kStarPoint = {"starpoint.tga", Finish::kSkyGlow};

}  // namespace models
