// tools/admin/main.cpp
//
// The administrator's end of a server's remote administration: docs/server.md.
//
//     server_admin user NAME          asks for a password and prints the user's line for "admin.cfg"
//     server_admin ADDRESS PORT NAME  logs in, passes on what is typed or piped in, and prints the answers
#include <poll.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "core/text/strings.h"
#include "platform/code_page.h"
#include "platform/sockets.h"
#include "platform/time.h"
#include "tarn/admin_login.h"
#include "tarn/tarn_system.h"

namespace {

constexpr uint32_t kPatienceMs = 10'000;
constexpr uint32_t kLastWordsMs = 1500;  // for what a command says after its "OK"

int Fail(const char* message) {
    std::fprintf(stderr, "server_admin: %s\n", message);
    return 1;
}

// From the terminal, unseen.
std::string AskPassword() {
    std::setvbuf(stdin, nullptr, _IONBF, 0);  // without a terminal it is the first line of the input; the rest follows
    const char* password = getpass("Password: ");
    return password ? password : "";
}

int MakeUser(const char* name) {
    if (str_SplitArgs(name).size() != 1 || std::string_view(name).find_first_of(" ,;/\"[") != std::string_view::npos)
        return Fail("a name is one word, without , ; / \" or [");
    const std::string password = AskPassword();
    if (password.empty()) return Fail("no password");
    const std::optional<AdminUser> user = admin_MakeUser(name, password);
    if (!user) return Fail("not enough memory");
    std::printf("%s %s %s\n", name, admin_ToHex(user->salt).c_str(), admin_ToHex(user->key).c_str());
    return 0;
}

class Server {
public:
    explicit Server(PlAddress address) : stream_(PlStream::Connect(address)) {}

    // False when nobody listens there.
    bool WaitUntilOpen() {
        const uint32_t start = pl_Ticks();
        while (stream_.State() == PlStreamState::kConnecting && pl_Ticks() - start < kPatienceMs) pl_Sleep(5);
        return stream_.State() == PlStreamState::kOpen;
    }

    bool IsOpen() { return stream_.State() == PlStreamState::kOpen || stream_.State() == PlStreamState::kConnecting; }

    void Say(std::string line) {
        line += '\n';
        for (ByteSpan left = AsBytes(line); !left.empty() && IsOpen(); pl_Sleep(left.empty() ? 0 : 5))
            left = left.subspan(stream_.Send(left));
    }

    // The next line, if it has come.
    std::optional<std::string> Hear() {
        std::array<uint8_t, 4096> buffer;
        const size_t size = stream_.Receive(buffer);
        received_.append(buffer.begin(), buffer.begin() + size);
        const size_t end = received_.find('\n');
        if (end == std::string::npos) return std::nullopt;
        std::string line = received_.substr(0, end);
        received_.erase(0, end + 1);
        return line;
    }

    std::string WaitForLine() {
        const uint32_t start = pl_Ticks();
        while (IsOpen() && pl_Ticks() - start < kPatienceMs) {
            if (const auto line = Hear()) return *line;
            pl_Sleep(5);
        }
        return Hear().value_or("");
    }

private:
    PlStream stream_;
    std::string received_;
};

bool LogIn(Server& server, const std::string& name, const std::string& password) {
    server.Say("USER " + name);
    const std::vector<std::string> answer = str_SplitArgs(server.WaitForLine());
    if (answer.size() != 3 || answer[0] != "SALT") return false;
    const std::optional<std::string> login = admin_MakeLogin(name, password, answer[1], answer[2]);
    if (!login) return false;
    server.Say("LOGIN " + *login);
    return server.WaitForLine() == "OK";
}

// Until the input has ended and all of it was answered.
void PassLinesOn(Server& server) {
    std::string typed;
    int unanswered = 0;
    bool ended = false;
    for (uint32_t last = pl_Ticks();
         server.IsOpen() && !(ended && unanswered <= 0 && pl_Ticks() - last > kLastWordsMs);) {
        pollfd input = {STDIN_FILENO, POLLIN, 0};
        char buffer[512];
        if (ended) {
            pl_Sleep(20);
        } else if (poll(&input, 1, 20) > 0) {
            const ssize_t size = read(STDIN_FILENO, buffer, sizeof buffer);
            ended = size <= 0;
            if (size > 0) typed.append(buffer, size);
        }
        for (size_t end; (end = typed.find('\n')) != std::string::npos; typed.erase(0, end + 1)) {
            if (str_SplitArgs(typed.substr(0, end)).empty()) continue;
            server.Say(pl_FromUtf8(typed.substr(0, end)));
            ++unanswered;
        }
        while (const auto line = server.Hear()) {
            std::puts(pl_ToUtf8(*line).c_str());
            std::fflush(stdout);
            unanswered -= !line->starts_with("- ");
            last = pl_Ticks();
        }
    }
}

}  // namespace

int main(int count, char** words) {
    if (count == 3 && std::string_view(words[1]) == "user") return MakeUser(words[2]);
    if (count != 4) return Fail("use it as \"user NAME\" or \"ADDRESS PORT NAME\"");
    const uint32_t ip = tarn_ResolveHost(words[1], true);
    const int port = std::atoi(words[2]);
    if (ip == 0 || port < 1 || port > 65535) return Fail("no such address or port");

    const std::string password = AskPassword();
    Server server({ip, static_cast<uint16_t>(port)});
    if (!server.WaitUntilOpen())
        return Fail("nobody answers there: is the server running, and is that its remote_admin_port?");
    if (!LogIn(server, words[3], password)) return Fail("the server does not let you in");
    std::puts("Logged in.");
    std::fflush(stdout);
    PassLinesOn(server);
    return server.IsOpen() ? 0 : Fail("the line to the server has ended");
}
