// terrain/sky/env_load.h
//
// Fills EnvDef from a map's text files. polytrn_LoadDef calls both operations, with its own keys as the hook.
#pragma once

#include <string_view>

#include "core/files/parse.h"
#include "terrain/ground/terrain_def.h"

void env_SetDefaults();

// Reads "<terrain>.trn" and "overcast.def", whose keyframes make the overcast day, then "<environment>.env" with those
// of the clear day. An empty name is passed over. The hook sees every line first, never a null one, and answers
// non-zero to keep it. False, after a line that says why, when a named file is missing or is no plain file name.
bool env_Load(ParseCallback hook, MapNames names);

// "0630" or "630" as hours in 16.16. Minutes stop at 59 and hours at 23; a shorter text is midnight.
int32_t env_ParseTime(std::string_view text);
