// tests/support/armoury.h
//
// Weapons for tests and benchmarks: their tables, and a soldier to use them.
#pragma once

#include <memory>
#include <vector>

#include "code/weapons/weapon_update.h"
#include "code/weapons/weapondef.h"
#include "tests/support/object_pools.h"
#include "tests/support/scratch_folder.h"

// Reads "ammo.def" and "weapon.def" as a mission does. False when either is missing or stops the reading.
bool LoadArmoury();

// Afterwards the tables of items, ammunition and weapons, and the model cache, are empty again.
struct ArmouryScope {
    ArmouryScope() = default;
    ArmouryScope(const ArmouryScope&) = delete;
    ArmouryScope& operator=(const ArmouryScope&) = delete;
    ~ArmouryScope();
};

// Tables from texts, in a folder of their own. Item 0 is there.
struct Armoury {
    Armoury();

    // Answers what was reported.
    std::string Load(std::string_view weapons, std::string_view ammo = "ammo default\nend") const;

    ScratchFolder folder;
    ArmouryScope scope;
};

// The player of a single-player game, on dry land with an empty inventory, at tick 0.
struct LocalSoldier {
    LocalSoldier();
    ~LocalSoldier();

    // Adds the weapon with its start rounds and a full clip. Take puts it in his hand too, idle and at rest.
    InvSlot& Give(std::string_view weapon);
    InvSlot& Take(std::string_view weapon);

    void Tick(int ticks = 1) const;

    // Asks to fire whenever it is ready and loaded, and answers the ticks in which a round left the clip.
    std::vector<int> HoldTrigger(int ticks) const;

    ObjectPools pools;
    DCB& soldier = pools.Add(PoolId::kPeople);
    std::unique_ptr<Inventory> slots = std::make_unique<Inventory>();
};
