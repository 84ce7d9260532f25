// mission/script/values.cpp
#include "mission/script/values.h"

#include <algorithm>
#include <bit>

#include "audio/music.h"
#include "audio/sound_banks.h"
#include "characters/animation/actions.h"
#include "characters/face.h"
#include "code/ammo/ammodef.h"
#include "core/files/crc32.h"
#include "core/files/parse.h"
#include "core/math/math.h"
#include "core/text/strings.h"
#include "effects/particle_system.h"
#include "mission/script/wac.h"
#include "netgame/net_game.h"
#include "session/game_text.h"
#include "session/session.h"
#include "terrain/sky/env_def.h"

namespace {

using enum WacKind;

constexpr int32_t kFoot = 21501;  // 16.16 metres, as scripts have always had it

constexpr std::string_view kKindNames[] = {
    "null",      "value", "number", "red",  "green", "blue",   "distance", "heading",  "seconds",  "hour",
    "meters",    "ssn",   "group",  "team", "area",  "target", "wplist",   "text",     "filename", "soundset",
    "texttoken", "face",  "fx",     "ammo", "anim",  "cheat",  "ifname",   "variable",
};

const WacSystemVariable kSystemVariables[] = {
    {"result", kNumber, &WacCells.result},
    {"ticks", kNumber, &WacState.ticks},
    {"GameOver", kNumber, &WacCells.game_over},
    {"WinVar", kNumber, &WacCells.won},
    {"LoseVar", kNumber, &WacCells.lost},
    {"SquadSSN", kSsn, &WacCells.squad_object},
    {"SquadWho", kNumber, &WacCells.squad_sender},
    {"night", kNumber, &EnvDef.moon_is_light},
    {"seatbelt", kNumber, &WacState.seatbelt},
    {"wind", kNumber, &EnvDef.flicker_gain},
    {"breathtime", kNumber, &WacState.breathtime},
    {"fallmps", kNumber, &WacState.fallmps},
    {"accuracyspread", kNumber, &WacState.accuracyspread},
    {"autogain", kNumber, &AutoGainSwitch},
    {"health", kNumber, &WacCells.health},
    {"mana", kNumber, &WacCells.mana},
    {"bluekills", kNumber, &MissionRun.blue_kills},
    {"greenkills", kNumber, &MissionRun.green_kills},
    {"humans", kNumber, &wac_Humans},
    {"RND", kNumber, &WacCells.rnd},
    {"Player", kSsn, &WacCells.current_object},
    {"Item", kSsn, &WacCells.current_object},
    {"CurTOD", kHour, &WacCells.minutes},
};

using Found = std::optional<int32_t>;

Found If(bool found, int32_t value) { return found ? Found(value) : std::nullopt; }

Found IndexOf(const auto& rows, std::string_view name) {
    const auto row = std::ranges::find_if(rows, [name](const auto& r) { return str_EqualNoCase(r.name, name); });
    return If(row != std::ranges::end(rows), static_cast<int32_t>(row - std::ranges::begin(rows)));
}

// A machine that loads no effects or sounds cannot tell, and leaves it to those that do.
Found FindEffect(std::string_view name) {
    return If(!NetGame.has_local_player || ParticlesOff || ptl_FindEffect(name), sys_NameHash(name));
}
Found FindSound(std::string_view name) {
    return If(!NetGame.has_local_player || sfx_FindSound(name), sys_NameHash(name));
}

Found FindFace(std::string_view name) {
    const std::optional<FaceState> face = face_StateByName(name);
    return face ? Found(static_cast<int32_t>(*face)) : std::nullopt;
}

Found FindTextToken(std::string_view key) {
    const std::string_view text = text_GetMission(key);
    if (text.empty()) return std::nullopt;
    std::vector<std::string>& tokens = WacNames.text_tokens;
    const size_t index = std::ranges::find(tokens, text) - tokens.begin();
    if (index == tokens.size()) tokens.emplace_back(text);
    return index + 1;
}

Found FindAnim(std::string_view name) {
    const int32_t action = anim_FindActionName("anim_" + std::string(name));
    return If(action >= 0, action);
}

// A name would be key 0, which everything has that was given none.
Found FindObject(std::string_view key) {
    const int32_t object = wac_FindObjectByKey(parse_Int(key));
    return If(!key.empty() && str_IsDigit(key.front()) && object != kNoHandle, object);
}

Found FindAmmo(std::string_view name) {
    const int index = ammo_FindByName(name) ? ammo_FindByName(name) : ammo_FindByName("ammo_" + std::string(name));
    return If(index != 0, index);
}

// The prefix may be left out where a command expects that kind.
struct Prefixed {
    std::string_view prefix;
    WacKind kind;
    Found (*find)(std::string_view name);
    std::string_view mistake;
    int32_t nothing = 0;
};

constexpr Prefixed kPrefixed[] = {
    {"G_", kGroup, [](std::string_view name) { return IndexOf(WacGroups, name); }, "Unknown Group"},
    {"FX_", kFx, FindEffect, "Unknown FX"},
    {"FACE_", kFace, FindFace, "Unknown FACE"},
    {"SS_", kSoundSet, FindSound, "Unknown SOUNDSET"},
    {"TT_", kTextToken, FindTextToken, "Unknown TextTool Token"},
    {"ANIM_", kAnim, FindAnim, "Unknown ANIM"},
    {"SSN_", kSsn, FindObject, "Unknown SSN", kNoHandle},
    {"AMMO_", kAmmo, FindAmmo, "Unknown AMMO"},
};

struct Constant {
    int32_t value;
    WacKind kind = kNull;  // as far as the word shows it
};

std::string_view Unquoted(std::string_view word) { return word.substr(word.starts_with('"')); }

std::optional<Constant> ReadPrefixed(std::string_view word, WacKind expected, WacPlace place) {
    for (const Prefixed& row : kPrefixed) {
        const std::optional<std::string_view> rest = str_PrefixNoCase(word, row.prefix);
        if (!rest && expected != row.kind) continue;
        const Found found = row.find(rest.value_or(Unquoted(word)));
        if (!found) wac_Report(place, row.mistake);
        return Constant{found.value_or(row.nothing), row.kind};
    }
    return std::nullopt;
}

// "12", "-2.5", "25M", "10F", "6:30". Anything else with a sign, such as "-V3", is reported, and 0.
std::optional<Constant> ReadNumber(std::string_view word, WacKind expected, WacPlace place) {
    const size_t digits = word.find_first_not_of("-.");
    if (digits == word.npos || !str_IsDigit(word[digits])) {
        if (digits == 0) return std::nullopt;
        wac_Report(place, text_Format("Unknown '%s'", {word}));
        return Constant{0};
    }
    const double number = parse_Real(word);
    const char unit = str_UpperChar(word.back());
    if (unit == 'F') return Constant{math_Trunc(number * kFoot), kDistance};
    if (unit == 'M' || expected == kDistance) return Constant{math_FloatToFix(number), kDistance};
    const size_t colon = word.find(':');
    if (colon != word.npos) return Constant{math_Trunc(number * 60 + parse_Real(word.substr(colon + 1))), kHour};
    return Constant{math_Trunc(expected == kHour ? number * 60 : number)};
}

WacRef Store(Constant constant, WacKind expected, WacPlace place) {
    std::vector<int32_t>& constants = WacNames.constants;
    const size_t slot = std::ranges::find(constants, constant.value) - constants.begin();
    if (slot == constants.size() && slot + 1 >= kWacConstants) wac_Report(place, "Out of num space");
    if (slot == kWacConstants) return kWacNullCell;
    if (slot == constants.size()) constants.push_back(constant.value);
    if (constant.kind != kNull && constant.kind != expected && expected != kValue) wac_Report(place, "Wrong Parameter");
    return wac_Ref(WacSpace::kConstant, slot);
}

WacRef StoreText(std::string_view text, WacPlace place) {
    const size_t start = WacNames.texts.size();
    if (start + text.size() + 1 > kWacTextSpace) {
        wac_Report(place, "Out of string space");
        return kWacNullCell;
    }
    WacNames.texts.append(text).push_back('\0');
    return wac_Ref(WacSpace::kText, start);
}

// "V3", "G12", "M1".
std::optional<WacRef> ReadNumberedCell(std::string_view word, WacPlace place) {
    const char letter = str_UpperChar(word.front());
    if (word.size() < 2 || !str_IsDigit(word[1]) || (letter != 'M' && letter != 'V' && letter != 'G'))
        return std::nullopt;
    const uint32_t number = parse_Int(word.substr(1));
    if (letter == 'M') return number < kWacVariables ? wac_Ref(WacSpace::kMusic, number) : kWacNullCell;
    if (number >= kWacVariables) wac_Report(place, letter == 'V' ? "V# too big" : "G# too big");
    return wac_Ref(letter == 'V' ? WacSpace::kV : WacSpace::kG, std::min<uint32_t>(number, kWacVariables - 1));
}

}  // namespace

std::string_view wac_KindName(WacKind kind) { return kKindNames[static_cast<size_t>(kind)]; }

std::span<const WacSystemVariable> wac_SystemVariables() { return kSystemVariables; }

int32_t& wac_Cell(WacRef ref) {
    const uint32_t index = ref & 0xFFFFFF;
    switch (static_cast<WacSpace>(ref >> 24)) {
        case WacSpace::kConstant: return WacNames.constants[index];
        case WacSpace::kV: return WacState.v[index];
        case WacSpace::kG: return WacState.g[index];
        case WacSpace::kDeclared: return WacState.declared[index];
        case WacSpace::kSystem: return *kSystemVariables[index].cell;
        case WacSpace::kIfFired: return WacState.if_fired[index];
        case WacSpace::kMusic:
            if (int32_t* variable = music_GetVarPtr(static_cast<int>(index))) return *variable;
            [[fallthrough]];
        default: return WacCells.null;
    }
}

std::string_view wac_Text(WacRef ref) {
    return static_cast<WacSpace>(ref >> 24) == WacSpace::kText ? WacNames.texts.c_str() + (ref & 0xFFFFFF) : "";
}

std::string_view wac_TextToken(int32_t value) {
    return value > 0 && value <= std::ssize(WacNames.text_tokens) ? WacNames.text_tokens[value - 1]
                                                                  : std::string_view();
}

void wac_Report(WacPlace place, std::string_view mistake) {
    if (WacNames.error.empty()) WacNames.error = text_Format("%s (%d) %s", {place.file, place.line, mistake});
}

std::optional<WacValue> wac_ResolveName(std::string_view word, WacKind expected, WacPlace place) {
    if (word.empty()) return std::nullopt;
    const std::string_view name = word.substr(0, kWacNameLength);
    if (const Found index = IndexOf(WacNames.variables, name))
        return WacValue{wac_Ref(WacSpace::kDeclared, *index), true};
    if (const Found index = IndexOf(WacNames.ifs, name)) {
        if (expected == kVariable) return std::nullopt;
        return WacValue{expected == kIfName ? Store({*index}, expected, place) : wac_Ref(WacSpace::kIfFired, *index)};
    }
    if (const Found index = IndexOf(kSystemVariables, word)) return WacValue{wac_Ref(WacSpace::kSystem, *index), true};
    if (const std::optional<WacRef> cell = ReadNumberedCell(word, place)) return WacValue{*cell, true};
    if (expected == kVariable) return std::nullopt;

    std::optional<Constant> constant = ReadPrefixed(word, expected, place);
    if (!constant && wac_IsText(expected)) return WacValue{StoreText(Unquoted(word), place)};
    if (!constant) constant = ReadNumber(word, expected, place);
    return constant ? std::optional(WacValue{Store(*constant, expected, place)}) : std::nullopt;
}

uint32_t wac_StepRandom() {
    uint32_t& state = WacState.random = std::rotl(WacState.random, 9);
    if (static_cast<int32_t>(state) < 0) state += 0x1ABB09;
    return state;
}

int32_t wac_RandomUpTo(int32_t most) { return math_MulFixRound(wac_StepRandom() & 0xFFFF, most); }
