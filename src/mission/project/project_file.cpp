// mission/project/project_file.cpp
#include "mission/project/project_file.h"

#include <zlib.h>

#include "core/byte_reader.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "mission/project/project.h"

namespace {

// Where the second version of the compressed file has them.
constexpr size_t kNameAt = 12, kDesignerAt = 267, kStreamAt = 524, kNameBytes = 32;

constexpr uint32_t kBestCompression = 1032;  // that a stream can have

constexpr std::pair<std::string_view, MissionFlag> kGameTypeWords[] = {
    {"COOP", MissionFlag::kCoop},
    {"DM", MissionFlag::kDeathmatch},
    {"TDM", MissionFlag::kTeamDeathmatch},
    {"KOTH", MissionFlag::kKingOfTheHill},
    {"TKOTH", MissionFlag::kTeamKingOfTheHill},
    {"FB", MissionFlag::kFlagball},
    {"CTF", MissionFlag::kCaptureTheFlag},
    {"SD", MissionFlag::kSearchAndDestroy},
    {"AD", MissionFlag::kAttackAndDefend},
    {"AAS", MissionFlag::kAdvanceAndSecure},
    {"CAC", MissionFlag::kConquerAndControl},
};

struct Compressed {
    MissionHeader header = {};
    uint32_t size = 0;  // of the document
    ByteSpan stream;
};

bool IsCompressed(std::string_view file) { return str_SuffixNoCase(file, ".npz").has_value(); }

MemBytes Load(std::string_view file, bool loose) { return loose ? file_LoadPlain(file) : file_Load(file); }

std::optional<Compressed> ReadCompressed(ByteReader in) {
    Compressed file;
    const std::string_view magic = in.Text(4);
    file.size = in.U32();
    file.header.flags = FlagSet<MissionFlag>::FromBits(in.U32());
    if (magic == "1ZPN") {
        for (const auto& [text, at] :
             {std::pair(&file.header.name, kNameAt), std::pair(&file.header.designer, kDesignerAt)}) {
            in.Seek(at);
            *text = in.Text(kNameBytes);
        }
        in.Seek(kStreamAt);
    }
    file.stream = in.Take(in.Left());
    return in.Ok() && (magic == "0ZPN" || magic == "1ZPN") ? std::optional(file) : std::nullopt;
}

MemBytes Expand(const Compressed& file) {
    if (file.size / kBestCompression > file.stream.size()) return {};
    MemBytes document = mem_AllocBytes(file.size, "Project");
    uLongf size = document.size();
    if (!document || uncompress(document.data(), &size, file.stream.data(), file.stream.size()) != Z_OK) return {};
    document.Truncate(size);
    return document;
}

// What stands between the tag and the next one.
std::string_view TextAfter(std::string_view document, std::string_view tag) {
    const size_t at = document.find(tag);
    if (at == document.npos) return "";
    document.remove_prefix(at + tag.size());
    return document.substr(0, document.find('<'));
}

}  // namespace

MemBytes npz_LoadDocument(std::string_view file, bool loose) {
    MemBytes bytes = Load(file, loose);
    if (!IsCompressed(file)) return bytes;
    const std::optional<Compressed> compressed = ReadCompressed(ByteReader(bytes));
    return compressed ? Expand(*compressed) : MemBytes();
}

FlagSet<MissionFlag> npz_GameTypeFlag(std::string_view text) {
    const std::vector<std::string> words = str_SplitArgs(text);
    for (const auto& [word, flag] : kGameTypeWords) {
        if (!words.empty() && str_EqualNoCase(word, words.front())) return flag;
    }
    return {};
}

std::optional<MissionHeader> npz_ReadHeader(std::string_view file, bool loose) {
    const MemBytes bytes = Load(file, loose);
    if (!bytes) return std::nullopt;
    if (IsCompressed(file)) {
        const std::optional<Compressed> compressed = ReadCompressed(ByteReader(bytes));
        return compressed ? std::optional(compressed->header) : std::nullopt;
    }
    MissionHeader header = {.flags = npz_GameTypeFlag(TextAfter(AsText(bytes), "<MAP_TYPE>"))};
    header.name = TextAfter(AsText(bytes), "<MISSION_NAME>");
    header.designer = TextAfter(AsText(bytes), "<DESIGNER_NAME>");
    return header;
}
