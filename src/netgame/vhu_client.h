// netgame/vhu_client.h
//
// The client of the online service, as far as a running game has to do with it.
#pragma once

// Its work of one tick.
void vhu_Update();

// It was logged on and is no more, which ends an online game.
bool vhu_IsConnectionLost();

// Tells the service what is being played here.
void vhu_SendHostUpdate();
