// picture/debug_page.h
//
// The debug screen's page about the drawing: what the last frame sent to the device, the shadows, and the room that
// models take in the buffer pools.
#pragma once

void render_DrawDebugPage();
