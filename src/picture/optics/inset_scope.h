// picture/optics/inset_scope.h
//
// The scope that does not fill the screen: a magnified circle at the right of the plain view, with a cross-hair that
// names friends.
#pragma once

#include "render/view.h"

// The pixels that the circle spans on the screen as it is now.
ViewRect render_InsetArea();

// Within the frame's scene, after the world. The caller sets up its own view again afterwards.
void render_InsetScope();
