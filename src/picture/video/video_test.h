// picture/video/video_test.h
//
// The test of a new graphics card, run at start-up before the display mode is set. The player picks the card in a
// dialog; the test then finds the display modes that work and the settings that suit, and saves them in "game.cfg".
#pragma once

// Lists the first three adapters. False, after a box for the player, when there is none.
bool vid_ListDevices();

// The card that GameCfg names is not the one listed under its number.
bool vid_DeviceChanged();

// True when the test was passed, or skipped because the file "_VIDTEST.TXT" is there. False when the player cancelled
// it or no mode works; the game must not start then.
bool vid_RunVideoTest();
