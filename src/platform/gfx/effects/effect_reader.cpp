// platform/gfx/effects/effect_reader.cpp
//
// From an effect's tokens to its parameters and techniques. The grammar stands in docs/effects.md.
#include <algorithm>
#include <bit>
#include <cfloat>
#include <cmath>
#include <map>
#include <set>

#include "core/text/strings.h"
#include "platform/gfx/device.h"
#include "platform/gfx/effects/effect.h"
#include "platform/gfx/effects/effect_states.h"
#include "platform/gfx/effects/effect_tokens.h"
#include "platform/gfx/effects/high_level_functions.h"
#include "platform/gfx/effects/text_cursor.h"

namespace gfx {
namespace {

using Kind = ParameterShape::Kind;

constexpr int kMaxElements = 256;  // of an array: far more than the constant registers hold
constexpr size_t kMaxParameters = 1024;

struct TypeName {
    std::string_view name;
    ParameterShape shape;
};

constexpr TypeName kTypeNames[] = {
    {"vector", {Kind::Numbers, 1, 4}}, {"matrix", {Kind::Numbers, 4, 4}}, {"string", {Kind::String}},
    {"texture", {Kind::Texture}},      {"texture1D", {Kind::Texture}},    {"texture2D", {Kind::Texture}},
    {"texture3D", {Kind::Texture}},    {"textureCube", {Kind::Texture}},
};

// Each may be followed by a size: "float3", "float4x3". The second name is what shaders know it by.
constexpr std::pair<std::string_view, std::string_view> kNumberNames[] = {
    {"float", "float"}, {"half", "float"}, {"double", "float"}, {"int", "int"},
    {"uint", "int"},    {"dword", "int"},  {"bool", "bool"},
};

// They say nothing that a parameter would need to know.
constexpr std::string_view kIdleQualifiers[] = {"const", "uniform", "extern", "volatile", "row_major", "column_major"};

// Keywords, unlike the names of parameters and macros, may be written in any case.
bool IsKeyword(const Token& token, std::string_view keyword) {
    return token.kind == Token::Kind::Word && str_EqualNoCase(token.text, keyword);
}

std::optional<ParameterShape> ShapeOfSize(std::string_view size) {
    const auto is_side = [](char c) { return c >= '1' && c <= '4'; };
    if (size.empty()) return ParameterShape{};
    if (size.size() == 1 && is_side(size[0])) return ParameterShape{Kind::Numbers, 1, size[0] - '0'};
    if (size.size() == 3 && is_side(size[0]) && size[1] == 'x' && is_side(size[2]))
        return ParameterShape{Kind::Numbers, size[0] - '0', size[2] - '0'};
    return std::nullopt;
}

struct ParameterType {
    ParameterShape shape;
    std::string_view number = "float";
    std::string_view name = "";  // as it is written
    bool is_const = false;
};

// Nothing for a word that names no type.
std::optional<ParameterType> TypeOf(const Token& token) {
    if (token.kind != Token::Kind::Word) return std::nullopt;
    for (const TypeName& type : kTypeNames) {
        if (IsKeyword(token, type.name)) return ParameterType{.shape = type.shape, .name = token.text};
    }
    for (const auto& [name, number] : kNumberNames) {
        const std::optional<std::string_view> size = str_PrefixNoCase(token.text, name);
        if (const std::optional<ParameterShape> shape = size ? ShapeOfSize(*size) : std::nullopt)
            return ParameterType{*shape, number, token.text};
    }
    return std::nullopt;
}

// "[2][3]". That of "[]" is 0 until the value is known.
using Lengths = std::vector<int>;

bool CountsItself(const Lengths& lengths) { return !lengths.empty() && lengths[0] == 0; }

int CountOf(const Lengths& lengths) {
    int count = 1;
    for (const int length : lengths) count *= std::max(length, 1);
    return count;
}

// "int Half = 2.5;" is 2.
double ConvertTo(std::string_view number_type, double number) {
    return number_type == "int" ? std::trunc(number) : number_type == "bool" ? number != 0 : number;
}

float ToFloat(double number) { return static_cast<float>(std::clamp<double>(number, -FLT_MAX, FLT_MAX)); }

// `numbers` holds element after element, each row by row. A single number fills them all.
void SetStartValue(EffectParameter& parameter, std::span<const double> numbers) {
    const ParameterShape& shape = parameter.Shape();
    std::vector<Mat4> matrices;
    std::vector<Vec4> vectors;
    size_t next = 0;
    for (int element = 0; element < shape.elements; ++element) {
        Mat4 value = shape.rows > 1 ? kMat4Identity : Mat4{};
        for (int row = 0; row < shape.rows; ++row) {
            for (int column = 0; column < shape.columns; ++column) {
                value.m[row][column] = ToFloat(numbers[next++ % numbers.size()]);
            }
        }
        matrices.push_back(value);
        vectors.push_back(std::bit_cast<Vec4>(value.m[0]));
    }
    if (shape == ParameterShape{}) {
        parameter.SetFloat(vectors[0].x);
    } else if (shape.rows == 1) {
        parameter.SetVectors(vectors);
    } else {
        parameter.SetMatrices(matrices);
    }
}

// A shader, and the states that give it what it reads.
struct PassShader {
    Ref<Shader> shader;
    std::vector<StateAssignment> inputs;
};

// As it is written. Two included files may have the same one, and only one of them its value.
struct Declaration {
    std::string_view type;
    Code head, value;  // what follows the name: up to the "=", and from there on
    bool shared = false;

    static bool HaveSameWords(Code a, Code b) { return std::ranges::equal(a, b, {}, &Token::text, &Token::text); }

    bool IsLike(const Declaration& other) const {
        return type == other.type && shared == other.shared && HaveSameWords(head, other.head) &&
               (value.empty() || other.value.empty() || HaveSameWords(value, other.value));
    }
};

class EffectReader {
public:
    EffectReader(Device& device, std::span<const Token> tokens, const EffectPool& pool, CompiledShaders* compiled)
        : device_(device), in_(tokens), pool_(pool), compiled_(compiled) {}

    void ReadAll() {
        while (!in_.AtEnd()) {
            if (in_.Accept(";")) continue;
            if (AcceptKeyword("technique")) {
                techniques.push_back(ReadTechnique());
            } else if (IsKeyword(in_.Peek(), "vertexshader") || IsKeyword(in_.Peek(), "pixelshader")) {
                ReadNamedShaders();
            } else if (IsSamplerNext()) {
                ReadSamplers();
            } else {
                NoteConstants();
                NoteTypeName();
                if (HighLevelFunctions::IsNext(in_)) {
                    functions_.Read(in_);
                } else {
                    ReadParameters();
                }
            }
        }
        if (techniques.empty()) throw EffectFault(in_.Peek(), "the effect has no technique");
    }

    EffectParameters parameters;
    EffectParameters new_to_pool;
    std::vector<EffectTechnique> techniques;

private:
    bool AcceptKeyword(std::string_view keyword) {
        return IsKeyword(in_.Peek(), keyword) && in_.Accept(in_.Peek().text);
    }

    bool AcceptIdleQualifier() {
        return std::ranges::any_of(kIdleQualifiers, [&](std::string_view word) { return AcceptKeyword(word); });
    }

    // What an "=" or a "[" follows is no name, but a state behind a lost "{".
    std::string ReadOptionalName() {
        TokenCursor ahead = in_;
        if (ahead.Take().kind != Token::Kind::Word || ahead.Peek().Is("=") || ahead.Peek().Is("[")) return {};
        return std::string(in_.Take().text);
    }

    // Numbers

    // One that no parameter can change.
    Formula ReadConstant() { return Formula(in_, {constants_}); }

    // "static const int kBones = 16;" may say how long an array is, what another parameter starts with, or what a
    // state is. Takes nothing: the functions read it too.
    void NoteConstants() {
        const TokenCursor start = in_;
        while (in_.Accept("static") || in_.Accept("const")) {
        }
        if (&in_.Peek() == &start.Peek()) return;
        try {
            const ParameterType type = ReadType();
            do {
                const Token& name = in_.ExpectWord();
                ParameterShape shape = type.shape;
                Lengths lengths = ReadLengths(kMaxElements);
                in_.Expect("=");
                const std::vector<double> numbers = ReadStartValue(type, lengths);
                if (numbers.empty()) break;  // a text
                shape.elements = CountOf(lengths);
                auto constant =
                    std::make_shared<EffectParameter>(std::string(name.text), shape, false, EffectAnnotations{});
                SetStartValue(*constant, numbers);
                constants_[name.text] = {std::move(constant), numbers.front(), type.number != "float"};
            } while (in_.Accept(","));
        } catch (const EffectFault&) {  // a function, or a value that only shaders can work out
        }
        in_ = start;
    }

    // "typedef float4x3 Bone;", which the functions read too.
    void NoteTypeName() {
        TokenCursor ahead = in_;
        if (!ahead.Accept("typedef")) return;
        if (const std::optional<ParameterType> type = TypeOf(ahead.Take())) type_names_[ahead.Take().text] = *type;
    }

    // "[n]" with n from `least` to `most`; `least` when there are no brackets.
    int ReadBracketed(int least, int most) {
        if (!in_.Accept("[")) return least;
        const Token& token = in_.Peek();
        const double number = ReadConstant().Evaluate()[0];
        if (number < least || number > most) {
            throw EffectFault(token, "must be from " + std::to_string(least) + " to " + std::to_string(most));
        }
        in_.Expect("]");
        return static_cast<int>(number);
    }

    // Takes "{" or "float4x4(" and answers the symbol that will close it; an empty text when no list begins here.
    std::string_view AcceptListStart() {
        if (in_.Accept("{")) return "}";
        if (!TypeOf(in_.Peek()) || ComponentsOf(in_.Peek()) > 0) return {};  // a vector is a formula
        in_.Take();
        in_.Expect("(");
        return ")";
    }

    // Lists within lists only group the numbers for the eye.
    std::vector<double> ReadNumbers() {
        std::vector<double> numbers;
        std::vector<std::string_view> open;
        do {
            for (std::string_view end; !(end = AcceptListStart()).empty();) open.push_back(end);
            const Formula item = ReadConstant();
            const Formula::Value value = item.Evaluate();
            numbers.insert(numbers.end(), value.begin(), value.begin() + item.Width());
            while (!open.empty() && (!in_.Accept(",") || in_.Peek().Is(open.back()))) {  // a last comma may follow
                in_.Expect(open.back());
                open.pop_back();
            }
        } while (!open.empty());
        return numbers;
    }

    // Declarations

    ParameterType ReadType() {
        const Token& token = in_.Take();
        if (const std::optional<ParameterType> type = TypeOf(token)) return *type;
        if (const auto named = type_names_.find(token.text); named != type_names_.end()) return named->second;
        throw EffectFault(token, "expected a type");
    }

    std::string ReadString() {
        const Token& token = in_.Take();
        if (token.kind != Token::Kind::String) throw EffectFault(token, "expected a text in quotes");
        std::string text(token.text);
        while (in_.Peek().kind == Token::Kind::String) text += in_.Take().text;
        str_Replace(text, "\\\"", "\"");
        return text;
    }

    EffectAnnotations ReadAnnotations() {
        EffectAnnotations annotations;
        if (!in_.Accept("<")) return annotations;
        while (!in_.Accept(">")) {
            const ParameterShape shape = ReadType().shape;
            EffectAnnotation& annotation = annotations.emplace_back();
            annotation.name = in_.ExpectWord().text;
            in_.Expect("=");
            if (shape.kind == Kind::String) {
                annotation.text = ReadString();
            } else {
                annotation.number = ReadNumbers().front();
            }
            in_.Expect(";");
        }
        return annotations;
    }

    Lengths ReadLengths(int most) {
        Lengths lengths;
        while (in_.Peek().Is("[")) {
            TokenCursor ahead = in_;
            ahead.Take();
            const bool counts_itself = lengths.empty() && ahead.Accept("]");
            lengths.push_back(counts_itself ? 0 : ReadBracketed(1, most / CountOf(lengths)));
            if (counts_itself) in_ = ahead;
        }
        return lengths;
    }

    // As many numbers as the parameter has, or one for all of them. None for a text.
    std::vector<double> ReadStartValue(const ParameterType& type, Lengths& lengths) {
        const Token& start = in_.Peek();
        const ParameterShape& shape = type.shape;
        if (shape.kind == Kind::Texture) throw EffectFault(start, "a texture has no start value");
        if (shape.kind == Kind::String) {
            ReadString();  // no state can read it: strings are there to carry annotations
            return {};
        }
        std::vector<double> numbers = ReadNumbers();
        for (double& number : numbers) number = ConvertTo(type.number, number);
        const int size = shape.rows * shape.columns;
        if (CountsItself(lengths)) {
            const int each = CountOf(lengths);
            lengths[0] = std::clamp<int>(std::ssize(numbers) / (each * size), 1, kMaxElements / each);
        }
        const size_t needed = CountOf(lengths) * size;
        if (!start.Is("{") && lengths.empty() && shape.rows == 1 && numbers.size() > needed)
            numbers.resize(needed);  // of a longer vector it takes the first ones
        if (numbers.size() != needed && numbers.size() != 1) {
            throw EffectFault(start, "expected " + std::to_string(needed) + " numbers");
        }
        return numbers;
    }

    void ReadParameters() {
        const Token* const start = &in_.Peek();
        bool shared = AcceptKeyword("shared");
        while (AcceptIdleQualifier()) shared |= AcceptKeyword("shared");
        const Code qualifiers(start, &in_.Peek());
        ParameterType type = ReadType();
        type.is_const = std::ranges::any_of(qualifiers, [](const Token& word) { return IsKeyword(word, "const"); });
        do {
            ReadParameter(type, shared);
        } while (in_.Accept(","));
        in_.Expect(";");
    }

    void ReadParameter(const ParameterType& type, bool shared) {
        const Token& name = in_.ExpectWord();
        ParameterShape shape = type.shape;
        Lengths lengths = ReadLengths(shape.kind == Kind::Numbers ? kMaxElements : 1);
        ReadSemantic();
        EffectAnnotations annotations = ReadAnnotations();
        const Token& value = in_.Peek();
        std::vector<double> numbers;
        if (CountsItself(lengths) || in_.Peek().Is("=")) {
            in_.Expect("=");
            numbers = ReadStartValue(type, lengths);
        }
        if (Declare(name, {type.name, {&name + 1, &value}, {&value, &in_.Peek()}, shared})) {
            if (parameters.size() == kMaxParameters) throw EffectFault(name, "too many parameters");
            shape.elements = CountOf(lengths);
            auto parameter =
                std::make_shared<EffectParameter>(std::string(name.text), shape, shared, std::move(annotations));
            parameters.push_back(shared ? Share(name, parameter) : parameter);
            if (shape.kind == Kind::Numbers)
                functions_.AddParameter({name.text, type.number, shape, lengths, type.is_const});
            if (type.number == "int") whole_numbers_.insert(name.text);
        }
        const bool is_set = shared && FindParameter(pool_.parameters, name.text);  // by another effect
        if (!numbers.empty() && !is_set) SetStartValue(*FindParameter(parameters, name.text), numbers);
    }

    // ": WORLD" is for editing tools. Answers the number of ": register(s2)" or ": register(ps, s0[2])", and -1 when
    // pixel shaders have none.
    int ReadSemantic() {
        int place = -1;
        while (in_.Accept(":")) {
            if (!in_.ExpectWord().Is("register")) continue;
            in_.Expect("(");
            const bool is_for_vertices = str_PrefixNoCase(in_.Peek().text, "vs").has_value();
            const Token* name = &in_.ExpectWord();
            if (in_.Accept(",")) name = &in_.ExpectWord();
            const std::optional<uint8_t> number = TextCursor{name->text.substr(1)}.TakeNumber<uint8_t>();
            const int stage = number.value_or(kStageCount) + ReadBracketed(0, kVertexConstantCount - 1);
            if (!is_for_vertices && stage < kStageCount) place = stage;
            in_.Expect(")");
        }
        return place;
    }

    bool IsSamplerNext() const {
        TokenCursor ahead = in_;
        while (std::ranges::any_of(kIdleQualifiers, [&](auto word) { return ahead.Peek().Is(word); })) ahead.Take();
        return str_PrefixNoCase(ahead.Peek().text, "sampler").has_value();
    }

    void ReadSamplers() {
        while (AcceptIdleQualifier()) {
        }
        const Token& type = in_.Take();
        do {
            ReadSampler(type);
        } while (in_.Accept(","));
        in_.Expect(";");
    }

    void ReadSampler(const Token& type) {
        const Token& name = in_.ExpectWord();
        const int stage = ReadSemantic();
        ReadAnnotations();
        const Token& value = in_.Peek();
        std::vector<StateAssignment> states;
        if (in_.Accept("=") && !AcceptKeyword("sampler_state")) throw EffectFault(in_.Peek(), "expected sampler_state");
        if (&in_.Peek() != &value || in_.Peek().Is("{")) states = ReadSamplerStates();
        if (Declare(name, {type.text, {&name + 1, &value}, {&value, &in_.Peek()}}))
            functions_.AddSampler(name.text, type.text, stage);
        std::vector<StateAssignment>& known = samplers_[name.text];
        if (!states.empty()) known = std::move(states);
    }

    std::vector<StateAssignment> ReadSamplerStates() {
        std::vector<StateAssignment> states;
        in_.Expect("{");
        while (!in_.Accept("}")) {
            const Token& state = in_.Peek();
            states.push_back(ReadAssignment());
            const StateGroup group = states.back().rule->group;
            if (group != StateGroup::Sampler && group != StateGroup::Texture && group != StateGroup::Idle)
                throw EffectFault(state, "no state of a sampler");
        }
        return states;
    }

    // The first declaration in a pool makes the parameter; later ones join it and leave its value alone.
    std::shared_ptr<EffectParameter> Share(const Token& name, const std::shared_ptr<EffectParameter>& declared) {
        const std::shared_ptr<EffectParameter> known = FindParameter(pool_.parameters, name.text);
        if (!known) return new_to_pool.emplace_back(declared);
        if (known->Shape() != declared->Shape()) throw EffectFault(name, "another effect shares it with another type");
        return known;
    }

    // False when the same has been declared before.
    bool Declare(const Token& name, const Declaration& declaration) {
        const auto [known, is_new] = declared_.emplace(name.text, declaration);
        if (!is_new && !known->second.IsLike(declaration)) throw EffectFault(name, "the name is taken");
        if (known->second.value.empty()) known->second.value = declaration.value;
        return is_new;
    }

    // Shaders

    // One, or a table of them.
    void ReadNamedShaders() {
        const StateRule& rule = *FindStateRule(in_.Take().text);
        const Token& name = in_.ExpectWord();
        const bool is_table = !ReadLengths(kMaxElements).empty();
        in_.Expect("=");
        if (is_table) in_.Expect("{");
        auto shaders = std::make_shared<ShaderTable>();
        do {
            const Token& start = in_.Peek();
            PassShader shader = ReadShader(rule);
            PassStates& states = shaders->emplace_back();
            states.Add({.rule = &rule, .shader = std::move(shader.shader)});
            for (StateAssignment& input : shader.inputs) {
                if (input.table) throw EffectFault(start, "only a pass can choose a shader");
                states.Add(std::move(input));
            }
        } while (is_table && in_.Accept(",") && !in_.Peek().Is("}"));
        if (is_table) in_.Expect("}");
        shaders_[name.text] = std::move(shaders);
        Declare(name, {"shader", {}, {&name + 1, &in_.Peek()}});
        in_.Expect(";");
    }

    // Shaders and samplers may be named in brackets. Answers the one that has to close it, if any.
    std::string_view AcceptReferenceStart() { return in_.Accept("<") ? ">" : in_.Accept("(") ? ")" : ""; }

    PassShader ReadShader(const StateRule& rule) {
        const std::string_view end = AcceptReferenceStart();
        const Token& start = in_.Take();
        PassShader shader;
        if (IsKeyword(start, "asm")) {
            shader = {ReadAssembler(start)};
        } else if (IsKeyword(start, "compile")) {
            shader = Compile(start);
        } else if (const auto named = shaders_.find(start.text); named != shaders_.end()) {
            const std::vector<StateAssignment>& first = named->second->front().all;
            shader = {first[0].shader, {first.begin() + 1, first.end()}};
            if (in_.Accept("[")) shader.inputs = {ReadChoice(first[0], named->second)};
        } else if (!IsKeyword(start, "null")) {
            throw EffectFault(start, start.kind == Token::Kind::Word ? "unknown shader" : "expected a shader");
        }
        if (!end.empty()) in_.Expect(end);
        const bool is_vertex_state = rule.group == StateGroup::VertexShader;
        if (shader.shader && (shader.shader->Kind() == ShaderKind::Vertex) != is_vertex_state)
            throw EffectFault(start, "the shader is of the other kind");
        return shader;
    }

    // The index may change with each draw, and the shader with it.
    StateAssignment ReadChoice(StateAssignment choice, std::shared_ptr<const ShaderTable> table) {
        choice.formula =
            Formula(in_, {.constants = constants_, .parameters = &parameters, .whole_numbers = &whole_numbers_});
        for (const PassStates& states : *table)  // the pass has a shader to unbind if only one of them isn't NULL
            if (!choice.shader) choice.shader = states.all[0].shader;
        choice.table = std::move(table);
        in_.Expect("]");
        return choice;
    }

    PassShader Compile(const Token& start) {
        const CompiledShader compiled = functions_.Compile(in_, compiled_);
        PassShader result = {device_.CreateShader(compiled.code)};
        if (!result.shader) throw EffectFault(start, "the device takes no more shaders");

        const bool is_vertex = result.shader->Kind() == ShaderKind::Vertex;
        const StateRule* const constants = FindStateRule(is_vertex ? "VertexShaderConstant" : "PixelShaderConstant");
        for (const auto& [name, first_register] : compiled.constants)
            result.inputs.push_back({constants, first_register, FindParameter(parameters, name)});
        for (const auto& [name, stage] : compiled.samplers) AddSampler(name, stage, result.inputs);
        return result;
    }

    void AddSampler(std::string_view name, int stage, std::vector<StateAssignment>& states) const {
        for (StateAssignment state : samplers_.find(name)->second) {
            state.index = stage;
            states.push_back(std::move(state));
        }
    }

    // The block as the assembler wants it: line by line, with the macros filled in.
    Ref<Shader> ReadAssembler(const Token& start) {
        const Token& bracket = in_.Peek();
        in_.Expect("{");
        std::string text, error;
        std::vector<const Token*> lines = {&in_.Peek()};
        for (const Token* last = &in_.Peek(); !in_.AtEnd() && !in_.Peek().Is("}");) {
            const Token& token = in_.Take();
            if (token.Is("{")) throw EffectFault(bracket, "no bracket closes it");
            if (token.line != last->line || token.file != last->file) {
                text += '\n';
                lines.push_back(&token);
            } else if (token.follows_blank && !text.empty()) {
                text += ' ';
            }
            text += token.text;
            last = &token;
        }
        in_.Expect("}");
        if (Ref<Shader> shader = device_.CreateShader(text, &error)) return shader;
        TextCursor reason{error};
        const size_t line = reason.Take("line ") ? reason.TakeNumber<size_t>().value_or(0) : 0;
        if (line == 0 || line > lines.size()) throw EffectFault(start, error);
        reason.Take(": ");
        throw EffectFault(*lines[line - 1], reason.rest);
    }

    // Techniques

    EffectTechnique ReadTechnique() {
        EffectTechnique technique{ReadOptionalName(), ReadAnnotations()};
        in_.Expect("{");
        while (!in_.Accept("}")) {
            if (in_.Accept(";")) continue;
            if (!AcceptKeyword("pass")) in_.Expect("}");
            technique.passes.push_back(ReadPass());
        }
        return technique;
    }

    EffectPass ReadPass() {
        EffectPass pass{ReadOptionalName(), ReadAnnotations()};
        in_.Expect("{");
        auto states = std::make_shared<PassStates>();
        while (!in_.Accept("}")) {
            if (in_.Accept(";")) continue;
            std::vector<StateAssignment> inputs;
            states->Add(ReadAssignment(&inputs));
            for (StateAssignment& input : inputs) states->Add(std::move(input));
        }
        pass.states = std::move(states);
        return pass;
    }

    // `inputs` gets the states that come along with a compiled shader, or that a sampler stands for.
    StateAssignment ReadAssignment(std::vector<StateAssignment>* inputs = nullptr) {
        const Token& name = in_.ExpectWord();
        StateAssignment state{FindStateRule(name.text)};
        if (!state.rule) throw EffectFault(name, "unknown state");
        state.index = ReadBracketed(0, state.rule->IndexCount() - 1);
        in_.Expect("=");
        if (state.rule->type == StateType::Shader) {
            PassShader shader = ReadShader(*state.rule);
            state.shader = std::move(shader.shader);
            if (inputs) *inputs = std::move(shader.inputs);
        } else if (state.rule->type == StateType::Sampler) {
            const std::string_view end = AcceptReferenceStart();
            const Token& sampler = in_.ExpectWord();
            if (!samplers_.contains(sampler.text)) throw EffectFault(sampler, "unknown sampler");
            if (inputs) AddSampler(sampler.text, state.index, *inputs);
            if (!end.empty()) in_.Expect(end);
        } else {
            ReadValue(state);
        }
        in_.Expect(";");

        if (state.rule->type == StateType::Registers && state.parameter &&
            state.index + RegisterCount(state.parameter->Shape()) > state.rule->IndexCount()) {
            throw EffectFault(name, "the parameter runs past the last register");
        }
        return state;
    }

    void ReadValue(StateAssignment& state) {
        Formula formula(in_, {.constants = constants_,
                              .state = state.rule,
                              .parameters = &parameters,
                              .whole_numbers = &whole_numbers_});
        state.parameter = formula.AsParameter();
        if (formula.IsConstant()) state.word = WordOf(formula.Evaluate()[0]);
        const bool is_word = formula.IsConstant() && state.rule->type == StateType::Word;
        if (!state.parameter && !is_word) state.formula = std::move(formula);
    }

    Device& device_;
    TokenCursor in_;
    const EffectPool& pool_;
    CompiledShaders* compiled_;
    HighLevelFunctions functions_;
    FormulaConstants constants_;
    std::map<std::string_view, ParameterType> type_names_;
    std::set<std::string_view> whole_numbers_;  // the parameters that are int
    std::map<std::string_view, Declaration> declared_;
    std::map<std::string_view, std::shared_ptr<const ShaderTable>> shaders_;  // a single one is a table too
    std::map<std::string_view, std::vector<StateAssignment>> samplers_;       // what each sets at its stage
};

}  // namespace

std::unique_ptr<Effect> Effect::Create(Device& device, const EffectSource& source, EffectPool& pool,
                                       std::string* error) {
    TokenList list;
    try {
        list = Preprocess(source);
        EffectReader reader(device, list.tokens, pool, source.compiled);
        reader.ReadAll();
        pool.parameters.insert(pool.parameters.end(), reader.new_to_pool.begin(), reader.new_to_pool.end());
        return std::make_unique<Effect>(device, std::move(reader.parameters), std::move(reader.techniques));
    } catch (const EffectFault& fault) {
        if (error) *error = fault.line + list.remark;
        return nullptr;
    }
}

}  // namespace gfx
