// picture/scene/shown_model.cpp
#include "picture/scene/shown_model.h"

#include <algorithm>
#include <vector>

#include "characters/world_update.h"
#include "session/session.h"

namespace {

struct Step {
    const DCB* object;
    Placement from, to;
    uint32_t tick;

    bool IsOver() const { return gameTick - tick >= kStaticTurns; }
};

std::vector<Step> g_steps;

}  // namespace

void render_SpreadStep(const DCB& object, const Placement& from) {
    std::erase_if(g_steps, &Step::IsOver);
    g_steps.push_back({&object, from, object.loc, gameTick});
}

FixMatrix render_ShownMatrix(const DCB& object) {
    // Whatever has been put elsewhere since is there at once.
    const auto step = std::ranges::find_if(g_steps, [&](const Step& known) {
        return known.object == &object && known.to == object.loc && !known.IsOver();
    });
    if (step == g_steps.end()) return dcb_CurrentMatrix(object);

    const int32_t ticks_left = kStaticTurns - static_cast<int32_t>(gameTick - step->tick);
    const auto between = [&](int32_t from, int32_t to) { return to + (from - to) / kStaticTurns * ticks_left; };
    const Placement &from = step->from, &to = step->to;
    const FixVec3 place = {between(from.pos.x, to.pos.x), between(from.pos.y, to.pos.y), between(from.pos.z, to.pos.z)};
    return dcb_BuildMatrixAt(
        {place, between(from.yaw, to.yaw), between(from.pitch, to.pitch), between(from.roll, to.roll)}, object);
}
