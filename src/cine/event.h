// cine/event.h
//
// What a cinematic consists of: events, each with its span of ticks. The player (cine/player.h) gives an event its
// operations at the right ticks; the list owns it.
//
//     CineLetterbox& bars = cine_New<CineLetterbox>({.start = 0, .duration = 62});
//     bars.fade = CineFade::kIn;
//     bars.Prepare();
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "core/flag_set.h"

// Numbered as the editor's tables are.
enum class CineEventType : int32_t {
    kImageFade = 1,
    kLetterbox = 2,
    kMoveCamera = 3,
    kEditFade = 4,
    kTeletype = 5,
    kChapterMarker = 6,
    kTextFade = 7,
    kSubImageFade = 8,
    kSoundMarker = 9,
    kPlayCamera = 10,
    kCounter = 11,
    kMoveObject = 12,
};

enum class CineEventFlag : uint32_t {
    kRenderLast = 0x1,  // drawn over all events without it
};

// In ticks. Both ends belong to it.
struct CineSpan {
    int32_t start = 0;
    int32_t duration = 0;

    int32_t End() const { return start + duration; }
    bool Holds(int32_t tick) const { return tick >= start && tick <= End(); }
};

// Names an event for as long as it is in the list, and nothing afterwards.
using CineEventId = uint32_t;
inline constexpr CineEventId kNoCineEvent = 0;

struct CineEvent {
    CineSpan span;
    float progress = 0;      // 0 to 1, before each Update
    bool generated = false;  // by the program; never written into a script
    FlagSet<CineEventFlag> flags = {};
    CineEventId id = kNoCineEvent;

    CineEvent() = default;
    CineEvent(const CineEvent&) = delete;
    CineEvent& operator=(const CineEvent&) = delete;
    virtual ~CineEvent() = default;

    virtual CineEventType GetType() const = 0;
    virtual void Prepare() {}  // loads what it needs; once, after its fields were set
    virtual void Begin() {}    // on its first tick
    virtual void Update() {}   // on each of its ticks
    virtual void End() {}      // on its last, after Update
    virtual void Draw() {}     // over the picture, in each frame
    virtual void Release() {}  // frees what Prepare has loaded

    // Appends its lines of a script, between its span and END. Without a block name it has no place in one.
    virtual const char* BlockName() const { return nullptr; }
    virtual void Write(std::string&) const {}

    virtual void EditGizmo() const {}  // its mark in the editor's view of the world

    // After its fields were changed.
    void Restart();
};

// Links the event by its start, after those that start with it.
CineEvent& cine_InsertSorted(std::unique_ptr<CineEvent> event);

template <class Event>
Event& cine_New(CineSpan span) {
    auto event = std::make_unique<Event>();
    event->span = span;
    return static_cast<Event&>(cine_InsertSorted(std::move(event)));
}

// Releases and frees the event.
void cine_Unlink(const CineEvent& event);

// Null when it is gone.
CineEvent* cine_FindEvent(CineEventId id);
