// browser/markup/defines.cpp
#include "browser/markup/defines.h"

#include <algorithm>

#include "core/text/strings.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n\v\f";
constexpr std::string_view kNoNameCharacters = " %/<>\\";     // in a page
constexpr std::string_view kNameEnds = " \t\r\n\v\f\\/%<>#";  // in the file of defines
constexpr std::string_view kRawBegin = "<RAW_TEXT", kRawEnd = "</RAW_TEXT>";

std::string_view TrimStart(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(kBlanks), text.size()));
}

std::string_view TrimEnd(std::string_view text) { return text.substr(0, text.find_last_not_of(kBlanks) + 1); }

// Up to the line's end, and without its comment. A blank behind a name stays: the name has an empty value then.
std::string_view TakeLine(std::string_view& text) {
    const size_t end = std::min(text.find('\n'), text.size());
    const std::string_view line = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return TrimStart(line.substr(0, std::min(line.find("//"), line.find_last_not_of('\r') + 1)));
}

// "#if 1", "#else", "#endif". The innermost block alone decides.
bool ReadCondition(std::string_view line, std::vector<bool>& blocks) {
    if (line.starts_with("#if")) {
        blocks.push_back(TrimStart(line.substr(3)).starts_with('1'));
    } else if (line.starts_with("#else")) {
        if (!blocks.empty()) blocks.back() = !blocks.back();
    } else if (line.starts_with("#endif")) {
        if (!blocks.empty()) blocks.pop_back();
    } else {
        return false;
    }
    return true;
}

void SetDefine(std::string_view name, std::string value, std::vector<NamedValue>& defines) {
    const auto known =
        std::ranges::find_if(defines, [&](const NamedValue& define) { return str_EqualNoCase(define.name, name); });
    if (known != defines.end()) {
        known->value = std::move(value);
    } else {
        defines.push_back({std::string(name), std::move(value)});
    }
}

const NamedValue* FindDefine(std::string_view name, const std::vector<NamedValue>& defines) {
    for (const NamedValue& define : defines) {
        if (str_EqualNoCase(define.name, name)) return &define;
    }
    return nullptr;
}

}  // namespace

bool defines_Parse(std::string_view text, std::vector<NamedValue>& defines) {
    std::vector<bool> blocks;
    while (!text.empty()) {
        const std::string_view line = TakeLine(text);
        if (line.empty() || ReadCondition(line, blocks) || (!blocks.empty() && !blocks.back())) continue;

        const size_t name_end = line.find_first_of(kNameEnds);
        if (name_end == 0 || name_end == std::string_view::npos) return false;
        if (std::string_view("#%/<>").find(line[name_end]) != std::string_view::npos) return false;

        std::string value(TrimEnd(TrimStart(line.substr(name_end))));
        while (value.ends_with('\\')) {
            value.pop_back();
            value += TrimEnd(TakeLine(text));
        }
        SetDefine(line.substr(0, name_end), std::move(value), defines);
    }
    return true;
}

std::string defines_Apply(std::string_view page, const std::vector<NamedValue>& defines, size_t longest) {
    std::string result;
    while (!page.empty() && result.size() <= longest) {
        size_t taken = 1;
        std::string_view written = page.substr(0, 1);
        if (page.starts_with(kRawBegin)) {
            const size_t end = page.find(kRawEnd);
            taken = end == std::string_view::npos ? page.size() : end + kRawEnd.size();
            written = page.substr(0, taken);
        } else if (page.front() == '%') {
            const size_t end = page.find_first_of(kNoNameCharacters, 1);
            if (end != std::string_view::npos && end > 1 && page[end] == '%') {
                taken = end + 1;
                const NamedValue* define = FindDefine(page.substr(1, end - 1), defines);
                written = define ? std::string_view(define->value) : page.substr(0, taken);
            }
        }
        result += written;
        page.remove_prefix(taken);
    }
    return result;
}
