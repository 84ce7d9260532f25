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
    // Null when the file is missing, or is no film that can be decoded. The volume is 0 to 255.
    static std::unique_ptr<PlMovie> Open(std::string_view path, int volume = 255);
    ~PlMovie();
    PlMovie(const PlMovie&) = delete;
    PlMovie& operator=(const PlMovie&) = delete;

    PlSize Size() const;

    // Decodes the next frame when its time has come; frames whose time has passed are left out.
    enum Step { kSameFrame, kNewFrame, kEnded };
    Step Turn();

    // The frame, row by row: red, green and blue in the low 24 bits.
    std::span<const uint32_t> Pixels() const;

    void Rewind();

    // It stands still, and goes on from there.
    void Pause(bool paused);

private:
    struct Decoder;
    explicit PlMovie(std::unique_ptr<Decoder> decoder);
    std::unique_ptr<Decoder> decoder_;
};
