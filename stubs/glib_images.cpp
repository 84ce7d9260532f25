// stubs/glib_images.cpp
#include "glib/image.h"

// Both calls do nothing, so images stay as they are.
void GLib::FreeAllImages() {}

void GLib::DumpImages() {}
