// server/administration/bans.h
//
// Who is put out of a network game, and who may not come in: the addresses of "banned.txt" and the machines of
// "banlist.txt". Both are plain text, for the host to edit while no server runs.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

struct SrvPlayer;
enum class NetReason : int32_t;

inline constexpr size_t kMostBarred = 512;  // then the one who was barred first may come again

// Reads "banned.txt", one address and name a line.
void server_LoadBans();

// Writes it, when anybody was barred since.
void server_SaveBans();

// Forgets the machines; a network game's host then reads "banlist.txt", one id a line, or writes an empty one.
void server_LoadPcidBans();

bool server_IsBarred(uint32_t ip, std::string_view machine_id);

// By the address that he plays from. False for the host's own player, who cannot be barred.
bool server_Bar(const SrvPlayer& player);

// Closes his connection; the next tick frees his place. He reads the text, and the log gets the cause. The host's own
// player stays.
void server_Punt(const SrvPlayer& player, NetReason reason, std::string_view text, std::string_view cause);

// Once a second while a mission runs: puts out whose line has been slower or faster for some time than the host's
// settings allow.
void server_JudgeLines();

// Rewrites "punt.log" with the last of those who were put out since the program started.
void server_WritePuntLog();

// Where each is noted at once when the command line asks for it.
inline constexpr char kPuntTraceFile[] = "_PUNT.TXT";
