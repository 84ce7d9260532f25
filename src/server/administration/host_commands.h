// server/administration/host_commands.h
//
// What the host of a network game can do from his keys and his console, and the screen that he does it on.
#pragma once

#include <cstdint>
#include <string_view>

// A line of the host's console: one of the commands below, or a key action by its name. False when it is neither.
bool server_RunCommand(std::string_view line);

// False when the line is no such command.
bool server_AdminStat(std::string_view line);
bool server_AdminBan(std::string_view line);

// "ceasefire" (nobody can shoot), "halt" (the world stands still) and "stopai" (the mission's script does) switch on
// and off; "mute NUMBER" keeps what that player says from the others, or no longer.
bool server_AdminOrder(std::string_view line);

// Nothing when there is no such player.
void server_PuntByIndex(int player_no, const char* text_key, int32_t reason);
void server_ShowPlayerLine(int player_no);  // bars him

// Lets packets wait for so long, 100 ms at most, and go out together: fewer of them on a narrow line.
void server_ShowDelay(int32_t milliseconds);
void server_ShowDebugCounts();  // players with wrong data: 1 to 4 were put out, 5 to 8 stayed (ServerValues)

// Flips Server.locked.
void server_ToggleLobbyFlag();

// How the game stands, and who plays. Server.screen_list_page shows where the players are in place of what they did.
void server_DrawScreen();
void server_ScreenScrollUp();
void server_ScreenScrollDown();
