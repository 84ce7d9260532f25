// menus/player/loadout_form.cpp
#include "menus/player/loadout_form.h"

#include <algorithm>
#include <set>
#include <string>
#include <vector>

#include "browser/controls/list.h"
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

    // Rows that a mission has handed him. Of several of a kind the list shows the first.
    std::set<int> handed_out;
    std::array<std::vector<int>, kSlots> came_with;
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

bool PlaysAlone() { return g_form.rules.char_class < kClassMedic; }

bool IsAvailable(int row) { return !g_form.rules.available || (*g_form.rules.available)[row] != kWeaponNever; }

bool IsOffered(int row) {
    return wpndef_MayCarry(Weapon(row), g_form.rules.side, g_form.rules.char_class) || g_form.handed_out.contains(row);
}

bool MayChoose(int row) { return IsOffered(row) && IsAvailable(row); }

int RowOf(const LoadoutItem& item) { return wpndef_FindByName(item.weapon).value_or(kNone); }

// Missions hand out one side's knife to both.
bool IsIssued(const LoadoutItem& item) {
    return std::ranges::any_of(std::array{0, 1}, [&](int side) {
        const std::vector<LoadoutItem> issue = wpndef_StandardIssue(side, g_form.rules.char_class);
        return std::ranges::find(issue, item.weapon, &LoadoutItem::weapon) != issue.end();
    });
}

// What he takes of a slot's kind: the choice, and while he leaves that as it was, all that he came with.
std::vector<int> TakenFrom(int slot) {
    const int chosen = Chosen(slot);
    const std::vector<int>& before = g_form.came_with[slot];
    if (!before.empty() && before.front() == chosen) return before;
    return chosen == kNone ? std::vector<int>() : std::vector{chosen};
}

// A weapon's other fire modes are rows of their own, with its clips.
int RowOfClips(int slot, int row) {
    const int chosen = Chosen(slot);
    return slot != kAccessory && Weapon(row).round_type == Weapon(chosen).round_type ? chosen : row;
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
        for (const int row : TakenFrom(slot)) {
            weight += Weapon(row).weapon_weight;
            if (RowOfClips(slot, row) != row) continue;
            const auto& [first, second] = g_form.clips[row];
            weight += ClipsWeight(Weapon(row), first);
            if (const LoadoutWeapon* attached = SecondGunOf(row)) weight += ClipsWeight(*attached, second);
        }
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
    menu_SetText(g_form.screen, "STATIC_TOTAL_WEIGHT",
                 text_Format("%s %.1f %s (%s)",
                             {menu_PageText("TOTAL_WEIGHT"), weight, menu_PageText("LBS"), menu_PageText(burden)}));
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

// Those that he was handed come first. One that no armoury has stands in for its like: they would share their rounds.
std::vector<int> KindsOfGrenades() {
    std::vector<int> kinds;
    for (const bool handed_out : {true, false}) {
        for (int row = 1; row < std::ssize(wpndef_Rows()); ++row) {
            const LoadoutWeapon& weapon = Weapon(row);
            if (weapon.weapon_class != WeaponClass::kGrenade || !IsOffered(row)) continue;
            const auto stands_in = [&](int kind) {
                return !Weapon(kind).selectable && Weapon(kind).round_type == weapon.round_type;
            };
            if (g_form.handed_out.contains(row) == handed_out && std::ranges::none_of(kinds, stands_in))
                kinds.push_back(row);
        }
    }
    return kinds;
}

void ListGrenades() {
    int used = 0;
    g_form.grenades = {};
    for (const int row : KindsOfGrenades()) {
        if (used == kGrenadeRows) break;
        const LoadoutWeapon& weapon = Weapon(row);
        int32_t& clips = g_form.clips[row][0];
        if (!IsAvailable(row)) clips = 0;
        ListClips(GrenadeName(used), weapon, row, 0, IsAvailable(row) ? weapon.max_clips : 0, clips);
        g_form.grenades[used++] = row;
    }
    for (int row = 0; row < kGrenadeRows; ++row) Show(GrenadeName(row), row < used);
}

const std::string& ShownName(const LoadoutWeapon& weapon) {
    return weapon.menu_text.empty() ? weapon.name : weapon.menu_text;
}

// What he was handed stands in for the armoury's own of that name.
bool HasStandIn(int row) {
    const auto is_like = [&](int own) { return MayChoose(own) && ShownName(Weapon(own)) == ShownName(Weapon(row)); };
    return !g_form.handed_out.contains(row) && std::ranges::any_of(g_form.handed_out, is_like);
}

void ListWeapons() {
    constexpr WeaponClass kClasses[kSlots] = {WeaponClass::kPrimary, WeaponClass::kSecondary, WeaponClass::kAccessory};
    for (int slot = 0; slot < kSlots; ++slot) {
        _ListWnd* list = List(NameOf(slot));
        if (!list) continue;
        list->DeleteItem(-1);
        for (int row = 1; row < std::ssize(wpndef_Rows()); ++row) {
            const LoadoutWeapon& weapon = Weapon(row);
            if (weapon.weapon_class == kClasses[slot] && MayChoose(row) && !HasStandIn(row))
                list->AddItem(ShownName(weapon), row);
        }
        list->SortItems();
        list->SelectItem(list->InsertItem(text_GetMenu("Menu", "NONE"), kNone, 0));
    }
}

// Alone he keeps what a mission hands him, and has no grenades that it does not name. In other games everybody chooses
// from what is offered.
void BeginWith(const std::vector<LoadoutItem>& items) {
    for (int row = 0; row < kLoadoutWeapons; ++row) {
        const bool has_none = PlaysAlone() && Weapon(row).weapon_class == WeaponClass::kGrenade;
        g_form.clips[row] = {has_none ? 0 : kLoadoutDefault, kLoadoutDefault};
    }
    g_form.handed_out.clear();
    for (const LoadoutItem& item : items) {
        if (PlaysAlone() && !IsIssued(item)) g_form.handed_out.insert(RowOf(item));
    }
}

void TakeOver(const std::vector<LoadoutItem>& items) {
    g_form.came_with = {};
    for (const LoadoutItem& item : items) {
        const int row = RowOf(item);
        if (row == kNone) continue;
        const LoadoutWeapon& weapon = Weapon(row);
        g_form.clips[row] = {item.clips, SecondGunOf(row) ? item.second_clips : kLoadoutDefault};
        if (weapon.weapon_class == WeaponClass::kGrenade || IsIssued(item)) continue;

        const Slot slot = weapon.weapon_class == WeaponClass::kPrimary     ? kPrimary
                          : weapon.weapon_class == WeaponClass::kSecondary ? kSecondary
                                                                           : kAccessory;
        _ListWnd* list = List(NameOf(slot));
        if (!list || !MayChoose(row)) continue;
        if (g_form.came_with[slot].empty()) {
            list->SelectByValue(row);
            if (slot != kAccessory) g_form.ammo_types[g_form.rules.side][slot] = item.ammo_type;
        }
        g_form.came_with[slot].push_back(row);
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
    const std::vector<LoadoutItem> items = loadout_Read(chosen);
    BeginWith(items);
    ListWeapons();
    TakeOver(items);
    for (int slot = 0; slot < kSlots; ++slot) ListAmmo(slot);
    ListGrenades();
    ShowWeight();
}

LoadoutText loadoutform_Text() {
    std::vector<LoadoutItem> items = wpndef_StandardIssue(g_form.rules.side, g_form.rules.char_class);
    const auto add = [&](int row, int row_of_clips, int32_t ammo_type) {
        const auto& [first, second] = g_form.clips[row_of_clips];
        items.push_back({Weapon(row).name, first, second, ammo_type});
    };
    const auto& types = g_form.ammo_types[g_form.rules.side];
    for (int slot = 0; slot < kSlots; ++slot) {
        for (const int row : TakenFrom(slot))
            add(row, RowOfClips(slot, row), slot == kAccessory ? kLoadoutDefault : types[slot]);
    }
    for (const int row : g_form.grenades) {
        const bool says_nothing = PlaysAlone() && g_form.clips[row][0] == 0;
        if (row != kNone && !says_nothing) add(row, row, kLoadoutDefault);
    }
    return loadout_Write(items);
}
