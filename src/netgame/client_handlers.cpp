// netgame/client_handlers.cpp
//
// What a player's machine does about the host's messages. The host's own player gets them too; what would change the
// world is left out for him, since the host has done it already.
#include <algorithm>
#include <ranges>
#include <utility>

#include "audio/named_sounds.h"
#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "characters/chase_camera.h"
#include "characters/ground.h"
#include "code/ammo/ammo_counts.h"
#include "code/classes/doors.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "code/objects/carrying.h"
#include "code/objects/explosions.h"
#include "code/objects/frames.h"
#include "code/objects/lifetime.h"
#include "code/objects/load_request.h"
#include "code/objects/state_messages.h"
#include "code/powerup.h"
#include "code/weapons/inventory.h"
#include "code/weapons/mounted_weapon.h"
#include "code/weapons/placed_charges.h"
#include "code/weapons/weapondef.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "effects/weather.h"
#include "hud/draw.h"
#include "hud/map/map_symbols.h"
#include "hud/map/marker_tables.h"
#include "hud/mission_messages.h"
#include "hud/voice_macros.h"
#include "menus/in_game_menu.h"
#include "menus/online/online.h"
#include "mission/dialogs.h"
#include "mission/events/events.h"
#include "mission/loadout.h"
#include "mission/script/voice.h"
#include "mission/script/wac.h"
#include "netgame/client.h"
#include "netgame/client_requests.h"
#include "netgame/fired_rounds.h"
#include "netgame/game_standing.h"
#include "netgame/joining.h"
#include "netgame/loading.h"
#include "netgame/net_game.h"
#include "netgame/player_list.h"
#include "netgame/receivers.h"
#include "netgame/squads.h"
#include "netgame/world_records.h"
#include "platform/time.h"
#include "render/lights/lights.h"
#include "server/players.h"
#include "session/chat.h"
#include "session/game_text.h"
#include "session/messages.h"
#include "session/saved_game.h"
#include "session/score/game_summary.h"
#include "session/session.h"
#include "session/session_info.h"
#include "session/spectator.h"
#include "settings/game_cfg.h"
#include "settings/profile.h"
#include "weapons/collide.h"
#include "weapons/local_player.h"
#include "weapons/player/goals.h"
#include "weapons/player/hurt.h"
#include "weapons/player/weapon_choice.h"

namespace {

constexpr int32_t kHitCounterStart = 10;

// Coming in

void OnQueuePlace(const ServerQueuePlace& queue) {
    if (Joining.stage != JoinStage::kQueued) Joining.waiting_since = pl_Ticks();
    Joining.stage = JoinStage::kQueued;
    Joining.place = queue.place;
    Joining.queue_length = queue.length;
}

void OnAdmission(const ServerAdmission& admission) {
    if (NetGame.is_host) return;
    NetGame.local_player_no = admission.player_no & (kMaxPlayers - 1);
    Joining = {.stage = JoinStage::kAdmitted};
}

// The session

void OnMissionStart(const ServerMissionStart&) {
    ClientSession.mission_ended = NetGame.IsClient();
    const bool loaded = LoadRequest.pending && game_LoadSaved();
    if (!loaded && (LoadRequest.pending || NetGame.IsClient())) MissionState = MissionCode::kRestart;
    LoadRequest.pending = false;
}

void OnEndSequence(const ServerEndSequence&) { MissionRun.end_sequence = true; }
void OnMissionTimer(const ServerMissionTimer& timer) { missionTimer = timer.ticks; }

void OnGameSummary(const ServerGameSummary& summary) {
    if (!NetGame.is_host) GameSummary = stats_UnpackGameSummary(summary.body);
}

// With what he has chosen to carry there, and to other goals.
void GoOverTo(int8_t team) {
    SideLoadouts& side = profile_ActiveLoadouts().sides[game_SideOfTeam(team)];
    const int char_class = loadout_AllowedClass(side.char_class);
    GameRecord.loadout = side.ListOf(char_class);
    client_SendLoadout(LocalPlayer.wanted_slot, team, char_class, GameRecord.loadout);
    profile_SelectSideLoadout();
    player_ListGoals();
}

void OnPlayerEntry(const ServerPlayerEntry& told) {
    ClientPlayerEntry& entry = client_PlayerList[told.player_no];
    const ClientPlayerEntry before = entry;
    if (entry.in_use != told.in_use) {
        entry = {.in_use = told.in_use};
        NetGame.client_player_count += told.in_use ? 1 : -1;
    }
    PersonDcb* soldier = told.in_use ? AsPerson(dcb_FromHandle(told.soldier)) : nullptr;  // 0 names another's
    entry.name = told.name;
    entry.clan_tag = told.clan_tag;
    entry.team = told.team;
    entry.soldier = soldier && soldier->type_index != 0 ? soldier : nullptr;
    entry.spectator = told.spectator;
    entry.leader = told.leader;
    entry.fire_team = told.fire_team;
    entry.revive_seconds = told.revive_seconds;
    entry.calls_medic = told.calls_medic;
    if (NetGame.IsClient() && entry.soldier) entry.soldier->team = told.team;
    client_TakeSquadChange(told.player_no, before);
    const bool own = told.player_no == NetGame.local_player_no && NetGame.has_local_player;
    const bool may_change_sides = NetGame.networked && ClientSession.state == PlayerState::kPlaying;
    if (own && before.team != told.team && may_change_sides) GoOverTo(told.team);
    if (entry.calls_medic && !before.calls_medic && entry.soldier)
        sfx_Play3DFull(entry.soldier, sfx_VoiceSound(entry.soldier, VoiceKey::kMedicRequest), entry.soldier->loc.pos);
    if (NetGame.IsClient() && told.player_no == NetGame.local_player_no) spectate_Switch(told.spectator);
    GameStanding.listed = NetGame.client_player_count;
    GameStanding.spectators =
        static_cast<int32_t>(std::ranges::count(client_PlayerList, true, &ClientPlayerEntry::spectator));
}

// For a little, for more, and for much experience.
void PlayFanfare(int32_t gain) {
    const auto [low, high] = SessionInfo.fanfare;
    if (gain <= 0 || low == 0 || low >= high) return;
    sfx_PlayUI(gain < low    ? sfx_NamedSound("PU_STATMESSAGE")
               : gain < high ? sfx_NamedSound("NEW_GOAL")
                             : sfx_NamedSound("PROMOTION"));
}

void OnScores(const ServerScores& told) {
    for (const ServerScores::Cell& cell : told.cells.Items()) {
        if (cell.field >= kScoreFields) continue;
        const int32_t before = std::exchange(client_PlayerList[cell.player_no].scores[cell.field], cell.value);
        const bool own = cell.player_no == NetGame.local_player_no;
        if (own && cell.field == static_cast<uint8_t>(ScoreField::kExperience)) PlayFanfare(cell.value - before);
    }
}

// The game type's rules

void OnCapturePoint(const ServerCapturePoint& told) {
    DCB* point = dcb_FromHandle(told.point);
    const bool changes_hands = point && point->def && point->def->attrib.Has(ItemAttrib::kChangeTeam);
    if (!changes_hands || told.owner < 0 || told.owner > 4) return;
    ProgressEntry* entry = obj_FindProgressEntry(*point);
    if (!entry) {
        const auto free = std::ranges::find(CaptureProgress, nullptr, &ProgressEntry::object);
        if (free == CaptureProgress.end()) return;
        entry = &*free;
    }
    *entry = {point, told.owner, told.team, told.takeover, told.camp};
    point->zone_own = told.own;
    point->zone_others = told.others;
    obj_TakeOver(*point, told.owner);
}

void OnZoneHolds(const ServerZoneHolds& told) { GameStanding.holds = told.holds; }

void OnFlag(const ServerFlag& told) {
    DCB* flag = dcb_FromHandle(told.flag);
    if (!flag || !dcb_MayBeCarried(*flag)) return;
    PersonDcb* carrier = AsPerson(dcb_FromHandle(told.carrier));
    if (flag->holder && flag->holder != carrier && flag->holder->carried == flag) dcb_DropCarried(*flag->holder);
    if (!carrier) {
        flag->holder = flag->parent = nullptr;
        flag->loc = {told.pos, told.yaw, 0, 0};
        flag->move_fn = item_FallStep;  // onto whatever carries it there
        flag->flags.SetIf(told.hidden, DcbFlag::kHidden);
        dcb_UpdateWorldMatrix(*flag);
        collide_ResolveObject(*flag);
    } else if (carrier->carried != flag) {
        dcb_DropCarried(*carrier);
        dcb_PickUp(*flag, *carrier);
    }
    if (flag->def->type_id == kFlagOfNobody) GameStanding.flag_carrier = carrier;
}

// Few of the computer's soldiers have a name of their own.
std::string NameOf(const DCB& soldier) {
    const auto player = std::ranges::find(client_PlayerList, &soldier, &ClientPlayerEntry::soldier);
    if (player != client_PlayerList.end()) return std::string(player->name.view());
    return std::string(soldier.name.empty() && soldier.def ? soldier.def->name.view() : soldier.name.view());
}

// Heard by the doer himself, his team and the others, and read by all in his team's colour.
void OnFlagNews(const ServerFlagNews& news) {
    struct Deed {
        NamedSoundName sounds[3];
        const char* item;
    };
    static constexpr Deed kDeeds[] = {{{"FLAG_PU_P", "FLAG_PU_T", "FLAG_PU_OT"}, "STRCLI_FLAGTAKEN"},
                                      {{"FLAG_SV_P", "FLAG_SV_T", "FLAG_SV_OT"}, "STRCLI_FLAGSAVED"},
                                      {{"FLAG_WIN_P", "FLAG_WIN_T", "FLAG_WIN_OT"}, "STRCLI_FLAGCAPTURED"}};
    if (!LocalPlayer.dcb || static_cast<size_t>(news.deed) >= std::size(kDeeds)) return;
    const auto& [sounds, item] = kDeeds[static_cast<size_t>(news.deed)];
    const DCB* doer = dcb_FromHandle(news.doer);
    const int listener = doer == LocalPlayer.dcb                                      ? 0
                         : NetGame.IsTeamGame() && news.team == LocalPlayer.dcb->team ? 1
                                                                                      : 2;
    sfx_PlayUI(sfx_NamedSound(sounds[listener]));
    if (!doer) return;
    const std::string text = dcb_IsPerson(*doer) ? text_Format(text_Get("Client", item), {NameOf(*doer)})
                                                 : text_Get("Client", "STRCLI_FLAGRETURNED");
    constexpr uint32_t kHalfWhite = 16;  // plain blue is lost in the sky
    msg_AddConsoleLine(text, hud_TowardsWhite(hud_TeamColor(news.team), kHalfWhite));
}

void OnPlayerResult(const ServerPlayerResult& told) {
    if (GameOverResult.players.size() >= kMaxPlayers) return;
    const std::span<const int32_t> values = told.values.Items();
    GameOverResult.players.push_back({std::string(told.name.view()), told.team, {values.begin(), values.end()}});
}

void OnGameResult(const ServerGameResult& told) {
    GameOverResult.winner = told.winner;
    GameOverResult.no_winner = told.no_winner;
    GameOverResult.side_scores = told.side_scores;
    GameOverResult.leaders = told.leaders;
    GameOverResult.fields.assign(told.fields.Items().begin(), told.fields.Items().end());
    GameOverResult.time = pl_Ticks();
    GameOverResult.has_statistics = true;
}

void OnPlayerStats(const ServerPlayerStats& told) { online_CountDeeds(told); }

// Texts and voices

void OnConsoleAnswer(const ServerConsoleAnswer& answer) {
    const char* form = text_GetAlt("Client", "STRCLI_UNKNOWNCOMMAND", "Unknown command: %s");
    msg_Answer(text_Format(form, {answer.text.view()}));
}

void OnText(const ServerText& line) { chat_AddPlayerLine(line.sender, line.channel, line.text); }

void OnKill(const ServerKill& kill) {
    const DCB *killer = dcb_FromHandle(kill.killer), *victim = dcb_FromHandle(kill.victim);
    if (killer && killer != victim && killer == LocalPlayer.dcb && GameCfg.hitfeedback) {
        const bool head_shot = kill.manner == ServerKill::kHeadShot;
        sfx_PlayUI(head_shot ? sfx_NamedSound("HEADSHOTTONE") : sfx_NamedSound("KILLTONE"));
    }
    if (!kill.announced || !victim) return;
    const bool alone = !killer || killer == victim;
    const char* item = alone                                                  ? "STRCLI_DIED"
                       : NetGame.IsTeamGame() && killer->team == victim->team ? "STRCLI_KILLEDOWN"
                       : kill.manner == ServerKill::kHeadShot                 ? "STRCLI_KILLEDHEAD"
                       : kill.manner == ServerKill::kKnifed                   ? "STRCLI_KNIFED"
                                                                              : "STRCLI_KILLED";
    const std::string form = text_Get("Client", item);
    msg_AddConsoleLine(alone ? text_Format(form, {NameOf(*victim)})
                             : text_Format(form, {NameOf(*killer), NameOf(*victim)}));
}

struct TextCommand {
    std::string_view word;
    void (*run)(std::span<const int32_t> numbers);  // at least one: 0 when none was given
};

constexpr TextCommand kTextCommands[] = {
    {"SPECTATORTARGET", [](auto handle) { spectate_SetTarget(dcb_FromHandle(static_cast<uint16_t>(handle[0]))); }},
    {"SU", [](auto on) { Spectator.free_choice = static_cast<uint8_t>(on[0]) != 0; }},
    {"SETCEASEFIRE", [](auto on) { MissionRun.cease_fire = on[0] != 0; }},
    {"LIGHTSWITCHES", [](auto mask) { light_SetSwitchesByMask(mask[0]); }},
    {"WEATHER", weather_Follow},
    {"SKY",
     [](auto change) {
         if (change.size() == 3) weather_ChangeSky({change[0], change[1], change[2]});
     }},
    {"RULES", wac_TakePlayerRules},
    {"!Poof!", [](auto) { ClientSession.hidden_observer = true; }},
    {"!Unpoof!", [](auto) { ClientSession.hidden_observer = false; }},
};

void client_TextCommand(const ServerTextCommand& order) {
    const std::vector<std::string> words = str_SplitArgs(order.line);
    if (words.empty()) return;
    const auto command = std::ranges::find_if(
        kTextCommands, [&](const TextCommand& row) { return str_EqualNoCase(row.word, words[0]); });
    if (command == std::end(kTextCommands)) return;
    std::vector<int32_t> numbers;
    for (const std::string& word : words | std::views::drop(1)) numbers.push_back(parse_Int(word));
    if (numbers.empty()) numbers.push_back(0);
    command->run(numbers);
}

// Drivers see for a while who has called for a ride.
void NoteCall(PersonDcb& speaker, int entry) {
    constexpr uint8_t kSecondsToWait = 30;
    const MacroRecord* call = hud_FindMacroMessage(speaker, entry);
    if (!call || call->kind != MacroRecord::kCallForRide) return;
    speaker.marked = true;
    speaker.marked_time = kSecondsToWait;
}

void OnRadioVoice(const ServerRadioVoice& voice) {
    PersonDcb* speaker = AsPerson(dcb_FromHandle(voice.speaker));
    if (!speaker) return;
    const ClientPlayerEntry* entry = client_EntryAt(speaker->player_no);
    if (entry && entry->soldier == speaker && entry->voice_ignored) return;
    if (!voice.emote) NoteCall(*speaker, voice.entry);
    const SoundSet* sound =
        hud_BuildMacroMessage(*speaker, voice.entry, voice.emote ? MacroKind::kEmote : MacroKind::kRadio);
    voice.emote ? wac_PlayStreamAtObject(sound, *speaker) : voice_PlayForDcb(sound, speaker);
    if (voice.concerns && !player_IsLocal(*speaker)) hud_SetTargetObject(speaker);
}

void OnDialogLine(const ServerDialogLine& line) {
    dlgmgr_PlayLine(line.dialog, LocalPlayer.dcb ? LocalPlayer.dcb->char_class : 0, line.line);
}

void OnHudMessage(const ServerHudMessage& message) {
    if (message.kind == ServerHudMessage::Kind::kObjective) {
        if (event_NoteDirective(message.slot, message.value != 0, message.won != 0))
            hud_AnnounceObjective(message.value != 0, message.slot, message.won != 0, message.extra);
    } else if (!game_ShowTriggeredText(message.key) && event_NoteSystemText(message.key)) {
        hud_ShowSystemMessage(text_GetMission(message.key), message.value, message.key);
    }
}

void OnMapMarkers(const ServerMapMarkers& markers) { hud_ApplyMarkerList(markers.body); }
void OnScriptCommand(const ServerScriptCommand& command) { wac_ClientCommand(command.body); }

// The world

void OnWorldState(const ServerWorldState& state) {
    const bool hit = std::exchange(ClientSession.hits, state.hits).value_or(state.hits) != state.hits;
    ClientSession.world_halted = state.flags & ServerWorldState::kWorldHalted;
    if (hit && NetGame.networked && GameCfg.hitfeedback) sfx_PlayUI(sfx_NamedSound("HITTONE"));
    ClientSession.hit_counter = hit ? kHitCounterStart : std::max(ClientSession.hit_counter - 1, 0);
    if (LocalPlayer.dcb && !LocalPlayer.dcb->flags.Has(DcbFlag::kDead)) ClientSession.chosen_spawn = kNoHandle;
    if (NetGame.is_host) return;
    net_TakeWorldRecords(state.records, state.reference);

    // Whether he lives is for his record to say.
    if (DCB* soldier = LocalPlayer.dcb; soldier && soldier->hit_points > 0 && state.hit_points > 0)
        soldier->hit_points = state.hit_points;
}

void OnRemoveObject(const ServerRemoveObject& removal) {
    DCB* object = dcb_FromHandle(removal.object);
    if (!object || object->type_index == 0) return;
    for (ClientPlayerEntry& entry : client_PlayerList) {
        if (entry.soldier == object) entry.soldier = nullptr;
    }
    dcb_Free(object);
    if (object == LocalPlayer.dcb) LocalPlayer.dcb = nullptr;
}

void OnObjectEvent(const ServerObjectEvent& event) { dcb_SendEventByHandle(event.value, event.object); }

void OnObjectChange(const ServerObjectChange& told) {
    DCB* object = dcb_FromHandle(told.object);
    if (object && net_IsSameObject(*object, told.type_id)) net_TakeTraits(*object, told.changed);
}

void OnPart(const ServerPart& part) {
    const DCB* object = dcb_FromHandle(part.object);
    AnimState* slot = object && object->type_index != 0 ? animstate_OfDoor(*object, part.part - 1) : nullptr;
    if (!slot || slot->object != object || part.state > static_cast<uint8_t>(PartState::kClosing)) return;
    if (slot->asks_in > 0) return;  // he has moved it himself, and is ahead of the host
    door_SetState(*slot, PartState{part.state});
    slot->position = std::clamp(part.position, 0, kPartFullyOpen);
}

void OnRoundFired(const ServerRoundFired& shot) { net_FireAgain(shot.round, 0); }
void OnObjectState(const ServerObjectState& state) { objsync_ClientUnpackObject(state.body); }
void OnPendingObjectState(const ServerPendingObjectState& state) { objsync_ClientUnpackPending(state.body); }
void OnPlacedCharge(const ServerPlacedCharge& charge) { dcb_ClientCreateFromMsg(charge.body); }

void OnBlast(const ServerBlast& blast) {
    const Placement at = {blast.pos, blast.yaw << 16, 0, 0};
    if (blast.kind == BlastKind::kBlast) dcb_BlastAt(at, dcb_FromHandle(blast.owner), blast.fragments);
    if (blast.kind == BlastKind::kExplosion) dcb_ExplosionAt(blast.fragments, at, dcb_FromHandle(blast.owner));
}

void OnTargetReports(const ServerTargetReports& told) {
    for (const ServerTargetReports::Report& report : told.reports.Items()) {
        DCB* object = dcb_FromHandle(report.object);
        const FixVec3 place = {report.pos[0] * kFixOne, report.pos[1] * kFixOne, report.pos[2] * kFixOne};
        if (object && object->type_index != 0)
            hud_SetTargetMarker(object, place, report.radius, report.seconds * kTicksPerSecond, report.kind);
    }
}

void OnObjectInfo(const ServerObjectInfo& info) {
    const SoundSet* sound = sfx_FindSound(info.sound);
    if (!info.placed) return sfx_PlayUI(sound);
    sfx_Play3DFull(nullptr, sound, {info.pos[0] * kFixOne, info.pos[1] * kFixOne, info.pos[2] * kFixOne});
}

// This player

void OnHurt(const ServerHurt& hurt) { player_FeelHurt(hurt.by, hurt.source); }

void OnDeathFocus(const ServerDeathFocus& told) { camera_SetDeathFocus(told.place); }

void OnWaits(const ServerWaits& told) {
    const PlayerWaits& waits = told.waits;
    ClientSession.start_countdown = waits.start_countdown;
    ClientSession.armoury_delay = waits.armoury_delay;
    ClientSession.rearm_state = waits.rearm_state;
    if (std::exchange(ClientSession.choosing, waits.choosing) == waits.choosing) return;
    ClientSession.respawn_wait = waits.choosing;  // behind the weapons he finds the page of places
    if (waits.choosing) client_OpenWeaponMenu();
}

void OnGunRounds(const ServerGunRounds& told) {
    DCB* gun = dcb_FromHandle(told.gun);
    InvSlot* slot = gun ? objwpn_GetMountedSlot(*gun) : nullptr;
    if (!slot) return;
    slot->clip_rounds = told.clip_rounds;
    *objwpn_GetMountedReserve(*gun) = told.reserve;
}

void OnPowerupTaken(const ServerPowerupTaken& told) {
    DCB* powerup = dcb_FromHandle(told.powerup);
    DCB* taker = AsPerson(dcb_FromHandle(told.taker));
    if (!powerup || !powerup->def || !dcb_IsPowerup(*powerup)) return;
    if (told.back_in > 0) return powerup_Await(*powerup, told.back_in);
    if (taker && taker->def) powerup_Take(*powerup, *taker);
}

void OnViewMode(const ServerViewMode& granted) {
    const bool crouch = granted.posture == Posture::kCrouch, prone = granted.posture == Posture::kProne;
    if (crouch == LocalPlayer.want_crouch && prone == LocalPlayer.want_prone) return;
    LocalPlayer.want_crouch = crouch;
    LocalPlayer.want_prone = prone;
    sfx_PlayUI(crouch ? sfx_NamedSound("TO_CROUCH") : prone ? sfx_NamedSound("TO_PRONE") : sfx_NamedSound("TO_STAND"));
}

// What he holds already goes on doing what it does.
void OnInventory(const ServerInventory& told) {
    if (!LocalPlayer.dcb || !LocalPlayer.slots) return;
    DCB& soldier = *LocalPlayer.dcb;
    Inventory& slots = *LocalPlayer.slots;
    std::array<const ServerInventory::Slot*, std::tuple_size_v<Inventory>> by_number = {};
    for (const ServerInventory::Slot& slot : told.slots.Items()) {
        if (slot.number < by_number.size()) by_number[slot.number] = &slot;
    }
    for (size_t number = 0; number < slots.size(); ++number) {
        WeaponDef* weapon = by_number[number] ? wpn_GetRecord(by_number[number]->weapon) : nullptr;
        const WeaponDef* before = slots[number].weapon;
        if (before && before != weapon) soldier.flags2.Clear(inv_GearOf(*before));
        if (weapon && (before != weapon || told.new_life)) soldier.flags2.Set(inv_GearOf(*weapon));
        if (before != weapon) inv_InitSlot(slots[number], &soldier, weapon);
        if (weapon) slots[number].clip_rounds = by_number[number]->clip_rounds;
    }
    LocalPlayer.special_slot = inv_QuickSwitchSlot(slots);
    LocalPlayer.class_counts = LocalPlayer.bucket_counts = {};
    for (const ServerInventory::Count& count : told.counts.Items()) {
        AmmoCounts& counts = count.item < kAmmoCounters ? LocalPlayer.class_counts : LocalPlayer.bucket_counts;
        counts[count.item % kAmmoCounters] = std::max(count.rounds, kUnlimitedAmmo);
    }
    if (told.new_life) return client_BeginNewLife();
    player_FillEmptyHands();
}

void OnSpawnPoints(const ServerSpawnPoints& told) {
    ClientSession.spawns = told;
    ClientSession.respawn_value = told.seconds_at_point;
    ClientSession.chosen_spawn = told.point;
}

void OnVehicleList(const ServerVehicleList& list) {
    ClientSession.vehicle_list = list;
    ClientSession.got_vehicle_list = true;
}

using Row = MessageRow<>;

constexpr size_t kMostEarlyMessages = 8192;

constexpr Row kHandlers[] = {
    Row::For<OnQueuePlace>(Needs::kNothing),
    Row::For<OnAdmission>(Needs::kNothing),
    Row::For<client_TakeSessionInfo>(Needs::kNothing),
    Row::For<client_TakeSessionSetup>(Needs::kNothing),
    Row::For<client_TakeRules>(Needs::kNothing),
    Row::For<client_TakeBriefings>(Needs::kNothing),
    Row::For<client_TakePlaces>(Needs::kNothing),
    Row::For<client_TakeMissionHeader>(Needs::kNothing),
    Row::For<client_TakeTiles>(Needs::kNothing),
    Row::For<client_TakeObjects>(Needs::kObjects),
    Row::For<client_TakeBeginPlay>(Needs::kNothing),
    Row::For<client_TakeWelcome>(Needs::kNothing),
    Row::For<OnPlayerEntry>(Needs::kNothing),
    Row::For<OnScores>(Needs::kNothing),
    Row::For<client_TakeOrder>(Needs::kMission),
    Row::For<client_TakeGoCode>(Needs::kMission),
    Row::For<client_TakeWaypoint>(Needs::kMission),
    Row::For<client_TakeWaypointRemoval>(Needs::kMission),
    Row::For<OnObjectEvent>(Needs::kRemoteHost),
    Row::For<OnObjectChange>(Needs::kRemoteHost),
    Row::For<OnPart>(Needs::kRemoteHost),
    Row::For<OnRoundFired>(Needs::kRemoteNow),
    Row::For<OnInventory>(Needs::kRemoteHost),
    Row::For<OnMissionStart>(Needs::kNothing),
    Row::For<OnEndSequence>(Needs::kNothing),
    Row::For<OnMissionTimer>(Needs::kRemoteHost),
    Row::For<OnGameSummary>(Needs::kNothing),
    Row::For<OnCapturePoint>(Needs::kRemoteHost),
    Row::For<OnZoneHolds>(Needs::kRemoteHost),
    Row::For<OnFlag>(Needs::kRemoteHost),
    Row::For<OnFlagNews>(Needs::kMission),
    Row::For<OnPlayerResult>(Needs::kRemoteHost),
    Row::For<OnGameResult>(Needs::kRemoteHost),
    Row::For<OnPlayerStats>(Needs::kNothing),
    Row::For<OnConsoleAnswer>(Needs::kNothing),
    Row::For<OnText>(Needs::kNothing),
    Row::For<client_TextCommand>(Needs::kNothing),
    Row::For<OnKill>(Needs::kMission),
    Row::For<OnRadioVoice>(Needs::kMission),
    Row::For<OnDialogLine>(Needs::kRemoteNow),
    Row::For<OnHudMessage>(Needs::kRemoteNow),
    Row::For<OnMapMarkers>(Needs::kRemoteHost),
    Row::For<OnScriptCommand>(Needs::kRemoteHost),
    Row::For<OnWorldState>(Needs::kMission),
    Row::For<OnRemoveObject>(Needs::kRemoteHost),
    Row::For<OnObjectState>(Needs::kRemoteHost),
    Row::For<OnPendingObjectState>(Needs::kRemoteNow),
    Row::For<OnPlacedCharge>(Needs::kRemoteHost),
    Row::For<OnBlast>(Needs::kRemoteNow),
    Row::For<OnObjectInfo>(Needs::kMission),
    Row::For<OnTargetReports>(Needs::kRemoteNow),
    Row::For<OnHurt>(Needs::kRemoteNow),
    Row::For<OnDeathFocus>(Needs::kRemoteHost),
    Row::For<OnWaits>(Needs::kMission),
    Row::For<OnGunRounds>(Needs::kRemoteHost),
    Row::For<OnPowerupTaken>(Needs::kRemoteHost),
    Row::For<OnViewMode>(Needs::kMission),
    Row::For<OnSpawnPoints>(Needs::kMission),
    Row::For<OnVehicleList>(Needs::kNothing),
};
static_assert(net_HasOneRowEach(kHandlers, &Row::id));

bool Holds(Needs needs) {
    if (needs == Needs::kNothing) return true;
    if (ClientSession.state == PlayerState::kPlaying) return needs == Needs::kMission || !NetGame.is_host;
    return needs == Needs::kObjects && NetGame.IsClient() && !ClientSession.got_world;
}

// He has the world, but is not in it yet.
bool MayWait(const Row& row) {
    return NetGame.IsClient() && ClientSession.got_world && ClientSession.state == PlayerState::kLoading &&
           (row.needs == Needs::kRemoteHost || row.needs == Needs::kObjects) &&
           row.delivery == TarnDelivery::kReliable && ClientSession.early_messages.size() < kMostEarlyMessages;
}

}  // namespace

void client_Receive(TarnNPConnection& from, uint8_t id, ByteSpan body) {
    net_NoteForCrashDump(from, id, body);
    const Row* row = Row::Find(kHandlers, id);
    if (!row) return;
    if (Holds(row->needs)) {
        row->handle(body);
    } else if (MayWait(*row)) {
        ClientSession.early_messages.push_back({id, {body.begin(), body.end()}});
    }
}

void client_TakeEarlyMessages() {
    for (const TarnMessage& message : std::exchange(ClientSession.early_messages, {}))
        Row::Find(kHandlers, message.id)->handle(message.body);
}
