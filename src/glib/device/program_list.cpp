// glib/device/program_list.cpp
#include "glib/device/program_list.h"

#include "core/byte_reader.h"
#include "core/files/file.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"

// Loads the list as text and hands it to the device in one call, ahead of any drawing.
void vid_LinkPrograms() {
    gfx::Device* const device = GLib::GetDevice();
    if (!device || !file_Exists("programs.txt")) return;
    device->LinkPrograms(AsText(file_Load("programs.txt")));
}
