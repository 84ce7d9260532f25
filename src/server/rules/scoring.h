// server/rules/scoring.h
//
// What happens in a fight, turned into score events (session/score/score_events.h) and the mission's figures.
// Nothing on a machine that is not the host. Whoever did it may always be null.
#pragma once

struct DCB;

// The victim has just been killed or destroyed. Call it once for each death.
void server_ScoreTeamEvent(DCB& victim, DCB* killer);

// An object of the world has become a wreck: the others are told, and a target of the enemy scores.
void server_ScoreWithUpdate(DCB& object, DCB* attacker);

// The victim was hit by a round or a blast.
void server_ScorePlayerEvent(DCB* shooter, DCB& victim);

// He has hurt somebody: his crosshair shows it.
void server_ConfirmHit(const DCB* shooter, const DCB& victim);

// A player's soldier has died, of whatever. His `killer` scores now, when all that is known of the kill is noted.
void server_ScorePlayerDeath(DCB& soldier);

// He has picked a flag up.
void server_ScoreEvent10(DCB& carrier);

// He has brought the flag that he carries to its goal: he scores, and it goes home.
void server_ReturnCarriedObject(DCB& carrier);

// He has touched his own flag away from its base: he scores, and it goes home.
void server_SaveFlag(DCB& soldier, DCB& flag);
