// weapons/collision/posed_hull.cpp
#include "weapons/collision/posed_hull.h"

#include <cstdio>

#include "code/objects/frames.h"
#include "core/error_log.h"
#include "weapons/collide.h"
#include "weapons/hull_traces.h"

namespace {

struct Flat {
    int32_t u, v;
};

Flat Project(FixVec3 p, GpmProjection projection) {
    return {projection == GpmProjection::kYZ ? p.y : p.x, projection == GpmProjection::kXY ? p.y : p.z};
}

FixVec3 PositionOf(const GpmCVertex& vertex) {
    constexpr int32_t kStep = kFixOne / kGpmCVertexOne;
    return {vertex.x * kStep, vertex.y * kStep, vertex.z * kStep};
}

// Whether the edge crosses the ray from the point towards +u.
bool EdgeCrossesRay(Flat a, Flat b, Flat point) {
    if ((a.v >= point.v) == (b.v >= point.v)) return false;
    if ((a.u >= point.u) == (b.u >= point.u)) return a.u >= point.u;
    return a.u + int64_t{point.v - a.v} * (b.u - a.u) / (b.v - a.v) >= point.u;
}

FixVec3 Interpolate(FixVec3 start, FixVec3 end, int64_t part, int64_t whole) {
    const auto between = [=](int32_t a, int32_t b) { return static_cast<int32_t>(a + (b - a) * part / whole); };
    return {between(start.x, end.x), between(start.y, end.y), between(start.z, end.z)};
}

bool IsHitFromBehind(const GpmCFace& face, std::optional<FaceSides> sides) {
    if (!sides || (face.flags & kGpmFaceTwoSided)) return true;
    return sides == FaceSides::kUnlessOneSided && !(face.flags & kGpmFaceOneSided);
}

void LogOverflow(bool of_round, int32_t part, int32_t whole) {
    char line[64];
    std::snprintf(line, sizeof line, of_round ? "Rounds Divide Error: %i / %i" : "Check Divide Error: %i / %i", part,
                  whole);
    sys_ErrLog(line);
}

// How far along the query a segment in the part's frame goes through the face, unless that is beyond the query's hit.
std::optional<int32_t> CrossFace(const GpmCObject& shape, const GpmCFace& face, FixVec3 start, FixVec3 end,
                                 const RoundQuery& query, const FaceFilter& filter) {
    const GpmCNormal& normal = shape.normals[face.normal];
    const int32_t at_start = static_cast<int32_t>(hull_NormalDot(normal, start) >> 14) + face.distance;
    const int32_t at_end = static_cast<int32_t>(hull_NormalDot(normal, end) >> 14) + face.distance;
    if ((at_start > 0) == (at_end > 0)) return std::nullopt;
    if (at_start <= 0 && !IsHitFromBehind(face, filter.sides)) return std::nullopt;

    const int64_t before = math_Abs(at_start), whole = before + math_Abs(at_end);
    if (whole > INT32_MAX) {
        LogOverflow(filter.sides.has_value(), static_cast<int32_t>(before), static_cast<int32_t>(whole));
        return std::nullopt;
    }
    const auto distance = static_cast<int32_t>(query.length * before / whole);
    if (distance > query.hit_distance) return std::nullopt;
    if (!objhull_PointInPolygon(shape, face, Interpolate(start, end, before, whole))) return std::nullopt;
    return distance;
}

}  // namespace

GpmModel* hull_ModelOf(const DCB& object) {
    const bool is_wreck = object.flags.Has(DcbFlag::kHusk) && !object.flags.Has(DcbFlag::kPlayer);
    return is_wreck && object.graphicx ? object.graphicx : object.graphic;
}

int32_t hull_ScaleOf(const DCB& object) {
    const int32_t scale = dcb_Scale(object);
    return scale != 0 ? scale : kFixOne;
}

int32_t hull_GapTo(const DCB& object, FixVec3 point) {
    const auto& [low, high] = object.graphic->collision.box;
    if (low.x > high.x) return math_Distance(point, object.loc.pos);  // an empty hull's
    const int32_t scale = hull_ScaleOf(object);
    const FixVec3 local = mtx_TransformPointFixed(math_MatInverseScaled(dcb_BuildMatrix(object), scale), point);
    const auto gap = [&](auto axis) { return std::max({low.*axis - local.*axis, local.*axis - high.*axis, 0}); };
    return math_MulFixRound(math_Length(gap(&FixVec3::x), gap(&FixVec3::y), gap(&FixVec3::z)), scale);
}

PosedHull::PosedHull(DCB& object, GpmModel* model) {
    if (!model || model->collision.objects.empty()) return;
    const PoseFn pose = model->hull_pose_routine ? model->hull_pose_routine : model->pose_routine;
    if (!pose) return;
    shapes_ = model->collision.objects;
    matrices_ = pose(*model, object);
    scale_ = hull_ScaleOf(object);
}

std::optional<PosedPart> PosedHull::Part(int index, bool wanted) const {
    if (!wanted || matrices_[index].hidden) return std::nullopt;
    const FixMatrix& matrix = Matrix(index);
    const FixInverse inverse = scale_ == kFixOne ? math_MatTransposeInv(matrix) : math_MatInverseScaled(matrix, scale_);
    return PosedPart{index, Shape(index), matrix, inverse, scale_};
}

std::optional<FixVec3> hull_VolumeEntry(const GpmCVolume& volume, FixVec3 start, FixVec3 end, int32_t margin) {
    for (const GpmCPlane& plane : volume.planes) {
        const int64_t at_start = hull_PlaneDistance(plane, start) - margin;
        const int64_t at_end = hull_PlaneDistance(plane, end) - margin;
        if (at_start >= 0 && at_end >= 0) return std::nullopt;
        if (at_start < 0 && at_end < 0) continue;
        const FixVec3 crossing = Interpolate(start, end, at_start, at_start - at_end);
        (at_start < 0 ? end : start) = crossing;
    }
    return start;
}

bool hull_CrossFaces(DCB& object, GpmModel* model, RoundQuery& query, const FaceFilter& filter, FaceSearch search) {
    collide_Count(CollisionCounter::kModels);
    const PosedHull hull(object, model);
    bool found = false;
    for (int index = 0; index < hull.PartCount(); ++index) {
        const std::optional<PosedPart> part = hull.WithFaces(index);
        if (!part) continue;
        const FixVec3 start = part->Local(query.start), end = part->Local(query.end);
        const FixBox box = FixBox::Between(start, end);
        if (!box.Overlaps(part->shape.box)) continue;

        for (const GpmCFace& face : part->shape.faces) {
            if (!box.Overlaps(face.box) || (face.flags & filter.ignored_flags)) continue;
            if (face.surface == filter.ignored_surface) continue;
            collide_Count(CollisionCounter::kFaces);
            const std::optional<int32_t> distance = CrossFace(part->shape, face, start, end, query, filter);
            if (!distance) continue;

            query.hit = found = true;
            query.hit_distance = *distance;
            query.hit_dcb = &object;
            query.hit_material = face.surface;
            query.hit_flags = face.flags;
            query.hit_subowner = index;
            query.hit_ssubowner = static_cast<int32_t>(&face - part->shape.faces.data());
            if (search == FaceSearch::kFirst) return true;
        }
    }
    return found;
}

bool objhull_PointInPolygon(const GpmCObject& part, const GpmCFace& face, FixVec3 point) {
    const GpmProjection projection = part.normals[face.normal].projection;
    if (projection != GpmProjection::kXY && projection != GpmProjection::kXZ && projection != GpmProjection::kYZ)
        return false;

    const auto corner = [&](int n) { return Project(PositionOf(part.vertices[face.vertices[n]]), projection); };
    const Flat a = corner(0), b = corner(1), c = corner(2), flat = Project(point, projection);
    return EdgeCrossesRay(a, b, flat) + EdgeCrossesRay(b, c, flat) + EdgeCrossesRay(c, a, flat) == 1;
}
