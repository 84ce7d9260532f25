// glib/materials/material.cpp
#include "glib/materials/material.h"

#include <deque>

#include "glib/device/frame.h"
#include "glib/device/ghw.h"
#include "glib/device/hardware.h"
#include "glib/device/render_states.h"
#include "glib/materials/setup_search.h"
#include "glib/textures/texture.h"

// Builds materials from textures or numbered slots and a stage setup, keeps them in one list and
// sends the selected one to the device. The factories end in Make, which adds a material, fills
// its stages, gives it a setup and sets its coordinate modes. Setups are shared through g_setups,
// and materials hold plain pointers into it, so it may be cleared only once they are gone.
// GLib::SelectMaterial calls Select, which reads GlobalTextures and TexTransforms at that moment,
// so both must be filled before it.
std::array<GTexture*, kGlobalSlotCount> GlobalTextures = {};
std::array<Mat4, kTexTransformCount> TexTransforms = {};

namespace {

constexpr size_t kMostSetups = 1024;

// How a setup was asked for: by the modes of a flag word, and for two textures with a second key.
struct SetupKey {
    uint32_t modes;
    // Being optional, it keeps a search for one texture apart from one for two textures whose key
    // is 0.
    std::optional<int> second_key;
    bool operator==(const SetupKey&) const = default;
};

struct CachedSetup {
    std::optional<SetupKey> key;  // none for a caller's own
    GStageSetup setup;
};

// By GBuiltIn, from 1 on.
constexpr uint32_t kBuiltInFlags[] = {
    kMatColorDiffuse | kMatNative2x,
    kMatColorDiffuse | kMatAlphaDiffuse | kMatBlendAlpha,
    kMatColorDiffuse | kMatAlphaDiffuse | kMatBlendMultiply,
    kMatColorDiffuse | kMatAlphaDiffuse | kMatBlendMultiply2x,
    kMatColorDiffuse | kMatAlphaDiffuse | kMatBlendAlpha | kMatNoDepthTest,
    kMatColorDiffuse | kMatAlphaDiffuse | kMatBlendAdd,
};

// A deque leaves its elements in place when it grows at the end; in a vector, growth would move
// them and break the materials' pointers. For the same reason single entries are not removed.
std::deque<CachedSetup> g_setups;  // materials point into it
GObjectList<GMaterial> g_materials;
std::array<GMaterial*, std::size(kBuiltInFlags)> g_built_in = {};

const GStageSetup* Remember(const std::optional<SetupKey>& key, const GStageSetup& setup) {
    // When the cache is full, the null goes through UseSetup into the material, and Select then
    // leaves the device's stage setup as it was.
    if (g_setups.size() == kMostSetups) return nullptr;
    return &g_setups.emplace_back(CachedSetup{key, setup}).setup;
}

const GStageSetup* SetupFor(const SetupKey& key) {
    for (const CachedSetup& cached : g_setups)
        if (cached.key == key) return &cached.setup;
    // Reached only for a key that is not cached yet. The judge is not part of the key, so an
    // answer stays in use until FreeAllMaterials clears the cache.
    const GSetupJudge judge = GLib::DeviceSetupJudge();
    return Remember(
        key, key.second_key ? GLib::FindSetup2(key.modes, *key.second_key, judge) : GLib::FindSetup1(key.modes, judge));
}

// Compares by content, and only with setups that have no key. Materials point to the cached copy,
// so the caller's setup may be a temporary.
const GStageSetup* SharedCopyOf(const GStageSetup& setup) {
    for (const CachedSetup& cached : g_setups)
        if (!cached.key && cached.setup == setup) return &cached.setup;
    return Remember(std::nullopt, setup);
}

GSampling SamplingOf(uint32_t texture_flags) {
    const GStageFilter plain = texture_flags & kTexPointFilter ? GStageFilter::Point : GStageFilter::Bilinear;
    // Mipmapping wins when a texture asks for both mipmapped and point filtering.
    return {texture_flags & kTexMipFilter ? GStageFilter::Mipmapped : plain, (texture_flags & kTexClamp) != 0};
}

void ApplyStagesOrShaders(gfx::Device& device, const GStageSetup& setup) {
    if (setup.pixel_shader)
        GLib::ApplyBlend(setup.blend);
    else
        GLib::ApplySetup(setup);
    // Set even when null, or the shader of the material before would go on overriding the stages.
    device.SetPixelShader(setup.pixel_shader);
    if (setup.vertex_shader) device.SetVertexShader(setup.vertex_shader);
}

// A number outside the table names its entry 0, which stands for none.
uint8_t TableIndex(int number, int table_size) { return number > 0 && number < table_size ? number : 0; }

// The factories differ in three things: textures or slots, the kind of setup, and the stages' coordinates.

void Fill(GMaterial& material, std::span<GTexture* const> textures) { material.SetTextures(textures); }
void Fill(GMaterial& material, std::span<const int> slots) { material.SetSlots(slots); }

void SetUp(GMaterial& material, uint32_t flags) { material.SetFlags(flags); }
void SetUp(GMaterial& material, uint32_t flags, int second_key) { material.SetFlags2(flags, second_key); }
void SetUp(GMaterial& material, uint32_t flags, const GStageSetup& setup) { material.SetCustomSetup(setup, flags); }

// The argument types choose the helpers: textures or slots for Fill, and for SetUp nothing more, a
// second key or a finished setup. Without a device the result is null and the list is untouched.
// The list keeps the material until GLib::FreeMaterial or GLib::FreeAllMaterials.
template <class Sources, class... Setup>
GMaterial* Make(GTexGen coordinates, const Sources& sources, uint32_t flags, const Setup&... setup) {
    if (!GLib::GetDevice()) return nullptr;
    GMaterial* material = g_materials.Add();
    Fill(*material, sources);
    SetUp(*material, flags, setup...);
    material->SetAllStageModes(coordinates);
    return material;
}

}  // namespace

GMaterial::GMaterial() : GObject(GObjectKind::Material) {}

void GMaterial::SetTextures(std::span<GTexture* const> textures) {
    // Surplus textures are ignored, and stages that get none keep what they had.
    for (size_t stage = 0; stage < std::min(textures.size(), stages_.size()); ++stage)
        stages_[stage].texture = textures[stage];
}

void GMaterial::SetSlots(std::span<const int> slots) {
    // From now on StageTexture looks in GlobalTextures and ignores the stages' own textures.
    uses_slots_ = true;
    // A number such as -1 becomes slot 0, which means no texture only as long as GlobalTextures[0]
    // stays null.
    for (size_t stage = 0; stage < std::min(slots.size(), stages_.size()); ++stage)
        stages_[stage].slot = TableIndex(slots[stage], kGlobalSlotCount);
}

// Only the bits in kMatSetupMask choose the setup, so materials that differ in other flags share
// one. The full word is kept for the render states.
void GMaterial::SetFlags(uint32_t flags) { UseSetup(flags, SetupFor({flags & kMatSetupMask, std::nullopt})); }

void GMaterial::SetFlags2(uint32_t flags, int second_key) {
    UseSetup(flags, SetupFor({flags & kMatSetupMask, second_key}));
}

void GMaterial::SetCustomSetup(const GStageSetup& setup, uint32_t flags) { UseSetup(flags, SharedCopyOf(setup)); }

void GMaterial::UseSetup(uint32_t flags, const GStageSetup* setup) {
    flags_ = flags;
    setup_ = setup;
    // A side effect on all slots: creating a material or changing its flags empties them, so they
    // have to be filled afterwards.
    GlobalTextures = {};
}

void GMaterial::SetStageModes(int stage, GTexGen mode, int matrix) {
    if (stage < 0 || stage >= kMaterialStages) return;
    stages_[stage].mode = mode;
    stages_[stage].matrix = TableIndex(matrix, kTexTransformCount);
}

void GMaterial::SetAllStageModes(GTexGen mode, int matrix) {
    for (int stage = 0; stage < kMaterialStages; ++stage) SetStageModes(stage, mode, matrix);
}

void GMaterial::SetLighting(bool enabled, gfx::ColorSource diffuse, gfx::ColorSource emissive,
                            gfx::ColorSource ambient) {
    lighting_ = GLighting{enabled, diffuse, emissive, ambient};
}

// A null gives default lighting, which differs from none at all: lighting_ then has a value, and
// ApplyLighting acts on it.
void GMaterial::SetLightingPacked(const GLighting* lighting) { lighting_ = lighting ? *lighting : GLighting{}; }

GTexture* GMaterial::StageTexture(int stage) const {
    return uses_slots_ ? GlobalTextures[stages_[stage].slot] : stages_[stage].texture;
}

// Needs a device, which GLib::SelectMaterial checks first. The extra flags count for this one call
// and are not stored.
void GMaterial::Select(uint32_t extra_flags) const {
    BindTextures();
    if (setup_) ApplyStagesOrShaders(*GLib::GetDevice(), *setup_);
    ApplyLighting(extra_flags);
    ApplyStageModes();
    Ghw::DesireMaterialStates(flags_ | extra_flags, stencil_mode_);
    // Comes last, so that it finds the sampling that BindTextures wrote into the desired states as
    // well as the material's own.
    Ghw::ApplyStates();
}

void GMaterial::BindTextures() const {
    gfx::Device& device = *GLib::GetDevice();
    // Goes by the hardware's count, which must not exceed the number of stages a material has.
    for (int stage = 0, usable = Ghw::Hardware().usable_stages; stage < usable; ++stage) {
        GTexture* texture = StageTexture(stage);
        // Empty stages are set to null as well, or a texture of the material before would stay
        // bound.
        device.SetTexture(stage, texture ? texture->Native() : nullptr);
        if (!texture) continue;
        texture->CountUse();
        Ghw::DesiredStates().stages[stage] = SamplingOf(texture->Flags());
    }
}

void GMaterial::ApplyLighting(uint32_t extra_flags) const {
    const bool unlit = extra_flags & kMatUnlit;
    // With neither the flag nor lighting of its own, the material leaves the device's lighting as
    // the last one set it.
    if (!unlit && !lighting_) return;

    gfx::Device& device = *GLib::GetDevice();
    // After the return above, lighting_ has a value whenever unlit is false, so it can be read
    // here.
    const bool lit = !unlit && lighting_->enabled;
    device.SetRenderState(gfx::RS::Lighting, lit);
    if (!lit) return;
    device.SetRenderState(gfx::RS::DiffuseMaterialSource, lighting_->diffuse);
    device.SetRenderState(gfx::RS::AmbientMaterialSource, lighting_->ambient);
    device.SetRenderState(gfx::RS::EmissiveMaterialSource, lighting_->emissive);
}

void GMaterial::ApplyStageModes() const {
    for (int index = 0; index < kMaterialStages; ++index) {
        const Stage& stage = stages_[index];
        // A material that does not apply stage modes puts all stages on OwnSet. Otherwise a stage
        // in Keep mode is passed over, so what was set there before stays in force.
        if (!applies_stage_modes_)
            GLib::SetTexGen(index, GTexGen::OwnSet);
        else if (stage.mode != GTexGen::Keep)
            GLib::SetTexGen(index, stage.mode, stage.matrix == kMatrixNone ? nullptr : &TexTransforms[stage.matrix]);
    }
}

// The material itself stays usable; it binds no texture at the stages emptied here.
void GMaterial::ForgetTexture(const GTexture* texture) {
    for (Stage& stage : stages_)
        if (stage.texture == texture) stage.texture = nullptr;
}

GMaterial* GLib::CreateMaterial(GTexture* texture, uint32_t flags) {
    return Make(GTexGen::Keep, std::array{texture}, flags);
}

GMaterial* GLib::CreateMaterialPair(GTexture* first, GTexture* second, uint32_t flags, int second_key) {
    return Make(GTexGen::Keep, std::array{first, second}, flags, second_key);
}

GMaterial* GLib::CreateShaderMaterialFlags(int first_slot, int second_slot, uint32_t flags, int second_key) {
    return Make(GTexGen::Keep, std::array{first_slot, second_slot}, flags, second_key);
}

// Differs from CreateMaterial only in the coordinates: OwnSet is set on the stages at each
// selection, where Keep would leave them alone.
GMaterial* GLib::CreateMaterialStaged(GTexture* texture, uint32_t flags) {
    return Make(GTexGen::OwnSet, std::array{texture}, flags);
}

GMaterial* GLib::CreateMaterial2(GTexture* first, GTexture* second, uint32_t flags, int second_key) {
    return Make(GTexGen::OwnSet, std::array{first, second}, flags, second_key);
}

GMaterial* GLib::CreateShaderMaterialKey(int slot, uint32_t flags) {
    return Make(GTexGen::OwnSet, std::array{slot}, flags);
}

GMaterial* GLib::CreateShaderMaterialStaged(int first_slot, int second_slot, uint32_t flags, int second_key) {
    return Make(GTexGen::OwnSet, std::array{first_slot, second_slot}, flags, second_key);
}

GMaterial* GLib::CreateShaderMaterial1(GTexture* texture, const GStageSetup& setup, uint32_t flags) {
    // The braces fill an array of four, so the places after the given texture are null.
    return CreateShaderMaterialTex({texture}, setup, flags);
}

GMaterial* GLib::CreateCustomMaterial(GTexture* first, GTexture* second, const GStageSetup& setup, uint32_t flags) {
    return CreateShaderMaterialTex({first, second}, setup, flags);
}

GMaterial* GLib::CreateShaderMaterialTex(const std::array<GTexture*, 4>& textures, const GStageSetup& setup,
                                         uint32_t flags) {
    return Make(GTexGen::OwnSet, textures, flags, setup);
}

GMaterial* GLib::CreateShaderMaterial(const std::array<int, 4>& slots, const GStageSetup& setup, uint32_t flags) {
    return Make(GTexGen::OwnSet, slots, flags, setup);
}

GMaterial* GLib::CreateShaderMaterialTex2(const std::array<int, 6>& slots, const GStageSetup& setup, uint32_t flags) {
    return Make(GTexGen::OwnSet, slots, flags, setup);
}

GMaterial* GLib::GetDefaultMaterial(GBuiltIn kind) {
    // A kind of 0 wraps round to the largest size_t, fails the comparison below and gives null.
    const size_t index = static_cast<size_t>(kind) - 1;
    return index < g_built_in.size() ? g_built_in[index] : nullptr;
}

void GLib::CreateDefaultMaterials() {
    // Fills only empty places, so it can be called again after one was freed, or after a call that
    // found no device.
    for (size_t index = 0; index < g_built_in.size(); ++index)
        if (!g_built_in[index]) g_built_in[index] = CreateMaterial(nullptr, kBuiltInFlags[index]);
}

GResult GLib::SelectMaterial(const GMaterial* material, uint32_t extra_flags) {
    if (!material) return GERR_BAD_OBJECT;
    if (!GetDevice()) return GERR_NOT_READY;
    material->Select(extra_flags);
    return GERR_OK;
}

GResult GLib::FreeMaterial(GMaterial* material) {
    // The line material and the built-in table are cleared of this pointer before the material
    // goes, so neither is left pointing at freed memory.
    Ghw::ForgetLineMaterial(material);
    std::ranges::replace(g_built_in, material, nullptr);
    return g_materials.Free(material) ? GERR_OK : GERR_BAD_OBJECT;
}

void GLib::FreeAllMaterials() {
    SetLineMaterial(nullptr);
    g_built_in = {};
    g_materials.FreeAll();
    // Only after the materials, which point into the setups.
    g_setups.clear();
    ResetMaterialCache();
}

void GLib::ResetMaterialCache() {
    GlobalTextures = {};
    Ghw::ForceStageStates();
    Ghw::ForceTexGen();
}

void GLib::ForgetTexture(const GTexture* texture) {
    // Has to happen before the texture is destroyed: slots and materials hold plain pointers, and
    // the next selection would use a dead one.
    std::ranges::replace(GlobalTextures, texture, nullptr);
    for (const auto& material : g_materials) material->ForgetTexture(texture);
}
