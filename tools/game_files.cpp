// tools/game_files.cpp
#include "tools/game_files.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "platform/code_page.h"

Bytes WithCrLf(std::string_view text) {
    Bytes bytes;
    for (const char c : pl_FromUtf8(text)) {
        // The check looks at the last byte written, so a lone LF gains a CR and an existing CR LF
        // is not doubled: "a\nb\r\n" comes out as a, CR LF, b, CR LF.
        if (c == '\n' && (bytes.empty() || bytes.back() != '\r')) bytes.push_back('\r');
        bytes.push_back(c);
    }
    return bytes;
}

Bytes ReadWholeFile(const std::string& path) {
    std::ifstream in(path, std::ios::binary);
    // With a file that cannot be opened, the size is not asked for, and the read below fails with
    // this function's own message.
    Bytes bytes(in ? std::filesystem::file_size(path) : 0);
    if (!in.read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes)))
        throw std::runtime_error("cannot read " + path);
    return bytes;
}

void WriteWholeFile(const std::string& path, ByteSpan bytes) {
    std::filesystem::create_directories(std::filesystem::absolute(path).parent_path());
    // A program that has the old file open goes on reading that.
    const std::string fresh = path + ".new";
    std::ofstream out(fresh, std::ios::binary);
    out << AsText(bytes);
    // This comes before the rename, so a failed write leaves the old file as it was.
    if (!out.flush()) throw std::runtime_error("cannot write " + fresh);
    out.close();
    std::filesystem::rename(fresh, path);
}
