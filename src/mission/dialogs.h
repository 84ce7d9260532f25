// mission/dialogs.h
//
// Radio dialogs: named runs of spoken lines with subtitles and pauses, from the mission's dialog file and the sound
// bank of the same name. The host queues a dialog and tells its clients each line as it comes.
#pragma once

#include <cstdint>
#include <string_view>

// False, and nothing loaded, when the file is missing or damaged.
bool dlgmgr_Load(std::string_view file);
void dlgmgr_Free();

// False when there is no such dialog, or the queue is full.
bool dlgmgr_PlayByName(std::string_view name);

// Plays one line at once, in the voice of that character class when the bank has it.
void dlgmgr_PlayLine(std::string_view name, int32_t voice, int32_t line);

// Call once a tick. A line's time starts to count with the first call after a frame was drawn.
void dlgmgr_Frame(bool frame_drawn);

// Frees the sound of the lines that have ended.
void dlgmgr_ReleaseAudio();

// Cuts short whatever is queued: it counts as finished, since the plot may wait for it.
void dlgmgr_ClearQueue();

// For a mission that begins anew: forgets what was started, too.
void dlgmgr_Reset();

// For a loaded game: its dialogs are not heard again, and triggers that wait for their end must not wait for ever.
void dlgmgr_MarkFinished(int32_t number);

// For triggers: dialog 7 is the one named "dlg007".
bool dlgmgr_IsQueued(int32_t number);
bool dlgmgr_IsFinished(int32_t number);
