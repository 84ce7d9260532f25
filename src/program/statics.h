// program/statics.h
//
// The static objects whose setting up or release reaches outside themselves: sockets, logs, locks. C++ does not
// order global constructors across files, so they stand in one table (program/statics.cpp), in the order they need.
// An object that only clears or frees itself needs no row.
#pragma once

// Sets them up, first to last. They are released, last to first, however the process comes to its exit.
void sys_ConstructStatics();
