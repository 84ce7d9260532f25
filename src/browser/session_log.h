// browser/session_log.h
//
// "_mnulib2.txt": what the browser sends and receives, when the program was started to log it. Values of persistent
// cookies and of forms are never written. While the log is closed everything here does nothing.
#pragma once

#include <string_view>

#include "core/byte_reader.h"

void mlog_Start();
void mlog_Close();

void mlog_Write(std::string_view text);
void mlog_WriteStamped(std::string_view text);  // after the time
void mlog_Dump(ByteSpan bytes);                 // in hexadecimal and as characters
