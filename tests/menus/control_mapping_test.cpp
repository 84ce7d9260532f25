// Which keys a command has after the player caught another, and which commands the controls page warns of.
#include "menus/options/control_mapping.h"

#include <gtest/gtest.h>

namespace {

KeyEvent Key(uint8_t key, bool extended = false) { return {.key = key, .extended = extended}; }

TEST(ControlMapping, ACaughtKeyTakesItsPlaceBesideTheOthers) {
    struct {
        int16_t first, second;
        KeyEvent caught;
        int16_t new_first, new_second;
    } cases[] = {
        {0, 0, Key('C'), 'C', 0},       {'A', 0, Key('C'), 'A', 'C'},
        {'A', 'B', Key('C'), 'C', 'B'}, {0, 'B', Key('C'), 0, 'C'},
        {'A', 'B', Key('A'), 'A', 0},  // pressed again, it stays alone
        {'A', 'B', Key('B'), 'B', 0},   {'A', 0, Key(kKeyEnter, true), 'A', kKeyPadEnter},
    };
    for (const auto& c : cases) {
        BoundKeys keys = {.key1 = c.first, .key2 = c.second};
        EXPECT_TRUE(ctlmap_AssignKey(keys, c.caught));
        EXPECT_EQ(keys.key1, c.new_first);
        EXPECT_EQ(keys.key2, c.new_second);
    }
}

TEST(ControlMapping, CtrlCountsOnlyByItselfAndIsNoKeyAlone) {
    struct {
        KeyEvent caught;
        int16_t modifier;
    } cases[] = {
        {{.key = 'C', .ctrl = true}, kKeyCtrl},
        {{.key = 'C', .ctrl = true, .shift = true}, 0},
        {{.key = 'C', .ctrl = true, .repeat = true}, 0},
        {{.key = kKeyHome, .ctrl = true, .extended = true}, 0},
    };
    for (const auto& c : cases) {
        BoundKeys keys = {};
        EXPECT_TRUE(ctlmap_AssignKey(keys, c.caught));
        EXPECT_EQ(keys.key1, c.caught.key);
        EXPECT_EQ(keys.key1_mod, c.modifier);
    }
    BoundKeys keys = {};
    EXPECT_FALSE(ctlmap_AssignKey(keys, {.key = kKeyCtrl, .ctrl = true}));
}

TEST(ControlMapping, CommandsConflictWhenOnePressSetsBothOff) {
    constexpr uint32_t kBindable = 0x4000000;
    const KeyBinding fire = {.flags = kBindable, .modes = 1, .keys = {.key1 = 'F', .mouse = 1}};
    const auto conflicts = [&](KeyBinding other) {
        const KeyBinding both[] = {fire, other};
        return ctlmap_Conflicts(both, 0) && ctlmap_Conflicts(both, 1);
    };
    EXPECT_TRUE(conflicts({.flags = kBindable, .modes = 3, .keys = {.key2 = 'F'}}));
    EXPECT_TRUE(conflicts({.flags = kBindable, .modes = 1, .keys = {.mouse = 1}}));
    EXPECT_FALSE(conflicts({.flags = kBindable, .modes = 2, .keys = {.key1 = 'F'}}));  // for spectators
    EXPECT_FALSE(conflicts({.flags = kBindable, .modes = 1, .keys = {.key1 = 'F', .key1_mod = kKeyCtrl}}));
    EXPECT_FALSE(conflicts({.flags = 0, .modes = 1, .keys = {.key1 = 'F'}}));
}

}  // namespace
