// browser/http/server_page.cpp
#include "browser/http/server_page.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

#include "browser/markup/markup.h"
#include "core/text/strings.h"
#include "platform/code_page.h"

namespace {

constexpr size_t kMostElements = 2048;   // many times what a service needs; a longer page loses the rest
constexpr size_t kLongestReference = 8;  // "&Agrave;"

struct PageElement {
    std::string name;                 // its attribute NAME
    std::optional<std::string> text;  // what it stands for
    bool is_global = false;
};

struct PageAttribute {
    std::string_view name, value;
};

class PageReader {
public:
    explicit PageReader(std::string_view reply) : rest_(reply) {}

    PageData Run() {
        while (!rest_.empty()) {
            if (rest_.front() == '<') {
                ReadTag();
            } else {
                text_ += rest_.front() == '&' ? TakeReference() : Take(1).front();
            }
        }
        Collect();
        return std::move(page_);
    }

private:
    // `open` reads the attributes of the element that has just been added, `close` takes the text up to its end.
    struct Tag {
        std::string_view name;
        void (PageReader::*open)(PageElement& element) = nullptr;
        void (PageReader::*close)(PageElement* element) = nullptr;
    };
    static const std::array<Tag, 12> kTags;

    std::string_view Take(size_t length) {
        const std::string_view taken = rest_.substr(0, length);
        rest_.remove_prefix(taken.size());
        return taken;
    }
    std::string_view TakeUntil(std::string_view stops) { return Take(rest_.find_first_of(stops)); }
    void SkipBlanks() { Take(std::min(rest_.find_first_not_of(kWebBlanks), rest_.size())); }

    // What names no character stays as it is written.
    char TakeReference() {
        if (rest_.starts_with("&#")) {
            const std::string_view digits = rest_.substr(2, rest_.find_first_not_of("0123456789", 2) - 2);
            if (const int code = sys_ParseInt(digits); code > 0) {
                Take(2 + digits.size());
                if (rest_.starts_with(';')) Take(1);
                return static_cast<char>(code <= UINT8_MAX ? code : pl_FromUnicode(code).value_or('?'));
            }
        }
        const size_t end = rest_.substr(0, kLongestReference).find(';');
        if (end != std::string_view::npos) {
            const std::string_view name = rest_.substr(1, end - 1);
            if (const char16_t character = markup_NamedCharacter(std::u16string(name.begin(), name.end()))) {
                Take(end + 1);
                return static_cast<char>(character);
            }
        }
        return Take(1).front();
    }

    void ReadTag() {
        Take(1);
        SkipBlanks();
        const bool closes = rest_.starts_with('/');
        Take(closes);
        SkipBlanks();
        const std::string_view name = TakeUntil(" \t\r\n!>");
        const auto tag =
            std::ranges::find_if(kTags, [&](const Tag& known) { return str_EqualNoCase(known.name, name); });
        if (tag == kTags.end()) {
            TakeUntil(">");
        } else if (closes) {
            TakeUntil(">");
            Close(*tag);
        } else {
            Open(*tag);
        }
        Take(1);
    }

    void Open(const Tag& tag) {
        ReadAttributes();
        if (elements_.size() == kMostElements) return;
        open_[&tag - kTags.data()].push_back(elements_.size());
        PageElement& element = elements_.emplace_back(PageElement{std::string(Value("NAME"))});
        if (tag.open) (this->*tag.open)(element);
    }

    void Close(const Tag& tag) {
        std::vector<size_t>& open = open_[&tag - kTags.data()];
        if (open.empty() || !tag.close) return;
        (this->*tag.close)(&elements_[open.back()]);
        open.pop_back();
    }

    // Ends at the tag's ">".
    void ReadAttributes() {
        attributes_.clear();
        while (true) {
            Take(std::min(rest_.find_first_not_of(" \t\r\n/"), rest_.size()));
            if (rest_.empty() || rest_.front() == '>') return;
            const std::string_view name = TakeUntil(" \t\r\n=>");
            SkipBlanks();
            attributes_.push_back({name, rest_.starts_with('=') ? TakeValue() : std::string_view()});
        }
    }

    std::string_view TakeValue() {
        Take(1);
        SkipBlanks();
        if (!rest_.starts_with('"') && !rest_.starts_with('\'')) return TakeUntil(" \t\r\n>");
        const std::string_view quote = Take(1);
        const std::string_view value = TakeUntil(quote);
        Take(1);
        return value;
    }

    const PageAttribute* Find(std::string_view name) const {
        const auto found = std::ranges::find_if(
            attributes_, [&](const PageAttribute& attribute) { return str_EqualNoCase(attribute.name, name); });
        return found == attributes_.end() ? nullptr : &*found;
    }
    std::string_view Value(std::string_view name) const {
        const PageAttribute* attribute = Find(name);
        return attribute ? attribute->value : std::string_view();
    }

    PageForm* CurrentForm() {
        const auto found = std::ranges::find(page_.forms, form_, &PageForm::number);
        return found == page_.forms.end() ? nullptr : &*found;
    }

    void DropText(PageElement&) { text_.clear(); }
    void OpenGlobal(PageElement& element) {
        text_.clear();
        element.is_global = true;
    }
    void KeepText(PageElement* element) { element->text = std::exchange(text_, {}); }
    void KeepTitle(PageElement*) { page_.title = std::exchange(text_, {}); }

    void OpenMeta(PageElement&) {
        if (!str_EqualNoCase(Value("HTTP-EQUIV"), "REFRESH")) return;
        const std::string_view content = Value("CONTENT");
        std::string_view target = content.substr(std::min(content.find(';'), content.size()));
        const size_t url = web_FindNoCase(target, "URL=");
        if (url == std::string_view::npos) return;
        target.remove_prefix(url + 4);
        if (target.starts_with('\'') || target.starts_with('"')) target.remove_prefix(1);
        page_.refresh_url = target.substr(0, target.find_first_of("'\""));
        page_.refresh_seconds = std::max(sys_ParseInt(content), 0);
    }

    void OpenTemplate(PageElement&) { page_.template_name = Value("FILE"); }
    void OpenPageForm(PageElement&) { form_ = sys_ParseInt(Value("VALUE")); }
    void ClosePageForm(PageElement*) { form_ = kNoForm; }

    void OpenForm(PageElement& element) {
        if (form_ != kNoForm && !CurrentForm())
            page_.forms.push_back({form_, element.name, std::string(Value("ACTION")), {}});
    }

    void OpenInput(PageElement& element) {
        if (form_ == kNoForm) return;
        if (!CurrentForm()) page_.forms.push_back({.number = form_});
        std::vector<PageInput>& inputs = CurrentForm()->inputs;
        inputs.insert(inputs.begin(), {element.name, std::string(Value("VALUE"))});
    }

    void OpenDefine(PageElement& element) {
        const std::string_view source = Find("SOURCE") ? Value("SOURCE") : std::string_view(element.name);
        for (const PageForm& form : page_.forms) {
            if (str_EqualNoCase(form.name, source)) {
                element.text = form.action;
                return;
            }
            for (const PageInput& input : form.inputs) {
                if (!str_EqualNoCase(input.name, source)) continue;
                element.text = input.value;
                return;
            }
        }
    }

    void OpenCondition(PageElement& element) {
        constexpr size_t kNameStart = std::string_view("EXISTS ").size();
        const std::string_view test = Value("IF");
        const std::string_view name = test.substr(std::min(kNameStart, test.size()));
        const bool exists = str_PrefixNoCase(test, "EXISTS") && !name.empty() &&
                            std::ranges::any_of(elements_, [&](const PageElement& other) {
                                return &other != &element && str_EqualNoCase(other.name, name);
                            });
        const std::string_view chosen = exists ? "THEN" : "ELSE";
        if (Find(chosen)) element.text = Value(chosen);
    }

    void Collect() {
        for (PageElement& element : elements_) {
            if (element.name.empty() || !element.text) continue;
            (element.is_global ? page_.globals : page_.substitutions)
                .push_back({std::move(element.name), std::move(*element.text)});
        }
    }

    static constexpr int kNoForm = -1;

    std::string_view rest_;
    std::string text_;
    std::vector<PageAttribute> attributes_;  // of the tag being read
    std::vector<PageElement> elements_;
    std::array<std::vector<size_t>, 12> open_;  // the elements of each tag that are not closed yet
    int form_ = kNoForm;
    PageData page_;
};

constexpr std::array<PageReader::Tag, 12> PageReader::kTags = {{
    {"META", &PageReader::OpenMeta},
    {"TITLE", &PageReader::DropText, &PageReader::KeepTitle},
    {"FORM", &PageReader::OpenForm},
    {"PW3_TEMPLATE", &PageReader::OpenTemplate},
    {"PW3_SUBST", &PageReader::DropText, &PageReader::KeepText},
    {"PW3_FORM", &PageReader::OpenPageForm, &PageReader::ClosePageForm},
    {"PW3_DEFINE", &PageReader::OpenDefine},
    {"PW3_COND", &PageReader::OpenCondition},
    {"PW3_GLOBAL", &PageReader::OpenGlobal, &PageReader::KeepText},
    {"INPUT", &PageReader::OpenInput},
    {"BR"},
    {"P"},
}};

}  // namespace

PageData page_Read(std::string_view reply) { return PageReader(reply).Run(); }
