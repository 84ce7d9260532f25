// glib/object.cpp
#include "glib/object.h"

#include <array>
#include <numeric>

#include "glib/device/log.h"

namespace {

// Keeps the library's books: live objects by kind, bytes by use, and the texture bytes of the
// frame. GObject's constructor and destructor move the live counts, while memory is booked by
// explicit calls, so an amount added must be subtracted again with the same use. The enumerators
// index the arrays directly.
constexpr int kKindCount = 16;
// Slots without a name are null and reported as unknown; Volume, kind 12, is one of them.
constexpr const char* kKindNames[kKindCount] = {
    nullptr, "GTexture", "GMaterial", "GImage", "GEnvCube", "GTarget", "GFont", "GMesh",
};

std::array<int, kKindCount> g_live = {};
int32_t g_objects_made = 0;

// Sized by the highest enumerator, 12, which gives 13 slots; a larger one added to GMemoryUse must
// take its place here.
std::array<int64_t, static_cast<size_t>(GMemoryUse::VolumeTextures) + 1> g_memory = {};
int64_t g_frame_texture_bytes = 0;
int64_t g_frame_texture_bytes32 = 0;

int& Live(GObjectKind kind) { return g_live[static_cast<size_t>(kind)]; }
int64_t& Memory(GMemoryUse use) { return g_memory[static_cast<size_t>(use)]; }

}  // namespace

// The first object gets serial 0. The counter does not go down when objects die, so a serial is
// not handed out again.
GObject::GObject(GObjectKind kind) : kind_(kind), serial_(g_objects_made++) { ++Live(kind); }

GObject::~GObject() { --Live(kind_); }

int GObject::LiveCount() { return std::accumulate(g_live.begin(), g_live.end(), 0); }

int GObject::LiveCount(GObjectKind kind) { return Live(kind); }

void GObject::ReportLive() {
    if (LiveCount() == 0) Ghw::Log("All objects have been deallocated\n");
    for (int kind = 0; kind < kKindCount; ++kind) {
        if (g_live[kind] == 0) continue;
        Ghw::Printf("%d %s objects remaining\n", g_live[kind], kKindNames[kind] ? kKindNames[kind] : "<Unknown>");
    }
}

void GLib::AddMemoryUse(GMemoryUse use, int64_t bytes) { Memory(use) += bytes; }

void GLib::SubMemoryUse(GMemoryUse use, int64_t bytes) { Memory(use) -= bytes; }

void GLib::AddTextureUse(int64_t bytes, int64_t bytes32) {
    g_frame_texture_bytes += bytes;
    g_frame_texture_bytes32 += bytes32;
}

void GLib::ResetTextureUse() { g_frame_texture_bytes = g_frame_texture_bytes32 = 0; }

int64_t GLib::GetMemoryUsage(GMemoryQuery query) {
    switch (query) {
        case GMemoryQuery::AllTextures:
            // Cube textures are part of this sum and also have a query of their own, so adding the
            // two answers counts them twice.
            return Memory(GMemoryUse::Textures) + Memory(GMemoryUse::EnvCubes) + Memory(GMemoryUse::VolumeTextures);
        case GMemoryQuery::RenderTargets: return Memory(GMemoryUse::RenderTargets);
        case GMemoryQuery::VertexBuffers: return Memory(GMemoryUse::VertexBuffers);
        case GMemoryQuery::IndexBuffers: return Memory(GMemoryUse::IndexBuffers);
        case GMemoryQuery::EnvCubes: return Memory(GMemoryUse::EnvCubes);
        case GMemoryQuery::FrameTextures32: return g_frame_texture_bytes32;
        case GMemoryQuery::FrameTextures: return g_frame_texture_bytes;
    }
    return 0;
}
