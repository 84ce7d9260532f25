// tests/support/build_folder.cpp
#include "tests/support/build_folder.h"

#include <filesystem>

std::string BuildFolder() { return std::filesystem::read_symlink("/proc/self/exe").parent_path(); }
