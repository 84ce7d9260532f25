// code/def_line.cpp
#include "code/def_line.h"

#include <algorithm>
#include <cmath>

#include "core/error_log.h"
#include "core/math/math.h"
#include "core/text/text.h"

namespace {

// Digits, with a sign in front and one point at most.
bool IsNumber(std::string_view word) {
    if (word.starts_with('-') || word.starts_with('+')) word.remove_prefix(1);
    const size_t points = std::ranges::count(word, '.');
    return points <= 1 && word.size() > points && word.find_first_not_of("0123456789.") == std::string_view::npos;
}

bool CheckPresent(const ParseTokens& line, int index) {
    if (index == 1 && !line.Has(index)) line.Report(0, "needs a value");
    return line.Has(index);
}

void CheckNumber(const ParseTokens& line, int index) {
    if (CheckPresent(line, index) && !IsNumber(line.Word(index))) line.Report(index, "not a number");
}

std::string DescribeInBlock(const ParseTokens& line, std::string_view problem) {
    std::string text = text_Format("%s(%i): %s", {line.file, line.line_number, line.block});
    if (line.Has(0)) text += text_Format(" at %s", {line.Word(0)});
    if (line.Has(1)) text += text_Format(" with param %s", {line.Word(1)});
    return text + text_Format(": %s", {problem});
}

}  // namespace

int32_t def_Int(const ParseTokens& line, int index) {
    CheckNumber(line, index);
    return line.Int(index);
}

int32_t def_Magnitude(const ParseTokens& line, int index) {
    return std::abs(std::max(def_Int(line, index), -INT32_MAX));
}

double def_Real(const ParseTokens& line, int index) {
    CheckNumber(line, index);
    return line.Real(index);
}

float def_Float(const ParseTokens& line, int index) {
    CheckNumber(line, index);
    return line.Float(index);
}

int32_t def_Scaled(const ParseTokens& line, int index, double factor) {
    return def_Round(def_Real(line, index) * factor);
}

int32_t def_Ticks(const ParseTokens& line, int index) { return def_Scaled(line, index, kDefTicksPerSecond); }

int32_t def_Fixed(const ParseTokens& line, int index) {
    CheckNumber(line, index);
    const char* word = line.Word(index);
    if ((*word == '-' || *word == '+') && IsNumber(word)) line.Report(index, "takes no sign");
    return math_ParseFixed(word);
}

int32_t def_Round(double value) { return static_cast<int32_t>(std::llround(value)); }

std::string_view def_Name(const ParseTokens& line, int index, size_t longest) {
    CheckPresent(line, index);
    const std::string_view word = line.Word(index);
    if (word.size() > longest) line.Report(index, "cut to " + std::to_string(longest) + " characters");
    return word.substr(0, longest);
}

ParseTokens def_InBlock(const ParseTokens& line, std::string_view block) {
    ParseTokens in_block = line;
    in_block.wording = DescribeInBlock;
    in_block.block = block;
    return in_block;
}

void DeferredReport::Report() const { sys_ReportError("%s", text_.c_str()); }
