// render/drawing/drawlist_draw.cpp
//
// Sending sorted items to the device, with only what differs from the item before.
#include <algorithm>
#include <cmath>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/device/ghw.h"
#include "glib/glib.h"
#include "glib/textures/env_cube.h"
#include "glib/textures/texture.h"
#include "platform/gfx/device.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/drawing/effect_library.h"
#include "render/drawing/material_setup.h"
#include "render/lights/item_lighting.h"
#include "render/lights/projectors.h"
#include "render/models/control_drivers.h"
#include "render/models/controllers.h"
#include "render/models/gpm_model.h"

namespace {

constexpr uint32_t kEffectClockWrapMs = 1024000;  // keeps the seconds exact in a float
constexpr float kSunVectorW = 0.8f;
constexpr int kHalfAlpha = 128;

// The device's states that effects leave to the renderer.
struct PassRules {
    gfx::Cull cull;
    int fog_mode;
    bool writes_depth;
    gfx::Compare depth_test;
    std::optional<int> alpha_reference;  // as GLib::SetAlphaTest takes it
};

// An item, with all that its passes look up.
struct Job {
    const DrawItem& item;
    const GpmMaterial& material;
    const FxEffect& fx;
    const FxTechnique& technique;
    const GpmBinding& binding;
    const Mat4* matrices;  // its own; for a skinned item, the model's
    ItemLights plain_lights, projectors;

    std::span<const uint8_t> Palette() const { return std::span(item.batch->palette).first(item.batch->palette_size); }
};

std::optional<int> AlphaReference(const GpmMaterial& material, uint32_t pass_flags) {
    if (pass_flags & kFxPassAlphaTestHalf) return kHalfAlpha;
    if (pass_flags & kFxPassAlphaTestZero) return 0;
    if (!material.alpha_test) return std::nullopt;
    return material.alpha_test_inverted ? -material.alpha_reference : material.alpha_reference;
}

PassRules RulesOf(const Job& job, const FxPass& pass, bool mirrored) {
    const gfx::Cull back_faces = mirrored ? gfx::Cull::Cw : gfx::Cull::Ccw;
    const bool always = job.item.depth_always || pass.flags & kFxPassDepthAlways;
    return {job.material.two_sided ? gfx::Cull::None : back_faces, pass.fog_mode, !(pass.flags & kFxPassNoDepthWrite),
            always ? gfx::Compare::Always : gfx::Compare::LessEqual, AlphaReference(job.material, pass.flags)};
}

bool IsPassWanted(const Job& job, uint32_t pass_flags) {
    if (pass_flags & kFxPassPerPointLight && job.plain_lights.count == 0) return false;
    const uint32_t forbidden =
        job.projectors.count > 0 ? kFxPassWithoutProjector : kFxPassWithProjector | kFxPassPerProjector;
    return !(pass_flags & forbidden);
}

bool HasSameMaterialValues(const DrawItem& a, const DrawItem& b) {
    return a.batch->material == b.batch->material && a.register_values == b.register_values &&
           a.override_texture == b.override_texture;
}

void RestoreRegisters(const Job& job) {
    const auto& numbers = job.material.registers;
    for (size_t i = 0; i < numbers.size() && numbers[i] != 0; ++i)
        ControlRegisters[numbers[i]].value = job.item.register_values[i];
}

void SetBones(const Job& job) {
    if (!job.item.skinned || !job.fx.Has(FxParam::kSkinWorldMatrixArray)) return;
    std::array<Mat4, kGpmPaletteBones> bones;
    std::ranges::transform(job.Palette(), bones.begin(), [&](uint8_t bone) { return job.matrices[bone]; });
    job.fx.Set(FxParam::kSkinWorldMatrixArray, std::span(bones).first(job.Palette().size()));
}

// `transform` is mtx_RotateVector for a light's direction, mtx_TransformPoint for its position.
void SetLightInBoneFrames(const Job& job, Vec3 light, Vec3 (*transform)(const Mat4&, Vec3)) {
    if (!job.item.skinned) return;
    std::array<Vec4, kGpmPaletteBones> lights;
    std::ranges::transform(job.Palette(), lights.begin(), [&](uint8_t bone) {
        const Vec3 local = transform(math_Mat3InverseF(job.matrices[bone]), light);
        return Vec4{local.x, local.y, local.z, 1};
    });
    job.fx.Set(FxParam::kSkinModelLightArray, std::span(lights).first(job.Palette().size()));
}

void SetPointLight(const Job& job, const LightShaderParams& light) {
    fx_SetPointLight(job.fx, light);
    SetLightInBoneFrames(job, {light.position.x, light.position.y, light.position.z}, mtx_TransformPoint);
}

void SetGroundTile(const Job& job, const DrawList& list) {
    const auto& origin = job.matrices->m[3];
    const GroundTile tile = list.ground_tile(math_Trunc(std::floor(origin[0])), math_Trunc(std::floor(origin[2])));
    job.fx.Set(FxParam::kTexCurProj, tile.texture ? tile.texture->Native() : nullptr);
    job.fx.Set(FxParam::kTexProjMatrix1, tile.matrix);
}

// What is the same for all items. Effects share these parameters, so telling one tells all.
void SetListConstants(const FxEffect& fx, const DrawList& list) {
    const Vec3 to_sun = -list.light_env.sun_direction;
    fx.Set(FxParam::kFloatTicks, static_cast<float>(ControllerClock % kEffectClockWrapMs) * 0.001f);
    fx.Set(FxParam::kMatTexClipPlane, math_Mat4MulF(RenderContext.inverse_view, list.clip_matrix));
    fx.Set(FxParam::kVecDepthMaskPlane, list.projector_plane);
    fx.Set(FxParam::kDirLightVector, Vec4{to_sun.x, to_sun.y, to_sun.z, kSunVectorW});
}

void SetClipPlaneInModelFrame(const Job& job, const DrawList& list) {
    if (!job.fx.Has(FxParam::kVecTexClipPlane)) return;
    const Mat4 to_clip = math_Mat4MulF(*job.matrices, list.clip_matrix);
    job.fx.Set(FxParam::kVecTexClipPlane, Vec4{to_clip.m[0][0], to_clip.m[1][0], to_clip.m[2][0], to_clip.m[3][0]});
}

// One run through a list of items. It remembers what it has sent.
class ItemDrawer {
public:
    ItemDrawer(gfx::Device& device, DrawList& list) : device_(device), list_(list), lighting_(list.light_env) {}

    ~ItemDrawer() {
        if (effect_) effect_->End();
        GLib::SetFogMode(kFogNear + kFogOwnColor);
        Ghw::ResetStateCache();
    }

    void Draw(const DrawItem& item) {
        ++list_.counters.items;
        const GpmMaterial& material = *item.batch->material;
        const FxEffect* fx = fx_EffectAt(material.effect_index);
        if (!fx) return;
        const FxTechnique& technique = fx->Technique(FxType{item.technique});
        const GpmBinding& binding =
            technique.flags & kFxUsesVertexShader ? item.device_state->secondary : item.device_state->primary;
        if (!binding.vertex_buffer || !binding.index_buffer) return;

        const Job job = {item,
                         material,
                         *fx,
                         technique,
                         binding,
                         &list_.matrices[item.matrix_index],
                         ItemLights::Plain(item),
                         ItemLights::Projectors(item)};
        Bind(binding);
        SetBones(job);
        RestoreRegisters(job);
        const int passes = std::min(technique.pass_count, item.first_pass_only ? 1 : list_.pass_limit);
        for (int pass = 0; pass < passes; ++pass) {
            if (IsPassWanted(job, technique.passes[pass].flags)) DrawPass(job, pass);
        }
    }

private:
    void Bind(const GpmBinding& binding) {
        if (binding.vertex_buffer != bound_.vertex_buffer || binding.stride != bound_.stride)
            device_.SetStream(binding.vertex_buffer->Native(), 0, binding.stride);
        if (binding.index_buffer != bound_.index_buffer) device_.SetIndices(binding.index_buffer->Native());
        if (binding.declaration != bound_.declaration) device_.SetDeclaration(binding.declaration);
        bound_ = binding;
    }

    void Apply(const PassRules& rules) {
        const auto changes = [&](auto PassRules::*rule) { return !rules_ || *rules_.*rule != rules.*rule; };
        if (changes(&PassRules::cull)) device_.SetRenderState(gfx::RS::CullMode, rules.cull);
        if (changes(&PassRules::fog_mode)) GLib::SetFogMode(rules.fog_mode);
        if (changes(&PassRules::writes_depth)) device_.SetRenderState(gfx::RS::ZWriteEnable, rules.writes_depth);
        if (changes(&PassRules::depth_test)) device_.SetRenderState(gfx::RS::ZFunc, rules.depth_test);
        if (changes(&PassRules::alpha_reference)) {
            device_.SetRenderState(gfx::RS::AlphaTestEnable, rules.alpha_reference.has_value());
            if (rules.alpha_reference) GLib::SetAlphaTest(*rules.alpha_reference);
        }
        rules_ = rules;
    }

    void SetConstants(const Job& job) {
        if (!last_item_) SetListConstants(job.fx, list_);
        SetClipPlaneInModelFrame(job, list_);
        lighting_.SetColors(job.fx, job.item);
        const bool with_material = !last_item_ || !HasSameMaterialValues(*last_item_, job.item);
        mdltex_SetupStages(job.material, job.fx, with_material, job.matrices, job.item.override_texture);
        last_item_ = &job.item;
    }

    void Begin(const Job& job, int pass) {
        if (technique_ != &job.technique) {
            if (effect_) effect_->End();
            effect_ = job.fx.effect.get();
            effect_->Begin(*job.technique.technique);
            if (job.fx.mirrors && RenderContext.reflection_cube) RenderContext.reflection_cube->was_mirrored = true;
            ++list_.counters.effect_begins;
        } else if (pass_ == pass) {
            return;
        }
        effect_->BeginPass(pass);
        technique_ = &job.technique;
        pass_ = pass;
    }

    void DrawPass(const Job& job, int pass) {
        const uint32_t flags = job.technique.passes[pass].flags;
        SetConstants(job);
        if (flags & kFxPassSetLightDirection)
            SetLightInBoneFrames(job, -list_.light_env.sun_direction, mtx_RotateVector);
        if (flags & kFxPassLightArrays) fx_SetPointLightArrays(job.fx, job.plain_lights);
        if (job.technique.flags & kFxUsesDeviceLights) lighting_.SwitchOn(job.plain_lights);
        if (FxType{job.item.technique} == FxType::kTerrain) SetGroundTile(job, list_);
        Apply(RulesOf(job, job.technique.passes[pass], list_.mirrored));
        Begin(job, pass);

        if (flags & kFxPassPerPointLight) return DrawForEachPointLight(job);
        if (flags & kFxPassPerProjector) return DrawForEachProjector(job);
        DrawBatch(job);
    }

    void DrawForEachPointLight(const Job& job) {
        for (const LightHandle handle : job.plain_lights.Handles()) {
            const std::optional<LightShaderParams> light = light_GetShaderParams(handle);
            if (!light) continue;
            SetPointLight(job, *light);
            DrawBatch(job);
        }
    }

    void DrawForEachProjector(const Job& job) {
        for (const LightHandle handle : job.projectors.Handles()) {
            const std::optional<ProjectorParams> projector = light_GetProjectorParams(handle);
            if (!projector) continue;
            SetPointLight(job, projector->light);
            list_.projector_plane = projector->depth_plane;
            job.fx.Set(FxParam::kVecDepthMaskPlane, projector->depth_plane);
            job.fx.Set(FxParam::kSpotLightProjMatrix, projector->texture_matrix);
            job.fx.Set(FxParam::kTexCurProj, projector->map->Native());
            DrawBatch(job);
        }
    }

    void DrawBatch(const Job& job) {
        const GpmStrip& batch = *job.item.batch;
        effect_->Commit();
        device_.DrawIndexed(batch.primitive, job.binding.first_vertex + batch.base_vertex, 0, batch.vertex_count,
                            job.binding.first_index + batch.first_index, batch.primitive_count);
        ++list_.counters.draw_calls;
        list_.counters.primitives += batch.primitive_count;
        list_.counters.vertices += batch.vertex_count;
    }

    gfx::Device& device_;
    DrawList& list_;
    ItemLighting lighting_;

    GpmBinding bound_;
    std::optional<PassRules> rules_;
    const DrawItem* last_item_ = nullptr;  // whose constants were set
    gfx::Effect* effect_ = nullptr;
    const FxTechnique* technique_ = nullptr;
    int pass_ = 0;
};

}  // namespace

void drawlist_DrawSorted(DrawList& list, std::span<const DrawItem> items) {
    if (items.empty() || !GLib::GetDevice()) return;
    ItemDrawer drawer(*GLib::GetDevice(), list);
    for (const DrawItem& item : items) drawer.Draw(item);
}
