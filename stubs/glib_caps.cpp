// stubs/glib_caps.cpp
#include "glib/caps.h"

// Returns a default set of capabilities without asking the display.
GDisplayCaps GLib::GetDisplayCaps() { return {}; }
