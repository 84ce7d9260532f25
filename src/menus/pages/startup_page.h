// menus/pages/startup_page.h
//
// The title.
#pragma once

#include "menus/menu.h"

extern const MenuPage kStartupPage;
