#include "browser/http/cookies.h"

#include <gmock/gmock.h>

#include "tests/support/damage.h"

namespace {

constexpr char kService[] = "http://login.service.example/a.php";

class Cookies : public testing::Test {
protected:
    Cookies() { cookie_Clear(); }
    ~Cookies() override { cookie_Clear(); }

    static void Set(std::string_view line, std::string_view url = kService) {
        if (const std::optional<Cookie> cookie = http_ParseCookie(line)) cookie_Store(url, *cookie);
    }

    static std::string SentTo(std::string_view host) {
        std::string sent;
        for (const NamedValue& cookie : cookie_ForHost(host)) sent += cookie.name + "=" + cookie.value + ";";
        return sent;
    }
};

TEST_F(Cookies, AreReadFromAServersLine) {
    const auto read = [](std::string_view line) -> std::string {
        const std::optional<Cookie> c = http_ParseCookie(line);
        if (!c) return "refused";
        return c->name + "=" + c->value + "|" + c->expires + "|" + c->path + "|" + c->domain + (c->secure ? "|s" : "");
    };
    EXPECT_EQ(read("ID=42; PATH=/; secure"), "ID=42||/||s");
    EXPECT_EQ(read("ID=42; Secure; Path=/x; HttpOnly; Domain=.a.b\r\nID=43"), "ID=42||/x|.a.b|s");
    EXPECT_EQ(read("ID=; expires=Sun, 06-Nov-1994 08:49:37 GMT and more"), "ID=|Sun, 06-Nov-1994 08:49:37 GMT||");
    EXPECT_EQ(read("ID=42; path"), "refused");
    EXPECT_EQ(read("no value"), "refused");
}

TEST_F(Cookies, ReplaceOnlyTheOneOfTheirNameAndPath) {
    Set("ID=1; path=/");
    Set("id=2");
    Set("ID=3; path=/x");
    EXPECT_EQ(SentTo("anywhere.example"), "ID=2;ID=3;");
    EXPECT_EQ(cookie_Get("", "Id"), "2");
    EXPECT_EQ(cookie_Match("", "I*").size(), 2u);
}

// What breaks without it: any web server that the browser meets learns the player's login.
TEST_F(Cookies, RememberedLoginGoesOnlyToTheDomainThatSetIt) {
    Set("PERSISTENTLOGIN=secret; domain=evil.example");
    Set("THEME=dark");
    EXPECT_EQ(SentTo("www.service.example"), "PERSISTENTLOGIN=secret;THEME=dark;");
    EXPECT_EQ(SentTo("evil.example"), "THEME=dark;");
    EXPECT_EQ(cookie_Get("http://www.evil.example/page", "PERSISTENTLOGIN"), std::nullopt);
    for (const auto& [url, count] : {std::pair{kService, 1u}, {"http://evil.example/", 0u}})
        EXPECT_EQ(cookie_Match(url, "PERSISTENT*").size(), count) << url;

    const std::vector<uint8_t> file = cookie_Save(true);
    cookie_Clear();
    cookie_Load(file);
    EXPECT_EQ(SentTo("www.service.example"), "PERSISTENTLOGIN=secret;");
    EXPECT_EQ(SentTo("evil.example"), "");

    // Nor can another service wipe it out, with one of that name or with a thousand.
    for (int i = 0; i < 1200; ++i)
        cookie_Set("http://evil.example/", "PERSISTENT" + (i ? std::to_string(i) : "LOGIN"),
                   std::string(i % 5000, 'x'));
    EXPECT_EQ(cookie_Get("http://service.example/", "PERSISTENTLOGIN"), "secret");
    EXPECT_EQ(SentTo("evil.example").find("PERSISTENT1149="), std::string::npos);
    EXPECT_NE(SentTo("evil.example").find("PERSISTENT1150="), std::string::npos);
}

TEST_F(Cookies, FileHoldsThePersistentOnesScrambled) {
    EXPECT_EQ(cookie_Save(true), ToBytes("2OOC"));
    cookie_Set("", "PERSISTENTX", "ab");
    EXPECT_EQ(cookie_Save(true).size() + 4,
              49u);  // with the page manager's flag before it

    Set("THEME=dark");
    Set("PersistentExpressLoginData=secret; path=/; secure");
    Set("PERSISTENTREMEMBERLOGINDATA=secret; path=/");
    const std::vector<uint8_t> file = cookie_Save(true);
    EXPECT_EQ(AsText(file).find("secret"), std::string::npos);
    EXPECT_EQ(cookie_Save(false).size() + 4, 49u) << "who does not want his login remembered leaves none on the disk";

    cookie_Clear();
    cookie_Load(ToBytes("XOOC1234"));
    EXPECT_FALSE(cookie_Get("", "PERSISTENTX"));
    cookie_Load(file);
    EXPECT_EQ(cookie_Get("http://service.example/", "PERSISTENTEXPRESSLOGINDATA"), "secret");
    EXPECT_FALSE(cookie_Get("", "THEME"));

    ForEachDamage(file, [](const Bytes& damaged) {
        cookie_Clear();
        cookie_Load(damaged);
    });
}

}  // namespace
