// glib/program_list.cpp
#include "glib/program_list.h"

#include "core/file.h"
#include "glib/glib.h"
#include "platform/gfx/device.h"

void vid_LinkPrograms() {
    gfx::Device* const device = GLib::GetDevice();
    if (!device || !file_Exists("programs.txt")) return;
    const MemBytes file = file_Load("programs.txt");
    const std::span<const uint8_t> list = file;
    device->LinkPrograms({reinterpret_cast<const char*>(list.data()), list.size()});
}
