// stubs/vehicles.cpp
//
// Stands in for vehicles/ until it is built.
#include "vehicles/recoil.h"
#include "vehicles/service_point.h"

void aiveh_ApplyRecoil(DCB&, int32_t, FixVec3) {}
bool dcb_LinkTeamTest(const DCB&) { return false; }
