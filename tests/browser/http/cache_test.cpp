#include "browser/http/cache.h"

#include <gmock/gmock.h>

#include "browser/http/cookies.h"
#include "platform/files.h"
#include "tests/support/scratch_folder.h"
#include "tests/support/web_server.h"

namespace {

class HttpCache : public testing::Test {
protected:
    HttpCache() { cache_Open(); }
    ~HttpCache() override { cache_Close(); }

    CacheWaiter Note(std::string name) {
        return
            [this, name](std::string_view, ByteSpan data) { heard.push_back(name + ":" + std::string(AsText(data))); };
    }
    bool ServeUntilHeard(WebServer& server, size_t count) {
        return server.ServeUntil([&] { return heard.size() >= count; });
    }

    const ScratchFolder folder;
    std::vector<std::string> heard;
};

std::string Document(std::string_view body) {
    return "HTTP/1.0 200 OK\r\nLast-Modified: Sun, 06 Nov 1994 08:49:37 "
           "GMT\r\nContent-Length: " +
           std::to_string(body.size()) + "\r\n\r\n" + std::string(body);
}

TEST_F(HttpCache, FetchesOnceForAllWhoWaitAndServesWhatIsKept) {
    WebServer server([](const std::string&) { return Document("art"); });
    const std::string url = server.Url("/a.png");
    EXPECT_TRUE(cache_Get(url, "a.png", {.keep = true}, Note("1")));
    EXPECT_TRUE(cache_Get({}, url, {.keep = true}, Note("2")));
    ASSERT_TRUE(ServeUntilHeard(server, 2));
    EXPECT_TRUE(cache_Get({}, url + "?size=2", {.keep = true}, Note("3")));
    EXPECT_THAT(heard, testing::ElementsAre("1:art", "2:art", "3:art"));
    EXPECT_TRUE(cache_Get({}, url, {}, Note("page")));
    EXPECT_EQ(heard.size(), 3u) << "a page that is answered within the call could open itself for ever";
    cache_Poll();
    EXPECT_EQ(std::exchange(heard, {}).size(), 4u);
    EXPECT_EQ(server.requests.size(), 1u);

    const std::string file = cache_FileName({}, url);
    EXPECT_TRUE(file.starts_with("cache\\http___127.0.0.1_")) << file;
    EXPECT_EQ(pl_FileInfo(file)->times.written / 1'000'000'000, 784111777);

    pl_Delete(file);  // then it is fetched anew
    cache_Get({}, url, {.keep = true}, Note("4"));
    EXPECT_TRUE(ServeUntilHeard(server, 1));
    EXPECT_EQ(server.requests.size(), 2u);
}

TEST_F(HttpCache, AnswersNobodyWithAnotherQuerysPage) {
    WebServer server(
        [](const std::string& request) { return Document(request.find("id=1") != std::string::npos ? "one" : "two"); });
    cache_Get(server.Url("/"), "p.php?id=1", {}, Note("1"));
    cache_Get(server.Url("/"), "p.php?id=2", {}, Note("2"));
    ASSERT_TRUE(ServeUntilHeard(server, 2));
    EXPECT_THAT(heard, testing::UnorderedElementsAre("1:one", "2:two"));
    EXPECT_FALSE(pl_FileInfo(cache_FileName(server.Url("/"), "p.php")));
}

TEST_F(HttpCache, TellsTheWaiterOfAFailureAndKeepsNoCutFile) {
    WebServer server([](const std::string&) { return "HTTP/1.0 200 OK\r\nContent-Length: 9\r\n\r\ncut"; });
    cache_Get({}, server.Url("/a.png"), {.keep = true}, Note("1"));
    ASSERT_TRUE(ServeUntilHeard(server, 1));
    EXPECT_THAT(heard, testing::ElementsAre("1:"));
    EXPECT_FALSE(pl_FileInfo(cache_FileName({}, server.Url("/a.png"))));

    EXPECT_FALSE(cache_Get({}, "no_server.png", {}, Note("2")));
    EXPECT_FALSE(cache_Post({}, "https://h/login", "pass=x", Note("3")));
}

// What breaks without it: the player waits for ever for a page that the server does not have.
TEST_F(HttpCache, TakesAnErrorsTextForAPageOnlyWhenTheServiceWroteIt) {
    constexpr char kRefusal[] = "<PW3_TEMPLATE FILE=\"/refused.mnx\">";
    WebServer server([&](const std::string& request) {
        const bool own = request.starts_with("GET /login");
        return std::string("HTTP/1.0 403 No\r\n\r\n") + (own ? kRefusal : "<TITLE>403 No</TITLE><h1>No</h1>");
    });
    cache_Get({}, server.Url("/page"), {}, Note("1"));
    ASSERT_TRUE(ServeUntilHeard(server, 1));
    cache_Get({}, server.Url("/login"), {}, Note("2"));
    ASSERT_TRUE(ServeUntilHeard(server, 2));
    EXPECT_THAT(heard, testing::ElementsAre("1:", std::string("2:") + kRefusal));
}

// What breaks without it: a page from the network reads the player's files.
TEST_F(HttpCache, ReadsLocalFilesOnlyForTheGamesOwnPages) {
    folder.PutText("page.mnx", "own");
    EXPECT_FALSE(cache_Get("http://h/", "file://page.mnx", {}, Note("1")));
    EXPECT_TRUE(cache_Get("http://h/", "file://page.mnx", {.may_read_file = true}, Note("2")));
    EXPECT_FALSE(cache_Get({}, "file://missing.mnx", {.may_read_file = true}, Note("3")));
    cache_Poll();
    EXPECT_THAT(heard, testing::ElementsAre("2:own"));
}

TEST_F(HttpCache, WaitersMayForgetWhatTheyAreToldOf) {
    WebServer server([](const std::string&) { return Document("list"); });
    const std::string url = server.Url("/list");
    const auto forget = [&](std::string_view, ByteSpan) { cache_Forget({}, url); };
    for (const bool progress : {true, false}) {
        cache_Get({}, url, {.keep = true, .progress = progress}, forget);
        cache_Get({}, url, {.keep = true}, Note("2"));
        server.ServeUntil([&] { return !heard.empty(); });
    }
    cache_Get({}, url, {}, Note("3"));
    cache_Forget({}, url);
    const size_t before = heard.size();
    for (int i = 0; i < 50; ++i) {
        server.Serve();
        cache_Poll();
    }
    EXPECT_EQ(heard.size(), before);
}

TEST_F(HttpCache, ShrinksToAMegabyteAndDropsTheOldestFirst) {
    const std::string large(300'000, 'x');
    for (const char* name : {"a", "b", "c", "d"}) folder.PutText(std::string("cache/") + name, large);
    folder.PutText("cache/mru.txt", "cache\\a 3\ncache\\b 9\ncache\\c 1\n");
    cache_Open();
    cache_Forget({}, "");  // as before the first list of servers
    cache_Close();
    EXPECT_EQ(folder.Read("cache/mru.txt"), "cache\\b 10\r\ncache\\a 4\r\ncache\\c 2\r\n");
    EXPECT_FALSE(folder.Has("cache/d"));
}

}  // namespace
