// server/administration/admin.cpp
#include "server/administration/admin.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "core/error_log.h"
#include "core/files/parse.h"
#include "core/text/strings.h"
#include "core/text/text.h"
#include "netgame/net_game.h"
#include "platform/files.h"
#include "platform/sockets.h"
#include "platform/time.h"
#include "server/host.h"
#include "server/rules/rotation.h"
#include "session/console.h"
#include "session/messages.h"
#include "settings/game_cfg.h"
#include "tarn/admin_login.h"
#include "tarn/tarn_system.h"

namespace {

constexpr char kLogFile[] = "admin_log.txt";
constexpr size_t kMostConnections = 8;
constexpr size_t kLongestLine = 1024;
constexpr size_t kMostUnsent = 65536;
constexpr int kMostFailures = 3;
constexpr uint32_t kBlockMs = 60'000;
constexpr uint32_t kLoginMs = 30'000;          // that a stranger may keep a place
constexpr uint32_t kMsBetweenCommands = 1001;  // the console takes one line a second

struct AddressPattern {
    uint32_t ip = 0, mask = 0;
    bool Matches(uint32_t other) const { return (other & mask) == ip; }
};

struct Visitor {
    PlStream stream;
    uint32_t since = 0;
    std::string received, unsent;
    std::string name = {};  // as he gives it
    AdminChallenge challenge = {};
    bool challenged = false;
    bool logged_in = false;
    bool leaves = false;
};

struct Failures {
    uint32_t ip;
    int count;
    uint32_t last;
};

std::vector<AdminUser> g_users;
std::vector<AddressPattern> g_patterns;
PlHashKey g_salt_key;
PlListener g_listener;
PlFile g_log;  // open as long as this program may write there, so that one beside it does not begin it anew
std::vector<Visitor> g_visitors;
std::vector<Failures> g_failures;  // of the last minute
uint32_t g_last_command = 0;

void Log(const Visitor& visitor, std::string_view event) {
    const std::string line = tarn_TimeString() + " : " + tarn_IpToText(visitor.stream.Peer().ip) + " : " +
                             (visitor.name.empty() ? "?" : visitor.name) + " : " + std::string(event);
    tarn_AppendLine(kLogFile, line);
}

void Say(Visitor& visitor, std::string_view line) {
    visitor.unsent += line;
    visitor.unsent += '\n';
}

// The file

// "192.168.*.*"
std::optional<AddressPattern> ParsePattern(std::string text) {
    AddressPattern pattern;
    for (size_t at = 0, part = 0; part < 4; ++part, ++at) {
        const bool any =
            text.substr(std::min(at, text.size()), 2) == "*." || text.substr(std::min(at, text.size())) == "*";
        if (any) text[at] = '0';
        pattern.mask = pattern.mask << 8 | (any ? 0 : 255);
        at = std::min(text.find('.', at), text.size());
    }
    const std::optional<uint32_t> ip = tarn_ParseIp(text);
    if (!ip) return std::nullopt;
    pattern.ip = *ip & pattern.mask;
    return pattern;
}

void ReadUser(const ParseTokens& line) {
    AdminUser user = {line.Word(0), {}, {}};
    if (!admin_FromHex(line.Word(1), user.salt) || !admin_FromHex(line.Word(2), user.key))
        return line.Report(0, "a user's line needs his name, salt and key");
    g_users.push_back(std::move(user));
}

void ReadPattern(const ParseTokens& line) {
    const std::optional<AddressPattern> pattern = ParsePattern(line.Word(0));
    if (!pattern) return line.Report(0, "not an IPv4 address or pattern");
    g_patterns.push_back(*pattern);
}

struct Section {
    std::string_view head;
    void (*read)(const ParseTokens& line);
};
constexpr Section kSections[] = {{"[USER]", ReadUser}, {"[IP]", ReadPattern}};

// Logging in

bool IsBlocked(uint32_t ip) {
    std::erase_if(g_failures, [now = pl_Ticks()](const Failures& f) { return now - f.last >= kBlockMs; });
    const auto found = std::ranges::find(g_failures, ip, &Failures::ip);
    return found != g_failures.end() && found->count >= kMostFailures;
}

void NoteFailure(Visitor& visitor) {
    const uint32_t ip = visitor.stream.Peer().ip;
    auto found = std::ranges::find(g_failures, ip, &Failures::ip);
    if (found == g_failures.end()) found = g_failures.insert(found, {ip, 0, 0});
    ++found->count;
    found->last = pl_Ticks();
    Log(visitor, "login refused");
    Say(visitor, "NO login");
}

const AdminUser* FindUser(std::string_view name) {
    const auto found = std::ranges::find(g_users, name, &AdminUser::name);
    return found == g_users.end() ? nullptr : &*found;
}

// Always the same for a name that nobody has, so that guessing tells nothing about who there is.
PlSalt SaltOf(std::string_view name) {
    if (const AdminUser* user = FindUser(name)) return user->salt;
    PlSalt salt;
    for (size_t half = 0; half < 2; ++half) {
        const uint64_t hash = pl_KeyedHash({g_salt_key[half], g_salt_key[1 - half]}, AsBytes(name));
        std::memcpy(&salt[half * sizeof hash], &hash, sizeof hash);
    }
    return salt;
}

void OnUser(Visitor& visitor, std::string_view name) {
    visitor.name = name;
    pl_FillRandom(visitor.challenge);
    visitor.challenged = true;
    Say(visitor, "SALT " + admin_ToHex(SaltOf(name)) + ' ' + admin_ToHex(visitor.challenge));
}

void OnLogin(Visitor& visitor, std::string_view login) {
    const AdminUser* user = FindUser(visitor.name);
    const bool challenged = std::exchange(visitor.challenged, false);
    if (!challenged || !user || !admin_IsLoginOf(*user, visitor.challenge, login)) return NoteFailure(visitor);
    visitor.logged_in = true;
    std::erase_if(g_failures, [&](const Failures& f) { return f.ip == visitor.stream.Peer().ip; });
    Log(visitor, "logged in");
    Say(visitor, "OK");
}

// What he can do

bool RunConsoleLine(std::string_view words) {
    g_last_command = pl_Ticks();
    return game_ConsoleInput(words);
}

bool ZeroScores(std::string_view) {
    if (NetGame.IsNetworkHost()) server_ResetPlayerScores();
    return NetGame.IsNetworkHost();
}

struct Command {
    std::string_view word;
    bool (*run)(std::string_view words);
    const char* refusal;
};
constexpr Command kCommands[] = {{"CMD", RunConsoleLine, "NO such console line"},
                                 {"ZEROSCORE", ZeroScores, "NO game is hosted"},
                                 {"NEXTMISSION", server_MissionCycleChooseNext, "NO such mission in the rotation"}};

void OnLine(Visitor& visitor, const std::string& line) {
    std::string rest;
    const std::vector<std::string> words = str_SplitArgs(line);
    if (words.empty()) return;
    for (size_t i = 1; i < words.size(); ++i) rest += (i > 1 ? " " : "") + words[i];

    if (!visitor.logged_in) {
        if (str_EqualNoCase(words[0], "USER")) return OnUser(visitor, rest);
        return str_EqualNoCase(words[0], "LOGIN") ? OnLogin(visitor, rest) : Say(visitor, "NO log in first");
    }
    const auto command =
        std::ranges::find_if(kCommands, [&](const Command& known) { return str_EqualNoCase(known.word, words[0]); });
    if (command == std::end(kCommands)) return Say(visitor, "NO such command");
    Log(visitor, std::string(command->word) + ' ' + rest);
    Say(visitor, command->run(rest) ? "OK" : command->refusal);
}

// The lines

void Receive(Visitor& visitor) {
    std::array<uint8_t, kLongestLine> buffer;
    const size_t room = kLongestLine - std::min(visitor.received.size(), kLongestLine);
    const size_t size = visitor.stream.Receive(std::span(buffer).first(room));
    visitor.received.append(buffer.begin(), buffer.begin() + size);
}

// A console line waits for its second, and so do those behind it.
bool MustWait(const Visitor& visitor) {
    return visitor.logged_in && str_PrefixNoCase(visitor.received, "CMD") &&
           pl_Ticks() - g_last_command < kMsBetweenCommands;
}

void HandleLines(Visitor& visitor) {
    for (size_t end; (end = visitor.received.find('\n')) != std::string::npos && !visitor.leaves;) {
        if (MustWait(visitor)) return;
        std::string line = visitor.received.substr(0, end);
        visitor.received.erase(0, end + 1);
        std::erase_if(line, [](char c) { return static_cast<uint8_t>(c) < ' '; });
        OnLine(visitor, line);
        visitor.leaves = IsBlocked(visitor.stream.Peer().ip);
    }
    if (visitor.received.size() >= kLongestLine) visitor.leaves = true;
}

void Send(Visitor& visitor) { visitor.unsent.erase(0, visitor.stream.Send(AsBytes(visitor.unsent))); }

bool HasGone(const Visitor& visitor) {
    const bool too_slow = !visitor.logged_in && pl_Ticks() - visitor.since > kLoginMs;
    return visitor.leaves || too_slow || visitor.unsent.size() > kMostUnsent;
}

bool IsThisMachine(uint32_t ip) { return ip == kPlLoopback || ip == tarn_ParseIp(GameCfg.mpipaddressstring); }

// Who has not logged in gives way to the next one: somebody of the same address, or else the oldest.
bool HasRoomFor(uint32_t ip) {
    if (g_visitors.size() < kMostConnections) return true;
    const auto is_stranger = [](const Visitor& visitor) { return !visitor.logged_in; };
    auto leaves = std::ranges::find_if(
        g_visitors, [&](const Visitor& visitor) { return is_stranger(visitor) && visitor.stream.Peer().ip == ip; });
    if (leaves == g_visitors.end()) leaves = std::ranges::find_if(g_visitors, is_stranger);
    if (leaves == g_visitors.end()) return false;
    g_visitors.erase(leaves);
    return true;
}

void LetIn(PlStream stream) {
    const uint32_t ip = stream.Peer().ip;
    const bool known = g_patterns.empty()
                           ? IsThisMachine(ip)
                           : std::ranges::any_of(g_patterns, [&](const AddressPattern& p) { return p.Matches(ip); });
    if (known && !IsBlocked(ip) && HasRoomFor(ip))
        g_visitors.push_back({.stream = std::move(stream), .since = pl_Ticks()});
}

// Administrators read what the server's console says, the answers to their commands among it.
void ShowConsole() {
    for (const std::string& text : msg_TakeConsoleTexts()) {
        for (Visitor& visitor : g_visitors) {
            if (visitor.logged_in) Say(visitor, "- " + text);
        }
    }
}

}  // namespace

void admin_LoadConfig(const char* file) {
    g_users.clear();
    g_patterns.clear();
    g_salt_key = {pl_RandomSecret(), pl_RandomSecret()};
    const Section* section = nullptr;
    ParseASCIIStdFile(file, [&](const ParseTokens* line, int) {
        if (!line) return 0;
        const auto head = std::ranges::find_if(kSections, [&](const Section& s) { return line->Is(0, s.head); });
        if (head != std::end(kSections)) {
            section = head;
        } else if (section) {
            section->read(*line);
        } else {
            line->Report(0, "stands before [USER] and [IP]");
        }
        return 0;
    });
}

void admin_Listen(int32_t port) {
    admin_Close();
    const uint32_t ip = tarn_ParseIp(GameCfg.mpipaddressstring).value_or(0);
    const bool usable = !g_users.empty() && port > 0 && port <= UINT16_MAX;
    if (usable) g_listener = PlListener::Open({ip, static_cast<uint16_t>(port)});
    g_log = pl_Open(kLogFile, PlMode::kAppendExclusive);
    // A log that cannot be written at all is nobody's, and makes room for a new one.
    const bool is_anothers = !g_log && pl_Open(kLogFile, PlMode::kAppend);
    if (!is_anothers) pl_EmptyFile(kLogFile);
    const char* outcome = g_listener        ? "listening on port %i"
                          : g_users.empty() ? "no remote administration: \"admin.cfg\" names nobody for port %i"
                                            : "no remote administration: port %i cannot be used";
    const std::string line = text_Format(outcome, {port});
    tarn_AppendLine(kLogFile, tarn_TimeString() + " : " + line);
    if (!g_listener) sys_ReportError("%s", line.c_str());
}

void admin_Close() {
    g_visitors.clear();
    g_failures.clear();
    g_listener = PlListener();
    g_log.Close();
}

void admin_Frame() {
    if (!g_listener) return;
    while (std::optional<PlStream> stream = g_listener.Accept()) LetIn(std::move(*stream));
    for (Visitor& visitor : g_visitors) {
        Receive(visitor);
        HandleLines(visitor);
    }
    ShowConsole();
    for (Visitor& visitor : g_visitors) Send(visitor);
    std::erase_if(g_visitors,
                  [](Visitor& visitor) { return HasGone(visitor) || visitor.stream.State() != PlStreamState::kOpen; });
}
