// tools/menus/film_writer.h
//
// Encodes a film, picture by picture, with the libraries that the game decodes it with.
#pragma once

#include <memory>

#include "tools/picture.h"
#include "tools/sounds/synth.h"

inline constexpr int kFilmRate = 25;  // pictures in a second
inline constexpr int kFilmSoundRate = 22050;

class FilmWriter {
public:
    FilmWriter(int width, int height, const Signal& sound);  // even numbers
    ~FilmWriter();

    void Add(const Picture& picture);
    Bytes Finish();

private:
    struct Encoder;
    std::unique_ptr<Encoder> encoder_;
};
