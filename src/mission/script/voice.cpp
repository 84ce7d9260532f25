// mission/script/voice.cpp
#include "mission/script/voice.h"

#include "audio/channels.h"
#include "audio/positional.h"
#include "audio/sound_banks.h"
#include "audio/sound_effects.h"
#include "code/dcb_pool.h"
#include "core/math/geometry.h"
#include "core/text/strings.h"
#include "netgame/net_game.h"
#include "session/session.h"
#include "weapons/local_player.h"

namespace {

constexpr int32_t kRadioRange = 100 * kFixOne;
constexpr int32_t kVoiceShare = 210;  // of 256

struct Voice {
    ChannelHandle channel = kNoChannel;
    Sample* own_sample = nullptr;  // null too while a bank's sample plays
    DcbHandle source = kNoHandle, speaker = kNoHandle;
    int32_t volume = 0;
    uint32_t pitch = kNormalPitch;
    uint32_t unheard_until = 0;  // gameTick
};

Voice g_voice;
int32_t g_range = kRadioRange;

struct Hearing {
    uint8_t pan;
    DistanceVolume loudness;
};

Hearing wac_SourceDirection(const DCB& source) {
    if (player_IsLocal(source)) g_range = kRadioRange;
    const FixVec3 way = player_IsLocal(source) ? FixVec3{} : source.loc.pos - sfx_Listener.pos;
    const bool all_round = int64_t{math_Abs(way.x)} + math_Abs(way.y) < kFixOne / 4;
    return {static_cast<uint8_t>(all_round ? 0 : (math_Bearing(way) - sfx_Listener.yaw) >> 24),
            snd_DistanceVolume(math_Length(way), g_range, g_voice.volume, sfx_DialogueVolume)};
}

bool Play(Sample* sample, const DCB& source, const DCB* speaker) {
    const auto [pan, loudness] = wac_SourceDirection(source);
    g_voice.channel = snd_PlayOnChannel(kScriptVoiceChannel, sample, pan, loudness.volume, loudness.second_volume,
                                        g_voice.pitch, nullptr);
    g_voice.source = dcb_GetHandle(&source);
    g_voice.speaker = dcb_GetHandle(speaker);
    if (g_voice.channel == kNoChannel) wac_StopVoice();
    return wac_IsSpeaking();
}

}  // namespace

bool wac_Speak(std::string_view file, DCB& source, DCB* speaker, std::optional<int32_t> range) {
    wac_StopVoice();
    if (!str_IsPlainFileName(file)) return false;
    g_range = range.value_or(g_range);
    if (NetGame.has_local_player) {
        g_voice.volume = (sfx_DialogueVolume * kVoiceShare + 128) >> 8;
        g_voice.own_sample = snd_LoadSample(file);
        if (Play(g_voice.own_sample, source, speaker)) return true;
    }
    wac_SpeakUnheard(file);
    return false;
}

void wac_SpeakUnheard(std::string_view file) {
    wac_StopVoice();
    Sample* sample = str_IsPlainFileName(file) ? snd_LoadSample(file) : nullptr;
    if (sample) g_voice.unheard_until = gameTick + snd_SampleTicks(*sample);
    snd_FreeSample(sample);
}

// A server draws no frames, and a client may not for a while: ask the channel.
bool wac_IsSpeaking() {
    if (g_voice.channel == kNoChannel) return gameTick < g_voice.unheard_until;
    return snd_ChannelHandleValid(g_voice.channel) != kNoChannel;
}

void wac_StopVoice() {
    snd_StopChannel(g_voice.channel);
    snd_FreeSample(g_voice.own_sample);
    g_voice = {};
}

DCB* wac_Speaker() { return dcb_FromHandle(g_voice.speaker); }

void wac_StreamFrame() {
    if (g_voice.channel == kNoChannel) return;
    const DCB* source = dcb_FromHandle(g_voice.source);
    if (!source || !source->def || source->flags.Has(DcbFlag::kDead) || !wac_IsSpeaking()) return wac_StopVoice();
    const auto [pan, loudness] = wac_SourceDirection(*source);
    snd_SetChannel(g_voice.channel, pan, loudness.volume, loudness.second_volume, g_voice.pitch);
}

bool voice_PlayForDcb(const SoundSet* set, DCB* speaker) {
    if (!NetGame.has_local_player || !set || !LocalPlayer.dcb || wac_IsSpeaking()) return false;
    if (const std::optional<PickedSound> picked = sndtrig_PickEntry(set))
        wac_Speak(sys_ChangeExt(FileExt("wav"), picked->file), *LocalPlayer.dcb, speaker);
    return true;
}

bool wac_PlayStreamAtObject(const SoundSet* set, DCB& object) {
    if (!NetGame.has_local_player || !set) return false;
    if (wac_IsSpeaking()) {
        sfx_Play3DFull(&object, set, object.loc.pos);
        return false;
    }
    wac_StopVoice();
    const std::optional<PickedSound> picked = sndtrig_PickSample(set);
    if (!picked) return true;
    g_range = picked->range;
    g_voice.volume = picked->volume;
    g_voice.pitch = picked->pitch;
    Play(picked->sample, object, &object);
    return true;
}
