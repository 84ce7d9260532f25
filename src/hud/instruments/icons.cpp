// hud/instruments/icons.cpp
#include <algorithm>
#include <tuple>
#include <utility>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/weapons/weapondef.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud_colors.h"
#include "hud/instruments/instruments.h"
#include "hud/textures.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "session/screens/game_fonts.h"
#include "session/session.h"

namespace {

constexpr int32_t kStanceBox = 128;
constexpr int kMostRoundIcons = 40;
constexpr int32_t kGearTextRise = 50;

// What each icon showed last, and the tick at which that changed.
struct Fades {
    const WeaponDef* weapon = nullptr;
    const DCB* vehicle = nullptr;
    uint32_t icon_tick = 0;  // of both

    std::tuple<int32_t, int32_t, int32_t> ammunition;
    uint32_t clip_tick = 0;

    StanceIcon stance = {}, stance_before = {};
    uint32_t stance_tick = 0;
};
Fades g_fades;

// Sinks from 255, just after `shown` has changed, to 0 when the fade's time is over.
template <class Key>
int32_t Glow(Key& shown, const Key& now, uint32_t& change_tick) {
    if (std::exchange(shown, now) != now) change_tick = gameTick;
    const int64_t ticks = HudPos.fade.ticks;
    const int64_t passed = std::clamp<int64_t>(static_cast<int32_t>(gameTick - change_tick), 1, ticks);
    return 255 - static_cast<int32_t>((passed * kFixOne / ticks - 1) >> 8 & 255);
}

bool FadesAreSet() { return HudPos.fade.ticks > 0; }

Argb IconColor(int32_t alpha) { return static_cast<Argb>(alpha) << 24 | HudPos.icon_color; }

void DrawLargeIcon(const HudTexture& icon, int32_t glow) {
    const HudFade& fade = HudPos.fade;
    hud_DrawSprite(icon, IconColor(std::min(fade.peak, (fade.base + fade.peak) / 2 + glow)), HudPos.weapon_icon);
}

const char* GearText() {
    switch (HudContext.gear) {
        case Gear::kMedium: return text_GetAlt("Overlays", "STROVER_MEDGEAR", "!Med");
        case Gear::kHigh: return text_GetAlt("Overlays", "STROVER_HIGEAR", "!High");
        default: return text_GetAlt("Overlays", "STROVER_LOWGEAR", "!Low");
    }
}

const HudTexture& PictureOf(StanceIcon icon) { return HudPictures.stances[static_cast<size_t>(icon)]; }

// All are scaled and centred as the first has to be to fill the box.
void DrawStance(StanceIcon icon, Argb color) {
    const HudTexture& first = PictureOf(StanceIcon::kStanding);
    const int32_t scale = kStanceBox * kFixOne / std::max({first.width, first.height, 1});
    const auto margin = [&](int32_t texels) { return (kStanceBox - math_MulFixRound(texels, scale)) / 2; };

    const GPoint at = HudPos.stances[static_cast<size_t>(icon)].at;
    const HudTexture& picture = PictureOf(icon);
    hud_DrawSprite(
        picture, color,
        {at.x + HudPos.stance_offset.x + margin(first.width), at.y + HudPos.stance_offset.y + margin(first.height)},
        {math_MulFixRound(picture.width, scale), math_MulFixRound(picture.height, scale)});
}

void DrawTeamBadge() {
    if (!NetGame.networked || !NetGame.IsTeamGame() || NetGame.game_type == GameType::kCoopVariant) return;
    if (!PictureOf(StanceIcon::kTeam1).material || !PictureOf(StanceIcon::kTeam2).material) return;
    if (HudContext.team == 1) DrawStance(StanceIcon::kTeam1, kHudWhite);
    if (HudContext.team == 2) DrawStance(StanceIcon::kTeam2, kHudWhite);
}

int RoundIconCount(const WeaponDef& weapon) {
    int64_t rounds = weapon.clip_size == 1 ? HudContext.reserve : HudContext.loaded;
    // Rounded up only where a picture stands for two, on purpose.
    if (weapon.rounds_per_picture > 1) rounds = (rounds + 1) / weapon.rounds_per_picture;
    return static_cast<int>(std::min<int64_t>(rounds, kMostRoundIcons));
}

}  // namespace

void hud_DrawWeaponIcon() {
    const WeaponDef* weapon = HudContext.weapon;
    if (FadesAreSet() && weapon) DrawLargeIcon(weapon->hud_icon, Glow(g_fades.weapon, weapon, g_fades.icon_tick));
}

void hud_DrawVehicleIcon() {
    const DCB* vehicle = HudContext.vehicle;
    if (!FadesAreSet() || !vehicle) return;
    DrawLargeIcon(vehicle->def->hud.icon, Glow(g_fades.vehicle, vehicle, g_fades.icon_tick));
    font_DrawLeftScaled(GameFonts.title, {HudPos.gear_text.x, HudPos.gear_text.y - kGearTextRise}, kHudGreen,
                        GearText());
}

void hud_DrawStanceIcons() {
    const auto postures = std::span(HudPictures.stances).first(static_cast<size_t>(StanceIcon::kTeam1));
    if (!FadesAreSet() || !std::ranges::all_of(postures, &HudTexture::material)) return;
    if (g_fades.stance != HudContext.stance) g_fades.stance_before = g_fades.stance;
    const int32_t glow = Glow(g_fades.stance, HudContext.stance, g_fades.stance_tick);

    DrawTeamBadge();
    DrawStance(g_fades.stance, IconColor(std::min(255, HudPos.fade.base + glow)));
    if (glow > 0) DrawStance(g_fades.stance_before, IconColor(glow / 4));
}

void hud_DrawClip() {
    const GPoint at = HudPos.clip;
    if (at == GPoint{} || !FadesAreSet() || !HudContext.weapon) return;
    if (HudContext.reserve == kNotCounted || HudContext.loaded == kNotCounted) return;
    const WeaponDef& weapon = *HudContext.weapon;
    // The reserve and not what is loaded, on purpose: a shot doesn't light it up, a reload does.
    const int32_t glow =
        Glow(g_fades.ammunition, {weapon.round_type, HudContext.reserve, weapon.ammo_class}, g_fades.clip_tick);

    const auto [clip_x, clip_y] = weapon.clip_picture_values;
    hud_DrawSprite(weapon.clip_picture, IconColor(HudPos.fade.base), {at.x + clip_x, at.y + clip_y});

    const auto [x, y, step_x, step_y] = weapon.round_picture_values;
    const Argb color = IconColor(std::min(HudPos.fade.peak, HudPos.fade.base + glow));
    for (int i = 0; i < RoundIconCount(weapon); ++i)
        hud_DrawSprite(weapon.round_picture, color, {at.x + x + i * step_x, at.y + y + i * step_y});
}

void hud_DrawGearIcons() {
    const FlagSet<DcbFlag2> gear = HudContext.object->flags2;
    if (gear.Has(DcbFlag2::kHasParachute)) hud_DrawSprite(HudPictures.parachute, kHudGrey, HudPos.parachute.at);
    if (gear.Has(DcbFlag2::kBodyArmour)) hud_DrawSprite(HudPictures.armor, kHudGrey, HudPos.armor.at);
}

void hud_DrawCarriedIcon() {
    const DCB* carried = HudContext.object->carried;
    if (!carried || !carried->def) return;
    const ItemDefS& item = *carried->def;
    const bool is_flag = item.type_id == kFlagOfTeam1 || item.type_id == kFlagOfTeam2 || item.type_id == kFlagOfNobody;
    const HudTexture& own_or_plain = item.hud.icon.material ? item.hud.icon : HudPictures.carried_document;
    hud_DrawSprite(is_flag ? HudPictures.carried_flag : own_or_plain, HudColor, HudPos.cargo);
}

void hud_ResetIconFades() { g_fades.icon_tick = g_fades.clip_tick = g_fades.stance_tick = 0; }
