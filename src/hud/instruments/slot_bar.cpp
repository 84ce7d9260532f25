// hud/instruments/slot_bar.cpp
//
// A row of the player's tools and charges: the first of each category, with the key that takes it in hand.
#include <algorithm>

#include "code/weapons/weapondef.h"
#include "hud/context.h"
#include "hud/draw.h"
#include "hud/hud.h"
#include "hud/hud_colors.h"
#include "hud/instruments/instruments.h"
#include "hud/textures.h"
#include "session/input/action_ids.h"
#include "session/input/key_actions.h"
#include "session/input/key_names.h"
#include "session/screens/game_fonts.h"
#include "session/spectator.h"
#include "weapons/local_player.h"

namespace {

constexpr int kCategories[] = {6, 7, 8, 9, 0};
constexpr size_t kFirstPlace = 5;  // of HudPos.slots

struct Category {
    const WeaponDef* first = nullptr;
    bool has_more = false;  // its other fire modes do not count
};

Category Survey(int number) {
    Category category;
    for (int rank = 0; rank < kWeaponRanks && !category.has_more; ++rank) {
        const WeaponDef* weapon = (*LocalPlayer.slots)[inv_SlotNumber(number, rank)].weapon;
        if (!weapon) continue;
        if (category.first) {
            category.has_more = true;
        } else {
            category.first = weapon;
            rank += std::clamp(weapon->loadout_subclasses, 0, kWeaponRanks);
        }
    }
    if (!category.first && HudAlternateDisplay) category.first = HudContext.weapon;
    return category;
}

void DrawCategory(const Category& category, GPoint at) {
    const Argb color = static_cast<Argb>(HudPos.fade.base) << 24 | HudPos.icon_color;
    const GPoint more = HudPos.slot_more.at;
    hud_DrawSprite(HudPictures.slot_bracket, color, at);
    if (category.has_more) hud_DrawSprite(HudPictures.slot_more, color, {at.x + more.x, at.y + more.y});
    hud_DrawSprite(category.first->hud_loadout_select, color, at);
    font_DrawLeftScaled(GameFonts.bold, {at.x + HudPos.slot_key.x, at.y + HudPos.slot_key.y}, HudColor,
                        key_BindingText(input_Action(kActionFirstCategory + category.first->category)));
}

}  // namespace

void hud_DrawSlotBar() {
    if (!HudPos.slot_bar || Spectator.on || !LocalPlayer.slots) return;
    size_t place = kFirstPlace;
    for (const int number : kCategories) {
        const Category category = Survey(number);
        if (category.first && HudPos.slots[place] != GPoint{}) DrawCategory(category, HudPos.slots[place++]);
    }
}
