// render/models/model_cache.cpp
#include "render/models/model_cache.h"

#include <algorithm>
#include <set>
#include <vector>

#include "core/error_log.h"
#include "core/text/strings.h"
#include "render/drawing/material_binding.h"
#include "render/models/gpm_model.h"
#include "render/models/gpm_reader.h"
#include "render/models/model_buffers.h"

// Owns every loaded model and finds it by file name, so a second request returns the same object.
// A new model is read, given its sizes and load options, and only then added to the list. Between
// modelgpm_BuildVidList and modelgpm_FreeVidList new models get their materials at once; outside
// that time modelgpm_PrepareBuffers binds them at the first draw. A model's address holds until it
// is freed.
GpmLoadOptions ModelLoadOptions;

namespace {

constexpr size_t kMaskedUserpoints = 16;

std::vector<std::unique_ptr<GpmModel>> g_models;
std::set<std::string> g_reported;  // in capitals
std::vector<uint32_t> g_vid_list;
bool g_level_resources_exist = false;
bool g_keeps_geometry = true;

// Everything from the first dot on is replaced, so "tank", "tank.3di" and "tank.old.x" all become
// "tank.3DI".
std::string FileNameOf(std::string_view name) { return std::string(name.substr(0, name.find('.'))) + ".3DI"; }

GpmModel* FindLoaded(std::string_view file_name) {
    for (const auto& model : g_models) {
        if (str_EqualNoCase(model->file_name, file_name)) return model.get();
    }
    return nullptr;
}

// Only drawing reads it.
void DropGeometry(GpmModel& model) {
    for (const auto& level : model.levels) {
        if (!level) continue;
        level->vertex_data = {};
        level->indices = {};
    }
}

std::unique_ptr<GpmModel> ReadModel(const std::string& file_name) {
    auto model = std::make_unique<GpmModel>();
    const GpmReadResult result =
        file_name.size() > kMaxModelFileName ? GpmReadResult{"too long a name"} : modelgpm_ReadFile(file_name, *model);
    // Returning here destroys the partly filled model. The load options are not yet cleared.
    if (!result) {
        modelgpm_ReportOnce("model " + file_name + ": " + result.fault);
        return nullptr;
    }

    const GpmBufferSizes sizes = modelgpm_GetBufferSizes(*model);
    model->size_word = static_cast<uint32_t>(sizes.vertex_bytes + sizes.index_bytes);
    model->file_name = file_name;
    model->load_tag = ModelLoadOptions.tag;
    model->load_mask = ModelLoadOptions.mask;
    // The options apply to one model that is really read; finding a loaded one does not use them
    // up.
    ModelLoadOptions = {};
    if (!g_keeps_geometry) DropGeometry(*model);
    return model;
}

// An empty name matches nothing, so points without a name are not found by asking for "".
bool HasName(const GpmUserpoint& point, std::string_view name) {
    return !name.empty() && str_EqualNoCase(std::string_view(point.name), name);
}

}  // namespace

GpmModel* modelgpm_LoadByName(std::string_view name, bool* is_new) {
    if (is_new) *is_new = false;
    if (name.empty()) return nullptr;  // a slot that a definition leaves empty is no fault
    const std::string file_name = FileNameOf(name);
    if (GpmModel* loaded = FindLoaded(file_name)) return loaded;

    std::unique_ptr<GpmModel> model = ReadModel(file_name);
    if (!model) return nullptr;
    if (g_level_resources_exist) modelgpm_RebindModelTextures(*model);
    if (is_new) *is_new = true;
    // The list holds pointers, so a model stays where it is when the list grows.
    return g_models.emplace_back(std::move(model)).get();
}

void modelgpm_Unload(std::string_view name) {
    if (GpmModel* model = FindLoaded(FileNameOf(name))) modelgpm_Free(*model);
}

void modelgpm_UnloadAll() {
    while (!g_models.empty()) modelgpm_Free(*g_models.back());
    // Faults already reported may be reported again after this.
    g_reported.clear();
    g_keeps_geometry = true;
}

void modelgpm_KeepNoGeometry() { g_keeps_geometry = false; }

void modelgpm_ShutdownReport() { modelgpm_UnloadAll(); }

void modelgpm_Free(GpmModel& model) {
    // The room goes back while the levels that own it still exist. Afterwards the reference is
    // dead.
    modelgpm_ClearLodState(model);
    std::erase_if(g_models, [&](const auto& loaded) { return loaded.get() == &model; });
}

std::span<const std::unique_ptr<GpmModel>> modelgpm_LoadedModels() { return g_models; }

void modelgpm_ReportOnce(const std::string& line) {
    // The set compares capitals, so lines that differ only in case count as one, but the line is
    // logged as given.
    if (g_reported.insert(str_UpperCopy(line)).second) sys_ReportError("%s", line.c_str());
}

const GpmUserpoint* modelgpm_FindUserpointByName(const GpmModel* model, std::string_view name) {
    if (!model) return nullptr;
    for (const GpmUserpoint& point : model->userpoints) {
        if (HasName(point, name)) return &point;
    }
    return nullptr;
}

uint16_t modelgpm_MatchUserpoints(const GpmModel* model, std::string_view name) {
    if (!model) return 0;
    uint16_t mask = 0;
    for (size_t i = 0; i < std::min(model->userpoints.size(), kMaskedUserpoints); ++i) {
        // Bit i stands for point i: matches at 0 and 2 give 5. Points after the sixteenth have no
        // bit and are passed over.
        if (HasName(model->userpoints[i], name)) mask |= 1 << i;
    }
    return mask;
}

void modelgpm_BuildVidList() {
    // The list is a snapshot, in loading order. Models loaded or freed later do not change it
    // until it is built again.
    g_vid_list.clear();
    for (const auto& model : g_models) {
        if (!model->excluded_from_vid_list) g_vid_list.push_back(model->size_word + model->textures_word);
    }
    g_level_resources_exist = true;
}

void modelgpm_FreeVidList() {
    g_vid_list = {};
    g_level_resources_exist = false;
    for (const auto& model : g_models) modelgpm_UnbindMaterials(*model);
}

std::span<const uint32_t> modelgpm_VidList() { return g_vid_list; }
