// picture/scene/portal_links.cpp
//
// Joins the pieces of tunnels. The traversal is in portals.cpp.
#include <map>

#include "code/items/itemdef.h"
#include "picture/scene/portals.h"
#include "picture/scene/shown_model.h"
#include "render/models/gpm_model.h"
#include "render/models/occluder_planes.h"
#include "weapons/collide.h"

namespace {

constexpr float kFarthestApart = 0.8f;  // metres
constexpr float kWidestGap = 0.2f;
constexpr float kFacingEachOther = -0.9f;  // of the normals' dot product

struct PortalMarker {
    DCB* object;
    size_t portal;
    Vec3 centre, normal;
    bool is_tunnel;
};

std::vector<PortalMarker> g_markers;
std::map<std::pair<const DCB*, size_t>, PortalLink> g_links;

bool Touch(const PortalMarker& a, const PortalMarker& b) {
    const Vec3 between = b.centre - a.centre;
    return a.object != b.object && (a.is_tunnel || b.is_tunnel) && vec_Length(between) <= kFarthestApart &&
           vec_Dot(a.normal, b.normal) <= kFacingEachOther && std::abs(vec_Dot(between, a.normal)) <= kWidestGap;
}

void Link(const PortalMarker& from, const PortalMarker& to) {
    g_links[{from.object, from.portal}] = {from.object, from.object->graphic, from.portal, to.object,
                                           to.object->graphic->occluders[to.portal].room_a};
}

void RemoveMarker(size_t index) {
    g_markers[index] = g_markers.back();
    g_markers.pop_back();
}

}  // namespace

void render_CollectPortalMarkers() {
    g_markers.clear();
    for (const CollideRow& row : CollideSet.Buildings()) {
        DCB* object = row.object;
        if (!object->graphic || object->graphic->occluders.empty()) continue;
        const Mat4 world = render_WorldMatrix(*object);
        const bool is_tunnel = object->def && object->def->attrib2.Has(ItemAttrib2::kTunnelPiece);
        for (size_t index = 0; index < object->graphic->occluders.size(); ++index) {
            const GpmOccluder& portal = object->graphic->occluders[index];
            if (portal.kind != GpmOccluderKind::kExteriorPortal || portal.faces.empty()) continue;
            g_markers.push_back({object, index, mtx_TransformPoint(world, portal.centre),
                                 modelgpm_PortalNormal(world, portal), is_tunnel});
        }
    }
}

void render_LinkPortals() {
    g_links.clear();
    PortalViews.Clear();
    for (size_t first = 0; first < g_markers.size();) {
        size_t second = first + 1;
        while (second < g_markers.size() && !Touch(g_markers[first], g_markers[second])) ++second;
        if (second == g_markers.size()) {
            ++first;
            continue;
        }
        Link(g_markers[first], g_markers[second]);
        Link(g_markers[second], g_markers[first]);
        RemoveMarker(second);
        RemoveMarker(first);
    }
    g_markers.clear();
}

const PortalLink* render_FindPortalLink(const DCB& object, size_t occluder) {
    const auto found = g_links.find({&object, occluder});
    return found != g_links.end() && found->second.model == render_ShownModel(object) ? &found->second : nullptr;
}
