// tests/support/drill_ground.cpp
#include "tests/support/drill_ground.h"

#include "characters/soldier.h"
#include "characters/world_update.h"
#include "code/items/itemdef.h"
#include "core/files/file.h"
#include "session/session.h"
#include "tools/models/model_plan.h"
#include "weapons/local_player.h"

namespace {

int32_t g_last_key = 0;

}  // namespace

DrillGround::DrillGround() {
    g_last_key = 0;
    WorldTicks = 0;
}

PersonDcb& DrillGround::PlacePlayer(FixVec3 feet, int yaw_degrees) const {
    PersonDcb& player = *AsPerson(&Place("Guard Cadet", feet + Metres(0, 0, kPelvis), yaw_degrees, 1));
    player.flags.Set(DcbFlag::kPlayer);
    player.flags.Clear(DcbFlag::kHidden);
    return player;
}

PersonDcb& DrillGround::PlaceTrooper(FixVec3 feet, int yaw_degrees, int team) const {
    PersonDcb& trooper =
        *AsPerson(&Place(team == 1 ? "Guard Rifleman" : "Galesworn Rifleman", feet, yaw_degrees, team));
    trooper.ssn = ++g_last_key;
    PlacementRec& record = *trooper.placement_rec;
    record.sight_range = record.close_range = 100 * kFixOne;
    record.fire_range = 80 * kFixOne;
    record.fire_interval = kTicksPerSecond;
    record.aim_error = record.aim_error_new = 0;
    return trooper;
}

DCB& DrillGround::PlaceProp(FixVec3 position, Vec3 half_size, const std::vector<models::Point>& points,
                            ItemType type) const {
    models::ModelPlan plan("prop", "gnrc");
    plan.AddLevels({0}).front().Add(models::kIron, models::Box(-half_size, half_size));
    plan.AddSolid(SurfaceKind::kMetal, models::Box(-half_size, half_size));
    plan.points = points;
    DCB& prop = Place(plan, position, type);
    prop.flags.Clear(DcbFlag::kStatic);
    prop.ssn = ++g_last_key;
    return prop;
}

void DrillGround::TeachRiflemen(std::string_view lines) const {
    const MemBytes known = file_Load("rifleman.adm");
    Put("rifleman.adm", AsBytes(std::string(AsText(known)).append(lines).append("\r\n")));
}

bool DrillGround::TickUntil(const std::function<bool()>& condition, int most_ticks) {
    for (; most_ticks > 0 && !condition(); --most_ticks) Tick();
    return condition();
}
