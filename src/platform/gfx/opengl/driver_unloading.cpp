// platform/gfx/opengl/driver_unloading.cpp
//
// An OpenGL driver holds some memory in its own variables to the end. Once the driver is unloaded, the leak sanitizer
// takes that for a leak, and can name no function in any report. So with the sanitizers libraries stay loaded.
#ifdef __SANITIZE_ADDRESS__
extern "C" int dlclose(void*) { return 0; }
#endif
