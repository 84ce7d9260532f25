// browser/markup/markup.h
//
// The reader of angle-bracket mark-up, for menu pages and mission projects. It is lenient and knows no document type:
// a closing tag closes whatever is open, no element closes itself, and text is kept as it is written. It knows
// comments, verbatim RAW_TEXT blocks and the named characters of Latin-1.
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/byte_reader.h"

struct MarkupAttr {
    std::u16string name;
    std::optional<std::u16string> value;  // none without "="; a quoted one keeps its closing quote

    bool Is(std::string_view wanted) const;  // by name, without regard to case
    std::string Value() const;               // up to its first double quote, in code page 1252
};

struct MarkupNode {
    std::u16string name;
    std::optional<std::u16string> text;  // all its runs of text joined; none until it has text or is closed
    std::vector<MarkupAttr> attributes;  // the one written last comes first
    MarkupNode* parent = nullptr;
    std::vector<const MarkupNode*> children;

    bool Is(std::string_view wanted) const;  // by name, without regard to case
    std::string Text() const;                // in code page 1252

    // The first of that name; null when there is none.
    const MarkupAttr* Attribute(std::string_view wanted) const;
    const MarkupNode* Child(std::string_view wanted) const;
};

enum class MarkupEncoding { kUtf16Big = 1, kUtf16Little, kUtf8, kAnsi };

// Owns its nodes side by side, so that no depth of nesting makes freeing it recurse.
struct MarkupTree {
    std::deque<MarkupNode> nodes;
    std::vector<const MarkupNode*> roots;  // the elements of the top level

    MarkupTree() = default;
    MarkupTree(MarkupTree&&) = default;
    MarkupTree& operator=(MarkupTree&&) = default;
};

// By the byte-order mark; kAnsi without one.
MarkupEncoding markup_EncodingOf(ByteSpan file);

// The file's text up to its first zero, without the mark.
std::u16string markup_Decode(ByteSpan file);

// Nothing when the text ends inside a tag, or has more than white space between the elements of the top level.
std::optional<MarkupTree> markup_Tokenize(std::u16string_view text);
std::optional<MarkupTree> markup_ParseToTree(ByteSpan file);

// What "&name;" stands for; 0 for an unknown name.
char16_t markup_NamedCharacter(std::u16string_view name);

// In code page 1252; what it lacks becomes "?".
std::string markup_Narrow(std::u16string_view text);

// Mark-up that reads as just this text, whatever it holds. No define (%NAME%) is put into it either.
std::string markup_Escape(std::string_view text);
