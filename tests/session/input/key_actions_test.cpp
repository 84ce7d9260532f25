// From a key, a button or an axis to the action that is carried out.
#include "characters/chase_camera.h"
#include "code/objects/lifetime.h"
#include "hud/layout.h"
#include "hud/tips.h"
#include "netgame/messages/to_host.h"
#include "session/game_record.h"
#include "session/input/action_effects.h"
#include "session/input/input_record.h"
#include "session/input/joystick.h"
#include "terrain/sky/env_def.h"
#include "tests/session/player_at_keys.h"
#include "tests/support/virtual_joystick.h"

namespace {

using KeyActionsTest = PlayerAtKeys;

void MouseMessage(PlMessageId id, uint32_t word = 0) { Mouse_HandleMessage({id, word}, false); }

TEST_F(KeyActionsTest, TheDefaultsAreCompleteAndNoTwoPressesCollide) {
    std::set<std::string> names;  // by which "default.key" and the console know them
    for (const KeyAction& row : KeyActions) {
        if (row.id == 0) continue;
        EXPECT_FALSE(row.label.empty()) << row.id;
        const bool has_name = row.category != ActCategory::kCheat;
        EXPECT_TRUE(!has_name || names.insert(row.config_name.c_str()).second) << row.id;
    }
    for (const KeyAction& row : KeyActions) {
        if (row.key1 == 0 || row.flags.HasAny({ActFlag::kHeld, ActFlag::kOnlyDown}) ||
            !row.modes.Has(ActMode::kPlaying))
            continue;
        if (row.key1_mod != 0) Down(row.key1_mod);
        input_KeyToAction({.key = static_cast<uint8_t>(row.key1)});
        EXPECT_EQ(input_PopAction(), InputAction{row.id}) << row.label.c_str();
        key_ClearDownState();
    }
    Frame();  // hears what was let go
}

TEST_F(KeyActionsTest, AModifierChoosesAnotherActionAndShiftOnlyMarksIt) {
    EXPECT_EQ(Press('1'), Actions{{201}});
    EXPECT_EQ(Press('1', kKeyCtrl), Actions{{kActionFirstSeat}});
    EXPECT_EQ(Press('1', kKeyShift), (Actions{{.id = 201, .alternate = true}}));

    MouseMessage(PlMessageId::kMouseWheel, kWheelNotch << 16);
    Down(kKeyCtrl);
    MouseMessage(PlMessageId::kMouseWheel, kWheelNotch << 16);
    EXPECT_EQ(Frame(), (Actions{{kActionPreviousWeapon}, {kActionScopeZeroUp}}));
}

// Otherwise a key that he adds with Ctrl shuts off the plain one and the button, or acts without Ctrl.
TEST_F(KeyActionsTest, EachKeyOfAnActionAndItsButtonHasItsOwnModifier) {
    for (const int32_t id : {kActionProne, kActionUse}) {  // by a press, and held
        KeyAction& action = KeyActions[id];
        action.key2_mod = kKeyCtrl;
        action.mouse = kBindMiddleButton;
        input_BuildActiveLists();
        EXPECT_EQ(Press(action.key1), Actions{{id}});
        EXPECT_EQ(Press(action.key2), id == kActionUse ? Actions{{id}} : Actions{}) << "what is held needs no modifier";
        EXPECT_EQ(Press(action.key2, kKeyCtrl), Actions{{id}});
    }
    MouseMessage(PlMessageId::kMiddleDown, kMouseWordMiddle);
    EXPECT_EQ(Frame(), (Actions{{kActionProne}, {kActionUse}}));
}

TEST_F(KeyActionsTest, AButtonOfTheProfileActsAsSoonAsItIsTakenUp) {
    keys_BuildList();
    profile_MergeBindings(profile_Active());
    auto& bindings = profile_Active().bindings;
    std::ranges::find(bindings, int16_t{kActionProne}, &KeyBinding::code)->keys.mouse = 0;
    std::ranges::find(bindings, int16_t{kActionReload}, &KeyBinding::code)->keys.mouse = kBindMiddleButton;
    profile_CopyStartValues();
    MouseMessage(PlMessageId::kMiddleDown, kMouseWordMiddle);
    EXPECT_EQ(Frame(), Actions{{kActionReload}});
    profile_Active() = {};
}

TEST_F(KeyActionsTest, HeldActionsComeEveryTickAndSomeAgainOnRelease) {
    Down('W');
    Down('F');
    MouseMessage(PlMessageId::kLeftDown, kMouseWordLeft);
    EXPECT_EQ(Frame(), (Actions{{kActionFireWeapon}, {kActionSpecialWeapon}, {kActionForward}}));
    EXPECT_EQ(input_ActionHeldBy(kActionFireWeapon), InputDevice::kMouse);
    EXPECT_EQ(Frame(), Actions{{kActionForward}});
    Up('W');
    Up('F');
    MouseMessage(PlMessageId::kLeftUp);
    EXPECT_EQ(Frame(), (Actions{{.id = kActionFireWeapon, .val3 = kReleaseMarker},
                                {.id = kActionSpecialWeapon, .val3 = kReleaseMarker}}));
    EXPECT_EQ(Frame(), Actions{});

    // So short a press that no tick sees the key down.
    Down('G');
    Up('G');
    EXPECT_EQ(Frame(), Actions{{kActionUse}});
    EXPECT_EQ(Frame(), Actions{});
}

TEST_F(KeyActionsTest, TheMouseTurnsByItsSensitivityUnlessItDrivesACursor) {
    MouseState.dx = 10;
    MouseState.dy = 3;
    EXPECT_EQ(Frame(), (Actions{{kActionLookPitch, -6}, {kActionTurnBy, 20}}));
    key_DoAction({kActionFlipMouse});
    EXPECT_EQ(Frame(), (Actions{{kActionLookPitch, 6}, {kActionTurnBy, 20}}));
    OverlayState.cursor_mode = true;
    EXPECT_EQ(Frame(), Actions{});
}

TEST_F(KeyActionsTest, AJoystickButtonActsOnceForEachPressAndAnAxisAllTheTime) {
    VirtualJoystick stick(2);
    joy_Init();
    stick.SetButton(1, true);
    stick.SetAxis(1, -32768);
    EXPECT_EQ(Frame(), Actions{});
    profile_Active().controls.joystick_enabled = 1;
    EXPECT_EQ(Frame(), (Actions{{kActionFireWeapon}, {kActionForward, -1023}}));
    profile_Active().controls.invert_joystick = 1;
    EXPECT_EQ(Frame(), (Actions{{kActionForward, 1023}}));
    stick.SetAxis(1, 0);
    stick.SetButton(1, false);
    Frame();
    stick.SetButton(1, true);
    EXPECT_EQ(Frame(), Actions{{kActionFireWeapon}});
    joy_Shutdown();
}

TEST_F(KeyActionsTest, TheQueuesHold32AndDeferredActionsAreMarked) {
    for (int count = 0; count < 40; ++count) input_QueueAction({kActionReload});
    EXPECT_EQ(Frame().size(), 32u);

    input_DeferAction({kActionReload, 1, 2, 3});
    input_DeferAction(kActionSpectatorMode);  // not for one who plays
    EXPECT_EQ(Frame(), (Actions{{kActionReload, 1, 2, kDeferredMarker}}));

    input_SetActionLock(true);
    EXPECT_EQ(Press(kKeyF1), Actions{});
    EXPECT_EQ(Press('R'), Actions{{kActionReload}});
}

TEST_F(KeyActionsTest, HisStateDecidesWhatHeMayDo) {
    const auto passes = [](InputAction action) {
        offered.clear();
        key_DoAction(action);
        return !offered.empty();
    };
    EXPECT_FALSE(passes({kActionCallMedic}));
    LocalPlayer.dcb->flags.Set(DcbFlag::kDead);
    EXPECT_EQ(Press('9'), Actions{{kActionCallMedic}});
    EXPECT_FALSE(passes({kActionJump}));
    LocalPlayer.dcb->flags.Clear(DcbFlag::kDead);

    for (bool* hindrance : {&SessionClock.paused, &ClientSession.choosing, &MissionRun.end_sequence}) {
        *hindrance = true;
        EXPECT_FALSE(passes({kActionJump, 0, 0, kDeferredMarker}));
        EXPECT_EQ(passes({kActionJump, 0, 0, kCinematicMarker}), hindrance == &MissionRun.end_sequence);
        EXPECT_TRUE(passes({kActionHelp}));
        *hindrance = false;
    }

    EXPECT_TRUE(passes({kActionCheatHealth}));
    net_SetConnectType(ConnectType::kLan);
    EXPECT_FALSE(passes({kActionCheatHealth}));
    EXPECT_TRUE(passes({123456}));  // a number from a damaged profile or file
}

TEST_F(KeyActionsTest, EscapeClosesOneThingAtATimeAndOverlaysCloseEachOther) {
    Press('O');
    Press(kKeyF1);
    EXPECT_TRUE(OverlayState.help && !OverlayState.goals);

    OverlayState.emote_menu = SessionClock.paused = true;
    TipPanel.ticks = 500;
    Press(kKeyEscape);
    EXPECT_TRUE(!SessionClock.paused && OverlayState.emote_menu);
    Press(kKeyEscape);
    EXPECT_TRUE(!OverlayState.emote_menu && OverlayState.help);
    Press(kKeyEscape);
    EXPECT_TRUE(!OverlayState.help && TipPanel.ticks == 500);
    Press(kKeyEscape);
    EXPECT_EQ(TipPanel.ticks, kTipFadeTicks);
    EXPECT_FALSE(OverlayState.pages.menu);
}

TEST_F(KeyActionsTest, SteppedValuesStayWithinTheirLimits) {
    const int32_t& sensitivity = profile_Active().controls.mouse_sensitivity;
    key_DoAction({kActionMouseScale, 600});
    EXPECT_EQ(sensitivity, 511);
    key_DoAction({kActionMouseScale, 8});
    key_DoAction({.id = kActionMouseScale, .alternate = true});
    EXPECT_EQ(sensitivity, 1);

    for (int count = 0; count < 1000; ++count) {
        for (const int32_t id : {kActionCameraUp, kActionCameraOut, kActionRadarIn}) key_DoAction({id});
    }
    EXPECT_EQ(ChaseCamera.orbit_pitch, -0x30000000);
    EXPECT_EQ(ChaseCamera.distance, 512 * kFixOne);
    EXPECT_EQ(LocalPlayer.radar_scale, 4096);

    GameRecord.crosshairs = 1;
    GameRecord.crosshairs_color = 11;
    key_DoAction({kActionCrosshairColor});
    EXPECT_EQ(GameRecord.crosshairs, 0);
    key_DoAction({kActionCrosshairColor});
    EXPECT_EQ(std::pair(GameRecord.crosshairs, GameRecord.crosshairs_color), std::pair(1, 0));
}

TEST_F(KeyActionsTest, OnlyADedicatedServerSetsTheClockAndADayOfNoLengthStopsIt) {
    EnvDef = {.clock_step = 5};
    key_DoAction({kActionTimeOfDay, 1830});
    EXPECT_EQ(EnvDef.clock, 0);

    net_SetConnectType(ConnectType::kLan);
    net_SetRole(SessionRole::kDedicated);
    key_DoAction({kActionTimeOfDay, 1830});
    EXPECT_EQ(EnvDef.clock, 0x127FF800);
    for (const auto& [seconds, step] : {std::pair{24, 270600}, {0, 0}, {INT32_MAX, 0}}) {
        key_DoAction({kActionTimeOfDayRate, seconds});
        EXPECT_EQ(EnvDef.clock_step, step);
    }
}

TEST_F(KeyActionsTest, ThePausePromptTakesItsLettersAndNoOthers) {
    Press('H');
    ASSERT_TRUE(SessionClock.paused && OverlayState.mission_prompt);
    Press('S');
    Type("at the\tfarm");
    Press(kKeyLeft);
    EXPECT_EQ(input_TextEntry().line, "at thefarm");
    Press(kKeyEscape);
    EXPECT_FALSE(input_IsTyping() || SessionClock.paused || OverlayState.mission_prompt);

    for (const auto& [letter, code] : {std::pair{'R', MissionCode::kRestart}, {'Y', MissionCode::kLeft}}) {
        OverlayState.mission_prompt = true;
        Press(letter);
        EXPECT_EQ(MissionState, code);
    }
    SessionClock.paused = true;
    Press('N');
    EXPECT_FALSE(SessionClock.paused || OverlayState.mission_prompt);

    // With the display off he would not see what he answers.
    MissionState = MissionCode::kRunning;
    GameRecord.hud_detail = kHudDetailNone;
    Press('H');
    Press('Y');
    EXPECT_EQ(MissionState, MissionCode::kRunning);
    GameRecord.hud_detail = 0;
    Press('H');

    net_SetConnectType(ConnectType::kLan);
    Press('H');
    EXPECT_FALSE(SessionClock.paused);
}

TEST_F(KeyActionsTest, TheDeadChooseWhereToComeBackOnlyWhereThatIsAllowed) {
    key_DoAction({kActionRestart});
    EXPECT_FALSE(ClientSession.respawn_wait);
    LocalPlayer.dcb->flags.Set(DcbFlag::kDead);
    EXPECT_EQ(Press(kKeySpace), Actions{});
    net_SetConnectType(ConnectType::kLan);
    EXPECT_EQ(Press(kKeySpace), (Actions{{kActionRestart, kSpawnNearest}}));
    EXPECT_EQ(Press('X'), Actions{{kActionRestart}});
    EXPECT_TRUE(ClientSession.respawn_wait);
}

TEST_F(KeyActionsTest, ASpectatorMayChooseHowMuchTheDisplayShows) {
    const auto masks = std::exchange(HudPos.declutter_masks, {0b0010});  // the first group, at level 1
    Spectator.on = true;
    Press(kKeyF1 + 5);
    EXPECT_TRUE(DeclutterFlags[0]);
    Press(kKeyF1 + 5);
    EXPECT_FALSE(DeclutterFlags[0]);
    GameRecord.hud_detail = 0;
    HudPos.declutter_masks = masks;
}

TEST_F(KeyActionsTest, ASpectatorFollowsTheLivingPlayersInTurnOrFliesFree) {
    Spectator.on = true;
    Press(kKeySpace);
    EXPECT_EQ(Spectator.mode, SpectateMode::kFree);  // nobody to follow

    DCB &first = AddSoldier(), &dead = AddSoldier(), &last = AddSoldier();
    dead.flags.Set(DcbFlag::kDead);
    Press(kKeySpace);
    EXPECT_EQ(Spectator.target, &first);
    key_DoAction({kActionPreviousSpectatorTarget});
    EXPECT_EQ(Spectator.target, &last);
    spectate_SetTarget(&dead);
    key_DoAction({kActionNextSpectatorTarget});
    EXPECT_EQ(Spectator.target, &first);

    EXPECT_EQ(Press('W'), Actions{{kActionCameraIn}});
    constexpr struct {
        int32_t movement, amount, camera;
    } kSticks[] = {{kActionForward, -900, kActionCameraIn},      {kActionForward, 900, kActionCameraOut},
                   {kActionStrafeLeft, -900, kActionCameraLeft}, {kActionStrafeLeft, 900, kActionCameraRight},
                   {kActionTurnLeft, 900, kActionCameraRight},   {kActionForward, 90, 0}};
    for (const auto& [movement, amount, camera] : kSticks) {
        input_QueueAction({movement, amount});
        EXPECT_EQ(Frame(), camera ? Actions{{camera}} : Actions{}) << movement << " " << amount;
    }
    for (int count = 0; count < 10; ++count) key_DoAction({kActionLookPitch, 30000});
    EXPECT_EQ(ChaseCamera.orbit_pitch, 954437120);

    Spectator.mode = SpectateMode::kFree;
    input_QueueAction({kActionCameraIn});
    EXPECT_EQ(Frame(), Actions{{kActionForward}});

    Spectator.mode = SpectateMode::kFollow;
    dcb_Free(&first);
    EXPECT_EQ(Spectator.target, &last);
    dcb_Free(&last);
    EXPECT_EQ(Spectator.mode, SpectateMode::kFree);

    Spectator = {.on = true, .mode = SpectateMode::kFollow};
    LocalPlayer.dcb = nullptr;
    spectate_CycleTarget(1);
    EXPECT_EQ(Spectator.mode, SpectateMode::kFree);
}

TEST(ActionEffects, NoActionHasTwo) {
    std::set<int32_t> ids;
    for (const std::span<const ActionEffect> table : {kGameEffects, kViewEffects, kHostEffects}) {
        for (const ActionEffect& effect : table) EXPECT_TRUE(ids.insert(effect.id).second) << effect.id;
    }
}

}  // namespace
