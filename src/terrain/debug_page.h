// terrain/debug_page.h
#pragma once

// The debug page about the ground, its plants and the water: how much of them was drawn since the last frame, and the
// room that they take. It marks the water's horizon too, and shows its mirror image.
void debug_DetailPage();
