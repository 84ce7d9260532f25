// tests/support/island_flight.cpp
#include "tests/support/island_flight.h"

#include <stdexcept>

#include "code/items/itemdef.h"
#include "core/files/seeds.h"
#include "core/switches.h"
#include "core/sys.h"
#include "menus/game_cfg.h"
#include "stubs/flight.h"
#include "terrain/ground/tile_cache.h"
#include "terrain/sky/time_of_day.h"
#include "tests/support/test_device.h"

namespace {

bool StartVideo(test::Drawing drawing) {
    const test::UseOpenGL until_the_adapters_are_open;
    if (drawing == test::Drawing::Recorded) gfx::ChooseBackend(gfx::BackendChoice::Null);
    if (!vid_InitDeviceList() || !vid_SetDisplayMode(GameCfg.game_res)) return false;
    vid_ComputeBudgets();
    vid_RecreateDynamicBuffers();
    return true;
}

}  // namespace

IslandFlight::IslandFlight(test::Drawing drawing, void (*adjust)()) {
    math_InitSinTable();
    SysBlock.physical_memory_mb = 2048;
    sys_StartSwitches.windowed = true;
    cfg_Load();
    GameCfg.game_res = kMode640x480;
    if (adjust) adjust();
    if (!item_LoadAll("items.def", kTextSeed) || !StartVideo(drawing) || !flight_Load()) {
        throw std::runtime_error("the island did not load");
    }
}

IslandFlight::~IslandFlight() {
    flight_Unload();
    vid_LostDevice();
    vid_Shutdown();
    item_FreeAll();
    GameCfg = {};
    sys_StartSwitches = {};
}

void IslandFlight::SetHour(double hour) const {
    env_SetTodRate(0);
    env_SetTime(math_Trunc(hour * kClockHour));
    env_ResetTargets();
    env_SnapToTargets();
    flight_Tick();
    polytrn_InvalidateAllTiles();
}

void IslandFlight::DrawFrame(const Placement& eye) const {
    if (GLib::CheckDevice() != GERR_OK || !flight_BeginFrame(eye)) return;
    GLib::EndScene();
    GLib::Present();
}

gfx::Picture IslandFlight::Look(const Placement& eye, int frames) const {
    for (int frame = 0; frame < frames; ++frame) DrawFrame(eye);
    return test::Screenshot(*GLib::GetDevice());
}
