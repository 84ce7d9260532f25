// code/classes/movers.cpp
#include "code/classes/movers.h"

#include <utility>

#include "audio/positional.h"
#include "audio/sound_system.h"
#include "characters/ground.h"
#include "code/classes/day_phase.h"
#include "code/dcb_pool.h"
#include "code/draw/object_draw.h"
#include "code/items/itemdef.h"
#include "code/objects/explosions.h"
#include "code/objects/frames.h"
#include "code/objects/wreck_stages.h"
#include "core/math/geometry.h"
#include "netgame/net_game.h"
#include "render/models/gpm_model.h"
#include "server/objects.h"

namespace {

constexpr int32_t kFirstFallSpeed = kFixOne / 4;
constexpr int32_t kCrossFadeWindow = 5460;

// In `destroy_state`.
constexpr uint8_t kDestructionSent = 0x20, kBlastDone = 0x80;

constexpr int32_t kLiftStep = kFixOne / 64, kLiftRise = 8 * kFixOne;
constexpr int32_t kSinking = -1, kAtRest = 0, kRising = 1;  // in `lift_state`

bool HasPhysics(const DCB& object) { return object.def && object.def->physics.physics != 0; }

// The loop must outlast the wait until the object's next update, which is the longer the less it does.
uint16_t LoopLifetime(ItemType type) {
    constexpr ItemType kUnnamedType{7};
    if (type == ItemType::kDecoration || type == ItemType::kBuilding || type == ItemType::kObject) return 31;
    return type == ItemType::kMarker ? 72 : type == kUnnamedType ? 62 : 10;
}

FixVec3 SoundSource(DCB& object) {
    const GpmUserpoint* point = dcb_Userpoint(dcb_Model(object), object.def->sound_point);
    return point ? math_TransformPoint(dcb_CurrentMatrix(object), point->position)
                 : object.loc.pos + object.sphere_centre;
}

void SoundWhileWhole(DCB& object) {
    if (sfx_SoundOn && !object.flags.HasAny({DcbFlag::kDead, DcbFlag::kHusk})) move_Ambient(object);
}

// True the first time.
bool TakeStep(DCB& object, uint8_t step) {
    const bool is_new = !(object.destroy_state & step);
    object.destroy_state |= step;
    return is_new;
}

bool HasRider(const DCB& platform) {
    const auto rides = [&](const DCB& object) {
        return object.parent == &platform && !object.flags.HasAny({DcbFlag::kHidden, DcbFlag::kDead});
    };
    for (const PersonDcb& soldier : dcb_People()) {
        if (rides(soldier)) return true;
    }
    for (const VehicleDcb& vehicle : dcb_Vehicles()) {
        if (dcb_IsVehicle(vehicle) && rides(vehicle)) return true;
    }
    return false;
}

}  // namespace

bool dcb_FollowLink(DCB& object) {
    if (HasPhysics(object)) return false;
    object.prev_loc = object.loc;
    const DCB* link = object.parent;
    if (!link || link->loc == link->prev_loc) return false;

    dcb_CarryAlong(*link, object);
    dcb_UpdateWorldMatrix(object);
    return true;
}

void move_FollowLink(DCB& object) {
    if (!object.parent) object.move_fn = item_FallStep;  // what it lay on is gone
    dcb_FollowLink(object);
}

void move_Generic(DCB& object) {
    if (HasPhysics(object)) return;
    dcb_FollowLink(object);
    if (object.parent && object.parent->flags.Has(DcbFlag::kDead)) {
        object.parent = nullptr;
        object.bounces = 1;
        object.vel.z = -kFirstFallSpeed;
        object.move_fn = item_FallStep;
    }
    SoundWhileWhole(object);
}

void move_Ambient(DCB& object) {
    if (!object.def) return;
    const auto& loops = object.def->sounds.loops;
    const DayPhase now = worldobj_TimeOfDayPhase(object, kCrossFadeWindow);
    const SoundSet* sound = loops[now.phase].set;
    if (!sound) return;

    const int neighbour = (now.phase - now.direction + kDayPhases) % kDayPhases;
    const int32_t share = loops[neighbour].set == sound ? kPhaseFullyIn : now.fade;
    sfx_PlayAttachedEx(object, sound,
                       {.position = SoundSource(object),
                        .key = static_cast<uint8_t>(now.phase),
                        .lifetime = LoopLifetime(object.def->type),
                        .volume = static_cast<uint16_t>(math_MulFixRound(share, UINT16_MAX))});
}

void move_StagedDestruction(DCB& object) {
    if (!object.def || HasPhysics(object)) return;
    if (object.flags.Has(DcbFlag::kHusk)) {
        if (NetGame.IsNetworkHost() && TakeStep(object, kDestructionSent)) server_SendPlayerState(object, kWholeObject);
        const bool has_fallen_in = !object.graphicx || wreck_FallTimes(object).Progress() >= 1;
        const bool blows_up = NetGame.is_host && object.def->type == ItemType::kBuilding;
        if (has_fallen_in && blows_up && TakeStep(object, kBlastDone)) dcb_BlowUp(object);
    }
    SoundWhileWhole(object);
}

void move_Door(DCB& object) {
    GpmModel* model = object.def ? object.def->graphic : nullptr;
    if (!model) return;
    model->draw_routines.fill(objdraw_DrawDoor);
    model->pose_routine = model->hull_pose_routine = objdraw_PoseDoor;
}

void move_Lift(DCB& platform) {
    platform.prev_loc = platform.loc;
    platform.vel.z = platform.lift_state * kLiftStep;
    platform.lift_height += platform.vel.z;
    platform.loc.pos.z += platform.vel.z;
    if (platform.vel.z != 0) dcb_UpdateWorldMatrix(platform);

    if (HasRider(platform)) {
        platform.lift_state = platform.lift_height < kLiftRise ? kRising : kAtRest;
    } else {
        platform.lift_state = platform.lift_height > 0 ? kSinking : kAtRest;
    }
    const bool was_moving = std::exchange(platform.lift_prev, platform.lift_state) != kAtRest;
    if (!platform.def) return;

    const ItemSounds& sounds = platform.def->sounds;
    if (platform.lift_state != kAtRest) return sfx_PlayAttached(platform, sounds.loops[0].set);
    if (was_moving) sfx_Play3DFar(platform.loc.pos, sounds.door_open.set, &platform);
}
