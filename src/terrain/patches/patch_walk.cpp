// terrain/patches/patch_walk.cpp
#include "terrain/patches/patch_walk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "terrain/patches/patch_cache.h"

namespace {

constexpr int kSectorReach = 5;  // to each side of the eye's
constexpr float kVerticalFovShare = 0.8333333f;
constexpr float kDistancePerSize = 0.7f;  // a patch is fine enough from this many of its sizes away
constexpr float kFullDetailReach = 16;    // nearer than this all distances count as 0
constexpr int kFirstFoliageDepth = 3;
constexpr int kFirstDepthLeftWhole = 3;  // larger nodes are split when much of them lies beside the view
constexpr float kNoHeight = 1 << 30;

// A node in the sector that is being walked.
struct Box {
    Vec3 low, high, centre;
};

enum class Sight { kHidden, kSeen, kLittleSeen };

// The normals, in view space, of the four sides; they point inwards.
std::array<Vec3, 4> polytrn_Frustum(float fov_degrees) {
    const float across = fov_degrees / 2 * std::numbers::pi_v<float> / 180, up = across * kVerticalFovShare;
    return {{{std::cos(across), 0, std::sin(across)},
             {-std::cos(across), 0, std::sin(across)},
             {0, -std::cos(up), std::sin(up)},
             {0, std::cos(up), std::sin(up)}}};
}

int SectorOf(float coordinate) { return math_Trunc(std::floor(coordinate / kSectorSize)); }

float Gap(float at, float low, float high) { return std::max({low - at, at - high, 0.0f}); }

class PatchWalk {
public:
    // Without a choice it goes down to the finest patches, and only measures them.
    PatchWalk(const TerrainView& view, PatchChoice* choice)
        : view_(view),
          sides_(polytrn_Frustum(view.fov_degrees)),
          lod_scale_(TerrainState.detail.lod_factor * view.lod_multiplier),
          choice_(choice) {}

    void SweepSectors() {
        const TerrainNode* root = polytrn_QuadTreeRoot();
        if (!root) return;
        const int eye_row = SectorOf(view_.eye.x), eye_column = SectorOf(view_.eye.z);
        for (int down = -kSectorReach; down <= kSectorReach; ++down) {
            for (int across = -kSectorReach; across <= kSectorReach; ++across) {
                const int image = polytrn_SectorImage(eye_row + down, eye_column + across);
                row_offset_ = (eye_row + down) * kSectorSize;
                column_offset_ = (eye_column + across) * kSectorSize;
                flat_ = image == 0;
                if (!flat_ || !view_.clipped) Select(root->children[flat_ ? 0 : image - 1]);
            }
        }
    }

    HeightRange Heights() const { return heights_; }

private:
    Box BoxOf(const TerrainNode& node) const {
        const auto placed = [this](Vec3 point) {
            return Vec3{point.x + static_cast<float>(row_offset_), flat_ ? 0 : point.y,
                        point.z + static_cast<float>(column_offset_)};
        };
        return {placed(node.low), placed(node.high), placed(node.centre)};
    }

    float DistanceTo(const Box& box) const {
        const Vec3 eye = view_.eye;
        // The height counts from the box's middle, on purpose.
        return vec_Length({Gap(eye.x, box.low.x, box.high.x), box.centre.y - eye.y, Gap(eye.z, box.low.z, box.high.z)});
    }

    bool BoxOutsidePlane(const Box& box, Vec3 side) const {
        for (int corner = 0; corner < 8; ++corner) {
            const Vec3 point = {(corner & 1 ? box.high : box.low).x, (corner & 2 ? box.high : box.low).y,
                                (corner & 4 ? box.high : box.low).z};
            if (vec_Dot(side, mtx_TransformPoint(view_.view, point)) > 0) return false;
        }
        return true;
    }

    Sight SightOf(const TerrainNode& node, const Box& box) const {
        const Vec3 centre = mtx_TransformPoint(view_.view, box.centre);
        const float beyond = centre.z - view_.far_distance;
        if (beyond > node.radius || centre.z + node.radius < 0) return Sight::kHidden;

        bool little = node.size == kSectorSize && beyond > node.radius * 0.25f;
        for (const Vec3 side : sides_) {
            const float inside = vec_Dot(side, centre);
            if (inside >= -node.radius * 0.33f) continue;
            if (inside < -node.radius || BoxOutsidePlane(box, side)) return Sight::kHidden;
            little |= node.depth < kFirstDepthLeftWhole;
        }
        return little ? Sight::kLittleSeen : Sight::kSeen;
    }

    SelectedPatch Describe(const TerrainNode& node, const Box& box, float distance, int morph_step) const {
        const uint32_t key = polytrn_PatchKey(node.corner) | (flat_ ? kFlatPatch : 0);
        return {{key, node.depth, row_offset_, column_offset_}, morph_step, distance, box.low.y, box.high.y};
    }

    void CollectNearLeaves(const TerrainNode& node) {
        for (const TerrainNode& child : node.children) CollectNearLeaves(child);
        if (!node.IsLeaf() || choice_->near_leaves.size() == kMaxNearLeaves) return;
        const Box box = BoxOf(node);
        const float distance = DistanceTo(box);
        if (distance <= kNearFoliageReach) choice_->near_leaves.push_back(Describe(node, box, distance, 0));
    }

    void Emit(const TerrainNode& node, const Box& box, float distance, float lod_distance) {
        heights_ = {std::min(heights_.lowest, box.low.y), std::max(heights_.highest, box.high.y)};
        if (!choice_ || choice_->patches.size() == kMaxSelectedPatches) return;

        const float morph_start = static_cast<float>(node.size) * kDistancePerSize;
        const int step = math_Trunc((lod_distance - morph_start) / morph_start * kMorphSteps);
        choice_->patches.push_back(Describe(node, box, distance, std::clamp(step, 0, kMorphSteps - 1)));

        const bool near = node.depth >= kFirstFoliageDepth && distance - kLeafSize <= kNearFoliageReach;
        if (near && view_.near_foliage && !flat_) CollectNearLeaves(node);
    }

    void Select(const TerrainNode& node) {
        const Box box = BoxOf(node);
        const Sight sight = SightOf(node, box);
        if (sight == Sight::kHidden) return;

        const float distance = DistanceTo(box);
        const float lod_distance = std::max(0.0f, distance - lod_scale_ * kFullDetailReach);
        const bool fine_enough = choice_ && sight == Sight::kSeen &&
                                 static_cast<float>(node.size) * lod_scale_ * kDistancePerSize <= lod_distance;
        if (fine_enough || node.IsPatchLevel() || node.depth >= view_.max_depth)
            return Emit(node, box, distance, lod_distance);
        for (const TerrainNode& child : node.children) Select(child);
    }

    const TerrainView& view_;
    const std::array<Vec3, 4> sides_;
    const float lod_scale_;
    PatchChoice* const choice_;
    HeightRange heights_ = {kNoHeight, -kNoHeight};

    // The sector that is being walked. One without an image borrows the first image's tree, pressed flat.
    int row_offset_ = 0, column_offset_ = 0;
    bool flat_ = false;
};

}  // namespace

void polytrn_SelectPatches(const TerrainView& view, PatchChoice& choice) {
    choice.patches.clear();
    choice.near_leaves.clear();
    PatchWalk(view, &choice).SweepSectors();
}

HeightRange polytrn_MeasurePatches(const TerrainView& view) {
    PatchWalk walk(view, nullptr);
    walk.SweepSectors();
    return walk.Heights();
}
