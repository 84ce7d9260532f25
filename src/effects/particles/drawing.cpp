// effects/particles/drawing.cpp
#include "effects/particles/drawing.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "core/math/math_float.h"
#include "effects/particles/manager.h"
#include "effects/particles/quad_batch.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "platform/gfx/matrix.h"
#include "platform/time.h"
#include "render/context.h"

namespace {

enum Axis { kAcross, kDown, kDepth, kAxisCount };  // tried in this order, beginning with the depth
constexpr int kAllAxes = (1 << kAxisCount) - 1;

constexpr float kWobble = 5.0f / 256;      // how far the distortion pulls, as a share of the screen
constexpr double kWobbleRate = 0.004;      // radians a millisecond
constexpr size_t kSortByDigitsFrom = 256;  // keys

// A system, with its box on the screen. Depth grows towards the camera.
struct Entry {
    ParticleSystem* system;
    std::array<float, kAxisCount> start, end;
    bool drawn = false;
};

struct DepthKey {
    uint32_t order;  // the farthest has the least
    uint16_t entry, particle;
};
static_assert(kParticlePoolBytes / 72 <= UINT16_MAX);

// Kept for their room.
std::vector<Entry> g_entries;
std::vector<DepthKey> g_keys, g_spare_keys;

struct Frame {
    ParticleCamera camera;
    Mat4 view_projection;
    int detail_step;  // every so manyth particle is drawn
};

bool Belongs(const ParticleSystem& system, ParticlePass pass) {
    if (system.def.graphics[0].blend == PtlBlend::kDistort) return pass == ParticlePass::kDistortion;
    return pass ==
           (system.position.y < system.world.water_level ? ParticlePass::kBelowWater : ParticlePass::kAboveWater);
}

Frame FrameOf(const gfx::Device& device, float detail_scale) {
    const Mat4& view = device.GetTransform(gfx::Xf::View);
    const Mat4 camera = math_Mat3InverseF(view);
    const auto row = [&](int i) { return Vec3{camera.m[i][0], camera.m[i][1], camera.m[i][2]}; };
    return {{row(0), row(1), row(2), row(3)},
            math_Mat4MulF(view, device.GetTransform(gfx::Xf::Projection)),
            detail_scale > 0.01f ? std::max(static_cast<int>(1 / detail_scale), 1) : 1};
}

void SetShaderConstants(gfx::Device& device, const Frame& frame, const Mat4& screen_projection) {
    const auto set_matrix = [&](int first, const Mat4& matrix) {
        const Mat4 transposed = math_Mat4TransposeF(matrix);
        device.SetVertexConstants(first, &transposed.m[0][0], 4);
    };
    set_matrix(0, frame.view_projection);
    set_matrix(16, math_Mat4MulF(device.GetTransform(gfx::Xf::View), screen_projection));

    const Mat4& projection = device.GetTransform(gfx::Xf::Projection);
    const auto depth_of = [&](float distance) { return distance * projection.m[2][2] + projection.m[3][2]; };
    const float fog_start = depth_of(RenderContext.fog_start), fog_end = depth_of(RenderContext.fog_end);
    const float fog[] = {fog_start, 1 / (fog_end - fog_start), 1, 6 / RenderContext.fog_end};
    device.SetVertexConstants(5, fog, 1);

    const double time = pl_Ticks() * kWobbleRate;
    const float sine = kWobble * static_cast<float>(std::sin(time)),
                cosine = kWobble * static_cast<float>(std::cos(time));
    const float numbers_and_wobble[] = {0, 0.5f, 1, 2, sine, cosine, -sine, 0};
    device.SetVertexConstants(7, numbers_and_wobble, 2);
}

Entry OnScreen(ParticleSystem& system, const Frame& frame, const gfx::Viewport& viewport) {
    const auto [centre, radius] = system.Bounds();
    const auto project = [&](Vec3 point) { return mtx_Project(frame.view_projection, viewport, point); };
    const auto half_span = [&](Vec3 axis) {
        return (project(centre + axis * radius) - project(centre - axis * radius)) * 0.5f;
    };
    const Vec3 middle = project(centre);
    const float half_width = std::abs(half_span(frame.camera.right).x);
    const float middles[] = {middle.x, middle.y, 1 - middle.z};
    const float halves[] = {half_width, half_width, std::abs(half_span(frame.camera.forward).z)};

    Entry entry = {&system};
    for (int axis = 0; axis < kAxisCount; ++axis) {
        if (!std::isfinite(middles[axis] + halves[axis])) continue;
        entry.start[axis] = middles[axis] - halves[axis];
        entry.end[axis] = middles[axis] + halves[axis];
    }
    return entry;
}

// Floats in the order of their values; it holds for what is no number, too.
uint32_t OrderOf(float value) {
    const auto bits = std::bit_cast<uint32_t>(value);
    return bits >> 31 ? ~bits : bits | 1u << 31;
}

// The lowest byte of a key is a thirty-thousandth of its distance, and is left out of a long sort.
void SortKeys() {
    if (g_keys.size() < kSortByDigitsFrom) return void(std::ranges::sort(g_keys, {}, &DepthKey::order));
    g_spare_keys.resize(g_keys.size());
    for (const int shift : {8, 16, 24}) {
        std::array<uint32_t, 257> place = {};
        for (const DepthKey& key : g_keys) ++place[(key.order >> shift & 255) + 1];
        for (size_t digit = 1; digit < place.size(); ++digit) place[digit] += place[digit - 1];
        for (const DepthKey& key : g_keys) g_spare_keys[place[key.order >> shift & 255]++] = key;
        g_keys.swap(g_spare_keys);
    }
}

void GatherKeys(ParticleSystem& system, uint16_t entry, const Frame& frame) {
    for (size_t i = 0; i < system.particles.size(); ++i) {
        Particle& particle = system.particles[i];
        if (system.Has(PtlFlag::kOneFrame)) {
            particle.life = 0;
            if (system.Has(PtlFlag::kOnMyDeath)) particle.child.to_next = 0;
        }
        if (frame.detail_step > 1 && particle.serial % frame.detail_step != 0) continue;
        const float distance = vec_Dot(particle.position - frame.camera.position, frame.camera.forward);
        g_keys.push_back({OrderOf(-distance), entry, static_cast<uint16_t>(i)});
    }
}

void DrawTogether(std::span<Entry> entries, const Frame& frame) {
    g_keys.clear();
    for (size_t i = 0; i < entries.size(); ++i) {
        if (!std::exchange(entries[i].drawn, true)) GatherKeys(*entries[i].system, static_cast<uint16_t>(i), frame);
    }
    SortKeys();
    for (const DepthKey& key : g_keys) {
        ParticleSystem& system = *entries[key.entry].system;
        ptl_BatchParticle(system, system.particles[key.particle]);
    }
}

// Splits the entries at the gaps along the axis. `tried` has a bit for each axis that showed no gap.
void DrawGroups(std::span<Entry> entries, const Frame& frame, int axis, int tried) {
    if (std::ranges::all_of(entries, &Entry::drawn)) return;
    if (entries.size() == 1 || tried == kAllAxes) return DrawTogether(entries, frame);

    std::ranges::sort(entries, {}, [&](const Entry& entry) { return entry.start[axis]; });
    const int next_axis = (axis + 1) % kAxisCount;
    size_t run_start = 0;
    bool any_single = false;
    float run_end = entries[0].end[axis];
    for (size_t i = 1; i < entries.size(); ++i) {
        if (entries[i].start[axis] >= run_end) {
            any_single |= i - run_start == 1;
            DrawGroups(entries.subspan(run_start, i - run_start), frame, next_axis, 1 << axis);
            run_start = i;
        }
        run_end = std::max(run_end, entries[i].end[axis]);
    }

    if (any_single || run_start + 1 == entries.size())
        DrawGroups(entries.subspan(run_start), frame, next_axis, 1 << axis);
    else
        DrawGroups(entries, frame, next_axis, tried | 1 << axis);
}

}  // namespace

void ptl_DrawAll(ParticleManager& manager, const ParticleView& view) {
    gfx::Device* device = GLib::GetDevice();
    if (!device) return;
    GLib::SetFogMode(kFogNear);
    device->SetTransform(gfx::Xf::World, kMat4Identity);

    const Frame frame = FrameOf(*device, manager.detail_scale);
    g_entries.clear();
    for (const EffectInstance* instance : manager.live) {
        if (!instance->visible) continue;
        for (const std::unique_ptr<ParticleSystem>& system : instance->systems) {
            if (!system->particles.empty() && Belongs(*system, view.pass) && system->IsInView())
                g_entries.push_back(OnScreen(*system, frame, device->GetViewport()));
        }
    }
    if (g_entries.empty()) return;

    SetShaderConstants(*device, frame, view.screen_projection);
    RenderContext.MarkAllChanged();
    ptl_BeginBatch(frame.camera, view.heat_sight);
    DrawGroups(g_entries, frame, kDepth, 0);
    ptl_FlushBatch();
    device->SetVertexShader(nullptr);
    GLib::SetFogMode(kFogNear);
}

bool ptl_HasSystemsFor(const ParticleManager& manager, ParticlePass pass) {
    return std::ranges::any_of(manager.live, [&](const EffectInstance* instance) {
        return instance->visible &&
               std::ranges::any_of(instance->systems, [&](const auto& system) { return Belongs(*system, pass); });
    });
}
