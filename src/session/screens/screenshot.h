// session/screens/screenshot.h
//
// Screenshots: numbered pictures in the game's folder, JPEG unless TGA is asked for. A failure skips the picture.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "glib/device/caps.h"

// A developer's key sets it, for pictures at their best: screenshots are TGA files, and models are drawn at their
// finest. From the next mission on so are the ground and the reflections.
inline bool ss_CaptureFlag = false;

// Saves the last frame under the first free number.
void ss_NextFileName();

void ss_TakeTgaSnapshot(std::string_view file);

// Run-length encoded, 24 bits. The pixels are 0x00RRGGBB, top row first.
void ss_WriteTga(std::string_view file, std::span<const uint32_t> pixels, GSize size);
