// glib/device/frame.h
//
// What the frame and the drawing in screen pixels hold on the device, for the code that makes, resets and ends it.
#pragma once

#include <cstdint>
#include <span>

class GMaterial;

namespace Ghw {

// The query that marks the end of a frame. Closing also forgets a scene that was left open.
void OpenFrameObjects();
void CloseFrameObjects();

// The two rings through which vertices in screen pixels are drawn.
void OpenDrawBuffers();
void CloseDrawBuffers();

// The material is about to be freed.
void ForgetLineMaterial(const GMaterial* material);

void ResendGamma();
std::span<const uint16_t, 256> GammaRamp();

}  // namespace Ghw
