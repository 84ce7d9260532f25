// effects/scars/hits.cpp
#include <algorithm>

#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/random.h"
#include "core/text/strings.h"
#include "effects/effect_instance.h"
#include "effects/scars/scar_kinds.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "weapons/round_query.h"

namespace {

constexpr int32_t kBreaksGlassOnly = 2;  // an ammunition's scar type

struct GlassPane {
    std::array<std::string_view, 6> models;
    int key;
    int32_t reach;  // of a pane's user point
};

// clang-format off
// Tried in this order.
constexpr GlassPane kPanes[] = {
    {{"eurhr2", "eurhr2a", "eurhr2b"}, 3, 0x20000},
    {{"atrm2a", "atrm2b", "atrm2c", "atrm1a", "atrm1b", "atrm1c"}, 9, 0x8000},
    {{"ctrblda", "ctrbldb"}, 7, 0x20000},
    {{"airtowr1"}, 13, 0x20000},
    {{"eurhr1", "eurhr1b", "eurhr1c", "eurhr3", "eurhr3b", "eurhr3c"}, 4, 0x20000},
    {{"atrm2a", "atrm2b", "atrm2c"}, 14, 0x10000},
    {{"ctrblda", "ctrbldb"}, 8, 0x10000},
    {{"atrm1a", "atrm1b", "atrm1c"}, 10, 0x10000},
    {{"atrm2a"}, 16, 0x40000},
    {{"atrm2b", "atrm2c"}, 15, 0x40000},
    {{"atrm1a", "atrm1b", "atrm1c"}, 11, 0x80000},
    {{"atrm1a", "atrm1b", "atrm1c"}, 12, 0x20000},
};
// clang-format on

struct GlassEffectChance {
    std::string_view effect;
    int percent;
};

constexpr GlassEffectChance kEffects[] = {
    {"Effect_BldGlassExp", 100}, {"Effect_BldPaperExp", 10}, {"Effect_BldFireExp", 20}, {"Effect_BldDustExp", 33}};

bool IsOf(const GlassPane& pane, const GpmModel& model) {
    const std::string_view name = str_CutExtension(model.name);
    return !name.empty() &&
           std::ranges::any_of(pane.models, [&](std::string_view each) { return str_EqualNoCase(each, name); });
}

// Whether there was one within reach, broken already or not.
bool glass_HitPanes(const GlassPane& pane, DCB& object, const RoundQuery& hit, FixVec3 position) {
    if (object.def && object.def->attrib.Has(ItemAttrib::kNoScar)) return false;
    const FixMatrix matrix = dcb_BuildMatrix(object);
    bool any = false;
    for (const GpmUserpoint& point : object.graphic->userpoints) {
        const FixVec3 centre = math_TransformPoint(matrix, point.position);
        if (!str_EqualNoCase(point.name, "GLASS") || !math_WithinBox(position - centre, pane.reach)) continue;
        any = true;
        if (!scar_BuildObjectMesh(hit, object, centre, pane.key)) continue;
        for (const auto& [effect, percent] : kEffects) {
            if (percent >= math_Rand16() % 100)  // a percent more than the table says, on purpose
                ptl_SpawnEffect(
                    {.name = effect, .position = centre, .direction = mtx_TransformFixed(matrix, point.direction)});
        }
    }
    return any;
}

}  // namespace

void scar_InitHeap() { scar_ClearAll(); }

void scar_ClearAll() {
    scar_ClearDecals();
    scar_ClearMeshes();
    scar_BeginFrame();
}

void scar_OnHit(DCB& object, const RoundQuery* hit, FixVec3 position, int32_t scar_type) {
    if (NetGame.IsDedicated()) return;  // nobody looks
    if (scar_type == 0 || !hit || !object.graphic || object.flags.Has(DcbFlag::kHidden)) return;
    for (const GlassPane& pane : kPanes) {
        if (scar_HasTexture(scar_type) && IsOf(pane, *object.graphic) && glass_HitPanes(pane, object, *hit, position))
            return;
    }
    if (scar_type != kBreaksGlassOnly)
        scar_Add(object, *hit, position, hit->hit_material == SurfaceKind::kGlass ? kScarBulletHole : kScarScorch);
}

void scar_RemoveObject(DCB& object) {
    scar_RemoveDecals(object);
    scar_FreeObjectMesh(object);
}
