// server/players/medics.h
//
// A player who has fallen lies there for a while, and a medic of his side can bring him back until then. The others
// see how long that is still possible, and whether he has called (ServerPlayerEntry).
#pragma once

struct DCB;
struct SrvPlayer;

// He has died; with the option for that he calls at once.
void server_BeginWaitForMedic(SrvPlayer& player);
void server_TickWaitForMedic(SrvPlayer& player);

void server_CallMedic(SrvPlayer& player);

void server_MedicHeal(DCB& medic, DCB& patient);

// Brings a dead player back where he lies, with what he carried. The medic, who may be null, scores.
void server_MedicRevive(DCB& patient, DCB* medic = nullptr);
