// characters/soldier/swimming.cpp
//
// A swimmer floats with half of his neck out of the water. A player dives by looking down as he swims.
#include <utility>

#include "audio/positional.h"
#include "audio/sound_profiles.h"
#include "characters/soldier/steps.h"
#include "effects/effect_instance.h"
#include "effects/stock_effects.h"
#include "mission/script/script_state.h"
#include "netgame/game_standing.h"
#include "netgame/net_game.h"
#include "server/objects.h"
#include "server/players.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"
#include "weapons/local_player.h"
#include "weapons/player/aim.h"

namespace {

using enum DcbFlag;

constexpr int32_t kWadingDepth = 0xA000;  // of his pelvis
constexpr int32_t kDivingDepth = 0x2000;
constexpr int32_t kDraught = -1225, kSwellHeight = 1224;
constexpr int32_t kBuoyancy = 0x70;
constexpr int32_t kStroke = 0x1000, kStrongestStroke = 0x800;

bool IsInTheWater(const PersonDcb& soldier) {
    if (EnvDef.water_level == 0 || soldier.flags.Has(kOnLadder)) return false;
    return soldier.loc.pos.z + (soldier.flags.Has(kInWater) ? 0 : kWadingDepth) < EnvDef.water_level;
}

// How far below the surface the water holds him just now.
int32_t Bobbing(const SoldierTick& tick) {
    const FixVec3 at = tick.soldier.loc.pos;
    const double phase = (((at.x + at.y) >> 12) + 4.0 * gameTick) / 256 * 3.1;
    return std::min(tick.motion.h, 0) + kDraught + math_Trunc(kSwellHeight * std::sin(phase));
}

void Splash(const PersonDcb& soldier, bool big) {
    const FixVec3 at = {soldier.loc.pos.x, soldier.loc.pos.y, EnvDef.water_level};
    ptl_SpawnEffectAt(at, big ? ptl_StockEffect("Effect_MedSplash") : ptl_StockEffect("Effect_SmlSplash"));
    server_SendObjectInfo(big ? "BODYWATER1" : "SURFACE_WTR", at);
}

int32_t StrokeLift(const PersonDcb& soldier, int32_t bobbing) {
    if (!soldier.control_bits.Has(Control::kMoving) || !(player_IsLocal(soldier) || NetGame.is_host)) return 0;
    const int32_t lift = math_MulFixRound(math_Abs(bobbing >> 1) + kStroke, soldier.loc.pitch >> 14);
    return std::clamp(lift, -kStrongestStroke, kStrongestStroke);
}

void SwimAsPlayer(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    const bool local = player_IsLocal(soldier);
    const int32_t bobbing = local ? Bobbing(tick) : kDraught;
    int32_t& z = soldier.loc.pos.z;
    z += math_Abs(bobbing >> 4) + kBuoyancy + StrokeLift(soldier, bobbing);
    for (int32_t* speed : {&soldier.vel.x, &soldier.vel.y, &soldier.vel.z}) math_Decay(*speed, 5);

    const int32_t afloat = EnvDef.water_level + (bobbing >> 1) - (soldier.view_offset.z >> 1);
    if (z >= afloat) {
        z = afloat;
        soldier.flags.Clear(kDiveSplashMade);
    } else if (z < afloat - kDivingDepth && !soldier.flags.Has(kDiveSplashMade)) {
        soldier.flags.Set(kDiveSplashMade);
        Splash(soldier, false);
    }
    if (local) player_LowerAim();
}

// The host counts for everybody, a client only for its own player, who sees it.
int16_t* BreathOf(const PersonDcb& soldier) {
    if (player_IsLocal(soldier)) return &GameStanding.breath_used;
    SrvPlayer* player = NetGame.is_host ? server_FindPlayerByObject(soldier) : nullptr;
    return player ? &player->breath_used : nullptr;
}

void Utter(const PersonDcb& soldier, VoiceKey sound) {
    sfx_Play3DFull(&soldier, sfx_VoiceSound(&soldier, sound), soldier.loc.pos);
}

// The longer he was under, the more he wants it.
void DrawBreath(const PersonDcb& soldier, int32_t seconds_under) {
    constexpr int32_t kFeltSeconds = 3;
    if (seconds_under < kFeltSeconds || soldier_IsDead(soldier)) return;
    const bool gasps = WacState.breathtime > 0 && seconds_under >= WacState.breathtime * 2 / 3;
    Utter(soldier, gasps ? VoiceKey::kSurfaceGasp : VoiceKey::kSurfaceBreath);
}

// He swallows water: so often, a second apart, and it is over.
void Drown(PersonDcb& soldier) {
    constexpr int32_t kGulps = 5;
    if (soldier.flags.Has(kIndestructible)) return;
    Utter(soldier, VoiceKey::kWaterGag);
    if (player_IsLocal(soldier)) player_DamageFeedback(&soldier, soldier.loc.pos);
    player_Suffer(soldier, soldier.def->hit_points / kGulps + 1);
}

}  // namespace

void soldier_Swim(const SoldierTick& tick) {
    PersonDcb& soldier = tick.soldier;
    // Also who lies where he could stand.
    if (player_IsLocal(soldier) && env_IsUnderWater(soldier_Eye(soldier).z)) player_LowerAim();
    if (!IsInTheWater(soldier)) return soldier.flags.Clear({kInWater, kDiveSplashMade});

    if (tick.of_player) {
        SwimAsPlayer(tick);
    } else {
        soldier.loc.pos.z = EnvDef.water_level + Bobbing(tick) - (soldier.view_offset.z >> 1);
    }
    if (!soldier.flags.Has(kInWater)) Splash(soldier, soldier.flags.Has(kAirborne));
    soldier.flags.Set(kInWater);
    soldier.flags.Clear(kAirborne);
}

void player_UseAir(const SoldierTick& tick) {
    constexpr uint32_t kQuarterSecond = 16;
    PersonDcb& soldier = tick.soldier;
    int16_t* used = BreathOf(soldier);
    if (!used) return;
    if (!soldier.flags.Has(kInWater) || soldier_IsDead(soldier) || soldier_Eye(soldier).z >= EnvDef.water_level) {
        DrawBreath(soldier, std::exchange(*used, int16_t{0}) / 4);  // one fills him again
        return;
    }
    if (tick.Every(kQuarterSecond) && *used < INT16_MAX) ++*used;
    if (WacState.breathtime > 0 && *used / 4 >= WacState.breathtime && tick.Every(4 * kQuarterSecond)) Drown(soldier);
}
