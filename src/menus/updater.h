// menus/updater.h
//
// The program that brings the game up to date is another one, "update.exe" in the game's folder. A game may lack it.
#pragma once

// Starts it and ends the game, so that its files can be replaced. Nothing happens when there is none.
void menu_LaunchUpdater();
