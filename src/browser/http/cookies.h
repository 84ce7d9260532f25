// browser/http/cookies.h
//
// What web servers ask the browser to remember. Cookies go with every request; those whose name begins with
// "PERSISTENT" hold the player's login, outlast the program in a file, and go only to the domain that set them.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "browser/web_text.h"
#include "core/byte_reader.h"

struct Cookie {
    std::string name;
    std::string value;
    std::string expires;  // kept, and not looked at, on purpose: the name tells which ones last
    std::string path;
    std::string domain;
    bool secure = false;  // kept, and not looked at, on purpose: nothing here encrypts
};

// The value of a "Set-Cookie" line. Nothing when it is none.
std::optional<Cookie> http_ParseCookie(std::string_view line);

// By its name: what holds a login is for no log.
bool cookie_IsPersistent(std::string_view name);

void cookie_Clear();

// What the server at `url` has set. It takes the place of an earlier one of its name and path. Of a domain's persistent
// cookies the newest 50 are kept, of all others the newest 1,000, and none that is longer than 4 KB.
void cookie_Store(std::string_view url, Cookie cookie);

// As if a server at `url` had set it.
void cookie_Set(std::string_view url, std::string_view name, std::string_view value);

// What goes with a request to that host.
std::vector<NamedValue> cookie_ForHost(std::string_view host);

// For a page from `url`: a persistent one only from its own domain.
std::optional<std::string> cookie_Get(std::string_view url, std::string_view name);
std::vector<NamedValue> cookie_Match(std::string_view url, std::string_view name_pattern);  // as in web_WildMatch

// The persistent ones as bytes for the cookie file, and back. Damaged bytes give the cookies before the damage.
std::vector<uint8_t> cookie_Save(bool remember_login);
void cookie_Load(ByteSpan bytes);
