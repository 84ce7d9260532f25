// browser/http/dates.h
//
// Dates as web servers write them, in seconds since the start of 1970. All are read as UTC.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Any of the three layouts that servers use. 0 for a text that is no date.
//
//     "Sun, 06 Nov 1994 08:49:37 GMT"
//     "Sunday, 06-Nov-94 08:49:37 GMT"
//     "Sun Nov  6 08:49:37 1994"
//
// A year is taken as written: 94 is the year 94, and counts as 1970.
int64_t http_ParseDate(std::string_view text);

// The first of them.
std::string http_FormatDate(int64_t seconds);
