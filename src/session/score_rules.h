// session/score_rules.h
//
// The scoring rules of the game types, which a host may change in "score.ini".
#pragma once

// Replaces the rules by the defaults and what the file says. Runs before the heaps exist.
void score_CreateRules();
void score_FreeRules();
