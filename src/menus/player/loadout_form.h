// menus/player/loadout_form.h
//
// The lists of weapons, clips and grenades on the profile page and on the armoury's page. Both have windows of the same
// names, and only one of them is open at a time, so there is one form: it works on the page that was filled last.
#pragma once

#include <string_view>

#include "session/game_record.h"
#include "settings/loadout_text.h"

struct LoadoutRules {
    int side = 0;  // 0 blue, 1 red
    int char_class = kClassRifleman;
    const WeaponAvailability* available = nullptr;  // null: everything is
};

// Lets the form hear the page's windows.
void loadoutform_Listen(const char* screen);

// Lists what the rules allow, and chooses what the text names of it.
void loadoutform_Fill(const char* screen, const LoadoutRules& rules, const LoadoutText& chosen);

// What is chosen now, with the knife and the medic's bag, which nobody has to choose.
LoadoutText loadoutform_Text();
