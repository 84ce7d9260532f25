// code/avatars/avatars.cpp
#include "code/avatars/avatars.h"

#include <algorithm>
#include <deque>

#include "code/avatars/avatar_file.h"
#include "code/classtables.h"
#include "render/models/control_drivers.h"
#include "render/models/gpm_model.h"
#include "render/models/model_cache.h"

namespace {

// Keeps the combos of the definition file in one list and finds them by a linear search on the
// code computed from each. Models are loaded into the pieces of those combos, for all at once or
// for a single one. Resolving then copies model pointers, camouflage and sex into a record kept by
// key. Such a record is a snapshot: a model loaded later reaches it only when combo_Resolve is
// called again. Reading the definitions anew drops combos and records together, which ends the
// life of pointers handed out before.
constexpr int kDivisionShift = 5;
constexpr int kNumberShift = 9;
constexpr int kLargestNumber = 63;
constexpr ComboCode kEvilBit = 0x8000;
constexpr size_t kMaxResolved = 256;

struct KeyedCombo {
    int32_t key;
    ResolvedCombo resolved;
};

AvatarDefs g_defs;
std::deque<KeyedCombo> g_resolved;  // grows without moving any

ComboObj* FindCombo(ComboCode code) {
    // combo_HasCode has to come first: combo_CodeOf masks the number to six bits, so number 64
    // would otherwise match the code of number 0. When two combos share a code, the earlier one in
    // the file wins.
    const auto found = std::ranges::find_if(
        g_defs.combos, [&](const ComboObj& combo) { return combo_HasCode(combo) && combo_CodeOf(combo) == code; });
    return found == g_defs.combos.end() ? nullptr : &*found;
}

ResolvedCombo* RecordOfKey(int32_t key) {
    const auto known = std::ranges::find(g_resolved, key, &KeyedCombo::key);
    // A known key is served even when the table is full; the limit stops only new keys.
    if (known != g_resolved.end()) return &known->resolved;
    return g_resolved.size() < kMaxResolved ? &g_resolved.emplace_back(KeyedCombo{key}).resolved : nullptr;
}

ResolvedCombo Resolve(const ComboObj& combo) {
    return {
        .body = combo.body.model,
        .head = combo.head.model,
        .arms = combo.arms.model,
        .sex = combo.sex,
        .head_camo = combo.head.camo,
        .body_camo = combo.body.camo,
        .arms_camo = combo.arms.camo,
    };
}

std::string_view ModelName(const ComboPiece& piece, CamoKind camo) {
    const auto& name = piece.model_names[static_cast<size_t>(camo)];
    return name.empty() ? piece.model_names.front() : name;
}

// Whatever their files say, the pieces of a soldier are drawn with his bones.
void LoadModel(ComboPiece& piece, CamoKind camo) {
    const std::string_view name = ModelName(piece, camo);
    // Loading replaces the old pointer in either case, so a piece without a name ends up null.
    piece.model = name.empty() ? nullptr : modelgpm_LoadByName(name);
    if (!piece.model) return;

    const DrawRoutines bones = objdraw_FindClassHandlers(MakeRenderTag("bone"));
    piece.model->draw_routines.fill(bones.draw);
    piece.model->pose_routine = piece.model->hull_pose_routine = bones.pose;
}

// A piece may name no model at all: a body can bring its own head.
bool LacksModel(const ComboPiece& piece) { return !piece.model && !ModelName(piece, CamoKind::kDesert).empty(); }

}  // namespace

bool combo_LoadDefs() {
    g_defs = {};
    // The records hold what was copied from the old combos, so they go with them.
    g_resolved.clear();
    return combo_ReadFile("Avatars.def", g_defs);
}

std::span<const ComboNationality, kMaxNationalities> combo_Nationalities() { return g_defs.nationalities; }

bool combo_HasCode(const ComboObj& combo) { return combo.number >= 0 && combo.number <= kLargestNumber; }

ComboCode combo_CodeOf(const ComboObj& combo) {
    // Nationality 3, division 2, number 5 on the evil side give 3 + 64 + 2560 + 32768 = 0x8A43.
    // Only the number is masked, so nationality must stay below 32 and division below 16, or they
    // spill into the neighbouring bits.
    const int side = combo.alignment == Alignment::kEvil ? kEvilBit : 0;
    return combo.nationality | combo.division << kDivisionShift | (combo.number & kLargestNumber) << kNumberShift |
           side;
}

const ComboObj* combo_Find(ComboCode code) { return FindCombo(code); }

const ComboObj* combo_FirstForSide(Alignment alignment) {
    for (const ComboObj& combo : g_defs.combos) {
        if (combo.alignment == alignment && combo_HasCode(combo)) return &combo;
    }
    return nullptr;
}

std::vector<ComboCode> combo_ListCodes(int nationality, int division) {
    std::vector<ComboCode> codes;
    for (const ComboObj& combo : g_defs.combos) {
        const bool belongs = combo.nationality == nationality && combo.division == division;
        if (belongs && combo_HasCode(combo)) codes.push_back(combo_CodeOf(combo));
    }
    return codes;
}

ResolvedCombo* combo_Resolve(int32_t key, ComboCode code) {
    // The record is taken before the code is looked up, so an unknown code uses up a place for its
    // key as well.
    ResolvedCombo* record = RecordOfKey(key);
    const ComboObj* combo = FindCombo(code);
    if (record) *record = combo ? Resolve(*combo) : ResolvedCombo{};
    return record;
}

void combo_SetupModel(CamoKind camo) {
    for (ComboObj& combo : g_defs.combos) {
        for (ComboPiece* piece : {&combo.head, &combo.body, &combo.arms}) LoadModel(*piece, camo);
    }
}

bool combo_CreateModel(ComboCode code) {
    ComboObj* combo = FindCombo(code);
    if (!combo || !(LacksModel(combo->head) || LacksModel(combo->body))) return false;

    for (ComboPiece* piece : {&combo->head, &combo->body}) {
        // The same camouflage is used here as in LacksModel, so asking again below tells whether
        // the loading worked. Arms are left alone.
        if (LacksModel(*piece)) LoadModel(*piece, CamoKind::kDesert);
    }
    return !LacksModel(combo->head) && !LacksModel(combo->body);
}

void combo_ForgetModels() {
    // Combos and records hold copies of the same pointers, so both must be cleared. Sex and
    // camouflage in the records stay valid.
    for (ComboObj& combo : g_defs.combos) combo.head.model = combo.body.model = combo.arms.model = nullptr;
    for (auto& [key, resolved] : g_resolved) resolved.head = resolved.body = resolved.arms = nullptr;
}

void combo_SetCamo(const CamoValues& camo) {
    // Only the first register is looked up by name; the other two must follow it directly.
    for (int number = ControlDriver("TEX_CAMO1"); const uint8_t value : camo) ControlRegisters[number++].value = value;
}
