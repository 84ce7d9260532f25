// browser/menu_pages.cpp
//
// Pages become screens of windows; templates replace single windows.
#include <algorithm>

#include "browser/http/cache.h"
#include "browser/markup/defines.h"
#include "browser/markup/markup.h"
#include "browser/menu.h"
#include "browser/page_template.h"
#include "browser/window_roles.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "core/text/strings.h"

namespace {

constexpr size_t kLongestMarkup = 16 << 20;

// Many times what a service's pages need.
constexpr size_t kLongestRemoteTemplate = 128 * 1024;                // also each of its blocks with its values
constexpr size_t kLongestRemoteMarkup = 2 * kLongestRemoteTemplate;  // with the game's defines in it; or all blocks
constexpr size_t kMostRemoteBlocks = 128, kMostRemoteClicks = 128, kMostRemoteElements = 4096;

}  // namespace

bool _GameMenu::LoadDefines(std::string_view file) {
    const std::optional<std::string> text = cache_ReadFile(file);
    if (!text || text->empty()) return false;
    for (const std::unique_ptr<Screen>& screen : screens_) screen->page_crc = 0;
    defines_.clear();
    return defines_Parse(*text, defines_);
}

bool _GameMenu::LoadPage(std::string_view file, std::string_view screen) {
    const MemBytes page = file_LoadTemp(file);
    return LoadPageText(AsText(page), screen);
}

// Nothing for mark-up from a server that would only keep the player's machine busy.
std::optional<MarkupTree> _GameMenu::ParsePage(std::string_view text, PageOrigin origin) const {
    const bool is_remote = origin == PageOrigin::kRemote;
    const MarkupEncoding encoding = markup_EncodingOf(AsBytes(text));
    const bool wide = encoding == MarkupEncoding::kUtf16Big || encoding == MarkupEncoding::kUtf16Little;
    std::string page(text);
    if (!defines_.empty() && !wide) page = defines_Apply(text, defines_, is_remote ? kLongestRemoteMarkup : SIZE_MAX);
    if (is_remote && page.size() > kLongestRemoteMarkup) return std::nullopt;
    std::optional<MarkupTree> tree = markup_ParseToTree(AsBytes(page));
    if (tree && is_remote && tree->nodes.size() > kMostRemoteElements) return std::nullopt;
    return tree;
}

bool _GameMenu::LoadPageText(std::string_view text, std::string_view screen, PageOrigin origin) {
    if (text.empty()) return false;
    const uint32_t crc = sys_Crc32(AsBytes(text));
    const Screen* known = screen.empty() ? nullptr : FindScreen(screen);
    if (known && known->page_crc == crc) return true;

    const std::optional<MarkupTree> page = ParsePage(text, origin);
    if (!page) return false;
    if (known) DeleteWindow(screen, screen);
    for (const MarkupNode* element : page->roots) {
        if (!element->Is("SCREEN")) continue;
        Screen& built = **screens_.insert(screens_.begin(), BuildScreen(*element, origin));
        built.page_crc = crc;
        RebuildHotkeys(built.name);
        InstallHandlers(built);
        RaiseEvent(kScreenBuilt, {{nullptr, built.name}});
    }
    return true;
}

std::unique_ptr<_GameMenu::Screen> _GameMenu::BuildScreen(const MarkupNode& element, PageOrigin origin) {
    auto screen = std::make_unique<Screen>();
    for (const MarkupNode* child : element.children) {
        if (child->Is("NAME")) screen->name = child->Text();
        if (child->Is("MUSICVAR")) screen->music_var = sys_ParseInt(child->Text());
        if (!child->Is("WINDOW")) continue;
        if (_Window* window = mnu_CreateWindow(*child, nullptr, origin)) screen->windows.push_back(window);
    }
    for (_Window* window : screen->windows) Attach(*window, screen->name);
    return screen;
}

void _GameMenu::Attach(_Window& window, std::string_view screen) {
    window.SetMenu(this);
    window.SetScreenName(screen);
}

bool _GameMenu::ReplaceWindow(std::string_view markup, std::string_view screen_name, std::string_view parent_name,
                              PageOrigin origin) {
    Screen* screen = FindScreen(screen_name);
    _Window* parent = FindWindow(screen_name, parent_name);
    const std::optional<MarkupTree> tree = parent ? ParsePage(markup, origin) : std::nullopt;
    if (!tree) return false;
    const auto element = std::ranges::find_if(tree->roots, [](const MarkupNode* node) { return node->Is("WINDOW"); });
    if (element == tree->roots.end()) return false;
    _Window* window = mnu_CreateWindow(**element, parent, origin);
    if (!window) return false;
    Attach(*window, screen->name);
    InstallHandlers(*screen);
    RebuildHotkeys(screen->name);
    RaiseEvent(kWindowChanged, {{window, window->GetName()}, screen->name, 1});
    return true;
}

bool _GameMenu::LoadDataFile(std::string_view file, std::span<const NamedValue> texts) {
    const std::optional<std::string> text = cache_ReadFile(file);
    if (!text) return false;
    // A host may have written them, and the windows that they stand in are the game's own.
    std::vector<NamedValue> values(texts.begin(), texts.end());
    for (NamedValue& value : values) value.value = markup_Escape(value.value);
    ApplyTemplate(*text, values, PageOrigin::kLocal);
    return true;
}

void _GameMenu::ApplyTemplate(std::string_view text, const std::vector<NamedValue>& values, PageOrigin origin) {
    const DispatchScope scope;  // an activated window may load another template
    const bool is_remote = origin == PageOrigin::kRemote;
    if (is_remote && text.size() > kLongestRemoteTemplate) return;
    std::vector<TemplateBlock> blocks = template_Read(text);
    if (is_remote && blocks.size() > kMostRemoteBlocks) blocks.resize(kMostRemoteBlocks);
    size_t room = is_remote ? kLongestRemoteMarkup : SIZE_MAX, clicks = 0;
    for (const TemplateBlock& block : blocks) {
        if (str_EqualNoCase(block.Value("ACTION"), "REPLACE")) {
            if (!block.Has("TYPE")) return;
            const std::string_view screen = block.Value("SCREEN"), name = block.Value("NAME");
            const std::string_view parent = block.Value("PARENT");
            if (str_EqualNoCase(block.Value("TYPE"), "WINDOW") && !screen.empty() && !name.empty() && !parent.empty()) {
                DeleteWindow(screen, name);
                const size_t longest = std::min(room, is_remote ? kLongestRemoteTemplate : kLongestMarkup);
                const std::string markup = template_Fill(block.markup, values, longest);
                room -= std::min(room, markup.size());
                ReplaceWindow(markup, screen, parent, origin);
            }
        }
        for (const NamedValue& pair : block.pairs) {
            if (!str_EqualNoCase(pair.name, "ACTIVATE")) continue;
            if (is_remote && ++clicks > kMostRemoteClicks) return;
            if (_Window* window = FindWindow({}, pair.value)) window->SendActivate();
        }
    }
}
