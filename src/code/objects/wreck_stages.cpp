// code/objects/wreck_stages.cpp
#include "code/objects/wreck_stages.h"

#include <algorithm>
#include <utility>

#include "code/items/itemdef.h"
#include "picture/scene/shown_model.h"
#include "session/session.h"

namespace {

constexpr int32_t kUsualStageLength = 50, kUsualStageSpacing = 25;  // ticks

}  // namespace

FallTimes wreck_FallTimes(const DCB& object) {
    const auto timing = [&](size_t which, int32_t usual) {
        return static_cast<float>(
            object.def && object.def->destroy_timing[which] > 0 ? object.def->destroy_timing[which] : usual);
    };
    const int32_t ticks = static_cast<int32_t>(gameTick) - object.death_tick - object.destroy_delay;
    return {static_cast<float>(std::max(ticks, 0)), timing(1, kUsualStageLength), timing(2, kUsualStageSpacing)};
}

SecondWreck wreck_SecondOf(const DCB& object) {
    const ItemDefS& item = *object.def;
    const FallTimes fall = wreck_FallTimes(object);
    const bool by_time = item.husk_swap_ticks != 0;
    const float now = by_time ? fall.ticks - item.husk_swap_ticks : fall.Progress();
    const float begin = by_time ? 0 : item.husk_swap_at, end = by_time ? std::max(item.husk_swap_at, 0.0f) : 1;
    return now >= end ? SecondWreck::kAlone : now >= begin ? SecondWreck::kBesideFirst : SecondWreck::kHidden;
}

void wreck_Settle(DCB& object) {
    if (object.husk_final && object.def && render_ShowsWreck(object) && wreck_SecondOf(object) == SecondWreck::kAlone)
        object.graphicx = std::exchange(object.husk_final, nullptr);
}
