// render/scene/thumbnail.h
//
// The small picture of the world that goes with a saved game.
#pragma once

// Its render target of 128 x 128.
void thumb_Init();
void thumb_Free();
