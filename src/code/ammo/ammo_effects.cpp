// code/ammo/ammo_effects.cpp
#include "code/ammo/ammo_effects.h"

#include <algorithm>

#include "audio/positional.h"
#include "code/dcb.h"
#include "core/math/math.h"
#include "effects/effect_instance.h"
#include "effects/object_effects.h"
#include "effects/scars.h"
#include "netgame/net_game.h"
#include "netgame/weapon_messages.h"
#include "render/lights/lights.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"

namespace {

// The step that takes it into the water still shows.
bool IsMutedByWater(const DCB* round) {
    return round && round->ammo_flags.Has(AmmoFlag::kClipWaterFx) && EnvDef.water_level != 0 &&
           std::max(round->loc.pos.z, round->prev_loc.pos.z) <= EnvDef.water_level;
}

// The light stands clear of the surface, so that it shines on it; its glow stays at the hit.
void FlashImpact(const AmmoLight& light, FixVec3 position) {
    position.z += light.radius / 2;
    const LightHandle handle = light_Create(light.radius, position, light.ticks, light.color, LightMode::kFading);
    light_SetFlags({}, handle, LightFlag::kLowCorona);
}

void ShowLaunch(const AMMODEF& ammo, const Placement& origin, const DCB* source, DCB* effect_owner) {
    sfx_Play3DFull(source, ammo.launch_sound, origin.pos);
    const FixVec3 ahead = math_DirFromAngles(origin, kFixOne) - origin.pos;
    ptl_SpawnEffectAt(origin.pos, ammo.launch_effect, effect_owner, ahead);
}

}  // namespace

void ammo_PlayImpact(ImpactTag tag, const AMMODEF& ammo, const ImpactDesc& impact) {
    if (IsMutedByWater(impact.source)) return;

    const AmmoEffect& effect = ammo_EffectOf(ammo, tag);
    const bool shown = effect.particle != 0 && impact.play.Has(ImpactPlay::kEffect);
    if (impact.play.Has(ImpactPlay::kSound)) sfx_Play3DFar(impact.pos, effect.sound, impact.surface_obj);
    if (shown) ptl_SpawnEffectAt(impact.pos, effect.particle, impact.surface_obj, impact.normal);
    if (impact.surface_obj) scar_OnHit(*impact.surface_obj, impact.surface, impact.pos, ammo.scar_type);
    if (shown && ammo.light_impact.radius != 0) FlashImpact(ammo.light_impact, impact.pos);
}

void wpn_PlayFireEffect(const Placement& origin, DCB* object, int ammo_index) {
    ShowLaunch(ammo_GetDef(ammo_index), origin, object, nullptr);
    DCB* shooter = object ? object->holder : nullptr;
    if (!NetGame.IsClient() || (shooter && player_IsLocal(*shooter)))
        client_SendFire({.origin = origin, .shooter = shooter, .ammo_index = ammo_index});
}

void wpn_LaunchRound(const Placement& origin, DCB* object, int ammo_index) {
    if (NetGame.IsClient()) return;

    client_SendFire({.origin = origin, .shooter = object, .ammo_index = ammo_index});
    wpn_ShowLaunch(origin, object, ammo_index);
}

void wpn_ShowLaunch(const Placement& origin, DCB* object, int ammo_index) {
    const AMMODEF& ammo = ammo_GetDef(ammo_index);
    ShowLaunch(ammo, origin, object, object);
    if (object && ammo.muzzle_light) c4fx_AttachEmitter(*object, origin.pos);
}
