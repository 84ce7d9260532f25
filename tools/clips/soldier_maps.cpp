// tools/clips/soldier_maps.cpp
//
// Which clip plays for which action. An action that is left out plays "reset"; and the soldiers' rules use many an
// action only when the map has it, so none is listed that has no clip of its own.
#include "tools/clips/moves.h"
#include "tools/clips/sample_clips.h"

namespace clips {
namespace {

constexpr float kClimbSpeed = 0.94f;

// In the order of the walking actions.
constexpr struct {
    std::string_view name;
    float heading;
} kWays[] = {{"f", 0}, {"fr", -45}, {"r", -90}, {"br", -135}, {"b", 180}, {"bl", 135}, {"l", 90}, {"fl", 45}};

// In the order of a death's four actions: hit from the front he falls back, from the right to the left.
constexpr struct {
    std::string_view name;
    float heading;
} kFalls[] = {{"b", 180}, {"l", 90}, {"f", 0}, {"r", -90}};

// By the part of the body that was hit, in the order of the actions.
constexpr struct {
    std::string_view name;
    Fall fall;
    int parts;
} kBulletDeaths[] = {{"gut", Fall::kDoublesUp, 1},
                     {"hit", Fall::kKnockedOver, 1},
                     {"head", Fall::kCrumples, 1},
                     {"hit", Fall::kKnockedOver, 6},
                     {"leg", Fall::kLosesLeg, 6}};

std::string Named(std::string_view clip, std::string_view way) { return std::string(clip) + "_" + std::string(way); }

void AddDeaths(MapWriter& map) {
    const Arms arms = RifleCarry().ready;
    map.Add(kAnimDeathFire, "gut_f", Dying(Fall::kDoublesUp, 0, arms));
    map.Add(kAnimDeathPungi, "head_f", Dying(Fall::kCrumples, 0, arms));
    map.Add(kAnimDeathDrown, "drown", Drowning());
    for (int side = 0; const auto& [way, heading] : kFalls) {
        map.Add(kAnimDeathGrenade + side, Named("blast", way), Dying(Fall::kBlownAway, heading, arms));
        int32_t action = kAnimDeathBullet + side++;
        for (const auto& death : kBulletDeaths) {
            const Clip clip = Dying(death.fall, heading, arms);
            for (int i = 0; i < death.parts; ++i, action += std::ssize(kFalls))
                map.Add(action, Named(death.name, way), clip);
        }
    }
}

// A player's weapon is out of sight while he needs both hands. A computer soldier's is not, and stays in the right one.
enum class Weapon { kPutAway, kKept };

void AddSeats(MapWriter& map, const Carry& carry, Weapon weapon) {
    const auto at_controls = [=](Stance stance) {
        if (weapon == Weapon::kKept) stance.arms.right = LoweredAtHisSide();
        return Breathing(stance);
    };
    const Clip seated = Breathing(Seated(carry.ready)), astride = at_controls(Astride());
    map.Add(kAnimEmplaced, "gunner", at_controls(AtMountedGun()), kAnimSit - kAnimEmplaced);
    map.Add(kAnimSit, "sit", seated);
    map.Add(kAnimSit + 1, "drive", at_controls(Driving()));
    map.Add(kAnimSit + 2, "sit", seated, kAnimSit24 - kAnimSit - 2);
    map.Add(kAnimSit24 + 1, "sit", seated, kAnimSit24Stop - kAnimSit24 - 1);
    map.Add(kAnimSit24, "astride", astride);
    map.Add(kAnimSit24Stop, "astride", astride, kAnimBurn - kAnimSit24Stop);
}

// One goes backwards, bent low.
void AddDragging(MapWriter& map) {
    const Arms arms = AtAFallenMansCollar();
    map.Add(kAnimDraggerIdle, "stoop", Breathing(Stooping(arms)));
    map.Add(kAnimDraggerWalk, "drag", Walking(kSneak, 180, arms));
    map.Add(kAnimDraggee, "dragged", Dragged());
}

// What players and computer soldiers both do.
void AddCommonMoves(MapWriter& map, const Carry& carry, Weapon weapon) {
    const Clip standing = Breathing(Standing(carry.ready));
    map.Add(kAnimReset, "stand", standing);
    map.Add(kAnimIdle2, "stand", standing);
    map.Add(kAnimIdleCrouch, "kneel", Breathing(Kneeling(carry.ready)));
    map.Add(kAnimIdleProne, "prone", Breathing(LyingProne(carry.aimed)));
    map.Add(kAnimJogForward, "jog", Walking(kJog, 0, carry.ready));
    map.Add(kAnimRunForward, "run", Walking(kRun, 0, carry.ready));
    map.Add(kAnimReload, "reload", Gesture(64, carry.reloading));
    map.Add(kAnimBurn, "dazed", Dazed(carry.at_ease), 4);
    map.Add(kAnimEmote, "wave", Gesture(128, Beckoning));

    map.Add(kAnimJumpStart, "leap", Leaping(carry.ready));
    map.Add(kAnimJumpLoop, "air", Falling(carry.ready));
    map.Add(kAnimParachute, "chute", UnderCanopy());
    map.Add(kAnimHoldRope, "rope", OnRope());
    map.Add(kAnimClimbIdle, "ladder", Climbing(2, 0));
    map.Add(kAnimClimbUp, "climb_up", Climbing(32, kClimbSpeed));
    map.Add(kAnimClimbDown, "climb_down", Climbing(32, -kClimbSpeed));
    map.Add(kAnimClimbTop, "climb_top", Climbing(16, kClimbSpeed));
    map.Add(kAnimSwimIdle, "tread", TreadingWater());
    map.Add(kAnimSwimForward, "swim_f", Swimming(0));
    map.Add(kAnimSwimLeft, "swim_l", Swimming(90));
    map.Add(kAnimSwimRight, "swim_r", Swimming(-90));
    map.Add(kAnimSwimBack, "swim_b", Swimming(180));
    AddSeats(map, carry, weapon);
    AddDragging(map);
    AddDeaths(map);
}

void AddHolds(MapWriter& map) {
    const auto hold = [&](int32_t action, std::string_view name, const Arms& arms) {
        map.Add(action, name, Breathing(Standing(arms)));
    };
    hold(kAnimHoldKnife, "knife", KnifeHold());
    hold(kAnimHoldPistol, "pistol", PistolCarry().aimed);
    hold(kAnimHoldGrenade, "grenade", GrenadeHold());
    hold(kAnimHoldLauncher, "launcher", LauncherCarry().ready);
    hold(kAnimHoldDesignator, "device", DesignatorHold());
    hold(kAnimHoldDesignator + 1, "at_eyes", AtTheEyes());
    hold(kAnimHoldCompactGun, "stand", RifleCarry().ready);
    hold(kAnimHoldCompactGun + 1, "aim", RifleCarry().aimed);
    hold(kAnimHoldMachinePistol, "pistol_low", PistolCarry().ready);
    hold(kAnimHoldMachinePistol + 1, "pistol", PistolCarry().aimed);
    hold(kAnimHoldMissile, "launcher", LauncherCarry().ready);
    hold(kAnimHoldMissile + 1, "missile", LauncherCarry().aimed);
    hold(kAnimBinoculars, "at_eyes", AtTheEyes());
    map.Add(kAnimFirstAttack, "stab", Gesture(16, Stabbing));
    map.Add(kAnimGrenadeAttack, "throw", Gesture(24, Throwing));
    map.Add(kAnimReload2, "reload2", Gesture(48, PistolCarry().reloading));
}

void AddPlayersMap(GameFiles& game) {
    MapWriter map(game, "soldier.adm", "s_");
    const Carry carry = RifleCarry();
    AddCommonMoves(map, carry, Weapon::kPutAway);
    AddHolds(map);
    map.Add(kAnimIdle3, "aim", Breathing(Standing(carry.aimed)));
    map.Add(kAnimIdle, "stand", Breathing(Standing(carry.ready)));
    for (int i = 0; const auto& [way, heading] : kWays) {
        map.Add(kAnimWalkForward + i, Named("walk", way), Walking(kWalk, heading, carry.ready));
        map.Add(kAnimCrouchForward + i, Named("sneak", way), Walking(kSneak, heading, carry.ready));
        map.Add(kAnimProneForward + i++, Named("crawl", way), Crawling(heading, carry.aimed));
    }
    map.Add(kAnimRun2, "run_laden", Walking(kLadenRun, 0, carry.ready));
    map.Add(kAnimRun3, "run", Walking(kRun, 0, carry.ready));
    map.Add(kAnimRollLeft, "roll_l", RollingOver(90, carry.aimed));
    map.Add(kAnimRollRight, "roll_r", RollingOver(-90, carry.aimed));
    map.Add(kAnimAttack, "attack", Firing(carry.aimed, {8, 16, 24}));

    game.packed["default.adm"] = game.packed["soldier.adm"];
    game.packed["failsafe.bad"] = EncodeClip(Looped(2, [&](float) { return Solve(Standing(carry.ready)); }));
}

// His own weapon would kill him too, or takes too long to aim.
void AddPistolForCloseRange(MapWriter& map) {
    const Clip firing = Firing(PistolCarry().aimed, {8, 22}, AnimMarker::kFireClose);
    for (const int32_t action : {kAnimAttack2, kAnimAttack3}) map.Add(action, "close", firing);
}

// He only ever walks forward, and carries his weapon at ease until something alarms him. In a fight he kneels where he
// stops; only at a post he stands, or he would shoot into the window's sill.
void AddComputersMap(MapWriter& map, const Carry& carry, std::initializer_list<int> shot_frames) {
    AddCommonMoves(map, carry, shot_frames.size() > 0 ? Weapon::kKept : Weapon::kPutAway);
    const Clip at_ease = Breathing(Standing(carry.at_ease)), looking = LookingAbout(Standing(carry.at_ease)),
               firing = Firing(carry.aimed, shot_frames);
    map.Add(kAnimIdle3, "kneel_aim", Breathing(Kneeling(carry.aimed)));
    map.Add(kAnimIdle, "at_ease", at_ease);
    map.Add(kAnimIdle, "look", looking);
    map.Add(kAnimWalkForward, "patrol", Walking(kWalk, 0, carry.at_ease));
    map.Add(kAnimAttack, "kneel_attack", Firing(carry.aimed, shot_frames, AnimMarker::kFireMain, Kneeling));

    // Without these no soldier keeps a post. With "guard_look" the game turns his head to people, but his arms with it:
    // his weapon would go through his chest.
    map.Add(kAnimGuard, "at_ease", at_ease);
    map.Add(kAnimGuard, "look", looking);
    map.Add(kAnimGuardAttack, "attack", firing);
    map.Add(kAnimGuardCover, "kneel", Breathing(Kneeling(carry.ready)));
}

}  // namespace

void AddSoldierClips(GameFiles& game) {
    AddPlayersMap(game);
    MapWriter rifleman(game, "rifleman.adm", "r_"), pistolman(game, "pistolman.adm", "p_"),
        sniper(game, "sniper.adm", "m_"), rocketman(game, "rocketman.adm", "l_"), unarmed(game, "unarmed.adm", "u_");
    AddComputersMap(rifleman, RifleCarry(), {8, 16, 24});
    AddComputersMap(pistolman, PistolCarry(), {8, 22});
    AddComputersMap(sniper, RifleCarry(), {16});
    AddPistolForCloseRange(sniper);
    AddComputersMap(rocketman, LauncherCarry(), {16});
    AddPistolForCloseRange(rocketman);
    AddComputersMap(unarmed, EmptyHands(), {});
}

}  // namespace clips
