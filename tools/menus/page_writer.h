// tools/menus/page_writer.h
//
// Writes page sources (page_source.h) as the mark-up that the game's browser reads.
#pragma once

#include <map>
#include <string>

#include "tools/menus/page_source.h"
#include "tools/string_table_writer.h"

// The texts of all pages, by key. A window's text has the window's name as its key; when two pages say different things
// under one name, the second gets its screen's name before it.
class MenuTexts {
public:
    std::string KeyOf(const std::string& screen, const std::string& name, const std::string& text);

    StringGroup Group() const;

private:
    std::map<std::string, std::string> texts_;
};

struct PageFile {
    std::string name;  // "main.mnu"
    std::vector<PageLine> lines;
};

// The mark-up of each file. Throws, naming the line, when one makes no sense, when two windows of a screen have one
// name, or when a button leads to a screen that no file has.
std::map<std::string, std::string> WritePages(const std::vector<PageFile>& files, MenuTexts& texts);
