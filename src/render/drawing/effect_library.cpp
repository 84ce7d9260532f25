// render/drawing/effect_library.cpp
#include "render/drawing/effect_library.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "core/error_log.h"
#include "core/files/file.h"
#include "core/files/parse.h"
#include "core/files/pff.h"
#include "core/text/strings.h"
#include "glib/glib.h"
#include "platform/dialogs/box.h"
#include "platform/gfx/effects/compiled_shaders.h"
#include "render/context.h"
#include "render/drawing/effect_entry.h"

namespace {

constexpr std::string_view kTemplateFile = "_ffp.fx";
constexpr std::string_view kAltUvSuffix = "#UV";
constexpr std::string_view kCompiledFile = "shaders.dat";  // beside the settings
constexpr int kToolVersion = 256;                          // files that need newer tools are left out
constexpr int kScannedArchiveSlots = 15;                   // the file layer's last slot is not searched for effects

// The fixed-function effects: the template with one option of each of these three tables.
struct TemplateOption {
    std::string_view macro;
    std::string_view name_part;
    uint32_t features;
};

constexpr TemplateOption kTextureOptions[] = {
    {"TEX_SINGLE", "_ST", kFxFeatureDiffuse1},
    {"TEX_MULTIPLE", "_MT", kFxFeatureDiffuse1 | kFxFeatureDiffuse2},
};
constexpr TemplateOption kLightOptions[] = {
    {"", "", 0},
    {"SELFLUM", "_LUM", kFxFeatureSelfLit | kFxFeatureSecondPass},
};
constexpr TemplateOption kBlendOptions[] = {
    {"BLEND_NONE", "_OP", 0},
    {"BLEND_ALPHA", "_AB", kFxFeatureBlending | kFxFeatureAlphaBlend},
    {"BLEND_ADD", "_AD", kFxFeatureBlending},
};

constexpr std::string_view kFilterMacros[] = {"", "TRILINEAR", "ANISO"};

std::vector<FxEffect> g_effects;  // reserved whole, so that appending moves no entry
// In which file each tag stands: those of the template, and of the folder or archive that is scanned.
std::map<std::string, std::string> g_tag_files;
bool g_tries_again = false;  // the template: its faults have been told
gfx::EffectPool g_pool;
gfx::CompiledShaders g_compiled;
gfx::EffectParameter* g_test_relay = nullptr;
int g_filter_level = 0;
bool g_pixel_shaders = false;

// An effect includes the files that lie beside it.
class NeighbourFiles : public gfx::EffectIncludes {
public:
    explicit NeighbourFiles(std::string_view effect_path)
        : folder_(effect_path.substr(0, effect_path.find_last_of("\\/") + 1)) {}

    std::optional<std::string> Read(std::string_view name) const override {
        return fx_ReadScrambledFile(folder_ + std::string(name));
    }

private:
    std::string folder_;
};

void ReportLeftOut(std::string_view path, const std::string& reason) {
    if (!g_tries_again) sys_ReportError("%s: %s", std::string(path).c_str(), reason.c_str());
}

std::unique_ptr<gfx::Effect> CompileFile(std::span<const std::string_view> own_macros, std::string_view path,
                                         FxVariant variant) {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return nullptr;
    const std::optional<std::string> text = fx_ReadScrambledFile(path);
    if (!text) {
        ReportLeftOut(path, "the effect file is missing or not scrambled");
        return nullptr;
    }

    std::vector<std::string_view> macros = {kFilterMacros[g_filter_level], "FFPTRANSPOSE"};
    if (variant == FxVariant::kAltUv) macros.push_back("TEX_UVXFORM");
    macros.insert(macros.end(), own_macros.begin(), own_macros.end());
    std::erase(macros, "");

    const NeighbourFiles includes(path);
    std::string error;
    std::unique_ptr<gfx::Effect> effect =
        gfx::Effect::Create(*device, {path, *text, macros, &includes, &g_compiled}, g_pool, &error);
    if (!effect && !g_tries_again) pl_Box({.caption = path, .text = error, .kind = PlBoxKind::kError});
    return effect;
}

// Cut so that the suffix survives.
std::string Joined(const std::string& text, std::string_view suffix, size_t max_length) {
    return text.substr(0, max_length - suffix.size()).append(suffix);
}

void MakeFixedFunction(FxEffect& entry, const std::string& name, uint32_t features) {
    entry.name = name;
    entry.features = features;
    g_tag_files[name] = kTemplateFile;
    if (features & kFxFeatureSelfLit) {
        entry.techniques[static_cast<size_t>(FxType::kGlow)] = entry.Technique(FxType::kNormal);
    }
    if (features & kFxFeatureBlending) {
        for (FxTechnique& technique : std::span(entry.techniques).first(static_cast<size_t>(FxType::kTerrain))) {
            technique.passes[0].flags |= kFxPassNoDepthWrite;
        }
    }
}

bool CompileTemplate(const TemplateOption& textures, const TemplateOption& light, const TemplateOption& blend) {
    const std::string_view macros[] = {textures.macro, light.macro, blend.macro};
    std::string name = std::string("FF").append(textures.name_part).append(blend.name_part).append(light.name_part);
    const uint32_t features = textures.features | light.features | blend.features;

    FxEffect* plain = fx_Compile(macros, kTemplateFile, FxVariant::kPlain);
    if (!plain) return false;
    MakeFixedFunction(*plain, name, features);
    if (!plain->has_alt_uv) return true;

    FxEffect* alt_uv = fx_Compile(macros, kTemplateFile, FxVariant::kAltUv);
    if (!alt_uv) return false;
    MakeFixedFunction(*alt_uv, name.append(kAltUvSuffix), features | kFxFeatureAltUv);
    return true;
}

bool BuildFixedFunction() {
    for (const TemplateOption& textures : kTextureOptions) {
        for (const TemplateOption& light : kLightOptions) {
            for (const TemplateOption& blend : kBlendOptions) {
                if (!CompileTemplate(textures, light, blend)) return false;
            }
        }
    }
    return true;
}

void CompileFound(const std::string& folder, std::string_view name) {
    if (name.starts_with('_') || !str_SuffixNoCase(name, ".fx")) return;
    const std::string path = folder + std::string(name);
    const FxEffect* plain = fx_Compile({}, path, FxVariant::kPlain);
    if (!plain || !plain->has_alt_uv) return;
    if (FxEffect* alt_uv = fx_Compile({}, path, FxVariant::kAltUv)) {
        alt_uv->display_name = Joined(alt_uv->display_name, ", UVGen", kMaxFxDisplayNameLength);
    }
}

// Within one folder or archive a tag stands once. One that stands in an earlier archive is no fault: that is how an
// expansion replaces an effect.
void BeginScan() {
    std::erase_if(g_tag_files, [](const auto& tag) { return tag.second != kTemplateFile; });
}

void ScanFolder(std::string folder) {
    const FoldersFirstScope loose_files;  // else the file layer would hide the very files that the scan finds
    if (!folder.ends_with('\\') && !folder.ends_with('/')) folder += '\\';
    BeginScan();
    for (const PlFound& found : pl_Find(folder + "*.fx")) {
        if (!found.folder) CompileFound(folder, found.name);
    }
}

void ScanArchives() {
    std::set<std::string_view> names;  // an expansion's file stands for the game's, too: its mistake is told once
    for (int slot = 0; slot < kScannedArchiveSlots; ++slot) {
        const PffArchive* archive = file_GetArchive(slot);
        if (!archive) continue;
        BeginScan();
        for (const PffEntry& entry : archive->entries) {
            if (entry.in_use && names.insert(entry.name).second) CompileFound("", entry.name);
        }
    }
}

// A pass that was left open would go on as if the device still had its states.
void EndAllPasses() {
    for (FxEffect& entry : g_effects) entry.effect->End();
}

}  // namespace

void fx_SetFilterLevel(int texfilter_level) {
    g_filter_level = std::clamp<int>(texfilter_level, 0, std::ssize(kFilterMacros) - 1);
}

void fx_BuildLibrary(std::string_view folder, std::string_view fallback_folder) {
    fx_ReleaseAll();
    g_compiled.Load(kCompiledFile);
    g_pixel_shaders = GLib::GetDisplayCaps().Has(kCapsPixelShaders);
    if (!BuildFixedFunction()) {
        fx_ReleaseAll();  // or the second try would enter the same names again
        g_tries_again = true;
        BuildFixedFunction();
        g_tries_again = false;
    }

    if (!folder.empty()) {
        ScanFolder(std::string(folder));
    } else {
        if (!fallback_folder.empty()) ScanFolder(std::string(fallback_folder));
        ScanArchives();
    }
    std::ranges::stable_sort(g_effects, {}, &FxEffect::sort_key);
    if (!g_compiled.Save(kCompiledFile)) ReportLeftOut(kCompiledFile, "cannot be written, so each start compiles anew");
    RenderContext.MarkAllChanged();
}

void fx_ReleaseAll() {
    g_effects.clear();
    g_pool = {};
    g_test_relay = nullptr;
}

std::span<FxEffect> fx_Effects() { return g_effects; }

int fx_FindByName(std::string_view name) {
    const auto found =
        std::ranges::find_if(g_effects, [name](const FxEffect& entry) { return str_EqualNoCase(entry.name, name); });
    return found != g_effects.end() ? static_cast<int>(found - g_effects.begin()) : -1;
}

gfx::EffectParameter* fx_TestRelay() { return g_test_relay; }

void fx_ClearTextures() {
    for (const FxEffect& entry : g_effects) {
        for (const FxParam cube :
             {FxParam::kTexCubeNormalize, FxParam::kTexCubeEnvironment, FxParam::kTexCubeRotSpecular}) {
            entry.Set(cube, nullptr);
        }
    }
    RenderContext.textures_changed = true;
}

void fx_LostAll() { EndAllPasses(); }
void fx_ResetAll() { EndAllPasses(); }

FxEffect* fx_Compile(std::span<const std::string_view> macros, std::string_view path, FxVariant variant) {
    std::unique_ptr<gfx::Effect> effect = CompileFile(macros, path, variant);
    if (!effect) return nullptr;
    if (fx_EffectInfo(*effect, "MinToolVersion").AsInt() > kToolVersion) {
        ReportLeftOut(path, "the effect was made for a newer version");
        return nullptr;
    }

    const bool has_alt_uv = fx_EffectInfo(*effect, "EffectAlt_UV").AsBool();
    const bool is_alt_uv = has_alt_uv && variant == FxVariant::kAltUv;
    const std::string name =
        Joined(fx_EffectInfo(*effect, "EffectTag").text, is_alt_uv ? kAltUvSuffix : "", kMaxFxNameLength);
    const auto [tag, is_new] = g_tag_files.emplace(str_UpperCopy(name), path);
    if (fx_FindByName(name) >= 0) {
        if (!is_new)
            ReportLeftOut(path, name.empty() ? "it has no EffectTag" : "its EffectTag is that of " + tag->second);
        return nullptr;
    }
    if (g_effects.size() == kMaxFxEffects) {
        ReportLeftOut(path, "there are too many effects");
        return nullptr;
    }

    g_effects.reserve(kMaxFxEffects);
    FxEffect& entry = g_effects.emplace_back();
    entry.name = name;
    entry.display_name = fx_EffectInfo(*effect, "EffectName").text.substr(0, kMaxFxDisplayNameLength);
    entry.has_alt_uv = has_alt_uv;
    entry.effect = std::move(effect);
    if (!fx_DescribeEffect(entry, g_pixel_shaders)) return nullptr;
    if (is_alt_uv) entry.features |= kFxFeatureAltUv;
    if (!g_test_relay) g_test_relay = entry.effect->Parameter("TestRelay");
    return &entry;
}

std::optional<std::string> fx_ReadScrambledFile(std::string_view path) {
    MemBytes file = file_Load(path);
    if (!file || !sys_IsScrambledText(file)) return std::nullopt;
    const std::span<uint8_t> body = std::span<uint8_t>(file).subspan(kScrambledTextMark.size());
    sys_DescrambleText(body, kTextSeed);
    std::string text(body.begin(), body.end());
    if (text.ends_with('\0')) text.pop_back();
    return text;
}
