// server/object_changes.h
//
// Whatever an event, a script or a rule changes of an object, every machine learns: the host compares the traits of all
// objects with what it has told last. Who changes something need not think of it.
#pragma once

// Call in every tick. A change is told within a quarter of a second.
void server_TellObjectChanges();
