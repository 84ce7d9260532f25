// code/objects/reactions.cpp
#include "code/objects/reactions.h"

#include <bit>
#include <utility>

#include "ai/ai_record.h"
#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "code/items/itemdef.h"
#include "code/objects/frames.h"
#include "core/math/math.h"
#include "effects/effect_instance.h"
#include "render/models/gpm_model.h"
#include "session/session.h"
#include "vehicles/recoil.h"

namespace {

constexpr int32_t kLightRound = 80 * kFixOne;  // 20,000 grains
constexpr int32_t kPushMagnitude = 17;

constexpr int kEffectPoints = 16;  // as many as ItemEffect::points has bits

}  // namespace

void dcb_ApplyVehicleImpact(FixVec3 point, DCB& vehicle, FixVec3 direction, int32_t mass) {
    VehicleDcb* record = AsVehicle(&vehicle);
    if (!record || !dcb_IsVehicle(vehicle) || mass <= kLightRound || !vehicle.ai || !vehicle.ai->def) return;
    if (vehicle.ai->def->type != AiType::kHelo && vehicle.ai->def->type != AiType::kGround) return;
    vehicle.flags.Set(DcbFlag::kKeptAwake);
    record->active_tick = static_cast<int32_t>(gameTick);
    aiveh_ApplyHitImpulse(vehicle, kPushMagnitude, direction, point);
}

void dcb_PartHitSound(int part, DCB& object, FixVec3 position) {
    if (part == 0 || (object.hit_parts & PartBit(part)) || !object.def) return;
    // A model without a pose has no parts that could break.
    if (object.graphic && object.graphic->pose_routine)
        sfx_Play3DFull(&object, sfx_NamedSound("GLASS_SMASH"), position);
}

EffectInstance* dcb_SpawnEffectAtPoint(DCB& object, int32_t effect, const GpmUserpoint* point) {
    if (!point) return ptl_SpawnEffectAt(object.loc.pos, effect, &object);
    const FixMatrix matrix = dcb_CurrentMatrix(object);
    return ptl_SpawnEffectAt(math_TransformPoint(matrix, point->position), effect, &object,
                             mtx_TransformFixed(matrix, point->direction));
}

int dcb_FirstEffectPoint(const DCB& object) {
    const int number = object.def ? std::countr_zero(object.def->effects.fx.points) + 1 : 0;
    return number <= kEffectPoints && dcb_Userpoint(object.graphic, number) ? number : 0;
}

void dcb_StopEffectEmitters(const DCB& object) {
    if (object.def && object.def->effects.fx.effect != 0) ptl_StopObjectEffect(object, object.def->effects.fx.effect);
}

void dcb_StartEffectEmitters(DCB& object) {
    ptl_InstanceStopChecked(std::exchange(object.effect, nullptr));
    dcb_StopEffectEmitters(object);
    if (!object.def || object.def->effects.fx.effect == 0) return;

    const ItemEffect& idle = object.def->effects.fx;
    bool has_point = false;
    for (int index = 0; index < kEffectPoints; ++index) {
        const GpmUserpoint* point = dcb_Userpoint(object.def->graphic, index + 1);
        if (!point || !(idle.points >> index & 1)) continue;
        object.effect = dcb_SpawnEffectAtPoint(object, idle.effect, point);
        has_point = true;
    }
    if (!has_point) object.effect = dcb_SpawnEffectAtPoint(object, idle.effect, nullptr);
}
