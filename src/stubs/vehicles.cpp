// stubs/vehicles.cpp
//
// Stands in for vehicles/ until it is built.
#include "code/dcb.h"
#include "vehicles/crew.h"
#include "vehicles/recoil.h"
#include "vehicles/service_point.h"
#include "vehicles/tank_view.h"
#include "vehicles/wreck.h"

// Leaves vehicles without recoil, hit impulses, crews or wrecks: the functions change no field of
// the objects they get. The Enter and Think functions of the dying and dead states pass nothing to
// each other. Only aiveh_TankGunPoint reads its object.
void aiveh_ApplyRecoil(DCB&, int32_t, FixVec3) {}
bool dcb_LinkTeamTest(const DCB&) { return false; }
void aiveh_ApplyHitImpulse(DCB&, int32_t, FixVec3, FixVec3) {}
void aiveh_ResetBlend(DCB&) {}
// False for each seat, and neither of the two objects is changed.
bool aiveh_EnterSeat(DCB&, DCB&, int, SeatKind) { return false; }
void aiveh_InitWeaponMounts(DCB&) {}
void aiveh_PlaceBoundGuns(DCB&) {}
void aiveh_Wreck(DCB&) {}
void aiveh_Restore(DCB&) {}
void aiveh_ReleaseEmitters(DCB&) {}
void aiveh_HeloDyingEnter(DCB&) {}
void aiveh_HeloDyingThink(DCB&) {}
void aiveh_HeloDeadEnter(DCB&) {}
void aiveh_HeloDeadThink(DCB&) {}
void aiveh_GroundDyingEnter(DCB&) {}
void aiveh_GroundDyingThink(DCB&) {}
void aiveh_GroundDeadEnter(DCB&) {}
void aiveh_GroundDeadThink(DCB&) {}
// Returned by value, so altering the result does not move the tank. The gun's point is thus the
// tank's own placement.
Placement aiveh_TankGunPoint(DCB& tank) { return tank.loc; }
