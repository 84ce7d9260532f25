// browser/caches/strings.cpp
#include <string>
#include <vector>

#include "browser/caches.h"
#include "core/text/strings.h"
#include "core/text/text.h"

namespace {

struct CachedTexts {
    std::string file;
    std::unique_ptr<TextTable> table;
};

std::vector<CachedTexts> g_texts;

const TextTable* FindTable(std::string_view file) {
    for (const CachedTexts& texts : g_texts) {
        if (str_EqualNoCase(texts.file, file)) return texts.table.get();
    }
    std::unique_ptr<TextTable> table = text_LoadResourceKeep(file);
    if (!table) return nullptr;
    return g_texts.emplace_back(std::string(file), std::move(table)).table.get();
}

}  // namespace

const char* strc_Get(std::string_view file, std::string_view item) {
    const TextTable* table = FindTable(file);
    return table ? text_Find(table, "menu", item) : nullptr;
}

void strc_Clear() { g_texts.clear(); }
