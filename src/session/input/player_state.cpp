// session/input/player_state.cpp
#include "session/input/player_state.h"

#include "cine/cinematics.h"
#include "code/dcb.h"
#include "netgame/net_game.h"
#include "server/host.h"
#include "session/session.h"
#include "session/spectator.h"
#include "weapons/local_player.h"

bool input_IsPlayerDead() {
    return NetGame.IsDedicated() || (LocalPlayer.dcb && LocalPlayer.dcb->flags.Has(DcbFlag::kDead));
}

bool input_InCinematic() { return cine_IsPlaying() || MissionRun.end_sequence; }

bool input_HasCrew() {
    constexpr int kLongestChain = 19;
    const DCB* link = Spectator.on || !LocalPlayer.dcb ? nullptr : LocalPlayer.dcb->parent;
    for (int links = 0; link && links < kLongestChain; ++links, link = link->parent) {
        if (dcb_IsVehicle(*link)) return true;
    }
    return false;
}

bool input_ShowsServerScreen() { return NetGame.IsDedicated() || (NetGame.IsNetworkHost() && Server.screen_shown); }
