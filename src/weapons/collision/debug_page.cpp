// weapons/collision/debug_page.cpp
#include "weapons/collision/debug_page.h"

#include "mission/debug_page.h"
#include "weapons/collide.h"

namespace {

constexpr struct {
    CollisionCounter counter;
    std::string_view name;
} kCounters[] = {
    {CollisionCounter::kRoundSteps, "Rounds moved"},
    {CollisionCounter::kContacts, "Bodies against hulls"},
    {CollisionCounter::kResolves, "Searches of rooms"},
    {CollisionCounter::kModels, "Lines against hulls"},
    {CollisionCounter::kFaces, "Faces"},
    {CollisionCounter::kSkeletons, "Skeletons"},
};

}  // namespace

void collide_DebugPage() {
    DebugText text;
    for (const auto& [counter, name] : kCounters) {
        const auto index = static_cast<size_t>(counter);
        text.Line("%s : %d, at most %d", {name, CollisionStats.last[index], CollisionStats.peaks[index]});
    }
    text.Line("Objects : %d still, %d moving, %d people",
              {CollideSet.statics.Rows().size(), CollideSet.movers.Rows().size(), CollideSet.people.Rows().size()});
}
