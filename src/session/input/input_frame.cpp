// session/input/input_frame.cpp
#include "session/input/input_frame.h"

#include <utility>

#include "characters/chase_camera.h"
#include "cine/cinematics.h"
#include "code/dcb.h"
#include "code/items/itemdef.h"
#include "code/seats/seats.h"
#include "netgame/client.h"
#include "netgame/messages/to_host.h"
#include "netgame/net_game.h"
#include "session/chat.h"
#include "session/input/action_effects.h"
#include "session/input/bindings.h"
#include "session/input/input_record.h"
#include "session/input/player_state.h"
#include "session/input/prompt_keys.h"
#include "session/input/text_entry.h"
#include "session/overlays.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/local_player.h"
#include "weapons/player/troop_input.h"

namespace {

// Null while he has no soldier.
const InputRoutines* PlayersRoutines() {
    return LocalPlayer.dcb && LocalPlayer.dcb->def ? &LocalPlayer.dcb->def->input : nullptr;
}

void key_Poll() {
    while (const std::optional<KeyEvent> event = key_GetEvent()) {
        if (input_IsTyping()) {
            key_EditLine(*event);
        } else if (!key_CharInput(event->key)) {
            input_KeyToAction(*event);
        }
    }
}

void key_Step() {
    key_Poll();
    input_MouseToActions();
    key_HeldActions();
    input_ReleasedActions();
    if (inputHold && !input_GetActionKeyState(kActionUse)) inputHold = false;
    if (key_IsScrollLockOn()) input_QueueAction({kActionForward, 0, 1, 1});
    if (!input_IsTyping()) input_HeldKeysToActions();
}

void FollowSeatKey() {
    if (OverlayState.seat_request || !OverlayState.seat_prompt) return;
    key_ForceLockKeys();
    if (!std::exchange(OverlayState.seat_chosen, false) && LocalPlayer.dcb) seat_UseVehicleKey(*LocalPlayer.dcb);
}

bool MayActAsLiving(const InputAction& action) {
    if (input_IsPlayerDead() || SessionClock.paused) return false;
    if (!input_InCinematic()) return true;
    return !NetGame.networked && action.val3 == kCinematicMarker;
}

bool PassesGates(const InputAction& action) {
    const FlagSet<ActFlag> flags = input_Action(action.id).flags;
    if (flags.Has(ActFlag::kNeedsLiving) && !MayActAsLiving(action)) return false;
    if (flags.Has(ActFlag::kOnlyDown) && !input_IsPlayerDead()) return false;
    if (flags.HasAny({ActFlag::kBlockStateA, ActFlag::kBlockStateB}) && ClientSession.choosing) return false;
    return !(flags.Has(ActFlag::kHidden) && NetGame.networked);
}

bool IsTakenFirst(const InputAction& action) {
    if (spectate_MapKeyAction(action.val1, action.id) || cine_OnKey(action.id)) return true;
    const InputRoutines* routines = PlayersRoutines();
    return routines && routines->action &&
           routines->action(action.id, action.val1, action.val2, action.val3, action.alternate);
}

void OwnUpTo(const KeyAction& row) {
    if (!row.flags.Has(ActFlag::kHidden) && row.category != ActCategory::kTharbonic) return;
    ClientChat message = {.channel = ChatChannel::kHiddenAction};
    message.text = row.label.view();
    net_SendToHost(message);
}

}  // namespace

void key_Init() {
    input_SetActionLock(false);
    input_BuildActiveLists();
    input_TakeMouse();
    input_Reset();
    chat_Reset();
    key_LoadHotLetters();
    input_EndTextEntry();
    key_ForceLockKeys();
    inputHold = OverlayState.seat_request = OverlayState.seat_chosen = false;
}

void input_Reset() {
    input_PollMouse();
    key_ClearEvents();
    key_ClearDownState();
    input_ClearActionQueues();
}

void key_Frame() {
    OverlayState.seat_prompt = std::exchange(OverlayState.seat_request, false);
    game_CameraKeys = {};
    InputRecord = {};

    key_Step();
    input_FlushDeferred();
    while (const std::optional<InputAction> action = input_PopAction()) key_DoAction(*action);

    FollowSeatKey();
    if (const InputRoutines* routines = PlayersRoutines(); routines && routines->controls) routines->controls();
}

bool key_DoAction(const InputAction& action) {
    if (!PassesGates(action)) return false;
    if (IsTakenFirst(action)) return true;
    key_RunEffect(action);
    OwnUpTo(input_Action(action.id));
    return false;
}
