// glib/images/image_import.h
//
// Pictures from the file layer: TGA, PCX and DDS files read into memory, ready to become textures or terrain maps,
// and PCX files written for snapshots. A record frees its pixels when it goes away.
//
// A file whose pixel data is cut short gives zeros for the rest; one whose header makes no sense gives kUnreadable.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "core/memory/mem.h"

inline constexpr uint32_t kImageUsesIndexZero = 0x01;  // 8-bit pictures only
inline constexpr uint32_t kImagePowerOfTwo = 0x10;     // both sides

inline constexpr int kMaxImageSide = 32767;

struct PffImageSize {
    int width = 0;
    int height = 0;
};

struct PffImageInfo {
    std::string name;  // of the file, without its folder and cut short
    int width = 0;
    int height = 0;
    int pixel_count = 0;

    // For whoever works on the pixels himself; the game leaves that to the textures.
    // Only PCX files set these. An exponent and its mask are set for a side that is a power of two from 2 to 16384.
    uint32_t flags = 0;
    int log2_width = 0;
    int log2_height = 0;
    uint32_t x_mask = 0;
    uint32_t y_mask = 0;
};

// Rows run from the top down.
struct PffImage : PffImageInfo {
    MemArray<uint32_t> pixels;  // 0xAARRGGBB
};

struct PffImage8 : PffImageInfo {
    MemBytes pixels;             // palette indices
    MemArray<uint32_t> palette;  // 256 colours 0x00RRGGBB
};

enum class ImportResult {
    kOk = 0,
    kMissing = 1,     // the record is as it was
    kUnreadable = 2,  // damaged, or no memory
    kNot8Bit = 3,     // a PCX file of another depth
};

enum class ImageWriteResult { kOk = 0, kCannotWrite = 1, kNoPixels = 2, kNoMemory = 3 };

// Takes every TGA as stored bottom row first, whatever its header says. The file may be a "BFC1" block.
ImportResult ImportTGAFromPff32(PffImage& image, std::string_view name);

// A PCX with a palette or with three colour planes; alpha is 255.
ImportResult ImportPCXFromPff32(PffImage& image, std::string_view name);

// Any of them, or a PNG, as the end of its name says: ".tga", ".pcx", ".png". A name with another end is kUnreadable.
ImportResult ImportPicture(PffImage& image, std::string_view name);

// A PCX with a palette, kept as indices.
ImportResult ImportPCXFromPff(PffImage8& image, std::string_view name);

// A DDS file as it is, for the graphics library to make a texture of. The file may be a "BFC1" block.
ImportResult ImportDDSFromPff32(MemBytes& dds_file, std::string_view name);

// The top level of a DDS file, decoded.
ImportResult DecompressDDSFromPff32(std::string_view name, PffImage& image);

void img_Free(PffImage& image);
void img_Free(PffImage8& image);

// A cleared picture. False, and an empty record, when there is no room or a side is not 1 to kMaxImageSide.
bool img_Create32(PffImage& image, PffImageSize size);
bool img_Create8(PffImage8& image, PffImageSize size);

// Each new pixel is the mean of four old ones. After false nothing has changed.
bool img_Resample(PffImage& image, PffImageSize size);

// What stands in a PCX header's sixteen colours, which no 24-bit picture uses.
enum class SmallPalette { kZeros, kGreys };

// As a 24-bit PCX on a plain path. After a failure an older file of that name is as it was.
ImageWriteResult img_WriteFile(const PffImage& image, std::string_view path,
                               SmallPalette palette = SmallPalette::kZeros);

// In bytes, with the palette.
size_t img_DataSize(const PffImage& image);
size_t img_DataSize(const PffImage8& image);
