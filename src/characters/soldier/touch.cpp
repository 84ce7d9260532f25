// characters/soldier/touch.cpp
//
// What a contact does besides pushing: flags are taken and brought home, hazards hurt, doors open, vehicles run over.
#include <utility>

#include "audio/positional.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "characters/soldier/steps.h"
#include "code/classes/anim_states.h"
#include "code/objects/carrying.h"
#include "mission/placement_rec.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "server/players.h"
#include "server/players/spawn_points.h"
#include "server/rules/scoring.h"
#include "session/session.h"

namespace {

using enum DcbFlag;

// Flags and bases

constexpr int32_t kTeam1Flag = 4091, kTeam2Flag = 4093, kNeutralFlag = 4095;

struct Base {
    int32_t type_id;
    int8_t team;
    int32_t enemy_flag;  // that it takes besides the neutral one
};
constexpr Base kBases[] = {
    {4098, 1, kTeam2Flag}, {4100, 2, kTeam1Flag}, {4102, 4, kNeutralFlag}, {4103, 3, kNeutralFlag}};

void TouchFlag(DCB& flag, PersonDcb& soldier) {
    if (flag.holder) return;  // those who were near when it was taken still meet it for some ticks
    const int32_t type_id = flag.def->type_id;
    if (type_id != kNeutralFlag && soldier.team == (type_id == kTeam1Flag ? 1 : 2))
        return server_SaveFlag(soldier, flag);
    if (!soldier.flags.Has(kPlayer) || soldier.carried) return;

    dcb_TryPickUp(flag, soldier);
    if (soldier.carried == &flag) server_ScoreEvent10(soldier);
}

void TouchBase(const Base& base, PersonDcb& soldier) {
    if (!soldier.flags.Has(kPlayer) || !soldier.carried) return;
    const bool everybodys = base.team == 1 && NetGame.game_type == GameType::kDeathmatchVariant;
    const int32_t brought = soldier.carried->def->type_id;
    if ((soldier.team == base.team || everybodys) && (brought == base.enemy_flag || brought == kNeutralFlag)) {
        server_ReturnCarriedObject(soldier);
    }
}

// Volumes

constexpr uint8_t kHelicopterUnit = 3;
constexpr int32_t kHalfRotorSpeed = 0xCCCCCC0 / 2;
constexpr int32_t kImpactSoundTicks = 31;

struct Hazard {
    Contact volume;
    int16_t damage;  // in each tick
};
constexpr Hazard kHazards[] = {{Contact::kLightHazard, 1}, {Contact::kMediumHazard, 6}, {Contact::kHeavyHazard, 50}};

void SoundImpact(const DCB& object, int slot, const PersonDcb& soldier) {
    if (sfx_MarkRecent(&soldier, kImpactSoundTicks))
        sfx_Play3DFar(soldier.loc.pos, sfx_ProfileSound(object, slot), &object);
}

bool CapturesCount() {
    constexpr uint32_t kCaptureGames = 0x30;  // both "advance and secure" and co-operative games
    return !Server.mission_ended && Server.start_delay <= 0 && static_cast<uint32_t>(NetGame.game_type) & kCaptureGames;
}

void FeelHazards(DCB& object, PersonDcb& soldier, FlagSet<Contact> volumes) {
    // A helicopter's hazards are its rotors.
    if (object.def->unit_type == kHelicopterUnit) {
        const VehicleDcb* helicopter = AsVehicle(&object);
        if (!helicopter || helicopter->rotor_speed <= kHalfRotorSpeed) return;
        const bool struck = volumes.HasAny({Contact::kLightHazard, Contact::kMediumHazard, Contact::kHeavyHazard});
        if (struck && !soldier_IsDead(soldier)) SoundImpact(object, SoundSlotNamed("rotor_impact"), soldier);
    }
    if (!NetGame.is_host || soldier.flags.Has(kIndestructible)) return;

    for (const Hazard& hazard : kHazards) {
        if (!volumes.Has(hazard.volume) || soldier.hit_points <= 0) continue;
        soldier.hit_points -= hazard.damage;
        soldier.killer = &soldier;
    }
    if (volumes.Has(Contact::kCaptureArea) && object.def->attrib.Has(ItemAttrib::kChangeTeam) &&
        !soldier_IsDead(soldier) && CapturesCount()) {
        psp_OnEnterArea(object, soldier);
    }
}

constexpr uint32_t kSameTouch = 70;  // ticks: who stands still is looked at once a second

// Who has opened a door may lean on it still, and would shut it before his own face.
void TouchDoors(DCB& object) {
    for (int door = 0; AnimState* slot = animstate_OfDoor(object, door); ++door) {
        uint32_t& touched_doors = AsVehicle(&object)->door_touch_bits;
        if (!(touched_doors & PartBit(door))) continue;
        const bool still_touched = gameTick - std::exchange(slot->touched, gameTick) < kSameTouch;
        if (still_touched && slot->state == PartState::kOpen) touched_doors &= ~PartBit(door);
    }
    if (object.ai_fn) object.ai_fn(object, ThinkEvent::kTouched, {});
}

// Vehicles

constexpr int32_t kAudibleBump = 1016, kDeadlyBump = 10160;

bool MayBeRunOver(const DCB& vehicle, const PersonDcb& soldier) {
    const bool hostile = vehicle.team != soldier.team || placement_Has(vehicle, PlacementFlag::kHostileToAll) ||
                         placement_Has(soldier, PlacementFlag::kHostileToAll);
    if (!NetGame.is_host || !hostile || soldier.flags.Has(kIndestructible)) return false;
    if (!soldier.flags.Has(kPlayer)) return true;
    const SrvPlayer* player = server_FindPlayerByObject(soldier);
    return soldier.no_damage == 0 && !(player && gameTick < player->protected_until);
}

void RunOver(DCB& vehicle, FixVec3 motion, PersonDcb& soldier) {
    // He falls towards it, on purpose.
    const auto side = static_cast<uint32_t>(soldier_BodyYaw(soldier) - math_Bearing(motion) + 0x1FFFFFFF) >> 30;
    soldier.death_action = kAnimDeathGrenade + static_cast<int32_t>(side);
    soldier.killer = vehicle.holder;
    soldier.hit_points = 0;
    server_ScoreTeamEvent(soldier, vehicle.holder);
}

}  // namespace

void soldier_TouchObject(DCB& object, PersonDcb& soldier) {
    if (!NetGame.is_host || !soldier.control_bits.Has(Control::kMoving) || soldier_IsDead(soldier)) return;
    if (soldier.carried && !soldier.carried->def) soldier.carried = nullptr;

    const int32_t type_id = object.def->type_id;
    if (object.def->attrib.Has(ItemAttrib::kTakeable)) {
        if (soldier.flags.Has(kPlayer) && !soldier.carried) dcb_TryPickUp(object, soldier);
    } else if (dcb_IsGameFlag(object)) {
        TouchFlag(object, soldier);
    } else if (const Base* base = std::ranges::find(kBases, type_id, &Base::type_id); base != std::end(kBases)) {
        TouchBase(*base, soldier);
    }
}

void soldier_TouchVolumes(DCB& object, PersonDcb& soldier, FlagSet<Contact> volumes) {
    FeelHazards(object, soldier, volumes);
    if (volumes.Has(Contact::kArmoury)) soldier.flags.Set(kInArmoury);
    if (volumes.Has(Contact::kVehicleBay)) soldier.flags.Set(kInVehicleBay);
    if (volumes.Has(Contact::kServiceFace)) soldier.flags2.Set(DcbFlag2::kOnServiceFace);
    if (volumes.Has(Contact::kDoorTrigger)) TouchDoors(object);
}

void soldier_MeetVehicle(DCB& vehicle, PersonDcb& soldier) {
    if (!dcb_IsVehicle(vehicle) || &vehicle == soldier.parent || vehicle.flags.Has(kDead)) return;
    if (soldier_IsDead(soldier) || soldier.hit_points <= 0) return;

    // Neither does he hurt himself by running into one that stands, nor by running along with one.
    const FixVec3 motion = vehicle.loc.pos - vehicle.prev_loc.pos;
    const FixVec3 own = soldier.loc.pos - soldier.prev_loc.pos;
    const int32_t bump = std::min(math_Length(motion), math_Length(motion - own));
    if (bump > kAudibleBump) SoundImpact(vehicle, SoundSlotNamed("sound_impactorganic"), soldier);
    if (bump > kDeadlyBump && MayBeRunOver(vehicle, soldier)) RunOver(vehicle, motion, soldier);
}
