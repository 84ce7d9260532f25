// render/models/model_cache.h
//
// The loaded models. Each is read once, on first use, and shared by all who ask for its name; nobody counts them, so
// a pointer is good until somebody unloads that model or all of them, which happens when a level ends.
//
// A name stands for the file that has ".3DI" in place of everything from its first dot on, in any case of letters.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

struct GpmModel;
struct GpmUserpoint;

inline constexpr size_t kMaxModelFileName = 127;  // with the extension; a longer name finds no model

// Copied into the next model that is read, which sets them back.
struct GpmLoadOptions {
    uint32_t tag = 0;
    uint32_t mask = 0xFFFFFFFF;
};
extern GpmLoadOptions ModelLoadOptions;

// Null when the file is missing or damaged: that is reported once, and the next call tries again. `is_new` learns
// whether this call read the file. While a level's render resources exist, a new model is ready to be drawn.
GpmModel* modelgpm_LoadByName(std::string_view name, bool* is_new = nullptr);

void modelgpm_Unload(std::string_view name);  // nothing happens when it is not loaded
void modelgpm_UnloadAll();
void modelgpm_ShutdownReport();  // the same, between levels and at shutdown

// Where nobody looks: the models that are read from now on cannot be drawn. It holds until all are unloaded.
void modelgpm_KeepNoGeometry();

// Unloads this model: its tables, its room in the buffer pools and its record. Its textures are not its own, and stay.
void modelgpm_Free(GpmModel& model);

// Oldest first. Good until the next load or unload.
std::span<const std::unique_ptr<GpmModel>> modelgpm_LoadedModels();

// Says what is wrong with a model or with something that it needs, unless that has been said since the last
// modelgpm_UnloadAll.
void modelgpm_ReportOnce(const std::string& line);

// The first point of that name, in any case of letters. Null without a model, a name or a match.
const GpmUserpoint* modelgpm_FindUserpointByName(const GpmModel* model, std::string_view name);

// Bit i is set when point i has that name. Only the first 16 points count.
uint16_t modelgpm_MatchUserpoints(const GpmModel* model, std::string_view name);

// The video list has one size for each model that is not excluded from it. It exists as long as the level's render
// resources do; freeing it also makes every material let go of its textures.
void modelgpm_BuildVidList();
void modelgpm_FreeVidList();
std::span<const uint32_t> modelgpm_VidList();
