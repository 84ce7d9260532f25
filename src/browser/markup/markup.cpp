// browser/markup/markup.cpp
#include "browser/markup/markup.h"

#include <algorithm>
#include <bit>

#include "core/files/parse.h"
#include "core/text/strings.h"
#include "platform/code_page.h"

namespace {

using WideView = std::u16string_view;

constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";
constexpr char16_t kUnknownCharacter = u'?';
constexpr WideView kSpaces = u" \t\r\n\v\f";
constexpr WideView kCommentStart = u"!--", kCommentEnd = u"-->";  // behind the "<"

struct MarkupEntity {
    std::string_view name;
    char16_t character;
};

constexpr MarkupEntity kAnyCaseEntities[] = {{"quot", u'"'}, {"amp", u'&'}, {"lt", u'<'},  {"gt", u'>'},
                                             {"copy", 0xA9}, {"reg", 0xAE}, {"nbsp", u' '}};
constexpr MarkupEntity kQuoteEntities[] = {{"raquo", 0xBB}, {"laquo", 0xAB}};

// The letters of Latin-1 from kFirstLetter on. The two gaps are the signs for times and divided by.
constexpr char16_t kFirstLetter = 0xC0;
// clang-format off
constexpr std::string_view kLetterEntities[64] = {
    "Agrave", "Aacute", "Acirc", "Atilde", "Auml", "Aring", "AElig", "Ccedil",
    "Egrave", "Eacute", "Ecirc", "Euml", "Igrave", "Iacute", "Icirc", "Iuml",
    "ETH", "Ntilde", "Ograve", "Oacute", "Ocirc", "Otilde", "Ouml", "",
    "Oslash", "Ugrave", "Uacute", "Ucirc", "Uuml", "Yacute", "THORN", "szlig",
    "agrave", "aacute", "acirc", "atilde", "auml", "aring", "aelig", "ccedil",
    "egrave", "eacute", "ecirc", "euml", "igrave", "iacute", "icirc", "iuml",
    "eth", "ntilde", "ograve", "oacute", "ocirc", "otilde", "ouml", "",
    "oslash", "ugrave", "uacute", "ucirc", "uuml", "yacute", "thorn", "yuml",
};
// clang-format on
constexpr size_t kLongestEntityName = 6;

bool EqualNoCase(WideView wide, std::string_view narrow) {
    return std::ranges::equal(wide, narrow, [](char16_t a, char b) {
        return a < 0x80 && str_LowerChar(static_cast<char>(a)) == str_LowerChar(b);
    });
}

// The text begins with "&". Takes the reference off it and answers its character, or 0 for none.
char16_t markup_DecodeEntity(WideView& text) {
    if (text.starts_with(u"&#")) {
        const size_t end = std::min(text.find_first_of(u"; "), text.size() - 1);
        const int32_t code = parse_Int(markup_Narrow(text.substr(2, end - 1)));
        text.remove_prefix(end + 1);
        return static_cast<char16_t>(code);
    }
    const size_t end = text.substr(0, kLongestEntityName + 2).find(u';');
    const char16_t named = end != WideView::npos ? markup_NamedCharacter(text.substr(1, end - 1)) : 0;
    text.remove_prefix(named != 0 ? end + 1 : 1);
    return named != 0 ? named : u'&';
}

// Each step answers false when the text cannot be read on.
class Tokenizer {
public:
    explicit Tokenizer(WideView text) : rest_(text) {}

    std::optional<MarkupTree> Run() {
        while (!rest_.empty()) {
            if (!(Accept(u'<') ? ReadTag() : ReadCharacter())) return std::nullopt;
        }
        return std::move(tree_);
    }

private:
    bool Accept(char16_t wanted) {
        const bool there = rest_.starts_with(wanted);
        rest_.remove_prefix(there);
        return there;
    }

    WideView Take(size_t length) {
        const WideView taken = rest_.substr(0, length);
        rest_.remove_prefix(taken.size());
        return taken;
    }

    // Up to white space or one of those.
    WideView TakeWord(WideView stops) {
        const auto ends = [&](char16_t c) {
            return kSpaces.find(c) != WideView::npos || stops.find(c) != WideView::npos;
        };
        return Take(std::ranges::find_if(rest_, ends) - rest_.begin());
    }

    void SkipSpaces() { Take(rest_.find_first_not_of(kSpaces)); }

    void AppendText(WideView text) {
        if (!current_->text) current_->text.emplace();
        *current_->text += text;
    }

    bool ReadCharacter() {
        if (!current_) return kSpaces.find(Take(1).front()) != WideView::npos;
        const char16_t character = rest_.front() == u'&' ? markup_DecodeEntity(rest_) : Take(1).front();
        if (character != 0) AppendText({&character, 1});
        return true;
    }

    bool ReadTag() {
        SkipSpaces();
        if (rest_.starts_with(kCommentStart)) return SkipComment();
        const WideView name = TakeWord(u">");
        if (name.empty() || rest_.empty()) return false;
        if (name.starts_with(u'/')) return Close();
        if (name.starts_with(u"RAW_TEXT")) return ReadRawText();
        return Open(name);
    }

    bool Open(WideView name) {
        MarkupNode& node = tree_.nodes.emplace_back(MarkupNode{.name = std::u16string(name), .parent = current_});
        (current_ ? current_->children : tree_.roots).push_back(&node);
        current_ = &node;
        const bool whole = ReadAttributes(node.attributes);
        std::ranges::reverse(node.attributes);
        return whole;
    }

    // One too many is passed over.
    bool Close() {
        if (current_) {
            AppendText({});
            current_ = current_->parent;
        }
        return SkipRestOfTag();
    }

    bool SkipComment() {
        Take(rest_.find(kCommentEnd, kCommentStart.size()));
        return !Take(kCommentEnd.size()).empty();
    }

    bool ReadRawText() {
        Take(1);
        const WideView text = Take(rest_.find(u"</RAW_TEXT"));
        if (!current_ || rest_.empty()) return false;
        if (!text.empty()) AppendText(text);
        return SkipRestOfTag();
    }

    bool SkipRestOfTag() {
        std::vector<MarkupAttr> ignored;
        return ReadAttributes(ignored);
    }

    bool ReadAttributes(std::vector<MarkupAttr>& attributes) {
        for (SkipSpaces(); !Accept(u'>'); SkipSpaces()) {
            if (rest_.empty()) return false;
            MarkupAttr& attribute = attributes.emplace_back(MarkupAttr{std::u16string(TakeWord(u"=>"))});
            if (Accept(u'=')) attribute.value = TakeValue();
            TakeWord(u">");
        }
        return true;
    }

    // Either kind of quote ends a value that either began.
    WideView TakeValue() {
        if (!Accept(u'"') && !Accept(u'\'')) return TakeWord(u">\"");
        return Take(std::min(rest_.find_first_of(u"\"'"), rest_.size()) + 1);
    }

    WideView rest_;
    MarkupTree tree_;
    MarkupNode* current_ = nullptr;
};

std::u16string FromUtf16(ByteSpan bytes, bool big_endian) {
    std::u16string text;
    for (size_t at = 0; at + 1 < bytes.size(); at += 2) {
        text += static_cast<char16_t>(bytes[at + !big_endian] << 8 | bytes[at + big_endian]);
    }
    return text;
}

// What is damaged, or lies beyond 16 bits, becomes one unknown character.
std::u16string FromUtf8(ByteSpan bytes) {
    std::u16string text;
    for (size_t at = 0; at < bytes.size();) {
        const int length = std::countl_one(bytes[at]);
        uint32_t code = bytes[at++] & (0x7F >> length);
        int taken = 1;
        for (; taken < length && at < bytes.size() && std::countl_one(bytes[at]) == 1; ++taken)
            code = code << 6 | (bytes[at++] & 0x3F);
        const bool sound = length == 0 || (taken == length && length <= 3 && length > 1 && code >= 0x80);
        text += sound ? static_cast<char16_t>(code) : kUnknownCharacter;
    }
    return text;
}

std::u16string FromCodePage(ByteSpan bytes) {
    std::u16string text;
    for (const uint8_t byte : bytes) text += static_cast<char16_t>(pl_ToUnicode(byte));
    return text;
}

}  // namespace

bool MarkupAttr::Is(std::string_view wanted) const { return EqualNoCase(name, wanted); }

std::string MarkupAttr::Value() const {
    return value ? markup_Narrow(WideView(*value).substr(0, value->find(u'"'))) : "";
}

bool MarkupNode::Is(std::string_view wanted) const { return EqualNoCase(name, wanted); }

std::string MarkupNode::Text() const { return text ? markup_Narrow(*text) : ""; }

const MarkupAttr* MarkupNode::Attribute(std::string_view wanted) const {
    const auto found =
        std::ranges::find_if(attributes, [&](const MarkupAttr& attribute) { return attribute.Is(wanted); });
    return found != attributes.end() ? &*found : nullptr;
}

const MarkupNode* MarkupNode::Child(std::string_view wanted) const {
    const auto found = std::ranges::find_if(children, [&](const MarkupNode* child) { return child->Is(wanted); });
    return found != children.end() ? *found : nullptr;
}

MarkupEncoding markup_EncodingOf(ByteSpan file) {
    const std::string_view start = AsText(file);
    if (start.starts_with('\xFE')) return MarkupEncoding::kUtf16Big;
    if (start.starts_with('\xFF')) return MarkupEncoding::kUtf16Little;
    return start.starts_with(kUtf8Mark) ? MarkupEncoding::kUtf8 : MarkupEncoding::kAnsi;
}

std::u16string markup_Decode(ByteSpan file) {
    using enum MarkupEncoding;
    const MarkupEncoding encoding = markup_EncodingOf(file);
    const std::u16string text = encoding == kAnsi ? FromCodePage(file)
                                : encoding == kUtf8
                                    ? FromUtf8(file.subspan(kUtf8Mark.size()))
                                    : FromUtf16(file.subspan(std::min<size_t>(file.size(), 2)), encoding == kUtf16Big);
    return text.substr(0, text.find(u'\0'));
}

char16_t markup_NamedCharacter(WideView name) {
    for (const MarkupEntity& entity : kAnyCaseEntities) {
        if (EqualNoCase(name, entity.name)) return entity.character;
    }
    for (const MarkupEntity& entity : kQuoteEntities) {
        if (std::ranges::equal(name, entity.name)) return entity.character;
    }
    const auto letter =
        std::ranges::find_if(kLetterEntities, [&](std::string_view known) { return std::ranges::equal(name, known); });
    return name.empty() || letter == std::end(kLetterEntities)
               ? 0
               : static_cast<char16_t>(kFirstLetter + (letter - kLetterEntities));
}

std::optional<MarkupTree> markup_Tokenize(std::u16string_view text) { return Tokenizer(text).Run(); }

std::optional<MarkupTree> markup_ParseToTree(ByteSpan file) { return markup_Tokenize(markup_Decode(file)); }

std::string markup_Narrow(std::u16string_view text) {
    std::string narrow;
    for (const char16_t character : text)
        narrow += static_cast<char>(pl_FromUnicode(character).value_or(kUnknownCharacter));
    return narrow;
}

std::string markup_Escape(std::string_view text) {
    std::string escaped;
    for (const char c : text) {
        if (c == '&' || c == '<' || c == '%') {
            escaped += "&#" + std::to_string(c) + ";";
        } else {
            escaped += c;
        }
    }
    return escaped;
}
