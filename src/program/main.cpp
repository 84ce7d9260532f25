// core/main.cpp
#include "core/entry.h"
#include "platform/program.h"

int main(int argc, char** argv) { return pl_Main(argc, argv, sys_Main); }
