// cine/event.cpp
#include "cine/event.h"

#include <algorithm>
#include <utility>

#include "cine/player.h"

namespace {

CineEventId g_last_id = kNoCineEvent;

}  // namespace

void CineEvent::Restart() {
    Release();
    Prepare();
    Begin();
}

CineEvent& cine_InsertSorted(std::unique_ptr<CineEvent> event) {
    event->id = ++g_last_id;
    CineEventList& events = CinePlayer.events;
    // The editor changes starts in place, so the list may be out of order: what belongs last is put last first.
    auto place = events.end();
    if (!events.empty() && event->span.start < events.back()->span.start) {
        place = std::ranges::find_if(events, [&](const auto& other) { return other->span.start > event->span.start; });
    }
    return **events.insert(place, std::move(event));
}

void cine_Unlink(const CineEvent& event) {
    const auto found = std::ranges::find(CinePlayer.events, &event, &std::unique_ptr<CineEvent>::get);
    if (found == CinePlayer.events.end()) return;
    (*found)->Release();
    CinePlayer.events.erase(found);
}

CineEvent* cine_FindEvent(CineEventId id) {
    const auto found = std::ranges::find(CinePlayer.events, id, [](const auto& event) { return event->id; });
    return found == CinePlayer.events.end() ? nullptr : found->get();
}
