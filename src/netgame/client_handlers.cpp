// netgame/client_handlers.cpp
//
// What a player's machine does about the host's messages. The host's own player gets them too; what would change the
// world is left out for him, since the host has done it already.
#include <algorithm>

#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "code/dcb_pool.h"
#include "code/objects/explosions.h"
#include "code/objects/lifetime.h"
#include "code/objects/load_request.h"
#include "code/objects/state_messages.h"
#include "code/weapons/placed_charges.h"
#include "core/text/text.h"
#include "hud/markers.h"
#include "hud/mission_messages.h"
#include "hud/voice_macros.h"
#include "mission/dialogs.h"
#include "mission/script/voice.h"
#include "mission/script/wac.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "netgame/receivers.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/saved_game.h"
#include "session/score/game_summary.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kHitCounterStart = 10;

// The session

void OnMissionStart(const ServerMissionStart&) {
    const bool loaded = LoadRequest.pending && game_LoadSaved();
    if (!loaded && (LoadRequest.pending || NetGame.IsClient())) MissionState = MissionCode::kRestart;
    LoadRequest.pending = false;
}

void OnEndSequence(const ServerEndSequence&) { MissionRun.end_sequence = true; }
void OnMissionTimer(const ServerMissionTimer& timer) { missionTimer = timer.ticks; }

void OnGameSummary(const ServerGameSummary& summary) {
    if (!NetGame.is_host) GameSummary = stats_UnpackGameSummary(summary.body);
}

// Texts and voices

void OnConsoleAnswer(const ServerConsoleAnswer& answer) {
    const char* form = text_GetAlt("Client", "STRCLI_UNKNOWNCOMMAND", "Unknown command: %s");
    msg_AddConsoleLine(text_Format(form, {answer.text.view()}));
}

void OnText(const ServerText& line) {
    const ClientPlayerEntry* sender = client_EntryAt(line.sender);
    if (sender && (sender->muted || (sender->text_ignored && !MissionRun.end_sequence))) return;
    if (line.sender == kServerSender) chat_ApplyCodes(line.text);
    msg_AddChatLine(line.text);
}

void OnRadioVoice(const ServerRadioVoice& voice) {
    DCB* speaker = dcb_FromHandle(voice.speaker);
    if (!speaker || !dcb_IsPerson(*speaker)) return;
    const SoundSet* sound =
        hud_BuildMacroMessage(*speaker, voice.entry, voice.emote ? MacroKind::kEmote : MacroKind::kRadio);
    voice.emote ? wac_PlayStreamAtObject(sound, *speaker) : voice_PlayForDcb(sound, speaker);
    if (!player_IsLocal(*speaker)) hud_SetTargetObject(speaker);
}

void OnDialogLine(const ServerDialogLine& line) {
    dlgmgr_PlayLine(line.dialog, LocalPlayer.dcb ? LocalPlayer.dcb->char_class : 0, line.line);
}

void OnHudMessage(const ServerHudMessage& message) {
    if (message.kind == ServerHudMessage::Kind::kObjective) {
        hud_AnnounceObjective(message.value != 0, message.slot, message.won != 0, message.extra);
    } else {
        hud_ShowSystemMessage(text_GetMission(message.key), message.value, message.key);
    }
}

void OnScriptCommand(const ServerScriptCommand& command) { wac_ClientCommand(command.body); }

// The world

void OnWorldState(const ServerWorldState& state) {
    const bool hit = state.flags & ServerWorldState::kHitConfirmed;
    ClientSession.reference = state.reference;
    ClientSession.world_halted = state.flags & ServerWorldState::kWorldHalted;
    ClientSession.hit_counter = hit ? kHitCounterStart : std::max(ClientSession.hit_counter - 1, 0);
    ClientSession.chosen_spawn = kNoHandle;
}

void OnRemoveObject(const ServerRemoveObject& removal) { dcb_Free(dcb_FromHandle(removal.object)); }
void OnObjectState(const ServerObjectState& state) { objsync_ClientUnpackObject(state.body); }
void OnPendingObjectState(const ServerPendingObjectState& state) { objsync_ClientUnpackPending(state.body); }
void OnPlacedCharge(const ServerPlacedCharge& charge) { dcb_ClientCreateFromMsg(charge.body); }

void OnBlast(const ServerBlast& blast) {
    const Placement at = {blast.pos, blast.yaw << 16, 0, 0};
    if (blast.kind == BlastKind::kBlast) dcb_BlastAt(at, dcb_FromHandle(blast.owner), blast.fragments);
    if (blast.kind == BlastKind::kExplosion) dcb_ExplosionAt(blast.fragments, at, dcb_FromHandle(blast.owner));
}

void OnObjectInfo(const ServerObjectInfo& info) {
    const SoundSet* sound = sfx_FindSound(info.sound);
    if (!info.placed) return sfx_PlayUI(sound);
    sfx_Play3DFull(nullptr, sound, {info.pos[0] * kFixOne, info.pos[1] * kFixOne, info.pos[2] * kFixOne});
}

// This player

void OnViewMode(const ServerViewMode& granted) {
    const bool crouch = granted.posture == Posture::kCrouch, prone = granted.posture == Posture::kProne;
    if (crouch == LocalPlayer.want_crouch && prone == LocalPlayer.want_prone) return;
    LocalPlayer.want_crouch = crouch;
    LocalPlayer.want_prone = prone;
    sfx_PlayUI(crouch ? sfx_NamedSound("TO_CROUCH") : prone ? sfx_NamedSound("TO_PRONE") : sfx_NamedSound("TO_STAND"));
}

void OnVehicleList(const ServerVehicleList& list) {
    ClientSession.vehicle_list = list;
    ClientSession.got_vehicle_list = true;
}

using Row = MessageRow<>;

constexpr Row kHandlers[] = {
    Row::For<OnMissionStart>(Needs::kNothing),    Row::For<OnEndSequence>(Needs::kNothing),
    Row::For<OnMissionTimer>(Needs::kRemoteHost), Row::For<OnGameSummary>(Needs::kNothing),
    Row::For<OnConsoleAnswer>(Needs::kNothing),   Row::For<OnText>(Needs::kNothing),
    Row::For<OnRadioVoice>(Needs::kMission),      Row::For<OnDialogLine>(Needs::kRemoteHost),
    Row::For<OnHudMessage>(Needs::kRemoteHost),   Row::For<OnScriptCommand>(Needs::kRemoteHost),
    Row::For<OnWorldState>(Needs::kMission),      Row::For<OnRemoveObject>(Needs::kRemoteHost),
    Row::For<OnObjectState>(Needs::kRemoteHost),  Row::For<OnPendingObjectState>(Needs::kRemoteHost),
    Row::For<OnPlacedCharge>(Needs::kRemoteHost), Row::For<OnBlast>(Needs::kRemoteHost),
    Row::For<OnObjectInfo>(Needs::kMission),      Row::For<OnViewMode>(Needs::kMission),
    Row::For<OnVehicleList>(Needs::kNothing),
};

bool Holds(Needs needs) {
    if (needs == Needs::kNothing) return true;
    return ClientSession.state == PlayerState::kPlaying && (needs == Needs::kMission || !NetGame.is_host);
}

}  // namespace

void client_Receive(TarnNPConnection&, uint8_t id, ByteSpan body) {
    ++ClientSession.messages_this_second;
    const Row* row = Row::Find(kHandlers, id);
    if (row && Holds(row->needs)) row->handle(body);
}
