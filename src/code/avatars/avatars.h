// code/avatars/avatars.h
//
// How players' soldiers look. "Avatars.def" defines heads, bodies and first-person arms, and for each division of
// each nationality the combinations of them ("combos") that a player may choose. Menus, server and clients name
// a combo by its 16-bit code.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "core/fixed_text.h"

struct GpmModel;

inline constexpr int kMaxNationalities = 32;
inline constexpr int kMaxDivisions = 16;

enum class Alignment : uint8_t { kGood, kEvil };
enum class Sex : uint8_t { kMale, kFemale };

// The mission's camouflage, which chooses among a part's models.
enum class CamoKind : uint8_t { kDesert, kJungle, kArctic };

// Bits 0-4 nationality, 5-8 division, 9-14 combo number, 15 evil.
using ComboCode = uint16_t;

using CamoValues = std::array<uint8_t, 3>;  // for the model registers "TEX_CAMO1" to "TEX_CAMO3"

struct ComboNationality {
    FixedText<32> name;  // empty = not defined; likewise a division
    Alignment alignment;
    std::array<FixedText<32>, kMaxDivisions> divisions;
};

// A head, a body or a pair of arms.
struct ComboPiece {
    FixedText<32> display_name;
    CamoValues camo;
    std::array<FixedText<16>, 3> model_names;  // by CamoKind; the first stands in for an empty one
    GpmModel* model;                           // null until loaded
};

struct ComboObj {
    int32_t nationality;
    int32_t division;
    int32_t number;               // only 0 to 63 fit into a code
    ComboPiece head, body, arms;  // `arms` may be all empty
    Alignment alignment;
    Sex sex;
    uint8_t voice;
};

// What drawing and speaking need of a combo.
struct ResolvedCombo {
    GpmModel* body = nullptr;
    GpmModel* head = nullptr;
    GpmModel* arms = nullptr;
    Sex sex = Sex::kMale;
    CamoValues head_camo{}, body_camo{}, arms_camo{};
};

// Reads "Avatars.def" afresh. False when it is missing, or was not read to its end.
bool combo_LoadDefs();

std::span<const ComboNationality, kMaxNationalities> combo_Nationalities();

bool combo_HasCode(const ComboObj& combo);  // its number fits into one
ComboCode combo_CodeOf(const ComboObj& combo);

// The combo of that code; null when there is none.
const ComboObj* combo_Find(ComboCode code);

// The first combo of a side, null when it has none.
const ComboObj* combo_FirstForSide(Alignment alignment);

// The codes of a division's combos, in the order of the file; empty for numbers out of range.
// Here and in combo_FirstForSide, combos whose number does not fit into a code are passed over.
std::vector<ComboCode> combo_ListCodes(int nationality, int division);

// The record kept for that key (a player's number, say), filled afresh from the code; an unknown code leaves it at
// its defaults. The record stays where it is, so objects may point at it. Null when 256 other keys are in use.
ResolvedCombo* combo_Resolve(int32_t key, ComboCode code);

// Loads the models of every combo for a mission.
void combo_SetupModel(CamoKind camo);

// Loads head and body of one combo for the menus' preview. False when it is unknown, when both were loaded before,
// or when one of them cannot be loaded.
bool combo_CreateModel(ComboCode code);

// Forgets the models of every combo, which outlive missions and menus alike. Call it when all models are unloaded.
void combo_ForgetModels();

// Sets the camouflage registers for drawing one of his pieces.
void combo_SetCamo(const CamoValues& camo);
