// hud/marks/aiming.h
//
// The marks on the line of fire, and the texts beside a scope.
#pragma once

struct DCB;

// The bracket round a locked target, the crosshair or a mounted gun's pip, and the cross that warns of a friend.
void hud_DrawWorldMarkers(DCB& viewer);

// Where the weapon of the vehicle that he controls points, and where his turret lags behind his view.
void hud_DrawGunAimPip();
void hud_DrawTurretPip();

// Range, zero and magnification, and for a commander where his gunner aims.
void hud_DrawScopeInfo();

// Where a shell would come down, and how far away that is.
void hud_DrawImpactPreview();
