// stubs/characters.cpp
//
// Stands in for characters/ until it is built.
#include "characters/face.h"

void face_CreateRenderTargets() {}
void face_FreeRenderTargets() {}
void face_CreateGfxAll() {}
void face_ReleaseGfxAll() {}
