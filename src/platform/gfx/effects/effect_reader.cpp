// platform/gfx/effects/effect_reader.cpp
//
// From an effect's tokens to its parameters and techniques. The grammar stands in docs/effects.md.
#include <algorithm>
#include <bit>
#include <cfloat>
#include <map>

#include "core/text/strings.h"
#include "platform/gfx/device.h"
#include "platform/gfx/effects/effect.h"
#include "platform/gfx/effects/effect_states.h"
#include "platform/gfx/effects/effect_tokens.h"

namespace gfx {
namespace {

using Kind = ParameterShape::Kind;

constexpr int kMaxElements = 256;  // of an array: far more than the constant registers hold
constexpr size_t kMaxParameters = 1024;

constexpr std::string_view kNoHighLevelShaders = "high-level shader code is not supported; write an asm block";

struct TypeName {
    std::string_view name;
    ParameterShape shape;
};

constexpr TypeName kTypeNames[] = {
    {"bool", {}},
    {"int", {}},
    {"dword", {}},
    {"float", {}},
    {"vector", {Kind::Numbers, 1, 4}},
    {"matrix", {Kind::Numbers, 4, 4}},
    {"string", {Kind::String}},
    {"texture", {Kind::Texture}},
    {"texture2D", {Kind::Texture}},
    {"texture3D", {Kind::Texture}},
    {"textureCube", {Kind::Texture}},
};

// Keywords, unlike the names of parameters and macros, may be written in any case.
bool IsKeyword(const Token& token, std::string_view keyword) {
    return token.kind == Token::Kind::Word && str_EqualNoCase(token.text, keyword);
}

bool BeginsHighLevelCode(const Token& token) {
    return IsKeyword(token, "struct") || IsKeyword(token, "void") || IsKeyword(token, "compile") ||
           str_PrefixNoCase(token.text, "sampler");
}

// Nothing for a word that names no type.
std::optional<ParameterShape> ShapeOf(const Token& token) {
    for (const TypeName& type : kTypeNames) {
        if (IsKeyword(token, type.name)) return type.shape;
    }
    const std::optional<std::string_view> suffix = str_PrefixNoCase(token.text, "float");
    if (token.kind != Token::Kind::Word || !suffix) return std::nullopt;
    const std::string_view size = *suffix;  // "3" or "4x3"
    const auto is_side = [](char c) { return c >= '1' && c <= '4'; };
    if (size.size() == 1 && is_side(size[0])) return ParameterShape{Kind::Numbers, 1, size[0] - '0'};
    if (size.size() == 3 && is_side(size[0]) && size[1] == 'x' && is_side(size[2])) {
        return ParameterShape{Kind::Numbers, size[0] - '0', size[2] - '0'};
    }
    return std::nullopt;
}

bool IsSingleNumber(const ParameterShape& shape) { return shape == ParameterShape{}; }

bool Suits(const ParameterShape& shape, StateType type) {
    const bool numbers = shape.kind == Kind::Numbers;
    switch (type) {
        case StateType::Word:
        case StateType::Float: return IsSingleNumber(shape);
        case StateType::Color:
        case StateType::Vector: return numbers && shape.rows == 1 && shape.elements == 1;
        case StateType::Registers: return numbers;
        case StateType::Matrix: return numbers && shape.rows > 1 && shape.elements == 1;
        case StateType::Texture: return shape.kind == Kind::Texture;
        default: return false;
    }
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
    if (IsSingleNumber(shape)) {
        parameter.SetFloat(vectors[0].x);
    } else if (shape.rows == 1) {
        parameter.SetVectors(vectors);
    } else {
        parameter.SetMatrices(matrices);
    }
}

class EffectReader {
public:
    EffectReader(Device& device, std::span<const Token> tokens, const EffectPool& pool)
        : device_(device), in_(tokens), pool_(pool) {}

    void ReadAll() {
        while (!in_.AtEnd()) {
            if (in_.Accept(";")) continue;
            if (AcceptKeyword("technique")) {
                techniques.push_back(ReadTechnique());
            } else if (AcceptKeyword("vertexshader") || AcceptKeyword("pixelshader")) {
                ReadNamedShader();
            } else {
                ReadParameter();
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

    std::string ReadOptionalName() {
        return in_.Peek().kind == Token::Kind::Word ? std::string(in_.Take().text) : std::string();
    }

    // Numbers

    double ReadNumber() {
        if (AcceptKeyword("true")) return 1;
        if (AcceptKeyword("false")) return 0;
        return in_.Accept("-") ? -NumberOf(in_.Take()) : NumberOf(in_.Take());
    }

    // "[n]" with n from `least` to `most`; `least` when there are no brackets.
    int ReadBracketed(int least, int most) {
        if (!in_.Accept("[")) return least;
        const Token& token = in_.Take();
        const double number = NumberOf(token);
        if (number < least || number > most) {
            throw EffectFault(token, "must be from " + std::to_string(least) + " to " + std::to_string(most));
        }
        in_.Expect("]");
        return static_cast<int>(number);
    }

    // Takes "{" or "float4(" and answers the symbol that will close it; an empty text when no list begins here.
    std::string_view AcceptListStart() {
        if (in_.Accept("{")) return "}";
        if (!ShapeOf(in_.Peek())) return {};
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
            numbers.push_back(ReadNumber());
            while (!open.empty() && !in_.Accept(",")) {
                in_.Expect(open.back());
                open.pop_back();
            }
        } while (!open.empty());
        return numbers;
    }

    // Declarations

    ParameterShape ReadType() {
        const Token& token = in_.Take();
        if (const std::optional<ParameterShape> shape = ShapeOf(token)) return *shape;
        throw EffectFault(token, BeginsHighLevelCode(token) ? kNoHighLevelShaders : "expected a type");
    }

    std::string ReadString() {
        const Token& token = in_.Take();
        if (token.kind != Token::Kind::String) throw EffectFault(token, "expected a text in quotes");
        return std::string(token.text);
    }

    EffectAnnotations ReadAnnotations() {
        EffectAnnotations annotations;
        if (!in_.Accept("<")) return annotations;
        while (!in_.Accept(">")) {
            const ParameterShape shape = ReadType();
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

    void ReadStartValue(EffectParameter& parameter) {
        const ParameterShape& shape = parameter.Shape();
        const Token& start = in_.Peek();
        if (shape.kind == Kind::Texture) throw EffectFault(start, "a texture has no start value");
        if (shape.kind == Kind::String) {
            ReadString();  // no state can read it: strings are there to carry annotations
            return;
        }
        const std::vector<double> numbers = ReadNumbers();
        const size_t needed = shape.elements * shape.rows * shape.columns;
        if (numbers.size() != needed && numbers.size() != 1) {
            throw EffectFault(start, "expected " + std::to_string(needed) + " numbers");
        }
        SetStartValue(parameter, numbers);
    }

    void ReadParameter() {
        const bool shared = AcceptKeyword("shared");
        AcceptKeyword("const");
        ParameterShape shape = ReadType();
        const Token& name = ReadNewName();
        if (in_.Peek().Is("(")) throw EffectFault(name, kNoHighLevelShaders);
        if (parameters.size() == kMaxParameters) throw EffectFault(name, "too many parameters");
        shape.elements = ReadBracketed(1, shape.kind == Kind::Numbers ? kMaxElements : 1);
        if (in_.Accept(":")) in_.ExpectWord();  // a semantic, for editing tools
        auto parameter = std::make_shared<EffectParameter>(std::string(name.text), shape, shared, ReadAnnotations());
        if (in_.Accept("=")) ReadStartValue(*parameter);
        in_.Expect(";");
        parameters.push_back(shared ? Share(name, parameter) : parameter);
    }

    // The first declaration in a pool makes the parameter; later ones join it and leave its value alone.
    std::shared_ptr<EffectParameter> Share(const Token& name, const std::shared_ptr<EffectParameter>& declared) {
        const std::shared_ptr<EffectParameter> known = FindParameter(pool_.parameters, name.text);
        if (!known) return new_to_pool.emplace_back(declared);
        if (known->Shape() != declared->Shape()) throw EffectFault(name, "another effect shares it with another type");
        return known;
    }

    const Token& ReadNewName() {
        const Token& name = in_.ExpectWord();
        if (FindParameter(parameters, name.text) || shaders_.contains(name.text)) {
            throw EffectFault(name, "the name is taken");
        }
        return name;
    }

    // Shaders

    void ReadNamedShader() {
        const Token& name = ReadNewName();
        in_.Expect("=");
        shaders_[name.text] = ReadShader();
        in_.Expect(";");
    }

    Ref<Shader> ReadShader() {
        const Token& start = in_.Take();
        if (IsKeyword(start, "null")) return nullptr;
        if (IsKeyword(start, "asm")) return Assemble(start, ReadAsmText());
        if (!start.Is("<"))
            throw EffectFault(start, BeginsHighLevelCode(start) ? kNoHighLevelShaders : "expected a shader");

        const Token& name = in_.ExpectWord();
        const auto found = shaders_.find(name.text);
        if (found == shaders_.end()) throw EffectFault(name, "unknown shader");
        in_.Expect(">");
        return found->second;
    }

    // The block as the assembler wants it: line by line, with the macros filled in.
    std::string ReadAsmText() {
        in_.Expect("{");
        std::string text;
        for (const Token* last = &in_.Peek(); !in_.AtEnd() && !in_.Peek().Is("}");) {
            const Token& token = in_.Take();
            if (token.line != last->line || token.file != last->file) {
                text += '\n';
            } else if (token.follows_blank && !text.empty()) {
                text += ' ';
            }
            text += token.text;
            last = &token;
        }
        in_.Expect("}");
        return text;
    }

    Ref<Shader> Assemble(const Token& start, const std::string& text) {
        std::string error;
        Ref<Shader> shader = device_.CreateShader(text, &error);
        if (!shader) throw EffectFault(start, "in this shader, " + error);
        return shader;
    }

    // Techniques

    EffectTechnique ReadTechnique() {
        EffectTechnique technique{ReadOptionalName(), ReadAnnotations()};
        in_.Expect("{");
        while (AcceptKeyword("pass")) technique.passes.push_back(ReadPass());
        in_.Expect("}");
        return technique;
    }

    EffectPass ReadPass() {
        EffectPass pass{ReadOptionalName(), ReadAnnotations()};
        in_.Expect("{");
        auto states = std::make_shared<PassStates>();
        while (!in_.Accept("}")) states->Add(ReadAssignment());
        pass.states = std::move(states);
        return pass;
    }

    StateAssignment ReadAssignment() {
        const Token& name = in_.ExpectWord();
        StateAssignment state{FindStateRule(name.text)};
        if (!state.rule) throw EffectFault(name, "unknown state");
        state.index = ReadBracketed(0, state.rule->IndexCount() - 1);
        in_.Expect("=");
        ReadValue(state);
        in_.Expect(";");

        const bool is_vertex_state = state.rule->group == StateGroup::VertexShader;
        if (state.shader && (state.shader->Kind() == ShaderKind::Vertex) != is_vertex_state) {
            throw EffectFault(name, "the shader is of the other kind");
        }
        if (state.rule->type == StateType::Registers && state.parameter &&
            state.index + RegisterCount(state.parameter->Shape()) > state.rule->IndexCount()) {
            throw EffectFault(name, "the parameter runs past the last register");
        }
        return state;
    }

    void ReadValue(StateAssignment& state) {
        const StateType type = state.rule->type;
        if (type == StateType::Shader) {
            state.shader = ReadShader();
        } else if (type == StateType::Texture && AcceptKeyword("null")) {
            state.parameter = nullptr;
        } else if (type == StateType::Texture || type == StateType::Matrix || in_.Peek().Is("<")) {
            state.parameter = ReadReference(type);
        } else if (type == StateType::Word) {
            state.word = ReadWord(*state.rule);
        } else if (const std::string_view end = AcceptListStart(); !end.empty()) {
            ReadComponents(state, end);
        } else if (type == StateType::Color) {
            state.vector = std::bit_cast<std::array<float, 4>>(ToColorF(WordOf(ReadNumber())));
        } else {
            state.vector.fill(ToFloat(ReadNumber()));
        }
    }

    const EffectParameter* ReadReference(StateType type) {
        in_.Expect("<");
        const Token& name = in_.ExpectWord();
        const EffectParameter* parameter = FindParameter(parameters, name.text).get();
        if (!parameter) throw EffectFault(name, "unknown parameter");
        if (!Suits(parameter->Shape(), type)) throw EffectFault(name, "the parameter's type does not fit here");
        in_.Expect(">");
        return parameter;
    }

    uint32_t ReadWord(const StateRule& rule) {
        uint32_t word = 0;
        do {
            const Token& token = in_.Peek();
            if (token.kind != Token::Kind::Word || IsKeyword(token, "true") || IsKeyword(token, "false")) {
                word |= WordOf(ReadNumber());
            } else if (const std::optional<uint32_t> value = rule.ValueOf(in_.Take().text)) {
                word |= *value;
            } else {
                throw EffectFault(token, "unknown value for " + std::string(rule.name));
            }
        } while (in_.Accept("|"));
        return word;
    }

    // Up to four, each a number or a parameter of one number. Those left out are 0.
    void ReadComponents(StateAssignment& state, std::string_view end) {
        size_t count = 0;
        do {
            if (in_.Peek().Is("<")) {
                state.components[count] = ReadReference(StateType::Float);
            } else {
                state.vector[count] = ToFloat(ReadNumber());
            }
        } while (++count < state.vector.size() && in_.Accept(","));
        in_.Expect(end);
    }

    Device& device_;
    TokenCursor in_;
    const EffectPool& pool_;
    std::map<std::string_view, Ref<Shader>> shaders_;
};

}  // namespace

std::unique_ptr<Effect> Effect::Create(Device& device, const EffectSource& source, EffectPool& pool,
                                       std::string* error) {
    try {
        const TokenList list = Preprocess(source);
        EffectReader reader(device, list.tokens, pool);
        reader.ReadAll();
        pool.parameters.insert(pool.parameters.end(), reader.new_to_pool.begin(), reader.new_to_pool.end());
        return std::make_unique<Effect>(device, std::move(reader.parameters), std::move(reader.techniques));
    } catch (const EffectFault& fault) {
        if (error) *error = fault.line;
        return nullptr;
    }
}

}  // namespace gfx
