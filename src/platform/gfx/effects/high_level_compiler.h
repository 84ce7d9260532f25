// platform/gfx/effects/high_level_compiler.h
//
// Compiles a function in the high-level shader language into GLSL: glslang reads it, optimises it, and SPIRV-Cross
// writes it down. What comes out reads only what the picture needs of all that the text mentions.
//
// The first compilation of a run takes a tenth of a second, each further one a millisecond or two. Texts of authors go
// through compiling_child.h; compiled_shaders.h keeps the results.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "platform/gfx/effects/shader_code.h"

namespace gfx {

struct HighLevelSampler {
    std::string name;
    int stage = -1;  // where the text wants it; -1 for anywhere
};

struct HighLevelSource {
    ShaderModel model = ShaderModel::HighLevelVertex;
    int version = 1;       // 3 for vs_3_0 and ps_3_0
    std::string text;      // its constants stand in one block, each at the start of a register
    std::string function;  // with which the shader begins
    std::vector<HighLevelSampler> samplers;

    uint64_t Hash() const;  // the same on all machines, whatever their compilers make of it
};

struct CompiledShader {
    struct Constant {
        std::string name;
        int first_register;
    };
    std::shared_ptr<const ShaderCode> code;
    std::vector<Constant> constants;         // those of the block that are read
    std::vector<HighLevelSampler> samplers;  // those that are read, each with its stage
};

// Thrown by CompileHighLevel.
struct HighLevelFault {
    int line = 0;  // of the text, from 1; 0 when it lies with no line
    std::string word;
    std::string problem;
};

CompiledShader CompileHighLevel(const HighLevelSource& source);

}  // namespace gfx
