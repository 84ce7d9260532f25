// tests/support/model_stage.cpp
#include "tests/support/model_stage.h"

#include <stdexcept>

#include "render/drawing/effect_library.h"
#include "render/models/buffer_pool.h"
#include "render/models/model_buffers.h"
#include "render/models/model_cache.h"

ModelDevice::ModelDevice(test::Drawing drawing, GSize size) : glib(drawing, size) {
    fx_BuildLibrary("", "");
    vbpool_Init(vbpool_ConfigFor(128 << 20));
    vbpool_RecreateAll();
    modelgpm_CreateVertexDecls();
}

ModelDevice::~ModelDevice() {
    modelgpm_FreeVidList();
    modelgpm_UnloadAll();
    modelgpm_ReleaseVertexDecls();
    vbpool_ReleaseAll();
    fx_ReleaseAll();
}

GpmModel& ModelStage::Load(const ModelFile& file, const std::string& name) const {
    modelgpm_Unload(name);
    folder.Put(name + ".3di", file.Encode());
    GpmModel* model = modelgpm_LoadByName(name);
    if (!model) throw std::runtime_error("the model was refused");
    return *model;
}
