// browser/page_template.cpp
#include "browser/page_template.h"

#include <algorithm>

#include "core/text/strings.h"
#include "core/text/text.h"

namespace {

constexpr std::string_view kBlanks = " \t\r\n";

// "key:value" pairs, up to the mark-up.
std::vector<NamedValue> ReadPairs(std::string_view text) {
    std::vector<NamedValue> pairs;
    while (true) {
        text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
        const size_t colon = text.find(':');
        if (colon == std::string_view::npos) return pairs;
        const size_t end = std::min(text.find_first_of(kBlanks, colon), text.size());
        pairs.push_back({std::string(text.substr(0, colon)), std::string(text.substr(colon + 1, end - colon - 1))});
        text.remove_prefix(end);
    }
}

size_t Count(std::string_view text, std::string_view part) {
    size_t count = 0;
    for (size_t at = text.find(part); at != std::string_view::npos; at = text.find(part, at + part.size())) ++count;
    return count;
}

}  // namespace

bool TemplateBlock::Has(std::string_view name) const {
    return std::ranges::any_of(pairs, [&](const NamedValue& pair) { return str_EqualNoCase(pair.name, name); });
}

std::string_view TemplateBlock::Value(std::string_view name) const {
    for (const NamedValue& pair : pairs) {
        if (str_EqualNoCase(pair.name, name)) return pair.value;
    }
    return {};
}

std::vector<TemplateBlock> template_Read(std::string_view text) {
    std::vector<TemplateBlock> blocks;
    for (size_t begin = text.find('{'); begin != std::string_view::npos; begin = text.find('{')) {
        text.remove_prefix(begin + 1);
        const size_t end = std::min(text.find('}'), text.size());
        const std::string_view block = text.substr(0, end);
        const size_t markup = std::min(block.find('<'), block.size());
        blocks.push_back({ReadPairs(block.substr(0, markup)), block.substr(markup)});
        text.remove_prefix(end);
    }
    return blocks;
}

std::string template_Fill(std::string_view markup, const std::vector<NamedValue>& values, size_t longest) {
    std::string filled(markup);
    for (const NamedValue& value : values) {
        if (value.name.empty()) continue;
        const size_t added = Count(filled, value.name) * value.value.size();
        if (added > longest - std::min(filled.size(), longest)) continue;
        str_Replace(filled, value.name, value.value);
    }
    return filled;
}

std::vector<NamedValue> template_ValuesOf(const PageData& page) {
    std::vector<NamedValue> values = page.substitutions;
    for (const PageForm& form : page.forms) {
        if (form.inputs.empty()) continue;
        NamedValue& fields = values.emplace_back(text_Format("@PW3_FORM_%1d@", {form.number}));
        for (const PageInput& input : form.inputs) {
            fields.value +=
                text_Format("<WINDOW type=\"static\" name=\"%s\" form=\"%d\" HIDDEN><STRING>%s</STRING></WINDOW>",
                            {input.name, form.number, input.value});
        }
    }
    return values;
}
