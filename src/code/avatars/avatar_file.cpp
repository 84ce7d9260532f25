// code/avatars/avatar_file.cpp
#include "code/avatars/avatar_file.h"

#include <algorithm>
#include <utility>

#include "code/def_line.h"
#include "platform/dialogs/box.h"

namespace {

constexpr size_t kMaxParts = 512;
constexpr size_t kMaxCombos = 128;
constexpr int kStoppedAtLimit = 3;

enum class PartKind { kHead, kBody, kArms };

struct ComboPart {
    FixedText<32> name;
    PartKind kind;
    ComboPiece piece;
    uint8_t voice;
    Sex sex;
};

using Part = ComboPart&;
using Line = const ParseTokens&;

constexpr DefChoice<PartKind> kPartKinds[] = {
    {"head", PartKind::kHead}, {"body", PartKind::kBody}, {"arms", PartKind::kArms}};
constexpr DefChoice<Alignment> kAlignments[] = {{"good", Alignment::kGood}, {"evil", Alignment::kEvil}};

void ReadModelName(Part part, CamoKind camo, Line line) {
    def_Text(part.piece.model_names[static_cast<size_t>(camo)], line);
}

// clang-format off
constexpr DefKey<ComboPart> kPartKeys[] = {
    {"name",      [](Part p, Line l) { def_Text(p.piece.display_name, l); }},
    {"graphic",   [](Part p, Line l) { ReadModelName(p, CamoKind::kDesert, l); }},
    {"graphic_d", [](Part p, Line l) { ReadModelName(p, CamoKind::kDesert, l); }},
    {"graphic_j", [](Part p, Line l) { ReadModelName(p, CamoKind::kJungle, l); }},
    {"graphic_s", [](Part p, Line l) { ReadModelName(p, CamoKind::kArctic, l); }},
    {"camo",      [](Part p, Line l) { for (int i = 0; i < 3; ++i) p.piece.camo[i] = def_Int(l, 1 + i); }},
    {"voice",     [](Part p, Line l) { p.voice = def_Int(l, 1); }},
    {"sex",       [](Part p, Line l) { p.sex = l.Is(1, "F") ? Sex::kFemale : Sex::kMale; }},
};
// clang-format on

// The number of a nationality or division may have a letter in front: "N07". Nothing when it is out of range.
std::optional<int> ReadNumber(Line line, int count) {
    std::string_view word = line.Word(1);
    if (!word.empty() && static_cast<uint8_t>(word.front()) > '9') word.remove_prefix(1);
    const int number = parse_Int(word);
    if (number >= 0 && number < count) return number;
    line.Report(1, "must be from 0 to " + std::to_string(count - 1));
    return std::nullopt;
}

// Names a nationality or division, which is what defines it.
bool Define(FixedText<32>& name, Line line) {
    if (!name.empty()) {
        line.Report(1, "already defined");
        return false;
    }
    def_Text(name, line, 2);
    if (name.empty()) line.Report(1, "needs a name");
    return !name.empty();
}

class AvatarReader {
public:
    explicit AvatarReader(AvatarDefs& defs) : defs_(defs) {}

    int ReadLine(const ParseTokens* line) {
        if (!line) {
            if (!open_.empty()) unclosed_.Report();
        } else if (line->Word(0)[0] == '{') {
            OpenBlock(*line);
        } else if (line->Word(0)[0] == '}') {
            CloseBlock(*line);
        } else if (parts_.size() == kMaxParts) {
            line->Report(0, "too many parts; the rest of the file is not read");
            pl_Box({.caption = "Game Error", .text = "ComboObj Parse Error", .kind = PlBoxKind::kError});
            return kStoppedAtLimit;
        } else {
            next_ = ReadStatement(*line);
        }
        return 0;
    }

private:
    enum class Block { kSkipped, kPart, kNationality, kDivision };

    void OpenBlock(Line line) {
        if (open_.empty()) unclosed_.Expect(line, "is never closed");
        open_.push_back(std::exchange(next_, Block::kSkipped));
    }

    void CloseBlock(Line line) {
        next_ = Block::kSkipped;
        if (open_.empty()) return line.Report(0, "closes nothing");
        open_.pop_back();
    }

    // This and the next few answer what kind of block may follow the line.
    Block ReadStatement(Line line) {
        if (open_.empty()) {
            if (line.Is(0, "define")) return DefinePart(line);
            if (line.Is(0, "nationality")) return DefineNationality(line);
        } else if (open_.back() == Block::kNationality && line.Is(0, "division")) {
            return DefineDivision(line);
        } else if (ReadSetting(open_.back(), line)) {
            return Block::kSkipped;
        }
        line.Report(0, "unknown keyword");
        return Block::kSkipped;
    }

    Block DefinePart(Line line) {
        const auto kind = def_Choose(kPartKinds, line, 1, "not head, body or arms");
        if (!kind) return Block::kSkipped;
        parts_.push_back({.kind = *kind});
        def_Text(parts_.back().name, line, 2);
        return Block::kPart;
    }

    Block DefineNationality(Line line) {
        const auto number = ReadNumber(line, kMaxNationalities);
        if (!number || !Define(defs_.nationalities[*number].name, line)) return Block::kSkipped;
        nationality_ = *number;
        return Block::kNationality;
    }

    Block DefineDivision(Line line) {
        const auto number = ReadNumber(line, kMaxDivisions);
        if (!number || !Define(Nationality().divisions[*number], line)) return Block::kSkipped;
        division_ = *number;
        return Block::kDivision;
    }

    // False for a keyword that does not belong into the block.
    bool ReadSetting(Block block, Line line) {
        if (block == Block::kPart) return def_ReadKey(kPartKeys, parts_.back(), line);
        if (block == Block::kNationality && line.Is(0, "alignment")) {
            if (const auto side = def_Choose(kAlignments, line, 1, "not good or evil")) Nationality().alignment = *side;
            return true;
        }
        if (block == Block::kDivision && line.Is(0, "combo")) {
            AddCombo(line);
            return true;
        }
        return block == Block::kSkipped;
    }

    void AddCombo(Line line) {
        const ComboPart* head = FindPart(PartKind::kHead, line, 2);
        const ComboPart* body = FindPart(PartKind::kBody, line, 3);
        const ComboPart* arms = line.Has(4) ? FindPart(PartKind::kArms, line, 4) : nullptr;
        if (!head || !body) return;
        if (defs_.combos.size() == kMaxCombos) return line.Report(1, "more than 128 combos");

        defs_.combos.push_back({
            .nationality = nationality_,
            .division = division_,
            .number = def_Int(line, 1),
            .head = head->piece,
            .body = body->piece,
            .arms = arms ? arms->piece : ComboPiece{},
            .alignment = Nationality().alignment,
            .sex = head->sex,
            .voice = head->voice,
        });
        if (!combo_HasCode(defs_.combos.back())) line.Report(1, "nobody can choose a combo outside 0 to 63");
    }

    // A later part takes the place of an earlier one of its name.
    const ComboPart* FindPart(PartKind kind, Line line, int index) const {
        const auto found = std::find_if(parts_.rbegin(), parts_.rend(), [&](const ComboPart& part) {
            return part.kind == kind && line.Has(index) && line.Is(index, part.name);
        });
        if (found != parts_.rend()) return &*found;
        line.Report(index, std::string("no such ").append(kPartKinds[static_cast<size_t>(kind)].word));
        return nullptr;
    }

    ComboNationality& Nationality() { return defs_.nationalities[nationality_]; }

    AvatarDefs& defs_;
    std::vector<ComboPart> parts_;
    std::vector<Block> open_;       // the innermost last
    Block next_ = Block::kSkipped;  // what a "{" would open now
    int nationality_ = 0;
    int division_ = 0;
    DeferredReport unclosed_;
};

}  // namespace

bool combo_ReadFile(const char* file, AvatarDefs& defs) {
    AvatarReader reader(defs);
    return ParseASCIIFile(
               file, [&](const ParseTokens* line, int) { return reader.ReadLine(line); }, kTextSeed) == 0;
}
