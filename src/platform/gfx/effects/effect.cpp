// platform/gfx/effects/effect.cpp
//
// Effects at work. Effect::Create, which reads the text, is in effect_reader.cpp.
#include "platform/gfx/effects/effect.h"

#include <algorithm>
#include <cstring>

#include "platform/gfx/device.h"
#include "platform/gfx/effects/effect_states.h"

namespace gfx {
namespace {

// Counts the changes of all parameters, so that one number tells an effect which of them it has yet to send.
uint64_t g_last_stamp = 0;

}  // namespace

int32_t EffectAnnotation::AsInt() const {
    return static_cast<int32_t>(std::clamp<double>(number, INT32_MIN, INT32_MAX));
}

EffectAnnotation FindAnnotation(const EffectAnnotations& annotations, std::string_view name) {
    const auto found = std::ranges::find(annotations.rbegin(), annotations.rend(), name, &EffectAnnotation::name);
    return found != annotations.rend() ? *found : EffectAnnotation{};
}

EffectParameter::EffectParameter(std::string name, ParameterShape shape, bool shared, EffectAnnotations annotations)
    : name_(std::move(name)),
      shape_(shape),
      shared_(shared),
      annotations_(std::move(annotations)),
      change_stamp_(++g_last_stamp) {
    if (shape.kind == ParameterShape::Kind::Numbers) rows_.resize(shape.elements * (shape.rows > 1 ? 4 : 1));
}

void EffectParameter::SetVectors(std::span<const Vec4> values) {
    if (shape_.rows == 1) Store(values.data(), values.size());
}

void EffectParameter::SetMatrices(std::span<const Mat4> values) {
    if (shape_.rows > 1) Store(values.data(), values.size() * 4);
}

void EffectParameter::SetTexture(Texture* texture) {
    if (shape_.kind != ParameterShape::Kind::Texture || texture == GetTexture()) return;
    texture_ = texture;
    texture_life_ = texture ? texture->weak_from_this() : std::weak_ptr<Resource>();
    change_stamp_ = ++g_last_stamp;
}

void EffectParameter::Store(const void* rows, size_t count) {
    const size_t bytes = std::min(count, rows_.size()) * sizeof(Vec4);
    if (bytes == 0 || std::memcmp(rows_.data(), rows, bytes) == 0) return;
    std::memcpy(rows_.data(), rows, bytes);
    change_stamp_ = ++g_last_stamp;
}

std::shared_ptr<EffectParameter> FindParameter(const EffectParameters& parameters, std::string_view name) {
    const auto found = std::ranges::find(parameters, name, &EffectParameter::Name);
    return found != parameters.end() ? *found : nullptr;
}

bool EffectPass::Uses(const EffectParameter& parameter) const {
    return std::ranges::any_of(states->variable, [&](size_t i) { return states->all[i].Reads(parameter); });
}

bool EffectPass::VertexShaderTakes(DeclUsage input) const {
    return states->vertex_shader && states->vertex_shader->DeclaresInput(input);
}

bool EffectTechnique::Uses(const EffectParameter& parameter) const {
    return std::ranges::any_of(passes, [&](const EffectPass& pass) { return pass.Uses(parameter); });
}

bool EffectTechnique::VertexShaderTakes(DeclUsage input) const {
    return std::ranges::any_of(passes, [&](const EffectPass& pass) { return pass.VertexShaderTakes(input); });
}

Effect::Effect(Device& device, EffectParameters parameters, std::vector<EffectTechnique> techniques)
    : device_(device), parameters_(std::move(parameters)), techniques_(std::move(techniques)) {}

EffectParameter* Effect::Parameter(std::string_view name) const { return FindParameter(parameters_, name).get(); }

bool Effect::Uses(const EffectParameter& parameter) const {
    return std::ranges::any_of(techniques_, [&](const EffectTechnique& t) { return t.Uses(parameter); });
}

int Effect::Begin(const EffectTechnique& technique) {
    EndPass();
    technique_ = &technique;
    return static_cast<int>(technique.passes.size());
}

bool Effect::BeginPass(int pass) {
    EndPass();
    if (!technique_ || pass < 0 || pass >= std::ssize(technique_->passes)) return false;
    pass_ = technique_->passes[pass].states.get();
    SendAll();
    return true;
}

void Effect::SendAll() {
    for (const StateAssignment& state : pass_->all) state.Send(device_);
    sent_stamp_ = g_last_stamp;
}

void Effect::Commit() {
    if (!pass_ || sent_stamp_ == g_last_stamp) return;
    if (pass_->overlaps) return SendAll();
    for (const size_t i : pass_->variable) {
        const StateAssignment& state = pass_->all[i];
        if (state.ChangeStamp() > sent_stamp_) state.Send(device_);
    }
    sent_stamp_ = g_last_stamp;
}

void Effect::EndPass() {
    if (!pass_) return;
    if (pass_->vertex_shader) device_.SetVertexShader(nullptr);
    if (pass_->pixel_shader) device_.SetPixelShader(nullptr);
    pass_ = nullptr;
}

void Effect::End() {
    EndPass();
    technique_ = nullptr;
}

}  // namespace gfx
