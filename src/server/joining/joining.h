// server/joining/joining.h
//
// Who is let into a network game. When it is full, those who may come in wait in a queue.
#pragma once

#include "tarn/tarn_np_manager.h"

struct SrvPlayer;

TarnVerdict server_AdmitPlayer(const TarnApplicant& applicant);

// Once a tick, and while the host loads: notices who has gone, and lets the queue move up.
void server_TickJoining();

// Once a second while a mission runs: puts out who does not come to an end with loading it, and who has done nothing
// for minutes while others wait for his place.
void server_JudgePlaces();

// The game has ended, and those who wait for a place are told.
void server_CloseQueue();

// His soldier goes, the others hear of it, and his place is free.
void server_DropPlayer(SrvPlayer& player);
