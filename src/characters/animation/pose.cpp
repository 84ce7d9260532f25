// characters/animation/pose.cpp
#include "characters/animation/pose.h"

#include <algorithm>
#include <optional>

#include "core/math/math.h"
#include "core/math/math_float.h"
#include "render/models/gpm_model.h"

namespace {

// Turns a player's time into bone matrices. Rotations come from keys and positions from frames,
// mixed by the blend's weight; the result is changed from the file's axes to the model's. The two
// builders then set the offsets aside and place the parts one after another, hanging each on its
// parent's finished matrix, so a parent has to stand before its children. The last step brings a
// mesh's parts into the world.
Quat Slerp(Quat from, Quat to, float share) { return math_QuatSlerp(to, from, share); }

Vec3 Mix(Vec3 from, Vec3 to, float share) { return from * (1 - share) + to * share; }

// Keys whose durations end before the frame give their first rotation.
Quat RotationAt(const AnimTrack& track, int bone) {
    const BoneKeys& keys = track.file->keys[bone];
    const double frame = double{track.phase} * track.file->frames;
    uint32_t start = 0;
    for (uint32_t key = 0; key < keys.durations.count; ++key) {
        const uint16_t duration = keys.durations[key];
        // With durations 4 and 6, frame 7 lies in the second key, at (7 - 4) / 6 = 0.5 between
        // rotations 1 and 2. A duration of 0 cannot pass the test, so the division is sound.
        if (start + duration > frame) {
            return Slerp(keys.rotations[key], keys.rotations[key + 1], static_cast<float>((frame - start) / duration));
        }
        start += duration;
    }
    return keys.rotations[0];
}

// At the very start of a file it is frame 1 that counts, not frame 0.
std::optional<Vec3> PositionAt(const AnimTrack& track, int bone) {
    const BoneFile& file = *track.file;
    if (!file.flags.Has(TrackFlag::kHasPositions)) return std::nullopt;
    const double place = track.phase == 0 ? 1 : std::min(double{track.phase}, 1.0) * file.frames;
    const uint32_t frame = math_Trunc(place);
    const auto in_frame = [&](uint32_t c) {
        // The table's own limit would not do: it reads the very last record, which belongs to the
        // last bone. With 3 bones and 10 frames, bone 0 in frame 11 would be index 33 and read
        // record 32, that of bone 2.
        return file.positions[std::min(c, file.frames) * file.BoneCount() + bone];
    };
    return Mix(in_frame(frame), in_frame(frame + 1), static_cast<float>(place - frame));
}

Quat BlendedRotation(const BonePlayer& player, int bone) {
    const Quat current = RotationAt(player.current, bone);
    return player.IsBlending() ? Slerp(current, RotationAt(player.incoming, bone), player.weight) : current;
}

Vec3 BlendedPosition(const BonePlayer& player, int bone) {
    const std::optional<Vec3> current = PositionAt(player.current, bone);
    const std::optional<Vec3> incoming = player.IsBlending() ? PositionAt(player.incoming, bone) : std::nullopt;
    // When one of the two files has no positions the other's count in full, without the weight;
    // with neither it is zero.
    return current && incoming ? Mix(*current, *incoming, player.weight) : current.value_or(incoming.value_or(Vec3{}));
}

Mat4 Transposed(const Mat3& r) {
    return {{{r.m[0][0], r.m[1][0], r.m[2][0], 0},
             {r.m[0][1], r.m[1][1], r.m[2][1], 0},
             {r.m[0][2], r.m[1][2], r.m[2][2], 0},
             {0, 0, 0, 1}}};
}

Vec3 TakeOffset(Mat4& matrix) {
    const Vec3 offset = mtx_Translation(matrix);
    mtx_SetTranslation(matrix, {});
    return offset;
}

// What is left of a pose when its rotations stand in the matrices.
struct LoosePose {
    int bones;
    // Zero beyond the pose's bones, which the builders rely on when a model has more parts than
    // the pose.
    std::array<Vec3, kMaxBones> offsets;
};

LoosePose PoseParts(const AnimLayer& layer, BoneMatrices& out) {
    LoosePose pose = {anim_PoseInModelAxes(layer, out), {}};
    // Leaves pure rotations in the matrices, so that a child does not take up its parent's offset
    // before the parent is placed.
    for (int bone = 0; bone < pose.bones; ++bone) pose.offsets[bone] = TakeOffset(out[bone]);
    return pose;
}

int PartsWithMatrix(size_t count) { return static_cast<int>(std::min<size_t>(count, kMaxBones)); }

}  // namespace

int bone_EvaluatePose(const BonePlayer& player, BoneMatrices& out) {
    const BoneFile& skeleton = player.skeleton ? *player.skeleton : *player.current.file;
    int played = player.current.file->BoneCount();
    // Both tracks must have keys for a bone, as the keys are indexed without a test. With a
    // skeleton of 19 bones and an incoming file of 15, the last four stay at the identity during
    // the blend.
    if (player.IsBlending()) played = std::min(played, player.incoming.file->BoneCount());

    for (int bone = 0; bone < skeleton.BoneCount(); ++bone) {
        Mat4& matrix = out[bone];
        matrix = kMat4Identity;
        if (bone >= played) continue;
        matrix = Transposed(math_QuatToMat3(BlendedRotation(player, bone)));
        if (skeleton.has_references) matrix = math_MatMulF(math_Mat4FromMat3(skeleton.rows[bone].reference), matrix);
        // The skeleton's flag decides, not that of the file that plays.
        if (skeleton.flags.Has(TrackFlag::kHasPositions)) mtx_SetTranslation(matrix, BlendedPosition(player, bone));
    }
    return skeleton.BoneCount();
}

Mat4 bone_ToModelAxes(const Mat4& bone) {
    const auto& p = bone.m;
    // Transposes the rotation back and mirrors the x axis: terms with one x index change sign, the
    // one with two keeps it. An offset of (1, 2, 3) becomes (-1, 2, 3).
    return {{{p[0][0], -p[1][0], -p[2][0], 0},
             {-p[0][1], p[1][1], p[2][1], 0},
             {-p[0][2], p[1][2], p[2][2], 0},
             {-p[3][0], p[3][1], p[3][2], 1}}};
}

int anim_PoseInModelAxes(const AnimLayer& layer, BoneMatrices& out) {
    const int evaluated = bone_EvaluatePose(layer.player, out);
    const int bones = layer.file->BoneCount();
    // The count is that of the file that plays. Bones it has beyond the skeleton's become the
    // identity; matrices past the count are left in the file's axes and are not part of the
    // answer.
    for (int bone = 0; bone < bones; ++bone) out[bone] = bone < evaluated ? bone_ToModelAxes(out[bone]) : kMat4Identity;
    return bones;
}

void bone_TurnAboutPivot(Mat4& matrix, Vec3 pivot, Vec3 place) {
    // Picks the translation that brings the pivot to the place, whatever stood there before. If
    // the rotation takes (1, 0, 0) to (-1, 0, 0) and the place is (5, 0, 0), it is (6, 0, 0).
    mtx_SetTranslation(matrix, place - mtx_RotateVector(matrix, pivot));
}

int anim_BuildBoneMatrices(BoneMatrices& out, const AnimLayer& layer, const GpmRModel& mesh) {
    const LoosePose pose = PoseParts(layer, out);
    const int parts = PartsWithMatrix(mesh.sub_objects.size());
    // Parts without a bone turn with the first one. This has to happen before the loop below gives
    // that one its translation.
    for (int part = pose.bones; part < parts; ++part) out[part] = out[0];

    for (int part = 0; part < parts; ++part) {
        const GpmSubObject& sub = mesh.sub_objects[part];
        // A parent out of range counts as part 0. When part 0 is its own parent the pivot cancels
        // out, and its translation is just its offset.
        const Vec3 carried = mtx_TransformPoint(out[sub.parent < parts ? sub.parent : 0], sub.pivot);
        bone_TurnAboutPivot(out[part], sub.pivot, carried + pose.offsets[part]);
    }
    return pose.bones;
}

// Unlike a mesh's parts these turn about their parent's pivot, and the first one does not move.
int anim_BuildBoneMatrices2(BoneMatrices& out, const AnimLayer& layer, const GpmModel& model) {
    const LoosePose pose = PoseParts(layer, out);
    const std::span<const GpmCObject> nodes =
        model.collision.objects.first(PartsWithMatrix(model.collision.objects.size()));
    const int count = static_cast<int>(nodes.size());
    // Here a node without a bone does not turn by itself, and its parent merely carries it.
    for (int node = pose.bones; node < count; ++node) out[node] = kMat4Identity;

    for (int node = 0; node < count; ++node) {
        const int parent = nodes[node].parent < count ? nodes[node].parent : 0;
        // The parent's matrix carries the node's own pivot, and the line below puts the parent's
        // pivot on that spot. Both are converted to the matrices' axes first.
        const Vec3 carried = mtx_TransformPoint(out[parent], math_VecToD3D(nodes[node].pivot)) + pose.offsets[node];
        bone_TurnAboutPivot(out[node], math_VecToD3D(nodes[parent].pivot), node == 0 ? Vec3{} : carried);
    }
    return pose.bones;
}

int anim_BonesToWorld(const AnimLayer& layer, BoneMatrices& out, const Mat4& world, const GpmRModel& mesh) {
    const int bones = anim_BuildBoneMatrices(out, layer, mesh);
    const int parts = PartsWithMatrix(mesh.sub_objects.size());
    // The world matrix stands on the left and so applies last. Parts beyond the bones get it
    // alone, in place of what the builder gave them.
    for (int part = 0; part < parts; ++part) out[part] = part < bones ? math_MatMulF(world, out[part]) : world;
    // The number of parts in the world, where the builders answer the number of bones.
    return parts;
}
