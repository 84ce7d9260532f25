// picture/scene/screen_flash.h
//
// Flashes of colour over the whole view.
#pragma once

#include "glib/held.h"

// The red rim that tells of a hit, from "vignette.tga". The video system makes and frees it with a level's resources.
inline GHeld<GMaterial> DamageFlashMaterial;
