// core/text/text_expand.cpp
#include "core/text/text_expand.h"

std::string text_ExpandABC(std::string_view text, const char* a, const char* b, const char* c) {
    const char* const arguments[] = {a, b, c};
    std::string expanded;
    for (size_t i = 0; i < text.size() && expanded.size() < kMaxExpandedMessage; ++i) {
        const bool placeholder = text[i] == '$' && i + 1 < text.size() && text[i + 1] >= 'A' && text[i + 1] <= 'C';
        if (!placeholder) {
            expanded += text[i];
        } else if (const char* argument = arguments[text[++i] - 'A']) {
            expanded += argument;
        }
    }
    return expanded.substr(0, kMaxExpandedMessage);
}
