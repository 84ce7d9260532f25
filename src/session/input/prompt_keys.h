// session/input/prompt_keys.h
//
// Keys that mean something else while a prompt or an overlay is shown: its letters, its digits, its pages.
#pragma once

// Takes the letters for yes, no, restart, advanced and save from the string table, so that they suit its language.
void key_LoadHotLetters();

// Is offered every key before the bindings are. True when it has taken it.
bool key_CharInput(int key);
