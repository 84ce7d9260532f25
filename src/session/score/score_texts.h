// session/score/score_texts.h
//
// How the score table reads: the titles of its columns (numbers of ScoreField), and what stands below them.
#pragma once

#include <cstdint>
#include <string>

enum class TitleLength { kShort, kFull };
std::string score_ColumnTitle(int field, TitleLength length);
std::string score_CellText(int field, int32_t value);

// How a side or a player stands in the running game: minutes and seconds where a hill is held.
std::string score_StandingText(int32_t score);
