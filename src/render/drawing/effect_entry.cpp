// render/drawing/effect_entry.cpp
#include "render/drawing/effect_entry.h"

#include <algorithm>
#include <bit>

namespace {

struct SlotName {
    FxParam slot;
    std::string_view name;
};

constexpr SlotName kSlotNames[] = {
    {FxParam::kTexDiffuse1, "TexDiffuse1"},
    {FxParam::kTexDiffuse2, "TexDiffuse2"},
    {FxParam::kTexNormal1, "TexNormal1"},
    {FxParam::kTexNormal2, "TexNormal2"},
    {FxParam::kTexHorizon, "TexHorizon"},
    {FxParam::kTexOcclusion, "TexOcclusion"},
    {FxParam::kTexSpecularCtrl, "TexSpecularCtrl"},
    {FxParam::kTexCubeNormalize, "TexCubeNormalize"},
    {FxParam::kTexCubeEnvironment, "TexCubeEnvironment"},
    {FxParam::kTexCubeRotSpecular, "TexCubeRotSpecular"},
    {FxParam::kTexPhongMap, "TexPhongMap"},
    {FxParam::kTexClip1D, "TexClip1D"},
    {FxParam::kTexSpot2D, "TexSpot2D"},
    {FxParam::kTexDepthGradWrite, "TexDepthGradWrite"},
    {FxParam::kTexDepthGradTest, "TexDepthGradTest"},
    {FxParam::kTexAngleMap, "TexAngleMap"},
    {FxParam::kTexCurProj, "TexCurProj"},
    {FxParam::kTexCookie, "TexCookie"},
    {FxParam::kMatWorldViewProj, "MatWorldViewProj"},
    {FxParam::kMatWorld, "MatWorld"},
    {FxParam::kMatWorldView, "MatWorldView"},
    {FxParam::kMatViewProj, "MatViewProj"},
    {FxParam::kMatWorldInvTrans, "MatWorldInvTrans"},
    {FxParam::kMatCamToWorldRot, "MatCamToWorldRot"},
    {FxParam::kMatRotSpecular, "MatRotSpecular"},
    {FxParam::kMatTexClipPlane, "MatTexClipPlane"},
    {FxParam::kVecTexClipPlane, "VecTexClipPlane"},
    {FxParam::kMatTexCoord1, "MatTexCoord1"},
    {FxParam::kVecDepthMaskPlane, "VecDepthMaskPlane"},
    {FxParam::kFogStart, "FogStart"},
    {FxParam::kFogRangeRecip, "FogRangeRecip"},
    {FxParam::kFogDensity, "FogDensity"},
    {FxParam::kReflectColor, "ReflectColor"},
    {FxParam::kSelfLumColor, "SelfLumColor"},
    {FxParam::kAlphaGenValue, "AlphaGenValue"},
    {FxParam::kCameraPos, "CameraPos"},
    {FxParam::kDirLightVector, "DirLightVector"},
    {FxParam::kDirLightColor, "DirLightColor"},
    {FxParam::kHemiGroundColor, "HemiGroundColor"},
    {FxParam::kHemiSkyColor, "HemiSkyColor"},
    {FxParam::kAmbientColor, "AmbientColor"},
    {FxParam::kColorSrcGlobalGain, "ColorSrcGlobalGain"},
    {FxParam::kPointLightCoord, "PointLightCoord"},
    {FxParam::kPointLightColor, "PointLightColor"},
    {FxParam::kPointLightAtten, "PointLightAtten"},
    {FxParam::kPointLightRangeRecip, "PointLightRangeRecip"},
    {FxParam::kPointLightCoordArray, "PointLightCoordArray"},
    {FxParam::kPointLightColorArray, "PointLightColorArray"},
    {FxParam::kPointLightAttenArray, "PointLightAttenArray"},
    {FxParam::kCurNumPointLights, "CurNumPointLights"},
    {FxParam::kShadowProjCenter, "ShadowProjCenter"},
    {FxParam::kShadowProjRangeRecip, "ShadowProjRangeRecip"},
    {FxParam::kSpotLightProjMatrix, "SpotLightProjMatrix"},
    {FxParam::kTexProjMatrix1, "TexProjMatrix1"},
    {FxParam::kReflectBumpDepth, "ReflectBumpDepth"},
    {FxParam::kSkinWorldMatrixArray, "SkinWorldMatrixArray"},
    {FxParam::kSkinModelLightArray, "SkinModelLightArray"},
    {FxParam::kDisplaceAmount, "DisplaceAmount"},
    {FxParam::kFloatTicks, "FloatTicks"},
    {FxParam::kAlphaTestFlag, "AlphaTestFlag"},
};

// A parameter that some technique reads gives the effect a feature.
struct ParameterFeature {
    std::string_view name;
    uint32_t feature;
};

constexpr ParameterFeature kParameterFeatures[] = {
    {"TexDiffuse1", kFxFeatureDiffuse1},
    {"TexDiffuse2", kFxFeatureDiffuse2},
    {"TexNormal1", kFxFeatureNormal1},
    {"TexNormal2", kFxFeatureNormal2},
    {"TexHorizon", kFxFeatureHorizon},
    {"TexOcclusion", kFxFeatureOcclusion},
    {"TexSpecularCtrl", kFxFeatureSpecularCtrl},
    {"DisplaceAmount", kFxFeatureDisplace},
    {"ReflectColor", kFxFeatureReflect},
    {"SkinWorldMatrixArray", kFxFeatureSkinned},
    {"TexCubeRotSpecular", kFxFeatureSecondPass},
};

struct SortBit {
    uint32_t feature;
    uint32_t bit;
};

constexpr SortBit kSortBits[] = {
    {kFxFeatureBlending, 0x1}, {kFxFeatureDiffuse2, 0x4},  {kFxFeatureReflect, 0x8},  {kFxFeatureNormal1, 0x10},
    {kFxFeatureNormal2, 0x20}, {kFxFeatureTangents, 0x40}, {kFxFeatureSkinned, 0x80},
};
constexpr uint32_t kSortNotDisplaced = 0x8000;
constexpr uint32_t kSortSpecial = 0x10000;
constexpr uint32_t kSortLast = UINT32_MAX;  // an entry that cannot draw must never become entry 0, the default

// Each annotation replaces some bits of the pass's flags with its value.
struct PassAnnotation {
    std::string_view name;
    bool is_bool;
    uint32_t bits;
};

constexpr PassAnnotation kPassAnnotations[] = {
    {"light_setdir", true, kFxPassSetLightDirection},
    {"passsetup", false, kFxPassSetLightDirection},
    {"light_plv", true, kFxPassLightArrays},
    {"light_opp", true, kFxPassPerPointLight},
    {"light_ops", true, kFxPassPerProjector},
    {"passrules", false,
     kFxPassLightArrays | kFxPassPerPointLight | kFxPassPerProjector | kFxPassWithoutProjector | kFxPassWithProjector},
    {"zmode", false, kFxPassNoDepthWrite | kFxPassDepthAlways},
    {"amode", false, kFxPassAlphaTestHalf | kFxPassAlphaTestZero},
};

FxPass ReadPass(const gfx::EffectPass& pass) {
    FxPass record{.fog_mode = FindAnnotation(pass.annotations, "fogmode").AsInt()};
    for (const gfx::EffectAnnotation& annotation : pass.annotations) {
        const auto rule = std::ranges::find(kPassAnnotations, annotation.name, &PassAnnotation::name);
        if (rule == std::end(kPassAnnotations)) continue;
        const uint32_t value = rule->is_bool ? annotation.AsBool() : annotation.AsInt();
        record.flags = (record.flags & ~rule->bits) | (value << std::countr_zero(rule->bits) & rule->bits);
    }
    return record;
}

// The first technique of each type that the device can draw.
std::array<FxTechnique, kFxTypes> ChooseTechniques(const gfx::Effect& effect, bool pixel_shaders) {
    std::array<FxTechnique, kFxTypes> chosen;
    for (const gfx::EffectTechnique& technique : effect.Techniques()) {
        const FxTechnique record = fx_ReadTechniqueInfo(technique);
        if (record.flags & kFxUsesPixelShader && !pixel_shaders) continue;
        if (static_cast<size_t>(record.type) < kFxTypes && !chosen[record.type].technique) chosen[record.type] = record;
    }
    return chosen;
}

uint32_t FeaturesOf(const gfx::Effect& effect) {
    uint32_t features = 0;
    for (const auto& [name, feature] : kParameterFeatures) {
        const gfx::EffectParameter* parameter = effect.Parameter(name);
        if (parameter && effect.Uses(*parameter)) features |= feature;
    }
    for (const gfx::EffectTechnique& technique : effect.Techniques()) {
        if (FindAnnotation(technique.annotations, "blending").AsBool()) features |= kFxFeatureBlending;
        if (technique.VertexShaderTakes(gfx::DeclUsage::Tangent)) features |= kFxFeatureTangents;
    }
    return features;
}

uint32_t SortKeyOf(uint32_t features, bool special) {
    uint32_t key = (features & kFxFeatureDisplace ? 0 : kSortNotDisplaced) | (special ? kSortSpecial : 0);
    for (const auto& [feature, bit] : kSortBits) {
        if (features & feature) key |= bit;
    }
    return key;
}

// A shared parameter keeps its slot unread: the scene sets it through whichever effect comes first.
void FillSlots(FxEffect& entry) {
    for (const auto& [slot, name] : kSlotNames) {
        gfx::EffectParameter* parameter = entry.effect->Parameter(name);
        if (parameter && (parameter->IsShared() || entry.effect->Uses(*parameter))) {
            entry.parameters[static_cast<size_t>(slot)] = parameter;
        }
    }
}

}  // namespace

bool fx_DescribeEffect(FxEffect& entry, bool pixel_shaders) {
    entry.techniques = ChooseTechniques(*entry.effect, pixel_shaders);
    if (!entry.Technique(FxType::kNormal).technique) {
        entry.techniques = {};  // without slots none of them could be given its parameters
        entry.sort_key = kSortLast;
        return false;
    }
    FxTechnique& clipped = entry.techniques[static_cast<size_t>(FxType::kClipped)];
    if (!clipped.technique) clipped = entry.Technique(FxType::kNormal);
    entry.uses_vertex_shaders =
        std::ranges::any_of(entry.techniques, [](const FxTechnique& t) { return t.flags & kFxUsesVertexShader; });
    entry.features = FeaturesOf(*entry.effect);
    const gfx::EffectParameter* surroundings = entry.effect->Parameter("TexCubeEnvironment");
    entry.mirrors = surroundings && entry.effect->Uses(*surroundings);
    entry.sort_key = SortKeyOf(entry.features, fx_EffectInfo(*entry.effect, "EffectSpecial").AsBool());
    FillSlots(entry);
    return true;
}

FxTechnique fx_ReadTechniqueInfo(const gfx::EffectTechnique& technique) {
    const auto flag_if = [&](std::string_view annotation, uint32_t flag) {
        return FindAnnotation(technique.annotations, annotation).AsBool() ? flag : 0;
    };
    FxTechnique record{
        .technique = &technique,
        .pass_count = static_cast<int>(std::min<size_t>(technique.passes.size(), kMaxFxPasses)),
        .type = FindAnnotation(technique.annotations, "ttype").AsInt(),
        .flags = flag_if("usevs", kFxUsesVertexShader) | flag_if("useps", kFxUsesPixelShader) |
                 flag_if("useffplights", kFxUsesDeviceLights),
    };
    if (technique.VertexShaderTakes(gfx::DeclUsage::Tangent)) record.flags |= kFxTakesTangents;
    for (int i = 0; i < record.pass_count; ++i) record.passes[i] = ReadPass(technique.passes[i]);
    return record;
}

gfx::EffectAnnotation fx_EffectInfo(const gfx::Effect& effect, std::string_view name) {
    const gfx::EffectParameter* info = effect.Parameter("EffectInfo");
    return info ? FindAnnotation(info->Annotations(), name) : gfx::EffectAnnotation{};
}

void FxEffect::Set(FxParam slot, float value) const {
    if (gfx::EffectParameter* parameter = Parameter(slot)) parameter->SetFloat(value);
}

void FxEffect::Set(FxParam slot, const Vec4& value) const {
    if (gfx::EffectParameter* parameter = Parameter(slot)) parameter->SetVector(value);
}

void FxEffect::Set(FxParam slot, std::span<const Vec4> values) const {
    if (gfx::EffectParameter* parameter = Parameter(slot)) parameter->SetVectors(values);
}

void FxEffect::Set(FxParam slot, const Mat4& value) const {
    if (gfx::EffectParameter* parameter = Parameter(slot)) parameter->SetMatrix(value);
}

void FxEffect::Set(FxParam slot, std::span<const Mat4> values) const {
    if (gfx::EffectParameter* parameter = Parameter(slot)) parameter->SetMatrices(values);
}

void FxEffect::Set(FxParam slot, gfx::Texture* texture) const {
    if (gfx::EffectParameter* parameter = Parameter(slot)) parameter->SetTexture(texture);
}
