// browser/http/machine_id.h
//
// Sixteen bytes that differ from machine to machine. The cookie file is scrambled under them, so that it tells nothing
// when it is copied elsewhere.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "platform/machine.h"

using MachineId = std::array<uint8_t, 16>;

MachineId web_MachineId(PlVolume volume);

// Its bytes up to the first zero. Never empty.
std::string web_ScrambleKey(const MachineId& id);
