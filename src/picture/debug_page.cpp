// picture/debug_page.cpp
#include "picture/debug_page.h"

#include "mission/debug_page.h"
#include "picture/scene/occluders.h"
#include "picture/shadows/shadow.h"
#include "render/drawing/drawlist.h"
#include "render/models/buffer_pool.h"
#include "render/models/model_buffers.h"

namespace {

constexpr struct {
    VbPoolKind kind;
    const char* name;
} kPools[] = {{VbPoolKind::kHwVertices, "Vertices"},
              {VbPoolKind::kHwIndices, "Indices"},
              {VbPoolKind::kSwVertices, "Vertices, software"},
              {VbPoolKind::kSwIndices, "Indices, software"}};

}  // namespace

void render_DrawDebugPage() {
    DebugText text;
    const DrawCounters& frame = SceneDrawList.saved_counters;
    text.Line("Draw calls : %u  Items : %u", {frame.draw_calls, frame.items});
    text.Line("Primitives : %u  Vertices : %u", {frame.primitives, frame.vertices});
    text.Line("Effects : %u  Flushes : %u", {frame.effect_begins, frame.flushes});
    text.Line("Objects not occluded : %d", {render_UnoccludedCount()});

    const ShadowStats shadows = shadow_GetStats();
    text.Line("Shadows drawn : %d  laid : %d  us : %d",
              {shadows.casters_drawn, shadows.receivers_drawn, shadows.microseconds});

    const GpmBufferSizes models = modelgpm_GetBufferSizes();
    text.Line("Models : %uk of vertices, %uk of indices", {models.vertex_bytes / 1024, models.index_bytes / 1024});
    for (const auto& [kind, name] : kPools) {
        text.Line("%s :", {name});
        text.Line("%s", {vbpool_Report(kind)});
    }
    shadow_DrawTargetList();
}
