// picture/shadows/silhouettes.cpp
//
// The casters as their light sees them: black on white, in twelve targets of falling size.
#include <algorithm>
#include <utility>

#include "code/dcb_pool.h"
#include "code/weapons/gun_groups.h"
#include "glib/glib.h"
#include "glib/textures/render_target.h"
#include "picture/scene/object_passes.h"
#include "picture/scene/shown_model.h"
#include "picture/shadows/casters.h"
#include "render/context.h"
#include "render/drawing/drawlist.h"
#include "render/lights/light_selection.h"
#include "render/models/gpm_model.h"

namespace {

constexpr Argb kUnshaded = 0x00FFFFFF;
constexpr float kClearDepth = 0.99995f;
constexpr int kSmallestTarget = 32;
constexpr float kDepthPerMetre = 0.0002f, kNearestDepth = 0.2f;

std::array<GTexRT*, kShadowTargets> g_targets;

void shadow_SetViewMatrices(Vec3 direction, Vec3 centre, float half_size) {
    Mat4 projection = kMat4Identity;
    projection.m[0][0] = projection.m[1][1] = 1 / half_size;
    projection.m[2][2] = kDepthPerMetre;
    projection.m[3][2] = -kDepthPerMetre * kNearestDepth;
    render_SetViewProjMatrices(shadow_LightView(direction, centre - direction * (2 * half_size)), projection);
}

bool RidesOn(const DCB& person, const DCB& caster) {
    if (person.ride_state == SeatKind::kOnFoot || !person.controlled) return false;
    return (person.ride_state == SeatKind::kGunner ? person.controlled->parent : person.controlled) == &caster;
}

void DrawWithRidersAndGuns(DCB& caster, float pixels_per_metre) {
    const auto draw = [pixels_per_metre](DCB& object) {
        const GpmModel* model = render_ShownModel(object);
        if (model && !object.flags.Has(DcbFlag::kHidden))
            render_DrawInParts(math_Trunc(double{pixels_per_metre} * model->radius), object, kDrawShadow);
    };
    draw(caster);
    if (AsPerson(&caster)) return;
    for (DCB& person : dcb_People()) {
        if (RidesOn(person, caster)) draw(person);
    }
    if (caster.gun_group == 0) return;
    for (DCB* gun : GunGroups[caster.gun_group].members) {
        if (gun->parent == &caster) draw(*gun);
    }
}

// The ground beyond the target repeats its outermost texels.
void ClearBorder(int size) {
    GLib::SetClearColor(kUnshaded);
    for (const gfx::Rect& edge :
         {gfx::Rect{0, 0, size, 1}, {0, size - 1, size, size}, {0, 0, 1, size}, {size - 1, 0, size, size}})
        GLib::ClearRect(&edge, GClear::Color);
}

}  // namespace

float shadow_HalfSize(const DCB& object) {
    const GpmModel* model = render_ShownModel(object);
    const int32_t scale = dcb_Scale(object);
    const float radius = model ? math_FixToFloat(scale ? math_MulFix(model->radius, scale) : model->radius) : 0;
    return std::min(radius * 1.25f, radius + 0.75f);
}

Mat4 shadow_LightView(Vec3 direction, Vec3 origin) {
    if (direction.x == 0 && direction.z == 0) direction.z = 0.001f;  // straight down there is no right and no up
    return math_MatMulF(math_MatFromDir(direction), mat4_Translation(-origin));
}

void shadow_RenderCaster(const ShadowEntry& entry) {
    GTexRT* target = g_targets[*entry.target];
    const float half_size = shadow_HalfSize(*entry.object);
    if (!target || half_size <= 0 || target->Select(kUnshaded, kClearDepth) != GERR_OK) return;

    if (GLib::BeginScene() == GERR_OK) {
        const Mat4 view = RenderContext.view, projection = RenderContext.projection;
        shadow_SetViewMatrices(entry.light_direction, math_VecToD3D(entry.object->loc.pos), half_size);
        light_DisableEnabled();
        drawlist_PushTop(SceneDrawList).flags |= kDrawShadow;
        DrawWithRidersAndGuns(*entry.object, static_cast<float>(target->Width()) / (2 * half_size));
        drawlist_Pop(SceneDrawList);
        light_ClearContexts();
        drawlist_Flush(FlushKind::kAllButGlow, SceneDrawList);
        ClearBorder(target->Width());
        render_SetViewProjMatrices(view, projection);
        GLib::EndScene();
        ++Shadows.stats.casters_drawn;
    }
    target->Deselect();
}

GTexRT* shadow_Target(int index) { return g_targets[index]; }

void shadow_CreateTargets() {
    shadow_FreeTargets();
    const int largest = Shadows.quality >= 4 ? 1024 : Shadows.quality >= 2 ? 512 : 256;
    for (int index = 0; index < kShadowTargets; ++index) {
        const int size = std::max(largest >> index / 2, kSmallestTarget);
        g_targets[index] = GLib::CreateRenderTargetWithDepth(size, size);
        g_targets[index]->SetFlags(kTexClamp);
    }
}

void shadow_FreeTargets() {
    for (GTexRT* target : std::exchange(g_targets, {})) GLib::FreeRenderTarget(target);
    for (ShadowEntry& entry : Shadows.entries) entry.target.reset();
}
