// tests/support/sanitizer_options.cpp
#include <unistd.h>

// The leak checker guesses the size of the thread-local blocks of libraries that are loaded late, as the OpenGL driver
// is. When one happens to start 16 bytes into a page it guesses wrongly, and crashes at the end of a test that passed.
// Without the guess it still finds those blocks, through the loader's own allocations.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

// What libraries keep to the end: a block of the session's message bus, which SDL asks on a desktop, the OpenGL
// driver's list of the formats that an X server's windows can have, and the software OpenGL's samples of each window
// that has any.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:libdbus-1\nleak:libGLX_mesa\nleak:swrast_dri\nleak:libgallium";
}
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }

// A program that ends in a death test leaves behind what the test around it holds: that is no leak.
static const pid_t g_first_process = getpid();
extern "C" int __lsan_is_turned_off() { return getpid() != g_first_process; }
