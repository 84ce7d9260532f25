// tools/clips/weapon_clips.cpp
//
// The clips of the first-person weapons. A weapon's clip runs only while its action's delays do, so the lengths here
// are half of the ticks that "weapon.def" gives.
#include <functional>

#include "tools/clips/clip.h"
#include "tools/clips/sample_clips.h"
#include "tools/models/gun_parts.h"
#include "tools/models/view_rig.h"

namespace clips {
namespace {

using models::Mix;

// A hand's place and how far its fingers stand open. PlaceArm turns the fingers about the knuckles
// by `open`, so 0 leaves them as the model has them, and a negative value, such as the -12 on the
// marksman's bolt, closes them further.
struct Hand {
    Frame grip;
    float open = 0;  // degrees
};

// Hands and item go with `carry`, and the item's moving parts with the item.
struct Rig {
    // The frames build on each other: BonesOf places the item by `carry * item`, and each moving
    // part by that times its own frame. The hands' grips follow `carry` alone, so a change of
    // `item` or `magazine` doesn't take a hand along by itself.
    Frame carry = {}, item = {};
    Frame magazine = {}, bolt = {}, cover = {};
    Hand right = {RightHandAtRest()}, left = {LeftHandAtRest()};
    // BonesOf then places the left arm with an empty frame instead of `carry`.
    bool one_handed = false;  // the left hand stays where it is

    // This replaces the carry and doesn't add to it. A pose made from one that is already carried
    // must therefore give its whole shift and turn again, as the knife's poses do.
    Rig Carried(Vec3 by, float yaw = 0, float pitch = 0, float roll = 0) const {
        return With(&Rig::carry, Frame{by, Angles(yaw, pitch, roll)});
    }

    // Changes one member in a copy and returns that, so calls can be chained and a pose such as
    // `rest` can be the base of many others without being altered.
    template <class Member>
    Rig With(Member Rig::*member, const Member& value) const {
        Rig changed = *this;
        changed.*member = value;
        return changed;
    }
};

Hand Mix(const Hand& a, const Hand& b, float share) { return {Mix(a.grip, b.grip, share), Mix(a.open, b.open, share)}; }

// The values stand in the order of Rig's members, as the braces fill them by position.
// `one_handed` can't be blended and comes from `a` even at a share of 1, so the poses of one clip
// should agree on it.
Rig Mix(const Rig& a, const Rig& b, float s) {
    return {Mix(a.carry, b.carry, s), Mix(a.item, b.item, s),   Mix(a.magazine, b.magazine, s), Mix(a.bolt, b.bolt, s),
            Mix(a.cover, b.cover, s), Mix(a.right, b.right, s), Mix(a.left, b.left, s),         a.one_handed};
}

// Moves the hinge to the origin, turns there and moves back. A point at `hinge` thus stays where
// it is, and everything else swings round it.
Frame Hinged(Vec3 hinge, const Rotation& turn) { return Frame{hinge, turn} * Frame{-hinge}; }

// `bones` starts at the hand's own bone, and the fingers and forearm are found by their distance
// from it. Every frame here ends in the inverse of the resting one, because a bone holds the
// movement away from the model's rest: with no carry and the hand at rest, the hand's bone comes
// out as no movement.
void PlaceArm(std::span<Frame> bones, const Frame& carry, const Hand& hand, bool is_left) {
    const Frame rest = is_left ? LeftHandAtRest() : RightHandAtRest(), grip = carry * hand.grip;
    const Vec3 elbow = is_left ? kViewLeftElbow : kViewRightElbow;
    // The elbow follows half of the carry's shift and 0.8 of the hand's own reach along x. A hand
    // that reaches 0.1 further forward takes its elbow 0.08 along.
    const Vec3 elbow_moved = carry.origin * 0.5f + Vec3{0.8f * (hand.grip.origin.x - rest.origin.x), 0, 0};
    const Frame opened = Hinged(kViewKnuckles, Angles(-hand.open));
    bones[0] = grip * rest.Inverse();
    // The opening stands between the grip and the inverse of rest, so it turns in the hand's own
    // space, wherever the hand is. The left hand needs the mirrored turn.
    bones[kFingersAfterHand] = grip * (is_left ? opened.Mirrored() : opened) * rest.Inverse();
    bones[kForearmAfterHand] =
        ForearmOf(grip, is_left, elbow + elbow_moved) * ForearmOf(rest, is_left, elbow).Inverse();
}

std::vector<Frame> BonesOf(const Rig& rig) {
    const Frame item = rig.carry * rig.item;
    // The order is that of the rig's first bones: one that stays still, then the item, magazine,
    // bolt and cover.
    std::vector<Frame> bones = {{}, item, item * rig.magazine, item * rig.bolt, item * rig.cover};
    // This must come before the spans are taken, since growing the vector may move its contents.
    // The arms' bones start out as empty frames and are filled in below.
    bones.resize(kViewBoneCount);
    PlaceArm(std::span(bones).subspan(kViewRightHand), rig.carry, rig.right, false);
    PlaceArm(std::span(bones).subspan(kViewLeftHand), rig.one_handed ? Frame{} : rig.carry, rig.left, true);
    return bones;
}

// Takes one pose more than `frames`, so that both ends are included: 2 frames give the times 0,
// 0.5 and 1. `frames` must be above 0, as it is the divisor.
Clip Sampled(int frames, bool loops, const std::function<Rig(float)>& rig_at) {
    Clip clip = {.loops = loops, .has_positions = true};
    for (int frame = 0; frame <= frames; ++frame) {
        clip.frames.push_back({.bones = BonesOf(rig_at(static_cast<float>(frame) / static_cast<float>(frames)))});
    }
    return clip;
}

// The times of the keys are shares of the clip, so 0.5 of 66 frames is frame 33. The keys are
// captured by reference, which holds because Sampled calls the function before it returns and
// keeps no copy of it.
Clip Through(int frames, std::initializer_list<Key<Rig>> keys) {
    return Sampled(frames, false, [&](float time) { return Keyed(time, keys); });
}

// It sways about the line of its sights and along it, so that they stay on the target.
Clip Idling(const Rig& rest, float sight_line) {
    return Sampled(96, true, [&](float time) {
        // The roll turns about a line along x at the height of the sights. It runs 0.2 of a cycle
        // ahead of the shift, so the two don't reach their ends together.
        const Frame sway =
            Frame{{0.0015f * Sine(time), 0, 0}} * Hinged({0, 0, sight_line}, Angles(0, 0, 0.7f * Sine(time + 0.2f)));
        // The sway is put before the resting carry and so acts in the view's axes, even for an
        // item that is held at a slant, like the knife.
        return rest.With(&Rig::carry, sway * rest.carry);
    });
}

// The actions that only "weapon.def" asks for.
enum : int32_t { kFire = kAnimWeaponEmptyIdle + 1, kRecoil, kReload, kEmpty, kSwitchTo };

// With the clips that every weapon has.
MapWriter BeginMap(GameFiles& game, std::string_view name, const Rig& rest, const Rig& empty,
                   float sight_line = kSightLine) {
    // The prefix takes at most seven letters of the name: "topattack" gives "topatta_", while
    // "rifle" stays whole as "rifle_". Two weapons whose names share their first seven letters
    // would get the same prefix.
    MapWriter map(game, std::string(name) + ".adm", std::string(name.substr(0, 7)) + "_");
    map.Add(kAnimReset, "idle", Idling(rest, sight_line));
    map.Add(kAnimWeaponIdle, "idle", Idling(rest, sight_line));
    // `empty` is the pose without ammunition. Weapons that look the same when empty pass `rest`
    // twice.
    map.Add(kAnimWeaponEmptyIdle, "spent", Idling(empty, sight_line));
    map.Add(kEmpty, "click",
            Through(6, {{0, empty}, {0.3f, empty.Carried({0.003f, 0, -0.001f}, 0, -0.5f)}, {1, empty}}));
    // The item comes up from a turned pose with its muzzle down, and ends exactly in `rest`, where
    // the idle clip's pose is based.
    map.Add(kSwitchTo, "draw", Through(15, {{0.3f, rest.Carried({-0.04f, 0, 0}, 15, -28, 15)}, {1, rest}}));
    return map;
}

// Guns

Hand Away() { return {{{0.02f, 0.2f, -0.5f}, Angles(-30)}, 20}; }

// Round something upright, such as a magazine or a second grip.
Hand Round(Vec3 place, float open = 8) { return {{place, Angles(-22, 8)}, open}; }

// Palm down.
Hand Upon(Vec3 place) { return {{place, Angles(-65, 10, 80)}, 45}; }

// The hand's grip is relative to the carry, so it stays with the gun in whichever pose `rig` is.
Rig WithLeft(const Rig& rig, const Hand& hand) { return rig.With(&Rig::left, hand); }
Rig WithBoltAt(const Rig& rig, float x) { return rig.With(&Rig::bolt, Frame{{x, 0, 0}}); }

// The left hand holds the magazine at `grip`, and has moved it so.
Rig WithMagazineAt(const Rig& rig, const Hand& grip, const Frame& moved) {
    // One frame moves both the magazine and the hand. The magazine is relative to the item and the
    // hand to the carry, so they keep together only while `rig.item` is left empty, as it is for
    // the guns.
    return WithLeft(rig, {moved * grip.grip, grip.open}).With(&Rig::magazine, moved);
}

Frame MagazineAway() { return {{-0.1f, 0.12f, -0.55f}, Angles(0, 25, 20)}; }

// The fire clip holds the kicked pose, and the recoil begins with the same pose, so there is no
// jump between the two. With a single recoil frame only the times 0 and 1 are sampled, which is
// the kick and then the end.
void AddKick(MapWriter& map, const Rig& rest, const Rig& kicked, int recoil_frames) {
    map.Add(kFire, "fire", Through(2, {{0, kicked}}));
    map.Add(kRecoil, "recoil", Through(recoil_frames, {{0, kicked}, {0.9f, rest}}));
}

// `slant` is the way in which the magazine comes out; `release` is where the hand sends the bolt home.
Clip ChangingMagazine(int frames, const Rig& rest, const Rig& shown, const Hand& grip, Vec3 slant,
                      const Hand& release) {
    // Slides magazine and hand along `slant`. For the rifle's {0.1, 0, -1}, a length of 0.1 moves
    // them 0.01 forward and 0.1 down.
    const auto out = [&](float length) { return WithMagazineAt(shown, grip, {slant * length}); };
    const Rig away = WithMagazineAt(shown, grip, MagazineAway());
    Rig seated = out(0);
    // The push that seats the magazine jolts the whole gun upwards for one key.
    seated.carry.origin.z += 0.014f;
    // The bolt is set to 0 here, whatever `shown` has. The pistol's slide stands at -0.036 until
    // this key, so it goes home under the hand; a bolt that is forward already doesn't move.
    Rig struck = WithBoltAt(WithLeft(shown, release), 0);
    struck.carry.origin.y -= 0.012f;
    const Hand poised = {{release.grip.origin + Vec3{-0.01f, 0.05f, 0}, release.grip.turn}, release.open};
    // The magazine stays away from 0.33 to 0.42, out of the gun, and the same one comes back as
    // the new one. From 0.77 on the poses take the magazine from `shown`, so `shown` must have it
    // in place, or it would jump there.
    return Through(frames, {{0, rest},
                            {0.13f, out(0)},
                            {0.2f, out(0.09f)},
                            {0.33f, away},
                            {0.42f, away},
                            {0.56f, out(0.1f)},
                            {0.6f, out(0.07f)},
                            {0.645f, seated},
                            {0.69f, out(0)},
                            {0.77f, WithLeft(shown, poised)},
                            {0.81f, struck},
                            {0.97f, rest}});
}

void AddRifleClips(GameFiles& game) {
    const Rig rest = WithLeft({}, {LeftHandAtRest(), 14});
    MapWriter map = BeginMap(game, "rifle", rest, rest);
    // The kick takes the bolt back slightly too, and it returns with the rest of the gun in the
    // single recoil frame.
    AddKick(map, rest, WithBoltAt(rest, -0.004f).Carried({-0.016f, 0, 0}, 0, 0.35f, 0.8f), 1);
    map.Add(kReload, "reload",
            ChangingMagazine(66, rest, rest.Carried({0.04f, 0.03f, 0.05f}, 16, 15, 32), Round({0.145f, 0, -0.06f}, 16),
                             {0.1f, 0, -1}, {{{0.1f, 0.012f, 0.06f}, Angles(-10, 35)}, 55}));
}

// The right hand leaves the grip to work the bolt.
void AddMarksmanClips(GameFiles& game) {
    // The shift stands before the resting grip, so it moves the hand back and down along the gun's
    // axes and not along the hand's.
    const Rig rest = WithLeft({}, {Frame{{-0.02f, 0, -0.018f}} * LeftHandAtRest(), 14});
    const Rig kicked = rest.Carried({-0.05f, 0, 0.006f}, 0, 3.5f, 2),
              canted = rest.Carried({0.03f, 0.01f, 0}, 4, 5, -16);
    // The bolt turns by `lifted` degrees about a line just above the bore and slides back by
    // `drawn`. The hand's place is a point on the bolt, moved with it, less a fixed offset: with
    // nothing lifted and 0.07 drawn, the point goes from x -0.03 to -0.1 and the hand to -0.12.
    // The hand's own turn doesn't change.
    const auto working = [&](float lifted, float drawn) {
        const Frame bolt = Frame{{-drawn, 0, 0}} * Hinged({0, 0, kBore + 0.004f}, Angles(0, 0, -lifted));
        return canted.With(&Rig::bolt, bolt)
            .With(&Rig::right,
                  Hand{{bolt * Vec3{-0.03f, -0.054f, 0.06f} - Vec3{0.02f, 0.012f, 0.02f}, Angles(10, 5, 20)}, -12});
    };
    MapWriter map = BeginMap(game, "marksman", rest, rest);
    map.Add(kFire, "fire", Through(2, {{0, kicked}}));
    // The recoil holds the working of the bolt as well: lifted by 40, drawn, pushed home, and
    // turned down again. It is lifted fully before it slides, and is back at 0 before the hand
    // returns to the grip.
    map.Add(kRecoil, "recoil",
            Through(28, {{0, kicked},
                         {0.17f, rest},
                         {0.32f, working(0, 0)},
                         {0.41f, working(40, 0)},
                         {0.54f, working(40, 0.07f)},
                         {0.67f, working(40, 0)},
                         {0.76f, working(0, 0)},
                         {0.98f, rest}}));
    const Hand grip = Round({0.14f, 0, -0.025f}, 18);
    map.Add(kReload, "reload",
            ChangingMagazine(94, rest, rest.Carried({0.04f, 0.03f, 0.04f}, 15, 13, 36), grip, {0, 0, -1},
                             Round({0.14f, 0, -0.045f}, 45)));
}

void AddMachineGunClips(GameFiles& game) {
    const Rig rest = WithLeft({}, {Frame{{0.04f, 0, -0.01f}} * LeftHandAtRest(), 18});
    MapWriter map = BeginMap(game, "mgun", rest, rest);
    AddKick(map, rest, rest.Carried({-0.022f, 0, 0}, 0, 0.4f, -1.2f).With(&Rig::magazine, Frame{{0, -0.003f, 0.003f}}),
            2);

    const Rig shown = rest.Carried({0.1f, 0.04f, 0.02f}, 20, 9, 12);
    const auto at_cover = [&](float degrees) {
        // The cover swings on a hinge at its front end. The same frame moves the point where the
        // palm lies, so the hand goes up with it; at 0 degrees that point is simply {0.02, 0.01,
        // 0.105}.
        const Frame cover = Hinged({0.245f, 0, 0.102f}, Angles(0, -degrees));
        return WithLeft(shown, Upon(cover * Vec3{0.02f, 0.01f, 0.105f})).With(&Rig::cover, cover);
    };
    const Hand on_box = {{{0.17f, 0.077f, -0.092f}, LeftHandAtRest().turn}, 70};  // under its edge
    // The cover stays open at 65 degrees while the box moves. WithMagazineAt replaces the hand
    // that at_cover put on the cover.
    const auto box = [&](const Frame& moved) { return WithMagazineAt(at_cover(65), on_box, moved); };
    // A stop on the way, further out to the left than the grip on the box, so that the hand goes
    // round the box and not through it.
    const Rig beside_box = WithLeft(at_cover(65), {{{0.17f, 0.18f, 0.01f}, LeftHandAtRest().turn}, 60});
    // The gun dips as the cover is slammed. The next keys start from the closed cover.
    Rig shut = at_cover(0);
    shut.carry.origin.z -= 0.018f;
    // The right hand moves by the same `x` as the bolt: at -0.11 it is at 0.145 - 0.11 = 0.035.
    // Carried comes last and replaces the carry of `shown`, which rolls the gun to the other side.
    const auto cocking = [&](float x) {
        return WithBoltAt(shown, x)
            .With(&Rig::right, Hand{{{0.145f + x, -0.055f, 0.058f}, Angles(0, 0, -60)}})
            .Carried({0.09f, 0.04f, 0.02f}, 10, 9, -14);
    };
    // Each pair of equal or close poses is a short rest, and the poses at 0.59 to 0.73 undo those
    // at 0.15 to 0.22: the box goes in, the hand comes round it and returns to the cover before
    // that is shut.
    map.Add(kReload, "reload",
            Through(171, {{0, rest},
                          {0.07f, at_cover(0)},
                          {0.09f, at_cover(0)},
                          {0.15f, at_cover(65)},
                          {0.185f, beside_box},
                          {0.22f, box({})},
                          {0.26f, box({{0, 0.06f, -0.02f}})},
                          {0.35f, box(MagazineAway())},
                          {0.45f, box(MagazineAway())},
                          {0.55f, box({{0, 0.06f, -0.02f}})},
                          {0.59f, box({})},
                          {0.615f, beside_box},
                          {0.64f, WithLeft(at_cover(65), Upon({0.16f, 0.03f, 0.09f}))},
                          {0.68f, WithLeft(at_cover(65), Upon({0.16f, 0.01f, 0.085f}))},
                          {0.73f, at_cover(65)},
                          {0.77f, shut},
                          {0.84f, cocking(0)},
                          {0.88f, cocking(-0.11f)},
                          {0.91f, cocking(0)},
                          {0.99f, rest}}));
}

void AddPistolClips(GameFiles& game) {
    const Rig rest = WithLeft({}, {{{0.012f, 0.006f, -0.026f}, Angles(-14, -32)}, 6});
    // The slide stays back in the empty pose and throughout the kick. It is also the base of the
    // pose in which the magazine is changed.
    const Rig slide_back = WithBoltAt(rest, -0.036f);
    MapWriter map = BeginMap(game, "pistol", rest, slide_back, kPistolSightLine);
    const Rig kicked = slide_back.Carried({-0.025f, 0, 0.004f}, 0, 8);
    map.Add(kFire, "fire", Through(2, {{0, kicked}}));
    // The muzzle climbs a little more, from 8 to 10 degrees, while the slide runs forward to 0;
    // then the gun sinks to rest.
    map.Add(kRecoil, "recoil", Through(4, {{0, kicked}, {0.3f, rest.Carried({-0.02f, 0, 0.005f}, 0, 10)}, {1, rest}}));
    map.Add(kReload, "reload",
            ChangingMagazine(46, rest, slide_back.Carried({0, 0.02f, 0.06f}, 22, 26, 26),
                             {{{-0.036f, 0, -0.095f}, Angles(-30, -10)}, 20}, {-0.32f, 0, -0.95f}, rest.left));
}

// He pumps it after every shot, and feeds three shells in from below.
void AddShotgunClips(GameFiles& game) {
    const Rig rest = WithLeft({}, {Frame{{0.05f, 0, -0.014f}} * LeftHandAtRest(), 12});
    // The hand and the bolt go back by the same amount, so the hand stays on the pump. With `back`
    // at 0 this is the pose that was passed in, as long as its bolt is at 0.
    const auto pumped = [&](const Rig& rig, float back) {
        return WithBoltAt(WithLeft(rig, {Frame{{-back, 0, 0}} * rig.left.grip, rig.left.open}), -back);
    };
    const Rig kicked = rest.Carried({-0.05f, 0, 0.008f}, 0, 5, 2), lowered = rest.Carried({0.02f, 0.01f, 0}, 3, 3, -8);
    MapWriter map = BeginMap(game, "shotgun", rest, rest, kShotgunSightLine);
    map.Add(kFire, "fire", Through(2, {{0, kicked}}));
    map.Add(kRecoil, "recoil",
            Through(19, {{0, kicked},
                         {0.3f, lowered},
                         {0.5f, pumped(lowered, 0.09f)},
                         {0.6f, pumped(lowered, 0.09f)},
                         {0.78f, pumped(lowered, 0)},
                         {1, rest}}));

    const Rig shown = rest.Carried({0.05f, 0.04f, 0.05f}, 18, 16, 42);
    const Hand on_shell = {{{0.1f, 0.004f, 0.028f}, Angles(-30, 20)}, 24};
    // The magazine's bone is the shell here. All three shells are this one, which goes back down
    // with the hand after each time it reaches `home`.
    const auto shell = [&](const Frame& moved) { return WithMagazineAt(shown, on_shell, moved); };
    const Rig fetched = shell({{0, 0.04f, -0.4f}}), offered = shell({{-0.02f, 0, -0.03f}}), home = shell({});
    map.Add(kReload, "reload",
            Through(84, {{0, rest},
                         {0.12f, fetched},
                         {0.22f, offered},
                         {0.27f, home},
                         {0.38f, fetched},
                         {0.47f, offered},
                         {0.52f, home},
                         {0.63f, fetched},
                         {0.72f, offered},
                         {0.77f, home},
                         {0.86f, shown},
                         {0.99f, rest}}));
}

// The cylinder swings out to the left, is shaken empty, filled, and struck home. Its rounds are the "cover".
void AddRevolverClips(GameFiles& game) {
    const Rig rest = WithLeft({}, {{{0.012f, 0.006f, -0.026f}, Angles(-14, -32)}, 6});
    MapWriter map = BeginMap(game, "revolver", rest, rest, kPistolSightLine);
    const Rig kicked = rest.Carried({-0.03f, 0, 0.008f}, 0, 14);
    map.Add(kFire, "fire", Through(2, {{0, kicked}}));
    map.Add(kRecoil, "recoil", Through(9, {{0, kicked}, {0.2f, rest.Carried({-0.02f, 0, 0.008f}, 0, 16)}, {1, rest}}));

    const Rig up = rest.Carried({-0.02f, 0.03f, 0.06f}, 24, 48, 10),
              level = rest.Carried({0, 0.03f, 0.05f}, 26, -14, 24);
    const auto opened = [](const Rig& rig, float degrees, const Hand& left, Vec3 rounds_out = {}) {
        // The hinge lies 0.035 below the bore and runs along it. The rounds take the cylinder's
        // turn and are then shifted along the gun's axes, so {-0.03, 0, 0} draws them straight
        // back out of the cylinder.
        const Frame cylinder = Hinged({0, 0, kBore - 0.035f}, Angles(0, 0, -degrees));
        return WithLeft(rig, left).With(&Rig::magazine, cylinder).With(&Rig::cover, Frame{rounds_out} * cylinder);
    };
    const Hand aside = {{{0.03f, 0.045f, 0.045f}, Angles(-35, 10)}, 30},
               behind = {{{-0.03f, 0.05f, 0.05f}, Angles(-35, 10)}, 20};
    // The rounds fly out behind by 0.42. By 0.52 the same bone has gone down to where the left
    // hand waits, and from there it comes up as the new rounds, which are pushed in at 0.74 before
    // the cylinder closes.
    map.Add(kReload, "reload",
            Through(64, {{0, rest},
                         {0.14f, opened(level, 0, aside)},
                         {0.2f, opened(level, 85, aside)},
                         {0.3f, opened(up, 85, aside)},
                         {0.36f, opened(up.Carried({0, 0, 0.02f}, 24, 52, 10), 85, aside, {-0.03f, 0, 0})},
                         {0.42f, opened(up, 85, aside, {-0.5f, 0, 0})},
                         {0.52f, opened(level, 85, Away(), {0, 0.17f, -0.55f})},
                         {0.66f, opened(level, 85, behind, {-0.05f, 0, 0})},
                         {0.74f, opened(level, 85, behind)},
                         {0.82f, opened(level, 85, aside)},
                         {0.87f, opened(level, 0, aside)},
                         {1, rest}}));
}

// It is loaded at its mouth, which he lowers towards himself. `on_rocket` is where he holds the loaded rocket.
void AddLauncherClips(GameFiles& game, std::string_view name, int reload_frames, const Hand& on_rocket) {
    const Rig rest = WithLeft({}, {{{0.214f, 0, -0.008f}, Angles(-15, -17)}});  // round the second grip
    const Frame in_his_pack = {{0.1f, 0.2f, -0.9f}, Angles(0, 50)};
    // The magazine's bone is the rocket. An empty launcher still has it, but far below the view.
    const Rig empty = rest.With(&Rig::magazine, in_his_pack);
    MapWriter map = BeginMap(game, name, rest, empty);
    const Rig kicked = empty.Carried({-0.06f, 0, 0.008f}, -1, 3.5f, 2);
    map.Add(kFire, "fire", Through(6, {{0.6f, rest}, {0.8f, kicked}}));
    map.Add(kRecoil, "recoil", Through(15, {{0, kicked}, {1, empty}}));

    const Rig shown = empty.Carried({-0.08f, -0.06f, -0.1f}, 32, 14, 10);
    const auto loading = [&](const Frame& rocket) { return WithMagazineAt(shown, on_rocket, rocket); };
    // The rocket goes on to its place while the opened hand stays near the mouth: from the key
    // before, the rocket moves back 0.22 and the hand 0.02.
    const Rig home = WithLeft(shown, {Frame{{0.2f, 0, 0}} * on_rocket.grip, 50}).With(&Rig::magazine, Frame{});
    // The hand goes down alone first and meets the rocket in the pack at 0.3, where the rocket
    // already is in `empty`. Then both move together until `home`. The clip ends in `rest`, with
    // the rocket loaded.
    map.Add(kReload, "reload",
            Through(reload_frames, {{0, empty},
                                    {0.2f, WithLeft(shown, Away())},
                                    {0.3f, loading(in_his_pack)},
                                    {0.48f, loading({{0.52f, 0.03f, 0}, Angles(12, 5)})},
                                    {0.55f, loading({{0.48f, 0, 0}})},
                                    {0.7f, loading({{0.22f, 0, 0}})},
                                    {0.78f, home},
                                    {0.98f, rest}}));
}

// What is thrown, laid or used

Rig OneHanded(float open = 0) { return {.right = {{}, open}, .left = Away(), .one_handed = true}; }
// The right hand's grip is an empty frame, so the item's origin is at that hand and both turn
// about it.
Rig TwoHanded(float open, const Hand& left) { return {.right = {{}, open}, .left = left}; }

// Behind the camera.
Rig LetGo(Rig rig) {
    // Undoing the carry puts the item at the same place in the view whatever pose the hand is in,
    // as BonesOf multiplies by the carry again.
    rig.item = rig.carry.Inverse() * Frame{{-0.6f, -0.3f, -1.2f}};
    rig.right.open = rig.left.open = 65;
    return rig;
}

// The item leaves the hand at the last key but one of `throwing`, which is the fire's start delay. The hand goes down
// in the recoil, and brings the next one up in the reload.
void AddPartingClips(GameFiles& game, std::string_view name, const Rig& rest, const Rig& drawn, const Rig& released) {
    const Rig down = rest.Carried({0, 0, -0.45f}, 0, -30);
    Rig through = released;
    // The first factor shifts the hand in the view's axes, the last one turns it about its own
    // origin, so that it follows through downwards.
    through.carry = Frame{{0.03f, 0.03f, -0.16f}} * released.carry * Frame{{}, Angles(0, -25)};
    MapWriter map = BeginMap(game, name, rest, LetGo(down), 0);
    // The keys at 7/12 and 8/12 fall on the neighbouring frames 7 and 8 of 12. No sampled frame
    // therefore shows the item on its way behind the camera. A change of the number of frames must
    // change these keys too.
    map.Add(
        kFire, "fire",
        Through(12,
                {{0, rest}, {0.33f, drawn}, {7 / 12.0f, released}, {8 / 12.0f, LetGo(released)}, {1, LetGo(through)}}));
    map.Add(kRecoil, "recoil", Through(6, {{0, LetGo(through)}, {1, LetGo(down)}}));
    // `down` has an item in the hand again. It is swapped in while the hand is low, where the
    // recoil has left it.
    map.Add(kReload, "reload", Through(18, {{0.2f, down}, {1, rest}}));
}

void AddThrowingClips(GameFiles& game, std::string_view name, float open) {
    const Rig rest = OneHanded(open);
    AddPartingClips(game, name, rest, rest.Carried({-0.2f, -0.1f, 0.16f}, 10, 60),
                    rest.Carried({0.2f, 0.05f, 0.17f}, 10, 5, -30));
}

// With both hands, from below.
void AddLayingClips(GameFiles& game, std::string_view name, Vec3 left_hand) {
    const Rig rest = TwoHanded(35, {{left_hand}, 35});
    AddPartingClips(game, name, rest, rest.Carried({-0.06f, 0, -0.03f}, 0, -8), rest.Carried({0.2f, 0, 0}, 0, -5));
}

// A cut from the right across the middle of the view.
void AddKnifeClips(GameFiles& game) {
    // The grip itself is turned, so that the knife points forward out of the fist while the hand
    // is at a slant.
    const Rig rest = OneHanded(-8).With(&Rig::right, Hand{{{}, Angles(0, -55)}, -8}).Carried({}, 18, 22, -12);
    const Rig drawn = rest.Carried({0.04f, -0.08f, 0.12f}, -20, 30, 45);
    const Rig cut = rest.Carried({0.2f, 0.15f, 0.08f}, -8, 8, 62),
              through = rest.Carried({0.06f, 0.38f, -0.06f}, 30, -5, 70);
    MapWriter map = BeginMap(game, "knife", rest, rest, 0);
    // Three stretches with an even pace in each, that meet at the poses: of 8 frames, frame 2
    // (0.25) is `drawn`, frame 5 (0.625) is `cut` and frame 8 is `through`. At each limit the next
    // stretch starts with a share of 0, so there is no jump.
    map.Add(kFire, "fire", Sampled(8, false, [&](float time) {
                if (time < 0.25f) return Mix(rest, drawn, time * 4);
                return time < 0.625f ? Mix(drawn, cut, (time - 0.25f) / 0.375f)
                                     : Mix(cut, through, (time - 0.625f) / 0.375f);
            }));
    map.Add(kRecoil, "recoil",
            Through(9, {{0, through}, {0.5f, rest.Carried({-0.04f, 0.1f, -0.1f}, 40, 5)}, {1, rest}}));
}

// His left hand goes to the mouth with the next shell.
void AddMortarClips(GameFiles& game) {
    const Rotation tube = Angles(0, 57), along_tube = tube * LeftHandAtRest().turn;
    const Rig rest = WithLeft({}, {{{0.29f, 0.06f, 0.02f}, along_tube}, 42});
    const Rig kicked = rest.Carried({-0.03f, 0, -0.05f}, 0, 2);
    const Hand on_shell = {{{0.37f, 0.06f, 0.143f}, along_tube}, 26};
    // The shell and the hand on it move along the tube's own direction, so the shell stays in line
    // with the bore at each length.
    const auto above = [&](float length) { return WithMagazineAt(rest, on_shell, {tube.forward * length}); };
    const Rig away = WithMagazineAt(rest, on_shell, {{-0.25f, 0.25f, -0.7f}});
    // The hand stays where it held the shell at 0.16 and opens, while the shell is already in its
    // place. Between these two keys it thus slides down the tube out of the hand.
    const Rig dropped = WithLeft(rest, {above(0.16f).left.grip, 60});
    MapWriter map = BeginMap(game, "mortar", rest, rest, 0);
    map.Add(kFire, "fire", Through(13, {{0.72f, rest}, {0.82f, kicked}}));
    map.Add(kRecoil, "recoil", Through(10, {{0, kicked}, {1, rest}}));
    // Starts with the hand at rest but the shell out of the tube, at the place where the hand
    // takes it at 0.2.
    const Rig emptied = rest.With(&Rig::magazine, away.magazine);
    map.Add(kReload, "reload",
            Through(54, {{0, emptied},
                         {0.2f, away},
                         {0.3f, away},
                         {0.56f, above(0.27f)},
                         {0.72f, above(0.16f)},
                         {0.79f, dropped},
                         {0.98f, rest}}));
}

// Held out for as long as it takes, and brought back.
void AddUsingClips(GameFiles& game, std::string_view name, const Rig& rest, const Rig& in_use, int frames) {
    MapWriter map = BeginMap(game, name, rest, rest, 0);
    // The recoil must start from `in_use`, as this clip ends there. Such items get no reload clip.
    map.Add(kFire, "fire", Through(frames, {{0, rest}, {0.6f, in_use}}));
    map.Add(kRecoil, "recoil", Through(10, {{0, in_use}, {1, rest}}));
}

}  // namespace

void AddWeaponClips(GameFiles& game) {
    AddRifleClips(game);
    AddMarksmanClips(game);
    AddMachineGunClips(game);
    AddPistolClips(game);
    AddShotgunClips(game);
    AddRevolverClips(game);
    const Rotation from_below = LeftHandAtRest().turn;
    // The two launchers differ in how far the hand opens round the rocket, 30 degrees against 6.
    AddLauncherClips(game, "launcher", 104, {{{0.27f, 0, kBore}, from_below}, 30});
    AddLauncherClips(game, "raidlnch", 104, {{{0.27f, 0, kBore}, from_below}, 6});
    // The first pair names its type so that the plain braces after it can be read as pairs too.
    for (const auto& [name, frames] : {std::pair{"missile", 124}, {"topattack", 144}, {"guided", 164}})
        AddLauncherClips(game, name, frames, {{{0.37f, 0, 0.09f}, from_below}, 30});
    AddMortarClips(game);
    AddKnifeClips(game);

    // The last number is how far the fingers open round the item.
    AddThrowingClips(game, "grenade", 24);
    AddThrowingClips(game, "stone", 32);
    AddThrowingClips(game, "flare", 0);
    AddLayingClips(game, "satchel", {0, 0.2f, 0});
    AddLayingClips(game, "claymore", {0, 0.2f, 0});
    AddLayingClips(game, "mine", {0, 0.22f, 0});

    const Rig in_fist = OneHanded(6), open_wide = OneHanded(22);
    AddUsingClips(game, "detonator", in_fist, in_fist.Carried({0.03f, 0.03f, 0.02f}, 8, -10), 6);
    AddUsingClips(game, "radio", open_wide, open_wide.Carried({-0.1f, -0.02f, 0.07f}, 12, 14, -18), 30);

    const Rig kit = TwoHanded(0, Round({0.08f, 0.125f, 0}, 45));
    AddUsingClips(game, "medkit", kit, kit.Carried({0.16f, 0.06f, 0.02f}, 0, -35), 31);
}

}  // namespace clips
