// tools/clips/sample_clips.h
//
// The sample game's bone files and animation maps.
#pragma once

struct GameFiles;

namespace clips {

// "soldier.adm" for players, which is the default map too; "rifleman.adm", "pistolman.adm" and "rocketman.adm" for
// computer soldiers, by what their model has in its hand.
void AddSoldierClips(GameFiles& game);

// A map for each first-person weapon, named like its model without the "1p".
void AddWeaponClips(GameFiles& game);

}  // namespace clips
