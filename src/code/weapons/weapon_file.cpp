// code/weapons/weapon_file.cpp
//
// The blocks of "weapon.def". The keywords of a weapon are in code/weapons/weapon_keywords.cpp, those of an action in
// code/actions/item_action.cpp.
#include "code/weapons/weapon_file.h"

#include "code/ammo/ammo_class.h"
#include "code/def_line.h"
#include "core/error_log.h"
#include "core/text/text.h"

namespace {

constexpr size_t kLongestName = 32;
constexpr int kStopReading = 1;
constexpr char kUnended[] = "weapon didn't have an end";

std::string DescribeLine(const ParseTokens& line, std::string_view problem) {
    return wpn_Describe(line.block, line.Word(0), line.Word(1), problem);
}

// Reads one file.
class WeaponReader {
public:
    explicit WeaponReader(uint32_t seed) : seed_(seed) { action_ResetParser(); }

    int ReadLine(const ParseTokens* plain_line) {
        if (!plain_line) return EndFile();
        const ParseTokens line = InBlock(*plain_line);
        if (line.Is(0, "weapon")) {
            if (!weapon_) return OpenWeapon(line) ? 0 : kStopReading;
            line.Report(1, kUnended);
            CloseWeapon();
            return kStopReading;
        }
        Interpret(line);
        return 0;
    }

private:
    // The lines of an action block whose state is unknown are passed over, so that its "end" is not the weapon's.
    enum class InAction { kNo, kYes, kSkipped };

    // With reports that name the open weapon.
    ParseTokens InBlock(const ParseTokens& line) const {
        ParseTokens in_block = line;
        in_block.wording = DescribeLine;
        in_block.block = weapon_ ? weapon_->name.view() : "";
        return in_block;
    }

    int EndFile() {
        if (weapon_) {
            unended_.Report();
            CloseWeapon();
        }
        return 0;
    }

    void Interpret(const ParseTokens& line) {
        if (line.Is(0, "ammoclass_max_carry")) {
            ammo_SetCarryLimit(wpn_ReadAmmoClass(line), def_Magnitude(line, 2));
        } else if (!weapon_) {
            ReportStray(line);
        } else if (in_action_ != InAction::kNo) {
            ReadActionLine(line);
        } else if (line.Is(0, "action")) {
            OpenAction(line);
        } else if (line.Is(0, "end")) {
            CloseWeapon();
        } else if (line.Is(0, "animadm") || line.Is(0, "animcal")) {
            block_.anim_file = def_Name(line, 1, kMaxLineLength);
        } else {
            wpn_ReadKeyword(*weapon_, line);
        }
    }

    void ReportStray(const ParseTokens& line) const {
        line.Report(0, line.Is(0, "end") ? text_Format("missing end with weapon \"%s\"", {last_name_})
                                         : "outside of any \"weapon\" block");
    }

    // False when the table is full.
    bool OpenWeapon(const ParseTokens& line) {
        last_name_ = def_Name(line, 1, kLongestName);
        if (last_name_.empty()) return true;

        weapon_ = wpn_DeclareRecord(last_name_);
        if (!weapon_) line.Report(1, "need more space in table");
        block_ = {.seed = seed_};
        unended_.Expect(InBlock(line), kUnended);
        return weapon_ != nullptr;
    }

    void CloseWeapon() {
        wpn_FinishRecord(*weapon_, block_);
        weapon_ = nullptr;
        action_ResetParser();
    }

    void OpenAction(const ParseTokens& line) {
        const WeaponStateName* state = def_FindWord(kWeaponStateNames, line.Word(1));
        in_action_ = state ? InAction::kYes : InAction::kSkipped;
        if (!state) return line.Report(1, "invalid action");

        action_ParseKeyword(weapon_->name, line);
        weapon_->actions[state - kWeaponStateNames] = action_OpenAction();
    }

    void ReadActionLine(const ParseTokens& line) {
        const bool ends = line.Is(0, "end");
        if (in_action_ == InAction::kYes) {
            if (ends && !action_OpenAction()) line.Report(0, "missing end with action");
            action_ParseKeyword(weapon_->name, line);
        }
        if (ends) in_action_ = InAction::kNo;
    }

    const uint32_t seed_;
    std::string last_name_;

    WeaponDef* weapon_ = nullptr;  // of the open block
    WeaponBlock block_;
    DeferredReport unended_;
    InAction in_action_ = InAction::kNo;
};

}  // namespace

int wpn_ReadAmmoClass(const ParseTokens& line) {
    const int ammo_class = ammo_DeclareClass(line.Word(1));
    if (ammo_class == kNoAmmoClass) line.Report(1, "unrecognized ammo class");
    return ammo_class;
}

std::string wpn_Describe(std::string_view weapon, std::string_view item, std::string_view param,
                         std::string_view message) {
    std::string text = "weapon.def";
    const std::pair<std::string_view, std::string_view> parts[] = {
        {": ", weapon}, {" in item ", item}, {" with param ", param}, {": ", message}};
    for (const auto& [before, part] : parts) {
        if (!part.empty()) text.append(before).append(part);
    }
    return text;
}

void wpn_LogRemark(const WeaponDef& weapon, std::string_view item, std::string_view remark) {
    if (sys_IsErrLogOn()) sys_ErrLog(wpn_Describe(weapon.name.view(), item, "", remark));
}

bool wpn_LoadDefs(const char* file, uint32_t seed) {
    WeaponReader reader(seed);
    const auto read_line = [&](const ParseTokens* line, int) { return reader.ReadLine(line); };
    return ParseASCIIFile(file, read_line, seed) == 0;
}
