// weapons/collision/posed_hull.h
//
// An object's hull as it stands now, and the few measures that all tests against it share.
#pragma once

#include <optional>
#include <span>

#include "render/models/gpm_model.h"
#include "weapons/round_query.h"

// The wreck's when that has taken the object's place. May be null.
GpmModel* hull_ModelOf(const DCB& object);

// Its own or else its item's; 1.0 when neither has one.
int32_t hull_ScaleOf(const DCB& object);

// From the point to the box round the hull; 0 within it. The object has a model.
int32_t hull_GapTo(const DCB& object, FixVec3 point);

// A part that is not hidden.
struct PosedPart {
    int index;
    const GpmCObject& shape;
    const FixMatrix& to_world;
    FixInverse to_local;
    int32_t scale;

    FixVec3 Local(FixVec3 point) const { return mtx_TransformPointFixed(to_local, point); }
    int32_t LocalLength(int32_t length) const { return scale == kFixOne ? length : math_DivFix(length, scale); }
};

// Holds until the next object is posed. It has no parts without a model, a hull or a pose.
class PosedHull {
public:
    PosedHull(DCB& object, GpmModel* model);
    explicit PosedHull(DCB& object) : PosedHull(object, hull_ModelOf(object)) {}

    int PartCount() const { return static_cast<int>(std::min(shapes_.size(), matrices_.size())); }
    const GpmCObject& Shape(int index) const { return shapes_[index]; }
    const FixMatrix& Matrix(int index) const { return matrices_[index].matrix; }

    // Nothing for a hidden part, and for one that has none of the faces or volumes asked for.
    std::optional<PosedPart> WithFaces(int index) const { return Part(index, !Shape(index).faces.empty()); }
    std::optional<PosedPart> WithVolumes(int index) const { return Part(index, !Shape(index).volumes.empty()); }

private:
    std::optional<PosedPart> Part(int index, bool wanted) const;

    std::span<const GpmCObject> shapes_;
    std::span<const PartMatrix> matrices_;
    int32_t scale_ = kFixOne;
};

// n . p, with the 14 bits of the normal's fraction still on it.
constexpr int64_t hull_NormalDot(const auto& normal, FixVec3 point) {
    return int64_t{normal.x} * point.x + int64_t{normal.y} * point.y + int64_t{normal.z} * point.z;
}

// Positive outside.
constexpr int32_t hull_PlaneDistance(const GpmCPlane& plane, FixVec3 point) {
    return static_cast<int32_t>(hull_NormalDot(plane, point) >> 14) + plane.distance;
}

// Where a segment in the part's frame enters the volume grown by `margin`: its start when that lies inside.
std::optional<FixVec3> hull_VolumeEntry(const GpmCVolume& volume, FixVec3 start, FixVec3 end, int32_t margin);

// Which faces a search takes.
struct FaceFilter {
    uint32_t ignored_flags;
    std::optional<SurfaceKind> ignored_surface;
    std::optional<FaceSides> sides;  // nothing = every face from both
};

// Leaves a face of the hull in the query when it is no further than the query's hit, and answers whether it did.
enum class FaceSearch { kNearest, kFirst };
bool hull_CrossFaces(DCB& object, GpmModel* model, RoundQuery& query, const FaceFilter& filter, FaceSearch search);
