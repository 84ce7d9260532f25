// menus/pages.h
//
// Which page has which code. A page that has none is only what its mark-up says.
#pragma once

#include <string_view>

#include "menus/menu.h"

const MenuPage* menu_PageOf(std::string_view screen);  // null when it has none
