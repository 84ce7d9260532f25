// stubs/audio.cpp
//
// Stands in for audio/ until it is built.
#include "audio/channels.h"
#include "audio/music.h"
#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "audio/sound_profiles.h"
#include "audio/sound_system.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "mission/dialogs.h"
#include "mission/mission_header.h"

// Keeps the game silent: most calls do nothing or give back a null, zero, false or empty value.
// Three do real work: sfx_PlayDialogueLine and sfx_LoadMissionVoices hand their request to the
// dialogue manager, and sfx_SetListener stores the camera in the shared sfx_Listener. Nothing that
// is set through the volume, reverb or music calls is remembered, so reading it back does not give
// what was set.
Sample* snd_LoadSample(std::string_view) { return nullptr; }
void snd_FreeSample(Sample*) {}
SampleLength snd_SampleLength(const Sample&) { return {}; }
ChannelHandle snd_PlayOnChannel(int, Sample*, uint8_t, uint8_t, uint8_t, uint32_t, const DCB*) { return {}; }
ChannelHandle snd_SetChannel(ChannelHandle, uint8_t, uint8_t, uint8_t, uint32_t) { return {}; }
// Does not hand back the handle it was asked about but an empty one, as the calls that start a
// sound do.
ChannelHandle snd_ChannelHandleValid(ChannelHandle) { return {}; }
ChannelHandle snd_StopChannel(ChannelHandle) { return {}; }
int32_t sfx_VoiceLevel() { return 0; }
void snd_SetReverbLevel(int32_t) {}
MixerReport snd_MixerReport() { return {}; }
int32_t snd_GetReverbLevel() { return 0; }

bool music_Play(std::string_view, std::string_view, std::string_view) { return false; }
void music_Update() {}
void music_Stop() {}
void music_Close() {}
void music_SetVolume(int32_t) {}
void music_SetVar(int, int32_t) {}
int32_t music_GetVar(int) { return 0; }
// Null, so a caller has to test the pointer before it writes through it.
int32_t* music_GetVarPtr(int) { return nullptr; }
void music_PostEvent(int32_t) {}
// An empty state, which music_RestoreState ignores, so saving and restoring around a change of
// music stays a valid pair of calls.
MusicState music_SaveState() { return {}; }
void music_RestoreState(const MusicState&) {}

void sfx_Update(uint32_t) {}
void sfx_Play3D(FixVec3, const SoundSet*, const DCB*, int32_t) {}
void sfx_Play3DFull(const DCB*, const SoundSet*, FixVec3) {}
void sfx_Play3DFar(FixVec3, const SoundSet*, const DCB*) {}
void sfx_QueueDelayed(DelayedSound, FixVec3, int32_t, const SoundSet*) {}
void sfx_PlayAttachedEx(const DCB&, const SoundSet*, const AttachedLoop&) {}
void sfx_PlayAttached(const DCB&, const SoundSet*) {}
void sfx_RemoveAttached(const DCB&, uint8_t) {}
void sfx_ForgetObject(const DCB&) {}
void sfx_SpeedLoops(int32_t, const DCB&, int32_t, int32_t) {}
void sfx_VehicleLoop(int32_t, const DCB&, int32_t, int32_t, int32_t, bool, int32_t) {}

void sfx_LoadBank(std::string_view, int) {}
const SoundSet* sfx_FindSoundByHash(uint32_t) { return nullptr; }
const SoundSet* sfx_FindSound(std::string_view) { return nullptr; }
void sfx_PurgeIdle(int32_t) {}
void sfx_UnloadSamples() {}
void sfx_FreeBanks() {}
// False, and the SndTrigFile stays as the caller made it; the lookups below ignore it and find
// nothing.
bool sndtrig_Load(std::string_view, SndTrigFile&) { return false; }
void sndtrig_Free(SndTrigFile&) {}
const SoundSet* sndtrig_FindSet(std::string_view, const SndTrigFile&) { return nullptr; }
Sample* sndtrig_GetSample(std::string_view, SndTrigFile&) { return nullptr; }
void sndtrig_UnloadSample(std::string_view, SndTrigFile&) {}
// -1 for none, since 0 is a number that an index can have.
int sndtrig_SampleIndex(std::string_view, const SndTrigFile&) { return -1; }
void sndtrig_PreloadSet(const SoundSet*) {}
int32_t sndtrig_Range(const SoundSet&) { return 0; }
std::string_view sndtrig_Name(const SoundSet&) { return {}; }
void sndtrig_PlaySet(const SoundSet*, const SndTrigPlayParams&) {}
void sndtrig_PlayByName(std::string_view, const SndTrigPlayParams&, const SndTrigFile&) {}
std::optional<PickedSound> sndtrig_PickSample(const SoundSet*) { return std::nullopt; }
std::optional<PickedSound> sndtrig_PickEntry(const SoundSet*) { return std::nullopt; }
uint32_t sndtrig_SetMode(uint32_t) { return 0; }
DistanceVolume snd_DistanceVolume(int32_t, int32_t, int32_t, int32_t) { return {}; }

void sfx_MuteUI() {}
void sfx_UnmuteUI() {}
void sfx_PlayUI(const SoundSet*) {}
void sfx_PlayUIParam(int32_t, const SoundSet*, int32_t) {}
// Remembers nothing, so a second call with the same pointer also gets false.
bool sfx_MarkRecent(const void*, int32_t) { return false; }
bool sfx_PlayDialogueLine(int32_t number) { return number != 0 && dlgmgr_PlayByName(text_Format("dlg%03i", {number})); }
// The dialogue file bears the mission's name with its extension changed, so MissionFileName must
// be set first.
void sfx_LoadMissionVoices() { dlgmgr_Load(sys_ChangeExt(FileExt("dbf"), MissionFileName)); }
void sfx_TickDelayed() {}
void sfx_Tick() {}
void sfx_StopTracked() {}
void sfx_StopAll() {}

const SoundProfile* sfx_FindProfile(std::string_view) { return nullptr; }
void sfx_ClearProfiles() {}
void sfx_LoadProfiles(const char*) {}
void sfx_ResolveProfiles() {}
void sfx_FreeProfiles() {}
const SoundSet* sfx_ProfileSound(const DCB&, int) { return nullptr; }
std::string_view sfx_VoiceSetName(const DCB*) { return {}; }
const SoundSet* sfx_VoiceSound(const DCB*, VoiceKey) { return nullptr; }

void snd_Start(SoundFormat) {}
void snd_Stop() {}
void snd_StopAll() {}
void snd_RestoreDevice() {}
void snd_TimerTick() {}

// Stored although nothing plays, so that code reading sfx_Listener sees the latest camera.
void sfx_SetListener(const Placement& camera) { sfx_Listener = camera; }
