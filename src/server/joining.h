// server/joining.h
//
// Who is let into a network game.
#pragma once

#include "tarn/tarn_np_manager.h"

TarnVerdict server_AdmitPlayer(const TarnApplicant& applicant);
