// render/drawing/drawlist.cpp
//
// Collecting. The sorting is in drawlist_sort.cpp, the drawing in drawlist_draw.cpp.
#include "render/drawing/drawlist.h"

#include <algorithm>
#include <bit>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "glib/device/ghw.h"
#include "glib/textures/texture.h"
#include "platform/time.h"
#include "render/context.h"
#include "render/drawing/effect_library.h"
#include "render/lights/light_selection.h"
#include "render/models/control_drivers.h"
#include "render/models/controllers.h"
#include "render/models/gpm_model.h"
#include "render/models/model_buffers.h"
#include "render/models/sub_objects.h"

namespace {

constexpr size_t kReservedMatrices = 8192;
constexpr size_t kReservedOpaqueItems = 1024;
constexpr size_t kReservedOtherItems = 256;
constexpr float kFarthestSortedDepth = 1023;

float ViewDepth(Vec3 point) {
    const auto& view = RenderContext.view.m;
    return point.x * view[0][2] + point.y * view[1][2] + point.z * view[2][2] + view[3][2];
}

float OriginDepth(const Mat4& matrix) { return ViewDepth({matrix.m[3][0], matrix.m[3][1], matrix.m[3][2]}); }

// From the top bit down: alpha test, band of 256 m, effect, band of 16 m.
uint32_t OpaqueKey(float depth, const GpmMaterial& material) {
    const uint32_t metres = depth > 0 ? static_cast<uint32_t>(std::min(depth, kFarthestSortedDepth)) : 0;
    return material.alpha_test << 14 | metres / 256 << 12 | material.effect_index % 64 << 6 | metres / 16;
}

// The card can take in one call what shares its texture and is lit alike, as like batches mostly are. What is textured
// like the ground has the texture of its place instead, and so keeps its order, one model after the other.
uint32_t OpaqueGroup(const DrawItem& item) {
    if (FxType{item.technique} == FxType::kTerrain) return 0;
    const GTexture* texture = item.batch->material->stages[0].texture;
    return static_cast<uint32_t>(texture ? texture->Serial() : 0) << 16 | item.batch->number;
}

// The bits of positive floats rise with their values.
uint32_t BackToFrontKey(float depth) { return ~std::bit_cast<uint32_t>(depth); }

FxType TechniqueFor(uint32_t state_flags, uint32_t call_flags) {
    if (state_flags & kDrawClipped) return FxType::kClipped;
    if (state_flags & kDrawShadow) return FxType::kShadow;
    if (state_flags & kDrawOpaqueShadow) return FxType::kOpaqueShadow;
    if (call_flags & kDrawClipped) return FxType::kClipped;
    if (call_flags & kDrawOpaqueShadow) return FxType::kOpaqueShadow;
    if (call_flags & kDrawShadow) return FxType::kShadow;
    return call_flags & kDrawLikeTerrain ? FxType::kTerrain : FxType::kNormal;
}

// What all items of one model have in common.
DrawItem ModelItem(const GpmRModel& level, uint16_t caller_word, DrawList& list, uint32_t flags) {
    const DrawState& state = list.Top();
    return {
        .device_state = level.device_state,
        .override_texture = state.override_texture,
        .matrix_index = static_cast<uint32_t>(list.matrices.size()),
        .brightness = state.brightness,
        .blend = state.blend,
        .caller_word = caller_word,
        .technique = static_cast<uint8_t>(TechniqueFor(state.flags, flags)),
        .skinned = level.layout.skinned,
        .indoors = (flags & kDrawIndoors) != 0,
        .first_pass_only = (flags & kDrawFirstPassOnly) != 0,
        .depth_always = (flags & kDrawDepthAlways) != 0,
    };
}

void TakeLights(DrawItem& item) {
    for (const LightHandle light : light_Selected()) {
        if (item.light_count == kMaxItemLights) return;
        if (light_IsInContext(light) && light_LightsModels(light)) item.lights[item.light_count++] = light;
    }
}

// Makes the item that of a batch. Null for a batch that cannot be drawn.
const FxEffect* TakeBatch(DrawItem& item, const GpmStrip& batch) {
    const FxEffect* fx = batch.material ? fx_EffectAt(batch.material->effect_index) : nullptr;
    if (!fx) return nullptr;
    item.batch = &batch;
    for (size_t i = 0; i < item.register_values.size(); ++i) {
        const uint8_t number = batch.material->registers[i];
        item.register_values[i] = number != 0 ? ControlRegisters[number].value : 0;
    }
    return fx;
}

void Add(DrawItems& items, const DrawItem& item, uint32_t key) { items.emplace_back(item).key = key; }

void AddOpaque(DrawList& list, const DrawItem& item, float depth) {
    Add(list.opaque, item, OpaqueKey(depth, *item.batch->material));
    list.opaque.back().group = OpaqueGroup(item);
}

void AddGlow(DrawList& list, DrawItem item, const FxEffect& fx, float depth, uint32_t flags) {
    if (!(fx.features & kFxFeatureSecondPass) || flags & kDrawNoGlow) return;
    // A silhouette is drawn for another view, and would glow in the player's where nothing stands.
    const FxType type{item.technique};
    if (type == FxType::kShadow || type == FxType::kOpaqueShadow) return;

    if (fx.Technique(FxType::kGlow).technique) item.technique = static_cast<uint8_t>(FxType::kGlow);
    Add(list.glow, item, BackToFrontKey(depth));
}

void AddRigidPart(DrawList& list, const GpmSubObject& part, DrawItem item, uint32_t flags) {
    const Mat4& matrix = list.matrices[item.matrix_index];
    const float depth = OriginDepth(matrix);
    TakeLights(item);
    for (const GpmStrip& batch : part.opaque) {
        const FxEffect* fx = TakeBatch(item, batch);
        if (!fx) continue;
        AddOpaque(list, item, depth);
        AddGlow(list, item, *fx, depth, flags);
    }

    if (flags & kDrawOpaqueShadow) return;
    for (const GpmStrip& batch : part.blended) {
        const FxEffect* fx = TakeBatch(item, batch);
        if (!fx) continue;
        const Vec3 centre = mtx_TransformPoint(matrix, batch.centre);
        const float batch_depth = ViewDepth(centre);
        const bool is_sunk = flags & kDrawUnderWater && centre.y < RenderContext.water_level;
        const bool is_far = !is_sunk && batch_depth >= list.far_distance;
        // Sorted by the part's depth, not the batch's, on purpose.
        Add(is_far ? list.blended_far : list.blended_near, item, BackToFrontKey(depth));
        AddGlow(list, item, *fx, batch_depth, flags);
    }
}

void AddSegmented(DrawList& list, const GpmRModel& level, const DrawItem& model_item, uint32_t flags) {
    for (size_t number = 0; number < level.sub_objects.size(); ++number) {
        DrawItem item = model_item;
        item.matrix_index += number;
        if (IsHiddenPart(list.matrices[item.matrix_index])) continue;
        item.indoors |= number > 0 && flags & kDrawRoomsIndoors;
        light_SetOwnerContext(nullptr, number);
        AddRigidPart(list, level.sub_objects[number], item, flags);
    }
}

void AddSkinned(DrawList& list, const GpmRModel& level, DrawItem item, uint32_t flags) {
    const float depth = OriginDepth(list.matrices[item.matrix_index]);
    DrawItems& blended = flags & kDrawUnderWater ? list.blended_near : list.blended_far;
    TakeLights(item);
    for (const GpmSubObject& bone : level.sub_objects) {
        for (const GpmStrip& batch : bone.opaque) {
            if (TakeBatch(item, batch)) AddOpaque(list, item, depth);
        }
        for (const GpmStrip& batch : bone.blended) {
            if (TakeBatch(item, batch)) Add(blended, item, BackToFrontKey(depth));
        }
    }
}

bool IsAccepted(const GpmRModel& level, DrawList& list, uint32_t flags) {
    if (level.sub_objects.empty()) return false;
    return level.layout.skinned ? list.draws_skinned && !((flags | list.Top().flags) & kDrawClipped)
                                : list.draws_segmented;
}

std::array<DrawItems*, 4> ItemLists(DrawList& list) {
    return {&list.opaque, &list.blended_far, &list.blended_near, &list.glow};
}

void SortAndDraw(DrawList& list, DrawItems& items) {
    drawlist_SortByDepth(items);
    drawlist_DrawSorted(list, items);
    items.clear();
}

}  // namespace

void drawlist_Reserve(DrawList& list) {
    list.matrices.reserve(kReservedMatrices);
    list.opaque.reserve(kReservedOpaqueItems);
    for (DrawItems* items : ItemLists(list)) items->reserve(kReservedOtherItems);
}

void drawlist_Free(DrawList& list) {
    list.matrices = std::vector<Mat4>();
    for (DrawItems* items : ItemLists(list)) *items = DrawItems();
}

void drawlist_Reset(DrawList& list) {
    list.matrices.clear();
    for (DrawItems* items : ItemLists(list)) items->clear();
    list.states.assign(1, DrawState());
    list.counters = {};
}

void drawlist_SaveState(DrawList& list) {
    list.saved_counters = list.counters;
    Ghw::ResetStateCache();
}

void drawlist_SetLightEnv(DrawList& list, const LightEnv* env) {
    list.light_env = env ? *env : LightEnv();
    if (!list.light_env.sun_on) list.light_env.sun_color = {};
}

DrawState& drawlist_PushTop(DrawList& list) { return list.states.emplace_back(DrawState(list.Top())); }

void drawlist_Pop(DrawList& list) {
    if (list.states.size() > 1) list.states.pop_back();
}

void drawlist_DrawModel(GpmRModel* level, uint16_t caller_word, DrawList& list, std::span<const Mat4> inputs,
                        const Mat4* instance, uint32_t flags) {
    if (!level) return;
    ControllerClock = pl_Ticks();
    modelgpm_PrepareBuffers(*level, *level->model);
    if (!IsAccepted(*level, list, flags)) return;

    const DrawItem item = ModelItem(*level, caller_word, list, flags);
    const std::span<const Mat4> matrices = modelgpm_CalcSubObjMatrices(*level, inputs, instance);
    list.matrices.insert(list.matrices.end(), matrices.begin(), matrices.end());
    level->layout.skinned ? AddSkinned(list, *level, item, flags) : AddSegmented(list, *level, item, flags);
}

void drawlist_Flush(FlushKind kind, DrawList& list) {
    const auto includes = [kind](FlushKind part) { return kind == part || kind == FlushKind::kAllButGlow; };
    if (includes(FlushKind::kOpaque)) SortAndDraw(list, list.opaque);
    // Near before far, on purpose: the near ones lie under water.
    if (includes(FlushKind::kBlendedNear)) SortAndDraw(list, list.blended_near);
    if (includes(FlushKind::kBlendedFar)) SortAndDraw(list, list.blended_far);
    if (kind == FlushKind::kGlow) SortAndDraw(list, list.glow);
    Ghw::ResetStateCache();
    ++list.counters.flushes;
}

void drawlist_FlushSceneGlow() { drawlist_Flush(FlushKind::kGlow, SceneDrawList); }
