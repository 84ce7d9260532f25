// browser/page_template.h
//
// Templates change the windows of the screens that are there. A template is a sequence of blocks
//     { ACTION:REPLACE TYPE:WINDOW SCREEN:news NAME:story PARENT:frame <WINDOW ...>...</WINDOW> }
// and whatever stands between them is ignored. Names in a block's mark-up are replaced by their values.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "browser/http/server_page.h"
#include "browser/web_text.h"

struct TemplateBlock {
    std::vector<NamedValue> pairs;
    std::string_view markup;  // lies in the template's text

    bool Has(std::string_view name) const;
    std::string_view Value(std::string_view name) const;  // without regard to case; empty when it is not there
};

std::vector<TemplateBlock> template_Read(std::string_view text);

// Each name is replaced once through the text, in order. A value that would make it longer than `longest` is left out.
std::string template_Fill(std::string_view markup, const std::vector<NamedValue>& values, size_t longest);

// A server page's substitutions, and for each of its forms "@PW3_FORM_<number>@": hidden windows with its inputs.
std::vector<NamedValue> template_ValuesOf(const PageData& page);
