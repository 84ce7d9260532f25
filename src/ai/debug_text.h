// ai/debug_text.h
#pragma once

#include <string>
#include <vector>

struct DCB;

// The lines about an object's AI on its debug page; none without a record.
std::vector<std::string> ai_DebugText(const DCB& object);
