// platform/gfx/effects/high_level_compiler.cpp
#include "platform/gfx/effects/high_level_compiler.h"

#define ENABLE_HLSL  // or the header leaves out what the library has
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>
#include <glslang/SPIRV/GlslangToSpv.h>

#include <algorithm>
#include <regex>
#include <spirv_cross/spirv_glsl.hpp>

#include "core/text/strings.h"
#include "platform/gfx/effects/inout_arguments.h"
#include "platform/gfx/effects/text_cursor.h"
#include "platform/gfx/effects/text_hash.h"

namespace gfx {
namespace {

constexpr uint32_t kRegisterBytes = 16;
constexpr size_t kMostLinked = 16;  // vectors that a shader takes or gives: more than cards of that time had
constexpr size_t kHeaderWords = 5;  // of SPIR-V
// Authors' long shaders have some thousand. Over many more than this, drivers work for minutes, or fall.
constexpr size_t kMostSteps = 8192;
const std::string kAllConstants = "AllConstants";  // the structure of all that the text mentions, read or not

struct GlslangProcess {
    GlslangProcess() { glslang::InitializeProcess(); }
    ~GlslangProcess() { glslang::FinalizeProcess(); }
};

// "ERROR: 0:12: 'colour' : undeclared identifier"
HighLevelFault FirstFault(std::string_view log) {
    for (const std::string_view line : Split(log, '\n')) {
        TextCursor in{line};
        if (!in.Take("ERROR: ")) continue;
        HighLevelFault fault;
        if (TextCursor place = in; place.TakeNumber<int>() && place.Take(":")) {
            fault.line = place.TakeNumber<int>().value_or(0);
            in = place;
            in.Take(": ");
        }
        if (in.Take("'")) {
            const size_t end = std::min(in.rest.find("' : "), in.rest.size());  // the word may have quotes of its own
            fault.word = in.rest.substr(0, end);
            in.rest.remove_prefix(end);
            in.Take("' : ");
        }
        while (in.rest.ends_with(' ')) in.rest.remove_suffix(1);
        fault.problem = in.rest.empty() ? "the compiler does not understand this" : in.rest;
        // It names what is missing, and not what stands there.
        if (fault.problem == "Expected")
            return {.line = fault.line, .problem = "expected \"" + fault.word + "\" here or above"};
        return fault;
    }
    return {.problem = "the compiler gives no reason"};
}

// What a `for` declares is known to the end of the block round it, but to the compiler in the loop only. So each that
// declares the word becomes "{int i = 0;for (; i < 8; ++i) ...", and the block ends twice. False when there is none.
bool KeepCounters(std::string& text, const std::string& word) {
    if (!std::regex_match(word, std::regex(R"(\w+)"))) return false;  // another fault, perhaps of a bracket
    const std::regex loop(R"(([;{}]\s*(?:\[[^\]]*\]\s*)*)(for\s*\(\s*)(\w+\s[^;]*\b)" + word + R"(\b[^;]*;))");
    bool found = false;
    for (std::smatch match; std::regex_search(text, match, loop); found = true) {
        const std::string kept = match.format("$1{$3$2;");
        const size_t start = match.position(), length = match.length();
        size_t end = start + length;
        for (int depth = 0; depth >= 0 && end < text.size(); ++end) depth += (text[end] == '{') - (text[end] == '}');
        text.insert(end - 1, "}").replace(start, length, kept);
    }
    return found;
}

// What the compiler cannot do, or has made so that no card would take it. Empty when all is well.
std::string_view ComplaintIn(std::string_view messages) {
    for (const std::string_view line : Split(messages, '\n')) {
        TextCursor in{line};
        if (in.Take("Missing functionality: ") || (in.Take("error: ") && !in.rest.ends_with("Validation Errors")))
            return in.rest.substr(in.rest.find("BuiltIn") == std::string_view::npos ? 0 : in.rest.find("BuiltIn"));
    }
    return "";
}

// The check of what it has made names the result of a step only: "%66 = OpShiftRightArithmetic %float %62 %65". Answers
// the line that made the step, which has to know where it comes from; 0 when there is none.
int LineOfComplaint(std::string_view messages, std::span<const uint32_t> spirv) {
    TextCursor in{messages.substr(std::min(messages.find("\n  %"), messages.size()))};
    in.Take("\n  %");
    const std::optional<uint32_t> result = in.TakeNumber<uint32_t>();
    int line = 0;
    for (size_t at = kHeaderWords; result && at + 2 < spirv.size(); at += spirv[at] >> spv::WordCountShift) {
        if ((spirv[at] & spv::OpCodeMask) == spv::OpLine) {
            line = static_cast<int>(spirv[at + 2]);
        } else if (line > 0 && spirv[at + 2] == *result) {
            return line;
        }
    }
    return 0;
}

size_t StepsOf(std::span<const uint32_t> spirv) {
    size_t steps = 0;
    for (size_t at = kHeaderWords; at < spirv.size(); at += spirv[at] >> spv::WordCountShift) ++steps;
    return steps;
}

// Corrects what the compiler has made. What is left by a division has the sign of the dividend: fmod(-1.5, 1) is -0.5.
// "[unroll]" and its like are hints, and would become an extension of the card's language that not every driver has.
void Correct(std::vector<uint32_t>& spirv) {
    for (size_t at = kHeaderWords; at < spirv.size(); at += spirv[at] >> spv::WordCountShift) {
        switch (spirv[at] & spv::OpCodeMask) {
            case spv::OpFMod: spirv[at] += spv::OpFRem - spv::OpFMod; break;
            case spv::OpSMod: spirv[at] += spv::OpSRem - spv::OpSMod; break;
            case spv::OpSelectionMerge: spirv[at + 2] = spv::SelectionControlMaskNone; break;
            case spv::OpLoopMerge: spirv[at + 3] = spv::LoopControlMaskNone; break;
        }
    }
}

std::vector<uint32_t> CompileToSpirv(const HighLevelSource& source) {
    static const GlslangProcess process;
    constexpr auto kRules = static_cast<EShMessages>(EShMsgReadHlsl | EShMsgHlslOffsets | EShMsgHlslDX9Compatible |
                                                     EShMsgSpvRules | EShMsgVulkanRules | EShMsgSuppressWarnings);
    constexpr int kLanguageVersion = 100;

    const EShLanguage stage = IsVertexModel(source.model) ? EShLangVertex : EShLangFragment;
    glslang::TShader shader(stage);
    const std::string text = WithWaysBack(source);
    const char* const start = text.c_str();
    shader.setStrings(&start, 1);
    shader.setEntryPoint(source.function.c_str());
    shader.setEnvInput(glslang::EShSourceHlsl, stage, glslang::EShClientVulkan, kLanguageVersion);
    shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
    shader.setEnvTargetHlslFunctionality1();  // keeps the semantics
    shader.setAutoMapBindings(true);
    shader.setAutoMapLocations(true);
    if (!shader.parse(GetDefaultResources(), kLanguageVersion, false, kRules)) {
        const HighLevelFault fault = FirstFault(shader.getInfoLog());
        HighLevelSource kept = source;
        if (!KeepCounters(kept.text, fault.word)) throw fault;
        return CompileToSpirv(kept);
    }

    glslang::TProgram program;
    program.addShader(&shader);
    if (!program.link(kRules) || !program.mapIO()) throw FirstFault(program.getInfoLog());
    std::vector<uint32_t> spirv;
    glslang::SpvOptions options;
    options.disableOptimizer = false;
    options.validate = true;
    spv::SpvBuildLogger logger;
    glslang::GlslangToSpv(*program.getIntermediate(stage), spirv, &logger, &options);
    const std::string messages = logger.getAllMessages();
    if (const std::string_view complaint = ComplaintIn(messages); !complaint.empty()) {
        options.generateDebugInfo = true;
        spv::SpvBuildLogger second;
        spirv.clear();
        glslang::GlslangToSpv(*program.getIntermediate(stage), spirv, &second, &options);
        throw HighLevelFault{.line = LineOfComplaint(second.getAllMessages(), spirv),
                             .problem = "the compiler cannot do this: " + std::string(complaint)};
    }
    if (StepsOf(spirv) > kMostSteps) throw HighLevelFault{.problem = "it is too long"};
    Correct(spirv);
    return spirv;
}

std::string GlslTypeOf(const spirv_cross::SPIRType& type, const std::string& semantic) {
    const bool whole = type.basetype == spirv_cross::SPIRType::Int;
    if (!type.array.empty() || type.columns > 1 || (!whole && type.basetype != spirv_cross::SPIRType::Float))
        throw HighLevelFault{.word = semantic, .problem = "only numbers and vectors can be linked"};
    if (type.vecsize == 1) return whole ? "int" : "float";
    return (whole ? "ivec" : "vec") + std::to_string(type.vecsize);
}

// In upper case and with its number, to which `element` is added.
std::string FullSemantic(std::string_view semantic, int element) {
    const size_t letters = semantic.find_last_not_of("0123456789") + 1;
    const int number = TextCursor{semantic.substr(letters)}.TakeNumber<int>().value_or(0);
    return str_UpperCopy(semantic.substr(0, letters)) + std::to_string(number + element);
}

// The compiler takes arrays in structures apart: "seen.taps[2]".
int ElementOf(std::string_view name) {
    return TextCursor{name.substr(name.find_last_of('[') + 1)}.TakeNumber<int>().value_or(0);
}

struct GlslCompiler : spirv_cross::CompilerGLSL {
    using CompilerGLSL::CompilerGLSL;
    using CompilerGLSL::variable_decl;  // is not public

    // It writes "a * b + c" without brackets, and would then shorten "x = x * b + c" to "x *= b + c".
    void emit_glsl_op(uint32_t type, uint32_t id, uint32_t operation, const uint32_t* args, uint32_t count) override {
        CompilerGLSL::emit_glsl_op(type, id, operation, args, count);
        if (auto* result = maybe_get<spirv_cross::SPIRExpression>(id); result && operation == GLSLstd450Fma)
            result->expression = "(" + result->expression + ")";
    }

    // In the shader's tables, or in the arrays that it writes to. To be asked when it has been compiled.
    size_t NumbersInArrays(bool written) {
        size_t numbers = 0;
        ir.for_each_typed_id<spirv_cross::SPIRVariable>([&](uint32_t, spirv_cross::SPIRVariable& variable) {
            const bool own =
                variable.storage == spv::StorageClassFunction || variable.storage == spv::StorageClassPrivate;
            const spirv_cross::SPIRType& type = get_variable_data_type(variable);
            if (own && variable.statically_assigned != written && HasArray(type)) numbers += NumbersIn(type);
        });
        return numbers;
    }

private:
    bool HasArray(const spirv_cross::SPIRType& type) const {
        const auto has_one = [&](uint32_t member) { return HasArray(get<spirv_cross::SPIRType>(member)); };
        return !type.array.empty() || std::ranges::any_of(type.member_types, has_one);
    }

    size_t NumbersIn(const spirv_cross::SPIRType& type) const {
        size_t numbers = type.member_types.empty() ? type.vecsize * type.columns : 0;
        for (const uint32_t member : type.member_types) numbers += NumbersIn(get<spirv_cross::SPIRType>(member));
        for (const uint32_t length : type.array) numbers *= length;
        return numbers;
    }
};

// Turns the compiled code into text, and notes what the program around it must know.
class GlslWriter {
public:
    GlslWriter(const HighLevelSource& source, std::vector<uint32_t> spirv)
        : source_(source), compiler_(std::move(spirv)) {}

    CompiledShader Write() {
        const auto read = compiler_.get_active_interface_variables();
        const spirv_cross::ShaderResources resources = compiler_.get_shader_resources(read);
        compiler_.set_enabled_interface_variables(read);

        code_.model = source_.model;
        code_.high_level.fogs_itself = source_.version >= 3;
        ForgetNames();
        code_.high_level.inputs = Link(resources.stage_inputs, "in_");
        code_.high_level.outputs = Link(OutputsOf(resources), "out_");
        for (const auto& block : resources.uniform_buffers) PackConstants(block);
        CheckResults();
        PlaceSamplers(resources.sampled_images);
        NoteWhatIsLinked();

        spirv_cross::CompilerGLSL::Options options;
        options.version = 330;
        options.enable_420pack_extension = false;
        options.force_zero_initialized_variables = true;       // as the language has it of a `static`
        options.emit_uniform_buffer_as_plain_uniforms = true;  // the program around it declares the block
        options.enable_row_major_load_workaround = false;      // for drivers of another system
        compiler_.set_common_options(options);
        code_.whole_coords = code_.read_coords;
        const std::string glsl = compiler_.compile();
        CheckBounds(glsl);
        code_.high_level.text = lists_ + FunctionsOf(glsl);
        const uint64_t hash = source_.Hash();
        code_.hash = std::max(static_cast<uint32_t>(hash ^ hash >> 32), 1u);
        result_.code = std::make_shared<const ShaderCode>(std::move(code_));
        return std::move(result_);
    }

private:
    // The author's names could meet those of the program around the shader.
    void ForgetNames() {
        for (uint32_t id = 0; id < compiler_.get_current_id_bound(); ++id) compiler_.set_name(id, "");
    }

    // An `out` argument for the position is taken for the card's own variable, which the program around it fills.
    std::vector<spirv_cross::Resource> OutputsOf(const spirv_cross::ShaderResources& resources) {
        std::vector<spirv_cross::Resource> outputs(resources.stage_outputs.begin(), resources.stage_outputs.end());
        for (const spirv_cross::BuiltInResource& own : resources.builtin_outputs) {
            if (own.builtin != spv::BuiltInPosition) continue;
            compiler_.unset_decoration(own.resource.id, spv::DecorationBuiltIn);
            outputs.push_back(own.resource);
        }
        return outputs;
    }

    std::vector<ShaderLink> Link(std::span<const spirv_cross::Resource> variables, const std::string& prefix) {
        std::vector<ShaderLink> links;
        for (const spirv_cross::Resource& variable : variables) {
            const std::string semantic =
                compiler_.get_decoration_string(variable.id, spv::DecorationHlslSemanticGOOGLE);
            if (semantic.empty() && variable.name.starts_with('@'))  // the compiler's name for it
                throw HighLevelFault{.problem = "what it returns has no semantic"};
            if (semantic.empty()) throw HighLevelFault{.word = variable.name, .problem = "it has no semantic"};
            const int element = ElementOf(variable.name);
            const std::string name = prefix + FullSemantic(semantic, element);
            if (std::ranges::find(links, name, &ShaderLink::variable) != links.end())
                throw HighLevelFault{.word = semantic, .problem = "two have this semantic"};
            compiler_.set_name(variable.id, name);
            spirv_cross::SPIRType type = compiler_.get_type(variable.type_id);
            const bool is_array = type.array.size() == 1 && type.columns == 1;
            const int rows = static_cast<int>(is_array ? type.array[0] : std::exchange(type.columns, 1));
            if (is_array) type.array.clear();
            const std::string row_type = GlslTypeOf(type, semantic);
            if (links.size() + rows > kMostLinked)
                throw HighLevelFault{.word = semantic, .problem = "with it, more than 16 vectors are linked"};
            if (rows == 1 && !is_array) {
                links.push_back({name, row_type, FullSemantic(semantic, element)});
                continue;
            }
            const std::string count = std::to_string(rows);
            lists_ += is_array ? row_type + " " + name + "[" + count + "];\n"
                               : "mat" + count + "x" + std::to_string(type.vecsize) + " " + name + ";\n";
            for (int row = 0; row < rows; ++row)
                links.push_back(
                    {name + "[" + std::to_string(row) + "]", row_type, FullSemantic(semantic, element + row)});
        }
        return links;
    }

    // Those that are read lie together, from register 0 on, each at the start of one.
    void PackConstants(const spirv_cross::Resource& block) {
        const int most = IsVertexModel(source_.model) ? kVertexConstantCount : kPixelConstantCount;
        compiler_.set_name(block.id, IsVertexModel(source_.model) ? "vertex_c" : "pixel_c");
        compiler_.set_name(block.base_type_id, kAllConstants);
        const spirv_cross::SPIRType& members = compiler_.get_type(block.base_type_id);
        for (const spirv_cross::BufferRange& range : compiler_.get_active_buffer_ranges(block.id)) {
            result_.constants.push_back(
                {compiler_.get_member_name(block.base_type_id, range.index), code_.constants_read});
            const std::string name = "c" + std::to_string(code_.constants_read);
            compiler_.set_member_name(block.base_type_id, range.index, name);
            const spirv_cross::SPIRType& type = compiler_.get_type(members.member_types[range.index]);
            code_.high_level.constants += compiler_.variable_decl(type, name) + "; ";
            if (type.array.empty() && type.columns == 1)
                for (uint32_t n = type.vecsize; n < 4; ++n)
                    code_.high_level.constants += "float " + name + "_" + std::to_string(n) + "; ";
            code_.constants_read += static_cast<int>((range.range + kRegisterBytes - 1) / kRegisterBytes);
        }
        if (code_.constants_read > most)
            throw HighLevelFault{.problem = "it reads more than " + std::to_string(most) + " registers of parameters"};
    }

    void PlaceSamplers(std::span<const spirv_cross::Resource> samplers) {
        const auto wanted = [&](const spirv_cross::Resource& sampler) {
            const auto found = std::ranges::find(source_.samplers, sampler.name, &HighLevelSampler::name);
            return found != source_.samplers.end() ? found->stage : -1;
        };
        for (const spirv_cross::Resource& sampler : samplers)
            if (const int stage = wanted(sampler); stage >= 0) Place(sampler, stage);
        for (const spirv_cross::Resource& sampler : samplers)
            if (wanted(sampler) < 0) Place(sampler, std::countr_one(code_.sampled_stages));
    }

    void Place(const spirv_cross::Resource& sampler, int stage) {
        if (IsVertexModel(source_.model))
            throw HighLevelFault{.word = sampler.name, .problem = "a vertex shader cannot read textures"};
        if (stage >= kStageCount || code_.sampled_stages >> stage & 1)
            throw HighLevelFault{.word = sampler.name, .problem = "there is no texture stage left for it"};
        const spv::Dim shape = compiler_.get_type(sampler.type_id).image.dim;
        code_.kinds[stage] = shape == spv::DimCube ? TextureKind::Cube
                             : shape == spv::Dim3D ? TextureKind::Volume
                                                   : TextureKind::Flat;
        code_.sampled_stages |= 1 << stage;
        result_.samplers.push_back({sampler.name, stage});
        compiler_.set_name(sampler.id, "u_texture" + std::to_string(stage));
    }

    // Or it would draw nothing, and nobody would know why.
    void CheckResults() const {
        const std::vector<ShaderLink>& results = code_.high_level.outputs;
        const auto is_place = [](const ShaderLink& result) { return result.semantic == "POSITION0"; };
        if (IsVertexModel(source_.model) && std::ranges::none_of(results, is_place))
            throw HighLevelFault{.problem = "it gives no POSITION"};
        for (const ShaderLink& result : results)
            if (!IsVertexModel(source_.model) && !result.semantic.starts_with("COLOR") && result.semantic != "DEPTH0")
                throw HighLevelFault{.word = result.semantic, .problem = "a pixel shader gives COLOR and DEPTH only"};
    }

    void NoteWhatIsLinked() {
        for (const ShaderLink& link : code_.high_level.inputs) {
            const std::optional<ShaderInput> element = FindVertexElement(str_LowerCopy(link.semantic));
            if (!IsVertexModel(source_.model)) {
                if (element && element->usage == DeclUsage::TexCoord) code_.read_coords |= 1 << element->usage_index;
            } else if (element) {
                code_.inputs.push_back(*element);
            } else {
                throw HighLevelFault{.word = link.semantic, .problem = "no vertex has this"};
            }
        }
    }

    // A loop that an author lets run for ever would hold the card, and with it the machine. Two within each other had
    // 255 times 255 rounds at the most.
    static constexpr std::string_view kLoopBound = "if (++rounds > 65025) break;\n";
    static bool IsLoopHead(std::string_view line) {
        TextCursor in{line.substr(std::min(line.find_first_not_of(' '), line.size()))};
        return in.Take("for (") || in.Take("while (") || in.rest == "do";
    }

    // Drivers work for minutes on some shaders and fall over others, and the game waits for them. The language's own
    // cards knew four loops within one another, and had 128 numbers to write to; some authors write to a palette of
    // bones.
    void CheckBounds(std::string_view glsl) {
        constexpr size_t kMostInTables = 4096, kMostNumbers = 768, kMostLoops = 8, kMostBlocks = 200,
                         kMostBrackets = 1000;
        if (compiler_.NumbersInArrays(false) > kMostInTables)
            throw HighLevelFault{.problem = "it has tables of more than 4096 numbers"};
        if (compiler_.NumbersInArrays(true) > kMostNumbers)
            throw HighLevelFault{.problem = "it writes to arrays of more than 768 numbers"};
        std::vector<bool> blocks;  // that are open: whether each is a loop's
        bool in_loop = false;
        for (const std::string_view line : Split(glsl, '\n')) {
            const std::string_view code = line.substr(std::min(line.find_first_not_of(' '), line.size()));
            if (code == "{") blocks.push_back(in_loop);
            if (code.starts_with('}') && !blocks.empty()) blocks.pop_back();
            in_loop = IsLoopHead(line);
            size_t depth = 0, deepest = 0;
            for (const char letter : code) deepest = std::max(deepest, depth += (letter == '(') - (letter == ')'));
            const size_t loops = std::ranges::count(blocks, true);
            if (loops > kMostLoops || blocks.size() > kMostBlocks || deepest > kMostBrackets)
                throw HighLevelFault{.problem = "too much stands within one another"};
        }
    }

    // The program around it declares what is linked and what is read.
    static std::string FunctionsOf(std::string glsl) {
        if (const size_t start = glsl.find("struct " + kAllConstants + "\n"); start != std::string::npos)
            glsl.erase(start, glsl.find("};", start) + 2 - start);
        constexpr std::string_view kDeclared[] = {"#version", "layout(", "uniform ", "in ", "out ", "flat "};
        const auto is_left_out = [&](std::string_view line) {
            return std::ranges::any_of(kDeclared, [&](std::string_view word) { return line.starts_with(word); });
        };
        std::string text;
        bool in_loop = false;
        for (const std::string_view line : Split(glsl, '\n')) {
            if (is_left_out(line)) continue;
            text.append(line == "void main()" ? "void Shade()" : line).append("\n");
            if (std::exchange(in_loop, IsLoopHead(line))) text += kLoopBound;
        }
        return text.find(kLoopBound) == text.npos ? text : "int rounds = 0;\n" + text;
    }

    const HighLevelSource& source_;
    GlslCompiler compiler_;
    ShaderCode code_;
    CompiledShader result_;
    std::string lists_;  // the declarations of those that are linked row by row
};

}  // namespace

uint64_t HighLevelSource::Hash() const {
    std::string heading = std::to_string(static_cast<int>(model)) + ' ' + std::to_string(version) + ' ' + function;
    for (const HighLevelSampler& sampler : samplers)
        heading += ' ' + sampler.name + ' ' + std::to_string(sampler.stage);
    return HashText(text, HashText<uint64_t>(heading + '\n'));
}

CompiledShader CompileHighLevel(const HighLevelSource& source) {
    std::vector<uint32_t> spirv = CompileToSpirv(source);
    try {
        return GlslWriter(source, std::move(spirv)).Write();
    } catch (const spirv_cross::CompilerError& error) {
        throw HighLevelFault{.problem = error.what()};
    }
}

}  // namespace gfx
