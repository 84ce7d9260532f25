// code/ammo/ammo_keywords.cpp
//
// The keywords inside a definition of "ammo.def".
#include "audio/sound_banks.h"
#include "code/ammo/ammo_file.h"
#include "code/ammo/ammodef.h"
#include "code/def_line.h"
#include "code/items/itemdef.h"
#include "core/math/math.h"
#include "effects/particle_system.h"

namespace {

using Ammo = AMMODEF&;
using Line = const ParseTokens&;

constexpr int32_t kDefaultImpactLightTicks = 10;

constexpr DefChoice<AmmoFlag> kFlags[] = {
    {"ignoredmg", AmmoFlag::kIgnoreDamage},
    {"ignore", AmmoFlag::kIgnore},
    {"shrapnel", AmmoFlag::kShrapnel},
    {"silenced", AmmoFlag::kSilenced},
    {"water", AmmoFlag::kWater},
    {"Detonatesatchels", AmmoFlag::kDetonateSatchels},
    {"nosmoke", AmmoFlag::kNoSmoke},
    {"nocollide", AmmoFlag::kNoCollide},
    {"nogravity", AmmoFlag::kNoGravity},
    {"hasitem", AmmoFlag::kHasItem},
    {"instantkillzone", AmmoFlag::kInstantKillZone},
    {"ownerimmune", AmmoFlag::kOwnerImmune},
    {"internal", AmmoFlag::kInternal},
    {"useownmove", AmmoFlag::kUseOwnMove},
    {"noage", AmmoFlag::kNoAge},
    {"forcetracer", AmmoFlag::kForceTracer},
    {"shotgun", AmmoFlag::kShotgun},
    {"claymore", AmmoFlag::kClaymore},
    {"NoOItems", AmmoFlag::kNoOItems},
    {"NoMItems", AmmoFlag::kNoMItems},
    {"NoDItems", AmmoFlag::kNoDItems},
    {"Priority", AmmoFlag::kPriority},
    {"ClipWater", AmmoFlag::kClipWater},
    {"DesignateTarget", AmmoFlag::kDesignateTarget},
    {"IgnorFoilage", AmmoFlag::kIgnoreFoliage},
    {"lawr", AmmoFlag::kLawr},
    {"fgrenade", AmmoFlag::kFGrenade},
    {"ClipWaterFx", AmmoFlag::kClipWaterFx},
};

constexpr DefChoice<KillZone> kKillZones[] = {
    {"rounds_kz_Knife", KillZone::kKnife}, {"rounds_kz_Standard", KillZone::kStandard},
    {"rounds_kz_Medic", KillZone::kMedic}, {"rounds_kz_RadiusBlast", KillZone::kRadiusBlast},
    {"rounds_kz_C4", KillZone::kC4},       {"rounds_kz_Bullets", KillZone::kBullets},
    {"rounds_kz_Slash", KillZone::kSlash},
};

constexpr DefChoice<int32_t> kTracerTypes[] = {
    {"stdred", 1},     {"stdgreen", 2},  {"rocket", 3},       {"at4", 4},     {"grenade", 5},   {"rapidred", 6},
    {"rapidgreen", 7}, {"sniperred", 9}, {"snipergreen", 10}, {"zq1red", 11}, {"zq1green", 12},
};

int32_t Ticks(Line line, int index = 1) { return math_MulFixRound(def_Fixed(line, index), kDefTicksPerSecond); }
int32_t TurnRate(Line line) { return math_MulFixRound(def_Fixed(line, 1), kDefTurnPerDegreeSecond); }

void ReadFlag(Ammo ammo, Line line) {
    if (const auto flag = def_Choose(kFlags, line, 1, "unrecognized flag")) ammo.flags.Set(*flag);
}

void ReadKillZone(Ammo ammo, Line line) {
    ammo.kz_type = def_Choose(kKillZones, line, 1, "bad kill zone type").value_or(ammo.kz_type);
}

// By its type id, or else by its name.
void ReadTracerItem(int32_t& item, Line line, const char* problem) {
    const int by_id = item_IndexById(line.Int(1));
    const int found = by_id != 0 ? by_id : item_FindByName(line.Word(1));
    if (found < 0) return line.Report(1, problem);
    item = found;
}

int32_t TracerType(Line line, int index) {
    const auto* named = def_FindWord(kTracerTypes, line.Word(index));
    return named ? named->value : def_Int(line, index);
}

void ReadTracerTypes(Ammo ammo, Line line) {
    ammo.friend_tracer_type = TracerType(line, 1);
    ammo.foe_tracer_type = line.Has(2) ? TracerType(line, 2) : ammo.friend_tracer_type;
}

void ReadMuzzleLight(Ammo ammo, Line line) {
    ammo.muzzle_light = true;
    ammo.muzzle_light_value = def_Int(line, 1);
}

AmmoLight Light(Line line) {
    AmmoLight light = {.radius = def_Fixed(line, 1)};
    for (int channel = 2; channel <= 4; ++channel) light.color = light.color * 256 + def_Int(line, channel);
    return light;
}

void ReadImpactLight(Ammo ammo, Line line) {
    ammo.light_impact = Light(line);
    const int32_t ticks = Ticks(line, 5);
    ammo.light_impact.ticks = ticks != 0 ? ticks : kDefaultImpactLightTicks;
}

// clang-format off
constexpr DefKey<AMMODEF> kAmmoKeys[] = {
    {"flag",                ReadFlag},

    {"velocity",            [](Ammo a, Line l) { a.velocity = def_Int(l, 1); }},
    {"min_stable_velocity", [](Ammo a, Line l) { a.min_stable_velocity = def_Int(l, 1); }},
    {"max_age",             [](Ammo a, Line l) { a.max_age = Ticks(l); }},
    {"arm_age",             [](Ammo a, Line l) { a.arm_age = Ticks(l); }},
    {"notarmmedammo",       [](Ammo a, Line l) { def_Text(a.unarmed_ammo, l); }},
    {"drag",                [](Ammo a, Line l) { a.drag = def_Fixed(l, 1); }},
    {"error",               [](Ammo a, Line l) { a.error = def_Fixed(l, 1); }},
    {"tumble_error",        [](Ammo a, Line l) { a.tumble_error = def_Fixed(l, 1); }},
    {"bullet_radius",       [](Ammo a, Line l) { a.bullet_radius = def_Fixed(l, 1); }},
    {"spread_count",        [](Ammo a, Line l) { a.spread_count = def_Int(l, 1); }},
    {"recoil",              [](Ammo a, Line l) { def_Each(a.recoil, l, def_Int); }},

    {"turnrate_maxpit",     [](Ammo a, Line l) { a.max_pitch_rate = TurnRate(l); }},
    {"turnrate_maxyaw",     [](Ammo a, Line l) { a.max_yaw_rate = TurnRate(l); }},
    {"boresight_maxang",    [](Ammo a, Line l) { a.boresight_angle = def_Int(l, 1) * kDefAnglePerDegree; }},
    {"climb_angle",         [](Ammo a, Line l) { a.climb_angle = def_Int(l, 1) * kDefAnglePerDegree; }},
    {"climb_time",          [](Ammo a, Line l) { a.climb_time = Ticks(l); }},
    {"heat_det_range",      [](Ammo a, Line l) { a.heat_det_range = def_Int(l, 1); }},
    {"radar_det_range",     [](Ammo a, Line l) { a.radar_det_range = def_Int(l, 1); }},

    {"weight_in_grains",    [](Ammo a, Line l) { a.weight_in_grains = def_Int(l, 1); }},
    {"min_damage",          [](Ammo a, Line l) { a.min_damage = def_Int(l, 1); }},
    {"max_damage",          [](Ammo a, Line l) { a.max_damage = def_Int(l, 1); }},
    {"penetration_impact",  [](Ammo a, Line l) { a.penetration_impact = def_Int(l, 1); }},
    {"armor_density",       [](Ammo a, Line l) { def_Each(a.armor_density, l, def_Int); }},

    {"kztype",              ReadKillZone},
    {"kz_damage",           [](Ammo a, Line l) { a.kz_damage = def_Int(l, 1); }},
    {"penetration_kz",      [](Ammo a, Line l) { a.penetration_kz = def_Int(l, 1); }},
    {"kz_minradius",        [](Ammo a, Line l) { a.kz_minradius = def_Fixed(l, 1); }},
    {"kz_maxradius",        [](Ammo a, Line l) { a.kz_maxradius = def_Fixed(l, 1); }},
    {"kz_pieslice",         [](Ammo a, Line l) { a.kz_half_angle = def_Int(l, 1) / 2 * kDefAnglePerDegree; }},
    {"kz_physics",          [](Ammo a, Line l) { a.kz_physics = def_Int(l, 1); }},
    {"kz_sound",            [](Ammo a, Line l) { a.kz_sound = sfx_FindSound(l.Word(1)); }},
    {"secondary_anim",      [](Ammo a, Line l) { a.secondary_anim = def_Int(l, 1); }},
    {"secondary_effect",    [](Ammo a, Line l) { a.secondary_effect = ptl_FindEffect(l.Word(1)); }},

    {"ai_launch",           [](Ammo a, Line l) { a.launch_sound = sfx_FindSound(l.Word(1)); }},
    {"ai_launcheffect",     [](Ammo a, Line l) { a.launch_effect = ptl_FindEffect(l.Word(1)); }},
    {"MF_Light",            ReadMuzzleLight},
    {"tracerRate",          [](Ammo a, Line l) { a.tracer_rate = def_Int(l, 1); }},
    {"frndlyTrcrID",        [](Ammo a, Line l) { ReadTracerItem(a.friend_tracer_item, l, "couldn't find ammodef frndlyTrcrID"); }},
    {"foeTrcrID",           [](Ammo a, Line l) { ReadTracerItem(a.foe_tracer_item, l, "couldn't find ammodef type_id"); }},
    {"tracer_type",         ReadTracerTypes},
    {"light_move",          [](Ammo a, Line l) { a.light_move = Light(l); }},
    {"light_impact",        ReadImpactLight},
    {"dopplerdiv",          [](Ammo a, Line l) { a.doppler_divisor = def_Int(l, 1); }},
    {"scorch_id",           [](Ammo a, Line l) { a.scorch_id = def_Int(l, 1); }},
    {"scar_type",           [](Ammo a, Line l) { a.scar_type = def_Int(l, 1); }},
};
// clang-format on

}  // namespace

void ammo_ParseKeyword(AMMODEF& ammo, const ParseTokens& line) {
    if (!def_ReadKey(kAmmoKeys, ammo, line)) line.Report(0, "unrecognized token");
}
