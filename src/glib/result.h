// glib/result.h
//
// What the operations of the graphics library answer: 0 for success, else one of these codes.
#pragma once

#include <cstdint>

using GResult = int32_t;

inline constexpr GResult GERR_OK = 0;
inline constexpr GResult GERR_FAIL = -1;

inline constexpr GResult GERR_ALREADY = -32768;      // started, or device made, twice
inline constexpr GResult GERR_NOT_READY = -32767;    // not started, or no device yet
inline constexpr GResult GERR_NO_D3D = -32765;       // the machine's graphics could not be opened
inline constexpr GResult GERR_DEVICE_LOST = -32759;  // and it cannot be reset yet
inline constexpr GResult GERR_IN_SCENE = -32758;     // a scene was begun inside a scene
inline constexpr GResult GERR_MODE_OK = -32753;      // no failure: the display mode can be had

inline constexpr GResult GERR_BAD_ARG = -65280;
inline constexpr GResult GERR_BAD_OBJECT = -65279;  // null, or not a live object of the library

inline constexpr GResult GERR_SET_TARGET = -28672;
inline constexpr GResult GERR_SET_VIEWPORT = -28671;
inline constexpr GResult GERR_RESTORE_TARGET = -28670;
inline constexpr GResult GERR_NO_TARGET_TEXTURE = -28669;
inline constexpr GResult GERR_NO_DEPTH_FORMAT = -28668;
