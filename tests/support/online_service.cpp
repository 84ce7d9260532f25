// tests/support/online_service.cpp
#include "tests/support/online_service.h"

#include <sys/mman.h>

#include <chrono>
#include <stdexcept>

#include "browser/http/url.h"
#include "core/files/parse.h"
#include "core/files/seeds.h"
#include "core/text/text.h"
#include "tarn/tarn_system.h"
#include "tests/support/server_list_file.h"

namespace {

constexpr std::string_view kReportHead = "METPROTOCOL";
constexpr char kHostKey[] = "harbour-7", kPlayerId[] = "4711";

std::string Place(int left, int top, int right, int bottom) {
    return text_Format("<POSITION><LEFT>%d</LEFT><TOP>%d</TOP><RIGHT>%d</RIGHT><BOTTOM>%d</BOTTOM></POSITION>",
                       {left, top, right, bottom});
}

std::string Window(std::string_view type, std::string_view name, const std::string& contents,
                   std::string_view attributes = "") {
    return text_Format("<WINDOW TYPE=%s NAME=%s %s>%s</WINDOW>\n", {type, name, attributes, contents});
}

std::string Text(std::string_view text) { return text_Format("<STRING>%s</STRING>", {text}); }

std::string Button(std::string_view name, std::string_view text, const std::string& place, std::string_view action) {
    return Window(
        "BUTTON", name,
        text_Format("%s%%BUTTON%%<STRING JUSTIFY=CENTER VJUSTIFY=CENTER>%s</STRING>%s", {place, text, action}));
}

std::string Edit(std::string_view name, const std::string& place, std::string_view attributes) {
    return Window("EDIT", name, place + "%FIELD%<STRING VJUSTIFY=CENTER EDGE=6></STRING>", attributes);
}

// A template puts the page's windows into the game's frame.
std::string Template(const std::string& windows, std::string_view then = "") {
    return text_Format("{ACTION:REPLACE TYPE:WINDOW SCREEN:VH_MULTI_PLAYER NAME:VESTRAHUB PARENT:ONLINE %s\n%s}",
                       {then, Window("PANEL", "VESTRAHUB", Place(0, 0, 720, 452) + windows)});
}

std::string LoginTemplate() {
    return Template(
        Window("STATIC", "LOGIN_BOX", Place(160, 90, 560, 330) + "%BOX%") +
        Window("STATIC", "LOGIN_TITLE", Place(184, 104, 540, 130) + "%HEADING%" + Text("Log in")) +
        Window("STATIC", "LOGIN_NEWS", Place(184, 134, 540, 154) + "%TEXT%" + Text("@NEWS@")) +
        Window("STATIC", "NAME_L", Place(184, 166, 300, 186) + "%LABEL%" + Text("Name")) +
        Edit("NAME", Place(304, 166, 536, 186), "FORM=1 MAXCHAR=31") +
        Window("STATIC", "PASSWORD_L", Place(184, 198, 300, 218) + "%LABEL%" + Text("Password")) +
        Edit("PASSWORD", Place(304, 198, 536, 218), "FORM=1 MAXCHAR=31 PASSWORD") +
        Window("BUTTON", "STATIC_VH_PASSWORD_HIDDEN",
               Place(304, 198, 536, 218) + "%FIELD%%TEXT%" + Text("(as last time)"), "HIDDEN") +
        Window("STATIC", "REMEMBERLOGINDATA", "<STRING></STRING>", "FORM=1 HIDDEN") +
        Window("STATIC", "REMEMBER_L", Place(184, 230, 300, 250) + "%LABEL%" + Text("Remember me")) +
        Window("CHECKBOX", "REMEMBER_LOGIN", Place(304, 230, 324, 250) + "%CHECK%", "GLOBAL_VAR") +
        Button("LOGIN", "Log in", Place(376, 280, 536, 310), "<ACTION TYPE=FORM_POST TARGET_FORM=1>/login</ACTION>") +
        Window("STATIC", "ENABLE_BACK_BUTTON", "<STRING></STRING>", "HIDDEN"));
}

// The list of servers is fetched as soon as the page is there.
std::string GamesTemplate() {
    return Template(
        Window("STATIC", "GAMES_BOX", Place(0, 0, 720, 452) + "%BOX%") +
            Window("STATIC", "MAIN_ACTIVE_NAME", Place(16, 12, 300, 32) + "%HEADING%<STRING></STRING>") +
            Window("STATIC", "MAIN_ACTIVE_KILLS", Place(310, 12, 400, 32) + "%TEXT%<STRING></STRING>") +
            Window("GLB_TABLE", "SERVERS",
                   Place(16, 44, 704, 400) + "<GLB_TABLE>" + Place(0, 0, 688, 320) +
                       "%LIST%<COLUMN COUNT=4>"
                       "<HEADER COLUMN=0 FIELD=Name WIDTH=240 SORT=A>Server</HEADER>"
                       "<HEADER COLUMN=1 FIELD=MissionName WIDTH=220>Mission</HEADER>"
                       "<HEADER COLUMN=2 FIELD=PLAYERTOTAL WIDTH=100 SORT=1>Players</HEADER>"
                       "<HEADER COLUMN=3 FIELD=PING WIDTH=80 SORT=1>Ping</HEADER></COLUMN>"
                       "<ITEMS>%ITEMS%</ITEMS></GLB_TABLE><GLB_VH_INFO>" +
                       Place(0, 330, 688, 350) + "%SMALL%</GLB_VH_INFO><TARGET>/join?id=@RID@</TARGET>") +
            Button("REFRESH", "Refresh", Place(16, 410, 176, 440), "<ACTION TYPE=GLB_LOADANDPING>/servers</ACTION>") +
            Button("JOIN", "Join", Place(544, 410, 704, 440), "<ACTION TYPE=GLB_JOIN>/join?id=@RID@</ACTION>") +
            Button("HOST", "Host a game", Place(370, 410, 530, 440),
                   "<ACTION TYPE=SCREEN FILE=lan.mnu>MULTI_PLAYER_HOST</ACTION>") +
            Window("STATIC", "ENABLE_HOME_TABS", "<STRING></STRING>", "HIDDEN"),
        "ACTIVATE:REFRESH");
}

std::string Reply(const std::string& contents, const std::string& head = "") {
    return "HTTP/1.0 200 OK\r\n" + head + "Content-Type: text/html\r\n\r\n" + contents;
}

std::string LoginPage(std::string_view news) {
    return Reply(text_Format(
        "<TITLE>Log in</TITLE><PW3_TEMPLATE FILE=\"/login.mnx\"><PW3_SUBST NAME=\"@NEWS@\">%s</PW3_SUBST>", {news}));
}

std::string Hidden(std::string text, std::string_view key) {
    for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>(text[i] - '0' + key[i]);
    return text;
}

std::string FieldOf(const std::string& form, const std::string& name) {
    const size_t at = ("&" + form).find("&" + name + "=");
    if (at == std::string::npos) return "";
    const size_t begin = at + name.size() + 1;
    return url_Unescape(form.substr(begin, form.find('&', begin) - begin));
}

}  // namespace

OnlineService::OnlineService()
    : socket_(PlDatagramSocket::OpenUdp({kPlLoopback, 0})),
      web_([this](const std::string& request) { return Page(request); }) {
    void* shared = mmap(nullptr, sizeof *turns_, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) throw std::runtime_error("no shared memory");
    turns_ = new (shared) std::atomic<uint32_t>(0);
}

std::string OnlineService::Switches() const {
    return text_Format("/UDPVESTRAHUB 127.0.0.1:%d /POSTIPADDRESS 127.0.0.1 /POSTPORTNUMBER %d",
                       {socket_.LocalAddress().port, socket_.LocalAddress().port});
}

void OnlineService::Start() {
    thread_ = std::jthread([this](const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            Serve();
            ++*turns_;
            std::this_thread::sleep_for(std::chrono::microseconds(200));
        }
    });
}

void OnlineService::HaveTurn() const {
    // The one that is under way may have begun before.
    for (const uint32_t start = *turns_; *turns_ - start < 2;)
        std::this_thread::sleep_for(std::chrono::microseconds(100));
}

OnlineService::Heard OnlineService::GetHeard() const {
    HaveTurn();
    const std::lock_guard guard(lock_);
    return heard_;
}

void OnlineService::Forget() {
    const std::lock_guard guard(lock_);
    heard_ = {};
}

void OnlineService::Serve() {
    const std::lock_guard guard(lock_);
    uint8_t buffer[8192];
    while (const std::optional<PlDatagram> datagram = socket_.Receive(buffer)) {
        if (const auto report = vhu_Unpack(kReportHead, datagram->bytes)) heard_.statistics.push_back(*report);
        const auto question = vhu_Unpack(kVhuHead, datagram->bytes);
        if (question && answers) socket_.Send(datagram->from, vhu_Pack(kVhuHead, Answer(*question)));
    }
    web_.Serve();
}

VhuLines OnlineService::Answer(const VhuLines& question) {
    const std::string_view asked = vhu_ValueOf(question, "ask");
    VhuLines answer = {{"request", std::string(vhu_ValueOf(question, "request"))}};
    if (asked == "gate") {
        answer.push_back({"hub", text_Format("127.0.0.1:%d", {socket_.LocalAddress().port})});
        answer.push_back({"starturl", web_.Url("/start?session=@SESSION@")});
        answer.push_back({"glsvssrims", "2000"});
    } else if (asked == "connect") {
        answer.push_back({"session", "s1"});
    } else if (refuses && asked == "host") {
        answer.push_back({"error", "4"});
    } else if (asked == "play") {
        heard_.players.push_back(question);
    } else if (asked == "host" && vhu_ValueOf(question, "key") != kHostKey) {
        answer.push_back({"error", "9"});
    } else if (asked == "host") {
        TakeHost(question);
        for (const auto& [name, value] : question) {
            if (name == "check" && value == kPlayerId) answer.push_back({"valid", value});
        }
    }
    return answer;
}

void OnlineService::TakeHost(const VhuLines& host) {
    for (VhuLines& known : heard_.hosts) {
        if (vhu_ValueOf(known, "port") == vhu_ValueOf(host, "port")) {
            known = host;
            return;
        }
    }
    heard_.hosts.push_back(host);
}

std::string OnlineService::Page(const std::string& request) {
    const size_t blank = request.find(' ');
    const std::string path = request.substr(blank + 1, request.find_first_of(" ?", blank + 1) - blank - 1);
    if (path == "/start") return LoginPage("Good evening.");
    if (path == "/login.mnx") return Reply(LoginTemplate());
    if (path == "/games.mnx") return Reply(GamesTemplate());
    if (path == "/servers") return Reply(ServerListOf());
    if (path == "/host") return Reply(text_Format("<TITLE>[HOSTKEY=%s]</TITLE>", {kHostKey}));
    if (path == "/join")
        return Reply(JoinTitle(static_cast<size_t>(parse_Int(request.substr(request.find("id=") + 3)))));
    if (path == "/login") {
        heard_.logins.push_back(request.substr(request.find("\r\n\r\n") + 4));
        return LogIn(heard_.logins.back());
    }
    return "HTTP/1.0 404 Not Found\r\n\r\n";
}

std::string OnlineService::LogIn(const std::string& form) const {
    const auto remembered = tarn_DecodePair(FieldOf(form, "REMEMBERLOGINDATA"), kRememberedLoginKey);
    const std::string name = FieldOf(form, "NAME");
    const std::string password = remembered ? remembered->second : FieldOf(form, "PASSWORD");
    if (name != kName || password != kPassword) return LoginPage("That is not right.");
    const std::string cookies = text_Format(
        "Set-Cookie: CHAR=%s\r\nSet-Cookie: CHARGLSVSSDATA=[IM]KILLS=7\r\nSet-Cookie: "
        "PERSISTENTREMEMBERLOGINDATA=%s\r\n",
        {kCharacter, tarn_EncodePair({name, password}, kRememberedLoginKey)});
    return Reply(
        "<TITLE>Games</TITLE><PW3_TEMPLATE FILE=\"/games.mnx\"><PW3_GLOBAL NAME=\"@HOST_URL@\">/host</PW3_GLOBAL>",
        cookies);
}

std::string OnlineService::ServerListOf() const {
    ServerList list = {.fields = {"Name", "MissionName", "Players", "MaxPlayers"}};
    for (const VhuLines& host : heard_.hosts) {
        const auto value = [&](std::string_view name) { return std::string(vhu_ValueOf(host, name)); };
        list.records.push_back({static_cast<uint32_t>(list.records.size()),
                                kPlLoopback,
                                {value("name"), value("mission"), value("players"), value("maxplayers")},
                                {}});
    }
    return std::string(AsText(EncodeServerList(list)));
}

std::string OnlineService::JoinTitle(size_t host) const {
    if (host >= heard_.hosts.size()) return "<TITLE>Gone</TITLE>";
    const std::string place = "127.0.0.1:" + std::string(vhu_ValueOf(heard_.hosts[host], "port"));
    return text_Format("<TITLE>[NK=%s&CK=%s&GS=%d]</TITLE>",
                       {Hidden(place, kJoinAddressKey), Hidden(kPlayerId, kJoinCheckKey), host});
}
