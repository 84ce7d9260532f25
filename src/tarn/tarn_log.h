// tarn/tarn_log.h
//
// One log file of the network library.
#pragma once

class TarnLog {
public:
    void SetFileName(const char* file);
    void Enable(bool on);
};
