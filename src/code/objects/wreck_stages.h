// code/objects/wreck_stages.h
//
// How a destroyed thing falls: after its item's delay, in five stages that overlap. Its wreck may then give way to a
// second one. What stands there as a wreck is also what rounds and people meet.
#pragma once

struct DCB;

inline constexpr int kFallStages = 5;

struct FallTimes {
    float ticks;            // since it began to fall
    float length, spacing;  // of the stages, in ticks

    float ShareOf(int stage) const { return (ticks - static_cast<float>(stage) * spacing) / length; }
    float Progress() const { return ticks / (length + (kFallStages - 1) * spacing); }  // 1 at the end, and growing
};
FallTimes wreck_FallTimes(const DCB& object);

enum class SecondWreck { kHidden, kBesideFirst, kAlone };

// What is to be seen just now of the second wreck of a destroyed thing that has one.
SecondWreck wreck_SecondOf(const DCB& object);

// Call with each of the object's updates: puts the second wreck in the first one's place when it is time.
void wreck_Settle(DCB& object);
