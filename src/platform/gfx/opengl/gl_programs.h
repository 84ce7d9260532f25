// platform/gfx/opengl/gl_programs.h
//
// The linked programs, by key. A program stays for the life of the device, also through resets and from level to level.
//
// One that a draw needs and does not find is linked on the spot. When the environment variable
// GALESWORN_NEW_PROGRAMS names a file, its key is added to that file, unless it is there already.
#pragma once

#include <epoxy/gl.h>

#include <unordered_map>
#include <unordered_set>

#include "platform/gfx/opengl/glsl.h"

namespace gfx {

// The buffer behind a block of constants.
struct GlConstants {
    GLuint buffer = 0;  // 0 when the program reads none
    int count = 0;      // vectors of one draw
    int draws = 1;      // whose constants lie there one behind the other
};

struct GlProgram {
    bool tried = false;
    GLuint name = 0;  // 0 when the driver refused it
    std::array<GLint, kUniformNames.size()> locations = {};
    std::array<GlConstants, kConstantBlocks.size()> constants;
    GLint further_places = -1;      // where the draws of a call after the first are in the world; -1 when all share it
    int coordinate_stages = 0;      // how many it reads
    uint64_t uniforms_sent_at = 0;  // on the clock of GlUniforms

    bool TellsDrawsApart() const { return further_places >= 0 || constants[0].draws > 1; }
};

class GlPrograms {
public:
    GlPrograms();
    ~GlPrograms();

    GlProgram& Find(const ProgramKey& key, bool alpha_test, DeviceStats& stats);
    void LinkList(std::string_view list, DeviceStats& stats);
    void AddShader(const std::shared_ptr<const ShaderCode>& code, DeviceStats& stats);

    void Use(const GlProgram& program);
    void Use(GLuint name);

private:
    const ShaderCode* FindShader(uint32_t hash) const;
    void Link(GlProgram& program, const ProgramKey& key, bool alpha_test, DeviceStats& stats);
    void LinkWaiting(DeviceStats& stats);

    std::unordered_map<ProgramKey, std::array<GlProgram, 2>, ProgramKeyHash> programs_;  // without and with alpha test
    std::unordered_map<uint32_t, std::shared_ptr<const ShaderCode>> shaders_;            // all there ever were
    std::unordered_set<ProgramKey, ProgramKeyHash> waiting_;                             // listed, for their shaders
    GLuint used_ = 0;
    bool joins_draws_;
};

// 0, with the driver's complaint on stderr, when the texts are refused.
GLuint LinkGlsl(const std::string& vertex_text, const std::string& fragment_text, const std::string& name);

}  // namespace gfx
