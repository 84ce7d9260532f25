// code/classes/structures.cpp
#include "code/classes/structures.h"

#include <algorithm>
#include <bit>

#include "ai/event_routines.h"
#include "audio/positional.h"
#include "code/classes/movers.h"
#include "code/classes/palm.h"
#include "code/classes/tower.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/explosions.h"
#include "code/objects/frames.h"
#include "code/objects/hit_points.h"
#include "core/math/geometry.h"
#include "core/random.h"
#include "core/text/strings.h"
#include "effects/effect_instance.h"
#include "effects/stock_effects.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"
#include "server/rules/scoring.h"
#include "session/session.h"
#include "terrain/ground/scorches.h"
#include "terrain/query.h"
#include "weapons/collide.h"

namespace {

constexpr int32_t kBuildingThinkTicks = 1024, kTreeThinkTicks = 992;

// A collapse goes in steps. Each takes 16 ticks, on purpose: it is the visit after the timer has run out that counts.
constexpr int32_t kTicksToFirstStep = 16, kTicksPerStep = 8, kTicksAsRuin = 62;
constexpr uint8_t kGroundStep = 8, kLastStep = 64;
constexpr int32_t kCloudSpacing = 6 * kFixOne;

constexpr int32_t kTicksOfAnyFall = 60 * kTicksPerSecond;

struct CollapseRules {
    int32_t think_ticks;  // while it stands
    bool leaves_crater;
};
constexpr CollapseRules kBuildingRules = {1920, true}, kCraneRules = {1860, false};

constexpr std::string_view kCraneBase = "scrane", kCraneTop = "scrane2";

constexpr int kTreeDebris = 150;  // pieces for the whole model
constexpr int32_t kSteepDebrisPitch = 0x2CFFFFD3;

bool IsDead(const DCB& object) { return object.flags.Has(DcbFlag::kDead); }

bool HasModel(const DCB& object, std::string_view name) {
    return object.graphic && str_EqualNoCase(std::string_view(object.graphic->name), name);
}

void PairCrane(VehicleDcb& half) {
    const bool is_base = HasModel(half, kCraneBase);
    if (half.crane_partner || IsDead(half) || (!is_base && !HasModel(half, kCraneTop))) return;
    for (VehicleDcb& other : dcb_Statics()) {
        if (other.loc.pos.x != half.loc.pos.x || other.loc.pos.y != half.loc.pos.y) continue;
        if (!HasModel(other, is_base ? kCraneTop : kCraneBase)) continue;
        half.crane_partner = &other;
        other.crane_partner = &half;
        return;
    }
}

void BeginCollapse(VehicleDcb& structure) {
    sfx_Play3DFar(structure.loc.pos, structure.def->sounds.death.set, &structure);
    dcb_MarkDestroyed(structure);
    if (structure.crane_partner && HasModel(structure, kCraneBase)) structure.crane_partner->move_fn = cran_FallStep;
}

void RaiseDustAlongOutline(DCB& structure) {
    const int32_t effect = structure.def->effects.death.effect;
    if (effect == 0 || !structure.graphic) return;
    const auto [low, high] = structure.graphic->collision.box;
    const FixVec3 corners[] = {{low.x, low.y, 0}, {high.x, low.y, 0}, {high.x, high.y, 0}, {low.x, high.y, 0}};
    for (size_t side = 0; side < std::size(corners); ++side) {
        const FixVec3 edge = corners[(side + 1) % std::size(corners)] - corners[side];
        const int32_t clouds = std::max(2, math_Abs(edge.x + edge.y) / kCloudSpacing);
        for (int32_t cloud = 0; cloud < clouds; ++cloud) {
            const FixVec3 along = corners[side] + FixVec3{edge.x / clouds * cloud, edge.y / clouds * cloud, 0};
            ptl_SpawnEffectAt(dcb_LocalToWorld({along}, structure.loc).pos, effect);
        }
    }
}

void LeaveCrater(const DCB& structure) {
    // Its height counts, on purpose: a mast falls over, and burns the ground there.
    const int32_t radius = structure.graphic ? structure.graphic->radius : 0;
    const FixVec3 at = structure.loc.pos;
    polytrn_AddScorch({at.x, at.y, radius, radius, math_Rand16B() % kCraterPictures});
}

void StepCollapse(VehicleDcb& structure, const CollapseRules& rules) {
    if (structure.collapse_step >= kLastStep) {
        dcb_MarkDestroyed(structure);
        structure.think_timer = kTicksAsRuin;
        return;
    }
    if (structure.collapse_step == 0) RaiseDustAlongOutline(structure);
    if (structure.collapse_step == kGroundStep) {
        dcb_MarkDestroyed(structure);
        worldobj_RepaintGround(structure);
        if (rules.leaves_crater) LeaveCrater(structure);
    }
    ++structure.collapse_step;
    structure.think_timer = kTicksPerStep;
}

void ThinkOfCollapse(VehicleDcb& structure, ThinkEvent event, const ObjectHit& hit, const CollapseRules& rules) {
    if (!structure.def) return;
    if (event == ThinkEvent::kDestroyed && !IsDead(structure)) {
        structure.hit_points = 0;
        BeginCollapse(structure);
    }
    if (IsDead(structure)) return StepCollapse(structure, rules);

    if (structure.hit_points > 0 || !NetGame.is_host) {
        structure.think_timer = rules.think_ticks;
        if (event == ThinkEvent::kThink && structure.def->sounds.has_shots)
            worldobj_SelectStateValues(structure, event, hit);
        return;
    }
    dcb_BlowUp(structure);
    server_ScoreWithUpdate(structure, structure.killer);
    BeginCollapse(structure);
    structure.collapse_step = 0;
    structure.think_timer = kTicksToFirstStep;
}

// Away from where the tree was last; a new one's go steeply up and outwards.
FixVec3 DebrisDirection(const DCB& tree, FixVec3 from) {
    const bool has_last = tree.prev_loc.pos != FixVec3{};
    const FixVec3 away = from - (has_last ? tree.prev_loc.pos : tree.loc.pos);
    const auto [shorter, longer] = std::minmax({math_Abs(away.x), math_Abs(away.y)});
    const int32_t pitch = has_last ? math_Atan2(away.z, longer + shorter * 5.0 / 16) : kSteepDebrisPitch;
    return math_DirFromAngles({{}, math_Bearing(away), pitch, 0}, kFixOne);
}

FixVec3 Centroid(const GpmCObject& part, const GpmCFace& face) {
    FixVec3 sum = {};
    for (const uint16_t index : face.vertices)
        sum += {part.vertices[index].x, part.vertices[index].y, part.vertices[index].z};
    return {sum.x / 3 * kGpmCVertexOne, sum.y / 3 * kGpmCVertexOne, sum.z / 3 * kGpmCVertexOne};
}

}  // namespace

void bldg_Think(DCB& building, ThinkEvent event, const ObjectHit&) {
    building.think_timer = kBuildingThinkTicks;
    if (IsDead(building) || (NetGame.is_host ? building.hit_points > 0 : event != ThinkEvent::kDestroyed)) return;

    server_DestroyObjectsIn(building);
    dcb_MarkDestroyed(building);
    server_SendPlayerState(building, kWholeObject);
}

void bld2_Think(DCB& building, ThinkEvent event, const ObjectHit& hit) {
    if (VehicleDcb* record = dcb_RequireVehicle(building)) ThinkOfCollapse(*record, event, hit, kBuildingRules);
}

void cran_Think(DCB& crane, ThinkEvent event, const ObjectHit& hit) {
    VehicleDcb* record = dcb_RequireVehicle(crane);
    if (!record) return;
    PairCrane(*record);
    ThinkOfCollapse(*record, event, hit, kCraneRules);
}

void cran_FallStep(DCB& top) {
    VehicleDcb* record = AsVehicle(&top);
    if (record) PairCrane(*record);  // a saved game has it fall on, but not its partner
    const GpmModel* base = record && record->crane_partner ? record->crane_partner->graphic : nullptr;
    int32_t ground = polytrn_GetHeight(top.loc.pos.x, top.loc.pos.y);
    // Less what the base has below its origin, on purpose.
    if (base) ground += math_Abs(base->collision.box.max.z) - math_Abs(base->collision.box.min.z);

    top.vel.z -= kFixOne;
    top.loc.pos.z = std::max(top.loc.pos.z + top.vel.z, ground);
    top.prev_loc = top.loc;  // who is on it falls by himself
    dcb_UpdateWorldMatrix(top);
    collide_SortObjects();
    if (top.loc.pos.z > ground) return;

    top.vel.z = 0;
    top.hit_points = -1;
    top.think_timer = 0;
    top.move_fn = move_StagedDestruction;
}

void tree_Think(DCB& tree, ThinkEvent event, const ObjectHit& hit) {
    tree.think_timer = kTreeThinkTicks;
    if (IsDead(tree) || !tree.def) return;
    if (event == ThinkEvent::kThink && tree.def->sounds.has_shots) worldobj_SelectStateValues(tree, event, hit);

    if (!NetGame.is_host) {
        if (event == ThinkEvent::kDestroyed) tree_Collapse(tree);
    } else if (tree.flags.Has(DcbFlag::kHusk)) {
        server_SendPlayerState(tree, kWholeObject);
    } else if (tree.hit_points <= 0) {
        server_SendPlayerState(tree, kWholeObject);
        tree_Collapse(tree);
    }
}

void tree_Collapse(DCB& tree) {
    for (int part = 0; tree.graphic && part < std::ssize(tree.graphic->collision.objects); ++part)
        tree_DebrisRow(part, tree);
    dcb_MarkDestroyed(tree);
    tree.think_timer = kTreeThinkTicks;
}

void tree_DebrisRow(int part, DCB& tree) {
    if (!tree.graphic || part < 0 || part >= std::ssize(tree.graphic->collision.objects)) return;
    const GpmCModel& hull = tree.graphic->collision;
    const GpmCObject& shape = hull.objects[part];
    const size_t stride = std::max<size_t>(hull.faces.size() * 256 / kTreeDebris, 1);  // in 1/256 of a face
    for (size_t at = 0; at / 256 < shape.faces.size(); at += stride) {
        const GpmCFace& face = shape.faces[at / 256];
        const FixVec3 from = math_TransformPoint(dcb_CurrentMatrix(tree), Centroid(shape, face));
        const bool is_leaf = face.surface == SurfaceKind::kFoliage;
        const int32_t effect =
            is_leaf ? ptl_StockEffect("Effect_TreeFoliageExp") : ptl_StockEffect("Effect_TreeWoodExp");
        ptl_SpawnEffectAt(from, effect, is_leaf ? &tree : nullptr, DebrisDirection(tree, from));
    }
}

bool worldobj_LieAsRuin(DCB& object) {
    constexpr ThinkFn kStructures[] = {bldg_Think, bld2_Think, cran_Think, towr_Think, tree_Think, palm_Think};
    VehicleDcb* ruin = AsVehicle(&object);
    if (!ruin || !ruin->def || !std::ranges::count(kStructures, ruin->def->ai.think)) return false;

    // Only a piece of a tower lacks the lowest sections.
    if (ruin->def->ai.think == towr_Think) ruin->first_part = static_cast<uint8_t>(std::countr_one(ruin->hidden_parts));
    if (!IsDead(*ruin)) return true;
    ruin->hit_points = 0;
    ruin->destroy_delay = 0;
    if (ruin->death_tick == 0) ruin->death_tick = static_cast<int32_t>(gameTick) - kTicksOfAnyFall;
    ruin->collapse_step = kLastStep;
    if (ruin->def->ai.think == bld2_Think) LeaveCrater(*ruin);
    return true;
}

void worldobj_RepaintGround(const DCB& object) {
    const bool is_static = dcb_PoolIndexOf(&object, PoolId::kStatics) >= 0;
    if (!object.def || (!is_static && !object.def->attrib2.Has(ItemAttrib2::kStaticShadow))) return;
    const FixVec3 reach = {2 * object.bound_radius, 2 * object.bound_radius, object.bound_radius};
    polytrn_InvalidateBox(object.loc.pos - reach, object.loc.pos + reach);
}
