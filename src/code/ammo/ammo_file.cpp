// code/ammo/ammo_file.cpp
//
// The blocks of "ammo.def" and its effects tables. The keywords of a block are in code/ammo/ammo_keywords.cpp.
#include "code/ammo/ammo_file.h"

#include <algorithm>
#include <optional>

#include "audio/sound_banks.h"
#include "code/ammo/ammodef.h"
#include "code/def_line.h"
#include "core/error_log.h"
#include "effects/particle_system.h"

namespace {

using enum ImpactTag;

// clang-format off
constexpr DefChoice<ImpactTag> kTags[] = {
    {"move", kMove},           {"player", kPlayer},       {"zip", kZip},           {"obj", kObject},
    {"dirt", kDirt},           {"grass", kGrass},         {"snow", kSnow},         {"cement", kCement},
    {"sand", kSand},           {"packeddirt", kPackedDirt}, {"water", kWater},     {"railroad", kRailroad},
    {"mud", kMud},             {"ice", kIce},             {"quicksand", kQuicksand}, {"stone", kStone},
    {"wood", kWood},           {"metal", kMetal},         {"glass", kGlass},       {"cloth", kCloth},
    {"foliage", kFoliage},     {"hmetal", kHeavyMetal},   {"flesh", kFlesh},       {"bodyarmor", kBodyArmor},
    {"uwaterdeep", kUnderwaterDeep}, {"uwatershallow", kUnderwaterShallow}, {"uwatersurface", kUnderwaterSurface},
};
// clang-format on

constexpr int kRowColumns = 4;                 // tag, particle effect, sound, and one that means nothing
constexpr int32_t kFarthestPassingSound = 50;  // metres
constexpr int kStopReading = 1;
constexpr char kUnended[] = "definition missing end";

void ReadRow(AmmoEffects& rows, const ParseTokens& line) {
    if (line.count < kRowColumns) return line.Report(0, "wrong number of columns");
    const std::optional<ImpactTag> tag = def_Choose(kTags, line, 0, "unknown effect tag");
    if (!tag) return;
    AmmoEffect& row = rows[static_cast<size_t>(*tag)];
    if (row.given) return line.Report(0, "redefining the effect");

    row.given = true;
    if (!line.Is(1, "none")) {
        row.particle = static_cast<uint16_t>(ptl_FindEffect(line.Word(1)));
        if (row.particle == 0 && ptl_AreWanted()) line.Report(1, "unknown particle id");
    }
    if (!line.Is(2, "none")) row.sound = sfx_FindSound(line.Word(2));
}

void TakeEffects(AMMODEF& ammo, const AmmoEffects& rows) {
    ammo.effects = rows;
    ammo.flight_effect = rows[static_cast<size_t>(kMove)].particle;
    for (const ImpactTag tag : {kMove, kZip}) {
        const SoundSet* sound = rows[static_cast<size_t>(tag)].sound;
        if (sound) ammo.passing_range = std::min(sndtrig_Range(*sound), kFarthestPassingSound) * kFixOne;
    }
}

// Reads one file.
class AmmoReader {
public:
    explicit AmmoReader(std::span<AMMODEF> room) : room_(room) {}

    size_t Count() const { return count_; }

    int ReadLine(const ParseTokens* plain_line) {
        if (!plain_line) return EndFile();
        const std::string_view name = ammo_ ? ammo_->name.view() : "";
        const ParseTokens line = def_InBlock(*plain_line, rows_ ? "effects_table" : name);
        if (ammo_ && line.Is(0, "ammo")) {
            line.Report(1, kUnended);
            CloseDefinition();
            return kStopReading;
        }
        Interpret(line);
        return 0;
    }

private:
    int EndFile() {
        if (ammo_) {
            unended_.Report();
            CloseDefinition();
        }
        return 0;
    }

    void Interpret(const ParseTokens& line) {
        if (line.Is(0, "debug")) {
            verbose_ = true;
        } else if (line.Is(0, "ammo")) {
            OpenDefinition(line);
        } else if (!ammo_) {
            if (!out_of_room_) line.Report(0, "outside of any \"ammo\" block");
        } else if (line.Is(0, "end")) {
            CloseInnermost(line);
        } else if (rows_) {
            ReadRow(*rows_, line);
        } else if (line.Is(0, "effects_table")) {
            rows_ = AmmoEffects{};
        } else {
            ammo_ParseKeyword(*ammo_, line);
        }
    }

    void OpenDefinition(const ParseTokens& line) {
        out_of_room_ = count_ == room_.size();
        if (out_of_room_) {
            sys_ErrLog("Used up ammo def slots");
            return line.Report(1, "no more space, increase alloc");
        }
        ammo_ = &room_[count_++];
        *ammo_ = {};
        def_Text(ammo_->name, line);
        has_effects_ = false;
        unended_.Expect(def_InBlock(line, ammo_->name), kUnended);
    }

    void CloseInnermost(const ParseTokens& line) {
        if (verbose_) {
            sys_ErrLog(line.Describe(0, rows_ ? "fx table loaded" : "loaded"));
        }
        if (!rows_) return CloseDefinition();
        if (!has_effects_) TakeEffects(*ammo_, *rows_);
        has_effects_ = true;
        rows_.reset();
    }

    void CloseDefinition() {
        if (ammo_->velocity == kAmmoUnset) ammo_->velocity = room_.front().velocity;
        if (ammo_->max_age == kAmmoUnset) ammo_->max_age = room_.front().max_age;
        ammo_ = nullptr;
    }

    std::span<AMMODEF> room_;
    size_t count_ = 0;
    bool out_of_room_ = false;
    bool verbose_ = false;  // logs every definition

    AMMODEF* ammo_ = nullptr;  // of the open definition
    DeferredReport unended_;
    bool has_effects_ = false;         // only its first table counts
    std::optional<AmmoEffects> rows_;  // of the open effects table
};

}  // namespace

size_t ammo_CountDefinitions(const char* file) {
    size_t count = 0;
    const auto count_line = [&](const ParseTokens* line, int) {
        if (line && line->Is(0, "ammo")) ++count;
        return 0;
    };
    ParseASCIIFile(file, count_line, kTextSeed);
    return count;
}

AmmoFileResult ammo_ReadFile(const char* file, std::span<AMMODEF> room) {
    AmmoReader reader(room);
    const auto read_line = [&](const ParseTokens* line, int) { return reader.ReadLine(line); };
    const bool complete = ParseASCIIFile(file, read_line, kTextSeed) == 0;
    return {reader.Count(), complete};
}
