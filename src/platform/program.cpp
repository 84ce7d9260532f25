// platform/program.cpp
#include "platform/program.h"

#include <fcntl.h>
#include <spawn.h>
#include <strings.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <clocale>
#include <csignal>
#include <vector>

#include "platform/code_page.h"
#include "platform/crash.h"
#include "platform/dialogs/box.h"

namespace {

// What would end a token, or the whole line, outside quotes.
bool NeedsQuotes(std::string_view word) {
    return word.find_first_of(" \t,;") != word.npos || word.find("//") != word.npos;
}

// Whatever is opened first would get the number of a standard stream that the caller has closed, and be sent the
// messages that go there.
void OpenMissingStreams() {
    for (int stream = STDIN_FILENO; stream <= STDERR_FILENO; ++stream) {
        if (fcntl(stream, F_GETFD) < 0) open("/dev/null", O_RDWR);  // takes the lowest number that is free
    }
}

// The terminal is gone, or the line to the server's machine. The window layer takes SIGTERM for a click on "close".
void EndAsIfAsked(int) { std::raise(SIGTERM); }

bool IsWebAddress(const std::string& address) {
    const auto begins = [&](std::string_view scheme) {
        return address.size() > scheme.size() && strncasecmp(address.c_str(), scheme.data(), scheme.size()) == 0;
    };
    const bool printable = std::ranges::all_of(address, [](unsigned char c) { return c >= ' ' && c != 0x7F; });
    return printable && (begins("http://") || begins("https://"));
}

}  // namespace

int pl_Main(int argc, char** argv, int (*game)(std::string_view command_line)) {
    OpenMissingStreams();
    const PlFaultStack fault_stack;
    pl_SetAttended(true);
    if (argc == 4 && std::string_view(argv[1]) == kShowBoxOption) {
        pl_Box({.caption = argv[2], .text = argv[3], .kind = PlBoxKind::kError});
        return 0;
    }
    std::signal(SIGPIPE, SIG_IGN);  // a closed pipe or socket is an error for the writer, not the end of the game
    if (std::signal(SIGHUP, EndAsIfAsked) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);  // "nohup"

    // The line's length is limited, and the program's folder would only use it up.
    std::vector<const char*> words = {"galesworn"};
    if (argc > 1) words.insert(words.end(), argv + 1, argv + argc);
    return game(pl_JoinCommandLine(words));
}

std::string pl_JoinCommandLine(std::span<const char* const> words) {
    std::string line;
    for (const char* const typed : words) {
        std::string word = pl_NameFromUtf8(typed);
        std::erase(word, '"');
        if (!line.empty()) line += ' ';
        line += NeedsQuotes(word) ? '"' + word + '"' : word;
    }
    return line;
}

std::string pl_ProgramPath() {
    char path[PATH_MAX];
    const ssize_t length = readlink(kOwnProgram, path, sizeof path);
    return length > 0 ? std::string(path, static_cast<size_t>(length)) : std::string();
}

void pl_UseUserLocale() {
    std::setlocale(LC_ALL, "");
    std::setlocale(LC_NUMERIC, "C");
}

bool pl_OpenWebAddress(const std::string& address) {
    const char* const words[] = {"xdg-open", address.c_str(), nullptr};
    return IsWebAddress(address) &&
           posix_spawnp(nullptr, words[0], nullptr, nullptr, const_cast<char**>(words), environ) == 0;
}

bool pl_StartProgram(const std::string& path, std::span<const char* const> words, const std::string& output_file) {
    std::vector<const char*> arguments = {path.c_str()};
    arguments.insert(arguments.end(), words.begin(), words.end());
    arguments.push_back(nullptr);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, output_file.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
    const int result =
        posix_spawn(nullptr, path.c_str(), &files, nullptr, const_cast<char**>(arguments.data()), environ);
    posix_spawn_file_actions_destroy(&files);
    return result == 0;
}

int pl_ProcessNumber() { return getpid(); }
