// mission/script/values.h
//
// What a script reads and writes: cells of 32 bits, which the byte code names by a WacRef, and texts. Compiling fills
// the tables here; what changes from pass to pass is in mission/script/script_state.h.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "code/dcb.h"
#include "mission/script/script_state.h"

// What a command expects of an argument. Distances are 16.16 metres, seconds are passes, hours are minutes since
// midnight, an ssn is a wac_ObjectValue. Sound sets and effects are the sys_NameHash of their names, which means the
// same on every machine.
enum class WacKind : uint8_t {
    kNull,
    kValue,
    kNumber,
    kRed,
    kGreen,
    kBlue,
    kDistance,
    kHeading,
    kSeconds,
    kHour,
    kMeters,
    kSsn,
    kGroup,
    kTeam,
    kArea,
    kTarget,
    kWpList,
    kText,
    kFilename,
    kSoundSet,
    kTextToken,
    kFace,
    kFx,
    kAmmo,
    kAnim,
    kCheat,
    kIfName,
    kVariable,
};

std::string_view wac_KindName(WacKind kind);
constexpr bool wac_IsText(WacKind kind) { return kind == WacKind::kText || kind == WacKind::kFilename; }

enum class WacSpace : uint8_t { kConstant, kV, kG, kDeclared, kSystem, kMusic, kIfFired, kNull, kText };

// The space in the top byte, the index below it.
using WacRef = uint32_t;
constexpr WacRef wac_Ref(WacSpace space, size_t index) {
    return static_cast<uint32_t>(space) << 24 | (index & 0xFFFFFF);
}
inline constexpr WacRef kWacNullCell = wac_Ref(WacSpace::kNull, 0);  // stands for what failed; 0 before every pass

inline constexpr int32_t kWacClockMinute = 279620;  // of EnvDef.clock

inline constexpr size_t kWacNameLength = 18;  // longer ones are cut
inline constexpr size_t kWacConstants = 512;
inline constexpr size_t kWacTextSpace = 4096;

struct WacVariable {
    std::string name;
    WacKind kind;  // kValue or kCheat
};

struct WacIf {
    std::string name;  // may be empty
    uint8_t depth;     // 1 at the top of a file
};

struct WacGroup {
    std::string name;
    std::vector<int32_t> members;  // their keys until wac_Load
};

inline constexpr size_t kWacHumansGroup = 0;

// The cells behind the system variables that nobody else keeps.
struct WacRegisters {
    int32_t result = 0;  // the accumulator
    int32_t current_object = kNoHandle;
    int32_t game_over = 0, won = 0, lost = 0;
    int32_t squad_object = 0, squad_sender = 0;
    int32_t health = 0, mana = 0;
    int32_t rnd = 0;
    int32_t minutes = 0;
    int32_t null = 0;

    size_t current_if = 0;
    size_t squad_slot = 0;
    int32_t color_fade = 0;  // ticks
};

struct WacTables {
    std::vector<int32_t> constants = {0};
    std::string texts;                     // each ended by a zero
    std::vector<std::string> text_tokens;  // a text token's value is its place here, from 1
    std::vector<WacVariable> variables;
    std::vector<WacIf> ifs;
    size_t sequence_count = 0;
    std::string error;  // the first mistake
};

inline WacTables WacNames;
inline WacRegisters WacCells;
inline std::vector<WacGroup> WacGroups;  // "humans", then those of a mission project

struct WacSystemVariable {
    std::string_view name;
    WacKind kind;
    int32_t* cell;
};
std::span<const WacSystemVariable> wac_SystemVariables();

// The null cell for a text, and the empty text for a cell.
int32_t& wac_Cell(WacRef ref);
std::string_view wac_Text(WacRef ref);
std::string_view wac_TextToken(int32_t value);

struct WacPlace {
    std::string_view file;
    int line;
};

// Keeps the first: "x.wac (2) NEXT without DO".
void wac_Report(WacPlace place, std::string_view mistake);

struct WacValue {
    WacRef ref;
    bool writable = false;
};

// Nothing for a word that is no value of that kind. A name of something that does not exist is reported, and gives 0
// or kNoHandle.
std::optional<WacValue> wac_ResolveName(std::string_view word, WacKind expected, WacPlace place);

// The script's own random stream.
uint32_t wac_StepRandom();
int32_t wac_RandomUpTo(int32_t most);  // 0 and `most` come half as often as those between
