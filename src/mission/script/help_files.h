// mission/script/help_files.h
//
// The script language described for its authors ("help.wac") and for their editor ("events.xml"), in the game's folder.
#pragma once

// Writes both. False when one cannot be written.
bool wac_WriteHelp();
bool wac_WriteEvents();
