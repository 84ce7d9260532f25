// session/chat.h
//
// Talking to the other players of a networked game. Each channel is named by the key action that opens its line.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum class ChatChannel : uint8_t;

// Opens the text entry for that channel, if the player may talk on it now.
void chat_OpenLine(int32_t action);

// For the channel that he talked on last.
void chat_OpenLastLine();

// These send a line on their channel. Null, as from a line that was cancelled, and an empty one send nothing.
// A line that he has sent within the last twenty seconds is shown to himself alone.
void chat_SendAll(const char* text);
void key_ChatSend(const char* text);  // his team
void chat_SendCrew(const char* text);
void chat_SendSquad(const char* text);
void chat_SendLocal(const char* text);
void chat_SendRed(const char* text);  // these two from a dedicated server
void chat_SendBlue(const char* text);

// True, and the text is remembered, unless it is such a repetition.
bool con_ChatRepeatFilter(std::string_view text);

// Shows a line that somebody has sent, unless he is ignored, and on the map the friend who has sent it. Debug messages
// go to their own list.
void chat_AddPlayerLine(uint8_t sender, ChatChannel channel, std::string_view text);

// Carries out the control codes of a line from the server, and answers the line without them. "\a" rings.
std::string chat_ApplyCodes(std::string_view text);

// The session's clock has started again.
void chat_Reset();
