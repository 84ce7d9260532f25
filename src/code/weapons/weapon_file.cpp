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

// Reads one file.
class WeaponReader {
public:
    explicit WeaponReader(uint32_t seed) : seed_(seed) { action_ResetParser(); }

    int ReadLine(const ParseTokens* line) {
        if (weapon_ && (!line || line->Is(0, "weapon"))) {
            unended_.Report();
            CloseWeapon();
            return line ? kStopReading : 0;
        }
        if (!line) return 0;
        if (line->Is(0, "weapon")) return OpenWeapon(*line) ? 0 : kStopReading;
        Interpret(*line);
        return 0;
    }

private:
    // The lines of an action block whose state is unknown are passed over, so that its "end" is not the weapon's.
    enum class InAction { kNo, kYes, kSkipped };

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
        block_ = {.place = line.Describe(1, ""), .seed = seed_};
        unended_.Expect(line, "weapon didn't have an end");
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

void wpn_LogRemark(const WeaponDef& weapon, std::string_view item, std::string_view remark) {
    if (sys_IsErrLogOn()) sys_ErrLog(text_Format("weapon.def: %s in item %s: %s", {weapon.name.view(), item, remark}));
}

bool wpn_LoadDefs(const char* file, uint32_t seed) {
    WeaponReader reader(seed);
    const auto read_line = [&](const ParseTokens* line, int) { return reader.ReadLine(line); };
    return ParseASCIIFile(file, read_line, seed) == 0;
}
