// core/release_marks.h
//
// Through which channel this copy of the game was sold, as the loose file "CC.BIN" tells. The online service is told.
#pragma once

#include <cstdint>
#include <string>

// Empty and 0 where the file is missing or too short.
struct ReleaseMarks {
    std::string channel_code;  // two characters at most
    uint32_t channel_word = 0;
};

// As start-up read them.
inline ReleaseMarks sys_ReleaseMarks;

ReleaseMarks sys_ReadReleaseMarks();
