// core/text/text.h
//
// String tables (".bin"): every text the player reads, kept under a group name and an item name. One table can be
// the override table, which is asked before any other: that is how an expansion replaces the game's texts.
//
// Tables come from outside, so their texts are never print formats: fill them with text_Format.
#pragma once

#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "core/memory/mem.h"

struct TextEntry {
    const char* text = "";
    std::string_view item;
};

struct TextGroup {
    std::string_view name;
    size_t first_entry = 0;
    size_t entry_count = 0;
};

struct TextTable {
    MemBytes file;  // every name and text lies in it
    std::vector<TextGroup> groups;
    std::vector<TextEntry> entries;
};

// Null when the file is missing, or (with a line that says why) damaged.
std::unique_ptr<TextTable> text_LoadResource(std::string_view name, uint32_t owner);
std::unique_ptr<TextTable> text_LoadResourceKeep(std::string_view name);

// Replaces the override table. After false, as for an empty name, there is none.
bool text_LoadOverride(std::string_view name);

// The text, or null. Names match without regard to case; of two groups named alike only the first is searched.
// The override table answers first, even for a null table. A text lasts as long as its table.
const char* text_Find(const TextTable* table, std::string_view group, std::string_view item);
const char* text_FindItem(const TextTable* table, std::string_view item);  // the first of that name in any group

// These two leave the override table out.
const char* text_FindOwn(const TextTable* table, std::string_view group, std::string_view item);
const char* text_GetEntry(const TextTable* table, size_t index);

// An integer, a real or a text for text_Format.
struct TextArgument {
    TextArgument(std::integral auto number) : value(static_cast<int64_t>(number)) {}
    TextArgument(std::floating_point auto number) : value(static_cast<double>(number)) {}
    TextArgument(const char* text) : value(std::string_view(text ? text : "")) {}
    TextArgument(std::string_view text) : value(text) {}
    TextArgument(const std::string& text) : value(std::string_view(text)) {}

    std::variant<int64_t, double, std::string_view> value;
};

// Fills the conversions of a text with the arguments, in order: %d %i %u %x %X %c take an integer, %f %g %e a real,
// %s a text, each with the usual flags, width and precision; "%%" is a percent sign. Anything else, and any conversion
// that does not suit the next argument, is printed as it stands.
//
//     text_Format("Page %i of %i", {page + 1, page_count})
std::string text_Format(std::string_view text, std::initializer_list<TextArgument> arguments);
