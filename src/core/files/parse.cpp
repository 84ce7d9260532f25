// core/files/parse.cpp
#include "core/files/parse.h"

#include <algorithm>
#include <charconv>

#include "core/byte_reader.h"
#include "core/error_log.h"
#include "core/files/file.h"
#include "core/files/file_scramble.h"
#include "core/text/strings.h"
#include "platform/code_page.h"

namespace {

constexpr std::string_view kBlanks = " \t";
constexpr size_t kMaxPlainLine = 1023;  // with its line feed; a longer line of a plain file counts as several

// The characters at which a token may end; all others are passed without a second look.
constexpr auto kMayEndToken = [] {
    std::array<bool, 256> table{};
    for (const uint8_t c : {'\0', ' ', '\t', ',', '"', ';', '/'}) table[c] = true;
    return table;
}();

bool IsSeparator(char c) { return c == ' ' || c == '\t' || c == ','; }
bool EndsLine(const char* at) { return *at == '\0' || *at == ';' || (at[0] == '/' && at[1] == '/'); }

char* EndOfQuoted(char* at) {
    while (*at != '\0' && *at != '"') ++at;
    return at;
}

char* EndOfUnquoted(char* at) {
    while (!kMayEndToken[static_cast<uint8_t>(*at)] || (at[0] == '/' && at[1] != '/')) ++at;
    return at;
}

// Cuts the line up where it stands. The character after its end is written too.
void Tokenize(char* at, char* end, ParseTokens& line) {
    while (at < end && (*at == ' ' || *at == '\t')) ++at;
    at[std::min<ptrdiff_t>(end - at, kMaxLineLength)] = '\0';

    line.count = 0;
    line.tokens[0] = line.tokens[1] = line.tokens[2] = "";
    for (bool quoted = false; line.count < kMaxTokens;) {
        char* const token = at;
        at = quoted ? EndOfQuoted(at) : EndOfUnquoted(at);
        if (at != token) line.tokens[line.count++] = token;

        const bool last = EndsLine(at);
        if (*at == '"') quoted = !quoted;
        *at++ = '\0';
        if (last) return;
        while (!quoted && IsSeparator(*at)) ++at;
    }
}

// How far the line at the start of a text goes, and how far with what ends it.
struct LineExtent {
    size_t length;
    size_t with_end;
};

LineExtent ArchiveLine(std::string_view text) {
    const size_t end = text.find("\r\n");
    return end == std::string_view::npos ? LineExtent{text.size(), text.size()} : LineExtent{end, end + 2};
}

LineExtent PlainLine(std::string_view text) {
    text = text.substr(0, kMaxPlainLine);
    const size_t end = text.find('\n');
    return end == std::string_view::npos ? LineExtent{text.size(), text.size()} : LineExtent{end, end + 1};
}

int ParseLines(std::string_view file, std::string_view text, LineExtent (*first_line)(std::string_view),
               ParseCallback callback) {
    ParseTokens line{.file = file, .line_number = 1};
    std::string copy;
    for (; !text.empty(); ++line.line_number) {
        const LineExtent extent = first_line(text);
        copy.assign(text, 0, extent.length);
        text.remove_prefix(extent.with_end);

        Tokenize(copy.data(), copy.data() + copy.size(), line);
        if (line.count == 0 || line.tokens[0][0] == '/') continue;
        if (const int result = callback.Call(&line, line.line_number)) return result;
    }
    return callback.Call(nullptr, line.line_number);
}

struct SignedDigits {
    bool negative;
    std::string_view digits;
};

SignedDigits SplitSign(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
    const bool negative = text.starts_with('-');
    return {negative, text.substr(negative || text.starts_with('+'))};
}

}  // namespace

bool ParseTokens::Is(int index, std::string_view word) const {
    return str_EqualNoCase(std::string_view(Word(index)), word);
}

int32_t ParseTokens::Int(int index, int32_t fallback) const { return Has(index) ? parse_Int(tokens[index]) : fallback; }
double ParseTokens::Real(int index, double fallback) const { return Has(index) ? parse_Real(tokens[index]) : fallback; }
float ParseTokens::Float(int index, float fallback) const { return static_cast<float>(Real(index, fallback)); }

std::string ParseTokens::Describe(int index, std::string_view problem) const {
    if (wording) return wording(*this, problem);
    return std::string(file) + ", line " + std::to_string(line_number) + ", \"" + Word(Has(index) ? index : 0) +
           "\": " + std::string(problem);
}

void ParseTokens::Report(int index, std::string_view problem) const {
    sys_ReportError("%s", Describe(index, problem).c_str());
}

int ParseASCIIFile(std::string_view name, ParseCallback callback, uint32_t seed) {
    const std::optional<size_t> size = file_GetSize(name);
    if (!size) return kParseMissing;
    MemBytes buffer = mem_AllocBytes(*size, "ParseASCIIFile Temp");
    if (!buffer) return kParseNoMemory;
    if (file_ReadAll(name, buffer) != size) return kParseMissing;

    std::span<uint8_t> text = buffer;
    if (seed != 0 && sys_IsScrambledText(text)) {
        text = text.subspan(kScrambledTextMark.size());
        sys_DescrambleText(text, seed);
    }
    const std::string lines = pl_FromUtf8(AsText(text));
    parse_ReportLoneLineFeed(name, lines);
    return ParseLines(name, lines, ArchiveLine, callback);
}

int ParseASCIIStdFile(std::string_view path, ParseCallback callback) {
    const std::optional<std::string> text = pl_ReadTextFile(path);
    return text ? ParseLines(path, *text, PlainLine, callback) : kParseMissing;
}

void parse_ReportLoneLineFeed(std::string_view file, std::string_view text) {
    for (size_t at = 0; (at = text.find('\n', at)) != std::string_view::npos; ++at) {
        if (at > 0 && text[at - 1] == '\r') continue;
        const auto line = 1 + std::ranges::count(text.substr(0, at), '\n');
        sys_ReportError("%s, line %td: it must end with CR LF, or the next line is lost", std::string(file).c_str(),
                        line);
        return;
    }
}

ParseTokens sys_TokenizeLine(std::string_view line) {
    static std::string copy;
    copy = line;
    ParseTokens tokens;
    Tokenize(copy.data(), copy.data() + copy.size(), tokens);
    return tokens;
}

bool sys_IsScrambledText(std::span<const uint8_t> file) { return AsText(file).starts_with(kScrambledTextMark); }

void sys_DescrambleText(std::span<uint8_t> body, uint32_t seed) {
    std::ranges::reverse(body);
    scramble_ApplyRandomKey(body, seed);
}

int32_t parse_Int(std::string_view text) {
    const auto [negative, digits] = SplitSign(text);
    uint32_t value = 0;
    for (size_t i = 0; i < digits.size() && str_IsDigit(digits[i]); ++i) value = value * 10 + (digits[i] - '0');
    return static_cast<int32_t>(negative ? 0 - value : value);
}

double parse_Real(std::string_view text) {
    const auto [negative, digits] = SplitSign(text);
    if (digits.empty() || !(str_IsDigit(digits[0]) || digits[0] == '.')) return 0;  // "inf" and "nan" are words here
    double value = 0;
    std::from_chars(digits.data(), digits.data() + digits.size(), value);
    return negative ? -value : value;
}
