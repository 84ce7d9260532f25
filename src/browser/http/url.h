// browser/http/url.h
//
// Web addresses: taken apart, made whole, escaped.
#pragma once

#include <string>
#include <string_view>

struct UrlParts {
    std::string scheme;  // "http"
    std::string host;
    std::string port;
    std::string path;
    std::string params;    // with its ";"
    std::string query;     // with its "?"
    std::string fragment;  // with its "#"

    bool IsRelative() const { return !path.starts_with('/'); }  // also for an empty path
    bool IsWeb() const;                                         // http or https
};

UrlParts url_Split(std::string_view url);

// The whole address that a reference on the page `base` means. Relative ones start at the root of its server, not at
// its folder.
std::string url_Resolve(std::string_view base, std::string_view reference);

// For a value in a query or a form: letters, digits and "-_." stay, everything else becomes "%" and two digits.
std::string url_Escape(std::string_view text);
std::string url_Unescape(std::string_view text);
