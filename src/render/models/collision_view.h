// render/models/collision_view.h
//
// The developer's view of a model: the faces of its collision hull, coloured by what they are made of.
#pragma once

#include "core/types.h"
#include "glib/result.h"

struct GpmModel;

// Draws at once, into a scene that has been begun, through the shared dynamic vertex buffer.
GResult modelgpm_DrawCollision(const GpmModel& model, const Mat4& world);
