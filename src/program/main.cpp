// program/main.cpp
#include "platform/program.h"
#include "program/entry.h"

int main(int argc, char** argv) { return pl_Main(argc, argv, sys_Main); }
