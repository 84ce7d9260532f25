// platform/movie.cpp
#include "platform/movie.h"

#include <dlfcn.h>

#include <cstdio>
#include <string>

#include "platform/files.h"
#include "platform/program.h"
#include "platform/time.h"

namespace {

using FilmDoor = PlMovie* (*)(const char* file, uint32_t (*ticks)());

// The library lies beside the program, which runs without films where it is missing.
FilmDoor OpenDecoder() {
    const std::string program = pl_ProgramPath();
    const std::string path = program.substr(0, program.rfind('/') + 1) + "film_decoder.so";
    if (void* library = dlopen(path.c_str(), RTLD_NOW)) return reinterpret_cast<FilmDoor>(dlsym(library, "film_Open"));
    std::fprintf(stderr, "There are no films: %s\n", dlerror());
    return nullptr;
}

}  // namespace

std::unique_ptr<PlMovie> PlMovie::Open(std::string_view path) {
    const std::string file = pl_ResolvePath(path);
    if (!pl_FileInfo(file)) return nullptr;
    static const FilmDoor open = OpenDecoder();
    return std::unique_ptr<PlMovie>(open ? open(file.c_str(), pl_Ticks) : nullptr);
}
