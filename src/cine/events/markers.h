// cine/events/markers.h
//
// Events that show nothing. Chapter and sound marks are there for the author; an object's move is kept for the script.
#pragma once

#include "cine/event.h"
#include "core/types.h"

inline constexpr int32_t kChapterTicks = 31;

struct CineChapterMarker final : CineEvent {
    CineEventType GetType() const override { return CineEventType::kChapterMarker; }
    const char* BlockName() const override { return "CHAPTERMARKER"; }
};

struct CineSoundMarker final : CineEvent {
    CineEventType GetType() const override { return CineEventType::kSoundMarker; }
    const char* BlockName() const override { return "SOUNDMARKER"; }
};

struct CineMoveObject final : CineEvent {
    int32_t object_key = 0;
    Placement from = {}, to = {};

    CineEventType GetType() const override { return CineEventType::kMoveObject; }
    const char* BlockName() const override { return "MOVEOBJECT"; }
    void Write(std::string& script) const override;
};
