// stubs/render_model_buffers.cpp
//
// Stands in for the models' side of the buffer pools.
#include "render/model_buffers.h"

void modelgpm_ForgetResource(GpmModel&, MeshRecord&, const VbPoolAlloc&) {}
