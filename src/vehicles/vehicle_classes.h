// vehicles/vehicle_classes.h
//
// Vehicles: cars, trains, tanks, motorbikes, boats, amphibians, helicopters and planes. In every tick a class's move
// routine (drive/) turns what the driver or the AI (ai/) wants into a velocity, and its dynamics (contact/) settle the
// body (body/) on what it meets. The rest of the game reaches them through the class tables and the headers here.
#pragma once

// Gives them their "move_function" and "render_function" routines. At start-up, before the items are linked.
void aiveh_RegisterClasses();
