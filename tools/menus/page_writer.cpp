// tools/menus/page_writer.cpp
#include "tools/menus/page_writer.h"

#include <algorithm>
#include <set>
#include <stdexcept>
#include <utility>

namespace {

struct PageRect {
    int left, top, right, bottom;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
};

enum class Caption {
    kNone,
    kInside,
    kBeside,  // a label to the left of it, or above it where the line gives its place
};

// A kind of window: what it is to the browser, and the define of "menu_style.mns" that it looks by.
struct WindowKind {
    const char* word;
    const char* type;
    const char* style;
    Caption caption = Caption::kNone;
    const char* text_place = "";  // attributes of its STRING
    const char* attributes = "";
    int height = 20;  // in a column of rows
};

// clang-format off
constexpr WindowKind kKinds[] = {
    {"group",    "PANEL",    ""},
    {"box",      "PANEL",    "BOX"},
    {"question", "PANEL",    "QUESTION", Caption::kNone, "", " MODAL HIDDEN"},
    {"picture",  "STATIC",   ""},
    {"custom",   "STATIC",   "CUSTOM"},
    {"display",  "BUTTON",   "CUSTOM"},
    {"label",    "STATIC",   "LABEL",    Caption::kInside, "VJUSTIFY=CENTER"},
    {"heading",  "STATIC",   "HEADING",  Caption::kInside, "VJUSTIFY=CENTER"},
    {"text",     "STATIC",   "TEXT",     Caption::kInside, "WRAP", "", 60},
    {"button",   "BUTTON",   "BUTTON",   Caption::kInside, "JUSTIFY=CENTER VJUSTIFY=CENTER"},
    {"entry",    "BUTTON",   "ENTRY",    Caption::kInside, "VJUSTIFY=CENTER JUSTIFY=14"},
    {"tab",      "RADIO",    "TAB",      Caption::kInside, "JUSTIFY=CENTER VJUSTIFY=CENTER"},
    {"radio",    "RADIO",    "TAB",      Caption::kInside, "JUSTIFY=CENTER VJUSTIFY=CENTER"},
    {"check",    "CHECKBOX", "CHECK",    Caption::kBeside},
    {"toggle",   "CHECKBOX", "BUTTON",   Caption::kInside, "JUSTIFY=CENTER VJUSTIFY=CENTER", " AS_BUTTON"},
    {"scroll",   "SCROLL",   "SLIDER",   Caption::kBeside, "", "", 14},
    {"edit",     "EDIT",     "FIELD",    Caption::kBeside, "VJUSTIFY=CENTER EDGE=6"},
    {"number",   "EDIT",     "FIELD",    Caption::kBeside, "VJUSTIFY=CENTER EDGE=6", " NUMBER"},
    {"page",     "MULTILINE_EDIT", "LIST", Caption::kNone, "EDGE=8", "", 100},
    {"spin",     "SPINLIST", "FIELD",    Caption::kBeside},
    {"combo",    "COMBOBOX", "COMBO",    Caption::kBeside, "VJUSTIFY=CENTER JUSTIFY=6"},
    {"list",     "LIST",     "LIST",     Caption::kBeside, "", "", 100},
    {"table",    "TABLE",    "",         Caption::kBeside, "", "", 100},
};

struct Option {
    const char* word;
    const char* attribute;
};
constexpr Option kOptions[] = {
    {"hidden", " HIDDEN"}, {"off", " DISABLE"}, {"on", " CHECKED"}, {"secret", " PASSWORD"}, {"readonly", " READONLY"},
};
constexpr Option kNumberOptions[] = {{"max", " MAXCHAR="}, {"from", " MINVAL="}, {"to", " MAXVAL="}};
constexpr Option kWindowActions[] = {{"shows", "SHOW"}, {"hides", "HIDE"}, {"enables", "ENABLE"}, {"disables", "DISABLE"}};
// clang-format on

constexpr int kLabelHeight = 18;
constexpr int kScrollBarWidth = 14;
constexpr int kItemHeight = 18;
constexpr int kTableMargin = 6;
constexpr int kArrowWidth = 16;

std::string Element(const std::string& name, const std::string& text) {
    return "<" + name + ">" + text + "</" + name + ">";
}

std::string Number(int value) { return std::to_string(value); }

std::string Position(const PageRect& at) {
    return Element("POSITION", Element("LEFT", Number(at.left)) + Element("TOP", Number(at.top)) +
                                   Element("RIGHT", Number(at.right)) + Element("BOTTOM", Number(at.bottom)));
}

std::string Style(const std::string& name) { return name.empty() ? "" : "%" + name + "%"; }

// Where the next window goes that does not say its place.
struct Rows {
    int left, top, right, step, label;
};

class PageWriter {
public:
    PageWriter(const std::vector<PageFile>& files, MenuTexts& texts) : texts_(texts) {
        for (const PageFile& file : files) {
            for (const PageLine& line : file.lines) {
                if (line.Word(0) == "screen") file_of_screen_[line.Word(1)] = file.name;
                if (line.Word(0) == "piece") pieces_[line.Word(1)] = &line;
            }
        }
    }

    std::string WriteFile(const PageFile& file) {
        std::string out;
        for (const PageLine& line : file.lines) {
            if (line.Word(0) == "screen") {
                out += WriteScreen(line);
                line.FailOfUnread();
            } else if (line.Word(0) != "piece") {
                line.Fail("neither a screen nor a piece");
            }
        }
        return out;
    }

private:
    std::string WriteScreen(const PageLine& line) {
        screen_ = line.Word(1);
        names_ = {screen_};
        targets_.clear();
        fields_.clear();
        std::string parts = WriteParts(line, {0, 0, 800, 600});
        LinkFields(parts);
        for (const auto& [from, target] : targets_) {
            if (!names_.contains(target)) from->Fail("the screen " + screen_ + " has no window " + target);
        }
        return "<SCREEN><NAME>" + screen_ + "</NAME><MUSICVAR>" + line.After("music").value_or("1") +
               "</MUSICVAR>\n<WINDOW TYPE=PANEL NAME=" + screen_ + ">%PAGE%" + Picture(line) + "\n" + parts +
               "</WINDOW></SCREEN>\n";
    }

    // The Tab key goes round the fields of a box.
    void LinkFields(std::string& parts) const {
        for (size_t i = 0; i < fields_.size(); ++i) {
            size_t next = i;
            do {
                next = (next + 1) % fields_.size();
            } while (fields_[next].box != fields_[i].box);
            const std::string mark = TabMark(fields_[i].name);
            parts.replace(parts.find(mark), mark.size(), fields_[next].name);
        }
    }

    static std::string TabMark(const std::string& field) { return "\n" + field + "\n"; }

    static std::string Picture(const PageLine& line) {
        const auto file = line.After("file");
        return file ? "<APPEARANCE TYPE=IMAGE STATE=DEFAULT>" + *file + "</APPEARANCE>" : "";
    }

    std::string WriteParts(const PageLine& parent, const PageRect& area, Rows* rows = nullptr) {
        std::string out;
        for (const PageLine& line : parent.parts) {
            const std::string& word = line.Word(0);
            if (word == "use") {
                const auto piece = pieces_.find(line.Word(1));
                if (piece == pieces_.end()) line.Fail("no such piece");
                out += WriteParts(*piece->second, area, rows);
                piece->second->FailOfUnread();
            } else if (word == "rows") {
                const std::vector<int> numbers = line.Numbers();
                if (numbers.size() != 3) line.Fail("needs left, top and right");
                Rows inner = {numbers[0], numbers[1], numbers[2], line.NumberAfter("step").value_or(28),
                              line.NumberAfter("label").value_or(150)};
                out += WriteParts(line, area, &inner);
            } else if (word == "line") {
                out += WriteLine(line, rows);
            } else {
                out += WriteWindow(parent, line, rows);
            }
        }
        return out;
    }

    // Windows side by side, which share a row's width.
    std::string WriteLine(const PageLine& line, Rows* rows) {
        if (!rows) line.Fail("stands among rows only");
        std::string out;
        if (const auto text = line.Text()) out += Label(line.Word(1), *text, LabelPlace(*rows));
        const int left = rows->left + rows->label;
        const int count = std::max<int>(line.parts.size(), 1);
        for (int i = 0; i < std::ssize(line.parts); ++i) {
            const int width = rows->right - left;
            Rows cell = {left + width * i / count, rows->top, left + width * (i + 1) / count - 4, 0, 0};
            out += WriteWindow(line, line.parts[i], &cell);
        }
        rows->top += rows->step;
        return out;
    }

    static PageRect LabelPlace(const Rows& rows) {
        return {rows.left, rows.top, rows.left + rows.label - 8, rows.top + 20};
    }

    std::string Label(const std::string& name, const std::string& text, const PageRect& at) {
        return "<WINDOW TYPE=STATIC NAME=" + name + "_L>" + Position(at) + "%LABEL%" +
               String(name + "_L", text, "VJUSTIFY=CENTER") + "</WINDOW>\n";
    }

    // A table's texts begin at its very edge.
    static std::string Backdrop(const std::string& name, const PageRect& at) {
        return "<WINDOW TYPE=STATIC NAME=" + name + "_B>" + Position(at) + "%LIST%</WINDOW>\n";
    }

    std::string String(const std::string& name, const std::string& text, const std::string& place) {
        return "<STRING TYPE=ID " + place + ">" + texts_.KeyOf(screen_, name, text) + "</STRING>";
    }

    std::string WriteWindow(const PageLine& parent, const PageLine& line, Rows* rows) {
        const auto kind = std::ranges::find(kKinds, line.Word(0), &WindowKind::word);
        if (kind == std::end(kKinds)) line.Fail("no such kind of window");
        const std::string& name = line.Word(1);
        if (!names_.insert(name).second) line.Fail("the screen has a window of that name already");

        const std::vector<int> numbers = line.Numbers();
        const auto text = kind->caption == Caption::kNone ? std::nullopt : line.Text();
        const bool is_check = kind->word == std::string_view("check");
        std::string out;
        PageRect at;
        if (numbers.size() == 4) {
            at = {numbers[0], numbers[1], numbers[2], numbers[3]};
            if (at.Width() <= 0 || at.Height() <= 0) line.Fail("has no size");
            if (text && kind->caption == Caption::kBeside && !is_check)
                out += Label(name, *text, {at.left, at.top - kLabelHeight, at.right, at.top});
        } else if (numbers.empty() && rows) {
            const bool beside = text && kind->caption == Caption::kBeside;
            if (beside) out += Label(name, *text, LabelPlace(*rows));
            const int left = rows->left + (beside ? rows->label : 0);
            const int inset = (20 - std::min(kind->height, 20)) / 2;
            at = {left, rows->top + inset, rows->right, rows->top + inset + kind->height};
            rows->top += std::max(rows->step, kind->height + 4);
        } else {
            line.Fail("needs left, top, right and bottom");
        }

        if (is_check) at.right = at.left + at.Height();
        if (kind->type == std::string_view("TABLE")) {
            out += Backdrop(name, at);
            at.left += kTableMargin;
        }
        out += "<WINDOW TYPE=" + std::string(kind->type) + " NAME=" + name + kind->attributes + Attributes(line) + ">" +
               Position(at) + Style(line.After("style").value_or(kind->style)) + Picture(line);
        if (kind->caption == Caption::kInside && text) {
            out += String(name, *text, TextPlace(line, *kind));
        } else if (is_check && text && !numbers.empty()) {
            out += String(name, *text, "VJUSTIFY=CENTER");  // the browser draws it beside the box
        } else if (*kind->text_place) {
            out += "<STRING " + TextPlace(line, *kind) + "></STRING>";
        }
        out += Contents(line, *kind, at) + Behaviour(parent, line);
        return out + "</WINDOW>\n";
    }

    static std::string TextPlace(const PageLine& line, const WindowKind& kind) {
        std::string place = kind.text_place;
        // The distance that some kinds keep is one from the left. Attributes are read from the last to the first.
        for (const auto& [word, attribute] : {Option{"left", "JUSTIFY=LEFT "},
                                              {"centre", "JUSTIFY=0 JUSTIFY=CENTER "},
                                              {"right", "JUSTIFY=0 JUSTIFY=RIGHT "}}) {
            if (line.Has(word)) place = attribute + place;
        }
        return place;
    }

    static std::string Attributes(const PageLine& line) {
        std::string out;
        for (const Option& option : kOptions) {
            if (line.Has(option.word)) out += option.attribute;
        }
        for (const Option& option : kNumberOptions) {
            if (const auto number = line.NumberAfter(option.word)) out += option.attribute + Number(*number);
        }
        return out;
    }

    // What lists, scroll bars and the like have inside.
    std::string Contents(const PageLine& line, const WindowKind& kind, const PageRect& at) {
        const std::string_view type = kind.type;
        if (type == "SCROLL") return "<ORIENTATION>HORIZONTAL</ORIENTATION>";
        if (type == "SPINLIST") {
            const int right = at.Width(), bottom = at.Height();
            return Element("ITEMS", Items(line)) +
                   Element("SPINDOWN", Position({0, 0, kArrowWidth, bottom}) + Style("BACKWARD")) +
                   Element("SPINUP", Position({right - kArrowWidth, 0, right, bottom}) + Style("FORWARD"));
        }
        if (type == "LIST") return ListContents(line, at);
        if (type == "COMBOBOX") {
            const int height = kItemHeight * line.NumberAfter("drops").value_or(CountItems(line));
            return Element("LIST_BOX", Position({0, at.Height(), at.Width(), at.Height() + height}) + "%DROP%" +
                                           ListContents(line, {0, 0, at.Width(), height}));
        }
        if (type == "TABLE") return Columns(line) + ListContents(line, at);
        if (type == "MULTILINE_EDIT")
            return Element("SCROLLBAR", Position({at.Width() - kScrollBarWidth, 0, at.Width(), at.Height()}) + "%BAR%");
        std::string out;
        if (const auto group = line.After("group")) out += Element("GROUP", *group);
        if (type == "PANEL") {
            const std::string around = std::exchange(box_, line.Word(1));
            out += "\n" + WriteParts(line, at);
            box_ = around;
        }
        return out;
    }

    std::string ListContents(const PageLine& line, const PageRect& at) {
        return "<ITEMS JUSTIFY=LEFT JUSTIFY=6" + std::string(line.Has("multi") ? " MULTISELECT" : "") + ">%ITEMS%" +
               Items(line) + "</ITEMS>" +
               Element("MIN_ITEM_HEIGHT", Number(line.NumberAfter("tall").value_or(kItemHeight))) +
               Element("SCROLLBAR", Position({at.Width() - kScrollBarWidth, 0, at.Width(), at.Height()}) + "%BAR%");
    }

    // 5 for a list that the game fills.
    static int CountItems(const PageLine& line) {
        int count = 0;
        for (const PageLine& part : line.parts)
            count += part.Word(0) == "choices" ? static_cast<int>(part.words.size()) - 1 : 1;
        return count ? count : 5;
    }

    // "choices" are numbered from 0 on; an "item" says its own value.
    std::string Items(const PageLine& line) {
        std::string out;
        const auto add = [&](const std::string& text, int value) {
            const std::string key = texts_.KeyOf(screen_, line.Word(1) + "_" + Number(value), text);
            out += "<ITEM TYPE=ID VALUE=" + Number(value) + ">" + key + "</ITEM>";
        };
        for (const PageLine& part : line.parts) {
            if (part.Word(0) == "choices") {
                for (int i = 1; i < std::ssize(part.words); ++i) add(part.Word(i), i - 1);
            } else if (part.Word(0) == "item") {
                const std::vector<int> numbers = part.Numbers();
                if (!part.Text() || numbers.size() != 1) part.Fail("needs a text and a value");
                add(*part.Text(), numbers[0]);
            } else if (part.Word(0) == "picture" || part.Word(0) == "color") {
                const std::string item_type = part.Word(0) == "picture" ? "IMAGE" : "COLOR";
                out += "<ITEM TYPE=" + item_type + " VALUE=" + part.Word(1) + ">" + part.Word(2) + "</ITEM>";
            } else if (part.Word(0) != "column") {
                part.Fail("is nothing that a list has");
            }
        }
        return out;
    }

    std::string Columns(const PageLine& line) {
        std::string headers;
        int count = 0;
        for (const PageLine& part : line.parts) {
            if (part.Word(0) != "column") continue;
            const std::vector<int> width = part.Numbers();
            if (!part.Text() || width.size() != 1) part.Fail("needs a text and a width");
            const std::string key = texts_.KeyOf(screen_, line.Word(1) + "_C" + Number(count), *part.Text());
            const std::string justify = part.Has("centre") ? "CENTER" : part.Has("right") ? "RIGHT" : "LEFT";
            const std::vector<PageLine>& pictures = part.parts;
            const char* drawing = part.Has("drawn") ? " CUSTOM_DRAW" : pictures.empty() ? "" : " BITMAP_TEXT";
            headers += "<HEADER COLUMN=" + Number(count) + " WIDTH=" + Number(width[0]) +
                       " TYPE=ID JUSTIFY=" + justify + ">" + key + "</HEADER><BODY COLUMN=" + Number(count) +
                       " JUSTIFY=" + justify + drawing + (pictures.empty() ? "" : " SCALE_BITMAP") + "></BODY>";
            for (const PageLine& picture : pictures) {
                if (picture.Word(0) != "picture") picture.Fail("is nothing that a column has");
                headers += "<SUBST FILE VALUE=" + picture.Word(1) + " COLUMN=" + Number(count) + ">" + picture.Word(2) +
                           "</SUBST>";
            }
            ++count;
        }
        return count == 0 ? "" : "<COLUMN COUNT=" + Number(count) + ">" + headers + "</COLUMN>";
    }

    // Actions run from the last to the first.
    std::string Behaviour(const PageLine& parent, const PageLine& line) {
        std::string out;
        if (const auto screen = line.After("->")) {
            const auto file = file_of_screen_.find(*screen);
            if (file == file_of_screen_.end()) line.Fail("no screen " + *screen);
            out += "<ACTION TYPE=SCREEN FILE=" + file->second + ">" + *screen + "</ACTION>";
        }
        if (line.Has("back")) out += "<ACTION TYPE=POP_SCREEN></ACTION>";
        if (const auto message = line.After("tells")) out += "<ACTION TYPE=APPMSG>" + *message + "</ACTION>";
        for (const Option& action : kWindowActions) {
            for (const std::string& target : line.AllAfter(action.word))
                out += WindowAction(line, action.attribute, target);
        }
        // A tab shows its own group, and hides those of the other tabs beside it.
        if (const auto opened = line.After("opens")) {
            out += WindowAction(line, "SHOW", *opened);
            for (const PageLine& other : parent.parts) {
                const auto theirs = other.After("opens");
                if (theirs && *theirs != *opened) out += WindowAction(line, "HIDE", *theirs);
            }
        }
        if (const std::string& kind = line.Word(0); kind == "edit" || kind == "number") {
            out += "<ACTION TYPE=TAB>" + TabMark(line.Word(1)) + "</ACTION>";
            fields_.push_back({box_, line.Word(1)});
        }
        if (line.Has("esc")) out += "<HOTKEY VIRTUAL>VK_ESCAPE</HOTKEY>";
        if (line.Has("enter")) out += "<HOTKEY VIRTUAL>VK_RETURN</HOTKEY>";
        return out;
    }

    std::string WindowAction(const PageLine& from, const std::string& state, const std::string& target) {
        targets_.push_back({&from, target});
        return "<ACTION TYPE=WINDOW STATE=" + state + ">" + target + "</ACTION>";
    }

    MenuTexts& texts_;
    std::map<std::string, std::string> file_of_screen_;
    std::map<std::string, const PageLine*> pieces_;
    std::string screen_;
    std::set<std::string> names_;
    std::string box_;  // that is being written
    struct Field {
        std::string box, name;
    };
    std::vector<Field> fields_;
    std::vector<std::pair<const PageLine*, std::string>> targets_;  // of the screen's actions
};

}  // namespace

std::string MenuTexts::KeyOf(const std::string& screen, const std::string& name, const std::string& text) {
    for (const std::string& key : {name, screen + "." + name}) {
        if (texts_.emplace(key, text).first->second == text) return key;
    }
    throw std::runtime_error("menus: " + screen + " says two things as " + name);
}

StringGroup MenuTexts::Group() const {
    StringGroup group = {"menu"};
    for (const auto& [name, text] : texts_) group.items.push_back({name, text});
    return group;
}

std::map<std::string, std::string> WritePages(const std::vector<PageFile>& files, MenuTexts& texts) {
    PageWriter writer(files, texts);
    std::map<std::string, std::string> pages;
    for (const PageFile& file : files) pages[file.name] = writer.WriteFile(file);
    return pages;
}
