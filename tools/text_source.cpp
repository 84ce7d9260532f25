// tools/text_source.cpp
#include "tools/text_source.h"

#include "tools/game_files.h"

std::string PlainText(std::string_view text) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
    if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
    std::string plain;
    for (const char c : text) {
        if (c == '\n' && plain.ends_with('\r')) plain.pop_back();
        plain += c;
    }
    if (!plain.empty() && !plain.ends_with('\n')) plain += '\n';
    return plain;
}

std::string ReadPlainText(const std::string& path) { return PlainText(AsText(ReadWholeFile(path))); }

size_t IndentOf(std::string_view line) {
    constexpr size_t kTab = 4;
    size_t indent = 0;
    for (const char c : line) {
        if (c != ' ' && c != '\t') break;
        indent = c == ' ' ? indent + 1 : (indent / kTab + 1) * kTab;
    }
    return indent;
}
