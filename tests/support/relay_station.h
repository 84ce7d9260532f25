// tests/support/relay_station.h
//
// The way through a "Relay Station" that stands at (224, -560) with its door to the south: from the door through the
// rooms and down into the cellar, to be walked from point to point.
#pragma once

struct WayPoint {
    double x, y;  // metres
};

inline constexpr WayPoint kWayToTheCellar[] = {{224, -562.5},   {227.8, -561.3}, {227.8, -558},
                                               {226, -553.8},   {222.5, -553.8}, {220.6, -559.2},
                                               {218.4, -559.2}, {218.4, -553.7}, {221.5, -553.7}};
