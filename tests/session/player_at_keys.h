// tests/session/player_at_keys.h
//
// The input layer with its default keys and a soldier who only notes the actions that he is offered. No mission runs.
#pragma once

#include <gmock/gmock.h>

#include "code/items/itemdef.h"
#include "core/sys.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "session/input/bindings.h"
#include "session/input/input_frame.h"
#include "session/input/text_entry.h"
#include "session/messages.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/spectator.h"
#include "settings/profile.h"
#include "tests/support/object_pools.h"
#include "weapons/local_player.h"

class PlayerAtKeys : public testing::Test {
protected:
    PlayerAtKeys() {
        item.input.action = [](int32_t id, int32_t val1, int32_t val2, int32_t val3, int32_t alternate) {
            offered.push_back({id, val1, val2, val3, alternate != 0});
            return false;
        };
        LocalPlayer.dcb = &AddSoldier();
        net_SetRole(SessionRole::kPlayingHost);
        profile_Active().controls = {.mouse_enabled = 1, .mouse_sensitivity = 64};
        input_OrderActionsById();
        key_InitQueue();
        key_Init();
        Mouse_InitState();
        Mouse_SetCallback(input_MouseEventToAction);
    }

    ~PlayerAtKeys() override {
        Mouse_FreeCallbacks();
        key_FreeCallbacks();
        input_EndTextEntry();
        input_ClearActionQueues();
        key_InitQueue();
        msg_ClearAllLines();
        net_SetConnectType(ConnectType::kNone);
        net_SetRole(SessionRole::kNone);
        LocalPlayer = {}, OverlayState = {}, SessionClock = {}, MissionRun = {}, Spectator = {}, ClientSession = {};
        MissionState = MissionCode::kRunning;
    }

    DCB& AddSoldier() {
        DCB& soldier = *dcb_PoolFindFree(PoolId::kPeople, Reuse::kNo);
        soldier.type_index = 1;
        soldier.def = &item;
        soldier.flags = DcbFlag::kPlayer;
        return soldier;
    }

    static void Down(int key, char typed = '\0') {
        key_OnKeyDown({PlMessageId::kKeyDown, static_cast<uintptr_t>(key)});
        if (typed != '\0') key_OnChar({PlMessageId::kChar, static_cast<uint8_t>(typed)});
    }
    static void Up(int key) { key_OnKeyUp({PlMessageId::kKeyUp, static_cast<uintptr_t>(key)}); }

    // One input frame, and what the soldier was offered in it.
    static std::vector<InputAction> Frame() {
        offered.clear();
        key_Frame();
        return offered;
    }

    static std::vector<InputAction> Press(int key, int modifier = kKeyNone) {
        if (modifier != kKeyNone) Down(modifier);
        Down(key, key == kKeyEnter || key == kKeyEscape || key == kKeyBackspace ? static_cast<char>(key) : '\0');
        const std::vector<InputAction> actions = Frame();
        Up(key);
        Up(modifier);
        return actions;
    }

    static void Type(std::string_view text) {
        for (const char typed : text) Down(kKeyAngle, typed);
        Frame();
    }

    static inline std::vector<InputAction> offered;
    ObjectPools pools;
    ItemDefS item = {};
};

using Actions = std::vector<InputAction>;
