// mission/debug_page.cpp
#include "mission/debug_page.h"

#include <algorithm>

#include "code/avatars/charattr.h"
#include "code/items/itemdef.h"
#include "mission/debug/list_pages.h"
#include "mission/debug/script_pages.h"
#include "mission/events/events.h"
#include "picture/debug_page.h"
#include "session/screens/game_fonts.h"
#include "terrain/debug_page.h"
#include "weapons/collision/debug_page.h"
#include "weapons/local_player.h"
#include "weapons/player/debug_page.h"

namespace {

constexpr int kWeaponPage = 0, kClassPage = 1, kDrawingPage = 2, kTerrainPage = 3, kCollisionPage = 4;
constexpr GPoint kCorner = {556, 100};

struct Scroll {
    int32_t* start;  // null for a page that does not scroll
    int32_t last;
};

bool IsScriptPage() { return DebugPage.page >= kFirstScriptPage && DebugPage.page <= kLastScriptPage; }

Scroll ScrollOfPage() {
    if (IsScriptPage()) return {&DebugPage.script_cursor, 200};
    switch (DebugPage.page) {
        case 5: return {&DebugPage.particle_start, INT32_MAX};
        case 7:
        case 8: return {&DebugPage.item_start, 1200};
        case 9: return {&DebugPage.item_type, ItemDef.Count() - 1};
        case 10: return {&DebugPage.list_start, 256};
        case 12: return {&DebugPage.event_start, static_cast<int32_t>(MissionEvents.events.size()) - 1};
        case 23: return {&DebugPage.heap_start, 2999};
        default: return {};
    }
}

void Turn(int pages) {
    DebugPage.page = (DebugPage.page + pages + kDebugPages) % kDebugPages;
    DebugPage.script_cursor = DebugPage.adjustment = 0;
}

}  // namespace

void debug_PageNext() { Turn(1); }
void debug_PagePrev() { Turn(-1); }

void debug_PageScroll(int32_t amount) {
    DebugPage.adjustment = 0;
    const auto [start, last] = ScrollOfPage();
    if (start) *start = static_cast<int32_t>(std::clamp<int64_t>(int64_t{*start} + amount, 0, std::max(last, 0)));
}

void debug_PageScrollBack(int32_t amount) { debug_PageScroll(-amount); }

void debug_DrawPage() {
    if (!DebugPage.shown) return;
    if (DebugPage.page == kWeaponPage) weapon_DebugDump();
    if (DebugPage.page == kClassPage && LocalPlayer.dcb) charattr_DebugClassName(LocalPlayer.dcb->char_class);
    if (DebugPage.page == kDrawingPage) render_DrawDebugPage();
    if (DebugPage.page == kTerrainPage) debug_DetailPage();
    if (DebugPage.page == kCollisionPage) collide_DebugPage();
    DebugText list;
    for (const std::string& line : debug_ListPage()) list.Line("%s", {line});
    if (!IsScriptPage()) return;
    for (const DebugLine& line : wac_DebugPage()) debug_DrawText(line.color, line.x, line.y, line.text);
}

void debug_DrawText(Argb colour, int x, int y, std::string_view text) {
    font_DrawLeftScaled(GameFonts.plain, {kCorner.x + x, kCorner.y + y}, colour, text, kFontNoTags);
}

void DebugText::Line(std::string_view form, std::initializer_list<TextArgument> values) {
    debug_DrawText(kDebugWhite, kDebugMargin, y_ += kDebugLineHeight, text_Format(form, values));
}
