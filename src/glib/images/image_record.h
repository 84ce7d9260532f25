// glib/images/image_record.h
//
// What the importers of glib/images/image_import.h share.
#pragma once

#include "glib/images/image_import.h"

inline constexpr size_t kImagePaletteSize = 256;
inline constexpr uint32_t kImageOpaque = 0xFF000000;

// Replaces the pixels by others, which the caller fills, and sets the size; the rest of the record stays. False, and no
// pixels, when the size makes no sense or there is no room.
bool img_AllocPixels(PffImage& image, PffImageSize size, const char* tag);
bool img_AllocPixels(PffImage8& image, PffImageSize size, const char* tag);

// The file, expanded when it is a "BFC1" block.
MemBytes img_LoadExpanded(std::string_view name, const char* tag);

// A TGA file that is in memory; the name is for the report of an unknown kind, which gives zeros. False when its header
// makes no sense.
bool img_DecodeTga(PffImage& image, std::span<const uint8_t> file, std::string_view name);

// Reports the file, and answers kUnreadable.
ImportResult img_Refuse(std::string_view name);

// Reports a file whose pixels are stored in a way that the game does not read.
void img_ReportUnknownKind(std::string_view name);

std::string_view img_BaseName(std::string_view path);
std::string_view img_ShortName(std::string_view path);  // also without its extension, and at most 8 characters
