// terrain/time_of_day.h
//
// The course of the day.
#pragma once

#include "core/types.h"

// Towards the sun, or at night the moon; in the device's axes.
Vec3 env_LightDirection();
