// platform/gfx/opengl/gl_programs.cpp
#include "platform/gfx/opengl/gl_programs.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "platform/gfx/effects/text_cursor.h"

namespace gfx {
namespace {

constexpr GLint kLeastRoomForDraws = 4096;  // numbers; every card that can tell draws apart has them

void RecordNewKey(const ProgramKey& key) {
    const char* const path = std::getenv("GALESWORN_NEW_PROGRAMS");
    if (!path) return;
    const std::string text = KeyToText(key);
    std::ifstream known(path);
    for (std::string line; std::getline(known, line);)
        if (line == text) return;
    if (!(std::ofstream(path, std::ios::app) << text << std::endl))
        std::fprintf(stderr, "%s: cannot add a program's key\n", path);
}

void AttachShader(GLuint program, GLenum type, const std::string& text) {
    const GLuint shader = glCreateShader(type);
    const char* const source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    glAttachShader(program, shader);
    glDeleteShader(shader);  // it goes with the program
}

void ReportRefusal(GLuint program, const std::string& name) {
    char log[2048] = "";
    glGetProgramInfoLog(program, sizeof log, nullptr, log);
    std::fprintf(stderr, "The OpenGL driver refuses the program \"%s\": %s\n", name.c_str(), log);
    GLuint shaders[2];
    GLsizei count = 0;
    glGetAttachedShaders(program, std::size(shaders), &count, shaders);
    for (const GLuint shader : std::span(shaders, count)) {
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        std::fputs(log, stderr);
    }
}

// Draws two points in one call, then two more as GlGeometry draws what has indices, and answers whether they were
// numbered 0 and 1.
bool CountsDraws(GLuint program) {
    GLuint array, buffers[2];
    glGenVertexArrays(1, &array);
    glGenBuffers(std::size(buffers), buffers);
    glBindVertexArray(array);
    constexpr uint16_t kIndex = 0;
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[0]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, sizeof kIndex, &kIndex, GL_STATIC_DRAW);
    std::array<GLint, 4> numbers = {};
    glBindBufferBase(GL_TRANSFORM_FEEDBACK_BUFFER, 0, buffers[1]);
    glBufferData(GL_TRANSFORM_FEEDBACK_BUFFER, sizeof numbers, numbers.data(), GL_STREAM_READ);

    constexpr GLint kFirst[] = {0, 0};
    constexpr GLsizei kCounts[] = {1, 1};
    constexpr const void* kIndices[] = {nullptr, nullptr};
    glUseProgram(program);
    glEnable(GL_RASTERIZER_DISCARD);
    glBeginTransformFeedback(GL_POINTS);
    glMultiDrawArrays(GL_POINTS, kFirst, kCounts, 2);
    glMultiDrawElementsBaseVertex(GL_POINTS, kCounts, GL_UNSIGNED_SHORT, kIndices, 2, kFirst);
    glEndTransformFeedback();
    glDisable(GL_RASTERIZER_DISCARD);
    glUseProgram(0);

    glGetBufferSubData(GL_TRANSFORM_FEEDBACK_BUFFER, 0, sizeof numbers, numbers.data());
    glDeleteBuffers(std::size(buffers), buffers);
    glDeleteVertexArrays(1, &array);
    return numbers == std::array<GLint, 4>{0, 1, 0, 1};
}

// Whether programs can ask which draw of a call they work for. Some drivers offer that and refuse it in texts of this
// version, and some cards count wrong: nothing of the world would be in its place. So it is tried.
bool OffersDrawNumbers() {
    if (!epoxy_has_gl_extension("GL_ARB_shader_draw_parameters")) return false;
    const GLuint program = glCreateProgram();
    AttachShader(program, GL_VERTEX_SHADER, DrawNumberGlsl());
    const char* const written = "number";
    glTransformFeedbackVaryings(program, 1, &written, GL_INTERLEAVED_ATTRIBS);
    glLinkProgram(program);
    GLint linked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    const bool counts = linked && CountsDraws(program);
    glDeleteProgram(program);
    return counts;
}

}  // namespace

GLuint LinkGlsl(const std::string& vertex_text, const std::string& fragment_text, const std::string& name) {
    const GLuint program = glCreateProgram();
    AttachShader(program, GL_VERTEX_SHADER, vertex_text);
    AttachShader(program, GL_FRAGMENT_SHADER, fragment_text);
    glLinkProgram(program);
    GLint linked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (linked) return program;
    ReportRefusal(program, name);
    glDeleteProgram(program);
    return 0;
}

GlPrograms::GlPrograms() {
    GLint room = 0;
    glGetIntegerv(GL_MAX_VERTEX_UNIFORM_COMPONENTS, &room);
    joins_draws_ = room >= kLeastRoomForDraws && OffersDrawNumbers();
}

GlPrograms::~GlPrograms() {
    glUseProgram(0);
    for (const auto& [key, pair] : programs_)
        for (const GlProgram& program : pair) {
            glDeleteProgram(program.name);
            for (const GlConstants& constants : program.constants) glDeleteBuffers(1, &constants.buffer);
        }
}

GlProgram& GlPrograms::Find(const ProgramKey& key, bool alpha_test, DeviceStats& stats) {
    GlProgram& program = programs_[key][alpha_test];
    if (program.tried) return program;
    Link(program, key, alpha_test, stats);
    ++stats.programs_linked_late;
    RecordNewKey(key);
    return program;
}

void GlPrograms::LinkList(std::string_view list, DeviceStats& stats) {
    int number = 0;
    for (std::string_view line : Split(list, '\n')) {
        ++number;
        if (line.ends_with('\r')) line.remove_suffix(1);
        if (line.empty() || line.starts_with("//")) continue;
        if (const std::optional<ProgramKey> key = KeyFromText(line)) {
            waiting_.insert(*key);
        } else {
            std::fprintf(stderr, "program list, line %d: not a program's key\n", number);
        }
    }
    LinkWaiting(stats);
}

void GlPrograms::AddShader(const std::shared_ptr<const ShaderCode>& code, DeviceStats& stats) {
    if (shaders_.emplace(code->hash, code).second) LinkWaiting(stats);
}

void GlPrograms::Use(const GlProgram& program) {
    if (used_ == program.name) return;
    Use(program.name);
    for (size_t i = 0; i < program.constants.size(); ++i)
        if (const GLuint buffer = program.constants[i].buffer) glBindBufferBase(GL_UNIFORM_BUFFER, i, buffer);
}

void GlPrograms::Use(GLuint name) {
    if (used_ != name) glUseProgram(used_ = name);
}

const ShaderCode* GlPrograms::FindShader(uint32_t hash) const {
    const auto found = shaders_.find(hash);
    return found == shaders_.end() ? nullptr : found->second.get();
}

void GlPrograms::Link(GlProgram& program, const ProgramKey& key, bool alpha_test, DeviceStats& stats) {
    const ProgramRecipe recipe = {key, FindShader(key.vertex_shader), FindShader(key.pixel_shader), alpha_test,
                                  joins_draws_};
    program.tried = true;
    program.name = LinkGlsl(VertexGlsl(recipe), FragmentGlsl(recipe), KeyToText(key));
    if (!program.name) return;
    ++stats.programs_linked;

    for (size_t i = 0; i < kUniformNames.size(); ++i)
        program.locations[i] = glGetUniformLocation(program.name, kUniformNames[i]);
    const bool tells_draws_apart = VectorsPerDraw(recipe) > 0;
    if (tells_draws_apart && !recipe.vertex_shader)
        program.further_places =
            glGetUniformLocation(program.name, ("u_transforms[" + std::to_string(kVectorsPerPlace) + "]").c_str());
    program.coordinate_stages = std::bit_width(recipe.ReadCoords());
    const ShaderCode* const shaders[] = {recipe.vertex_shader, recipe.pixel_shader};
    for (size_t i = 0; i < std::size(shaders); ++i) {
        if (!shaders[i] || shaders[i]->constants_read == 0) continue;
        GlConstants& constants = program.constants[i];
        constants.count = shaders[i]->constants_read;
        if (i == 0 && tells_draws_apart) constants.draws = kDrawsPerCall;
        glGenBuffers(1, &constants.buffer);
        glUniformBlockBinding(program.name, glGetUniformBlockIndex(program.name, kConstantBlocks[i]), i);
    }
    glUseProgram(program.name);
    for (int stage = 0; stage < kStageCount; ++stage)
        if (key.Samples(stage))
            glUniform1i(glGetUniformLocation(program.name, ("u_texture" + std::to_string(stage)).c_str()), stage);
    glUseProgram(used_);
}

void GlPrograms::LinkWaiting(DeviceStats& stats) {
    std::erase_if(waiting_, [&](const ProgramKey& key) {
        if ((key.vertex_shader && !FindShader(key.vertex_shader)) ||
            (key.pixel_shader && !FindShader(key.pixel_shader)))
            return false;
        for (const bool alpha_test : {false, true})
            if (GlProgram& program = programs_[key][alpha_test]; !program.tried) Link(program, key, alpha_test, stats);
        return true;
    });
}

}  // namespace gfx
