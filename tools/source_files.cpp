// tools/source_files.cpp
#include "tools/source_files.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "tools/archive_writer.h"
#include "tools/likeness.h"
#include "tools/string_table_writer.h"

namespace {

namespace fs = std::filesystem;

// A folder that is named like a file stands for that file.
bool IsFileInPieces(const fs::path& path) { return fs::is_directory(path) && path.has_extension(); }

std::vector<fs::path> FilesUnder(const fs::path& folder) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    for (fs::recursive_directory_iterator entry(folder), end; entry != end; ++entry) {
        if (entry->path().filename().string().starts_with('.')) continue;
        if (IsFileInPieces(*entry)) entry.disable_recursion_pending();
        if (IsFileInPieces(*entry) || entry->is_regular_file()) files.push_back(*entry);
    }
    std::ranges::sort(files);
    return files;
}

// Of the sources in whose folder "packed" the piece lies.
fs::path PastedFolder(fs::path piece) {
    while (piece.filename() != "packed" && piece.has_relative_path()) piece = piece.parent_path();
    return piece.parent_path() / "pasted";
}

Bytes WithPasted(const fs::path& piece) {
    constexpr std::string_view kWord = "paste ";
    ByteWriter out;
    std::ifstream in(piece);
    for (std::string line; std::getline(in, line);) {
        const std::string_view words =
            std::string_view(line).substr(std::min(line.find_first_not_of(' '), line.size()));
        if (words.starts_with(kWord)) {
            out.Append(ReadWholeFile(PastedFolder(piece) / words.substr(kWord.size())));
        } else {
            out.Text(line + '\n');
        }
    }
    return out.bytes;
}

Bytes ReadSource(const fs::path& source) {
    if (!IsFileInPieces(source)) return ReadWholeFile(source);
    Bytes joined;
    for (const fs::path& piece : FilesUnder(source)) {
        const Bytes bytes = WithPasted(piece);
        joined.insert(joined.end(), bytes.begin(), bytes.end());
    }
    return joined;
}

Bytes Convert(const fs::path& source) {
    const Bytes bytes = ReadSource(source);
    const std::string_view text = AsText(bytes);
    const fs::path extension = source.extension();
    if (extension == ".strings") return EncodeStringTable(text);
    if (extension == ".def" && IsFileInPieces(source)) return WithCrLf(WithLikenessesWrittenOut(text));
    if (extension == ".fx" || extension == ".fxh") return EncodeScrambledText(WithCrLf(text));
    return text.find('\0') == std::string_view::npos ? WithCrLf(text) : bytes;
}

void Add(std::map<std::string, Bytes>& files, fs::path name, const fs::path& source) try {
    if (name.extension() == ".strings") name.replace_extension(".bin");
    if (!files.emplace(name, Convert(source)).second)
        throw std::runtime_error("the game has " + name.string() + " already");
} catch (const std::runtime_error& error) {
    throw std::runtime_error(source.string() + ": " + error.what());
}

// An expansion's texts and its version lie beside its archive.
void AddExpansion(GameFiles& game, const fs::path& folder) {
    const fs::path name = folder.filename();
    for (const fs::path& source : FilesUnder(folder)) {
        const bool loose = source.stem() == name || source.filename() == "version.txt";
        loose ? Add(game.loose, "expansion" / name / source.filename(), source)
              : Add(game.expansions[name], source.filename(), source);
    }
}

}  // namespace

void AddSourceFiles(GameFiles& game) {
    const fs::path packed = fs::path(game.source_folder) / "packed";
    const fs::path loose = fs::path(game.source_folder) / "loose";
    const fs::path settings = fs::path(game.source_folder) / "settings";
    for (const fs::path& source : FilesUnder(packed)) Add(game.packed, source.filename(), source);
    for (const fs::path& source : FilesUnder(loose)) Add(game.loose, source.lexically_relative(loose), source);
    for (const fs::path& source : FilesUnder(settings)) Add(game.settings, source.filename(), source);

    const fs::path expansions = fs::path(game.source_folder) / "expansions";
    if (!fs::exists(expansions)) return;
    for (const auto& folder : fs::directory_iterator(expansions)) AddExpansion(game, folder.path());
}
