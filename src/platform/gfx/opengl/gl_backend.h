// platform/gfx/opengl/gl_backend.h
//
// The back end that draws, with OpenGL 3.3.
#pragma once

#include "platform/gfx/backend.h"

namespace gfx {

// Null while the context serves another.
std::unique_ptr<Backend> MakeGlBackend(std::shared_ptr<GlContext> context, const AdapterProfile& profile);

}  // namespace gfx
