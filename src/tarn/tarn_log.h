// tarn/tarn_log.h
//
// One log file of the network library. Lines begin with the date and time, and are collected until Flush or until
// a few thousand characters wait, so that a busy server does not open the file for each.
#pragma once

#include <string>
#include <string_view>

#include "platform/sockets.h"

class TarnLog {
public:
    ~TarnLog() { Flush(); }

    void SetFileName(const char* file);
    void Enable(bool on) { on_ = on; }
    bool IsOn() const { return on_ && !file_.empty(); }

    void Line(std::string_view text);
    void Packet(std::string_view way, PlAddress peer, size_t bytes);  // "in" or "out"
    void Flush();

private:
    std::string file_;
    std::string waiting_;
    bool on_ = false;
};
