// characters/local_view.h
//
// What only the local player's own soldier does: he turns by the look keys, his view bobs, and he can fly.
// All of it does nothing while the local player has no soldier.
#pragma once

// One tick of each.
void player_LookKeys();
void player_ViewSway();
void player_FreeFly();

// Forgets where he stood, when he is a new soldier.
void player_ResetViewSway();

// Lets go of all keys and stops him: a menu or a prompt takes over.
void player_CancelAction();
