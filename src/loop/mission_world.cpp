// loop/mission_world.cpp
#include "loop/mission_world.h"

#include <algorithm>

#include "core/text/strings.h"
#include "effects/weather.h"
#include "glib/glib.h"
#include "glib/load_screen.h"
#include "mission/mission.h"
#include "mission/mission_header.h"
#include "mission/project/project.h"
#include "netgame/client.h"
#include "netgame/net_game.h"
#include "render/context.h"
#include "server/host.h"
#include "server/settings.h"
#include "session/game_record.h"
#include "session/session.h"
#include "terrain/ground/terrain_def.h"
#include "terrain/load.h"
#include "terrain/sky/env_def.h"
#include "terrain/sky/time_of_day.h"

namespace {

// The header counts half metres, and the top bit tells the terrain to take the level.
int32_t WaterOverride() {
    if (!BmsHeader.flags.Has(MissionFlag::kWaterLevel)) return 0;
    return static_cast<int32_t>((static_cast<uint32_t>(BmsHeader.water_level) | 0xFFFF0000) << 15);
}

void TintWater() {
    const auto [red, green, blue] = BmsHeader.water_color;
    if (red != 0 || green != 0 || blue != 0) EnvDef.water_color = static_cast<Argb>(red << 16 | green << 8 | blue);
    if (BmsHeader.water_murk != 0) EnvDef.water_murk = std::min(BmsHeader.water_murk * 0.01f, kMostMurk);
}

bool LoadMissionFile(StartKind kind) {
    if (!mission_Open(GameRecord.mission_file, GameRecord.loose_file)) return false;
    server_PumpNetwork();
    if (!game_LoadTerrain(kind)) return false;
    server_PumpNetwork();
    game_SetWind();
    vid_DrawLoadProgress(26);
    if (!mission_Load(GameRecord.mission_file, GameRecord.loose_file)) return false;
    NetGame.game_type = mission_GameType(BmsHeader);
    return true;
}

// A project is played as the game type that it was chosen for.
bool LoadProject(StartKind kind) {
    if (!npz_LoadMission(GameRecord.mission_file, GameRecord.loose_file)) return false;
    server_PumpNetwork();
    if (!game_LoadTerrain(kind)) return false;
    server_PumpNetwork();
    game_SetWind();
    return true;
}

}  // namespace

bool game_IsProject() { return !str_SuffixNoCase(GameRecord.mission_file, ".bms"); }

bool game_LoadWorld(StartKind kind) { return game_IsProject() ? LoadProject(kind) : LoadMissionFile(kind); }

bool game_LoadTerrain(StartKind kind) {
    static Environment as_loaded;  // what the script has made of it since does not outlast the mission
    if (kind == StartKind::kRestart) {
        polytrn_ResetRects();
        EnvDef = as_loaded;
        return true;
    }
    vid_DrawLoadProgress(10);
    if (!polytrn_LoadDef({BmsHeader.terrain, BmsHeader.environment})) return false;
    polytrn_Load(WaterOverride());
    TintWater();
    vid_DrawLoadProgress(25);
    GLib::SetClearDepth(kMaxDepth);
    as_loaded = EnvDef;
    return true;
}

void game_SetWind() {
    switch (NetGame.is_host ? GameRecord.realism.wind : WindSetting::kMission) {
        case WindSetting::kNone: return weather_SetWind(0, 0);
        case WindSetting::kRandom: return weather_RandomWind();
        default: return weather_SetWind(BmsHeader.wind_direction, BmsHeader.wind_speed);
    }
}

void game_SetSkyAndClock() {
    if (BmsHeader.flags.Has(MissionFlag::kFogDistance)) EnvDef.fog_distance.base = BmsHeader.fog_distance;
    if (BmsHeader.flags.Has(MissionFlag::kFogColor)) EnvDef.fog.base = BmsHeader.fog_color;

    if (NetGame.IsClient()) {
        env_JumpToTime(ClientSession.clock);
        EnvDef.clock_step = ClientSession.clock_step;
    } else if (NetGame.IsNetworkHost() && ServerSettings.mptodcontinuity && PreviousMission.clock_carried) {
        env_JumpToTime(PreviousMission.clock);
        EnvDef.clock_step = PreviousMission.clock_step;
    } else {
        env_JumpToTime(BmsHeader.start_hour % 24 * kClockHour);
        env_SetTodRate(BmsHeader.time_rate);
    }
}
