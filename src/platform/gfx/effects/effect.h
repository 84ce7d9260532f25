// platform/gfx/effects/effect.h
//
// Effects: texts that say how to draw. An effect has parameters, which the game sets, and techniques, each a list of
// passes; a pass assigns device states from numbers, names and parameters. docs/effects.md describes the language.
//
//     const int passes = effect->Begin(*technique);
//     effect->BeginPass(0);
//     for (each thing) { world->SetMatrix(...); effect->Commit(); device.DrawIndexed(...); }
//     effect->End();
//
// A pass sets the states it names and no others, and nothing is put back afterwards: who keeps a cache of device
// states resets it.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "core/types.h"
#include "platform/gfx/resources.h"

namespace gfx {

class CompiledShaders;

// A remark on a parameter, a technique or a pass. The effect itself does nothing with it.
struct EffectAnnotation {
    std::string name;
    std::string text;   // of a string
    double number = 0;  // of any other type; the first component of a vector

    bool AsBool() const { return number != 0; }
    int32_t AsInt() const;  // held within the type's range
};

using EffectAnnotations = std::vector<EffectAnnotation>;

// The last one of that name; one with 0 and an empty text when there is none.
EffectAnnotation FindAnnotation(const EffectAnnotations& annotations, std::string_view name);

struct ParameterShape {
    enum class Kind { Numbers, String, Texture };  // bools and ints are numbers, exact up to 2^24

    Kind kind = Kind::Numbers;
    int rows = 1;  // more than one: a matrix
    int columns = 1;
    int elements = 1;  // more than one: an array

    bool operator==(const ParameterShape&) const = default;
};

// A value that passes read. Setters begin at an array's first element and drop what does not fit; one that does not
// suit the parameter's kind does nothing.
class EffectParameter {
public:
    EffectParameter(std::string name, ParameterShape shape, bool shared, EffectAnnotations annotations);

    const std::string& Name() const { return name_; }
    const ParameterShape& Shape() const { return shape_; }
    bool IsShared() const { return shared_; }  // one value for all effects of a pool
    const EffectAnnotations& Annotations() const { return annotations_; }

    void SetBool(bool value) { SetFloat(value ? 1.0f : 0.0f); }
    void SetInt(int value) { SetFloat(static_cast<float>(value)); }
    void SetFloat(float value) { SetVector({value, value, value, value}); }
    void SetVector(const Vec4& value) { SetVectors({&value, 1}); }
    void SetVectors(std::span<const Vec4> values);
    void SetMatrix(const Mat4& value) { SetMatrices({&value, 1}); }
    void SetMatrices(std::span<const Mat4> values);
    // The parameter does not keep the texture alive: once it is gone the parameter holds none.
    void SetTexture(Texture* texture);

    // One for each number or vector, four for each matrix.
    std::span<const Vec4> Rows() const { return rows_; }
    Texture* GetTexture() const { return texture_life_.expired() ? nullptr : texture_; }

    // Never 0. Later changes, of any parameter, have greater stamps. Setting the value it already has is no change.
    uint64_t ChangeStamp() const { return change_stamp_; }

private:
    void Store(const void* rows, size_t count);

    std::string name_;
    ParameterShape shape_;
    bool shared_;
    EffectAnnotations annotations_;
    std::vector<Vec4> rows_;
    Texture* texture_ = nullptr;
    std::weak_ptr<Resource> texture_life_;
    uint64_t change_stamp_;
};

using EffectParameters = std::vector<std::shared_ptr<EffectParameter>>;

// Null when there is none of that name. Letter case counts.
std::shared_ptr<EffectParameter> FindParameter(const EffectParameters& parameters, std::string_view name);

// Effects made with the same pool see the same `shared` parameters. They may outlive it.
struct EffectPool {
    EffectParameters parameters;
};

struct PassStates;

struct EffectPass {
    std::string name;
    EffectAnnotations annotations;
    std::shared_ptr<const PassStates> states;

    bool Uses(const EffectParameter& parameter) const;
    bool VertexShaderTakes(DeclUsage input) const;
};

struct EffectTechnique {
    std::string name;
    EffectAnnotations annotations;
    std::vector<EffectPass> passes;

    bool Uses(const EffectParameter& parameter) const;
    bool VertexShaderTakes(DeclUsage input) const;  // in any pass
};

// Where the texts of #include come from.
class EffectIncludes {
public:
    virtual ~EffectIncludes() = default;
    virtual std::optional<std::string> Read(std::string_view name) const = 0;
};

struct EffectSource {
    std::string_view name;  // for error lines
    std::string_view text;
    std::span<const std::string_view> macros;  // defined, as nothing, before the first line
    const EffectIncludes* includes = nullptr;
    CompiledShaders* compiled = nullptr;  // where high-level shaders are looked up before they are compiled
};

class Effect {
public:
    // Null when the text is wrong: `error` then names the file, the line and the fault, and the pool is as it was.
    // The device must live for as long as the effect is drawn with.
    static std::unique_ptr<Effect> Create(Device& device, const EffectSource& source, EffectPool& pool,
                                          std::string* error = nullptr);

    Effect(Device& device, EffectParameters parameters, std::vector<EffectTechnique> techniques);

    // Both live as long as the effect.
    EffectParameter* Parameter(std::string_view name) const;  // null when there is none
    std::span<const EffectTechnique> Techniques() const { return techniques_; }

    bool Uses(const EffectParameter& parameter) const;  // in any technique

    // Selects one of this effect's techniques and answers its number of passes. Sends nothing.
    int Begin(const EffectTechnique& technique);
    // Ends the pass before and sends all states of this one. False when the technique has no such pass.
    bool BeginPass(int pass);
    // Sends again the states whose parameters have changed since. Call it before each draw.
    void Commit();
    // Unbinds the shaders that the pass has bound.
    void EndPass();
    // Ends the pass too. An effect that is not begun holds nothing that a device reset could invalidate.
    void End();

private:
    void SendAll();  // of the pass

    Device& device_;
    EffectParameters parameters_;
    std::vector<EffectTechnique> techniques_;
    const EffectTechnique* technique_ = nullptr;
    const PassStates* pass_ = nullptr;
    uint64_t sent_stamp_ = 0;  // changes up to this one have reached the device
};

}  // namespace gfx
