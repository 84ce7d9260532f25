// tools/clips/sample_clips.h
//
// The sample game's bone files and animation maps.
#pragma once

struct GameFiles;

namespace clips {

// "soldier.adm" for players, which is the default map too; "rifleman.adm", "pistolman.adm", "sniper.adm",
// "rocketman.adm" and "unarmed.adm" for computer soldiers, by what their model has in its hand.
void AddSoldierClips(GameFiles& game);

// What the soldier on the profile page does, and the bones that he does it with.
void AddPortraitClips(GameFiles& game);

// A map for each first-person weapon, named like its model without the "1p".
void AddWeaponClips(GameFiles& game);

}  // namespace clips
