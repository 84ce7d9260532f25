// platform/gfx/frame_pacer.h
//
// Keeps frames a fixed time apart on average, whatever the display's own rate is.
#pragma once

#include <chrono>

namespace gfx {

class FramePacer {
public:
    using Clock = std::chrono::steady_clock;

    // When the frame that is ready at `now` may be shown. A frame that is a little late takes nothing from the
    // rate: the next ones come sooner. After a longer stall the count begins anew.
    Clock::time_point Next(Clock::time_point now, int sixtieths) {
        const Clock::duration period = Clock::duration(std::chrono::seconds(sixtieths)) / 60;
        due_ += period;
        if (due_ < now - period) due_ = now;
        return due_;
    }

private:
    Clock::time_point due_;
};

}  // namespace gfx
