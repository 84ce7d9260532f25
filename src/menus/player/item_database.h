// menus/player/item_database.h
//
// The page "ITEM_DATABASE": vehicles and weapons to be looked at from all sides. A click on the model takes its colours
// away, so that its shape is seen.
#pragma once

#include "menus/menu.h"

extern const MenuPage kItemDatabasePage;
