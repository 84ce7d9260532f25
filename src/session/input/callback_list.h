// session/input/callback_list.h
//
// Who wants to hear of keys or of the mouse. A routine keeps its slot number for as long as it is listed.
#pragma once

#include <algorithm>
#include <vector>

template <typename Routine>
class CallbackList {
public:
    // A routine goes into the first free slot. Null empties the slot, and leaves a number that names none.
    void Set(Routine routine, int& slot) {
        if (!routine) {
            if (slot >= 0 && slot < std::ssize(routines_)) routines_[slot] = nullptr;
            slot = -1;
            return;
        }
        slot = static_cast<int>(std::ranges::find(routines_, Routine{}) - routines_.begin());
        if (slot == std::ssize(routines_)) routines_.emplace_back();
        routines_[slot] = routine;
    }

    void Clear() { routines_.clear(); }

    // A copy is walked: a button of the options page changes the list from within its own click.
    void Call(const auto&... arguments) const {
        for (const Routine routine : std::vector(routines_)) {
            if (routine) routine(arguments...);
        }
    }

private:
    std::vector<Routine> routines_;
};
