// tests/support/damage.h
//
// Brute force for the readers of files: every way in which a small fixture can be cut short or have a byte changed.
// The sanitizers and the test's time limit judge what happens.
#pragma once

#include "tools/byte_writer.h"

// Calls read(bytes) with the file cut to every shorter length, then with each byte changed in several ways.
// A `stride` above 1 visits only every so many places, for fixtures that are slow to read.
template <class Reader>
void ForEachDamage(const Bytes& file, Reader read, size_t stride = 1) {
    for (size_t size = 0; size < file.size(); size += stride) read(Bytes(file.begin(), file.begin() + size));

    Bytes changed = file;
    for (size_t at = 0; at < file.size(); at += stride) {
        for (const int value : {0x00, 0xFF, file[at] ^ 0x80, file[at] + 1}) {
            changed[at] = static_cast<uint8_t>(value);
            if (changed[at] != file[at]) read(changed);
        }
        changed[at] = file[at];
    }
}
