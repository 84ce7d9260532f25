// glib/device/program_list.h
//
// Linking one of the card's programs takes long enough to be seen as a hitch. "programs.txt" lists those that the game
// is known to draw with, and a level's start links them all.
#pragma once

// Without the file, or without a device, programs are linked as they are met.
void vid_LinkPrograms();
