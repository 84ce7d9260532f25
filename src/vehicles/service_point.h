// vehicles/service_point.h
#pragma once

struct DCB;

// Whether the vehicle stands on a "Farp" that serves its side. It is rearmed there, and cannot fire meanwhile.
bool dcb_LinkTeamTest(const DCB& vehicle);
