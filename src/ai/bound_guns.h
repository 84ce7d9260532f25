// ai/bound_guns.h
#pragma once

struct DCB;

// Makes the moving objects of the vehicle's gun group travel with it, each on the nearest "agun" point of its model.
// The vehicle has an AI record. It may be called again at any time.
void ai_BindGuns(DCB& vehicle);
