// characters/soldier/steps.h
//
// The steps that a soldier's tick is made of. soldier_MoveOrg2 (player_tick.cpp) and soldier_MoveOrg1
// (computer/computer_tick.cpp) are lists of them; they hand one SoldierTick from step to step. Steps that begin with
// `soldier_` serve both, `player_` any player's soldier and `trooper_` a computer soldier.
#pragma once

#include <optional>

#include "characters/soldier/body.h"
#include "weapons/collide.h"

// PersonDcb::bumped: how a computer soldier's way stands.
inline constexpr uint8_t kWayFree = 0;
inline constexpr uint8_t kBlocked = 1;
inline constexpr uint8_t kOnDetour = 2;
inline constexpr uint8_t kBlockedAgain = 3;  // only a detour that leads on to the goal will do

struct SoldierTick {
    PersonDcb& soldier;  // has an item and a main animation layer
    uint32_t beat;       // the game's tick; each computer soldier's is shifted, so that a crowd spreads its work
    bool of_player;
    AnimMotion motion = {};
    FixVec3 walk = {};  // the motion's x and y, turned into the world

    bool Every(uint32_t ticks) const { return beat % ticks == 0; }
};

// Notes where he was, and advances his animation.
SoldierTick soldier_BeginTick(PersonDcb& soldier, uint32_t beat, bool of_player);

// smoothing.cpp: a soldier whom another machine moves

// A step towards his last network state. False when a client has heard nothing of him for so long that he stands still.
bool soldier_FollowNetwork(const SoldierTick& tick);

// His machine may know better where a player is, by that length. Honest ones differ by little, and if their word always
// counted, others would run on that alone.
bool soldier_MayBeCorrected(const PersonDcb& soldier, int32_t way);

// death.cpp

// Starts his death when his hit points are gone, and counts his body down. False when it has been freed.
bool soldier_DieOrDecay(const SoldierTick& tick);

// A death that no round has caused. His class hears of it, and the killer may be null.
void soldier_Perish(PersonDcb& soldier, DCB* killer);

// Whether he has a spawner that his team does not hold.
bool trooper_IsLockedOut(const PersonDcb& soldier);

// bearing.cpp: where view and body point

void player_TurnBodyAfterView(const SoldierTick& tick);
void player_LimitViewPitch(PersonDcb& soldier);
void player_SettleView(PersonDcb& soldier);  // from a carrier's pitching and from a change of weapons
void trooper_Turn(const SoldierTick& tick);
void trooper_KeepViewNearBody(PersonDcb& soldier);
void soldier_ShakeOffRecoil(PersonDcb& soldier);  // lean and the error of moving fade with it

// posture.cpp: how the body lies, and where the head is

void soldier_TiltBody(const SoldierTick& tick);
void soldier_RollHead(const SoldierTick& tick);
void soldier_PlaceHead(const SoldierTick& tick);

// riding.cpp

void soldier_MoveWithCarrier(const SoldierTick& tick);
void soldier_HoldSeat(const SoldierTick& tick);
void soldier_NoteDriver(PersonDcb& soldier);  // every 16 ticks

// locomotion.cpp: walking, falling and jumping

void player_Locomote(SoldierTick& tick);
void trooper_Locomote(SoldierTick& tick);
bool player_HasJustJumped(const PersonDcb& soldier);
void player_Lean(PersonDcb& soldier, int32_t rate);
void trooper_ShowParachute(PersonDcb& soldier);  // he hangs in one, but it does not hold him

// contact.cpp

struct Footing {
    int32_t height;                      // of his feet above what he stands on; 0 or less is on it
    std::optional<ClimbContact> ladder;  // that he climbs
};

// Pushes him out of things and other people, lets him feel what he touches, and makes what is under him his `parent`.
Footing soldier_GroundContact(PersonDcb& soldier, const AnimMotion& motion);

// touch.cpp: what a contact does besides pushing

void soldier_TouchObject(DCB& object, PersonDcb& soldier);  // loose items, flags and their bases
void soldier_TouchVolumes(DCB& object, PersonDcb& soldier, FlagSet<Contact> volumes);
void soldier_MeetVehicle(DCB& vehicle, PersonDcb& soldier);  // that has pushed him

// climbing.cpp: ladders and ropes

// A ladder was touched. False when he leaves it alone.
bool soldier_GripLadder(PersonDcb& soldier, const ClimbContact& ladder, bool was_climbing);
void player_LeaveLadderAtItsEnd(PersonDcb& soldier);
void player_ClimbByKeys(PersonDcb& soldier);
void soldier_StepOffLadder(PersonDcb& soldier, int32_t ladder_yaw);  // backwards
void trooper_Climb(PersonDcb& soldier, const ClimbContact& ladder);

// Where he holds the rope that he is attached to; nothing without one.
std::optional<FixVec3> trooper_FindRopeHold(const PersonDcb& soldier);
void trooper_GripRope(PersonDcb& soldier);                  // pulls it straight as far down as he is
bool trooper_HangOnRope(PersonDcb& soldier, FixVec3 hold);  // false while he is too far from it, and once he lets go

// swimming.cpp

void soldier_Swim(const SoldierTick& tick);   // also finds out whether he does
void player_UseAir(const SoldierTick& tick);  // under water; without any left he drowns

// player_actions.cpp

void player_CountTimers(const SoldierTick& tick);
void player_ChooseUpperAction(PersonDcb& soldier);
void player_ChooseBodyAction(const SoldierTick& tick);
void soldier_PlayMarkerSounds(const SoldierTick& tick);

// Plays the reaction to a hit on, by one step of 16 ticks.
void soldier_CountHitReaction(PersonDcb& soldier);
int32_t soldier_HitReactionAction(const PersonDcb& soldier);  // kAnimReset without one

// local_aim.cpp: the local player's soldier only

void player_TraceAim(PersonDcb& soldier);
void player_LockTarget(PersonDcb& soldier);
void player_SoundLock(const PersonDcb& soldier);
void player_AddMotionError(PersonDcb& soldier);
void player_Breathe(const SoldierTick& tick);
void player_ResetBreathing();

// surroundings.cpp

void player_HearRain(const PersonDcb& soldier);  // the local player's soldier, or whom he watches
void player_FeelSurroundings(PersonDcb& soldier);
void player_Suffer(PersonDcb& soldier, int32_t hit_points);  // by nobody's hand; the host decides
