// platform/gfx/effects/effect_states.cpp
#include "platform/gfx/effects/effect_states.h"

#include <algorithm>
#include <bit>
#include <cfloat>

#include "core/text/strings.h"
#include "platform/gfx/device.h"

namespace gfx {
namespace {

using Floats = std::array<float, 4>;
using Group = StateGroup;
using Type = StateType;

// These values travel through StateRule::which as a plain word and are cast back in SendMaterial,
// so a new field needs both a row in kRules and a case there.
enum class MaterialField { Diffuse, Ambient, Emissive };
// Works like MaterialField, with SendLight as the reader. Enable stands apart: it switches a light
// on or off, while the others each change a part of the light's description.
enum class LightField { Enable, Kind, Diffuse, Ambient, Position, Direction, Range, Constant, Linear, Quadratic };

// clang-format off
constexpr ValueName kCompares[] = {
    {"Never", Compare::Never}, {"Less", Compare::Less}, {"Equal", Compare::Equal}, {"LessEqual", Compare::LessEqual},
    {"Greater", Compare::Greater}, {"NotEqual", Compare::NotEqual}, {"GreaterEqual", Compare::GreaterEqual},
    {"Always", Compare::Always},
};
constexpr ValueName kBlends[] = {
    {"Zero", Blend::Zero}, {"One", Blend::One}, {"SrcColor", Blend::SrcColor}, {"InvSrcColor", Blend::InvSrcColor},
    {"SrcAlpha", Blend::SrcAlpha}, {"InvSrcAlpha", Blend::InvSrcAlpha}, {"DestAlpha", Blend::DestAlpha},
    {"InvDestAlpha", Blend::InvDestAlpha}, {"DestColor", Blend::DestColor}, {"InvDestColor", Blend::InvDestColor},
    {"SrcAlphaSat", Blend::SrcAlphaSat},
};
constexpr ValueName kBlendOps[] = {
    {"Add", BlendOp::Add}, {"Subtract", BlendOp::Subtract}, {"RevSubtract", BlendOp::RevSubtract},
    {"Min", BlendOp::Min}, {"Max", BlendOp::Max},
};
constexpr ValueName kCulls[] = {{"None", Cull::None}, {"Cw", Cull::Cw}, {"Ccw", Cull::Ccw}};
constexpr ValueName kFills[] = {{"Wireframe", Fill::Wireframe}, {"Solid", Fill::Solid}};
constexpr ValueName kShades[] = {{"Flat", 1}, {"Gouraud", 2}, {"Phong", 3}};
constexpr ValueName kFogs[] = {{"None", Fog::None}, {"Exp", Fog::Exp}, {"Exp2", Fog::Exp2}, {"Linear", Fog::Linear}};
constexpr ValueName kStencilOps[] = {
    {"Keep", StencilOp::Keep}, {"Zero", StencilOp::Zero}, {"Replace", StencilOp::Replace},
    {"IncrSat", StencilOp::IncrSat}, {"DecrSat", StencilOp::DecrSat}, {"Invert", StencilOp::Invert},
    {"Incr", StencilOp::Incr}, {"Decr", StencilOp::Decr},
};
constexpr ValueName kColorSources[] = {
    {"Material", ColorSource::Material}, {"Color1", ColorSource::Color1}, {"Color2", ColorSource::Color2},
};
// StateRule::ValueOf answers for one name at a time, so a mask of several channels has to be put
// together by its caller.
constexpr ValueName kChannels[] = {
    {"Red", kWriteRed}, {"Green", kWriteGreen}, {"Blue", kWriteBlue}, {"Alpha", kWriteAlpha},
};
constexpr ValueName kTexOps[] = {
    {"Disable", TexOp::Disable}, {"SelectArg1", TexOp::SelectArg1}, {"SelectArg2", TexOp::SelectArg2},
    {"Modulate", TexOp::Modulate}, {"Modulate2x", TexOp::Modulate2x}, {"Modulate4x", TexOp::Modulate4x},
    {"Add", TexOp::Add}, {"AddSigned", TexOp::AddSigned}, {"Subtract", TexOp::Subtract},
    {"DotProduct3", TexOp::DotProduct3}, {"Lerp", TexOp::Lerp}, {"AddSigned2x", TexOp::AddSigned2x},
    {"AddSmooth", TexOp::AddSmooth}, {"BlendDiffuseAlpha", TexOp::BlendDiffuseAlpha},
    {"BlendTextureAlpha", TexOp::BlendTextureAlpha}, {"BlendFactorAlpha", TexOp::BlendFactorAlpha},
    {"BlendTextureAlphaPM", TexOp::BlendTextureAlphaPM}, {"BlendCurrentAlpha", TexOp::BlendCurrentAlpha},
    {"ModulateAlpha_AddColor", TexOp::ModulateAlphaAddColor},
    {"ModulateColor_AddAlpha", TexOp::ModulateColorAddAlpha},
    {"ModulateInvAlpha_AddColor", TexOp::ModulateInvAlphaAddColor},
    {"ModulateInvColor_AddAlpha", TexOp::ModulateInvColorAddAlpha},
    {"BumpEnvMap", TexOp::BumpEnvMap}, {"BumpEnvMapLuminance", TexOp::BumpEnvMapLuminance},
    {"MultiplyAdd", TexOp::MultiplyAdd},
};
// Complement and AlphaReplicate are not sources by themselves. As in Direct3D, they modify one of
// the other arguments and are meant to be combined with it.
constexpr ValueName kArguments[] = {
    {"Diffuse", kArgDiffuse}, {"Current", kArgCurrent}, {"Texture", kArgTexture}, {"TFactor", kArgFactor},
    {"Specular", kArgSpecular}, {"Temp", kArgTemp},
    {"Complement", kArgComplement}, {"AlphaReplicate", kArgAlphaReplicate},
};
// PassThru is zero, so combining it with a coordinate set number leaves that number as it was.
constexpr ValueName kCoordSources[] = {
    {"PassThru", 0}, {"CameraSpaceNormal", kCoordCameraNormal}, {"CameraSpacePosition", kCoordCameraPosition},
    {"CameraSpaceReflectionVector", kCoordCameraReflection},
};
constexpr ValueName kCoordTransforms[] = {
    {"Disable", kTransformOff}, {"Count2", kTransformCount2}, {"Count3", kTransformCount3},
    {"Count4", kTransformCount4}, {"Projected", kTransformProjected},
};
// Two names lead to Address::Mirror, so a value can't be turned back into the one name it came
// from.
constexpr ValueName kAddresses[] = {
    {"Wrap", Address::Wrap}, {"Mirror", Address::Mirror}, {"Clamp", Address::Clamp},
    {"Border", Address::Border}, {"MirrorOnce", Address::Mirror},  // the nearest that there is
};
constexpr ValueName kFilters[] = {
    {"None", Filter::None}, {"Point", Filter::Point}, {"Linear", Filter::Linear}, {"Anisotropic", Filter::Anisotropic},
};
// Any other name gets no value from StateRule::ValueOf. The rule that uses this table is idle, so
// even Disable is never sent to the device.
constexpr ValueName kVertexBlends[] = {{"Disable", 0}};
// Spot becomes a point light because the cone states, LightTheta, LightPhi and LightFalloff, are
// idle.
constexpr ValueName kLightTypes[] = {
    {"Point", LightType::Point}, {"Directional", LightType::Directional}, {"Spot", LightType::Point},
};
// clang-format on

constexpr StateRule kRules[] = {
    {"ZEnable", Group::Render, RS::ZEnable, Type::Word},
    {"ZWriteEnable", Group::Render, RS::ZWriteEnable, Type::Word},
    {"ZFunc", Group::Render, RS::ZFunc, Type::Word, kCompares},
    {"StencilEnable", Group::Render, RS::StencilEnable, Type::Word},
    {"StencilFunc", Group::Render, RS::StencilFunc, Type::Word, kCompares},
    {"StencilFail", Group::Render, RS::StencilFail, Type::Word, kStencilOps},
    {"StencilZFail", Group::Render, RS::StencilZFail, Type::Word, kStencilOps},
    {"StencilPass", Group::Render, RS::StencilPass, Type::Word, kStencilOps},
    {"StencilRef", Group::Render, RS::StencilRef, Type::Word},
    {"StencilMask", Group::Render, RS::StencilMask, Type::Word},
    {"StencilWriteMask", Group::Render, RS::StencilWriteMask, Type::Word},
    {"AlphaTestEnable", Group::Render, RS::AlphaTestEnable, Type::Word},
    {"AlphaFunc", Group::Render, RS::AlphaFunc, Type::Word, kCompares},
    {"AlphaRef", Group::Render, RS::AlphaRef, Type::Word},
    {"AlphaBlendEnable", Group::Render, RS::AlphaBlendEnable, Type::Word},
    {"SrcBlend", Group::Render, RS::SrcBlend, Type::Word, kBlends},
    {"DestBlend", Group::Render, RS::DestBlend, Type::Word, kBlends},
    {"BlendOp", Group::Render, RS::BlendOp, Type::Word, kBlendOps},
    {"ColorWriteEnable", Group::Render, RS::ColorWriteEnable, Type::Word, kChannels},
    {"CullMode", Group::Render, RS::CullMode, Type::Word, kCulls},
    {"FillMode", Group::Render, RS::FillMode, Type::Word, kFills},
    {"DitherEnable", Group::Render, RS::DitherEnable, Type::Word},
    {"ShadeMode", Group::Render, RS::ShadeMode, Type::Word, kShades},
    {"MultisampleAntialias", Group::Render, RS::MultisampleAntialias, Type::Word},
    {"Clipping", Group::Render, RS::Clipping, Type::Word},
    {"FogEnable", Group::Render, RS::FogEnable, Type::Word},
    {"FogColor", Group::Render, RS::FogColor, Type::Color},
    {"FogTableMode", Group::Render, RS::FogTableMode, Type::Word, kFogs},
    {"FogVertexMode", Group::Render, RS::FogVertexMode, Type::Word, kFogs},
    {"RangeFogEnable", Group::Render, RS::RangeFogEnable, Type::Word},
    {"FogStart", Group::Render, RS::FogStart, Type::Float},
    {"FogEnd", Group::Render, RS::FogEnd, Type::Float},
    {"FogDensity", Group::Render, RS::FogDensity, Type::Float},
    {"SpecularEnable", Group::Render, RS::SpecularEnable, Type::Word},
    {"TextureFactor", Group::Render, RS::TextureFactor, Type::Color},
    {"Lighting", Group::Render, RS::Lighting, Type::Word},
    {"Ambient", Group::Render, RS::Ambient, Type::Color},
    {"ColorVertex", Group::Render, RS::ColorVertex, Type::Word},
    {"NormalizeNormals", Group::Render, RS::NormalizeNormals, Type::Word},
    {"LocalViewer", Group::Render, RS::LocalViewer, Type::Word},
    {"DiffuseMaterialSource", Group::Render, RS::DiffuseMaterialSource, Type::Word, kColorSources},
    {"SpecularMaterialSource", Group::Render, RS::SpecularMaterialSource, Type::Word, kColorSources},
    {"AmbientMaterialSource", Group::Render, RS::AmbientMaterialSource, Type::Word, kColorSources},
    {"EmissiveMaterialSource", Group::Render, RS::EmissiveMaterialSource, Type::Word, kColorSources},

    {"ColorOp", Group::Stage, TS::ColorOp, Type::Word, kTexOps},
    {"ColorArg0", Group::Stage, TS::ColorArg0, Type::Word, kArguments},
    {"ColorArg1", Group::Stage, TS::ColorArg1, Type::Word, kArguments},
    {"ColorArg2", Group::Stage, TS::ColorArg2, Type::Word, kArguments},
    {"AlphaOp", Group::Stage, TS::AlphaOp, Type::Word, kTexOps},
    {"AlphaArg0", Group::Stage, TS::AlphaArg0, Type::Word, kArguments},
    {"AlphaArg1", Group::Stage, TS::AlphaArg1, Type::Word, kArguments},
    {"AlphaArg2", Group::Stage, TS::AlphaArg2, Type::Word, kArguments},
    {"ResultArg", Group::Stage, TS::ResultArg, Type::Word, kArguments},
    {"TexCoordIndex", Group::Stage, TS::TexCoordIndex, Type::Word, kCoordSources},
    {"TextureTransformFlags", Group::Stage, TS::TextureTransformFlags, Type::Word, kCoordTransforms},
    {"BumpEnvMat00", Group::Stage, TS::BumpEnvMat00, Type::Float},
    {"BumpEnvMat01", Group::Stage, TS::BumpEnvMat01, Type::Float},
    {"BumpEnvMat10", Group::Stage, TS::BumpEnvMat10, Type::Float},
    {"BumpEnvMat11", Group::Stage, TS::BumpEnvMat11, Type::Float},
    {"BumpEnvLScale", Group::Stage, TS::BumpEnvLScale, Type::Float},
    {"BumpEnvLOffset", Group::Stage, TS::BumpEnvLOffset, Type::Float},

    {"Texture", Group::Texture, 0, Type::Texture},
    {"BorderColor", Group::Sampler, SS::BorderColor, Type::Color},
    {"AddressU", Group::Sampler, SS::AddressU, Type::Word, kAddresses},
    {"AddressV", Group::Sampler, SS::AddressV, Type::Word, kAddresses},
    {"AddressW", Group::Sampler, SS::AddressW, Type::Word, kAddresses},
    {"MinFilter", Group::Sampler, SS::MinFilter, Type::Word, kFilters},
    {"MagFilter", Group::Sampler, SS::MagFilter, Type::Word, kFilters},
    {"MipFilter", Group::Sampler, SS::MipFilter, Type::Word, kFilters},
    {"MipMapLodBias", Group::Sampler, SS::MipLodBias, Type::Float},
    {"MaxMipLevel", Group::Sampler, SS::MaxMipLevel, Type::Word},
    {"MaxAnisotropy", Group::Sampler, SS::MaxAnisotropy, Type::Word},

    {"WorldTransform", Group::Transform, Xf::World, Type::Matrix},
    {"ViewTransform", Group::Transform, Xf::View, Type::Matrix},
    {"ProjectionTransform", Group::Transform, Xf::Projection, Type::Matrix},
    {"TextureTransform", Group::Transform, Xf::Texture0, Type::Matrix},

    {"MaterialDiffuse", Group::Material, MaterialField::Diffuse, Type::Vector},
    {"MaterialAmbient", Group::Material, MaterialField::Ambient, Type::Vector},
    {"MaterialEmissive", Group::Material, MaterialField::Emissive, Type::Vector},

    {"LightEnable", Group::Light, LightField::Enable, Type::Word},
    {"LightType", Group::Light, LightField::Kind, Type::Word, kLightTypes},
    {"LightDiffuse", Group::Light, LightField::Diffuse, Type::Vector},
    {"LightAmbient", Group::Light, LightField::Ambient, Type::Vector},
    {"LightPosition", Group::Light, LightField::Position, Type::Vector},
    {"LightDirection", Group::Light, LightField::Direction, Type::Vector},
    {"LightRange", Group::Light, LightField::Range, Type::Float},
    {"LightAttenuation0", Group::Light, LightField::Constant, Type::Float},
    {"LightAttenuation1", Group::Light, LightField::Linear, Type::Float},
    {"LightAttenuation2", Group::Light, LightField::Quadratic, Type::Float},

    // Lights have no highlights and no cones; shaders do that better.
    {"MaterialSpecular", Group::Idle, 0, Type::Vector},
    {"MaterialPower", Group::Idle, 0, Type::Float},
    {"LightSpecular", Group::Idle, 0, Type::Vector},
    {"LightFalloff", Group::Idle, 0, Type::Float},
    {"LightTheta", Group::Idle, 0, Type::Float},
    {"LightPhi", Group::Idle, 0, Type::Float},

    {"LastPixel", Group::Idle, 0, Type::Word},
    {"AntialiasedLineEnable", Group::Idle, 0, Type::Word},
    {"MultisampleMask", Group::Idle, 0, Type::Word},
    {"SRGBWriteEnable", Group::Idle, 0, Type::Word},
    {"SRGBTexture", Group::Idle, 0, Type::Word},
    {"SeparateAlphaBlendEnable", Group::Idle, 0, Type::Word},
    {"SrcBlendAlpha", Group::Idle, 0, Type::Word, kBlends},
    {"DestBlendAlpha", Group::Idle, 0, Type::Word, kBlends},
    {"BlendOpAlpha", Group::Idle, 0, Type::Word, kBlendOps},
    {"BlendFactor", Group::Idle, 0, Type::Color},
    {"ColorWriteEnable1", Group::Idle, 0, Type::Word, kChannels},
    {"ColorWriteEnable2", Group::Idle, 0, Type::Word, kChannels},
    {"ColorWriteEnable3", Group::Idle, 0, Type::Word, kChannels},
    {"DepthBias", Group::Idle, 0, Type::Float},
    {"SlopeScaleDepthBias", Group::Idle, 0, Type::Float},
    {"ScissorTestEnable", Group::Idle, 0, Type::Word},
    {"TwoSidedStencilMode", Group::Idle, 0, Type::Word},
    {"CCW_StencilFunc", Group::Idle, 0, Type::Word, kCompares},
    {"CCW_StencilFail", Group::Idle, 0, Type::Word, kStencilOps},
    {"CCW_StencilZFail", Group::Idle, 0, Type::Word, kStencilOps},
    {"CCW_StencilPass", Group::Idle, 0, Type::Word, kStencilOps},
    {"ClipPlaneEnable", Group::Idle, 0, Type::Word},
    {"VertexBlend", Group::Idle, 0, Type::Word, kVertexBlends},
    {"IndexedVertexBlendEnable", Group::Idle, 0, Type::Word},
    {"Wrap0", Group::Idle, 0, Type::Word},
    {"Wrap1", Group::Idle, 0, Type::Word},
    {"Wrap2", Group::Idle, 0, Type::Word},
    {"Wrap3", Group::Idle, 0, Type::Word},
    {"Wrap4", Group::Idle, 0, Type::Word},
    {"Wrap5", Group::Idle, 0, Type::Word},
    {"Wrap6", Group::Idle, 0, Type::Word},
    {"Wrap7", Group::Idle, 0, Type::Word},
    {"PointSize", Group::Idle, 0, Type::Float},
    {"PointSize_Min", Group::Idle, 0, Type::Float},
    {"PointSize_Max", Group::Idle, 0, Type::Float},
    {"PointSpriteEnable", Group::Idle, 0, Type::Word},
    {"PointScaleEnable", Group::Idle, 0, Type::Word},
    {"PointScale_A", Group::Idle, 0, Type::Float},
    {"PointScale_B", Group::Idle, 0, Type::Float},
    {"PointScale_C", Group::Idle, 0, Type::Float},

    {"Sampler", Group::Idle, 0, Type::Sampler},  // what it stands for are states of their own

    {"VertexShader", Group::VertexShader, 0, Type::Shader},
    {"PixelShader", Group::PixelShader, 0, Type::Shader},
    {"VertexShaderConstant", Group::VertexConstants, 0, Type::Registers},
    {"PixelShaderConstant", Group::PixelConstants, 0, Type::Registers},
};

// Gives the current value as four floats. A parameter takes precedence over the formula, and only
// its first row counts, so of an array or a matrix the rest is ignored here.
Floats VectorOf(const StateAssignment& state) {
    if (state.parameter) return std::bit_cast<Floats>(state.parameter->Rows()[0]);
    const Formula::Value value = state.formula.Evaluate();
    Floats vector;
    // Formulas calculate in doubles. Converting a double beyond the range of float is undefined in
    // C++, so 1e300 is first brought down to FLT_MAX. The transform writes as many numbers as the
    // formula's value holds, which must not be more than four.
    std::ranges::transform(value, vector.begin(), [](double number) {
        return static_cast<float>(std::clamp<double>(number, -FLT_MAX, FLT_MAX));
    });
    return vector;
}

// Packs red, green, blue, alpha into one word with alpha in the top byte. For example, (1, 0.5, 0,
// 1) gives the bytes 255, 128 and 0 for the colours and 255 for alpha, which makes 0xFFFF8000.
Argb ToArgb(const Floats& rgba) {
    // The clamp must come before the scaling: a share of 1.5 would otherwise give 383 and spill
    // into the byte of the neighbouring channel. Adding 0.5 makes the truncation in WordOf round
    // to the nearest, so 0.5 becomes 128 and not 127.
    const auto byte = [](float share) { return WordOf(std::clamp(share, 0.0f, 1.0f) * 255 + 0.5f); };
    return byte(rgba[3]) << 24 | byte(rgba[0]) << 16 | byte(rgba[1]) << 8 | byte(rgba[2]);
}

// Turns an assignment into the single value that render, stage and sampler states take. The rule's
// type decides how to read it, not the kind of source. Types with more than one number, such as
// Vector or Matrix, must not come here, since the default case would reduce them to one word.
StateValue ValueOf(const StateAssignment& state) {
    switch (state.rule->type) {
        case Type::Float: return VectorOf(state)[0];
        case Type::Color: return ToArgb(VectorOf(state));
        default:
            // Parameters keep their numbers as vector rows, so a whole number or a flag is found
            // in the first component and has to be converted back.
            if (state.parameter) return WordOf(state.parameter->Rows()[0].x);
            // A constant formula has its word stored in the assignment beforehand, which saves
            // evaluating it on each send. Whoever creates such an assignment must fill in the
            // word, as nothing here checks it.
            return state.formula.IsConstant() ? state.word : WordOf(state.formula.Evaluate()[0]);
    }
}

// Copies the first four rows as they lie in memory, without transposing. The parameter must have
// at least four rows, because the span is indexed without a check. Further elements of an array
// are left out.
Mat4 MatrixOf(const EffectParameter& parameter) {
    const std::span<const Vec4> rows = parameter.Rows();
    return std::bit_cast<Mat4>(std::array{rows[0], rows[1], rows[2], rows[3]});
}

// The device takes a material only as a whole, while an effect sets it field by field. So this
// starts from the material now on the device and changes one field. Several such states in a pass
// add up because each one begins with what the one before it has set.
void SendMaterial(const StateAssignment& state, Device& device) {
    Material material = device.State().material;
    const ColorF color = std::bit_cast<ColorF>(VectorOf(state));
    switch (static_cast<MaterialField>(state.rule->which.word)) {
        case MaterialField::Diffuse: material.diffuse = color; break;
        case MaterialField::Ambient: material.ambient = color; break;
        case MaterialField::Emissive: material.emissive = color; break;
    }
    device.SetMaterial(material);
}

// Changes one property of a light in the same read, change and write manner as SendMaterial, but
// for the light that the assignment's index names.
void SendLight(const StateAssignment& state, Device& device) {
    const auto slot = device.State().lights.find(state.index);
    // A light that the device doesn't know yet starts from the defaults of Light, so the first
    // property set for it is enough to create a full description.
    Light light = slot != device.State().lights.end() ? slot->second.light : Light{};
    const Floats vector = VectorOf(state);
    switch (static_cast<LightField>(state.rule->which.word)) {
        // Returns before the SetLight at the end, so switching a light on or off leaves its
        // description alone.
        case LightField::Enable: return device.EnableLight(state.index, ValueOf(state).word != 0);
        case LightField::Kind: light.type = static_cast<LightType>(ValueOf(state).word); break;
        case LightField::Diffuse: light.diffuse = std::bit_cast<ColorF>(vector); break;
        case LightField::Ambient: light.ambient = std::bit_cast<ColorF>(vector); break;
        // Position and direction have three components. The fourth number of the vector is
        // dropped.
        case LightField::Position: std::copy_n(vector.begin(), 3, light.position); break;
        case LightField::Direction: std::copy_n(vector.begin(), 3, light.direction); break;
        case LightField::Range: light.range = vector[0]; break;
        case LightField::Constant: light.attenuation[0] = vector[0]; break;
        case LightField::Linear: light.attenuation[1] = vector[0]; break;
        case LightField::Quadratic: light.attenuation[2] = vector[0]; break;
    }
    device.SetLight(state.index, light);
}

// Answers how many registers it has filled. The reader has made sure that they all exist.
int FillRegisters(const StateAssignment& state, float* out) {
    // A formula yields four numbers, which is exactly one register. EndRegister counts on the
    // same.
    if (!state.parameter) {
        std::ranges::copy(VectorOf(state), out);
        return 1;
    }
    const ParameterShape& shape = state.parameter->Shape();
    const std::span<const Vec4> rows = state.parameter->Rows();
    // Scalars and vectors have one row per element, and each row fills a register of its own, with
    // all four floats copied whatever the number of columns. An array of five float3 thus takes
    // five registers.
    if (shape.rows == 1) {
        for (const Vec4& row : rows) out = std::ranges::copy(std::bit_cast<Floats>(row), out).out;
        return shape.elements;
    }
    // By columns, so that one dot product with a register gives one component of the result.
    for (size_t first = 0; first < rows.size(); first += 4) {
        // Each matrix element occupies four rows in storage, even if its shape has fewer, so the
        // number of rows must be a multiple of four. A float4x3 gives three registers: the first
        // holds the first component of rows 0 to 3, the second holds their second, and so on. Two
        // such elements have eight rows and fill six registers.
        for (int column = 0; column < shape.columns; ++column) {
            for (const Vec4& row : rows.subspan(first, 4)) *out++ = std::bit_cast<Floats>(row)[column];
        }
    }
    // Must agree with the number of registers written by the loops above: the elements times the
    // columns.
    return RegisterCount(shape);
}

void SendConstants(const StateAssignment& state, Device& device) {
    // The buffer serves both kinds of shader but is sized for vertex constants, so
    // kPixelConstantCount must not grow beyond kVertexConstantCount. It is not cleared: only the
    // first count registers have meaning, and only those are passed on.
    float registers[kVertexConstantCount * 4];
    const int count = FillRegisters(state, registers);
    if (state.rule->group == Group::VertexConstants) {
        device.SetVertexConstants(state.index, registers, count);
    } else {
        device.SetPixelConstants(state.index, registers, count);
    }
}

// One chosen from a table comes with what it reads.
void SendShader(const StateAssignment& state, Device& device) {
    if (state.table) {
        // The formula picks the entry, and a number past the end picks the last one: with three
        // entries, 7 gives entry 2. So does -1, as WordOf turns it into the largest word. A number
        // that doesn't fit a word at all becomes 0 and picks the first entry. The table must not
        // be empty, or size() - 1 would wrap around.
        const size_t chosen = std::min<size_t>(WordOf(state.formula.Evaluate()[0]), state.table->size() - 1);
        // An entry is a full list of states, sent in the order in which they were added. Each goes
        // through Send again, so its shader and constants take the same path as those outside a
        // table.
        for (const StateAssignment& each : (*state.table)[chosen].all) each.Send(device);
    } else if (state.rule->group == Group::VertexShader) {
        // The device gets a bare pointer, while the assignment keeps its own hold on the shader.
        device.SetVertexShader(state.shader.get());
    } else {
        device.SetPixelShader(state.shader.get());
    }
}

}  // namespace

// Tells how many indexes a state accepts; valid ones run from 0 to one less. Send passes the index
// on without checking it, so it has to be held against this limit before an assignment is used.
int StateRule::IndexCount() const {
    switch (group) {
        case Group::Stage:
        case Group::Sampler:
        case Group::Texture: return kStageCount;
        // Only texture transforms come one per stage. Send adds the index to the enumerator, so an
        // index on World, View or Projection would land on a different transform.
        case Group::Transform: return static_cast<Xf>(which.word) == Xf::Texture0 ? kStageCount : 1;
        case Group::Light: return kMaxActiveLights;
        case Group::VertexConstants: return kVertexConstantCount;
        case Group::PixelConstants: return kPixelConstantCount;
        // Idle states include some that belong to lights, such as LightSpecular, and these must
        // still accept a light's index. The limit is the same for all idle states, which does no
        // harm as none of them is sent.
        case Group::Idle: return kMaxActiveLights;
        default: return 1;
    }
}

// Looks a name up without regard to case. The answer is optional because 0 is a valid value, as
// for PassThru, and must differ from an unknown name. A rule without a table of names knows none
// and gives nullopt for everything.
std::optional<uint32_t> StateRule::ValueOf(std::string_view value_name) const {
    for (const ValueName& known : names) {
        if (str_EqualNoCase(known.name, value_name)) return known.value.word;
    }
    return std::nullopt;
}

// Searches kRules from the top and gives null for an unknown name. The table lives as long as the
// program, so the pointer may be kept, and the same state yields the same pointer each time.
// PassStates::Add relies on that when it compares rules by address.
const StateRule* FindStateRule(std::string_view name) {
    for (const StateRule& rule : kRules) {
        // The equal length is required explicitly, so BlendOp is not mistaken for BlendOpAlpha.
        if (rule.name.size() == name.size() && str_EqualNoCase(rule.name, name)) return &rule;
    }
    return nullptr;
}

// Tells whether the candidate can influence this state. Parameters are compared by identity, not
// by name or value. For a table, all states of all entries are searched, not just those of the
// entry now chosen, since another may be chosen later.
bool StateAssignment::Reads(const EffectParameter& candidate) const {
    const auto reads = [&](const StateAssignment& state) { return state.Reads(candidate); };
    const auto any_reads = [&](const PassStates& states) { return std::ranges::any_of(states.all, reads); };
    return parameter.get() == &candidate || formula.Reads(candidate) ||
           (table && std::ranges::any_of(*table, any_reads));
}

// One past the last register, so that the assignment covers index up to but not including this. A
// float4x4 at register 4 ends at 8, and a formula at 4 ends at 5.
int StateAssignment::EndRegister() const { return index + (parameter ? RegisterCount(parameter->Shape()) : 1); }

// Gives the latest stamp among all that the state depends on, so a caller can compare it with one
// seen earlier. Zero means that nothing can change, which is how PassStates::Add takes it.
uint64_t StateAssignment::ChangeStamp() const {
    if (parameter) return parameter->ChangeStamp();
    uint64_t latest = formula.ChangeStamp();
    if (!table) return latest;
    // Covers every entry, because a change in any of them may matter once it is chosen. Looking at
    // the variable states is enough: Add leaves out only those whose stamp was zero.
    for (const PassStates& states : *table)
        for (const size_t i : states.variable) latest = std::max(latest, states.all[i].ChangeStamp());
    return latest;
}

// Evaluates the state now and hands it to the device. The group decides which call is made and
// what the rule's word means: a render state, a stage state, a transform or a field of a light or
// material.
void StateAssignment::Send(Device& device) const {
    const uint32_t which = rule->which.word;
    switch (rule->group) {
        case Group::Render: return device.SetRenderState(static_cast<RS>(which), ValueOf(*this));
        case Group::Stage: return device.SetStage(index, static_cast<TS>(which), ValueOf(*this));
        case Group::Sampler: return device.SetSampler(index, static_cast<SS>(which), ValueOf(*this));
        // A texture state without a parameter clears the stage by setting null.
        case Group::Texture: return device.SetTexture(index, parameter ? parameter->GetTexture() : nullptr);
        // Unlike the texture case, this one needs a parameter: it is dereferenced without a check,
        // and a formula can't supply a matrix.
        case Group::Transform: return device.SetTransform(static_cast<Xf>(which + index), MatrixOf(*parameter));
        case Group::Material: return SendMaterial(*this, device);
        case Group::Light: return SendLight(*this, device);
        case Group::VertexShader:
        case Group::PixelShader: return SendShader(*this, device);
        case Group::VertexConstants:
        case Group::PixelConstants: return SendConstants(*this, device);
        // Idle states are known by name so that effects using them can be read, but they have no
        // influence on the device.
        case Group::Idle: return;
    }
}

// Adds a state to the pass, or replaces an earlier one with the same rule and index in its old
// place, so that each is sent once. The shader pointers are borrowed from the assignment, which is
// kept in the list, and a later shader state overwrites them.
void PassStates::Add(StateAssignment assignment) {
    if (assignment.rule->group == Group::VertexShader) vertex_shader = assignment.shader.get();
    if (assignment.rule->group == Group::PixelShader) pixel_shader = assignment.shader.get();
    const auto is_same_state = [&](const StateAssignment& earlier) {
        return earlier.rule == assignment.rule && earlier.index == assignment.index;
    };
    // Constants may overlap in part, so they are all kept.
    const bool overwrites = assignment.rule->type != Type::Registers;
    // Checks whether two register ranges meet, for constants of the same kind of shader. With
    // registers 4 to 7 already set, a single register at 7 overlaps, as 4 < 8 and 7 < 8, but one
    // at 8 does not. The flag stays set once raised. This runs before the new slot is made, so the
    // assignment isn't compared with itself.
    overlaps |= !overwrites && std::ranges::any_of(all, [&](const StateAssignment& earlier) {
        return earlier.rule == assignment.rule && earlier.index < assignment.EndRegister() &&
               assignment.index < earlier.EndRegister();
    });
    // Without a match find_if stops at the end, which gives the size of the list, the same place
    // that constants always get. The next line then appends an empty slot there.
    const size_t place = overwrites ? std::ranges::find_if(all, is_same_state) - all.begin() : all.size();
    if (place == all.size()) all.emplace_back();
    // A replacement may turn a changing state into a fixed one or the reverse, so the old entry is
    // removed first and added again only if needed. This also prevents duplicates. The list holds
    // positions in the order of adding, which is not always ascending.
    std::erase(variable, place);
    // The stamp must be read before the assignment is moved into its slot.
    if (assignment.ChangeStamp() != 0) variable.push_back(place);
    all[place] = std::move(assignment);
}

// A matrix takes one register per column and anything with a single row takes one per element. Two
// float4x3 need 2 * 3 = 6, five float3 need 5. FillRegisters must write exactly this many, as
// overlap checks and device calls depend on it.
int RegisterCount(const ParameterShape& shape) { return shape.elements * (shape.rows > 1 ? shape.columns : 1); }

// Drops the fraction and accepts both signed and unsigned 32-bit numbers. The way through int64_t
// matters, because converting a negative double directly to an unsigned type is undefined; this
// way -1 becomes 0xFFFFFFFF. Numbers out of range give 0, and so does NaN, for which both
// comparisons are false.
uint32_t WordOf(double number) {
    const bool fits = number >= INT32_MIN && number <= UINT32_MAX;
    return fits ? static_cast<uint32_t>(static_cast<int64_t>(number)) : 0;
}

}  // namespace gfx
