// menus/player/loadout_form.cpp
#include "menus/player/loadout_form.h"

#include <algorithm>
#include <array>
#include <string>
#include <vector>

#include "browser/controls/list.h"
#include "browser/static_text.h"
#include "menus/menu.h"
#include "session/game_text.h"
#include "settings/weapon_list.h"

namespace {

enum Slot { kPrimary, kSecondary, kAccessory, kSlots };
constexpr std::string_view kSlotNames[kSlots] = {"PRIMARY", "SECONDARY", "ACCESSORY"};
constexpr std::string_view kAmmoNames[] = {"_AMMO1", "_AMMO2"};
constexpr int kGrenadeRows = 3;
constexpr int kNone = 0;  // the row of the weapon list that stands for no weapon

constexpr float kNormalLoad = 33.3f, kHeavyLoad = 66.6f;  // pounds; he himself slows down at 33 and 67, on purpose

struct Form {
    const char* screen = "";
    LoadoutRules rules;
    std::array<std::array<int32_t, 2>, kLoadoutWeapons> clips;  // by weapon: its own, and its attachment's
    std::array<int, kGrenadeRows> grenades;
    int32_t ammo_types[2][2] = {};  // by side, of the primary and the secondary weapon
    std::vector<LoadoutItem> handed_out;
    std::array<int, kSlots> came_with;  // what the lists showed beside it
};
Form g_form;

// What the player sees

_ListWnd* List(std::string_view window) { return menu_ListOf(g_form.screen, window); }
void Show(std::string_view window, bool shown) { menu_Show(g_form.screen, window, shown); }

std::string NameOf(int slot, std::string_view part = {}) { return std::string(kSlotNames[slot]) + std::string(part); }
std::string GrenadeName(int row) { return "GRENADE_AMMO" + std::to_string(row + 1); }

// Weapons

const LoadoutWeapon& Weapon(int row) {
    const std::span<const LoadoutWeapon> rows = wpndef_Rows();
    return rows[row > 0 && row < std::ssize(rows) ? row : kNone];
}

int Chosen(int slot) {
    const _ListWnd* list = List(NameOf(slot));
    return list ? static_cast<int>(list->GetSelectedValue()) : kNone;
}

bool IsAvailable(int row) { return !g_form.rules.available || (*g_form.rules.available)[row] != kWeaponNever; }

bool MayCarry(const LoadoutWeapon& weapon) {
    return wpndef_MayCarry(weapon, g_form.rules.side, g_form.rules.char_class);
}

// The attachment that fires something else; null without one.
const LoadoutWeapon* SecondGunOf(int row) {
    for (int variant = 1; variant <= Weapon(row).subclasses; ++variant) {
        const LoadoutWeapon& attached = Weapon(row + variant);
        if (attached.round_type != Weapon(row).round_type) return attached.clip_size > 0 ? &attached : nullptr;
    }
    return nullptr;
}

// Weight

float ClipsWeight(const LoadoutWeapon& weapon, int32_t clips) {
    if (weapon.clip_size < 1) return 0;
    return weapon.clip_weight * static_cast<float>(clips < 0 ? weapon.max_clips : clips);
}

float TotalWeight() {
    float weight = 0;
    for (int slot = 0; slot < kSlots; ++slot) {
        const int row = Chosen(slot);
        const auto& [first, second] = g_form.clips[row];
        weight += Weapon(row).weapon_weight + ClipsWeight(Weapon(row), first);
        if (const LoadoutWeapon* attached = SecondGunOf(row)) weight += ClipsWeight(*attached, second);
    }
    for (const int row : g_form.grenades) weight += ClipsWeight(Weapon(row), g_form.clips[row][0]);
    return weight;
}

void ShowIcon(int slot) {
    auto* picture = menu_Find<_Window>(g_form.screen, NameOf(slot, "_ICON"));
    if (!picture) return;
    const std::string& icon = Weapon(Chosen(slot)).icon;
    picture->Show(!icon.empty() && picture->SetAppearanceImage({WndState::kNormal}, icon, kStandardTransparent));
}

void ShowWeight() {
    for (int slot = 0; slot < kSlots; ++slot) ShowIcon(slot);
    const float weight = TotalWeight();
    const char* burden = weight < kNormalLoad  ? "LIGHT_ENCUMBRANCE"
                         : weight < kHeavyLoad ? "NORMAL_ENCUMBRANCE"
                                               : "HEAVY_ENCUMBRANCE";
    auto* line = menu_Find<_StaticWnd>(g_form.screen, "STATIC_TOTAL_WEIGHT");
    const auto word = [line](std::string_view key) { return menu_PageText(key, line); };
    const auto is_missing = [&](std::string_view key) { return word(key) == key; };
    if (!line || std::ranges::any_of(std::array{"TOTAL_WEIGHT", "LBS", burden}, is_missing)) return;
    line->SetText(text_Format("%s %.1f %s (%s)", {word("TOTAL_WEIGHT"), weight, word("LBS"), word(burden)}));
}

// Filling the lists

std::string ClipsText(const LoadoutWeapon& weapon, int clips) {
    return text_Format("%d - %s", {clips * weapon.clip_size, weapon.round_type});
}

// The items are so many clips, from `fewest` up.
void ListClips(const std::string& window, const LoadoutWeapon& weapon, int value, int fewest, int most,
               int32_t chosen) {
    _ListWnd* list = List(window);
    if (!list) return;
    list->DeleteItem(-1);
    for (int clips = fewest; clips <= most; ++clips) {
        const int item = list->AddItem(ClipsText(weapon, clips), value);
        if (clips == chosen || (chosen < 0 && clips == most)) list->SelectItem(item);
    }
}

void ListAmmoTypes(int slot, const LoadoutWeapon& weapon) {
    const std::string window = NameOf(slot, "_AMMO1_TYPE");
    _ListWnd* list = slot == kAccessory ? nullptr : List(window);
    if (!list) return;
    int32_t& type = g_form.ammo_types[g_form.rules.side][slot];
    const bool has_types = !weapon.flags2.Has(WeaponFlag2::kNoAmmoTypes);
    if (!has_types) type = 0;
    list->SelectItem(std::max(type, 0));
    menu_Enable(g_form.screen, window, has_types);
}

void ListAmmo(int slot) {
    const int row = Chosen(slot);
    const LoadoutWeapon& weapon = Weapon(row);
    const LoadoutWeapon* attached = SecondGunOf(row);
    const bool has_clips = weapon.clip_size > 0;
    Show(NameOf(slot, "_AMMO1"), has_clips);
    Show(NameOf(slot, "_AMMO1_TYPE"), has_clips);
    Show(NameOf(slot, "_AMMO2"), has_clips && attached);
    if (!has_clips) return;

    const auto& [first, second] = g_form.clips[row];
    ListAmmoTypes(slot, weapon);
    ListClips(NameOf(slot, "_AMMO1"), weapon, row, 1, weapon.max_clips, first);
    if (attached) ListClips(NameOf(slot, "_AMMO2"), *attached, row, 1, attached->max_clips, second);
}

void ListGrenades() {
    int used = 0;
    g_form.grenades = {};
    for (int row = 1; row < std::ssize(wpndef_Rows()) && used < kGrenadeRows; ++row) {
        const LoadoutWeapon& weapon = Weapon(row);
        if (weapon.weapon_class != WeaponClass::kGrenade || !MayCarry(weapon)) continue;
        int32_t& clips = g_form.clips[row][0];
        if (!IsAvailable(row)) clips = 0;
        ListClips(GrenadeName(used), weapon, row, 0, IsAvailable(row) ? weapon.max_clips : 0, clips);
        g_form.grenades[used++] = row;
    }
    for (int row = 0; row < kGrenadeRows; ++row) Show(GrenadeName(row), row < used);
}

void ListWeapons() {
    constexpr WeaponClass kClasses[kSlots] = {WeaponClass::kPrimary, WeaponClass::kSecondary, WeaponClass::kAccessory};
    for (int slot = 0; slot < kSlots; ++slot) {
        _ListWnd* list = List(NameOf(slot));
        if (!list) continue;
        list->DeleteItem(-1);
        for (int row = 1; row < std::ssize(wpndef_Rows()); ++row) {
            const LoadoutWeapon& weapon = Weapon(row);
            if (weapon.weapon_class == kClasses[slot] && MayCarry(weapon) && IsAvailable(row))
                list->AddItem(weapon.menu_text.empty() ? weapon.name : weapon.menu_text, row);
        }
        list->SortItems();
        list->SelectItem(list->InsertItem(text_GetMenu("Menu", "NONE"), kNone, 0));
    }
}

// kSlots for grenades.
Slot SlotOf(const LoadoutWeapon& weapon) {
    switch (weapon.weapon_class) {
        case WeaponClass::kPrimary: return kPrimary;
        case WeaponClass::kSecondary: return kSecondary;
        case WeaponClass::kGrenade: return kSlots;
        default: return kAccessory;
    }
}

// By a mission for one player, in which an armoury that does not offer such a weapon would take it from him for good.
bool IsHandedOut(const LoadoutWeapon& weapon) { return !weapon.selectable && g_form.rules.char_class < kClassMedic; }

void Choose(int slot, int row) {
    _ListWnd* list = List(NameOf(slot));
    if (!list) return;
    list->SelectByValue(row);
    if (list->GetSelectedCount() == 0) list->SelectItem(0);  // it may not be carried any more
}

void TakeOver(const LoadoutText& chosen) {
    for (auto& clips : g_form.clips) clips.fill(kLoadoutDefault);
    g_form.handed_out.clear();
    for (const LoadoutItem& item : loadout_Read(chosen)) {
        const int row = wpndef_FindByName(item.weapon).value_or(kNone);
        if (row == kNone) continue;
        const LoadoutWeapon& weapon = Weapon(row);
        g_form.clips[row] = {item.clips, SecondGunOf(row) ? item.second_clips : kLoadoutDefault};
        if (IsHandedOut(weapon)) g_form.handed_out.push_back(item);
        const Slot slot = SlotOf(weapon);
        if (!weapon.selectable || slot == kSlots) continue;
        if (slot != kAccessory) g_form.ammo_types[g_form.rules.side][slot] = item.ammo_type;
        Choose(slot, row);
    }
}

// What he changes

int Position(const std::string& window) {
    const _ListWnd* list = List(window);
    return list ? list->GetSelectedIndex() : 0;
}

void OnWeapon(WndCode code, const WndMsg&, intptr_t slot) {
    if (code != kWndItemPressed) return;
    ListAmmo(static_cast<int>(slot));
    ShowWeight();
}

template <int kAmmo>
void OnClips(WndCode code, const WndMsg&, intptr_t slot) {
    if (code != kWndItemPressed) return;
    g_form.clips[Chosen(static_cast<int>(slot))][kAmmo] =
        Position(NameOf(static_cast<int>(slot), kAmmoNames[kAmmo])) + 1;
    ShowWeight();
}

void OnAmmoType(WndCode code, const WndMsg&, intptr_t slot) {
    if (code == kWndItemPressed)
        g_form.ammo_types[g_form.rules.side][slot] = Position(NameOf(static_cast<int>(slot), "_AMMO1_TYPE"));
}

void OnGrenades(WndCode code, const WndMsg&, intptr_t row) {
    if (code != kWndItemPressed) return;
    g_form.clips[g_form.grenades[row]][0] = Position(GrenadeName(static_cast<int>(row)));
    ShowWeight();
}

}  // namespace

void loadoutform_Listen(const char* screen) {
    const auto listen = [&](const std::string& window, WndHandler handler, int context) {
        menu_Listen(screen, {{window, kWndItemPressed, handler, context}});
    };
    for (int slot = 0; slot < kSlots; ++slot) {
        listen(NameOf(slot), OnWeapon, slot);
        listen(NameOf(slot, "_AMMO1"), OnClips<0>, slot);
        listen(NameOf(slot, "_AMMO2"), OnClips<1>, slot);
        if (slot != kAccessory) listen(NameOf(slot, "_AMMO1_TYPE"), OnAmmoType, slot);
    }
    for (int row = 0; row < kGrenadeRows; ++row) listen(GrenadeName(row), OnGrenades, row);
}

void loadoutform_Fill(const char* screen, const LoadoutRules& rules, const LoadoutText& chosen) {
    g_form.screen = screen;
    g_form.rules = rules;
    ListWeapons();
    TakeOver(chosen);
    for (int slot = 0; slot < kSlots; ++slot) {
        g_form.came_with[slot] = Chosen(slot);
        ListAmmo(slot);
    }
    ListGrenades();
    ShowWeight();
}

LoadoutText loadoutform_Text() {
    std::vector<LoadoutItem> items = wpndef_StandardIssue(g_form.rules.side, g_form.rules.char_class);
    const auto add = [&](int row, int32_t ammo_type) {
        const auto& [first, second] = g_form.clips[row];
        if (row != kNone) items.push_back({Weapon(row).name, first, second, ammo_type});
    };
    const auto& types = g_form.ammo_types[g_form.rules.side];
    for (int slot = 0; slot < kSlots; ++slot) add(Chosen(slot), slot == kAccessory ? kLoadoutDefault : types[slot]);
    for (const int row : g_form.grenades) add(row, kLoadoutDefault);
    // Unless he has chosen another in its place, or it is issued anyway.
    for (const LoadoutItem& item : g_form.handed_out) {
        const Slot slot = SlotOf(Weapon(wpndef_FindByName(item.weapon).value_or(kNone)));
        const bool has_place = slot == kSlots || Chosen(slot) == kNone || Chosen(slot) == g_form.came_with[slot];
        const bool is_issued = std::ranges::find(items, item.weapon, &LoadoutItem::weapon) != items.end();
        if (has_place && !is_issued) items.push_back(item);
    }
    return loadout_Write(items);
}
