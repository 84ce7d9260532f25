// platform/movie.h
//
// Films: the machine's decoder shows them frame by frame, in time with a clock of their own, and plays their sound by
// itself. The form is told by the content, whatever the file is named.
//
//     std::unique_ptr<PlMovie> movie = PlMovie::Open("intro.bik");
//     while (movie->Turn() != PlMovie::kEnded) { ... draw movie->Pixels() ... }
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

#include "platform/window.h"

class PlMovie {
public:
    // Null when the file or the decoder is missing, or the file is no film that can be decoded.
    static std::unique_ptr<PlMovie> Open(std::string_view path);
    virtual ~PlMovie() = default;

    virtual PlSize Size() const = 0;

    // Decodes the next frame when its time has come; frames whose time has passed are left out.
    enum Step { kSameFrame, kNewFrame, kEnded };
    virtual Step Turn() = 0;

    // The frame, row by row: red, green and blue in the low 24 bits.
    virtual std::span<const uint32_t> Pixels() const = 0;

    virtual void Rewind() = 0;
};
