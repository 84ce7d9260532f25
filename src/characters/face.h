// characters/face.h
//
// Soldiers' animated faces, which are drawn into small render targets.
#pragma once

// Three pairs of square targets: 256, 128 and 64 pixels.
void face_CreateRenderTargets();
void face_FreeRenderTargets();

// The graphics of every loaded face.
void face_CreateGfxAll();
void face_ReleaseGfxAll();
