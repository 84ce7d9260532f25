// hud/marks/use_prompts.h
//
// Labels on the free seats and the armoury counters within the player's reach. The one that the "use" key would take
// is bright.
#pragma once

void hud_DrawUsePrompts();
