// audio/sound_profiles.h
//
// Sound profiles: the sets of sounds that items share.
#pragma once

void sfx_ClearProfiles();
void sfx_LoadProfiles(const char* file);
void sfx_FreeProfiles();
