#include "browser/http/client.h"

#include <gmock/gmock.h>

#include "browser/http/answer.h"
#include "browser/http/cookies.h"
#include "browser/session_log.h"
#include "platform/time.h"
#include "tests/support/damage.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/web_server.h"

namespace {

struct Outcome {
    int calls = 0;
    int status = 0;
    std::string url, body;
};

HttpWaiter KeepIn(Outcome& outcome) {
    return [&outcome](const HttpResponse& response) {
        outcome = {outcome.calls + 1, response.status, std::string(response.url), std::string(response.body)};
    };
}

class HttpClient : public testing::Test {
protected:
    HttpClient() { Reset(); }
    ~HttpClient() override { Reset(); }

    // What a GET ends with, as "status:body".
    std::string Fetch(const std::string& answer) {
        WebServer server([&](const std::string&) { return answer; });
        Outcome outcome;
        http_Get(server.Url("/"), {}, KeepIn(outcome));
        EXPECT_TRUE(server.ServeUntil([&] { return outcome.calls > 0; }));
        server.Serve();
        http_Poll();
        EXPECT_EQ(outcome.calls, 1);
        return std::to_string(outcome.status) + ":" + outcome.body;
    }

private:
    static void Reset() {
        http_CancelAll();
        cookie_Clear();
    }
};

uint32_t g_ticks = 0;
constexpr PlClock kTestClock = {[] { return g_ticks; }, [](uint32_t) {}};

struct TestClock {
    TestClock() {
        g_ticks = 5000;
        pl_SetClock(&kTestClock);
    }
    ~TestClock() { pl_SetClock(nullptr); }
};

TEST_F(HttpClient, SendsTheRequestsThatTheServiceKnows) {
    const TestClock clock;
    WebServer server([](const std::string&) { return "HTTP/1.0 200 OK\r\n\r\n"; });
    cookie_Set(server.Url("/"), "ID", "4 2");
    Outcome outcome;
    http_Get(server.Url("/a/b c.php;p?x=1\r\nEvil: 1#f"), {.if_modified_since = 784111777}, KeepIn(outcome));
    http_Get(server.Url(""), {}, KeepIn(outcome));
    http_Post(server.Url(""), "name=Ann&pass=x", KeepIn(outcome));
    ASSERT_TRUE(server.ServeUntil([&] { return outcome.calls == 3; }));

    EXPECT_THAT(server.requests,
                testing::UnorderedElementsAre("GET /a/b%20c.php?x=1Evil:%201&nocachefix=500016777343 "
                                              "HTTP/1.0\r\nHost: 127.0.0.1\r\n"
                                              "Accept: image/jpeg, image/x-pcx, image/pcx, image/png, "
                                              "text/html\r\nAccept-Language: en\r\n"
                                              "User-Agent: Tharbonic Pagewell 2.0\r\nIf-Modified-Since: "
                                              "Sun, 06 Nov 1994 08:49:37 GMT\r\n"
                                              "Pragma: no-cache\r\nCookie: ID=4 2\r\n\r\n",
                                              testing::StartsWith("GET / HTTP/1.0\r\n"),
                                              "POST / HTTP/1.0\r\nHost: 127.0.0.1\r\nAccept: "
                                              "text/html\r\nAccept-Language: en\r\n"
                                              "User-Agent: Tharbonic Pagewell 2.0\r\nContent-Length: 15\r\n"
                                              "Content-type: application/x-www-form-urlencoded\r\nCookie: "
                                              "ID=4 2\r\n\r\nname=Ann&pass=x"));

    EXPECT_EQ(http_Get("file:///etc/passwd", {}, nullptr), 0u);
    EXPECT_EQ(http_Get("page.php", {}, nullptr), 0u);
    EXPECT_EQ(http_Post("https://h/login", "pass=x", nullptr),
              0u);  // it would travel readable
}

TEST_F(HttpClient, TakesAnAnswerForWholeOnlyWhenItIs) {
    const std::pair<const char*, const char*> cases[] = {
        {"HTTP/1.0 200 OK\r\nContent-Length: 5\r\n\r\nhello", "200:hello"},
        {"HTTP/1.0 200 OK\r\nContent-Length: 5\r\n\r\nhello, and more", "200:hello"},
        {"HTTP/1.0 200 OK\r\n\r\nup to the end", "200:up to the end"},
        {"HTTP/1.0 404 Not Found\r\nX-Content-Length: 1\r\n\r\ngone", "404:gone"},
        {"HTTP/1.0 304 Not Modified\r\nContent-Length: 500\r\n\r\n", "304:"},
        {"HTTP/1.0 200 OK\n\nold server", "200:old server"},
        {"HTTP/1.0 200 OK\r\nContent-Length: 500\r\n\r\ncut", "500:"},
        {"HTTP/1.0 200 OK\r\nContent-Length: 99999999999\r\n\r\nlie", "500:"},
        {"just text", "100:just text"},
        {"", "100:"},
    };
    for (const auto& [answer, outcome] : cases) EXPECT_EQ(Fetch(answer), outcome) << answer;

    const std::string endless = "HTTP/1.0 200 OK\r\n\r\n" + std::string(kHttpMostBytes + 1, 'x');
    EXPECT_EQ(Fetch(endless), "500:");
}

TEST_F(HttpClient, FollowsRedirectsButNotForEver) {
    std::string location;
    WebServer server([&](const std::string& request) {
        return request.starts_with("GET /end")
                   ? "HTTP/1.0 200 OK\r\n\r\nfound"
                   : "HTTP/1.0 302 Found\r\nSet-Cookie: A=1\r\nLocation: " + location + "\r\n\r\nnot this";
    });
    const struct {
        std::string location;
        int status;
        size_t requests;
    } cases[] = {{server.Url("/end"), 200, 2}, {"end", 200, 2}, {"/again", 500, 11}, {"file:///etc/passwd", 500, 1}};
    for (const auto& c : cases) {
        location = c.location;
        server.requests.clear();
        Outcome outcome;
        http_Get(server.Url("/start/page"), {}, KeepIn(outcome));
        ASSERT_TRUE(server.ServeUntil([&] { return outcome.calls > 0; }));
        EXPECT_EQ(outcome.status, c.status) << c.location;
        EXPECT_EQ(server.requests.size(), c.requests) << c.location;
        EXPECT_EQ(outcome.url == server.Url("/end"), c.status == kHttpOk) << c.location;
        EXPECT_EQ(cookie_Get({}, "A"), "1") << c.location;
    }
}

// What breaks without it: pictures of a dead server, and for a minute, or for ever, no page loads.
TEST_F(HttpClient, GivesUpASilentServerAfterAMinuteAndGoesOn) {
    const TestClock clock;
    WebServer silent([](const std::string&) { return ""; });
    silent.closes = false;
    WebServer moved(
        [&](const std::string&) { return "HTTP/1.0 302 Found\r\nLocation: " + silent.Url("/") + "\r\n\r\n"; });
    WebServer sound([](const std::string&) { return "HTTP/1.0 200 OK\r\n\r\nhello"; });
    Outcome dead[5], page, form;
    for (Outcome& outcome : dead) http_Get(moved.Url("/"), {}, KeepIn(outcome));
    ASSERT_TRUE(silent.ServeUntil([&] {
        moved.Serve();
        return silent.requests.size() == 5;
    }));
    http_Get(sound.Url("/"), {}, KeepIn(page));
    http_Post(sound.Url("/"), "a=1", KeepIn(form));
    EXPECT_TRUE(sound.ServeUntil([&] { return page.body == "hello" && form.body == "hello"; }));

    g_ticks += kHttpMostSilence - 1;
    http_Poll();
    EXPECT_EQ(dead[0].calls, 0);
    g_ticks += 1;
    http_Poll();
    for (const Outcome& outcome : dead) EXPECT_EQ(outcome.status, kHttpFailed);
}

// What breaks without it: a page that comes slowly holds up the menu, or is given up although it comes.
TEST_F(HttpClient, WaitsForAByteASecondWhileOthersAreServed) {
    const TestClock clock;
    const std::string page(200, 'x');
    WebServer slow([&](const std::string&) { return "HTTP/1.0 200 OK\r\nContent-Length: 200\r\n\r\n" + page; });
    slow.bytes_at_once = 1;
    WebServer sound([](const std::string&) { return "HTTP/1.0 200 OK\r\n\r\nhello"; });
    Outcome dripping, quick;
    http_Get(slow.Url("/"), {}, KeepIn(dripping));
    ASSERT_TRUE(slow.ServeUntil([&] { return slow.requests.size() == 1; }));
    http_Get(sound.Url("/"), {}, KeepIn(quick));
    ASSERT_TRUE(sound.ServeUntil([&] { return quick.body == "hello"; }));
    EXPECT_EQ(dripping.calls, 0);

    ASSERT_TRUE(slow.ServeUntil([&] {
        g_ticks += 1000;
        return dripping.calls > 0;
    }));
    EXPECT_EQ(dripping.body, page);
}

TEST_F(HttpClient, RefusedConnectionsFailAndCancelledRequestsStaySilent) {
    std::string gone;
    {
        const WebServer closed([](const std::string&) { return ""; });
        gone = closed.Url("/");
    }
    WebServer server([](const std::string&) { return "HTTP/1.0 200 OK\r\n\r\nhello"; });
    Outcome failed, cancelled, alive;
    http_Get(gone, {}, KeepIn(failed));
    http_Cancel(http_Get(server.Url("/"), {}, KeepIn(cancelled)));
    http_Get(server.Url("/"), {.serial = true}, [&](const HttpResponse&) { http_CancelAll(); });
    http_Get(server.Url("/"), {.serial = true}, KeepIn(alive));
    EXPECT_TRUE(server.ServeUntil([&] { return !server.requests.empty() && failed.calls > 0; }));
    for (int i = 0; i < 50; ++i) {
        server.Serve();
        http_Poll();
    }
    EXPECT_EQ(failed.status, kHttpFailed);
    EXPECT_EQ(cancelled.calls, 0);
    EXPECT_EQ(alive.calls, 0);
}

TEST_F(HttpClient, LogTellsWhatTravelsButNoSecrets) {
    const ScratchFolder folder;
    mlog_Start();
    WebServer server([](const std::string&) {
        return "HTTP/1.0 200 OK\r\nSet-Cookie: PERSISTENTLOGIN=qqq\r\nSet-Cookie: A=########\r\n\r\nhello";
    });
    cookie_Set(server.Url("/"), "PERSISTENTLOGIN", "qqq");
    cookie_Set(server.Url("/"), "B", "$$$$$$$$");
    Outcome outcome;
    http_Post(server.Url("/login"), "name=Ann&pass=qqq", KeepIn(outcome));
    ASSERT_TRUE(server.ServeUntil([&] { return outcome.calls == 1; }));
    mlog_Dump(ToBytes("A\n{"));
    mlog_Close();
    mlog_Write("too late");

    const std::string log = folder.Read("_mnulib2.txt");
    EXPECT_NE(log.find("SENT DATA"), std::string::npos);
    for (const char* told : {"68 65 6C 6C 6F", "23 23 23", "24 24 24"})  // "hello", and cookies that hold no login
        EXPECT_NE(log.find(told), std::string::npos) << told;
    EXPECT_EQ(log.find("71 71 71"), std::string::npos);
    EXPECT_EQ(log.find("qqq"), std::string::npos);
    EXPECT_TRUE(log.ends_with("\t41 0A 7B " + std::string(39, ' ') + "\t[A..]\r\n")) << log;
}

// What is looked for in the log when a server's page does not come.
TEST_F(HttpClient, LogHoldsWhatHasNoHead) {
    for (const char* start : {"", "HTTP/1.0 200 OK\r\n"}) {
        const ScratchFolder folder;
        mlog_Start();
        WebServer server(
            [&](const std::string&) { return std::string(start) + "Set-Cookie: PERSISTENTLOGIN=qqq\r\n########"; });
        Outcome outcome;
        http_Get(server.Url("/"), {}, KeepIn(outcome));
        ASSERT_TRUE(server.ServeUntil([&] { return outcome.calls == 1; }));
        mlog_Close();
        const std::string log = folder.Read("_mnulib2.txt");
        EXPECT_NE(log.find("RECEIVED DATA"), std::string::npos) << log;
        EXPECT_NE(log.find("23 23 23"), std::string::npos) << log;
        EXPECT_EQ(log.find("71 71 71"), std::string::npos) << log;
    }
}

TEST(HttpAnswer, SurvivesAnyDamage) {
    ForEachDamage(ToBytes("HTTP/1.0 302 F\r\nLocation: /x\r\nSet-Cookie: A=1; "
                          "Path=/\r\nContent-Length: 2\r\n\r\nhi"),
                  [](const Bytes& bytes) {
                      HttpAnswer answer;
                      for (const uint8_t& byte : bytes) answer.Append({&byte, 1});
                      answer.Close();
                      answer.Head();
                  });
}

}  // namespace
