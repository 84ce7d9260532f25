// render/models/collision_view.h
//
// The developer's view of a model: the faces of its collision hull, coloured by what they are made of.
#pragma once

#include "core/types.h"
#include "glib/result.h"

class GDynamicVB;
struct GpmModel;

// Draws at once, into a scene that has been begun. The buffer holds vertices of 44 bytes.
GResult modelgpm_DrawCollision(const GpmModel& model, const Mat4& world, GDynamicVB& buffer);
