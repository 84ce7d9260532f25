// server/rearming.h
//
// A vehicle that stands on a rearming point of its side gets rounds for its own weapon and for the guns mounted on it.
#pragma once

// Once a tick, on the host.
void server_RearmVehicles();
