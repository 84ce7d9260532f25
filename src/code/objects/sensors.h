// code/objects/sensors.h
//
// What sets off a claymore, a vehicle mine or a seeker: somebody of another team within its reach.
#pragma once

#include <cstdint>

struct DCB;

// Whether a soldier, or a moving vehicle, is in sight within the cone about the object's heading.
bool dcb_SensorConeHasEnemy(const DCB& object, int32_t range, int32_t half_angle);
bool dcb_SensorConeHasVehicle(const DCB& object, int32_t range, int32_t half_angle);

// The nearest enemy within the "heat_det_range" of the object's ammunition; null when there is none, or no range.
DCB* objwpn_DetectTargetInRange(DCB& object);
