// browser/http/url.cpp
#include "browser/http/url.h"

#include <utility>

#include "core/text/strings.h"

namespace {

constexpr std::string_view kSchemeCharacters = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ+-.";

// Cuts the text at the first of the characters, and answers what stood from there on.
std::string_view CutFrom(std::string_view& text, std::string_view characters) {
    const size_t at = std::min(text.find_first_of(characters), text.size());
    const std::string_view cut = text.substr(at);
    text = text.substr(0, at);
    return cut;
}

// Takes what stands before the first of the characters off the text.
std::string_view TakeUntil(std::string_view& text, std::string_view characters) {
    const std::string_view rest = CutFrom(text, characters);
    return std::exchange(text, rest);
}

void TakeHost(std::string_view& rest, UrlParts& parts) {
    parts.host = TakeUntil(rest, "/:");
    if (!rest.starts_with(':')) return;
    rest.remove_prefix(1);
    parts.port = TakeUntil(rest, "/");
}

// In a "file" address with a query everything up to the last slash before it counts as the host.
void TakeFileHost(std::string_view& rest, UrlParts& parts) {
    const size_t query = rest.find('?');
    if (query == std::string_view::npos) return;
    const size_t slash = rest.substr(0, query).rfind('/');
    if (slash == std::string_view::npos) return;
    parts.host = rest.substr(0, slash);
    rest.remove_prefix(slash);
}

int HexDigit(char c) {
    if (str_IsDigit(c)) return c - '0';
    const char upper = str_UpperChar(c);
    return upper >= 'A' && upper <= 'F' ? upper - 'A' + 10 : -1;
}

}  // namespace

bool UrlParts::IsWeb() const { return str_EqualNoCase(scheme, "http") || str_EqualNoCase(scheme, "https"); }

UrlParts url_Split(std::string_view url) {
    UrlParts parts;
    parts.fragment = CutFrom(url, "#");
    const size_t colon = url.find(':');
    if (colon != std::string_view::npos && url.find_first_not_of(kSchemeCharacters) == colon) {
        parts.scheme = url.substr(0, colon);
        url.remove_prefix(colon + 1);
    }
    if (url.starts_with("//")) {
        url.remove_prefix(2);
        if (str_EqualNoCase(parts.scheme, "file")) {
            TakeFileHost(url, parts);
        } else {
            TakeHost(url, parts);
        }
    }
    parts.query = CutFrom(url, "?");
    parts.params = CutFrom(url, ";");
    parts.path = url;
    return parts;
}

std::string url_Resolve(std::string_view base, std::string_view reference) {
    if (base.empty()) return std::string(reference);
    const UrlParts from = url_Split(base), to = url_Split(reference);
    if (!to.scheme.empty()) return std::string(reference);

    const UrlParts& server = to.host.empty() ? from : to;
    std::string whole = from.scheme + "://" + server.host;
    if (!server.host.empty() && !server.port.empty()) whole += ":" + server.port;
    if (!server.host.empty() && to.IsRelative()) whole += "/";
    return whole + to.path + to.params + to.query;
}

std::string url_Escape(std::string_view text) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string escaped;
    for (const char c : text) {
        const bool letter = str_UpperChar(c) >= 'A' && str_UpperChar(c) <= 'Z';
        if (letter || str_IsDigit(c) || c == '-' || c == '_' || c == '.') {
            escaped += c;
        } else {
            escaped += {'%', kDigits[static_cast<uint8_t>(c) >> 4], kDigits[c & 0xF]};
        }
    }
    return escaped;
}

std::string url_Unescape(std::string_view text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        const int high = text[i] == '%' && i + 2 < text.size() ? HexDigit(text[i + 1]) : -1;
        const int low = high >= 0 ? HexDigit(text[i + 2]) : -1;
        if (low >= 0) i += 2;
        plain += low >= 0 ? static_cast<char>(high << 4 | low) : text[i];
    }
    return plain;
}
