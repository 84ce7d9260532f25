// hud/textures.cpp
#include "hud/textures.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "code/items/itemdef.h"
#include "code/weapons/weapondef.h"
#include "core/files/file.h"
#include "core/math/math_float.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "glib/images/image_import.h"
#include "glib/materials/material.h"
#include "glib/textures/texture.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "settings/game_cfg.h"

namespace {

// Fills and empties the pictures of the head-up display: the set in HudPictures, the map icons,
// and the vehicle pictures in the item definitions. LoadPicture reads marks off the file name, has
// ReadPicture decode the file and hud_TextureOf make the texture, then adds a material.
// hud_LoadTextures clears the set before it fills it again. hud_ForgetTextures also clears the
// pictures kept in items and weapons, which hud_FreeImages does not reach.
constexpr uint32_t kTextureFlags = kTexNoEffect | kTexOneLevel;
constexpr uint32_t kMaskMaterial = kMatColorDoubleDiffuse | kMatAlphaTextureDiffuse | kMatBlendAlpha;
constexpr uint32_t kPanelMaterial = kMatNoDepth | kMatColorTextureDiffuse | kMatAlphaTexture | kMatBlendAlpha;
constexpr bool kInColor = false, kAlphaOnly = true;

// These addresses stay good through hud_FreeImages, which assigns an empty set to the same
// HudPictures.
const std::pair<const char*, HudTexture*> kFixedPictures[] = {
    {"rockpip.tga", &HudPictures.rocket_pip},
    {"turrpip.tga", &HudPictures.turret_pip},
    {"comlck2x.tga", &HudPictures.friendly_lock_bracket},
    {"comalck2.tga", &HudPictures.lock_bracket},
    {"compring.tga", &HudPictures.compass_ring},
    {"dmgslice.tga", &HudPictures.hit_slice},
    {"dmgslc_n.tga", &HudPictures.narrow_hit_slice},
    {"H_flag.tga", &HudPictures.carried_flag},
    {"H_docmnt.tga", &HudPictures.carried_document},
    {"LogoHelo.tga", &HudPictures.helicopter_logo},
    {"LogoHumm.tga", &HudPictures.car_logo},
    {"LogoBoat.tga", &HudPictures.boat_logo},
    {"lfp_alf.tga", &HudPictures.attack_emblem},
    {"lfp_dlf.tga", &HudPictures.defend_emblem},
    {"dirguide.tga", &HudPictures.direction_guide},
};

// Serves both ways: hud_LoadTextures fills these holders and hud_FreeImages destroys what they
// hold, so an image added here is also let go.
const struct {
    const char* file;
    GHeld<GImage>* image;
    GImageFlags flags;
} kImages[] = {
    {"TSDicon.tga", &HudMapIcons, {kMatTintedBlended, kTexNoEffect}},
    {"IM_LFP.tga", &HudPictures.blue_panel, {kPanelMaterial, kTexNoEffect}},
    {"R_LFP.tga", &HudPictures.red_panel, {kPanelMaterial, kTexNoEffect}},
    {"N_LFP.tga", &HudPictures.neutral_panel, {kPanelMaterial, kTexNoEffect}},
    {"BNumbers.tga", &HudPictures.range_digits, {kMatNoDepth | kMatColorTexture | kMatBlendAdd, kTexNoEffect}},
};

// A PCX is white, with its blue as alpha. The name is in capitals.
bool ReadPicture(PffImage& picture, const std::string& file) {
    if (file.find(".TGA") != std::string::npos) return ImportTGAFromPff32(picture, file) == ImportResult::kOk;
    if (file.find(".PCX") == std::string::npos || ImportPCXFromPff32(picture, file) != ImportResult::kOk) return false;
    // The lowest byte moves to the top: 0xFF336680 becomes 0x80FFFFFF.
    for (uint32_t& pixel : picture.pixels) pixel = pixel << 24 | 0xFFFFFF;
    return true;
}

HudTexture hud_TextureOf(const PffImage& picture, const std::string& file, bool alpha_only) {
    const std::span<const uint32_t> pixels(picture.pixels.data(), picture.pixels.size());
    const auto create = [&](GPixelBytes bytes, GFormatIndex format) {
        return GLib::CreateTextureFromMemory(file, bytes, format, picture.width, picture.height, kTextureFlags);
    };
    GTex2D* texture = nullptr;
    if (alpha_only) {
        std::vector<uint8_t> alphas(pixels.size());
        std::ranges::transform(pixels, alphas.begin(), [](uint32_t pixel) { return pixel >> 24; });
        texture = create(alphas, GFormatIndex::Alpha8);
    }
    // When the 8-bit texture was not wanted or could not be made, the full ARGB pixels are used.
    // The material stays null, for LoadPicture to add.
    return {texture ? texture : create(pixels, GFormatIndex::Argb), nullptr, picture.width, picture.height};
}

bool CutAt(std::string& name, std::string_view mark) {
    const size_t at = name.find(mark);
    if (at != std::string::npos) name.resize(at);
    return at != std::string::npos;
}

// The picture in cells, of which those that show anything are joined into larger areas.
std::vector<gfx::Rect> ShownParts(const PffImage& picture) {
    constexpr int kCell = 32;

    // A texel shows in the pixels of its neighbours too.
    const auto shows = [&](int left, int top) {
        for (int y = std::max(top - 1, 0); y < std::min(top + kCell + 1, picture.height); ++y) {
            for (int x = std::max(left - 1, 0); x < std::min(left + kCell + 1, picture.width); ++x)
                if (picture.pixels[static_cast<size_t>(y) * picture.width + x] >> 24) return true;
        }
        return false;
    };
    std::vector<gfx::Rect> parts;
    for (int top = 0; top < picture.height; top += kCell) {
        const int bottom = std::min(top + kCell, picture.height);
        // When the inner loop stops, `right` is at a clear cell or past the edge, so the next run
        // starts one cell further. In a row 128 wide with only the third cell clear, this gives 0
        // to 64 and 96 to 128.
        for (int left = 0, right; left < picture.width; left = right + kCell) {
            for (right = left; right < picture.width && shows(right, top);) right += kCell;
            if (right == left) continue;
            const gfx::Rect part = {left, top, std::min(right, picture.width), bottom};
            // Only a part from the row just above can end at `top`, and it is lengthened when its
            // sides are the same. A fully opaque picture of 64 by 64 thus ends as one part.
            const auto above = std::ranges::find_if(parts, [&](const gfx::Rect& other) {
                return other.bottom == top && other.left == part.left && other.right == part.right;
            });
            above == parts.end() ? parts.push_back(part) : void(above->bottom = bottom);
        }
    }
    return parts;
}

// `shown_parts`, if wanted, gets the areas that are not clear.
bool LoadPicture(HudTexture& picture, std::string_view file, bool with_alpha, std::vector<gfx::Rect>* shown_parts) {
    std::string name = str_UpperCopy(file);
    // A mark in the name outranks `with_alpha`: "armor.tga.full" loads ARMOR.TGA in colour,
    // "armor.tga.alpha" loads it as a mask. Once ".FULL" is found, ".ALPHA" is not looked for.
    const bool alpha_only = !CutAt(name, ".FULL") && (CutAt(name, ".ALPHA") || with_alpha);
    if (name.empty() || !file_Exists(name)) return false;

    PffImage image;
    if (!ReadPicture(image, name)) return false;
    HudTexture loaded = hud_TextureOf(image, name, alpha_only);
    if (!loaded.texture) return false;
    loaded.material = GLib::CreateMaterial(loaded.texture, alpha_only ? kMaskMaterial : kMatTintedBlended);
    if (!loaded.material) return false;
    // Assigned only now, so a failed load leaves the picture that was there.
    picture = loaded;
    if (shown_parts) *shown_parts = ShownParts(image);
    return true;
}

void LoadNamedPictures() {
    for (int i = 0; i < kStanceIcons; ++i) hud_LoadTexture(HudPictures.stances[i], HudPos.stances[i].file, kAlphaOnly);
    hud_LoadTexture(HudPictures.slot_bracket, HudPos.slot_bracket, kInColor);
    hud_LoadTexture(HudPictures.slot_more, HudPos.slot_more.file, kInColor);
    LoadPicture(HudPictures.static_frame, HudPos.static_frame.file, kInColor, &HudPictures.static_frame_parts);
    hud_LoadTexture(HudPictures.parachute, HudPos.parachute.file, kAlphaOnly);
    hud_LoadTexture(HudPictures.armor, HudPos.armor.file, kAlphaOnly);
}

// Its corners are points of the cockpit, clockwise from the top left. It shows the picture's middle rows.
void PlaceDisplay(ItemDefS& item) {
    // On a picture 256 rows high these are rows 24 to 232.
    constexpr GPointF kCorners[] = {{0, 0.09375f}, {1, 0.09375f}, {1, 0.90625f}, {0, 0.90625f}};
    for (size_t i = 0; i < std::size(kCorners); ++i) {
        // The points are called MFD_1_1 to MFD_1_4. One that the model lacks puts its corner at
        // the origin.
        const GpmUserpoint* point = modelgpm_FindUserpointByName(item.display_model, text_Format("MFD_1_%d", {i + 1}));
        const Vec3 at = point ? math_VecToD3D(point->position) : Vec3{};
        item.hud.display_quad[i] = {at.x, at.y, at.z, 0xFFFFFFFF, kSpecularNoFog, kCorners[i].x, kCorners[i].y, 0, 0};
    }
}

// Runs for every item, vehicle or not; an empty file name ends the load early and leaves the
// picture alone.
void LoadVehiclePictures(ItemDefS& item) {
    VehicleHud& hud = item.hud;
    hud_LoadTexture(hud.icon, hud.layout.icon, kAlphaOnly);
    hud_LoadTexture(hud.interface, hud.layout.interface, kAlphaOnly);
    hud_LoadTexture(hud.static_texture, hud.layout.static_texture, kAlphaOnly);
    // Depends on the layout naming a picture, not on that picture having loaded.
    if (!hud.layout.static_texture.empty() && item.display_model) PlaceDisplay(item);
}

}  // namespace

bool hud_LoadTexture(HudTexture& picture, std::string_view file, bool with_alpha) {
    return LoadPicture(picture, file, with_alpha, nullptr);
}

void hud_LoadCrosshair() {
    // Cleared first because a failed load would keep the earlier crosshair. Setting 0 picks
    // cross01.tga.
    HudPictures.crosshair = {};
    hud_LoadTexture(HudPictures.crosshair, text_Format("cross%02d.tga", {GameCfg.xhair_appearance + 1}), kInColor);
}

void hud_LoadTextures() {
    // Must come first: the old images have to go before their holders are filled again, and its
    // reset of HudPictures would wipe whatever was loaded earlier.
    hud_FreeImages();
    for (const auto& [file, picture] : kFixedPictures) hud_LoadTexture(*picture, file, kInColor);
    LoadNamedPictures();
    for (const auto& [file, image, flags] : kImages) *image = hud_LoadImage(file, flags);
    for (ItemDefS& item : ItemDef) LoadVehiclePictures(item);
    hud_LoadCrosshair();
}

void hud_FreeImages() {
    // Must run before the reset below, since four of the five holders lie inside HudPictures and
    // would be empty by then. Each holder is emptied before its image is destroyed, so it does not
    // point at a dead one.
    for (const auto& row : kImages) GImage::Destroy(std::exchange(*row.image, {}).Get());
    HudPictures = {};
}

void hud_ForgetTextures() {
    hud_FreeImages();
    // The layout keeps its file names, so a later hud_LoadTextures can load these pictures again.
    for (ItemDefS& item : ItemDef) item.hud.icon = item.hud.interface = item.hud.static_texture = {};
    for (WeaponDef& weapon : wpn_Records()) {
        weapon.crosshairs = {};
        weapon.commander_crosshair = weapon.hud_icon = weapon.hud_loadout_select = {};
        weapon.clip_picture = weapon.round_picture = {};
    }
}
