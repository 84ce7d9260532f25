// tests/support/sanitizer_options.cpp
//
// The leak checker guesses the size of the thread-local blocks of libraries that are loaded late, as the OpenGL driver
// is. When one happens to start 16 bytes into a page it guesses wrongly, and crashes at the end of a test that passed.
// Without the guess it still finds those blocks, through the loader's own allocations.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }

// On a desktop SDL asks the session's message bus, whose library keeps a block to the end.
extern "C" const char* __lsan_default_suppressions() { return "leak:libdbus-1"; }
extern "C" const char* __lsan_default_options() { return "print_suppressions=0"; }
