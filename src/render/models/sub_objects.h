// render/models/sub_objects.h
//
// Where the parts of one model instance are. The game gives each sub-object a matrix (the object's own, or a bone's);
// the model's controllers then turn, scale and slide the parts about their pivots, children with their parents.
#pragma once

#include <span>

#include "core/types.h"

struct GpmRModel;

// A part whose matrix ends in 0 is not drawn.
inline constexpr bool IsHiddenPart(const Mat4& matrix) { return matrix.m[3][3] == 0; }
inline constexpr void HidePart(Mat4& matrix) { matrix.m[3][3] = 0; }

// One matrix for each sub-object; they may be the inputs themselves. They are good until the next call has ended, so a
// gun can be placed by a part of its carrier. Sub-objects beyond the inputs take the last one, so a single matrix
// places a whole model. `instance`, if given, is applied after all else.
std::span<const Mat4> modelgpm_CalcSubObjMatrices(const GpmRModel& level, std::span<const Mat4> inputs,
                                                  const Mat4* instance);
