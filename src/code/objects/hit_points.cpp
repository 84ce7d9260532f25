// code/objects/hit_points.cpp
#include "code/objects/hit_points.h"

#include <algorithm>

#include "code/classes/structures.h"
#include "code/items/itemdef.h"
#include "code/objects/reactions.h"
#include "effects/scars.h"
#include "netgame/net_game.h"
#include "session/game_record.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kEasy = -1, kHard = 1;

constexpr int32_t kFirstPoseByPart = 180, kFirstPoseByDirection = 176;
constexpr int32_t kFirstPlainPose = 173, kSecondPlainPose = 174, kThirdPlainPose = 175;
constexpr int kDirections = 4;

// By hit part: which set of four poses shows it.
constexpr std::array<uint8_t, 32> kPoseSets = {0, 1,  1,  1, 1, 3, 4, 9, 10, 5, 6, 11, 12, 2, 2, 8,
                                               7, 13, 14, 7, 7, 7, 8, 8, 8,  7, 7, 8,  8,  1, 1, 1};

}  // namespace

int16_t dcb_GetMaxHitPoints(const DCB& object) {
    if (!object.def) return 0;
    const int16_t points = object.def->hit_points;
    if (NetGame.networked || !player_IsLocal(object)) return points;
    if (GameRecord.difficulty == kEasy) return static_cast<int16_t>(std::clamp(2 * points, INT16_MIN, INT16_MAX));
    return GameRecord.difficulty == kHard ? static_cast<int16_t>(points / 2) : points;
}

void dcb_HealToMax(DCB& object) { object.hit_points = std::max(object.hit_points, dcb_GetMaxHitPoints(object)); }

void dcb_ResetHitPoints(DCB& object) { object.hit_points = dcb_GetMaxHitPoints(object); }

void dcb_MarkDestroyed(DCB& object, FlagSet<DcbFlag> flags) {
    scar_RemoveObject(object);
    dcb_StopEffectEmitters(object);
    const bool changes_shape = flags.Has(DcbFlag::kHusk) && !object.flags.Has(DcbFlag::kHusk);
    object.flags.Set(flags);
    if (changes_shape) worldobj_RepaintGround(object);
    if (object.death_tick == 0) object.death_tick = static_cast<int32_t>(gameTick);
}

int32_t dcb_DeathPoseId(int hit_part, int direction, DeathKind kind) {
    if (hit_part < 0 || hit_part >= std::ssize(kPoseSets)) hit_part = 0;
    if (direction < 0 || direction >= kDirections) direction = 0;
    switch (kind) {
        case DeathKind::kByPart: return kFirstPoseByPart + kDirections * kPoseSets[hit_part] + direction;
        case DeathKind::kByDirection: return kFirstPoseByDirection + direction;
        case DeathKind::kFirstPlain: return kFirstPlainPose;
        case DeathKind::kThirdPlain: return kThirdPlainPose;
        default: return kSecondPlainPose;
    }
}
