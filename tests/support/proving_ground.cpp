// tests/support/proving_ground.cpp
#include "tests/support/proving_ground.h"

#include "ai/ai_record.h"
#include "code/seats/seats.h"
#include "core/math/geometry.h"
#include "loop/mission_items.h"
#include "mission/create_object.h"
#include "mission/events/events.h"
#include "mission/groups.h"
#include "mission/mission.h"
#include "mission/script/wac.h"
#include "render/models/gpm_model.h"
#include "server/host.h"
#include "session/session.h"
#include "terrain/load.h"
#include "terrain/query.h"
#include "terrain/sky/env_def.h"
#include "tests/support/mission_text.h"
#include "vehicles/crew.h"
#include "vehicles/start_place.h"
#include "vehicles/vehicle_classes.h"

namespace {

uint16_t GroundSample(int x, int row) {
    const double slope = std::max(100 - x, 0) * 0.268, shore = std::clamp((x - 800) * 0.15, 0.0, 10.0);
    const double hills = std::clamp((row - 700) / 40.0, 0.0, 1.0) * 3 * (2 + std::sin(x / 9.0) + std::sin(row / 13.0));
    return static_cast<uint16_t>((10 + slope - shore + hills) * 256);
}

void SitStill(DCB& rider) {
    if (rider.controlled) rider.loc.pos = seat_MountMatrix(*rider.controlled, rider.seat);
}

}  // namespace

ProvingGround::ProvingGround() {
    polytrn_FreeMaps();
    LoadTestGround(*this, Grid<uint16_t>(1024, 1024).Paint(GroundSample));
    EnvDef.water_level = At(0, 0, kLakeLevel).z;
    ai_RegisterClasses();
    aiveh_RegisterClasses();
    item_LinkHandlers();
    ai_ResetAll();
}

ProvingGround::~ProvingGround() {
    wac_CloseScript();
    ai_ResetAll();
    Server = {};
}

VehicleDcb& ProvingGround::Park(std::string_view item, double x, double y, int yaw_degrees, double above) const {
    VehicleDcb& vehicle = *AsVehicle(&Place(item, At(x, y, 0), yaw_degrees));
    FixVec3& at = vehicle.loc.pos;
    at.z = std::max(polytrn_GetHeightInterp(at.x, at.y) + vehicle.ai->ground_offset, EnvDef.water_level) +
           math_FloatToFix(above);
    vehicle.start_loc = vehicle.prev_loc = vehicle.loc;
    vehicle.flags.Set(DcbFlag::kKeptAwake);
    vehicle.active_tick = static_cast<int32_t>(gameTick);
    collide_BuildLists();
    return vehicle;
}

PersonDcb& ProvingGround::Man(VehicleDcb& vehicle) const {
    PersonDcb& driver = PlaceSoldier(0, 0, 1);
    const Seat seat = seat_FindFree(&driver, vehicle).value();
    EXPECT_TRUE(aiveh_EnterSeat(driver, vehicle, seat.point, seat.kind));
    driver.flags.Set(DcbFlag::kPlayer);
    driver.view_offset.z = kFixOne * 3 / 4;
    driver.move_fn = SitStill;
    SitStill(driver);
    Hold(driver, Keys::kNone);
    if (vehicle.ai->def->type == AiType::kHelo) mission_StartRotor(vehicle);
    vehicle.ai->lift_height = 0;
    vehicle.ai->goal.yaw = vehicle.loc.yaw;
    return driver;
}

void ProvingGround::Hold(DCB& driver, Keys keys, FlagSet<Control> more) {
    driver.control_bits = FlagSet<Control>::FromBits(keys != Keys::kNone ? static_cast<uint32_t>(keys) : 0);
    driver.control_bits.SetIf(keys != Keys::kNone, Control::kThrottle);
    driver.control_bits.Set(Control::kFreeLook);
    driver.control_bits.Set(more);
}

void ProvingGround::Start(std::string_view text, std::string_view script) const {
    PutMission(*this, "trial", std::string(text).append("\nterrain isle1\nflat 10"), script);
    ASSERT_TRUE(mission_Open("trial.bms", false) && mission_Load("trial.bms", false));
    game_EnableMissionItems();
    mission_InitAllObjects();
    collide_BuildLists();
    vehicle_SettleAll();
    event_RunStartEvents();
    mission_InitGroupCounts();
    Server.mission_running = true;
    wac_Load(false);
}

bool ProvingGround::RunUntil(const std::function<bool()>& condition, double most_seconds) {
    for (int tick = 0; tick < most_seconds * 62.5; ++tick) {
        if (condition()) return true;
        Tick();
        if (!Server.mission_running) continue;
        wac_Tick();
        event_Frame();
    }
    return false;
}

double HeightAboveGround(const DCB& vehicle) {
    const FixVec3 at = vehicle.loc.pos;
    return InMetres(at.z + vehicle.def->graphic->collision.box.min.z - polytrn_GetHeightInterp(at.x, at.y));
}

double KmPerHour(const DCB& vehicle) { return InMetres(math_FlatLength(vehicle.vel)) * 225; }
