// browser/http/server_page.h
//
// The online service's pages are no screens: they are texts whose tags carry data for the screens that are there
// already. What they carry is read here.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "browser/web_text.h"

struct PageInput {
    std::string name;
    std::string value;
};

struct PageForm {
    int number = 0;
    std::string name;
    std::string action;
    std::vector<PageInput> inputs;  // the last one written comes first
};

struct PageData {
    std::string title;
    std::string refresh_url;  // empty: none
    int refresh_seconds = 0;
    std::string template_name;  // empty: none
    std::vector<NamedValue> substitutions;
    std::vector<NamedValue> globals;
    std::vector<PageForm> forms;

    // False for the pages that a web server makes by itself, such as "404 Not Found".
    bool TellsTheGame() const {
        return !template_name.empty() || !refresh_url.empty() || !globals.empty() ||
               title.find('[') != std::string::npos;
    }
};

PageData page_Read(std::string_view reply);
