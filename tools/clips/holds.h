// tools/clips/holds.h
//
// What a soldier's arms do with his weapons. The game points a player's weapon along his aim in most actions, whatever
// the hand does, so `ready` and `aimed` hold it level and straight ahead.
#pragma once

#include "tools/clips/body.h"

namespace clips {

struct Carry {
    Arms at_ease, ready, aimed;
    Arms (*reloading)(float time);
};

Carry RifleCarry();
Carry PistolCarry();
Carry LauncherCarry();
Carry EmptyHands();

Limb LoweredAtHisSide();  // the right arm, with his weapon, while the left one is busy

Arms KnifeHold();
Arms GrenadeHold();
Arms DesignatorHold();
Arms AtAFallenMansCollar();
Arms AtTheEyes();  // binoculars, or a designator that is looked through

Arms Stabbing(float time);
Arms Throwing(float time);
Arms Beckoning(float time);  // with the left hand, over his head

// Both hands moved together, with what they hold.
Arms Shifted(Arms arms, const Frame& by);

// The right hand there, and the left one its mirror image.
Arms BothHands(const Limb& right);

}  // namespace clips
