// picture/scene/thumbnail.cpp
#include "picture/scene/thumbnail.h"

#include <utility>

#include "core/text/strings.h"
#include "glib/images/image_import.h"
#include "glib/textures/render_target.h"
#include "picture/optics/goggles.h"
#include "picture/scene/player_view.h"
#include "picture/scene/world_scene.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "terrain/draw.h"
#include "weapons/local_player.h"

namespace {

constexpr int kSide = 128;
constexpr float kShape = 0.75f;  // the menus show it stretched to this

GTexRT* g_target = nullptr;

void DrawView(const PlayerView& view) {
    if (view.night_vision) return optics_ShowNightVision(view.optic);
    render_DrawWorldView({.draw_ground = [] { polytrn_DrawViewLitThumb(1, kShape); }});
    render_DrawOpticOverlay(view.optic);
}

bool thumb_RenderView() {
    PlayerView view = render_FindPlayerView();
    if (view.optic == Optic::kInset) view.optic = Optic::kNone;
    SceneView = view;

    const ScopedScreen screen(kSide, kSide, kShape);
    render_SetUpView(render_ViewThrough(view.optic));
    drawlist_Reset(SceneDrawList);
    render_PrepareWorldLights();
    if (!view.night_vision && !(view.hides & kAreaNoTerrain)) polytrn_PrepareFrame(false);

    if (g_target->Select(render_BackgroundColor(), kMaxDepth) != GERR_OK) return false;
    const bool began = GLib::BeginScene() == GERR_OK;
    if (began) {
        DrawView(view);
        GLib::EndScene();
    }
    g_target->Deselect();
    return began;
}

}  // namespace

void thumb_Init() {
    thumb_Free();
    g_target = GLib::CreateRenderTargetWithDepth(kSide, kSide);
}

void thumb_Free() { GLib::FreeRenderTarget(std::exchange(g_target, nullptr)); }

bool thumb_WritePcx(std::string_view file) {
    PffImage picture;
    return g_target && LocalPlayer.dcb && thumb_RenderView() && img_Create32(picture, {kSide, kSide}) &&
           g_target->GetSnapshot(nullptr, {picture.pixels.data(), picture.pixels.size()}) == GERR_OK &&
           img_WriteFile(picture, sys_ChangeExt(FileExt("pcx"), file), SmallPalette::kGreys) == ImageWriteResult::kOk;
}
