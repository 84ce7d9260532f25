// characters/computer/attention.cpp
//
// What a soldier does with his eyes while he does not aim. On watch he turns his back to walls and friends; every four
// seconds he picks somebody to look at, and may so come upon a body or an enemy.
#include "ai/ai_record.h"
#include "characters/computer/decision.h"
#include "characters/face.h"
#include "code/dcb_pool.h"
#include "mission/events/relations.h"
#include "mission/script/voice.h"
#include "session/game_flags.h"
#include "weapons/line_of_sight.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kKneeHigh = 0x4000;
constexpr int32_t kAlmostHalfTurn = 0x7FFFFF80;  // which still has a sign
constexpr int32_t kSquadRadius = math_Metres(3), kSameFloor = math_Metres(1.5);
constexpr int32_t kFreeView = math_Metres(3), kWallWithin = math_Metres(2);
constexpr int kWallProbes[] = {90, -90, 180, 45, -45, 135, -135};  // degrees

constexpr int32_t kNoticesWithin = math_Metres(20), kLooksWithin = math_Metres(25), kFaceToFace = math_Metres(2);
constexpr int32_t kNoticesAside = 0x31C71C40, kLooksAside = 0x35555520, kLooksUp = 0x15555540;  // 70, 75, 30 degrees
constexpr int32_t kEyeContact = math_Degrees(25);
constexpr int32_t kAlarmOfABody = 25, kAlarmOfAStranger = 10;

// Interest in somebody: a point for each metre that he is nearer than the limit, and these.
constexpr int kForTheListener = 8, kForThePlayer = 2, kForEyeContact = 4, kForAnAlarm = 4;
constexpr int kBoredom = 12, kLeastInterest = 4;

constexpr std::optional<FaceState> kGrimaces[] = {{}, FaceState::kDisgust, FaceState::kSurprise, FaceState::kFear};

struct LookingForm {
    int32_t plain, looking;
};
constexpr LookingForm kLookingForms[] = {
    {kAnimGuard, kAnimGuardLook}, {kAnimIdle, kAnimIdleLook}, {kAnimIdle2, kAnimIdle2Look}};

// The watch direction

struct MeanDirection {
    int32_t yaw = 0;
    int32_t count = 0;

    void Add(int32_t turn) { yaw += turn / ++count; }  // `turn` leads from the mean so far to the new direction
};

bool StandsBeside(const PersonDcb& soldier, const PersonDcb& other) {
    const FixVec3 apart = soldier.loc.pos - other.loc.pos;
    if (!math_WithinBox(apart, kSquadRadius) || math_Abs(apart.z) > kSameFloor) return false;
    return &other != &soldier && other.team == soldier.team && !soldier_IsDead(other) &&
           !other.flags.Has(DcbFlag::kHidden) && math_FlatLength(apart) < kSquadRadius &&
           los_CheckPair({soldier.loc.pos, &soldier}, {other.loc.pos, &other}, kKneeHigh);
}

bool IsWatch(int32_t action) { return action == kAnimCoverIdle || action == kAnimIdle2 || action == kAnimIdle2Look; }

// Who still rises from his knees would take the ground before him for a wall, and turn his back on his enemy.
bool IsOnWatch(const PersonDcb& soldier) {
    const AnimLayer& body = *soldier.anim_main;
    return IsWatch(soldier.anim_request) && IsWatch(body.action) && !body.player.IsBlending();
}

bool SeesAlong(const PersonDcb& soldier, int32_t yaw, int32_t reach, int32_t drop) {
    const FixVec3 end = soldier.loc.pos + math_AlongYaw(yaw, reach) + FixVec3{0, 0, kKneeHigh};
    return los_CheckPair({soldier.loc.pos, &soldier}, {end, &soldier}, drop);
}

// Noticing

bool Faces(const DCB& other, const DCB& soldier) {
    return math_AngleBetween(other.loc.yaw, math_Bearing(soldier.loc.pos - other.loc.pos)) < kEyeContact;
}

bool MayBeNoticed(const PersonDcb& soldier, const DCB& other) {
    if (&other == &soldier || &other == soldier.look_last2 || other.flags.Has(DcbFlag::kHidden)) return false;
    return !player_IsLocal(other) || !game_Flags.Has(GameFlag::kUnnoticedPlayer);
}

int Curiosity(const Decision& decision, const DCB& other, int32_t distance) {
    const PersonDcb& soldier = decision.soldier;
    const bool listens =
        wac_Speaker() == &soldier && other.team == soldier.team && other.team != kNoTeam && soldier.alert_count == 0;
    const int whim = static_cast<int>((decision.tick.beat / 256 + static_cast<uint32_t>(soldier.ssn - other.ssn)) % 8);
    return whim - kBoredom + (&other == soldier.look_last ? -kBoredom : 0) + (listens ? kForTheListener : 0) +
           (player_IsLocal(other) ? kForThePlayer : 0) +  // of several only the host's own, on purpose
           (distance < kFaceToFace && Faces(other, soldier) ? kForEyeContact : 0);
}

// Whether the sight disturbs his calm.
bool TakeAlarm(Decision& decision, DCB& other) {
    PersonDcb& soldier = decision.soldier;
    if (soldier.alert_count != 0) return false;
    if (soldier_IsDead(other)) {
        soldier.alert_count = kAlarmOfABody;
        return true;
    }
    if (other.team == soldier.team || other.team == kNoTeam || soldier.team == kNoTeam) return false;
    if (!decision.record.flags.Has(PlacementFlag::kBlind)) {
        soldier.aim_point = other.loc.pos;
        soldier.target_obj = &other;
        soldier.alert_count = kAlarmOfAStranger;
    }
    return true;
}

DCB* MostInterestingPerson(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    const int32_t reach = std::min(kNoticesWithin, decision.record.sight_range);
    const FixVec3 eye = soldier_Eye(soldier);
    DCB* chosen = nullptr;
    int best = kLeastInterest - 1;
    for (DCB& other : dcb_People()) {
        const FixVec3 line = soldier_Eye(other) - eye;
        if (!math_WithinSphere(line, reach) || !MayBeNoticed(soldier, other)) continue;
        if (!los_CheckPair({eye, &soldier}, {eye + line, &other}, 0)) continue;  // over crates, on purpose

        const int32_t distance = math_Length(line);
        int interest = (reach - distance) / kFixOne + Curiosity(decision, other, distance);
        if (TakeAlarm(decision, other)) interest += kForAnAlarm;  // behind his back too, on purpose
        if (interest <= best || math_AngleBetween(math_Bearing(line), soldier_BodyYaw(soldier)) > kNoticesAside)
            continue;
        best = interest;
        chosen = &other;
    }
    return chosen;
}

// Looking

bool MayTurnHisHead(const Decision& decision) {
    const PersonDcb& soldier = decision.soldier;
    const DCB* vehicle = soldier_Steers(soldier) ? soldier.controlled : nullptr;
    if (vehicle && vehicle->ai && vehicle->ai->want_speed != 0) return false;
    if (soldier.anim_request == kAnimGuard && soldier.controlled) return true;

    const LookingForm* form = std::ranges::find(kLookingForms, soldier.anim_request, &LookingForm::plain);
    return form == std::end(kLookingForms) || decision.Knows(form->looking);
}

// His gaze wanders over the other's face.
FixVec3 Gaze(uint32_t beat) {
    const auto sideways = static_cast<int32_t>(beat & 0xC0) * 8, upwards = static_cast<int32_t>(beat & 0x180) * 4;
    return {sideways - 0x400, sideways - 0x200, upwards - 0x400};
}

void LookAt(Decision& decision, const DCB& other) {
    PersonDcb& soldier = decision.soldier;
    const FixVec3 line = soldier_Eye(other) + Gaze(decision.tick.beat) - soldier_Eye(soldier);
    const int32_t distance = math_Length(line), yaw = math_Bearing(line);
    if (distance >= kLooksWithin || math_AngleBetween(yaw, soldier_BodyYaw(soldier)) >= kLooksAside) {
        soldier.look_target = nullptr;
        return;
    }
    soldier.aim_yaw = yaw;
    soldier.target_pitch = std::clamp(math_Elevation(line), -kLooksUp, kLooksUp);
    soldier.fast_turn = false;

    const std::optional<FaceState> grimace = kGrimaces[decision.tick.beat / 128 % 4];
    if (grimace && distance < kFaceToFace && Faces(other, soldier)) face_SetAnimState(soldier.face_id, *grimace);

    for (const LookingForm& form : kLookingForms) {
        if (!decision.Knows(form.looking)) continue;
        if (soldier.anim_request == form.plain) soldier.anim_request = form.looking;
        if (soldier.anim_queued == form.plain) soldier.anim_queued = form.looking;
    }
}

}  // namespace

void trooper_ChooseWatchDirection(PersonDcb& soldier) {
    if (!IsOnWatch(soldier)) return;
    if (soldier.def->attrib.Has(ItemAttrib::kLandable) || soldier.flags.Has(DcbFlag::kNoWatchDirection)) return;

    MeanDirection watch = {.yaw = soldier.heading};  // which counts only while nobody stands beside him
    if (!soldier.def->attrib.Has(ItemAttrib::kNoWeapon)) {
        soldier.bumped = kWayFree;
        for (const PersonDcb& other : dcb_People()) {
            if (StandsBeside(soldier, other)) watch.Add(math_Bearing(soldier.loc.pos - other.loc.pos) - watch.yaw);
        }
    }

    if (const int32_t ahead = watch.yaw; !SeesAlong(soldier, ahead, kFreeView, 2 * kKneeHigh)) {
        watch.Add(kAlmostHalfTurn);
        for (const int degrees : kWallProbes) {
            const int32_t yaw = ahead + math_Degrees(degrees);
            if (!SeesAlong(soldier, yaw, kWallWithin, kKneeHigh)) watch.Add(yaw - watch.yaw + kAlmostHalfTurn);
        }
    }
    if (watch.count != 0) soldier.heading = watch.yaw;
}

void trooper_NoticePeople(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (!decision.tick.Every(wac_Speaker() == &soldier ? 32 : 256)) return;
    soldier.look_target = MostInterestingPerson(decision);
    soldier.look_last2 = std::exchange(soldier.look_last, soldier.look_target);
    if (soldier.look_target) event_NoteSpotting(soldier, *soldier.look_target);
}

void trooper_LookAround(Decision& decision) {
    PersonDcb& soldier = decision.soldier;
    if (decision.has_aimed) return;
    soldier.aim_yaw = soldier_BodyYaw(soldier);
    soldier.target_pitch = soldier_BodyPitch(soldier);
    if (soldier.look_target && MayTurnHisHead(decision)) LookAt(decision, *soldier.look_target);
}
