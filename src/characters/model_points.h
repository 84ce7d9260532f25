// characters/model_points.h
//
// The named points of an object's model (seats, posts, the hook of a rope) as they lie in the world just now.
// A wreck answers with the points of its wreck model.
#pragma once

#include <optional>
#include <string_view>

#include "core/types.h"

struct DCB;

// The number of the first point of that name, from 1; 0 when there is none. Letter case does not count.
int model_FindPoint(const DCB& object, std::string_view name);

// The name of a point; empty when there is none.
std::string_view model_PointName(const DCB& object, int number);

// Where the point is and which way it looks. Nothing when the model lacks it, or has no pose.
std::optional<Placement> model_FindNode(DCB& object, int number);
std::optional<Placement> model_FindNode(DCB& object, std::string_view name);

// Hangs a soldier on the point "attach" of the vehicle with that `ssn`, if there is one with such a point.
void dcb_AttachToKeyObject(int32_t key, DCB& soldier);
