// picture/scene/coronas.h
//
// The soft glow round every world light within 100 m of SceneCamera. Draw them once a frame, after the world.
#pragma once

enum class CoronaRooms { kAll, kVisibleOnly };  // of the lights that belong to a room of a building

void light_DrawCoronas(CoronaRooms rooms);
inline void light_DrawCoronasAll() { light_DrawCoronas(CoronaRooms::kAll); }
