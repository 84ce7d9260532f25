// menus/options/options_page.h
//
// The options that are reached from the title.
#pragma once

#include "menus/menu.h"

extern const MenuPage kOptionsPage;
