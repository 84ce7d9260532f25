// tests/support/build_folder.h
#pragma once

#include <string>

// The folder that the running tests were built into. The program stands in it, and the sample game in its "game".
std::string BuildFolder();
