// code/classes/world_classes.h
//
// The classes of the things that stand about in the world: doors, lifts, buildings, towers, trees, mounted guns,
// minefields and power-ups; and the draw routines of all that is no vehicle.
#pragma once

// Enters their routines in the class tables. Call before item_LinkHandlers.
void worldobj_RegisterClasses();
