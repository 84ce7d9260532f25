// server/objects.h
//
// What the host does to objects, and tells the other machines of them. Nothing on a machine that is not the host.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/types.h"

struct DCB;
struct SkyChange;
struct SrvPlayer;
enum class FlagDeed : uint8_t;

// Frees it everywhere, with the charges that a player's soldier has placed. Accepts null.
void server_RemoveObject(DCB* object);

// Takes the hit points of everything in the building and on its roof that has any to lose, and has it find that out at
// once.
void server_DestroyObjectsIn(const DCB& building);

// When the owner has placed more than `limit` charges of that item, the one farthest from him goes.
void server_FindNearestOfKind(const DCB& owner, int32_t item_type_id, int limit);

// It blows up, on every machine. Who destroyed it answers for the damage.
void server_SendBlastEvent(const DCB& object);

// A sound for every player, the host's own too.
void server_SendObjectInfo(std::string_view sound, FixVec3 pos);

// For the other machines, where the host has shown it already.
void server_SendHudObjective(int32_t slot, bool won, int32_t value, uint8_t extra);
void server_SendHudMessage(int32_t value, std::string_view text_key);
void server_SendLightSwitches();
void server_SendWeather();
void server_SendCeaseFire();
void server_ChangeSky(const SkyChange& change);     // on this machine too
void server_TellPlayerRules();                      // of the script, when they have changed
void server_SendMissionState(const SrvPlayer& to);  // these, lasting effects and the objectives so far, to a newcomer

inline constexpr int32_t kWholeObject = -1;  // as a state's value, in place of a part or a stage

// These matter in a network game only.
void server_SendPlayerState(const DCB& object, int32_t value);  // it was destroyed, or has reached that stage
void server_SendRemoved(const DCB& soldier);                    // he has died
void server_SendPartState(const DCB& object, int part, const SrvPlayer* to = nullptr);  // a door; null: to all
void server_SendDestroyed(const DCB& flag);                        // where a thing that is carried about is
void server_NotifyGoalEvent(const DCB& carrier, const DCB& goal);  // he has taken it
void server_NotifyKindDestroyed(const DCB& flag);                  // it has gone home by itself
void server_SendFlagNews(FlagDeed deed, const DCB& doer);
void server_SendFlags(const SrvPlayer& to);  // where they are, to one who has just come
