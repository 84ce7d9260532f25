// platform/gfx/note_call.h
//
// How the device and its objects write into a call log.
#pragma once

#include "platform/gfx/call_log.h"

namespace gfx {

[[gnu::cold]] void AppendCall(CallLog& log, const Call& call);

template <class... Args>
void NoteCall(CallLog* log, CallKind kind, const Resource* object = nullptr, Args... args) {
    if (log) AppendCall(*log, {kind, {StateValue(args).word...}, object});
}

}  // namespace gfx
