// menus/player/profile_page.cpp
#include "menus/player/profile_page.h"

#include "audio/sound_banks.h"
#include "browser/controls/list.h"
#include "code/avatars/avatars.h"
#include "menus/movies.h"
#include "menus/player/character_preview.h"
#include "menus/player/loadout_form.h"
#include "session/game_text.h"
#include "session/player_name.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"

namespace {

constexpr char kScreen[] = "PLAYER_INFO";

// The voices that there are, by number; 0 stands for the character's own.
struct Voice {
    int number;
    Sex sex;
};
constexpr Voice kVoices[] = {{1, Sex::kMale},  {2, Sex::kMale},   {3, Sex::kMale},   {4, Sex::kMale},
                             {5, Sex::kMale},  {6, Sex::kMale},   {7, Sex::kFemale}, {8, Sex::kFemale},
                             {10, Sex::kMale}, {11, Sex::kFemale}};

int g_side = 0;
SndTrigFile g_voices;

_ListWnd* List(std::string_view window) { return menu_ListOf(kScreen, window); }

int Chosen(std::string_view window) {
    const _ListWnd* list = List(window);
    return list ? static_cast<int>(list->GetSelectedValue()) : 0;
}

SideLoadouts& Half() { return profile_ActiveLoadouts().sides[g_side]; }

// Profiles

std::string ProfileText(int index) {
    const std::string key = text_Format("PROFILE_%d", {index}), label = menu_PageText(key, List("PLAYER"));
    const PlayerProfile& profile = Profiles[index];
    return text_Format("%s (%s)", {label == key ? text_Format("Profile %d", {index}) : label,
                                   profile.flags & kProfileUnnamed ? text_GetMenu("Menu", "CS_NONAME")
                                                                   : std::string(profile.name.view())});
}

void ListProfiles() {
    _ListWnd* list = List("PLAYER");
    if (!list) return;
    list->DeleteItem(-1);
    for (int index = 0; index < kProfileCount; ++index) list->AddItem(ProfileText(index), index);
    list->SelectItem(GameCfg.player_index);
}

void SetName(std::string_view name) {
    PlayerProfile& profile = profile_Active();
    profile.name = name;
    profile.flags = name.empty() ? profile.flags | kProfileUnnamed : profile.flags & ~kProfileUnnamed;
    if (_ListWnd* list = List("PLAYER")) list->SetItemText(GameCfg.player_index, ProfileText(GameCfg.player_index));
}

// His looks. Each choice narrows the next one down.

// Chooses the item of that value, or else the first one, and answers its value.
intptr_t ChooseOrFirst(_ListWnd& list, intptr_t value) {
    list.SelectByValue(value);
    if (list.GetSelectedCount() == 0) list.SelectItem(0);
    return list.GetSelectedValue();
}

void ListVoices() {
    _ListWnd* list = List("PLAYERVOICE");
    if (!list) return;
    const ComboObj* combo = combo_Find(Half().avatar);
    list->DeleteItem(-1);
    list->AddItem(menu_PageText("DEFAULT_VOICE", list), 0);
    for (const Voice& voice : kVoices) {
        if (voice.sex == (combo ? combo->sex : Sex::kMale))
            list->AddItem(menu_PageText(text_Format("CHARVOICE_%d", {voice.number}), list), voice.number);
    }
    uint8_t& stored = profile_Active().voices[g_side];
    stored = static_cast<uint8_t>(ChooseOrFirst(*list, stored));
}

void ListCombos() {
    _ListWnd* list = List("COMBO_LIST");
    if (!list) return;
    list->DeleteItem(-1);
    for (const ComboCode code : combo_ListCodes(Half().nationality, Half().division)) {
        const ComboObj& combo = *combo_Find(code);
        list->AddItem(text_Format("%s - %s", {text_GetMenu("Avatars", combo.head.display_name),
                                              text_GetMenu("Avatars", combo.body.display_name)}),
                      code);
    }
    if (list->GetItemCount() == 0) return;
    Half().avatar = static_cast<uint16_t>(ChooseOrFirst(*list, Half().avatar));
    charpreview_Show(Half().avatar);
    ListVoices();
}

void ListDivisions() {
    _ListWnd* list = List("DIVISION");
    if (!list) return;
    list->DeleteItem(-1);
    if (Half().nationality < kMaxNationalities) {
        const auto& divisions = combo_Nationalities()[Half().nationality].divisions;
        for (int index = 0; index < kMaxDivisions; ++index) {
            if (!divisions[index].empty()) list->AddItem(text_GetMenu("Avatars", divisions[index]), index);
        }
    }
    Half().division = static_cast<uint8_t>(ChooseOrFirst(*list, Half().division));
}

void ListNationalities() {
    _ListWnd* list = List("NATIONALITY");
    if (!list) return;
    list->DeleteItem(-1);
    for (int index = 0; const ComboNationality& nationality : combo_Nationalities()) {
        const bool of_side = (nationality.alignment == Alignment::kGood) == (g_side == 0);
        if (of_side && !nationality.name.empty()) list->AddItem(text_GetMenu("Avatars", nationality.name), index);
        ++index;
    }
    Half().nationality = static_cast<uint8_t>(ChooseOrFirst(*list, Half().nationality));
}

// The page as a whole

void Fill(int side) {
    g_side = side;
    const PlayerProfile& profile = profile_Active();
    menu_SetChecked(kScreen, "OPTIONS_AUTORELOAD", profile.auto_reload != 0);
    menu_SetChecked(kScreen, "OPTIONS_AUTOMEDIC", profile.auto_medic_off == 0);
    if (_ListWnd* list = List("PLAYERCLASS")) list->SelectByValue(Half().char_class);
    ListNationalities();
    ListDivisions();
    ListCombos();
    menu_SetText(kScreen, "PLAYERNAME", profile.name.view());

    const int char_class = Half().char_class;
    loadoutform_Fill(kScreen, {side, char_class}, Half().ListOf(char_class));
}

void StoreName() {
    const std::string name = menu_GetText(kScreen, "PLAYERNAME").substr(0, kMaxProfileName);
    const bool is_name = !name.empty() && name.front() != ' ' && name.back() != ' ';
    SetName(is_name ? name : "");
}

void Store() {
    PlayerProfile& profile = profile_Active();
    profile.auto_reload = menu_IsChecked(kScreen, "OPTIONS_AUTORELOAD");
    profile.auto_medic_off = !menu_IsChecked(kScreen, "OPTIONS_AUTOMEDIC");
    StoreName();
    Half().ListOf(Half().char_class) = loadoutform_Text();
}

// What he does on it

template <void (*kDo)()>
void OnActivate(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndActivate) kDo();
}

template <void (*kDo)()>
void OnItem(WndCode code, const WndMsg&, intptr_t) {
    if (code == kWndItemPressed) kDo();
}

template <int kSide>
void ShowSide() {
    Store();
    Fill(kSide);
}

void ChooseProfile() {
    const int chosen = Chosen("PLAYER");
    if (chosen == GameCfg.player_index) return;
    Store();
    GameCfg.player_index = chosen;
    Fill(g_side);
}

void ChooseClass() {
    const auto chosen = static_cast<uint8_t>(Chosen("PLAYERCLASS"));
    Store();
    for (SideLoadouts& half : profile_ActiveLoadouts().sides) half.char_class = chosen;
    Fill(g_side);
}

void ChooseNationality() {
    Half().nationality = static_cast<uint8_t>(Chosen("NATIONALITY"));
    Half().division = 0;
    ListDivisions();
    ListCombos();
}

void ChooseDivision() {
    Half().division = static_cast<uint8_t>(Chosen("DIVISION"));
    ListCombos();
}

void ChooseCombo() {
    Half().avatar = static_cast<uint16_t>(Chosen("COMBO_LIST"));
    charpreview_Show(Half().avatar);
    ListVoices();
}

void ChooseVoice() { profile_Active().voices[g_side] = static_cast<uint8_t>(Chosen("PLAYERVOICE")); }

void TryVoice() {
    const ComboObj* combo = combo_Find(Half().avatar);
    const int own = combo ? combo->voice : 1, chosen = profile_Active().voices[g_side];
    sndtrig_PlayByName(text_Format("VOICE_%d", {chosen != 0 ? chosen : own}), {}, g_voices);
}

void OnName(WndCode code, const WndMsg& message, intptr_t) {
    if (code != kWndTextChanged) return;
    std::string text(static_cast<const TextMsg&>(message).text);
    if (std::erase_if(text, [](char c) { return !name_MayHold(c); }) > 0)
        return menu_SetText(kScreen, "PLAYERNAME", text);
    SetName(std::string_view(text).substr(0, kMaxProfileName));
}

// Coming and going

void Leave() {
    charpreview_Close();
    sndtrig_Free(g_voices);
}

void Enter() {
    menu_ShowBackgroundMovies(false, true);
    ListProfiles();
    charpreview_Open();
    Fill(menu_IsChecked(kScreen, "SIDE_RED") ? 1 : 0);
    sndtrig_Load("menu.lwf", g_voices);
}

void Reset() {
    profile_Reset(profile_Active(), profile_ActiveLoadouts());
    Leave();
    Enter();
}

void Listen() {
    menu_Listen(kScreen, {{"SIDE_BLUE", kWndActivate, OnActivate<ShowSide<0>>},
                          {"SIDE_RED", kWndActivate, OnActivate<ShowSide<1>>},
                          {"PLAYER", kWndItemPressed, OnItem<ChooseProfile>},
                          {"QUERY_YES", kWndActivate, OnActivate<Reset>},
                          {"ACCEPT", kWndActivate, OnActivate<Store>},
                          {"PLAYERNAME", kWndTextChanged, OnName},
                          {"PLAYER_PREVIEW", kWndCustomDraw, charpreview_OnDraw},
                          {"NATIONALITY", kWndItemPressed, OnItem<ChooseNationality>},
                          {"DIVISION", kWndItemPressed, OnItem<ChooseDivision>},
                          {"COMBO_LIST", kWndItemPressed, OnItem<ChooseCombo>},
                          {"PLAYERVOICE", kWndItemPressed, OnItem<ChooseVoice>},
                          {"TESTPLAYERVOICE", kWndActivate, OnActivate<TryVoice>},
                          {"PLAYERCLASS", kWndItemPressed, OnItem<ChooseClass>}});
    loadoutform_Listen(kScreen);
}

}  // namespace

const MenuPage kProfilePage = {.screen = kScreen, .load = Listen, .show = Enter, .hide = Leave};
