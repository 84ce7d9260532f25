// browser/word_filter.h
//
// The filter that chat lines and names pass through.
#pragma once

void wordfilter_Load(const char* file);
