// render/drawing/material_binding.cpp
#include "render/drawing/material_binding.h"

#include <vector>

#include "glib/glib.h"
#include "glib/load_screen.h"
#include "glib/textures/texture.h"
#include "render/drawing/effect_library.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"
#include "render/models/model_textures.h"

namespace {

// The flags that shrink each kind of stage.
struct Shrinking {
    uint32_t diffuse1, diffuse2, normals;
};

// The row is the detail level and the columns follow the order of Shrinking. At level 1, for
// instance, a normal map is halved twice while both diffuse textures are halved once; level 2
// leaves the first diffuse texture whole.
constexpr Shrinking kShrinkingByDetail[] = {
    {kTexHalveTwice, kTexHalveTwice, kTexHalveTwice},
    {kTexHalve, kTexHalve, kTexHalveTwice},
    {0, kTexHalve, kTexHalve},
};

constexpr uint32_t kTexSimpleImage = 0x200000;  // kept with the texture; the graphics layer does nothing about it
constexpr float kStageBumpScale = 1.0f / 64;

constexpr int kCheckerSide = 128, kCheckerSquare = 4;
constexpr Argb kCheckerLight = 0xFF505050, kCheckerDark = 0xFF303030;
constexpr std::string_view kCheckerName = "S0W128H128";

// All zero until modelgpm_SetTextureDetail is called, so anything loaded before that is not
// shrunk.
Shrinking g_shrinking = {};

uint32_t ShrinkFlags(GpmStageKind kind) {
    switch (kind) {
        case GpmStageKind::kDiffuse1: return g_shrinking.diffuse1;
        case GpmStageKind::kDiffuse2: return g_shrinking.diffuse2;
        case GpmStageKind::kNormal1:
        case GpmStageKind::kNormal2: return g_shrinking.normals;
        default: return 0;
    }
}

// The stage's source picks the loader, while its kind only decides how far the image is shrunk. A
// null result makes modelgpm_LoadStageTexture fall back to the checker.
GTexture* LoadOwnTexture(const GpmStage& stage) {
    using enum GpmTextureSource;
    // Textures worked out from an image while loading carry the size limit as well; those stored
    // ready-made take the shrink flags alone.
    const uint32_t flags = ShrinkFlags(stage.kind), computed = flags | kTexLimit512;
    switch (stage.source) {
        case kImage: return mdltex_LoadNamed(stage.name, 0, flags);
        case kSimpleImage: return mdltex_LoadSimple(stage.name, 0, flags | kTexSimpleImage);
        case kMarkedImage:
        case kMarkedImage2: return mdltex_LoadNamed(stage.name, 0, flags | kTexNoEffect);
        case kNormalsFromAlpha:
        case kNormalsFromAlpha2: return mdltex_LoadBumpFromAlpha(stage.name, 0, computed, kStageBumpScale);
        case kHorizonFromAlpha: return mdltex_LoadHorizonFromAlpha(stage.name, 0, computed);
        case kWhiteAmbient: return mdltex_LoadWhiteAmbient(stage.name, 0, computed);
        case kStoredNormals: return mdltex_LoadNormalTexture(stage.name, flags);
        case kStoredHorizon: return mdltex_LoadHZTexture(stage.name, flags);
        case kStoredAmbient: return mdltex_LoadAOTexture(stage.name, flags);
    }
    // The switch has no default, so a source number that matches none of the cases ends here and
    // counts as a failed load.
    return nullptr;
}

// Looked up by name on each call instead of being held in a pointer, so nothing here goes stale
// when the textures are released.
GTexture* Checker() {
    if (GTex2D* cached = GLib::FindTexture(kCheckerName)) return cached;
    std::vector<Argb> pixels;
    for (int y = 0; y < kCheckerSide; ++y) {
        // A pixel is light when bit 2 of x and y differs, which makes squares of 4 pixels. At x =
        // 5, y = 1 the exclusive or is 4, so light; at x = 5, y = 6 it is 3, so dark. Rows are
        // appended from the top, x running fastest.
        for (int x = 0; x < kCheckerSide; ++x)
            pixels.push_back((x ^ y) & kCheckerSquare ? kCheckerLight : kCheckerDark);
    }
    return GLib::CreateTextureFromMemory(kCheckerName, pixels, GFormatIndex::Argb, kCheckerSide, kCheckerSide, 0);
}

}  // namespace

void modelgpm_SetTextureDetail(int detail) {
    g_shrinking = detail >= 0 && detail < std::ssize(kShrinkingByDetail) ? kShrinkingByDetail[detail] : Shrinking{};
}

GTexture* modelgpm_LoadStageTexture(const GpmStage& stage) {
    // Tested first, so that a missing device is not reported as a missing texture.
    if (!GLib::GetDevice()) return nullptr;
    if (GTexture* texture = LoadOwnTexture(stage)) return texture;
    modelgpm_ReportOnce(std::string("texture ") + stage.name + ": missing or unreadable");
    return Checker();
}

int modelgpm_FindEffect(const GpmMaterial& material) {
    // An unknown name gives -1, which is raised to 0, the first entry. The test for an empty
    // library must come before that, as index 0 would then name nothing.
    return fx_Effects().empty() ? kGpmNoEffect : std::max(fx_FindByName(material.name), 0);
}

void modelgpm_BindMaterial(GpmMaterial& material) {
    for (GpmStage& stage : material.Stages()) {
        if (stage.kind != GpmStageKind::kNone) stage.texture = modelgpm_LoadStageTexture(stage);
    }
    material.effect_index = modelgpm_FindEffect(material);
    // The name is searched again because index 0 may be a true match or the fallback. The test
    // against kGpmNoEffect also guards the use of entry 0 in the message.
    if (material.effect_index != kGpmNoEffect && fx_FindByName(material.name) < 0) {
        modelgpm_ReportOnce(std::string("effect ") + material.name + ": unknown, drawn as " + fx_Effects()[0].name);
    }
}

void modelgpm_RebindModelTextures(GpmModel& model) {
    for (GpmMaterial& material : model.materials) modelgpm_BindMaterial(material);
    model.materials_bound = true;
    model.textures_word = 0;
}

void modelgpm_RebindAllTextures() {
    // By index: the loading screen pumps messages, during which the list may change.
    for (size_t i = 0; i < modelgpm_LoadedModels().size(); ++i) {
        modelgpm_RebindModelTextures(*modelgpm_LoadedModels()[i]);
        vid_RedrawLoadProgress();
    }
}

void modelgpm_UnbindMaterials(GpmModel& model) {
    for (GpmMaterial& material : model.materials) {
        // Only forgets the pointers and releases nothing. The stages stay empty until
        // modelgpm_BindMaterial fills them again.
        for (GpmStage& stage : material.Stages()) stage.texture = nullptr;
        material.effect_index = kGpmNoEffect;
    }
    model.materials_bound = false;
}
