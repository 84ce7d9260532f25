// menus/menu_input.h
//
// The mouse and the keys as the browser wants them, for whichever state shows it.
#pragma once

void menu_TakeInput();
void menu_ReleaseInput();

// Lets another routine have the mouse for a while, as when a button is caught for a command.
void menu_TakeMouse();
void menu_ReleaseMouse();
