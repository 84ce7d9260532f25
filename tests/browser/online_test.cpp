// The browser against a web server that is none of ours: Python's http.server, with two scripts behind it.
#include <gtest/gtest.h>

#include <csignal>
#include <filesystem>

#include "browser/caches.h"
#include "browser/controls/server_table.h"
#include "browser/http/cookies.h"
#include "browser/static_text.h"
#include "platform/gfx/pictures/picture_codec.h"
#include "platform/time.h"
#include "tests/support/page_player.h"
#include "tests/support/program_process.h"
#include "tests/support/server_list_file.h"

namespace {

namespace fs = std::filesystem;

constexpr char kEcho[] = R"(#!/usr/bin/env python3
import os, sys
body = sys.stdin.read(int(os.environ.get("CONTENT_LENGTH") or 0))
print("Content-Type: text/html")
if body: print("Set-Cookie: PERSISTENTLOGIN=ann-7; path=/")
print()
print("<PW3_TEMPLATE FILE='/news.mnx'><PW3_SUBST NAME=@HEAD@>%s|%s</PW3_SUBST>" % (body, os.environ.get("HTTP_COOKIE", "")))
)";

constexpr char kTemplate[] =
    "{ ACTION:REPLACE TYPE:WINDOW SCREEN:page NAME:news PARENT:panel "
    "<WINDOW TYPE=STATIC NAME=news><POSITION><LEFT>0</LEFT></POSITION><STRING>@HEAD@</STRING></WINDOW> }";

class PythonServer {
public:
    // Everybody may read the folder: the server runs its scripts as nobody.
    explicit PythonServer(const ScratchFolder& folder) {
        folder.PutText("www/news.mnx", kTemplate);
        folder.Put("www/cgi-bin/echo.py", AsBytes(kEcho));
        fs::permissions("www/cgi-bin/echo.py", fs::perms(0755));
        fs::permissions(folder.Path(), fs::perms(0755));
        process_.emplace("python3", std::vector<std::string>{"-u", "-m", "http.server", "0", "--cgi", "--bind",
                                                             "127.0.0.1", "--directory", folder.Path() + "/www"});
        if (!process_->WaitForOutput(") ...")) throw std::runtime_error("no python3: " + process_->Output());
        const std::string output = process_->Output();
        const size_t address = output.find("(http://") + 1;
        url_ = output.substr(address, output.find("/)", address) - address);
    }

    std::string Url(const std::string& path) const { return url_ + path; }
    void Stop() { process_->End(SIGKILL); }

    int CountRequests(const std::string& path) const {
        const std::string log = process_->Output();
        int count = 0;
        for (size_t at = 0; (at = log.find(path, at)) != std::string::npos; ++at) ++count;
        return count;
    }

private:
    std::optional<ProgramProcess> process_;
    std::string url_;
};

bool FramesUntil(PagePlayer& page, const std::function<bool()>& done) {
    for (int i = 0; i < 3000 && !done(); ++i) {
        page.Frame();
        pl_Sleep(5);
    }
    return done();
}

std::string NewsOf(PagePlayer& page) {
    const auto* news = page->Find<_StaticWnd>({}, "news");
    return news ? news->GetText() : "none";
}

TEST(Online, PagesFormsPicturesAndTheLoginWorkWithAForeignServer) {
    PagePlayer page(
        "<WINDOW TYPE=STATIC NAME=user FORM=1><POSITION><LEFT>0</LEFT></POSITION><STRING>Ann &amp; Bo</STRING>"
        "</WINDOW>");
    PythonServer server(*page.folder);
    int failures = 0;
    page->AddHandler(
        {}, {}, kAllEvents,
        [](WndCode code, const WndMsg&, intptr_t context) {
            *reinterpret_cast<int*>(context) += code == static_cast<WndCode>(kFetchFailed);
        },
        reinterpret_cast<intptr_t>(&failures));

    page->OpenURL(server.Url("/cgi-bin/echo.py"));
    ASSERT_TRUE(FramesUntil(page, [&] { return NewsOf(page) == "|"; })) << NewsOf(page);
    page->SubmitForm("/cgi-bin/echo.py", 1);
    ASSERT_TRUE(FramesUntil(page, [&] { return NewsOf(page) == "user=Ann%20%26%20Bo|"; })) << NewsOf(page);

    // After a restart the server knows him again.
    EXPECT_TRUE(page->SaveCookies("cookies"));
    cookie_Clear();
    EXPECT_TRUE(page->LoadCookies("cookies"));
    page->OpenURL("/cgi-bin/echo.py");
    EXPECT_TRUE(FramesUntil(page, [&] { return NewsOf(page) == "|PERSISTENTLOGIN=ann-7"; })) << NewsOf(page);

    page.folder->PutText("www/utf8.html",
                         "<PW3_TEMPLATE FILE='/news.mnx'><PW3_SUBST NAME=@HEAD@>"
                         "Gr\xC3\xBC\xC3\x9F aus K&#xF6;ln, O&amp;#X27;B #x</PW3_SUBST>");
    page->OpenURL("/utf8.html");
    EXPECT_TRUE(FramesUntil(page, [&] { return NewsOf(page) == "Gr\xFC\xDF aus K\xF6ln, O'B #x"; })) << NewsOf(page);

    // A template may only take a window away.
    page.folder->PutText("www/away.mnx", "{ ACTION:REPLACE TYPE:WINDOW SCREEN:page NAME:news PARENT:panel }");
    page.folder->PutText("www/away.html", "<PW3_TEMPLATE FILE=/away.mnx>");
    page->OpenURL("/away.html");
    EXPECT_TRUE(FramesUntil(page, [&] { return NewsOf(page) == "none"; }));

    // A picture is fetched once.
    page.folder->Put("www/art.png", gfx::EncodePng(gfx::Picture(20, 10, 0xFFFF0000)));
    for (int i = 0; i < 2; ++i) {
        const int art = imgc_Load(server.Url("/art.png"), {.from_web = true});
        EXPECT_TRUE(FramesUntil(page, [&] { return imgc_Size(art).width == 20; }));
        imgc_Clear();
    }
    EXPECT_EQ(server.CountRequests("GET /art.png"), 1);

    EXPECT_EQ(failures, 0);
    server.Stop();
    page->OpenURL("/cgi-bin/echo.py");
    EXPECT_TRUE(FramesUntil(page, [&] { return failures == 1; }));
}

TEST(Online, ServerListFillsItsTableWhichIsSortedFilteredAndJoinedFrom) {
    PagePlayer page("<WINDOW TYPE=GLB_TABLE NAME=servers>" + At(0, 0, 800, 300) + "<GLB_TABLE>" + At(0, 0, 800, 100) +
                    "<COLUMN COUNT=2><HEADER FIELD=Name COLUMN=0></HEADER><HEADER FIELD=Players COLUMN=1></HEADER>"
                    "</COLUMN></GLB_TABLE><TARGET>join</TARGET></WINDOW>");
    PythonServer server(*page.folder);
    ServerList list = {.fields = {"Name", "Players", "VER1"}};
    for (uint32_t i = 0; i < 500; ++i)
        list.records.push_back({i, kPlLoopback, {"server " + std::to_string(i), std::to_string(i % 32), "3"}, {}});
    page.folder->Put("www/list.bin", EncodeServerList(list));
    static intptr_t joined;
    joined = -1;
    page->AddHandler({}, {}, kAllEvents, [](WndCode code, const WndMsg& message, intptr_t) {
        if (code == static_cast<WndCode>(kJoinRecord)) joined = static_cast<const HostMsg&>(message).value;
    });

    page->SetPendingBaseURL(server.Url("/"));
    page->LoadServerList(server.Url("/list.bin"), false);
    auto& table = page.Get<_TableWnd>("GLB_TABLE");
    ASSERT_TRUE(FramesUntil(page, [&] { return table.GetRowCount() == 500; })) << table.GetRowCount();
    page.Get<_GLBTableWnd>("servers").ApplyFilter("NUM 1 >= 31");
    table.SortByColumn(0);
    page.Frame();
    page.DoubleClick({10, 18});
    EXPECT_EQ(joined % 32, 31);
    EXPECT_TRUE(FramesUntil(page, [&] { return server.CountRequests("GET /?") == 1; }))
        << "an address without \"@RID@\" opens the service's first page";
}

}  // namespace
