// Shader texts come out of effect files too: a wrong one must be refused with its line, never reach the driver.
#include <gtest/gtest.h>

#include "platform/gfx/opengl/glsl.h"
#include "terrain/shader_texts.h"
#include "tests/support/damage.h"

namespace {

using namespace gfx;

// Puts shader texts through AssembleShader and looks at what comes back: the message for a wrong
// text, the hash of the code for a right one. Messages are compared word for word, so a change of
// wording in the assembler has to be made here too. Texts damaged on purpose go one step further,
// into TranslateShader, if the assembler accepts them.
TEST(ShaderAssembler, SaysWhatIsWrongAndWhere) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "the shader has no instructions"},
        {"\nps.3.0\nmov r0, v0", "line 2: expected a version from vs_1_1 to ps_2_0, found 'ps_3_0'"},
        {"ps.1.1\n\nmull r0, v0, v0", "line 3: unknown instruction 'mull'"},
        {"ps.1.1\nrsq r0, v0", "line 2: unknown instruction 'rsq'"},
        {"ps.1.1\ncmp r0, v0, v1, v0", "line 2: unknown instruction 'cmp'"},
        {"ps.1.1\ntex t0\ntexm3x3pad t1, t0\ntexm3x3tex t2, t0", "line 4: it must follow two texm3x3pad"},
        {"ps.2.0\ntexld r0, t0, t0", "line 2: the last operand must be an s register"},
        {"ps.1.1\nmul r0, v0", "line 2: wrong number of operands for 'mul'"},
        {"ps.1.1\nmul_x3 r0, v0, v0", "line 2: unknown modifier 'x3'"},
        {"ps.1.1\nmov r2, v0", "line 2: no such register 'r2'"},
        {"ps.1.1\nmov r0, c8", "line 2: no such register 'c8'"},
        {"ps.1.1\nmov c0, v0", "line 2: cannot write 'c0'"},
        {"ps.1.1\nmov r0.ar, v0", "line 2: bad write mask in 'r0.ar'"},
        {"ps.1.1\nmov r0, v0.q", "line 2: bad swizzle in 'v0.q'"},
        {"ps.1.1\n+mov r0, v0", "line 2: nothing to pair with '+mov'"},
        {"ps.1.1\ndef c0, 1, 2, inf, 4", "line 2: expected a number, found 'inf'"},
        {"ps.1.1\ntex r0", "line 2: a texture instruction writes a t register"},
        {"ps.1.1\ntexm3x2tex t2, t0", "line 2: it must follow texm3x2pad"},
        {"ps.1.4\nmov r0, t0", "line 2: only texld and texcrd read t registers"},
        {"vs_1_1\nmov oPos, v0", "line 2: undeclared input 'v0'"},
        {"vs_1_1\ndcl_normal v0\ndcl_normal v1", "line 3: second declaration of 'normal'"},
        {"vs_1_1\ndcl_psize v0", "line 2: unknown input 'psize'"},
        {"vs_1_1\nmov r0, oPos", "line 2: cannot read 'opos'"},
        {"vs_1_1\nmov r0, c[a0.y + 1]", "line 2: bad index in 'c[a0.y+1]'"},
        {"vs_1_1\nm4x4 oPos, r0, c93", "line 2: the matrix does not lie within its registers"},
    };
    for (const auto& [text, error] : cases) EXPECT_EQ(AssembleShader(text).error, error);
}

TEST(ShaderAssembler, SpacingCaseAndCommentsLeaveTheHashAlone) {
    const uint32_t hash = AssembleShader("ps.1.1\ntex t0\nmul r0.rgb, t0, v0\n+mov r0.a, v0").code.hash;
    // Zero is ruled out first, so that the equality below cannot hold just because both hashes
    // stayed at zero.
    EXPECT_NE(hash, 0u);
    // Differs in case, tabs, line ends, blank lines, both kinds of comment and the gap after the
    // plus sign.
    EXPECT_EQ(AssembleShader("\r\n PS.1.1 // old\r\n\r\n\ttex\t\tT0 ; it\r\nmul r0.rgb ,t0,v0\n + mov r0.a, v0\r\n")
                  .code.hash,
              hash);
    // One other register, v1 for v0, must be enough to change the hash.
    EXPECT_NE(AssembleShader("ps.1.1\ntex t0\nmul r0.rgb, t0, v1\n+mov r0.a, v0").code.hash, hash);
}

TEST(ShaderAssembler, DamagedTextIsRefusedOrTranslates) {
    for (const std::string_view whole : {kWaterPixelShader2, kTerrainPixelShaderD, kFoliageCoverVertexShader}) {
        ForEachDamage(
            Bytes(whole.begin(), whole.end()),
            [](const Bytes& text) {
                const Assembled assembled = AssembleShader(std::string(text.begin(), text.end()));
                // A refusal is a good outcome, so the translator gets accepted code alone.
                if (!assembled.error.empty()) return;
                EXPECT_FALSE(TranslateShader(assembled.code, {}).statements.empty());
            },
            7);
    }
}

}  // namespace
