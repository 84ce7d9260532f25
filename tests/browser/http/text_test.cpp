#include <gmock/gmock.h>

#include "browser/http/cookies.h"
#include "browser/http/dates.h"
#include "browser/http/machine_id.h"
#include "browser/http/url.h"
#include "browser/web_text.h"

namespace {

TEST(WebText, PatternsMatchTheBeginningOfATextAndTakeNoLongTime) {
    const struct {
        const char *text, *pattern;
        bool matches;
    } cases[] = {
        {"abc", "a", true},      {"abc", "A*", true},      {"abc", "a?c", true},    {"abc", "+c", true},
        {"c", "+c", false},      {"a1", "@#", true},       {"ab", "a#", false},     {"abc", "*c", true},
        {"aXbXc", "a*Xc", true}, {"aXbXc", "a*Xd", false}, {"", "*", true},         {"", "+", false},
        {"a\x80", "a?", true},   {"abcd", "a*+d", true},   {"abd", "a*b+d", false},
    };
    for (const auto& c : cases) EXPECT_EQ(web_WildMatch(c.text, c.pattern), c.matches) << c.text << " " << c.pattern;

    std::string stars;
    for (int i = 0; i < 2000; ++i) stars += "*a";
    EXPECT_FALSE(web_WildMatch(std::string(10'000, 'a'), stars + "b"));

    EXPECT_EQ(web_FindNoCase("x content-length: 3", "CONTENT-LENGTH"), 2u);
    EXPECT_EQ(web_Trim(" \r\n a b\t"), "a b");
}

std::string Parts(std::string_view url) {
    const UrlParts p = url_Split(url);
    return p.scheme + "|" + p.host + "|" + p.port + "|" + p.path + "|" + p.params + "|" + p.query + "|" + p.fragment;
}

TEST(Url, IsTakenApartAndResolvedAgainstTheServersRoot) {
    EXPECT_EQ(Parts("http://h:8080/a/b;p?q=1#f"), "http|h|8080|/a/b|;p|?q=1|#f");
    EXPECT_EQ(Parts("page.php"), "|||page.php|||");
    EXPECT_EQ(Parts("a+b-c.d:x"), "a+b-c.d|||x|||");
    EXPECT_EQ(Parts("a1:x"), "|||a1:x|||");
    EXPECT_EQ(Parts("file:///dir/page.mnx"), "file|||/dir/page.mnx|||");
    EXPECT_EQ(Parts(""), "||||||");

    const struct {
        const char *base, *reference, *whole;
    } cases[] = {
        {"http://h:81/dir/a.php?x#f", "b.php", "http://h:81/b.php"},
        {"http://h:81/dir/a.php", "/c/d.php?y=1", "http://h:81/c/d.php?y=1"},
        {"http://h:81/dir/a.php", "//other/e", "http://other/e"},
        {"http://h/a", "https://g/b#f", "https://g/b#f"},
        {"http://h/a", "", "http://h/"},
        {"", "b.php", "b.php"},
    };
    for (const auto& c : cases) EXPECT_EQ(url_Resolve(c.base, c.reference), c.whole);

    EXPECT_EQ(url_Escape("a-b c&1\xE9"), "a-b%20c%261%E9");
    EXPECT_EQ(url_Unescape("a%20b%2"), "a b%2");
    EXPECT_EQ(url_Unescape("%e9+%"), "\xE9+%");
}

TEST(WebDates, AreReadInEveryLayoutOfServers) {
    const std::pair<const char*, int64_t> cases[] = {
        {"Sun, 06 Nov 1994 08:49:37 GMT", 784111777},
        {"Sunday, 06-Nov-94 08:49:37 GMT", 26729377},
        {"Sun Nov  6 08:49:37 1994", 784111777},
        {"Sun, 29 Feb 2004 00:00:00 GMT", 1078012800},
        {"Fri, 01 Mar 2024 00:00:00 GMT", 1709251200},
        {"Fri, 01 Jan 2000000000 00:00:00 GMT", 0},
        {"Sun, 06", 0},
        {"", 0},
    };
    for (const auto& [text, seconds] : cases) EXPECT_EQ(http_ParseDate(text), seconds) << text;
    EXPECT_EQ(http_FormatDate(784111777), "Sun, 06 Nov 1994 08:49:37 GMT");
}

TEST(MachineId, MixesTheVolumesRecordAndIsNeverAnEmptyKey) {
    const MachineId id = web_MachineId({0x1234ABCD, 255, 0x000700FF, "DATA", "ext4"});
    EXPECT_EQ(id, (MachineId{0xDD, 0xA0, 0x27, 0x53, 0x73, 0xE9, 0x77, 0x56, 0x76, 0xE8, 0x71, 0x53, 0xF9, 0x98, 0x06,
                             0x23}));
    for (uint32_t serial = 0; serial < 2000; ++serial) EXPECT_FALSE(web_ScrambleKey(web_MachineId({serial})).empty());
}

}  // namespace
