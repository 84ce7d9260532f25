// tools/clips/portrait.cpp
//
// The soldier on the profile page. He has nothing in his hands, and begins and ends everything as he stands at rest.
#include "tools/clips/moves.h"
#include "tools/clips/sample_clips.h"

namespace clips {
namespace {

constexpr Limb kHangingHand = {{{0.02f, -0.25f, -0.6f}, {}}, {-1, -0.35f, 0}};

Arms AtHisSides() {
    Limb hand = kHangingHand;
    hand.end.turn = Angles(8, -75);
    return BothHands(hand);
}

Stance Relaxed() {
    Stance stance = Standing(AtHisSides());
    stance.pelvis = Angles(-6);
    stance.chest = Angles(-3, -1);
    stance.left_leg = FootAt({0.03f, 0.13f, 0}, 12);
    stance.right_leg = FootAt({-0.05f, -0.14f, 0}, -18);
    return stance;
}

Clip Looking(float degrees) {
    Stance aside = Relaxed();
    aside.chest = Angles(0.2f * degrees) * aside.chest;
    aside.arms.shoulders = Angles(0.2f * degrees);
    aside.arms.neck = Angles(0.5f * degrees);
    aside.arms.head = Angles(degrees, 4);
    return Once(96, [&](float time) {
        return Solve(Keyed<Stance>(time, {{0, Relaxed()}, {0.2f, aside}, {0.75f, aside}, {1, Relaxed()}}));
    });
}

// He salutes.
Clip Saluting() {
    Stance straight = Relaxed();
    straight.pelvis = straight.chest = {};
    straight.left_leg = FootAt({0, 0.1f, 0}, 10);
    straight.right_leg = FootAt({0, -0.1f, 0}, -10);
    Stance saluting = straight;
    saluting.arms.right = {{{0.13f, -0.13f, 0.24f}, Angles(75, 25)}, {0.1f, -1, -0.25f}};
    return Once(96, [&](float time) {
        return Solve(Keyed<Stance>(time, {{0, Relaxed()},
                                          {0.18f, straight},
                                          {0.32f, saluting},
                                          {0.66f, saluting},
                                          {0.8f, straight},
                                          {1, Relaxed()}}));
    });
}

// The page looks him in the eyes from where his pelvis would be a little higher.
Clip Lifted(Clip clip) {
    clip.has_positions = true;
    for (ClipFrame& frame : clip.frames) {
        for (Frame& bone : frame.bones) bone.origin = {};
        frame.bones[0].origin = {0, 0, 1.0f / 12};
    }
    return clip;
}

}  // namespace

void AddPortraitClips(GameFiles& game) {
    const Clip idle = Lifted(Breathing(Relaxed()));
    game.packed["Dt1rst.bad"] = EncodeClip(idle);
    game.packed["PI_Idle.BAD"] = EncodeClip(idle);
    game.packed["PI_lookL.BAD"] = EncodeClip(Lifted(Looking(40)));
    game.packed["PI_LookR.BAD"] = EncodeClip(Lifted(Looking(-40)));
    game.packed["PI_actv.BAD"] = EncodeClip(Lifted(Saluting()));
}

}  // namespace clips
