// mission/debug/list_pages.h
//
// The debug pages that list what the game holds, from where they are scrolled to: 5 the particle effects that play,
// 6 the nearest vehicle's mind, 7 and 8 the objects that move and those that stand, 9 one kind of item, 10 the minds of
// all vehicles, 12 the mission's events, 23 the blocks of the main heap.
#pragma once

#include <string>
#include <vector>

// What is to be seen of DebugPage's page; empty for every other page.
std::vector<std::string> debug_ListPage();
