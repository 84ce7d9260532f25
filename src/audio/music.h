// audio/music.h
//
// The streamed music. A bank holds the pieces; a script chooses among them by variables that the game sets.
// While no music streams, setting does nothing and reading gives 0.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// False when the sound is off, or a file is missing or damaged. An unknown script name starts the first script.
bool music_Play(std::string_view bank_file, std::string_view script_file, std::string_view script_name);

// Keeps the stream fed. Call once a frame.
void music_Update();

void music_Stop();   // the bank stays open
void music_Close();  // stops first

void music_SetVolume(int32_t volume);  // 0 to 255

// Breaks off for the bank's piece of that number; when it has ended, the script chooses again. False, and nothing
// changes, for one that the bank lacks.
bool music_PlayPiece(int number);

// The variables that the game feeds.
inline constexpr int kMusicVarMission = 1;  // starts at the mission header's value
inline constexpr int kMusicVarBuilding = 2;
inline constexpr int kMusicVarLocation = 3;
inline constexpr int kMusicVarZone = 4;
inline constexpr int kMusicVarEnemyDistance = 5;  // of the nearest, plus 1
inline constexpr int kMusicVarTargeted = 6;       // by that enemy
inline constexpr int kMusicVarHealth = 7;         // percent
inline constexpr int kMusicVarResult = 8;
inline constexpr int kMusicVarBuildingType = 10;

void music_SetVar(int number, int32_t value);
int32_t music_GetVar(int number);
int32_t* music_GetVarPtr(int number);  // null when there is none; good until the music stops

// Runs the script's handler at once with the value's low byte. The end of a mission for one player posts 1 for won,
// else 2. That of a network game posts nothing, on purpose: its result is another for each player.
void music_PostEvent(int32_t value);

// The running script as a saved game holds it.
struct MusicState {
    uint32_t size = 144;
    uint32_t variable_count = 0;
    std::array<int32_t, 32> variables = {};
    uint32_t position = 0;
    uint32_t label = 0;
};
static_assert(sizeof(MusicState) == 144);

MusicState music_SaveState();
void music_RestoreState(const MusicState& state);
