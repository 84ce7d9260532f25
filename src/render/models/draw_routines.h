// render/models/draw_routines.h
//
// What a model knows of the objects that look like it: the routines that draw and pose them. The object classes
// (code/classtables.h) choose them by the tag that each of its levels carries.
#pragma once

#include <span>
#include <string_view>

#include "core/types.h"

struct DCB;
struct GpmModel;
struct GpmRModel;

// Up to four characters, the first in the top byte: "gnrc" is 0x676E7263. Letter case counts.
using RenderTag = uint32_t;
constexpr RenderTag MakeRenderTag(std::string_view name) {
    RenderTag tag = 0;
    for (size_t i = 0; i < 4; ++i) tag = tag << 8 | (i < name.size() ? static_cast<uint8_t>(name[i]) : 0);
    return tag;
}
inline constexpr RenderTag kUnknownRenderTag = '?';

struct PartMatrix {
    FixMatrix matrix;
    bool hidden;
};

using DrawFn = void (*)(GpmRModel& mesh, uint32_t draw_flags, DCB& object, int level);
using PoseFn = std::span<PartMatrix> (*)(GpmModel& model, DCB& object);  // one per part; empty = it has no pose
