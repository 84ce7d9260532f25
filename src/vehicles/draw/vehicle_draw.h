// vehicles/draw/vehicle_draw.h
#pragma once

// Enters the draw classes "cveh", "tank", "chel" and "cpln".
void aiveh_RegisterDrawClasses();
