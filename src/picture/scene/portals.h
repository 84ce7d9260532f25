// picture/scene/portals.h
//
// Portals: the doors and windows between the rooms of a building, and between them and the outside. A traversal walks
// from room to room through those that SceneCamera can see, and narrows the view at each. It answers the rooms that it
// reached, a bit each, and leaves in PortalViews what lies beyond the building.
// Planes are in the device's axes, and face into the space that they bound.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "core/types.h"

struct DCB;
struct GpmModel;

// Tunnels

// An outer door of one building that touches one of another.
struct PortalLink {
    DCB* object;
    const GpmModel* model;  // that it had then
    size_t portal;          // among the model's occluders
    DCB* other;
    int other_room;
};

// At a mission's start, in this order: finds the outer doors of tunnel pieces that touch, and joins them.
void render_CollectPortalMarkers();
void render_LinkPortals();

// Null unless that occluder of the object's model is a portal that leads straight into another building.
const PortalLink* render_FindPortalLink(const DCB& object, size_t occluder);
inline bool render_IsPortalLinked(const DCB& object, size_t occluder) {
    return render_FindPortalLink(object, occluder);
}

// Traversal

using Frustum = std::span<const Plane>;

class FrustumTable {
public:
    explicit FrustumTable(const char* name) : name_(name) {}

    void Clear() { count_ = planes_used_ = 0; }
    void Store(Frustum frustum);  // one that does not fit is logged and dropped
    std::span<const Frustum> All() const { return std::span(frustums_).first(count_); }

private:
    const char* name_;
    std::array<Frustum, 512> frustums_;
    std::array<Plane, 2048> planes_;
    size_t count_ = 0, planes_used_ = 0;
};

inline constexpr size_t kMaxFrameLinks = 32;

struct PortalViewState {
    bool from_inside = false;      // the last traversal was
    bool outside_visible = false;  // through some door or window

    FrustumTable outwards{"frustum"};  // the views out of the camera's building
    FrustumTable through{"viewthru"};  // those that enter a building from outside, and leave it again

    std::optional<Plane> exit;             // an outer door that the camera has stepped through, facing out
    std::vector<const PortalLink*> links;  // that were looked through

    void Clear();
};

inline PortalViewState PortalViews;

inline constexpr uint32_t kSeenFromOutside = 1u << 31;

uint32_t render_VptFromInside(const DCB& building, int room);
uint32_t render_VptFromOutside(const DCB& building);  // always with the shell, and kSeenFromOutside

// Whether the sphere reaches into any of them; also true when there are none.
bool render_SphereInFrustums(Vec3 centre, float radius, std::span<const Frustum> frustums);
