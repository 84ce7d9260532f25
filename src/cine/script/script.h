// cine/script/script.h
//
// Cinematics as text files: a block for each event, its keys indented, and a few lines for the author before them.
//
//     PRIMARYCAMERA_INDEX CAMERA1
//
//     BEGIN LETTERBOX
//         TICKS_START    0
//         TICKS_DURATION 62
//         FADETYPE       FADEIN
//     END
//
// A key that a block leaves out keeps the value that the last block gave it, and FADETYPE, FONTINDEX and CINDEX share
// one value: write all of them. docs/missions.md lists the keys.
#pragma once

#include <string_view>

// Adds the file's events to the cinematic and prepares them. An empty name is the mission's own file. The reading ends
// at a block that a game does not know or play. While the editor is open all blocks are read, and cameras can be
// edited. False when it has lines that say nothing: they are reported, and saving would drop them.
bool cine_Load(std::string_view file);

// Writes the whole cinematic to that path.
bool cine_SaveTo(std::string_view path);

// Asks the author for its name and for the folder of its backups. False when he cancels: both stay as they are.
bool cine_AskWhereToSave();

// Writes it under its own name, and keeps up to 100 earlier ones in the folder of the backups, which it asks for when
// that is not known. False, with the old file as it was, when it cannot be written.
bool cine_Save();
