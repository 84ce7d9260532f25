// vehicles/service_point.h
#pragma once

struct DCB;

// Whether that "Farp" serves the team: one that belongs to an objective serves who holds all of its points.
bool dcb_ServesTeam(const DCB& pad, int team);

// Whether the vehicle stands on a "Farp" that serves its side. It is rearmed there, and cannot fire meanwhile.
bool dcb_LinkTeamTest(const DCB& vehicle);

// Whether that is so of the vehicle that he or the gun is in.
bool dcb_IsBeingServiced(const DCB& holder);
