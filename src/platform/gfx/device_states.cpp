// platform/gfx/device_states.cpp
//
// The device's setters. Each notes the value and, if it is a new one, the groups of state that it touches.
#include <algorithm>
#include <cstring>

#include "platform/gfx/backend.h"
#include "platform/gfx/note_call.h"

namespace gfx {
namespace {

struct RenderStateRow {
    RS state;
    StateValue start;
    uint32_t groups;
};

constexpr RenderStateRow kRenderStates[] = {
    {RS::ZEnable, true, kChangedDepth},
    {RS::ZWriteEnable, true, kChangedDepth},
    {RS::ZFunc, Compare::LessEqual, kChangedDepth},
    {RS::FillMode, Fill::Solid, kChangedRaster},
    {RS::CullMode, Cull::Ccw, kChangedRaster},
    {RS::AlphaTestEnable, false, kChangedProgram},
    {RS::AlphaRef, 0, kChangedPixelValues},
    {RS::AlphaFunc, Compare::Always, kChangedPixelValues},
    {RS::AlphaBlendEnable, false, kChangedBlend},
    {RS::SrcBlend, Blend::One, kChangedBlend},
    {RS::DestBlend, Blend::Zero, kChangedBlend},
    {RS::BlendOp, BlendOp::Add, kChangedBlend},
    {RS::ColorWriteEnable, kWriteRgba, kChangedBlend},
    {RS::SpecularEnable, false, kChangedProgram},
    {RS::TextureFactor, 0xFFFFFFFF, kChangedPixelValues},
    {RS::FogColor, 0, kChangedPixelValues},
    {RS::FogEnable, false, kChangedFog | kChangedProgram},
    {RS::FogTableMode, Fog::None, kChangedFog},
    {RS::FogVertexMode, Fog::None, kChangedFog},
    {RS::FogStart, 0.0f, kChangedFog},
    {RS::FogEnd, 1.0f, kChangedFog},
    {RS::FogDensity, 1.0f, kChangedFog},
    {RS::RangeFogEnable, false, kChangedFog},
    {RS::StencilEnable, false, kChangedStencil},
    {RS::StencilFail, StencilOp::Keep, kChangedStencil},
    {RS::StencilZFail, StencilOp::Keep, kChangedStencil},
    {RS::StencilPass, StencilOp::Keep, kChangedStencil},
    {RS::StencilFunc, Compare::Always, kChangedStencil},
    {RS::StencilRef, 0, kChangedStencil},
    {RS::StencilMask, 0xFFFFFFFF, kChangedStencil},
    {RS::StencilWriteMask, 0xFFFFFFFF, kChangedStencil},
    {RS::Clipping, true, 0},
    {RS::Lighting, true, kChangedLighting},
    {RS::Ambient, 0, kChangedLighting},
    {RS::ColorVertex, true, kChangedLighting},
    {RS::DiffuseMaterialSource, ColorSource::Color1, kChangedLighting},
    {RS::SpecularMaterialSource, ColorSource::Color2, 0},
    {RS::AmbientMaterialSource, ColorSource::Material, kChangedLighting},
    {RS::EmissiveMaterialSource, ColorSource::Material, kChangedLighting},
};

constexpr auto kRenderStateGroups = [] {
    std::array<uint32_t, kRenderStateCount> groups = {};
    for (const RenderStateRow& row : kRenderStates) groups[static_cast<uint32_t>(row.state)] = row.groups;
    return groups;
}();

constexpr std::pair<TS, StateValue> kStageStart[] = {
    {TS::ColorOp, TexOp::Disable}, {TS::ColorArg0, kArgCurrent},  {TS::ColorArg1, kArgTexture},
    {TS::ColorArg2, kArgCurrent},  {TS::AlphaOp, TexOp::Disable}, {TS::AlphaArg0, kArgCurrent},
    {TS::AlphaArg1, kArgTexture},  {TS::AlphaArg2, kArgCurrent},  {TS::ResultArg, kArgCurrent},
};

constexpr std::pair<SS, StateValue> kSamplerStart[] = {
    {SS::AddressU, Address::Wrap},  {SS::AddressV, Address::Wrap},  {SS::AddressW, Address::Wrap},
    {SS::MagFilter, Filter::Point}, {SS::MinFilter, Filter::Point}, {SS::MaxAnisotropy, 1},
};

// What a slot holds that is enabled without ever having been set.
constexpr Light kStartLight = {.diffuse = {1, 1, 1, 0}};

template <class State>
constexpr uint32_t Index(State state) {
    return static_cast<uint32_t>(state);
}

bool IsStage(int stage) { return stage >= 0 && stage < kStageCount; }

// The matrix of that name, or null. Serves both the changeable and the constant state.
template <class State>
auto* FindTransform(State& state, Xf which) {
    const int stage = static_cast<int>(Index(which) - Index(Xf::Texture0));
    return which == Xf::World        ? &state.world
           : which == Xf::View       ? &state.view
           : which == Xf::Projection ? &state.projection
           : IsStage(stage)          ? &state.texture_transforms[stage]
                                     : nullptr;
}

// True when a register got a new value.
bool CopyRegisters(std::span<float[4]> registers, int first, const float* values, int count) {
    if (!values || first < 0 || count <= 0 || first >= std::ssize(registers)) return false;
    const size_t bytes = registers.subspan(first, std::min<size_t>(count, registers.size() - first)).size_bytes();
    if (std::memcmp(&registers[first], values, bytes) == 0) return false;
    std::memcpy(&registers[first], values, bytes);
    return true;
}

}  // namespace

template <class T>
void Device::Change(T& field, const T& value, uint32_t groups) {
    if (field == value) return;
    field = value;
    changed_ |= groups;
}

void Device::ResetStates() {
    state_ = {};
    for (const RenderStateRow& row : kRenderStates) state_.render[Index(row.state)] = row.start.word;
    for (int stage = 0; stage < kStageCount; ++stage) {
        for (const auto& [state, start] : kStageStart) state_.stages[stage][Index(state)] = start.word;
        for (const auto& [state, start] : kSamplerStart) state_.samplers[stage][Index(state)] = start.word;
        state_.stages[stage][Index(TS::TexCoordIndex)] = stage;
    }
    state_.stages[0][Index(TS::ColorOp)] = Index(TexOp::Modulate);
    state_.stages[0][Index(TS::AlphaOp)] = Index(TexOp::SelectArg1);
    state_.world = state_.view = state_.projection = kMat4Identity;
    state_.texture_transforms.fill(kMat4Identity);
    state_.target = BackBuffer();
    state_.depth = MainDepth();
    state_.viewport = {0, 0, params_.width, params_.height};
    changed_ = kChangedAll;
}

void Device::SetRenderState(RS state, StateValue value) {
    NoteCall(log_, CallKind::SetRenderState, nullptr, state, value);
    if (Index(state) < kRenderStateCount)
        Change(state_.render[Index(state)], value.word, kRenderStateGroups[Index(state)]);
}

uint32_t Device::GetRenderState(RS state) const { return Index(state) < kRenderStateCount ? state_.Get(state) : 0; }

void Device::SetStage(int stage, TS state, StateValue value) {
    NoteCall(log_, CallKind::SetStage, nullptr, stage, state, value);
    if (!IsStage(stage) || Index(state) >= kStageStateCount) return;
    const bool of_coordinates = state == TS::TexCoordIndex || state == TS::TextureTransformFlags;
    const bool of_relief = (state >= TS::BumpEnvMat00 && state <= TS::BumpEnvMat11) || state == TS::BumpEnvLScale ||
                           state == TS::BumpEnvLOffset;
    Change(state_.stages[stage][Index(state)], value.word,
           of_coordinates ? kChangedCoordinates
           : of_relief    ? kChangedPixelValues
                          : kChangedProgram);
}

void Device::SetSampler(int stage, SS state, StateValue value) {
    NoteCall(log_, CallKind::SetSampler, nullptr, stage, state, value);
    if (IsStage(stage) && Index(state) < kSamplerStateCount)
        Change(state_.samplers[stage][Index(state)], value.word, kChangedSamplers);
}

void Device::SetTexture(int stage, Texture* texture) {
    NoteCall(log_, CallKind::SetTexture, texture, stage);
    if (!IsStage(stage)) return;
    if (texture && texture->GetPool() == Pool::System) texture = nullptr;
    const auto kind = [](const Texture* of) { return of ? of->Kind() : TextureKind::Flat; };
    const bool same_kind = kind(texture) == kind(state_.textures[stage]);
    Change(state_.textures[stage], texture, same_kind ? kChangedTextures : kChangedTextures | kChangedProgram);
}

void Device::SetViewport(const Viewport& viewport) {
    NoteCall(log_, CallKind::SetViewport, nullptr, viewport.x, viewport.y, viewport.width, viewport.height);
    Change(state_.viewport, viewport, kChangedViewport);
}

void Device::SetTransform(Xf which, const Mat4& matrix) {
    NoteCall(log_, CallKind::SetTransform, nullptr, which);
    const uint32_t groups = which == Xf::World     ? kChangedWorld
                            : which < Xf::Texture0 ? kChangedCamera
                                                   : kChangedCoordinates;
    if (Mat4* transform = FindTransform(state_, which)) Change(*transform, matrix, groups);
}

const Mat4& Device::GetTransform(Xf which) const {
    const Mat4* transform = FindTransform(state_, which);
    return transform ? *transform : kMat4Identity;
}

void Device::SetMaterial(const Material& material) {
    NoteCall(log_, CallKind::SetMaterial);
    Change(state_.material, material, kChangedLighting);
}

void Device::SetLight(int slot, const Light& light) {
    NoteCall(log_, CallKind::SetLight, nullptr, slot);
    if (slot < 0) return;
    LightSlot& held = state_.lights[slot];
    Change(held.light, light, held.enabled ? uint32_t{kChangedLights} : 0);
}

void Device::EnableLight(int slot, bool enabled) {
    NoteCall(log_, CallKind::EnableLight, nullptr, slot, enabled);
    std::vector<int>& slots = state_.enabled_lights;
    const auto place = std::ranges::lower_bound(slots, slot);
    if (slot < 0 || enabled == (place != slots.end() && *place == slot)) return;
    if (enabled) {
        slots.insert(place, slot);
    } else {
        slots.erase(place);
    }
    state_.lights.try_emplace(slot, LightSlot{kStartLight}).first->second.enabled = enabled;
    changed_ |= kChangedLights;
}

void Device::SetVertexShader(Shader* shader) {
    NoteCall(log_, CallKind::SetVertexShader, shader);
    if (!shader || shader->Kind() == ShaderKind::Vertex) Change(state_.vertex_shader, shader, kChangedProgram);
}

void Device::SetPixelShader(Shader* shader) {
    NoteCall(log_, CallKind::SetPixelShader, shader);
    if (!shader || shader->Kind() == ShaderKind::Pixel) Change(state_.pixel_shader, shader, kChangedProgram);
}

void Device::SetVertexConstants(int first_register, const float* values, int register_count) {
    NoteCall(log_, CallKind::SetVertexConstants, nullptr, first_register, register_count);
    if (CopyRegisters(state_.vertex_constants, first_register, values, register_count))
        changed_ |= kChangedVertexConstants;
}

void Device::SetPixelConstants(int first_register, const float* values, int register_count) {
    NoteCall(log_, CallKind::SetPixelConstants, nullptr, first_register, register_count);
    if (CopyRegisters(state_.pixel_constants, first_register, values, register_count))
        changed_ |= kChangedPixelConstants;
}

void Device::SetVertexFormat(uint32_t code) {
    NoteCall(log_, CallKind::SetVertexFormat, nullptr, code);
    Change(state_.vertex_format, code, kChangedLayout);
    Change<VertexDeclaration*>(state_.declaration, nullptr, kChangedLayout);
}

void Device::SetDeclaration(VertexDeclaration* declaration) {
    NoteCall(log_, CallKind::SetDeclaration, declaration);
    Change(state_.vertex_format, 0u, kChangedLayout);
    Change(state_.declaration, declaration, kChangedLayout);
}

void Device::SetStream(VertexBuffer* buffer, uint32_t offset, uint32_t stride) {
    NoteCall(log_, CallKind::SetStream, buffer, offset, stride);
    state_.stream = buffer;
    state_.stream_offset = offset;
    state_.stream_stride = stride;
}

void Device::SetIndices(IndexBuffer* buffer) {
    NoteCall(log_, CallKind::SetIndices, buffer);
    state_.indices = buffer;
}

bool Device::SetTarget(Surface* surface) {
    NoteCall(log_, CallKind::SetTarget, surface);
    if (!surface || !(surface->Desc().usage & kUsageRenderTarget)) return false;
    Change(state_.target, surface, kChangedTarget);
    Change(state_.viewport, {0, 0, surface->Width(), surface->Height()}, kChangedViewport);
    return true;
}

bool Device::SetDepth(Surface* surface) {
    NoteCall(log_, CallKind::SetDepth, surface);
    if (surface && !IsDepthFormat(surface->Desc().format)) return false;
    Change(state_.depth, surface, kChangedTarget);
    return true;
}

}  // namespace gfx
