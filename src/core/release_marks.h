// core/release_marks.h
//
// Where this copy of the game came from, as the loose files "CC.BIN" and "assets.cd" tell.
#pragma once

#include <cstdint>
#include <string>

// Empty and 0 where a file is missing or too short.
struct ReleaseMarks {
    std::string channel_code;   // two characters at most; sent with online requests
    uint32_t channel_word = 0;  // goes into the server's descriptor
    std::string assets_path;    // two characters at most
};

// As start-up read them.
inline ReleaseMarks sys_ReleaseMarks;

ReleaseMarks sys_ReadReleaseMarks();
