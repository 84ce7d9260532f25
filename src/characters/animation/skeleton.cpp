// characters/animation/skeleton.cpp
#include "characters/animation/skeleton.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "audio/channels.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/weapons/mounted_weapon.h"
#include "core/math/math.h"
#include "core/math/math_float.h"
#include "render/models/gpm_model.h"
#include "weapons/local_player.h"
#include "weapons/soldier_aim.h"

namespace {

// The orientations that the parts follow. Between hips and hands the body twists over from its heading to the view.
enum Segment { kBody, kWaist, kChest, kCollars, kArms, kNeck, kHead, kRightLeg, kLeftLeg, kAim, kSegmentCount };

constexpr Segment kSegmentOfPart[kBodyPartCount] = {
    kBody, kWaist,    kChest,   kCollars, kCollars, kArms, kArms, kRightLeg, kLeftLeg, kArms,
    kArms, kRightLeg, kLeftLeg, kNeck,    kHead,    kArms, kArms, kRightLeg, kLeftLeg,
};

constexpr BodyPart kUpperBody[] = {kPartRightCollar, kPartLeftCollar, kPartRightArm, kPartLeftArm,  kPartRightForearm,
                                   kPartLeftForearm, kPartNeck,       kPartHead,     kPartLeftHand, kPartRightHand};

// The script's voice lifts the local player's head by this much for each step of its level.
constexpr int32_t kNodPerVoiceStep = 0x20000;

// From a part's pivot, in the device's axes.
constexpr Vec3 kGripFromWrist = {0.05f, -0.05f, 0.051f};
constexpr Vec3 kCarriedFromWrist = {-0.12f, -0.03f, 0.03f};
constexpr Vec3 kEyesFromSkullBase = {0, 0.15f, 0.1f};

// A mounted gun's "phrase_set" says how its gunner stands at it.
constexpr int32_t kGunWithSpadeGrips = 0;
constexpr int32_t kGunWithFreeHead = 6;
constexpr bool IsGunWithFixedHead(int32_t pose) { return pose == 3 || pose == 5 || pose == 7; }

struct Angles {
    int32_t yaw, pitch, roll;

    bool operator==(const Angles&) const = default;
};
using Segments = std::array<Angles, kSegmentCount>;

// What the segments are made of.
struct Bearing {
    Angles view;  // its roll is the body's with his lean
    Angles body;
    int32_t lean, recoil, dip;

    int32_t ViewTowardsBody(int shift) const { return view.yaw + ((body.yaw - view.yaw) >> shift); }
    int32_t BodyAwayFromView(int shift) const { return body.yaw - ((view.yaw - body.yaw) >> shift); }
    int32_t HalfLean() const { return (lean >> 1) + body.roll; }
};

bool IsRiding(const DCB& soldier) {
    return soldier.controlled && soldier.controlled->def && soldier.hit_points >= 1 && soldier_IsAtControls(soldier);
}

// The gun turns about its mount, so the hands at its rear go the other way.
void StandAtGun(Segments& segments, const Bearing& b, int32_t pose) {
    if (IsGunWithFixedHead(pose)) segments[kHead] = b.body;
    if (IsGunWithFixedHead(pose) || pose == kGunWithFreeHead) return;

    const int32_t elevation = b.view.pitch - b.body.pitch;
    const int32_t kicked = b.body.pitch + (b.recoil >> 1);
    segments[kArms] = {b.BodyAwayFromView(2), kicked - (pose == kGunWithSpadeGrips ? elevation : elevation >> 1),
                       b.view.roll};
    segments[kCollars] = segments[kAim] = segments[kArms];
    segments[kNeck] = segments[kHead];
    if (pose != kGunWithSpadeGrips) segments[kChest] = {b.BodyAwayFromView(4), kicked, b.HalfLean()};
}

void TwistUpperBody(Segments& segments, const Bearing& b) {
    const int32_t weapon_pitch = b.dip + 2 * b.recoil + b.view.pitch;
    segments[kWaist] = {b.ViewTowardsBody(1), b.body.pitch + ((b.view.pitch - b.body.pitch) >> 2) + (b.recoil >> 1),
                        b.HalfLean()};
    segments[kChest] = {b.ViewTowardsBody(2), b.recoil + b.view.pitch, b.view.roll};
    segments[kCollars] = segments[kNeck] = segments[kChest];
    segments[kArms] = {b.ViewTowardsBody(2), weapon_pitch, b.view.roll};
    segments[kAim] = {b.view.yaw, weapon_pitch, b.view.roll};
}

void AimWithArms(Segments& segments, const Bearing& b, bool hands_are_busy) {
    segments[kAim] = {b.view.yaw, b.view.pitch + 2 * b.recoil, b.view.roll};
    if (!hands_are_busy) segments[kArms] = {b.ViewTowardsBody(2), (b.dip >> 2) + segments[kAim].pitch, b.view.roll};
}

Segments SegmentsOf(const DCB& soldier) {
    // The roll is in the animation.
    const bool rolls_over = soldier.anim_request == kAnimRollLeft || soldier.anim_request == kAnimRollRight;
    const int32_t roll = rolls_over ? 0 : soldier.loc.roll;
    const Bearing b = {.view = {soldier.loc.yaw, soldier.loc.pitch, soldier.lean + roll},
                       .body = {soldier.prev_loc.yaw, soldier.prev_loc.pitch, roll},
                       .lean = soldier.lean,
                       .recoil = soldier.recoil,
                       .dip = soldier.aim_dip};
    const int32_t nod = player_IsLocal(soldier) ? sfx_VoiceLevel() * kNodPerVoiceStep : 0;

    Segments segments;
    segments.fill(b.body);
    segments[kHead] = {b.view.yaw, b.view.pitch + nod, (b.lean >> 1) + (rolls_over ? 0 : soldier.head_roll)};
    segments[kRightLeg].yaw = soldier.step_yaw_a;
    segments[kLeftLeg].yaw = soldier.step_yaw_b;

    if (!IsRiding(soldier)) {
        if (anim_Flags(soldier.anim_request).Has(AnimFlag::kUpperBodyFree)) {
            TwistUpperBody(segments, b);
        } else {
            AimWithArms(segments, b, soldier.flags.Has(DcbFlag::kOnLadder));
        }
    } else if (soldier.ride_state == SeatKind::kGunner) {
        StandAtGun(segments, b, soldier.controlled->def->sounds.phrase_set);
    } else {
        segments[kNeck] = segments[kHead];
    }

    if (soldier.def && soldier.def->attrib.Has(ItemAttrib::kLandable)) std::fill_n(segments.begin(), kAim, b.body);
    return segments;
}

// Most of the segments are copies of one another.
std::array<Mat4, kSegmentCount> SegmentMatrices(FixVec3 pos, const Segments& segments) {
    std::array<Mat4, kSegmentCount> matrices;
    for (int i = 0; i < kSegmentCount; ++i) {
        const Angles& angles = segments[i];
        const auto first_alike = std::ranges::find(segments, angles) - segments.begin();
        matrices[i] = first_alike < i ? matrices[first_alike]
                                      : math_D3DMatFromPlacement({pos, angles.yaw, angles.pitch, angles.roll});
    }
    return matrices;
}

const AnimLayer* LayerOverUpperBody(const DCB& soldier) {
    if (!soldier.anim_upper || !soldier.flags.Has(DcbFlag::kPlayer) || IsRiding(soldier)) return nullptr;
    return anim_Flags(soldier.anim_request).Has(AnimFlag::kUpperBodyFree) ? soldier.anim_upper : nullptr;
}

// A computer soldier's weapon is a part of his hand, and is put aside then.
bool HasWeaponHandAtRest(const DCB& soldier) {
    if (IsRiding(soldier) && !soldier.flags.Has(DcbFlag::kPlayer)) return true;
    const PersonDcb* casualty = soldier.flags.Has(DcbFlag::kDead) ? AsPerson(&soldier) : nullptr;
    return casualty && casualty->drag_link;
}

std::span<const GpmSubObject> PartsOf(const DCB& soldier) {
    if (!soldier.graphic || !soldier.graphic->levels[0]) return {};
    const std::span<const GpmSubObject> parts = soldier.graphic->levels[0]->sub_objects;
    return parts.first(std::min<size_t>(parts.size(), kMaxBones));
}

// All that a pose follows from.
struct PoseInputs {
    std::span<const GpmSubObject> parts;
    AnimLayer main, upper;  // without a file = none
    Segments segments;
    FixVec3 pos;
    uint32_t hit_parts;
    bool weapon_hand_at_rest;

    explicit PoseInputs(const DCB& soldier)
        : parts(PartsOf(soldier)),
          main(soldier.anim_main ? *soldier.anim_main : AnimLayer()),
          segments(SegmentsOf(soldier)),
          pos(soldier.loc.pos),
          hit_parts(soldier.hit_parts),
          weapon_hand_at_rest(HasWeaponHandAtRest(soldier)) {
        if (const AnimLayer* layer = LayerOverUpperBody(soldier)) upper = *layer;
    }
    bool operator==(const PoseInputs& other) const {
        return pos == other.pos && main == other.main && upper == other.upper && segments == other.segments &&
               hit_parts == other.hit_parts && weapon_hand_at_rest == other.weapon_hand_at_rest &&
               parts.data() == other.parts.data() && parts.size() == other.parts.size();
    }
};

void LayUpperBodyOver(BoneMatrices& out, const AnimLayer& layer, int bones) {
    BoneMatrices upper;
    bones = std::min(bones, anim_PoseInModelAxes(layer, upper));
    for (const BodyPart part : kUpperBody) {
        if (part < bones) out[part] = upper[part];
    }
}

void PoseParts(BoneMatrices& out, const PoseInputs& in) {
    const std::array<Mat4, kSegmentCount> segments = SegmentMatrices(in.pos, in.segments);
    const int count = static_cast<int>(in.parts.size());
    const int bones = in.main.file ? anim_PoseInModelAxes(in.main, out) : 0;
    if (in.upper.file) LayUpperBodyOver(out, in.upper, bones);
    for (int part = 0; part < count; ++part) {
        const bool at_rest =
            part >= bones || (in.hit_parts & PartBit(part)) != 0 || (part == kPartRightHand && in.weapon_hand_at_rest);
        if (at_rest) out[part] = kMat4Identity;
        mtx_SetTranslation(out[part], {});
    }

    for (int part = 0; part < count; ++part) {
        const bool is_headgear = part == bones && bones > kPartHead;
        const Segment segment = part < kBodyPartCount ? kSegmentOfPart[part] : kBody;
        out[part] = is_headgear ? out[kPartHead] : math_MatMulF(segments[segment], out[part]);

        const auto [parent, pivot] = std::pair(in.parts[part].parent, in.parts[part].pivot);
        if (parent == part || parent >= count) continue;
        bone_TurnAboutPivot(out[part], pivot, mtx_TransformPoint(out[parent], pivot));
    }
}

// In a fight a dozen rounds ask for a soldier's pose within one tick, and each pass of a frame once more: the last one
// of every soldier is kept.
struct KeptPose {
    std::optional<PoseInputs> inputs;
    BoneMatrices bones;
};

int FillBones(BoneMatrices& out, const DCB& soldier, const PoseInputs& inputs) {
    static std::array<KeptPose, 128> kept;
    KeptPose& pose = kept[dcb_GetHandle(&soldier) % kept.size()];
    if (pose.inputs != inputs) {
        PoseParts(pose.bones, inputs);
        pose.inputs = inputs;
    }
    const size_t count = inputs.parts.size();
    std::ranges::copy_n(pose.bones.begin(), count, out.begin());
    return static_cast<int>(count);
}

// About the device's axes, each the other way round than mat4_RotationX and its kin, with sines of 10.22.
Mat4 FixedTurn(Mat4 (*rotation)(float), double radians) {
    Mat4 turn = rotation(static_cast<float>(-radians));
    for (auto& row : turn.m) {
        for (float& entry : row) entry = std::trunc(entry * kRotOne) / kRotOne;
    }
    return turn;
}

Mat4 At(Mat4 rotation, Vec3 place) {
    mtx_SetTranslation(rotation, place);
    return rotation;
}

Mat4 CarriedInHand() {
    const Mat4 tilted =
        math_MatMulF(FixedTurn(mat4_RotationX, -0.2618073618862038), FixedTurn(mat4_RotationY, 1.7453824125746917));
    return At(math_MatMulF(FixedTurn(mat4_RotationZ, -2.356266256975834), tilted), kCarriedFromWrist);
}

BodyPoints PointsOf(const BoneMatrices& bones, const DCB& soldier, std::span<const GpmSubObject> parts,
                    const Mat4& aim) {
    static const Mat4 held = anim_HeldInHand(), carried = CarriedInHand();
    const auto on_part = [&](size_t part, const Mat4& from_pivot) {
        if (part >= parts.size()) return math_D3DMatFromPlacement(soldier.loc);
        return math_MatMulF(bones[part], At(from_pivot, mtx_Translation(from_pivot) + parts[part].pivot));
    };
    BodyPoints points = {on_part(kPartRightHand, held), on_part(kPartLeftHand, carried),
                         on_part(kPartHead, mat4_Translation(kEyesFromSkullBase))};
    if (parts.size() > kPartRightHand && !anim_Flags(soldier.anim_upper_request).Has(AnimFlag::kHandTurnsItem)) {
        points.held = At(aim, mtx_Translation(points.held));
    }
    return points;
}

}  // namespace

Mat4 anim_HeldInHand() {
    return At(
        math_MatMulF(FixedTurn(mat4_RotationZ, 0.5759761961496483), FixedTurn(mat4_RotationY, -1.3613982818082597)),
        kGripFromWrist);
}

int anim_ComputeBones(BoneMatrices& out, const DCB& soldier) { return FillBones(out, soldier, PoseInputs(soldier)); }

int anim_ComputeBones(BoneMatrices& out, const DCB& soldier, BodyPoints& points) {
    const PoseInputs inputs(soldier);
    const int count = FillBones(out, soldier, inputs);
    const auto& [yaw, pitch, roll] = inputs.segments[kAim];
    points = PointsOf(out, soldier, inputs.parts, math_D3DMatFromPlacement({inputs.pos, yaw, pitch, roll}));
    return count;
}

BodyPoints anim_ComputeBodyPoints(const DCB& soldier) {
    BoneMatrices bones;
    BodyPoints points;
    anim_ComputeBones(bones, soldier, points);
    return points;
}

Placement soldier_GetAttachPlacement(DCB& soldier, int point_number) {
    if (DCB* gun = objwpn_MannedGun(soldier); gun && objwpn_IsMountedGun(*gun)) {
        return objwpn_GetMountMatrix(nullptr, *gun, nullptr).loc;
    }
    Placement place = soldier.loc;
    if (!soldier.graphic || point_number < 1 || point_number > std::ssize(soldier.graphic->userpoints)) return place;

    const GpmUserpoint& point = soldier.graphic->userpoints[point_number - 1];
    BoneMatrices bones;
    const int parts = anim_ComputeBones(bones, soldier);
    if (point.sub_object >= 0 && point.sub_object < parts) {
        place.pos = math_TransformPoint(math_MatFromD3D(bones[point.sub_object]), point.position);
    }
    return place;
}
