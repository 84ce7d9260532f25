// tests/support/reset_game.h
#pragma once

// The game's records as a new process finds them. It runs after every test, and where a fixture ends.
void ResetGame();
