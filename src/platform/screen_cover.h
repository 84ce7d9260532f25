// platform/screen_cover.h
//
// A black window over the desktop, as a calm ground for the dialogs and boxes that are opened while it lives.
// There is one at a time; where nobody is looking there is none.
#pragma once

union SDL_Event;

class PlScreenCover {
public:
    PlScreenCover();
    PlScreenCover(const PlScreenCover&) = delete;
    PlScreenCover& operator=(const PlScreenCover&) = delete;
    ~PlScreenCover();

    // In front and black again, after other windows have been there.
    void Restore() const;

    // For the event loops of platform/. False for an event that is not the cover's.
    static bool Take(const SDL_Event& event);
};
