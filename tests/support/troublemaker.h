// tests/support/troublemaker.h
//
// A player who wants to spoil the game for the others with requests that everybody may make.
#pragma once

#include "tests/support/bare_player.h"

// Says in one tick whatever costs the host or the others most, `victim` among them.
void DoHisWorst(BarePlayer& mallory, uint8_t victim);
