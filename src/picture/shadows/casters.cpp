// picture/shadows/casters.cpp
//
// Who throws a shadow, by which light and where; and which of them get a grid and a target in this frame.
#include "picture/shadows/casters.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <utility>

#include "code/items/itemdef.h"
#include "core/math/geometry.h"
#include "core/math/math_float.h"
#include "core/text/text.h"
#include "picture/scene/visibility.h"
#include "platform/time.h"
#include "render/lights/light_selection.h"
#include "render/view.h"
#include "session/screens/game_fonts.h"
#include "terrain/query.h"
#include "terrain/sky/time_of_day.h"
#include "weapons/local_player.h"

namespace {

constexpr ShadowHandle kHandleBit = 0x8000;
constexpr int32_t kNoShadowPriority = 0x40000000;
constexpr int kFewestRenderedCells = 6, kFewestImageCells = 2;
constexpr float kLowestLight = 0.25f;  // a lower sun counts as this high
constexpr float kWeakestLamp = 0.1f;   // that outshines the sun
constexpr int kLampsCompared = 4;
constexpr int kLongestGroundSearch = 256;  // metres

bool g_render_all = false;
uint32_t g_frame = 0;
uint64_t g_nanoseconds = 0;  // since the average was last taken

ShadowHandle HandleOf(const ShadowEntry& entry) {
    return static_cast<ShadowHandle>((&entry - Shadows.entries.data()) | kHandleBit);
}

// A restart empties the pools without a word to this table.
bool IsLive(const ShadowEntry& entry) { return entry.object && entry.object->type_index != 0; }

ShadowEntry* EntryFor(const DCB& object) {
    std::vector<ShadowEntry>& entries = Shadows.entries;
    auto found = std::ranges::find(entries, &object, &ShadowEntry::object);
    if (found == entries.end()) found = std::ranges::find_if_not(entries, IsLive);
    if (found != entries.end()) return &*found;
    return entries.size() < kMaxCasters ? &entries.emplace_back() : nullptr;
}

int SizeOf(const DCB& object, ShadowKind kind) {
    if (kind == ShadowKind::kRendered)
        return std::clamp((object.bound_radius >> 15) + 1, kFewestRenderedCells, kMaxGridCells);
    const float side = object.def ? std::max(object.def->shadow_params[0], object.def->shadow_params[1]) : 0;
    return std::clamp(math_Trunc(std::min(side, float{kMaxGridCells})) + 7, kFewestImageCells, kMaxGridCells);
}

void TakeEnvironmentsLight() {
    Vec3 to_light = env_LightDirection();
    to_light.y = std::max(to_light.y, kLowestLight);
    Shadows.default_direction = -vec_Normalize(to_light);
}

// Indoors any lamp is stronger than the sun.
void ChooseLight(ShadowEntry& entry, const DCB& object) {
    const std::optional<Room> room = render_RoomOf(object);
    light_SetInteriorContext(room ? room->building : nullptr, room ? room->number : 0);
    const FixBox box = FixBox::Around(object.loc.pos, object.bound_radius);

    float strongest = room ? 0 : kWeakestLamp;
    for (const LightHandle handle : light_FindInBox(box.min, box.max, kLampsCompared)) {
        const std::optional<LightShaderParams> lamp = light_GetShaderParams(handle);
        if (!lamp || !light_IsInContext(handle)) continue;
        const Vec3 away = math_VecToD3D(object.loc.pos) - Vec3{lamp->position.x, lamp->position.y, lamp->position.z};
        const float strength = shadow_Luminance({lamp->color.x, lamp->color.y, lamp->color.z}) /
                               (vec_Dot(away, away) * lamp->attenuation.z + lamp->attenuation.x);
        if (strength <= strongest || away == Vec3{}) continue;
        strongest = strength;
        entry.light = handle;
        entry.light_direction = vec_Normalize(away);
    }
    light_ClearContexts();
    light_ClearSelection();
}

// Follows the light from the object until it meets the ground.
FixVec3 WhereShadowFalls(const DCB& object, Vec3 light) {
    // With any flag set it starts from the position, on purpose.
    FixVec3 point = object.flags.Empty() ? math_TransformPoint(math_MatFromPlacement(object.loc), object.sphere_centre)
                                         : object.loc.pos;
    const float level = std::hypot(light.x, light.z);
    if (level < 0.01f) return point;
    const FixVec3 step = math_VecFromD3D({light.x / level, light.y < 0 ? light.y / level : -0.5f, light.z / level});
    for (int metres = 0; metres < kLongestGroundSearch && polytrn_GetHeight(point.x, point.y) < point.z; ++metres)
        point += step;
    return point;
}

// Large grids move in large steps, so that they are seldom built anew. They are no larger for it, on purpose, though a
// long shadow may lose its end.
ShadowGrid GridAround(FixVec3 centre, int cells) {
    const int32_t step = (cells <= 9 ? 1 : cells <= 15 ? 2 : 4) * kFixOne;
    const auto rounded = [step](int32_t value) { return (value + step / 2) & -step; };
    return {rounded(centre.x - cells * (kFixOne / 2)), rounded(centre.y + cells * (kFixOne / 2)), cells};
}

ShadowGrid GridFor(const ShadowEntry& entry) {
    if (entry.kind != ShadowKind::kRendered) return GridAround(entry.object->loc.pos, entry.size);
    const float stretch = 0.5f / std::max(std::abs(entry.light_direction.y), 0.01f) + 0.5f;
    return GridAround(WhereShadowFalls(*entry.object, entry.light_direction),
                      std::clamp(math_Trunc(stretch * entry.size), kFewestRenderedCells, kMaxGridCells));
}

// What rides is drawn into the shadow of what it rides on.
bool IsPartOfAnother(const DCB& object) {
    if (AsPerson(&object) || object.flags.Has(DcbFlag::kPlayer)) {
        if (object.ride_state != SeatKind::kGunner) return object.ride_state != SeatKind::kOnFoot;
        return object.controlled && object.controlled->gun_group != 0;
    }
    return dcb_IsVehicle(object) && object.parent && dcb_IsVehicle(*object.parent);
}

bool IsPlayersOwn(const DCB& object) {
    return player_IsLocal(object) || (LocalPlayer.dcb && LocalPlayer.dcb->controlled == &object);
}

// The distance, counted from half (straight ahead) to two and a half times (behind).
int32_t PriorityOf(const ShadowEntry& entry) {
    if (!IsLive(entry) || entry.object->shadow_id != HandleOf(entry)) return kNoShadowPriority;
    const DCB& object = *entry.object;
    const FixVec3 away = object.loc.pos - SceneCamera.position;
    const int32_t distance = math_FlatLength(away);
    if (distance > kFarthestShadow || object.flags.Has(DcbFlag::kHidden) || IsPartOfAnother(object))
        return kNoShadowPriority;

    const SinCos heading = SceneCamera.heading_turn;
    const int32_t priority =
        distance + distance / 2 - math_MulRot(away.x, heading.cos) - math_MulRot(away.y, heading.sin);
    return IsPlayersOwn(object) ? priority / 2 : priority;
}

// Those that get a grid, the first first. All others give theirs back.
std::vector<ShadowEntry*> Rank() {
    std::vector<ShadowEntry*> ranked;
    for (ShadowEntry& entry : Shadows.entries) {
        entry.priority = PriorityOf(entry);
        ranked.push_back(&entry);
    }
    std::ranges::stable_sort(ranked, {}, &ShadowEntry::priority);
    while (!ranked.empty() && (ranked.size() > kShadowGrids || ranked.back()->priority == kNoShadowPriority)) {
        ranked.back()->grid_slot = ranked.back()->target = std::nullopt;
        ranked.pop_back();
    }
    return ranked;
}

void HandOutGrids(std::span<ShadowEntry* const> ranked) {
    std::bitset<kShadowGrids> taken;
    for (const ShadowEntry* entry : ranked) {
        if (entry->grid_slot) taken.set(*entry->grid_slot);
    }
    int slot = 0;
    for (ShadowEntry* entry : ranked) {
        if (entry->grid_slot) continue;
        while (taken[slot]) ++slot;
        entry->grid_slot = slot++;
        entry->built.reset();
        shadow_Update(HandleOf(*entry), *entry->object);  // without a grid it was not kept up
    }
}

// At low qualities the casters take turns.
bool IsDue(const ShadowEntry& entry) {
    const uint32_t turns = Shadows.quality < 4 ? 16u >> std::max(Shadows.quality, 1) : 1;
    return g_render_all || (g_frame ^ HandleOf(entry)) % turns == 0 ||
           (Shadows.quality >= 3 && IsPlayersOwn(*entry.object));
}

void Schedule() {
    const std::vector<ShadowEntry*> ranked = Rank();
    HandOutGrids(ranked);
    int next_target = 0;
    for (ShadowEntry* entry : ranked) {
        const bool gets_target = entry->kind == ShadowKind::kRendered && next_target < kShadowTargets;
        const auto before = std::exchange(entry->target, gets_target ? std::optional(next_target++) : std::nullopt);
        if (gets_target && (entry->target != before || IsDue(*entry))) shadow_RenderCaster(*entry);
        shadow_BuildGrid(*entry);
    }
}

}  // namespace

void shadow_SetQuality(int level) {
    Shadows = {.quality = level};
    TakeEnvironmentsLight();
}

bool shadow_IsOn() { return Shadows.quality > 0; }

ShadowHandle shadow_Register(DCB& object, ShadowKind kind) {
    ShadowEntry* entry = EntryFor(object);
    if (!entry) return kNoShadow;
    *entry = {
        .object = &object, .kind = kind, .size = SizeOf(object, kind), .light_direction = Shadows.default_direction};
    return HandleOf(*entry);
}

void shadow_Free(const DCB& object) {
    const auto found = std::ranges::find(Shadows.entries, &object, &ShadowEntry::object);
    if (found != Shadows.entries.end()) *found = {};
}

void shadow_Update(ShadowHandle handle, DCB& object) {
    const size_t index = handle & ~kHandleBit;
    if (!(handle & kHandleBit) || index >= Shadows.entries.size()) return;
    ShadowEntry& entry = Shadows.entries[index];
    if (entry.object != &object || !entry.grid_slot) return;

    entry.size = SizeOf(object, entry.kind);
    entry.light = kNoLight;
    entry.light_direction = Shadows.default_direction;
    ChooseLight(entry, object);
    entry.grid = GridFor(entry);
}

void shadow_RenderAll(bool draw) {
    constexpr uint32_t kAveragedFrames = 8;
    if (++g_frame % kAveragedFrames == 0)
        Shadows.stats.microseconds = static_cast<int32_t>(std::exchange(g_nanoseconds, 0) / kAveragedFrames / 1000);
    Shadows.stats.casters_drawn = Shadows.stats.receivers_drawn = 0;
    if (!draw) return;

    const uint64_t start = pl_PerfCounter();
    TakeEnvironmentsLight();
    Schedule();
    g_nanoseconds += pl_PerfCounter() - start;
}

void shadow_SetRenderAll(bool on) { g_render_all = on; }

ShadowStats shadow_GetStats() { return Shadows.stats; }

void shadow_DrawTargetList() {
    constexpr GPoint kCorner = {16, 96};
    constexpr int kLineHeight = 20;
    for (const ShadowEntry& entry : Shadows.entries) {
        if (!entry.target || !IsLive(entry)) continue;
        const DCB& caster = *entry.object;
        const char* name = caster.name.empty() && caster.def ? caster.def->name.c_str() : caster.name.c_str();
        font_DrawLeftScaled(GameFonts.plain, {kCorner.x, kCorner.y + *entry.target * kLineHeight}, 0xFFFFFFFF,
                            text_Format("rt%02d: %08X  %s", {*entry.target, entry.priority, name}), kFontNoTags);
    }
}
