// picture/optics/inset_scope.cpp
#include "picture/optics/inset_scope.h"

#include <algorithm>
#include <tuple>

#include "characters/soldier/body.h"
#include "code/dcb.h"
#include "glib/device/ghw.h"
#include "glib/materials/material.h"
#include "glib/shapes/shapes.h"
#include "hud/hud.h"
#include "hud/hud_font.h"
#include "netgame/net_game.h"
#include "picture/optics/lens.h"
#include "picture/scene/player_view.h"
#include "picture/scene/visibility.h"
#include "picture/scene/world_scene.h"
#include "render/context.h"
#include "session/game_record.h"
#include "terrain/draw.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kRightEdge = 960, kTopEdge = 224, kRadius = 160;  // virtual units
constexpr double kShareOfView = 0.28125;                            // the plain view's angle, before the zoom

constexpr float kMaskDepth = 1e-6f, kGlassDepth = 0.999996f;
// A friend's mark is red on purpose: it warns against shooting him.
constexpr Argb kCrossColor = 0xFF00FF00, kWarningColor = 0xFFFF5050, kFriendColor = 0xFFFF0000;

float Radius() { return static_cast<float>(kRadius * HudScreen.width) / kVirtualWidth; }

ViewParams InsetView(const ViewRect& area) {
    ViewParams view = render_ViewThrough(Optic::kInset);
    view.viewport = {area.left - 1, area.top - 1, area.right + 1, area.bottom + 1};
    view.fov = math_Trunc(view.fov * kShareOfView);
    return view;
}

void PrepareWorld(const ViewParams& view) {
    GLib::EndScene();
    Ghw::ResetStateCache();
    render_PrepareView(view);
    if (!(SceneView.hides & kAreaNoTerrain)) polytrn_PrepareFrame(false);
    GLib::BeginScene();
    view_Apply(SceneCamera);
    render_PrepareWorldLights();
}

void ClearDepth() {
    GLib::SetClearDepth(kMaxDepth);
    GLib::ClearRect(nullptr, GClear::Depth);
}

// The viewport's corners keep their picture, and become so near that nothing can be drawn there.
void DrawMask(GPointF centre) {
    constexpr uint32_t kWritesDepth = kMatNoDepthTest | kMatNoCull | kMatUnlit;
    ClearDepth();
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Added), kWritesDepth);
    optics_DrawBetween({centre, Radius(), 0xFF000000}, {centre, 2 * Radius(), 0xFF000000}, kMaskDepth);

    const Argb fog = render_BackgroundColor();
    GLib::SelectMaterial(GLib::GetDefaultMaterial(GBuiltIn::Solid), kWritesDepth);
    optics_DrawBetween({centre, 0, fog}, {centre, Radius(), fog}, kGlassDepth);
}

void DrawCrossHair(GPoint centre, GPoint gap) {
    const float width = std::max(static_cast<float>(HudScreen.width) / 512, 1.0f);
    hud_DrawRing({ToFloat(centre), kOverlayDepth, Radius(), width, 0, kCrossColor, RenderContext.aspect_scale},
                 kMatNoDepth);
    for (const GPoint arm : {GPoint{-gap.x, 0}, {gap.x, 0}, {0, -gap.y}, {0, gap.y}}) {
        hud_DrawClippedLineAlpha({{centre.x + arm.x, centre.y + arm.y}, {centre.x + 2 * arm.x, centre.y + 2 * arm.y}},
                                 LocalPlayer.lock_warn > 0 ? kWarningColor : kCrossColor, 255);
    }
}

// Civilians count as friends.
bool IsMarkedAsFriend(const DCB* object) {
    const DCB& player = *LocalPlayer.dcb;
    if (!AsPerson(object) || soldier_Steers(player)) return false;
    if (GameRecord.attributes.Has(GameAttribute::kNoFriendlyFireWarning)) return false;
    if (NetGame.networked && GameRecord.attributes.Has(GameAttribute::kNoFriendlyTags)) return false;
    if (!NetGame.HasSides()) return false;
    return object->team == player.team || (object->team != 1 && object->team != 2);
}

void MarkFriend(const DCB& soldier, GPoint centre, GPoint gap) {
    const GPoint ends[] = {{centre.x - 2 * gap.x, centre.y},
                           {centre.x, centre.y - 2 * gap.y},
                           {centre.x + 2 * gap.x, centre.y},
                           {centre.x, centre.y + 2 * gap.y}};
    for (size_t side = 0; side < 4; ++side)
        hud_DrawClippedLineAlpha({ends[side], ends[(side + 1) % 4]}, kFriendColor, 255);
    if (const char* name = hud_GetNameTag(soldier)) font_DrawCentre(HudFont, centre, kFriendColor, name, kFontNoTags);
}

}  // namespace

ViewRect render_InsetArea() {
    const int right = hud_ScaleX(kRightEdge), top = hud_ScaleY(kTopEdge);
    return {math_Trunc(right - 2 * Radius() * RenderContext.aspect_scale), top, right, math_Trunc(top + 2 * Radius())};
}

void render_InsetScope() {
    const ViewRect area = render_InsetArea();
    const GPoint centre = {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
    const GPoint gap = {(area.right - area.left + 2) / 8, (area.bottom - area.top + 2) / 8};

    // Effects and the next frame's water go by the rooms that the player sees, not by the few in his sight.
    const auto seen = std::tuple(BuildingVisibility, Visible.water_visible, TerrainFrame.force_water);
    PrepareWorld(InsetView(area));
    DrawMask(ToFloat(centre));
    render_DrawWorldView({.draw_ground = render_DrawMagnifiedGround, .masked = true});
    std::tie(BuildingVisibility, Visible.water_visible, TerrainFrame.force_water) = seen;
    ClearDepth();

    render_SetViewport(0, 0, HudScreen.width, HudScreen.height);  // the ring reaches past the inset's own
    DrawCrossHair(centre, gap);
    if (IsMarkedAsFriend(hud_CrosshairObject)) MarkFriend(*hud_CrosshairObject, centre, gap);
}
