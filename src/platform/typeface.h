// platform/typeface.h
//
// The typefaces that are installed on the machine, as grey pictures of single characters. A family that is not
// installed is replaced by the nearest one that is, unless the caller wants none other.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct PlFaceStyle {
    std::string family;
    bool bold = false;
    bool italic = false;
    bool exact = false;  // another family won't do
};

struct PlFaceFile {
    std::string path;
    int index = 0;  // of the face within the file
};

// Nothing on a machine without a scalable typeface, or without this family where another won't do.
std::optional<PlFaceFile> pl_FindFace(const PlFaceStyle& style);

struct PlGlyph {
    int advance = 0;  // from this character's pen position to the next one's
    int left = 0;     // of the picture, from the pen position
    int top = 0;      // of the picture, downwards from the top of the line
    int width = 0;
    int height = 0;
    std::vector<uint8_t> coverage;  // row by row; 255 is all ink
};

class PlTypeface {
public:
    // `em_pixels` is the height of the type without the gap between lines. Null when no face can be opened that size.
    static std::unique_ptr<PlTypeface> Open(const PlFaceStyle& style, int em_pixels);
    ~PlTypeface();

    int LineHeight() const;

    // A character of the game's code page. One that cannot be drawn comes back empty.
    PlGlyph Render(uint8_t character);

private:
    struct Face;
    explicit PlTypeface(std::unique_ptr<Face> face);

    std::unique_ptr<Face> face_;
};
