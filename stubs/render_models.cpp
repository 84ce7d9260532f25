// stubs/render_models.cpp
//
// Stands in for the model cache until it is built.
#include "render/model_cache.h"

GpmModel* modelgpm_LoadByName(std::string_view, bool*) { return nullptr; }
