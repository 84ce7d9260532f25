// menus/pages/statistics_page.h
//
// How everybody did in the network game that has just ended.
#pragma once

#include "menus/menu.h"

extern const MenuPage kStatisticsPageCode;
