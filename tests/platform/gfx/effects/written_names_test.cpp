// When these fail, a shader that writes to a parameter is refused, or one that only reads a long table copies it.
#include "platform/gfx/effects/written_names.h"

#include <gtest/gtest.h>

namespace {

using namespace gfx;

// Runs short function bodies through the preprocessor and asks WrittenNames which of A to D they
// change. Reading a name, as an index or an argument, must not count as a write.
TEST(WrittenNames, AreThoseOfWhatStatementsChange) {
    const struct {
        const char* statement;
        std::string written;
    } cases[] = {
        {"A = -1;", "A"},
        {"A = B = C;", "AB"},
        {"if (A <= B || C >= 1 && A == B && B != C) D.x += C;", "D"},
        {"A[B].xyz *= C[B] - -D;", "A"},
        {"for (A = 0; A < B; A++) C = B + +D;", "AC"},
        {"if (A) ++B; --C.x;", "BC"},
        {"float2(A.x, B[C]) = D;", "AB"},
        {"(A) = s.B;  s.C = 1;", "A"},
        {"++(A);  (B)--;  C - -(D);", "AB"},
        {"Put(A, B[C]);  Put(max(A, C), D);", "BD"},
        {"A = modf(B, C);", "AC"},
    };
    for (const auto& c : cases) {
        const std::string text = "void Put(float a, inout float b) { a; } void F() { " + std::string(c.statement) + "}";
        const TokenList list = Preprocess({.text = text});
        // Skips "void", "Put" and the bracket, so the cursor stands at the first parameter.
        TokenCursor header(std::span(list.tokens).subspan(3));
        WrittenNames written;
        // Must precede Read, which needs to know that Put writes to its second argument and not to
        // its first.
        written.AddFunction("Put", TakeList(header));
        written.Read(Code(list.tokens).first(list.tokens.size() - 1));
        std::string names;
        // Names are gathered in this fixed order, so "AB" says nothing about which was written
        // first.
        for (const char* name : {"A", "B", "C", "D"})
            if (written.Contains(name)) names += name;
        EXPECT_EQ(names, c.written) << c.statement;
    }
}

}  // namespace
