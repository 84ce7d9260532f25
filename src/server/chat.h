// server/chat.h
//
// The host passes on what players say to those who may hear it.
#pragma once

#include <cstdint>
#include <string_view>

#include "netgame/messages/message.h"

struct SrvPlayer;

// Without control characters and tags, and behind his name. Nothing on a channel that is not the players', and to
// nobody but himself with a word that "filter.txt" lists. What comes faster than anybody types or chooses is dropped.
void server_RelayChat(SrvPlayer& speaker, ChatChannel channel, std::string_view text);

// An entry of the radio menu goes to his team, an emote to those around him.
void server_RelayVoice(SrvPlayer& speaker, uint8_t entry, bool emote);
