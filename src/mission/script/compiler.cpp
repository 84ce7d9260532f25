// mission/script/compiler.cpp
//
// One pass over the tokens, each of which is turned into code at once; jumps forward are filled in when their block
// ends. Expressions run from left to right in the accumulator. Where an operator binds tighter than the one before it,
// a parenthesis is opened by itself, and stays open to the end of the statement.
#include <algorithm>

#include "core/byte_reader.h"
#include "core/files/file.h"
#include "core/text/strings.h"
#include "mission/script/byte_code.h"
#include "mission/script/command_table.h"
#include "mission/script/scanner.h"
#include "platform/code_page.h"

namespace {

constexpr size_t kDeepestBlock = 62;
constexpr size_t kMostJumps = 64;  // of one block

struct Operator {
    std::string_view token;
    WacOp op = WacOp::kCommand;
    int precedence = 0;  // 0: there is none
};

constexpr Operator kOperators[] = {
    {"AND", WacOp::kAnd, 1},     {"&&", WacOp::kAnd, 1},     {"OR", WacOp::kOr, 1},      {"||", WacOp::kOr, 1},
    {"==", WacOp::kEqual, 2},    {"!=", WacOp::kUnequal, 2}, {"<>", WacOp::kUnequal, 2}, {"~=", WacOp::kUnequal, 2},
    {"<", WacOp::kLess, 2},      {">", WacOp::kGreater, 2},  {"<=", WacOp::kAtMost, 2},  {">=", WacOp::kAtLeast, 2},
    {"+", WacOp::kAdd, 3},       {"-", WacOp::kSubtract, 3}, {"*", WacOp::kMultiply, 4}, {"/", WacOp::kDivide, 4},
    {"%", WacOp::kRemainder, 4}, {"^", WacOp::kPower, 5},
};

Operator OperatorOf(std::string_view token) {
    const Operator* found = std::ranges::find(kOperators, token, &Operator::token);
    return found == std::end(kOperators) ? Operator{} : *found;
}

// What is to be done with the next operand.
struct Pending {
    Operator joined_by;
    bool negated = false;

    bool HasOperator() const { return joined_by.precedence != 0; }
    bool Any() const { return HasOperator() || negated; }
};

struct Parenthesis {
    Pending outside;
    bool automatic;
};

struct Block {
    int line;
    WacOp kind;                  // the opcode that began its present branch; kJump for an ELSE
    std::optional<size_t> skip;  // the word whose target is the next branch, or the end
    std::vector<size_t> to_end;  // the jumps from the ends of its branches
    size_t first_word = 0;       // the count word of a DO block, the step of a loop
    uint32_t branches = 0;       // of a DO block
};

struct Assignment {
    WacRef target;
    bool has_value = false;
};

struct Compiler {
    std::string_view file;
    WacOutput& out;
    WacScanner scanner;
    bool included;

    Pending pending = {};
    bool push = false;  // the next operand saves the accumulator first
    std::vector<Parenthesis> parentheses = {};
    std::optional<Assignment> assignment = {};
    const WacCommand* command = nullptr;    // whose arguments are being read ...
    std::span<const WacKind> missing = {};  // ... and those still to come
    bool starts_expression = false;         // so a "-" is a sign

    std::vector<Block> blocks = {};
    bool in_condition = false;
    bool full = false;
};

bool CompileFile(std::string_view file, WacOutput& out, bool included);
bool CompileArgument(Compiler& c, const std::string& token);

WacPlace Here(const Compiler& c) { return {c.file, c.scanner.Line()}; }
void Report(const Compiler& c, std::string_view mistake) { wac_Report(Here(c), mistake); }

// Answers the word's index. The last word stays free for the terminator.
size_t Emit(Compiler& c, uint32_t word) {
    c.out.words[c.out.size] = word;
    return c.out.size + 1 < c.out.words.size() ? c.out.size++ : c.out.size;
}

void AimHere(Compiler& c, size_t word) { c.out.words[word] = (c.out.words[word] & ~kWacOperandMask) | c.out.size; }

std::string NextName(Compiler& c) { return c.scanner.Next(WacScanner::Minus::kOperator); }

// Expressions

bool BindsTighter(const Compiler& c, const Pending& than) {
    return than.HasOperator() && OperatorOf(c.scanner.Lookahead()).precedence > than.joined_by.precedence;
}

void Open(Compiler& c, bool automatic) {
    if (c.parentheses.size() == kWacStackDepth)
        return Report(c, automatic ? "Auto Paren nesting too deep" : "Paren nesting too deep");
    c.parentheses.push_back({c.pending, automatic});
    c.push = c.push || c.pending.Any();
    c.pending = {};
}

void CloseInnermost(Compiler& c) {
    const Pending outside = c.parentheses.back().outside;
    c.parentheses.pop_back();
    if (!outside.Any()) return;
    CompileArgument(c, "");  // an argument that came after this word would be run as an instruction
    Emit(c, wac_Word(WacOp::kPop, static_cast<uint32_t>(outside.joined_by.op) | (outside.negated ? kWacPopNot : 0)));
    c.pending = {};
    c.push = false;
}

void OpenParenthesis(Compiler& c) {
    if (!c.missing.empty()) c.pending = {};
    Open(c, false);
    c.starts_expression = true;
}

void CloseParenthesis(Compiler& c) {
    if (std::ranges::all_of(c.parentheses, &Parenthesis::automatic)) return Report(c, "Unexpected )");
    while (c.parentheses.back().automatic) CloseInnermost(c);
    if (BindsTighter(c, c.parentheses.back().outside))
        c.parentheses.back().automatic = true;
    else
        CloseInnermost(c);
}

void CloseAll(Compiler& c) {
    while (!c.parentheses.empty()) {
        if (!c.parentheses.back().automatic) Report(c, "Open Paren");
        CloseInnermost(c);
    }
}

void CompleteAssignment(Compiler& c) {
    if (!c.assignment) return;
    CloseAll(c);
    if (c.assignment->has_value) {
        Emit(c, wac_Word(WacOp::kStore));
        Emit(c, c.assignment->target);
    } else {
        Report(c, "Variable not set");
    }
    c.assignment.reset();
}

void EndStatement(Compiler& c) {
    CloseAll(c);
    CompleteAssignment(c);
}

void BeginAssignment(Compiler& c, WacRef target) {
    CloseAll(c);
    if (c.pending.HasOperator() || c.in_condition) Report(c, "Unexpected =");  // "==" was meant
    CompleteAssignment(c);
    NextName(c);  // the "="
    c.pending = {};
    c.assignment = {target};
    c.starts_expression = true;
}

void EmitCall(Compiler& c, const WacCommand& command) {
    if (c.assignment && c.assignment->has_value && !c.pending.HasOperator() && !c.push) CompleteAssignment(c);
    if (c.assignment) c.assignment->has_value = true;
    if (!c.push && BindsTighter(c, c.pending)) Open(c, true);
    Emit(c, wac_Word(c.pending.joined_by.op, wac_RowOf(command)) | (c.pending.negated ? kWacNot : 0) |
                (c.push ? kWacPush : 0));
    c.pending = {};
    c.push = false;
}

void CompileOperand(Compiler& c, const std::string& word) {
    const std::optional<WacValue> value = wac_ResolveName(word, WacKind::kValue, Here(c));
    const bool assigned = c.scanner.Lookahead() == "=";
    if (value && assigned && value->writable) return BeginAssignment(c, value->ref);
    if (value && !assigned) {
        EmitCall(c, *wac_FindCommand("load"));
        Emit(c, value->ref);
        return;
    }
    c.command = wac_FindCommand(word);
    if (!c.command) return Report(c, "Unknown '" + str_UpperCopy(word) + "'");
    EmitCall(c, *c.command);
    c.missing = c.command->Arguments();
}

// Arguments that the token cannot be get the null cell. False when it is none of those that are left.
bool CompileArgument(Compiler& c, const std::string& token) {
    while (!c.missing.empty()) {
        const std::optional<WacValue> value = wac_ResolveName(token, c.missing.front(), Here(c));
        c.missing = c.missing.subspan(1);
        Emit(c, value ? value->ref : kWacNullCell);
        if (value) return true;
        Report(c, "  " + wac_Signature(*c.command));
    }
    return false;
}

void CompileOperator(Compiler& c, Operator op) {
    if (c.pending.Any())
        Report(c, "Unexpected " + std::string(op.token));
    else
        c.pending.joined_by = op;
}

void CompileNot(Compiler& c) {
    if (c.pending.negated) Report(c, "Unexpected NOT");
    c.pending.negated = true;
}

// Blocks

// These two end the compiling, as a full output does, when there is no room.
Block* OpenBlock(Compiler& c, WacOp kind) {
    c.full = c.blocks.size() == kDeepestBlock;
    return c.full ? nullptr : &c.blocks.emplace_back(c.scanner.Line(), kind);
}

bool EndBranch(Compiler& c, Block& block) {
    c.full = block.to_end.size() == kMostJumps;
    if (c.full) return false;
    block.to_end.push_back(Emit(c, wac_Word(WacOp::kJump)));
    AimHere(c, *std::exchange(block.skip, std::nullopt));
    return true;
}

void CloseBlock(Compiler& c) {
    const Block& block = c.blocks.back();
    if (block.skip) AimHere(c, *block.skip);
    for (const size_t jump : block.to_end) AimHere(c, jump);
    c.blocks.pop_back();
}

// When the tables are full, further IFs and DO blocks share the last place.
void BeginCondition(Compiler& c) {
    if (WacNames.ifs.size() == kWacIfs)
        Report(c, "Out of IF space");
    else
        WacNames.ifs.push_back({"", static_cast<uint8_t>(c.blocks.size())});
    Emit(c, wac_Word(WacOp::kIf, WacNames.ifs.size() - 1));
    c.blocks.back().kind = WacOp::kIf;
    c.in_condition = c.starts_expression = true;
}

uint32_t TakeSequenceSlot(Compiler& c) {
    if (WacNames.sequence_count == kWacSequences)
        Report(c, "Out of DO space");
    else
        ++WacNames.sequence_count;
    return static_cast<uint32_t>(WacNames.sequence_count - 1);
}

struct Keyword;
using CompileKeyword = void (*)(Compiler& c, const Keyword& keyword);

struct Keyword {
    std::string name;
    CompileKeyword compile;
    WacOp op = WacOp::kCommand;
};

void CompileIf(Compiler& c, const Keyword&) {
    if (OpenBlock(c, WacOp::kIf)) BeginCondition(c);
}

void CompileThen(Compiler& c, const Keyword& keyword) {
    if (!c.in_condition) return Report(c, keyword.name + " without IF");
    if (c.pending.negated) Report(c, keyword.name + " after NOT");
    c.pending = {};
    c.blocks.back().kind = keyword.op;
    c.blocks.back().skip = Emit(c, wac_Word(keyword.op));
    c.in_condition = false;
}

void CompileElse(Compiler& c, const Keyword& keyword) {
    const WacOp kind = c.blocks.empty() ? WacOp::kCommand : c.blocks.back().kind;
    if (kind != WacOp::kThen && kind != WacOp::kEnter && kind != WacOp::kLeave)
        return Report(c, keyword.name + " without THEN/ENTER/LEAVE");
    if (!EndBranch(c, c.blocks.back())) return;
    c.blocks.back().kind = WacOp::kJump;
    if (keyword.op == WacOp::kIf) BeginCondition(c);
}

void CompileDo(Compiler& c, const Keyword& keyword) {
    Block* block = OpenBlock(c, keyword.op);
    if (!block) return;
    block->skip = Emit(c, wac_Word(keyword.op));
    block->first_word = Emit(c, TakeSequenceSlot(c) << 16);
    block->branches = 1;
}

void CompileNext(Compiler& c, const Keyword&) {
    if (c.blocks.empty() || c.blocks.back().branches == 0) return Report(c, "NEXT without DO");
    Block& block = c.blocks.back();
    if (!EndBranch(c, block)) return;
    block.skip = Emit(c, wac_Word(WacOp::kNext));
    Emit(c, c.out.words[block.first_word] >> 16);
    ++block.branches;
}

void CompileLoop(Compiler& c, const Keyword& keyword) {
    if (std::ranges::count(c.blocks, WacOp::kLoopStep, &Block::kind) > 0) Report(c, "No LOOP Nesting!");
    Block* block = OpenBlock(c, WacOp::kLoopStep);
    if (!block) return;
    const std::string name = keyword.name == "GLOOP" ? NextName(c) : "";
    const std::optional<WacValue> group = wac_ResolveName(name, WacKind::kGroup, Here(c));
    Emit(c, wac_Word(WacOp::kLoopStart, group ? wac_Cell(group->ref) : kWacHumansGroup));
    block->skip = block->first_word = Emit(c, wac_Word(WacOp::kLoopStep));
}

void CompileEnd(Compiler& c, const Keyword&) {
    if (c.blocks.empty()) return Report(c, "Unexpected END");
    const Block& block = c.blocks.back();
    if (block.kind == WacOp::kLoopStep) Emit(c, wac_Word(WacOp::kJump, block.first_word));
    if (block.branches != 0) c.out.words[block.first_word] += block.branches;
    CloseBlock(c);
}

const Keyword* KeywordOf(std::string_view word) {
    static const Keyword kElseIf = {"ELSEIF", CompileElse, WacOp::kIf};
    static const Keyword kKeywords[] = {
        {"IF", CompileIf},
        {"THEN", CompileThen, WacOp::kThen},
        {"ENTER", CompileThen, WacOp::kEnter},
        {"LEAVE", CompileThen, WacOp::kLeave},
        {"ELSE", CompileElse},
        {"DOSEQ", CompileDo, WacOp::kDoSeq},
        {"DORND", CompileDo, WacOp::kDoRnd},
        {"NEXT", CompileNext},
        {"GLOOP", CompileLoop},
        {"PLOOP", CompileLoop},
        {"END", CompileEnd},
        {"ENDDO", CompileEnd},
        {"ENDIF", CompileEnd},
        {"ENDLOOP", CompileEnd},
        {"ENDPLOOP", CompileEnd},
    };
    if (word == kElseIf.name) return &kElseIf;
    for (const Keyword& keyword : kKeywords) {
        if (word.substr(0, 4) == std::string_view(keyword.name).substr(0, 4)) return &keyword;  // only so many count
    }
    return nullptr;
}

void CompileStatement(Compiler& c, const Keyword& keyword) {
    EndStatement(c);
    if (!c.in_condition || keyword.compile == CompileThen) return keyword.compile(c, keyword);
    Report(c, keyword.compile == CompileEnd ? "END inside IF" : "Unexpected " + keyword.name);
}

// Names and files

bool IsTaken(Compiler& c, const std::string& name) {
    return wac_ResolveName(name, WacKind::kValue, Here(c)).has_value();
}

void NameIf(Compiler& c) {
    if (!c.in_condition) return Report(c, "[ifname] without IF");
    const std::string name = NextName(c);
    if (!WacNames.ifs.back().name.empty())
        Report(c, "If already named");
    else if (IsTaken(c, name))
        Report(c, "IF Name already used");
    else
        WacNames.ifs.back().name = name.substr(0, kWacNameLength);
}

void Declare(Compiler& c, WacKind kind) {
    CompleteAssignment(c);
    const std::string name = NextName(c);
    if (WacNames.variables.size() == kWacVariables)
        Report(c, "Over Variable Buffersize");
    else if (IsTaken(c, name))
        Report(c, "Variable Name already used");
    else if (!name.empty())
        WacNames.variables.push_back({name.substr(0, kWacNameLength), kind});
}

void Include(Compiler& c) {
    CompleteAssignment(c);
    const std::string token = NextName(c);
    const std::string file = sys_ChangeExt(FileExt("wac"), token.substr(token.starts_with('"')));
    if (!c.blocks.empty())
        Report(c, "Can't run files inside blocks");
    else if (c.included)
        Report(c, "A run file can't run more files");
    else if (!str_IsPlainFileName(file) || !CompileFile(file, c.out, true))
        Report(c, "Unable to run file");
}

void CompileToken(Compiler& c, const std::string& token) {
    if (token == "-" && c.starts_expression && c.missing.empty()) CompileOperand(c, "0");  // "-x" is 0 - x
    if (token != "[" && token != "]") c.starts_expression = false;
    if (token == "(") return OpenParenthesis(c);
    if (token == ")") return CloseParenthesis(c);
    if (CompileArgument(c, token) || token == "]") return;
    if (token == "[") return NameIf(c);
    if (token == "NOT" || token == "!") return CompileNot(c);
    if (token == "VAR") return Declare(c, WacKind::kValue);
    if (token.starts_with("CHEA")) return Declare(c, WacKind::kCheat);
    if (token == "RUN") return Include(c);
    if (const Operator op = OperatorOf(token); op.precedence != 0) return CompileOperator(c, op);
    if (const Keyword* keyword = KeywordOf(token)) return CompileStatement(c, *keyword);
    CompileOperand(c, token);
}

std::string NextToken(Compiler& c) {
    using enum WacScanner::Minus;
    std::string token = c.scanner.Next(c.pending.HasOperator() || !c.missing.empty() ? kSign
                                       : c.starts_expression                         ? kSignOfDigit
                                                                                     : kOperator);
    if (token.size() > kWacLongestToken) {
        Report(c, "Text over 63 characters");
        token.resize(kWacLongestToken);
    }
    return token;
}

bool Compile(Compiler c) {
    for (std::string token; !c.full && !(token = NextToken(c)).empty();) {
        c.full = c.out.size > kWacCodeLimit;
        if (!c.full) CompileToken(c, token);
    }
    if (c.full) Report(c, "Over Compile Buffersize");

    CompileArgument(c, "");
    EndStatement(c);
    if (!c.blocks.empty()) wac_Report({c.file, c.blocks.back().line}, "Missing END");
    while (!c.blocks.empty()) CloseBlock(c);
    return !c.full;
}

bool CompileFile(std::string_view file, WacOutput& out, bool included) {
    const MemBytes source = file_Load(file);
    if (source.empty()) return false;
    const std::string text = pl_FromUtf8(AsText(source));
    Compile({file, out, WacScanner(text), included});
    return true;
}

}  // namespace

bool wac_Compile(std::string_view file, WacOutput& out, std::string_view source) {
    return Compile({file, out, WacScanner(source), false});
}

bool wac_CompileFile(std::string_view file, WacOutput& out) { return CompileFile(file, out, false); }
