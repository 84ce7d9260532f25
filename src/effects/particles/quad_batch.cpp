// effects/particles/quad_batch.cpp
#include "effects/particles/quad_batch.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "effects/particles/texture_pages.h"
#include "glib/buffers.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"
#include "platform/gfx/matrix.h"
#include "render/context.h"

namespace {

constexpr uint32_t kBatchQuads = 10000;
constexpr uint16_t kQuadIndices[] = {0, 1, 2, 2, 3, 0};
constexpr uint32_t kVertexFormat = gfx::kVertexXyz | gfx::kVertexDiffuse | gfx::kVertexSpecular | gfx::VertexSets(1);
constexpr float kRadiansPerDegree = std::numbers::pi_v<float> / 180;
constexpr Vec3 kTowardsBumpLight = {0.577f, 0.577f, 0.577f};

GDynamicVB g_vertices;
GDynamicIB g_indices;

struct Batch {
    ParticleCamera camera;
    bool heat_sight;
    std::optional<const PtlPage*> page;  // nothing until one is selected
    GLockedRun run;
    uint32_t used;  // vertices of the run
};
Batch g_batch;

// One quad

const PtlTexRef& PictureOf(const ParticleSystem& system, const Particle& particle) {
    const ParticleGraphic& graphic = *particle.graphic;
    if (graphic.flip_frames == 1) return *graphic.pages[0];

    const int start = system.Has(PtlFlag::kGfxFlipRand) ? particle.serial + particle.serial / 4 : 0;
    const float elapsed = kFullPhase / particle.phase_rate * graphic.flip_rate * particle.phase / 64;
    const int frame = elapsed >= 0 && elapsed < 1e9f ? (start + static_cast<int>(elapsed)) % graphic.flip_frames : 0;
    return *graphic.pages[frame];
}

// The plane that the quad lies in, before it is turned within it.
EmitFrame PlaneOf(const ParticleSystem& system, const Particle& particle, const ParticleCamera& camera) {
    if (!system.Has(PtlFlag::kYawAndPitch)) return {camera.right, camera.up, camera.forward};
    const Mat4 turn =
        mat4_RotationYawPitchRoll(particle.yaw * kRadiansPerDegree, particle.pitch * kRadiansPerDegree, 0);
    const auto row = [&](int i) { return Vec3{turn.m[i][0], turn.m[i][1], turn.m[i][2]}; };
    return {row(0), row(1), row(2)};
}

// Degrees by which the quad's top edge must turn to lead its motion.
float AngleOfMotion(const ParticleSystem& system, Vec3 velocity, const EmitFrame& plane) {
    const bool in_world = system.Has(PtlFlag::kYawAndPitch);
    const Vec3 way =
        vec_Normalize(in_world ? velocity : Vec3{vec_Dot(velocity, plane.x), vec_Dot(velocity, plane.y), 0});
    const float angle =
        std::acos(std::clamp(in_world ? vec_Dot(way, plane.y) : way.y, -1.0f, 1.0f)) / kRadiansPerDegree;
    return way.x > 0 ? -angle : angle;
}

Argb LightAsColor(const EmitFrame& quad, float bump_scale) {
    const auto encode = [&](Vec3 axis) {
        return static_cast<Argb>(math_Trunc((vec_Dot(kTowardsBumpLight, axis) * bump_scale + 1) * 127.5f) & 255);
    };
    return encode(quad.x) << 16 | encode(quad.y) << 8 | encode(quad.z);
}

// The device fogs what covers the picture behind it by its own alpha towards black. The covering must fade as well, or
// a fire in the haze is a black patch.
Argb WithAlphaInFog(Argb color, Vec3 place, const ParticleCamera& camera) {
    const RenderContextState& fog = RenderContext;
    if (fog.fog_end <= fog.fog_start) return color;
    const Vec3 way = place - camera.position;
    const float clearness = fog.fog_density > 0 ? std::exp(-fog.fog_density * vec_Dot(way, camera.forward))
                                                : (fog.fog_end - vec_Length(way)) / (fog.fog_end - fog.fog_start);
    const auto share = static_cast<Argb>(std::clamp(clearness, 0.0f, 1.0f) * 256);
    return (color & 0xFFFFFF) | ((color >> 24) * share >> 8) << 24;
}

// The batch

void DrawRun(uint32_t first_vertex, uint32_t quads) {
    const GLockedRun run = g_indices.Lock(quads * std::size(kQuadIndices));
    if (!run) return;
    uint16_t* index = run.As<uint16_t>().data();
    for (uint32_t quad = 0; quad < quads; ++quad) {
        for (const uint16_t corner : kQuadIndices) *index++ = static_cast<uint16_t>(4 * quad + corner);
    }
    g_indices.Unlock();

    gfx::Device& device = *GLib::GetDevice();
    device.SetIndices(g_indices.Native());
    device.SetVertexFormat(kVertexFormat);
    device.SetStream(g_vertices.Native(), 0, sizeof(ParticleVertex));
    device.DrawIndexed(gfx::Prim::TriangleList, first_vertex, 0, 4 * quads, run.first, 2 * quads);
}

}  // namespace

void ptl_BuildQuad(const ParticleSystem& system, Particle& particle, const ParticleCamera& camera,
                   std::span<ParticleVertex, 4> corners) {
    const EmitFrame plane = PlaneOf(system, particle, camera);
    if (system.Has(PtlFlag::kTopAlign)) particle.rotation = AngleOfMotion(system, particle.velocity, plane);
    const float radians = particle.rotation * kRadiansPerDegree, sine = std::sin(radians), cosine = std::cos(radians);
    const EmitFrame quad = {plane.x * cosine + plane.y * sine, plane.y * cosine - plane.x * sine, plane.z};

    const ParticleShown shown = ptl_Shown(particle, system.tint);
    Argb diffuse = shown.color, specular = 0xFF000000;
    if (ptl_IsBumped(particle.graphic->blend)) {
        diffuse = (shown.color & 0xFF000000) | LightAsColor(quad, system.def.bump_scale);
        specular |= shown.color;
    }

    const PtlBlend blend = particle.graphic->blend;
    if (blend == PtlBlend::kPremult || blend == PtlBlend::kAdditive)
        diffuse = WithAlphaInFog(diffuse, particle.position, camera);

    const PtlTexRef& picture = PictureOf(system, particle);
    const float left = picture.left + picture.inset, right = picture.right - picture.inset;
    const float top = picture.top + picture.inset, bottom = picture.bottom - picture.inset;
    const Vec3 centre = particle.position - camera.forward * system.def.z_offset;
    const Vec3 across = quad.x * (shown.scale / 2), up = quad.y * (shown.scale / 2);
    corners[0] = {centre - across - up, diffuse, specular, left, top};
    corners[1] = {centre + across - up, diffuse, specular, right, top};
    corners[2] = {centre + across + up, diffuse, specular, right, bottom};
    corners[3] = {centre - across + up, diffuse, specular, left, bottom};
}

void ptl_CreateBatchBuffers() {
    if (!GLib::GetDevice()) return;
    if (g_vertices.Init(sizeof(ParticleVertex), 4 * kBatchQuads) != GERR_OK)
        return GLib::Log("_ParticleManager::InitGfx()  failed to create vertex buffer\n");
    if (g_indices.Init(kBatchQuads * std::size(kQuadIndices)) != GERR_OK)
        GLib::Log("_ParticleManager::InitGfx()  failed to create index buffer\n");
}

void ptl_ReleaseBatchBuffers() {
    g_vertices.Release();
    g_indices.Release();
}

void ptl_BeginBatch(const ParticleCamera& camera, bool heat_sight) { g_batch = {camera, heat_sight}; }

void ptl_BatchParticle(const ParticleSystem& system, Particle& particle) {
    const PtlPage* page = PictureOf(system, particle).page;
    if (g_batch.page != page) {
        ptl_FlushBatch();
        ptl_SelectPage(page, g_batch.heat_sight);
        g_batch.page = page;
    }
    if (g_batch.used + 4 > g_batch.run.count) {
        ptl_FlushBatch();
        g_batch.run = g_vertices.LockRemaining();
        if (!g_batch.run) return;
    }
    ptl_BuildQuad(system, particle, g_batch.camera, g_batch.run.As<ParticleVertex>().subspan(g_batch.used).first<4>());
    g_batch.used += 4;
}

void ptl_FlushBatch() {
    const GLockedRun run = std::exchange(g_batch.run, {});
    const uint32_t used = std::exchange(g_batch.used, 0);
    if (!run) return;
    g_vertices.UnlockUsed(used);
    if (used > 0) DrawRun(run.first, used / 4);
}
