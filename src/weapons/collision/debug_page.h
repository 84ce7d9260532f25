// weapons/collision/debug_page.h
//
// The debug screen's page about the work of the hit tests in a tick.
#pragma once

void collide_DebugPage();
