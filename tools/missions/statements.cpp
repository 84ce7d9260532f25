// tools/missions/statements.cpp
#include "tools/missions/statements.h"

#include <charconv>
#include <cmath>
#include <sstream>
#include <stdexcept>

#include "core/types.h"
#include "platform/code_page.h"
#include "tools/text_source.h"

namespace {

constexpr int kDeepestInclude = 8;
constexpr double kFarthest = 32767;  // metres

[[noreturn]] void FailAt(const std::string& file, int line, const std::string& problem) {
    throw std::runtime_error(file + ", line " + std::to_string(line) + ": " + problem);
}

std::vector<Word> WordsOf(std::string_view line, const std::string& file, int number) {
    std::vector<Word> words;
    for (size_t at = 0; (at = line.find_first_not_of(" \t,", at)) < line.size() && line[at] != ';';) {
        const bool quoted = line[at] == '"';
        const size_t end = quoted ? line.find('"', ++at) : line.find_first_of(" \t,;", at);
        if (quoted && end == line.npos) FailAt(file, number, "the text has no closing quote");
        words.push_back({std::string(line.substr(at, end - at)), quoted, number});
        at = quoted ? end + 1 : end;
    }
    return words;
}

std::vector<Statement> Cut(const std::string& file, std::string_view text) {
    std::vector<Statement> statements;
    std::istringstream lines{std::string(text)};
    size_t first_indent = 0;
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
        const std::vector<Word> words = WordsOf(line, file, ++number);
        if (words.empty()) continue;
        const size_t indent = IndentOf(line);
        if (statements.empty() || indent <= first_indent) {
            statements.push_back({file});
            first_indent = indent;
        }
        statements.back().words.insert(statements.back().words.end(), words.begin(), words.end());
    }
    return statements;
}

void Gather(const std::string& file, std::string_view text, const MissionKit& kit, int depth,
            std::vector<Statement>& all) {
    for (Statement& statement : Cut(file, text)) {
        if (!statement.Accept("include")) {
            all.push_back(std::move(statement));
            continue;
        }
        const auto included = kit.find(statement.Next("a file").text);
        if (included == kit.end()) statement.Fail("there is no such file");
        if (!statement.Done()) statement.Fail("one file at a time");
        if (depth == kDeepestInclude) statement.Fail("the file includes itself");
        Gather(included->first, AsText(included->second), kit, depth + 1, all);
    }
}

}  // namespace

std::optional<double> Word::AsNumber() const {
    double number = 0;
    const char* const end = text.data() + text.size();
    const std::from_chars_result read = std::from_chars(text.data(), end, number, std::chars_format::fixed);
    if (quoted || read.ec != std::errc() || read.ptr != end || !std::isfinite(number)) return std::nullopt;
    return number;
}

bool Statement::Accept(std::string_view keyword) {
    if (Done() || !words[at].Is(keyword)) return false;
    ++at;
    return true;
}

void Statement::Expect(std::string_view keyword) {
    const std::string what = '"' + std::string(keyword) + '"';
    if (!Next(what).Is(keyword)) Fail("expected " + what);
}

const Word& Statement::Next(std::string_view what) {
    if (Done()) Fail(std::string(what) + " must follow");
    return words[at++];
}

std::string Statement::Text(size_t longest) {
    const std::string text = pl_FromUtf8(Next("a text").text);
    if (text.size() > longest) Fail("longer than " + std::to_string(longest) + " characters");
    return text;
}

double Statement::Number() {
    const std::optional<double> number = Next("a number").AsNumber();
    if (!number) Fail("expected a number");
    return *number;
}

int32_t Statement::Whole(int64_t least, int64_t most) {
    const double number = Number();
    if (number != std::trunc(number) || number < static_cast<double>(least) || number > static_cast<double>(most))
        Fail("expected a whole number from " + std::to_string(least) + " to " + std::to_string(most));
    return static_cast<int32_t>(number);
}

int32_t Statement::Metres() {
    const double metres = Number();
    if (std::abs(metres) > kFarthest) Fail("that lies beyond the world");
    return static_cast<int32_t>(std::lround(metres * kFixOne));
}

void Statement::Fail(const std::string& problem) const {
    const Word& word = words[at ? at - 1 : 0];
    FailAt(file, word.line, '"' + word.text + "\": " + problem);
}

std::vector<Statement> ReadStatements(const std::string& file, std::string_view text, const MissionKit& kit) {
    std::vector<Statement> all;
    Gather(file, text, kit, 0, all);
    return all;
}
