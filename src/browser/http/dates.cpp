// browser/http/dates.cpp
#include "browser/http/dates.h"

#include <array>
#include <chrono>
#include <cstdio>
#include <optional>

#include "core/text/strings.h"

namespace {

constexpr const char* kDays[] = {"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
constexpr int kDaysBefore[] = {0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334};

constexpr int kFirstYear = 1970, kLastYear = 9999;
constexpr int64_t kSecondsOfDay = 86400;

bool IsLeapYear(int year) { return (year % 4 == 0 && year % 100 != 0) || year % 400 == 0; }

std::string_view TakeWord(std::string_view& text, std::string_view delimiters) {
    text.remove_prefix(std::min(text.find_first_not_of(delimiters), text.size()));
    const std::string_view word = text.substr(0, text.find_first_of(delimiters));
    text.remove_prefix(word.size());
    return word;
}

std::optional<int> MonthOf(std::string_view name) {
    for (int month = 0; month < std::ssize(kMonths); ++month) {
        if (str_PrefixNoCase(name, kMonths[month])) return month;
    }
    return std::nullopt;
}

bool HasFullDay(std::string_view word) {
    for (const char* day : kDays) {
        if (str_PrefixNoCase(word, day)) return true;
    }
    return false;
}

struct DateWords {
    std::string_view day, month, year, hour, minute, second;
};

DateWords SplitDate(std::string_view text) {
    constexpr std::string_view kBlanks = " \t", kDateParts = " \t-", kTimeParts = " \t:";
    const std::string_view first = TakeWord(text, kBlanks);
    DateWords words;
    const bool year_last = !HasFullDay(first) && (first.size() < 4 || first[3] != ',');
    words.day = TakeWord(text, kDateParts);
    words.month = TakeWord(text, kDateParts);
    if (!year_last) words.year = TakeWord(text, kDateParts);
    words.hour = TakeWord(text, kTimeParts);
    words.minute = TakeWord(text, kTimeParts);
    words.second = TakeWord(text, kTimeParts);
    if (year_last) {
        words.year = TakeWord(text, kBlanks);
        if (MonthOf(words.day)) std::swap(words.day, words.month);
    }
    return words;
}

}  // namespace

int64_t http_ParseDate(std::string_view text) {
    const DateWords words = SplitDate(text);
    const int year = sys_ParseInt(words.year);
    if (words.second.empty() || words.year.empty() || year > kLastYear) return 0;

    int64_t days = sys_ParseInt(words.day) - 1;
    for (int past = kFirstYear; past < year; ++past) days += IsLeapYear(past) ? 366 : 365;
    const int month = MonthOf(words.month).value_or(0);
    days += kDaysBefore[month];
    if (month > 1 && IsLeapYear(year)) ++days;
    return days * kSecondsOfDay + int64_t{sys_ParseInt(words.hour)} * 3600 + int64_t{sys_ParseInt(words.minute)} * 60 +
           sys_ParseInt(words.second);
}

std::string http_FormatDate(int64_t seconds) {
    using namespace std::chrono;
    const sys_seconds time{std::chrono::seconds(seconds)};
    const sys_days day = floor<days>(time);
    const year_month_day date(day);
    const hh_mm_ss clock(time - day);
    char text[64];
    std::snprintf(text, sizeof text, "%.3s, %02u %s %04d %02d:%02d:%02d GMT", kDays[weekday(day).c_encoding()],
                  unsigned(date.day()), kMonths[unsigned(date.month()) - 1], int(date.year()),
                  int(clock.hours().count()), int(clock.minutes().count()), int(clock.seconds().count()));
    return text;
}
