// render/drawlist.h
//
// Draw lists: models are collected batch by batch while a scene is walked, and drawn later, sorted.
#pragma once

// For the bloom: sorts, draws and empties the scene's list of batches that glow. Like every flush it ends by resetting
// the graphics library's state cache.
void drawlist_FlushSceneGlow();
