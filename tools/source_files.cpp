// tools/source_files.cpp
#include "tools/source_files.h"

#include <algorithm>
#include <filesystem>
#include <set>
#include <sstream>
#include <stdexcept>

#include "core/text/strings.h"
#include "tools/archive_writer.h"
#include "tools/foreign_files.h"
#include "tools/likeness.h"
#include "tools/string_table_writer.h"
#include "tools/text_source.h"

namespace {

namespace fs = std::filesystem;

// What other steps of the builder turn into something else.
const std::set<std::string> kRecipes = {".mission", ".scenery", ".sounds", ".pages"};

std::string InSmallLetters(std::string name) {
    std::ranges::transform(name, name.begin(), str_LowerChar);
    return name;
}

// Other systems save "GLASS.FX".
std::string ExtensionOf(const fs::path& path) { return InSmallLetters(path.extension()); }

// In an archive the game finds a file in any letter case. The builder's next steps know the small letters only.
fs::path PackedName(const fs::path& source) { return InSmallLetters(source.filename()); }

// A folder that is named like a file stands for that file.
bool IsFileInPieces(const fs::path& path) { return fs::is_directory(path) && path.has_extension(); }

// What editors and merges leave beside a file.
bool IsLeftover(const fs::path& path) {
    const std::string name = path.filename();
    return name.starts_with('.') || name.starts_with('#') || name.ends_with('~') || name.ends_with(".orig") ||
           name.ends_with(".rej") || name.ends_with(".bak");
}

std::vector<fs::path> FilesUnder(const fs::path& folder) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    for (fs::recursive_directory_iterator entry(folder), end; entry != end; ++entry) {
        const bool leftover = IsLeftover(*entry), in_pieces = IsFileInPieces(*entry);
        if (leftover || in_pieces) entry.disable_recursion_pending();
        if (!leftover && (in_pieces || entry->is_regular_file())) files.push_back(*entry);
    }
    std::ranges::sort(files);
    return files;
}

std::string WithPasted(const fs::path& piece, const fs::path& pasted) {
    std::string text;
    std::istringstream in(ReadPlainText(piece));
    for (std::string line; std::getline(in, line);) {
        std::istringstream words(line);
        std::string keyword, name;
        text += words >> keyword >> name && keyword == "paste" ? ReadPlainText(pasted / name) : line + '\n';
    }
    return text;
}

Bytes Convert(const fs::path& source, const Bytes& bytes) {
    const std::string extension = ExtensionOf(source);
    if (AsText(bytes).find('\0') != std::string_view::npos) return FittedToGame(extension, bytes);
    const std::string text = PlainText(AsText(bytes));
    if (extension == ".strings") return EncodeStringTable(text);
    if (extension == ".def" && IsFileInPieces(source)) return WithCrLf(WithLikenessesWrittenOut(text));
    if (extension == ".fx" || extension == ".fxh") return EncodeScrambledText(WithCrLf(text));
    return WithCrLf(text);
}

class Sources {
public:
    explicit Sources(const fs::path& folder) : pasted_(folder / "pasted") {
        for (const fs::path& source : FilesUnder(folder / "packed")) {
            if (IsFileInPieces(source)) in_pieces_[PackedName(source)] = source;
        }
    }

    void Add(std::map<std::string, Bytes>& files, fs::path name, const fs::path& source) const try {
        if (ExtensionOf(name) == ".strings") name.replace_extension(".bin");
        if (!files.emplace(name, Convert(source, Read(source))).second)
            throw std::runtime_error("the game has " + name.string() + " already");
    } catch (const std::runtime_error& error) {
        throw std::runtime_error(source.string() + ": " + error.what());
    }

    void AddExpansion(GameFiles& game, const fs::path& folder) const {
        const fs::path name = folder.filename();
        std::map<std::string, Bytes>& archive = game.expansions[name];  // one of texts alone needs it too
        for (const fs::path& source : FilesUnder(folder)) {
            const fs::path file = source.filename();
            if (kRecipes.contains(ExtensionOf(file))) continue;
            LiesBesideTheArchive(file, name) ? Add(game.loose, "expansion" / name / file, source)
                                             : Add(archive, PackedName(source), source);
        }
    }

private:
    // Whatever a piece is called, "_base.def" comes before it: the first definitions of some files have a meaning.
    struct PieceOrder {
        bool operator()(const fs::path& a, const fs::path& b) const {
            const bool a_first = a.native().starts_with('_'), b_first = b.native().starts_with('_');
            return a_first == b_first ? a < b : a_first;
        }
    };

    Bytes Read(const fs::path& source) const {
        if (!IsFileInPieces(source)) return ReadWholeFile(source);
        std::map<fs::path, fs::path, PieceOrder> pieces;  // by their names
        const auto add = [&](const fs::path& folder) {
            for (const fs::path& piece : FilesUnder(folder)) pieces.emplace(piece.lexically_relative(folder), piece);
        };
        add(source);
        const auto of_game = in_pieces_.find(PackedName(source));
        if (of_game != in_pieces_.end()) add(of_game->second);

        ByteWriter joined;
        for (const auto& [name, piece] : pieces) joined.Text(WithPasted(piece, pasted_));
        return std::move(joined.bytes);
    }

    // The expansion's own texts, its version, its music and its films.
    static bool LiesBesideTheArchive(const fs::path& file, const fs::path& name) {
        const std::string extension = ExtensionOf(file);
        const bool has_texts = extension == ".strings" || extension == ".bin";
        return (file.stem() == name && has_texts) || file == "version.txt" || extension == ".sbf" ||
               extension == ".bik";
    }

    fs::path pasted_;
    std::map<fs::path, fs::path> in_pieces_;  // the game's files that are folders
};

}  // namespace

void AddSourceFiles(GameFiles& game) {
    const fs::path packed = fs::path(game.source_folder) / "packed";
    const fs::path loose = fs::path(game.source_folder) / "loose";
    const fs::path settings = fs::path(game.source_folder) / "settings";
    const Sources sources(game.source_folder);
    for (const fs::path& source : FilesUnder(packed)) sources.Add(game.packed, PackedName(source), source);
    for (const fs::path& source : FilesUnder(loose)) sources.Add(game.loose, source.lexically_relative(loose), source);
    for (const fs::path& source : FilesUnder(settings)) sources.Add(game.settings, source.filename(), source);

    const fs::path expansions = fs::path(game.source_folder) / "expansions";
    if (!fs::exists(expansions)) return;
    for (const auto& entry : fs::directory_iterator(expansions))
        if (entry.is_directory() && !IsLeftover(entry)) sources.AddExpansion(game, entry.path());
}

std::vector<fs::path> SourcesIn(const GameFiles& game, const fs::path& folder, std::string_view extension) {
    std::vector<fs::path> files = FilesUnder(fs::path(game.source_folder) / folder);
    std::erase_if(files, [=](const fs::path& file) { return ExtensionOf(file) != extension; });
    return files;
}
