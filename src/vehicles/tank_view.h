// vehicles/tank_view.h
#pragma once

#include "core/types.h"

struct DCB;

// The eye of a tank's gunner, who looks along the gun.
Placement aiveh_TankGunPoint(DCB& tank);
