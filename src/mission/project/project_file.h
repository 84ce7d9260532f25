// mission/project/project_file.h
//
// A project's file: the document as it is (".npj"), or compressed behind a short header (".npz").
#pragma once

#include <string_view>

#include "core/memory/mem.h"
#include "mission/mission_header.h"

// No block when the file is missing or damaged.
MemBytes npz_LoadDocument(std::string_view file, bool loose);

// The flag of a game type as projects write it: "COOP". None for "SINGLE", or any other word.
FlagSet<MissionFlag> npz_GameTypeFlag(std::string_view word);
