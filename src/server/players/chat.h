// server/players/chat.h
//
// The host passes on what players say to those who may hear it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "netgame/messages/message.h"

struct SrvPlayer;

// Without control characters, and behind his name. Nothing on a channel that is not the players', and to
// nobody but himself with a word that "filter.txt" lists.
void server_RelayChat(SrvPlayer& speaker, ChatChannel channel, std::string_view text);

// Whether others may read it: it has no word that "filter.txt" lists.
bool server_MaySay(std::string_view text);

// Without control characters, which only the server's lines may hold. A "<3" stays: where players read each other,
// tags are drawn as text.
std::string server_PlainText(std::string_view text);

// A line of the server's own.
void server_TellPlayer(const SrvPlayer& player, std::string_view text);

// From a host without a player to those of one team. Nothing on another channel than the two for that.
void server_SpeakToTeam(ChatChannel channel, std::string_view text);

// An entry of the radio menu goes to his team, an emote to those around him.
void server_RelayVoice(SrvPlayer& speaker, uint8_t entry, bool emote);
