// code/objects/explosions.cpp
#include "code/objects/explosions.h"

#include "audio/positional.h"
#include "code/ammo/ammodef.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/random.h"
#include "effects/effect_instance.h"
#include "effects/stock_effects.h"
#include "netgame/net_game.h"
#include "weapons/impacts.h"
#include "weapons/rounds.h"

namespace {

// Sets off explosions from a few parts: a stock effect, a sound, impacts and fragments fired as
// rounds. Throw makes the fragments for both explosions and blasts, with a Spray to say how widely
// they scatter and how fast they fly. It draws yaw, pitch and speed in a fixed order, which
// machines with matching random streams depend on.
struct Spray {
    int pitch_shift;  // of a random 16 bits: 14 spreads them over a quarter turn, 16 over a whole one
    int32_t speed_factor;
};
constexpr Spray kExplosionSpray = {14, 30};
constexpr Spray kBlastSprays[] = {{15, 20}, {16, 20}};

void Throw(int fragments, const Spray& spray, const Placement& at, DCB* owner) {
    constexpr int32_t kLeastSpeed = 0x100;
    for (int i = 0; i < fragments; ++i) {
        const int32_t yaw = (math_Rand16B() << 16) + at.yaw;
        const int32_t pitch = math_Rand16B() << spray.pitch_shift;
        // The or keeps the random part at 256 or more, so a draw of 0 still flies, at 256 * 30 =
        // 7680 for kExplosionSpray.
        const int32_t speed = (math_Rand16B() | kLeastSpeed) * spray.speed_factor;
        rounds_FireDirected({at.pos, yaw, pitch, 0}, owner, speed);
    }
}

}  // namespace

void dcb_ExplosionAt(int fragments, const Placement& at, DCB* object) {
    ptl_SpawnEffectAt(at.pos, ptl_StockEffect("Effect_DirtExp"));
    // Without an object the sound is that of ammo type 0.
    sfx_Play3DFar(at.pos, ammo_DirtSound(object ? object->ammo_type : 0), object);
    Throw(std::min(fragments, kMaxFragments), kExplosionSpray, at, object);
}

void dcb_BlastAt(const Placement& at, DCB* object, int fragments) {
    ptl_SpawnEffectAt(at.pos, ptl_StockEffect("Effect_AirExp"));
    rounds_AddImpact(at.pos, ammo_GetDef(SpecialAmmo.grenade_blast), object, kWorldAttackerId, 0);
    sfx_Play3DFar(at.pos, ammo_DirtSound(SpecialAmmo.grenade_blast), nullptr);  // not that of whose bullet set it off
    if (NetGame.networked) return;
    // The capped number is halved for each of the two sprays: 12 becomes 8 and flies as 4 and 4, 5
    // as 2 and 2, and 1 throws none.
    for (const Spray& spray : kBlastSprays) Throw(std::min(fragments, kMaxFragments) >> 1, spray, at, object);
}

void dcb_BlowUp(DCB& structure) {
    for (const int ammo : {SpecialAmmo.organic_blast, SpecialAmmo.moving_item_blast}) {
        rounds_AddImpact(structure.loc.pos, ammo_GetDef(ammo), &structure, kWorldAttackerId,
                         structure.def ? structure.def->kz : 0);
    }
}
