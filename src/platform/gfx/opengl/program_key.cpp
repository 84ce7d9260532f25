// platform/gfx/opengl/program_key.cpp
#include "platform/gfx/opengl/program_key.h"

#include <cstdio>

#include "platform/gfx/effects/shader_code.h"
#include "platform/gfx/effects/text_cursor.h"

namespace gfx {
namespace {

// Boils the device's states down to a key for the program a draw needs, and turns such keys into
// text and back. KeyOfState settles the vertex path first, then takes either the pixel shader's
// hash or the stages, and looks up texture kinds last, when sampled_stages is known. Writing and
// reading text share the tables below. AddStage serves both the states and the text, so both find
// the sampled stages by one rule.
constexpr uint8_t kReadsArg0 = 1, kReadsArg1 = 2, kReadsArg2 = 4, kReadsBoth = kReadsArg1 | kReadsArg2;

struct Operation {
    TexOp op;
    std::string_view name;
    // Bit n stands for argument n: lerp has 1 | 2 | 4 = 7, select2 only 4.
    uint8_t reads;
};

// CombinerText searches by operation and ReadCombiner by name, so neither may appear twice, and no
// name may hold a '('.
constexpr Operation kOperations[] = {
    {TexOp::SelectArg1, "select1", kReadsArg1},
    {TexOp::SelectArg2, "select2", kReadsArg2},
    {TexOp::Modulate, "modulate", kReadsBoth},
    {TexOp::Modulate2x, "modulate2x", kReadsBoth},
    {TexOp::Modulate4x, "modulate4x", kReadsBoth},
    {TexOp::Add, "add", kReadsBoth},
    {TexOp::AddSigned, "addsigned", kReadsBoth},
    {TexOp::Subtract, "subtract", kReadsBoth},
    {TexOp::DotProduct3, "dot3", kReadsBoth},
    {TexOp::Lerp, "lerp", kReadsArg0 | kReadsBoth},
    {TexOp::AddSigned2x, "addsigned2x", kReadsBoth},
    {TexOp::AddSmooth, "addsmooth", kReadsBoth},
    {TexOp::BlendDiffuseAlpha, "blenddiffuse", kReadsBoth},
    {TexOp::BlendTextureAlpha, "blendtexture", kReadsBoth},
    {TexOp::BlendFactorAlpha, "blendfactor", kReadsBoth},
    {TexOp::BlendTextureAlphaPM, "blendtexturepm", kReadsBoth},
    {TexOp::BlendCurrentAlpha, "blendcurrent", kReadsBoth},
    {TexOp::ModulateAlphaAddColor, "alphaaddcolor", kReadsBoth},
    {TexOp::ModulateColorAddAlpha, "coloraddalpha", kReadsBoth},
    {TexOp::ModulateInvAlphaAddColor, "invalphaaddcolor", kReadsBoth},
    {TexOp::ModulateInvColorAddAlpha, "invcoloraddalpha", kReadsBoth},
    {TexOp::MultiplyAdd, "multiplyadd", kReadsArg0 | kReadsBoth},
    {TexOp::BumpEnvMap, "bump", kReadsArg1},
    {TexOp::BumpEnvMapLuminance, "bumplight", kReadsArg1},
};

// By operation; 0 for a number that is none.
constexpr auto kReads = [] {
    std::array<uint8_t, 256> reads = {};
    for (const Operation& row : kOperations) reads[static_cast<int>(row.op)] = row.reads;
    return reads;
}();

// The index is the source's number in an argument, for writing and reading alike, so the order
// must follow the kArg... values up to kArgTemp.
constexpr std::string_view kSourceNames[] = {"diffuse", "current", "texture", "factor", "specular", "temp"};
constexpr std::string_view kKindLetters = "fcv";
constexpr std::string_view kPathNames[] = {"world", "lit", "manylit", "screen"};  // by VertexPath

constexpr std::pair<uint8_t, std::string_view> kAdditions[] = {{kAddsFogOnScreen, "+fog"},
                                                               {kAddsSpecular, "+specular"}};

constexpr Combiner kHandOn = {static_cast<uint8_t>(TexOp::SelectArg1), {0, kArgCurrent, 0}};

uint8_t SoundArgument(uint32_t arg) {
    // A source past kArgTemp would index beyond kSourceNames. Bits other than the source,
    // complement and alpha flags are dropped, so they make no new key.
    const uint32_t source = arg & kArgSourceMask;
    return (source <= kArgTemp ? source : kArgCurrent) | (arg & (kArgComplement | kArgAlphaReplicate));
}

Combiner CombinerOfState(const DeviceState& state, int stage, TS op_state, const std::array<TS, 3>& arg_states) {
    const uint32_t op = state.Get(stage, op_state);
    if (op == static_cast<uint32_t>(TexOp::Disable)) return kHandOn;
    // The size is checked first, since a state holds 32 bits. An unknown operation still takes
    // argument 1 from the states, unlike a disabled one.
    Combiner combiner = {op < kReads.size() && kReads[op] ? static_cast<uint8_t>(op) : kHandOn.op};
    for (int arg = 0; arg < 3; ++arg)
        if (combiner.Reads(arg)) combiner.args[arg] = SoundArgument(state.Get(stage, arg_states[arg]));
    return combiner;
}

bool ReadsTexture(const Combiner& combiner) {
    const TexOp op = static_cast<TexOp>(combiner.op);
    // These operations read the texture without naming it as an argument.
    return op == TexOp::BlendTextureAlpha || op == TexOp::BlendTextureAlphaPM || op == TexOp::BumpEnvMap ||
           op == TexOp::BumpEnvMapLuminance ||
           std::ranges::any_of(combiner.args, [](uint8_t arg) { return (arg & kArgSourceMask) == kArgTexture; });
}

void AddStage(ProgramKey& key, const StageKey& stage) {
    // stage_count is still the new stage's own number here, so the bit has to be set before the
    // count goes up.
    if (ReadsTexture(stage.color) || ReadsTexture(stage.alpha)) key.sampled_stages |= 1 << key.stage_count;
    key.stages[key.stage_count++] = stage;
}

void AddStagesOfState(ProgramKey& key, const DeviceState& state) {
    // The first disabled colour operation ends the chain, whatever later stages hold.
    for (int n = 0; n < kStageCount && state.Get(n, TS::ColorOp) != static_cast<uint32_t>(TexOp::Disable); ++n) {
        StageKey stage = {CombinerOfState(state, n, TS::ColorOp, {TS::ColorArg0, TS::ColorArg1, TS::ColorArg2}),
                          kHandOn, state.Get(n, TS::ResultArg) == kArgTemp};
        // A dot product of colours fills alpha as well.
        if (stage.color.op != static_cast<uint8_t>(TexOp::DotProduct3))
            stage.alpha = CombinerOfState(state, n, TS::AlphaOp, {TS::AlphaArg0, TS::AlphaArg1, TS::AlphaArg2});
        AddStage(key, stage);
    }
}

std::string HashText(const char* prefix, uint32_t hash) {
    char text[16];
    std::snprintf(text, sizeof text, "%s%08x", prefix, hash);
    return text;
}

// Lists only the arguments that are read: modulate of the texture's complement and the diffuse
// alpha gives "modulate(1-texture,diffuse.a)".
std::string CombinerText(const Combiner& combiner) {
    std::string text(std::ranges::find(kOperations, static_cast<TexOp>(combiner.op), &Operation::op)->name);
    char separator = '(';
    for (int n = 0; n < 3; ++n) {
        if (!combiner.Reads(n)) continue;
        const uint8_t arg = combiner.args[n];
        text += separator;
        if (arg & kArgComplement) text += "1-";
        text += kSourceNames[arg & kArgSourceMask];
        if (arg & kArgAlphaReplicate) text += ".a";
        separator = ',';
    }
    return text + ')';
}

bool ReadCombiner(TextCursor& in, Combiner& combiner) {
    const Operation* operation = std::ranges::find(kOperations, in.TakeUntil('('), &Operation::name);
    if (operation == std::end(kOperations)) return false;
    // Has to be set before the loop, where Reads looks the operation up.
    combiner.op = static_cast<uint8_t>(operation->op);
    for (int n = 0; n < 3; ++n) {
        if (!combiner.Reads(n)) continue;
        const uint32_t complement = in.Take("1-") ? kArgComplement : 0;
        const auto source = std::ranges::find(kSourceNames, in.TakeLetters()) - kSourceNames;
        if (source == std::ssize(kSourceNames)) return false;
        combiner.args[n] = source | complement | (in.Take(".a") ? kArgAlphaReplicate : 0);
        in.Take(",");
    }
    return in.Take(")");
}

bool ReadStages(TextCursor& in, ProgramKey& key) {
    while (!in.AtEnd()) {
        StageKey stage;
        // The count comes first: a line with too many stages must not reach AddStage, which would
        // write past the array.
        if (key.stage_count == kStageCount || !ReadCombiner(in, stage.color) || !in.Take("/") ||
            !ReadCombiner(in, stage.alpha))
            return false;
        stage.into_temp = in.Take(">temp");
        in.Take(" ");
        AddStage(key, stage);
    }
    return true;
}

}  // namespace

bool Combiner::Reads(int arg) const { return kReads[op] >> arg & 1; }

size_t ProgramKeyHash::operator()(const ProgramKey& key) const {
    // The hash runs over raw bytes, and padding could differ between equal keys.
    static_assert(std::has_unique_object_representations_v<ProgramKey>);
    // Unused stages are left out, which works only while stages is the last member.
    const size_t used = offsetof(ProgramKey, stages) + key.stage_count * sizeof(StageKey);
    return std::hash<std::string_view>()({reinterpret_cast<const char*>(&key), used});
}

VertexPath PathOfState(const DeviceState& state, bool pre_transformed) {
    // Vertices already in screen space bypass the vertex shader and the lights, so this test comes
    // first.
    if (pre_transformed) return VertexPath::Screen;
    if (state.vertex_shader) return VertexPath::Shader;
    // Lighting without any light counts as World. With kFewLights at 3, three lights give Lit and
    // four ManyLit.
    if (!state.Get(RS::Lighting) || state.enabled_lights.empty()) return VertexPath::World;
    return state.enabled_lights.size() <= kFewLights ? VertexPath::Lit : VertexPath::ManyLit;
}

ProgramKey KeyOfState(const DeviceState& state, bool pre_transformed) {
    ProgramKey key;
    key.path = PathOfState(state, pre_transformed);
    if (key.path == VertexPath::Screen && state.Get(RS::FogEnable)) key.additions |= kAddsFogOnScreen;
    if (!state.pixel_shader && state.Get(RS::SpecularEnable)) key.additions |= kAddsSpecular;
    // Left at 0 when pre-transformed vertices bypass a shader that is set, so that it doesn't
    // split the keys.
    if (key.path == VertexPath::Shader) key.vertex_shader = state.vertex_shader->Code()->hash;
    if (state.pixel_shader) {
        const ShaderCode& code = *state.pixel_shader->Code();
        key.pixel_shader = code.hash;
        key.sampled_stages = code.sampled_stages;
        key.kinds = code.kinds;
        // Here the kinds come from the code; for other models the loop below replaces them with
        // those of the textures that are set.
        if (code.model == ShaderModel::HighLevelPixel) return key;
    } else {
        AddStagesOfState(key, state);
    }
    // Ends after the highest sampled stage: for 0b101 it visits 0 to 2 and skips 1.
    for (int n = 0; key.sampled_stages >> n; ++n)
        if (key.Samples(n) && state.textures[n]) key.kinds[n] = state.textures[n]->Kind();
    return key;
}

std::string KeyToText(const ProgramKey& key) {
    std::string text = key.path == VertexPath::Shader ? HashText("vs:", key.vertex_shader)
                                                      : std::string(kPathNames[static_cast<size_t>(key.path)]);
    for (const auto& [addition, word] : kAdditions)
        if (key.additions & addition) text += word;
    text += ' ';
    // Writes at least one character, so the word is never missing: nothing sampled gives "-", a
    // flat stage 0 and a cube stage 2 give "f-c".
    for (int n = 0; n == 0 || key.sampled_stages >> n; ++n)
        text += key.Samples(n) ? kKindLetters[static_cast<int>(key.kinds[n])] : '-';
    if (key.pixel_shader) text += HashText(" ps:", key.pixel_shader);
    for (const StageKey& stage : std::span(key.stages).first(key.stage_count))
        text += ' ' + CombinerText(stage.color) + '/' + CombinerText(stage.alpha) + (stage.into_temp ? ">temp" : "");
    return text;
}

std::optional<ProgramKey> KeyFromText(std::string_view line) {
    constexpr int kHexadecimal = 16;
    ProgramKey key;
    TextCursor in{line};
    TextCursor words{in.TakeUntil(' ')};
    const std::string_view path = words.TakeUntil('+');
    for (const std::string_view word : Split(words.rest, '+'))
        for (const auto& [addition, name] : kAdditions)
            if (word == name.substr(1)) key.additions |= addition;
    const auto name = std::ranges::find(kPathNames, path);
    // A word that is no path name lands one past the table, at 4, which is VertexPath::Shader; the
    // hash then decides.
    key.path = static_cast<VertexPath>(name - std::begin(kPathNames));
    if (TextCursor hash{path}; key.path == VertexPath::Shader) {
        if (hash.Take("vs:")) key.vertex_shader = hash.TakeNumber<uint32_t>(kHexadecimal).value_or(0);
        if (!key.vertex_shader) return std::nullopt;
    }

    // Cut to kStageCount so that kinds is not overrun below; a longer word then fails the
    // comparison at the end.
    const std::string_view letters = in.TakeUntil(' ').substr(0, kStageCount);
    if (in.Take("ps:")) {
        key.pixel_shader = in.TakeNumber<uint32_t>(kHexadecimal).value_or(0);
    } else if (!ReadStages(in, key)) {
        return std::nullopt;
    }
    for (size_t n = 0; n < letters.size(); ++n) {
        const size_t kind = kKindLetters.find(letters[n]);
        if (kind == std::string_view::npos) continue;
        key.kinds[n] = static_cast<TextureKind>(kind);
        // Only the letters tell what a pixel shader samples; for stages AddStage has already
        // worked it out.
        if (key.pixel_shader) key.sampled_stages |= 1 << n;
    }
    // Whatever was skipped or is at odds with the rest shows when the key is written again.
    return KeyToText(key) == line ? std::optional(key) : std::nullopt;
}

}  // namespace gfx
