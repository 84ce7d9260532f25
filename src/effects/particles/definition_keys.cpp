// effects/particles/definition_keys.cpp
#include "effects/particles/definition_keys.h"

#include <algorithm>
#include <cstdio>
#include <variant>

#include "core/files/parse.h"
#include "core/text/strings.h"

namespace {

using Def = ParticleDef;
using Member = std::variant<float Def::*, Vec3 Def::*, int32_t Def::*, EmitShape Def::*, FuncRef Def::*>;

struct Key {
    const char* word;
    Member member;
};

// In the order in which they are written.
// clang-format off
constexpr Key kEmissionKeys[] = {
    {"emit_dur", &Def::emit_dur},             {"emit_dur_adj", &Def::emit_dur_adj},
    {"emit_rate", &Def::emit_rate},           {"emit_rate_adj", &Def::emit_rate_adj},
    {"emit_rate_func", &Def::emit_rate_func}, {"emit_delay", &Def::emit_delay},
    {"emit_burst", &Def::emit_burst},         {"emit_maxoverride", &Def::emit_maxoverride},
    {"y_offset", &Def::y_offset},             {"z_offset", &Def::z_offset},
    {"emit_shape", &Def::emit_shape},         {"emit_shape_size", &Def::emit_shape_size},
    {"emit_shape_size_skip", &Def::emit_shape_size_skip},
};
constexpr Key kAgeKeys[] = {{"age", &Def::age}, {"age_adj", &Def::age_adj}};
constexpr Key kBumpKeys[] = {{"bump_scale", &Def::bump_scale}};
constexpr Key kMotionKeys[] = {
    {"orientation", &Def::orientation},   {"orientationadj", &Def::orientationadj},
    {"yaw_rot", &Def::yaw_rot},           {"yaw_rot_adj", &Def::yaw_rot_adj},
    {"pitch_rot", &Def::pitch_rot},       {"pitch_rot_adj", &Def::pitch_rot_adj},
    {"roll_rot", &Def::roll_rot},         {"roll_rot_adj", &Def::roll_rot_adj},
    {"speed", &Def::speed},               {"speed_adj", &Def::speed_adj},
    {"elastic", &Def::elastic},           {"gravity", &Def::gravity},
    {"gravity_mask", &Def::gravity_mask}, {"drag", &Def::drag},
    {"spread", &Def::spread},             {"spread_skip", &Def::spread_skip},
    {"orbitalspeed", &Def::orbitalspeed}, {"orbitalspeed_adj", &Def::orbitalspeed_adj},
    {"orbital_axis", &Def::orbital_axis},
};
// clang-format on
constexpr std::span<const Key> kKeyGroups[] = {kEmissionKeys, kAgeKeys, kBumpKeys, kMotionKeys};

constexpr const char* kColorKeys[] = {"color1", "color2", "color3", "color4"};
constexpr std::string_view kCollideSoundKey = "collide_sound";

// A word that holds another comes before it.
constexpr PtlBlend kBlendSearchOrder[] = {PtlBlend::kAdditive, PtlBlend::kBlend,   PtlBlend::kPremult,
                                          PtlBlend::kMod2x,    PtlBlend::kBumpAdd, PtlBlend::kBump,
                                          PtlBlend::kMod,      PtlBlend::kDistort};

bool Contains(std::string_view text, std::string_view part) { return text.find(part) != std::string_view::npos; }

// Reading

void Read(float& field, PtlValues values) {
    if (!values.empty()) field = static_cast<float>(parse_Real(values[0]));
}

void Read(int32_t& field, PtlValues values) {
    if (!values.empty()) field = parse_Int(values[0]);
}

void Read(EmitShape& field, PtlValues values) {
    if (!values.empty()) field = static_cast<EmitShape>(parse_Int(values[0]));
}

void Read(Vec3& field, PtlValues values) {
    float* const components[] = {&field.x, &field.y, &field.z};
    for (size_t i = 0; i < std::min<size_t>(values.size(), 3); ++i) Read(*components[i], values.subspan(i));
}

void Read(FuncRef& func, PtlValues values) {
    if (values.empty()) return;
    const std::string_view text = values[0];
    const size_t blank = text.find(' ');
    func.name = text.substr(0, std::min(blank, kMaxDefName));
    if (blank != std::string_view::npos) {
        func.modifiers = (Contains(text.substr(blank), "reverse") ? kCurveReversed : 0) |
                         (Contains(text.substr(blank), "invert") ? kCurveInverted : 0);
    }
    if (values.size() < 2) return;
    if (str_EqualNoCase(values[1], "reverse")) func.modifiers |= kCurveReversed;
    if (str_EqualNoCase(values[1], "inverse")) func.modifiers |= kCurveInverted;  // not "invert", on purpose
}

// A word in lower case is accepted, but sets nothing.
uint32_t ReadWords(std::span<const PtlWord> words, PtlValues values) {
    uint32_t mask = 0;
    for (const std::string& value : values) {
        if (std::ranges::none_of(words, [&](const PtlWord& row) { return str_EqualNoCase(row.word, value); })) break;
        for (const PtlWord& row : words) mask |= Contains(value, row.word) ? row.bit : 0;
    }
    return mask;
}

Argb ReadColor(std::array<int32_t, 3>& last, PtlValues values) {
    for (size_t i = 0; i < std::min(values.size(), last.size()); ++i) last[i] = parse_Int(values[i]);
    return (last[0] & 255) << 16 | (last[1] & 255) << 8 | (last[2] & 255);
}

PtlBlend ReadBlend(std::string_view text) {
    for (const PtlBlend blend : kBlendSearchOrder) {
        if (Contains(text, kPtlBlendWords[static_cast<int>(blend)])) return blend;
    }
    return PtlBlend::kBlend;
}

// The keys that a definition and its graphics share; `is` tells whether the statement has a key.
void ReadLook(ParticleDraft& draft, ParticleLook& look, auto is, PtlValues values) {
    for (size_t i = 0; i < look.colors.size(); ++i) {
        if (!is(kColorKeys[i])) continue;
        look.colors[i] = ReadColor(draft.color, values);
        return;
    }
    if (is("scale_adj")) return Read(look.scale_adj, values);
    for (const PtlFuncKey& row : kLookFuncKeys) {
        if (is(row.key)) return Read(look.*row.member, values);
    }
    if (is("scale")) return Read(look.scale, values);
    if (is("alpha")) Read(look.alpha, values);
}

void BeginGraphic(ParticleDraft& draft, bool first, PtlValues values) {
    ParticleDef& def = draft.def;
    draft.graphic = first ? 0 : std::min(draft.graphic + 1, kMaxGraphics - 1);
    def.graphic_count = first ? 1 : std::min(def.graphic_count + 1, kMaxGraphics);

    ParticleGraphic& graphic = def.graphics[draft.graphic];
    if (!values.empty()) graphic.texture = values[0].substr(0, kMaxTextureName);
    if (values.size() > 1) graphic.blend = ReadBlend(values[1]);
    static_cast<ParticleLook&>(graphic) = def;
    for (ParticleGraphic& any : def.graphics) any.flip_frames = 1;  // the earlier ones' too, on purpose
}

void ReadGraphicKey(ParticleDraft& draft, std::string_view key, PtlValues values) {
    ParticleGraphic& graphic = draft.def.graphics[draft.graphic];
    if (Contains(key, "flip_frames")) {
        Read(graphic.flip_frames, values);
        graphic.flip_frames = std::clamp(graphic.flip_frames, 1, kMaxFlipFrames);
    } else if (Contains(key, "flip_rate")) {
        Read(graphic.flip_rate, values);
    } else {
        ReadLook(
            draft, graphic, [&](std::string_view word) { return Contains(key, word); }, values);
    }
}

const Key* FindKey(std::string_view word) {
    for (const std::span<const Key> group : kKeyGroups) {
        for (const Key& key : group) {
            if (word == key.word) return &key;
        }
    }
    return nullptr;
}

constexpr bool IsGraphicDigit(char c) { return c >= '1' && c <= '4'; }

// Writing

std::string Text(float value) {
    char text[64];
    std::snprintf(text, sizeof text, "%5.3f", value);
    return text;
}

std::string Text(int32_t value) { return std::to_string(value); }
std::string Text(EmitShape shape) { return Text(static_cast<int32_t>(shape)); }
std::string Text(Vec3 v) { return Text(v.x) + ", " + Text(v.y) + ", " + Text(v.z); }

std::string Text(Argb c) {
    return std::to_string(c >> 16 & 255) + ", " + std::to_string(c >> 8 & 255) + ", " + std::to_string(c & 255);
}

std::string Text(const FuncRef& func) {
    return func.name + (func.modifiers & kCurveInverted ? " invert" : "") +
           (func.modifiers & kCurveReversed ? " reverse" : "");
}

std::string Text(std::span<const PtlWord> words, uint32_t mask) {
    std::string text = " ";
    for (const PtlWord& row : words) {
        if (mask & row.bit) text.append(row.word).append(" ");
    }
    return text;
}

std::string Statement(const std::string& key, const std::string& value) { return key + "\t= " + value + ";\n"; }

std::string WriteKeys(const ParticleDef& def, std::span<const Key> keys) {
    std::string text;
    for (const Key& key : keys) {
        const std::string value = std::visit([&](auto member) { return Text(def.*member); }, key.member);
        if (!value.empty()) text += Statement(std::string("\t") + key.word, value);
    }
    return text;
}

std::string WriteColors(const ParticleLook& look, const std::string& prefix) {
    std::string text;
    for (size_t i = 0; i < look.colors.size(); ++i) text += Statement(prefix + kColorKeys[i], Text(look.colors[i]));
    return text;
}

// Only the kinds of curve that the definition itself has.
std::string WriteScaleAndCurves(const ParticleDef& def, const ParticleLook& look, const std::string& prefix) {
    std::string text =
        Statement(prefix + "scale", Text(look.scale)) + Statement(prefix + "scale_adj", Text(look.scale_adj));
    for (const PtlFuncKey& row : kLookFuncKeys) {
        if (!(def.*row.member).name.empty()) text += Statement(prefix + row.key, Text(look.*row.member));
    }
    return text;
}

std::string WriteGraphic(const ParticleDef& def, int index) {
    const ParticleGraphic& graphic = def.graphics[index];
    const std::string digit = Text(index + 1), prefix = "\tg" + digit + "_";
    return "\tgraphic" + digit + " =\t" + graphic.texture + ", " +
           std::string(kPtlBlendWords[static_cast<int>(graphic.blend)]) + ";\n" +
           Statement(prefix + "flip_frames", Text(graphic.flip_frames)) +
           Statement(prefix + "flip_rate", Text(graphic.flip_rate)) + WriteColors(graphic, prefix) +
           WriteScaleAndCurves(def, graphic, prefix);
}

}  // namespace

void ptl_ApplyKey(ParticleDraft& draft, std::string_view key, PtlValues values) {
    ParticleDef& def = draft.def;
    const std::string_view first = values.empty() ? std::string_view() : values[0];
    if (key == "id") {
        def = {};
        def.name = first.substr(0, kMaxDefName);
        draft.graphic = 0;
    } else if (key == "child_id") {
        def.child_id = first.substr(0, kMaxDefName);
        def.has_child = true;
    } else if (key == "flags") {
        def.flags = FlagSet<PtlFlag>::FromBits(ReadWords(kPtlFlagWords, values));
    } else if (key == "move") {
        def.move = FlagSet<PtlMove>::FromBits(ReadWords(kPtlMoveWords, values));
    } else if (const Key* plain = FindKey(key)) {
        std::visit([&](auto member) { Read(def.*member, values); }, plain->member);
        def.emit_burst = std::max(def.emit_burst, 1);
    } else if (key.starts_with(kCollideSoundKey)) {
        const int32_t slot = parse_Int(key.substr(kCollideSoundKey.size()));
        if (slot >= 0 && slot < kCollideSounds) def.collide_sound_names[slot] = first.substr(0, kMaxCollideSoundName);
    } else if (key.size() == 8 && key.starts_with("graphic") && IsGraphicDigit(key[7])) {
        BeginGraphic(draft, key[7] == '1', values);
    } else if (const std::string_view own = ptl_GraphicKey(key); !own.empty()) {
        ReadGraphicKey(draft, own, values);
    } else {
        ReadLook(
            draft, def, [&](std::string_view word) { return key == word; }, values);
    }
}

std::string_view ptl_GraphicKey(std::string_view key) {
    return key.size() > 3 && key[0] == 'g' && IsGraphicDigit(key[1]) && key[2] == '_' ? key.substr(3) : "";
}

std::string ptl_WriteTableDef(const TableDef& table) {
    if (table.modifiers != 0) return {};
    std::string text = "\n[tabledef]\n{\n\tid = " + table.name + ";\n";
    for (int i = 0; i < std::ssize(table.values); ++i) {
        text += i % 8 == 0 ? "\ttl" + Text(i / 8 + 1) + " = " : ", ";
        text += std::to_string(table.values[i]) + (i % 8 == 7 ? ";\n" : "");
    }
    return text + "\n}\n";
}

std::string ptl_WriteEffectDef(const EffectDef& effect) {
    std::string text = "\n[effectdef]\n{\n\tid = " + effect.name + ";\n";
    for (size_t i = 0; i < effect.part_names.size(); ++i)
        text += (i == 0 ? "\tpdefs = " : ", ") + (effect.resolved ? effect.parts[i]->name : effect.part_names[i]);
    return text + (effect.part_names.empty() ? "" : ";\n") + "\n}\n";
}

std::string ptl_WriteParticleDef(const ParticleDef& def) {
    std::string text = "\n[particledef]\n{\n" + Statement("id", def.name);
    if (def.has_child) text += Statement("child_id", def.child_id);
    if (!def.flags.Empty()) text += Statement("flags", Text(kPtlFlagWords, def.flags.Bits()));
    if (!def.move.Empty()) text += Statement("move", Text(kPtlMoveWords, def.move.Bits()));
    text += Statement("lod", Text(0.0f)) + "\n";

    text += WriteKeys(def, kEmissionKeys) + "\n";
    text += WriteKeys(def, kAgeKeys) + Statement("\talpha", Text(def.alpha)) + WriteColors(def, "\t");
    text += WriteKeys(def, kBumpKeys) + WriteScaleAndCurves(def, def, "\t") + "\n";
    text += WriteKeys(def, kMotionKeys);
    for (int i = 0; i < def.graphic_count; ++i) text += WriteGraphic(def, i);
    for (int i = 0; i < kCollideSounds; ++i) {
        const std::string& sound = def.collide_sound_names[i];
        if (!sound.empty()) text += Statement(std::string(kCollideSoundKey) + Text(i), sound);
    }
    return text + "\n}\n";
}
