// netgame/weapon_messages.h
//
// What a weapon asks of the host. On the host itself it is done at once; a client sends a message.
#pragma once

#include <cstdint>

#include "core/types.h"

struct DCB;
struct WeaponDef;

struct Shot {
    Placement origin;
    DCB* shooter;  // may be null
    int32_t ammo_index;

    // Only when it is fired from a weapon slot.
    const WeaponDef* weapon;
    uint8_t flags;  // kShotFromSlot, and the barrel from kShotBarrelShift up
    uint8_t mode;   // of the fire request, such as the strength of a throw
};
inline constexpr uint8_t kShotFromSlot = 0x2;
inline constexpr int kShotBarrelShift = 4;

void client_SendFire(const Shot& shot);

// Its half for a network client: fires the round here, and tells the host.
void client_FireForHost(const Shot& shot);

// The host answers with inv_RepackClips.
void client_SendReload(DCB& holder, int slot_number);
