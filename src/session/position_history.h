// session/position_history.h
//
// With "/PROFILE name" every game records where its players went, for tools outside the game. Without an open file
// all of this does nothing.
#pragma once

#include <cstdint>
#include <string_view>

struct DCB;

// False when the file cannot be made; the game goes on without.
bool trackrec_Open(std::string_view name);
void trackrec_Close();

void trackrec_AddPlayer(const DCB& soldier);

// A frame is its number, then the positions.
void trackrec_WriteValue(uint32_t frame);
void trackrec_WritePosition(const DCB& soldier);

void trackrec_WritePbrk(const DCB& soldier);  // he has respawned
void trackrec_WritePrem(const DCB& soldier);  // his player has left
