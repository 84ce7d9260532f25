// effects/particles/particle_system.cpp
#include "effects/particle_system.h"

#include <algorithm>

#include "core/error_log.h"
#include "core/files/crc32.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "core/text/strings.h"
#include "effects/particles/definition_files.h"
#include "effects/particles/drawing.h"
#include "effects/particles/manager.h"
#include "effects/particles/quad_batch.h"
#include "effects/stock_effects.h"
#include "effects/weather.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "netgame/net_game.h"
#include "platform/program.h"
#include "settings/game_cfg.h"
#include "terrain/sky/env_def.h"

namespace {

constexpr float kStepSeconds = 0.016f;
constexpr float kWindTicksPerSecond = 62;
constexpr std::string_view kStandIn = "stockeffect";  // for every name that no file defines

bool g_drawing = true;

std::string ProgramFolder() {
    const std::string path = pl_ProgramPath();
    return path.substr(0, path.rfind('/') + 1);
}

Argb Doubled(Argb color) {
    return (color & 0xFF000000) | color_ScaleRGB(color >> 16 & 255, color >> 8 & 255, color & 255, 2);
}

ParticleManager* ManagerToDraw() { return g_drawing ? ptl_Manager() : nullptr; }

}  // namespace

void ptl_LoadAll() {
    if (ParticlesOff || ptl_Manager()) return;
    auto manager = std::make_unique<ParticleManager>();
    manager->library.textures.folder = ProgramFolder() + "tga\\";
    DefinitionReader(manager->library).ReadAll(ProgramFolder() + "ptl\\", GameCfg.foreign_file ? ".ptg" : ".ptu");
    ptl_SetManager(std::move(manager));
}

void ptl_SetWaterLevel(int32_t level, bool has_water) {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return;
    manager->world.water_level = math_FixToFloat(level);
    manager->world.has_water = has_water;
}

int32_t ptl_FindEffect(std::string_view name) {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return 0;
    name = name.substr(0, kMaxDefName);
    std::vector<const EffectDef*>& numbered = manager->numbered;
    for (size_t i = 0; i < numbered.size(); ++i) {
        if (str_EqualNoCase(numbered[i]->name, name)) return static_cast<int32_t>(i + 1);
    }

    const EffectDef* effect = manager->library.FindEffect(name);
    if (!effect) {
        const EffectDef* stand_in = manager->library.FindEffect(kStandIn);
        if (!stand_in) return 0;
        sys_ReportError("There is no particle effect \"%s\": \"%s\" takes its place.", std::string(name).c_str(),
                        stand_in->name.c_str());
        effect = &manager->library.Clone(*stand_in, name);
    }
    numbered.push_back(effect);
    return static_cast<int32_t>(numbered.size());
}

int32_t ptl_FindEffectByHash(uint32_t hash) {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return 0;
    for (const EffectDef& effect : manager->library.effects) {
        if (sys_NameHash(effect.name) == hash) return ptl_FindEffect(effect.name);
    }
    return 0;
}

void ptl_ResolveStockEffects() {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return;
    for (size_t i = 0; i < kStockEffectNames.size(); ++i) {
        StockEffects[i] = ptl_FindEffect(kStockEffectNames[i]);
        if (StockEffects[i] == 0)
            sys_ErrLog("Particle Effect Not Found! (" + std::string(kStockEffectNames[i]) + ")\n");
    }
    manager->library.ResolveDefs();
}

bool ptl_AreWanted() { return !ParticlesOff && !NetGame.IsDedicated(); }

void ptl_Tick() {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return;
    manager->world.wind = math_VecToD3D(weather_Wind) * kWindTicksPerSecond;
    manager->world.ambient_tint = EnvDef.lit_color;
    manager->world.light_tint = Doubled(EnvDef.base_color);
    manager->Step(kStepSeconds);
}

void ptl_KillAll() {
    if (ParticleManager* manager = ptl_Manager()) manager->KillAll();
}

void ptl_DestroyManager() {
    ptl_SetManager(nullptr);
    StockEffects = {};
}

int ptl_InstanceCount() { return ptl_Manager() ? static_cast<int>(ptl_Manager()->live.size()) : 0; }

std::string_view ptl_InstanceName(int index) {
    if (index < 0 || index >= ptl_InstanceCount()) return {};
    const EffectDef* effect = ptl_Manager()->live[index]->def;
    return effect ? std::string_view(effect->name) : std::string_view();
}

int ptl_ParticleCount() {
    if (!ptl_Manager()) return 0;
    size_t count = 0;
    for (const EffectInstance* instance : ptl_Manager()->live) {
        for (const std::unique_ptr<ParticleSystem>& system : instance->systems) count += system->particles.size();
    }
    return static_cast<int>(count);
}

void ptl_SetDetailScale(float scale) {
    if (ParticleManager* manager = ptl_Manager()) manager->detail_scale = scale;
}

bool ptl_ToggleDrawing() { return g_drawing = !g_drawing; }

void ptl_DrawWaterPass(bool under_water, bool reversed, bool heat_sight) {
    ParticleManager* manager = ManagerToDraw();
    if (!manager || !GLib::GetDevice()) return;
    Ghw::ResetStateCache();
    ptl_DrawAll(*manager,
                {under_water == reversed ? ParticlePass::kBelowWater : ParticlePass::kAboveWater, heat_sight});
}

bool ptl_HasDistortSystem() {
    return ManagerToDraw() && ptl_HasSystemsFor(*ManagerToDraw(), ParticlePass::kDistortion);
}

void ptl_DrawDistortion(const Mat4& screen_projection) {
    if (ParticleManager* manager = ManagerToDraw())
        ptl_DrawAll(*manager, {.pass = ParticlePass::kDistortion, .screen_projection = screen_projection});
}

void ptl_InitGfx() {
    if (ptl_Manager()) ptl_CreateBatchBuffers();
}

void ptl_ReleaseGfx() { ptl_ReleaseBatchBuffers(); }

void ptl_LoadResources() {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return;
    manager->library.ResolveDefs();
    manager->library.textures.CreateShaders();
    manager->library.textures.LoadTextures();
}

void ptl_FreeResources() {
    ParticleManager* manager = ptl_Manager();
    if (!manager) return;
    manager->library.textures.FreeTextures();
    manager->library.textures.ReleaseShaders();
}
