// mission/debug/list_pages.cpp
#include "mission/debug/list_pages.h"

#include <algorithm>
#include <functional>

#include "ai/ai_record.h"
#include "ai/debug_text.h"
#include "code/dcb_pool.h"
#include "code/items/itemdef.h"
#include "core/memory/mem_report.h"
#include "core/text/text.h"
#include "effects/particle_system.h"
#include "mission/debug/script_pages.h"
#include "mission/debug_page.h"
#include "mission/events/events.h"
#include "mission/object_tests.h"
#include "weapons/local_player.h"

namespace {

using Lines = std::vector<std::string>;

// As many entries of a list as fit below its title. `describe` gives an entry's line, empty for one to be passed over.
void AddList(Lines& lines, int first, int count, const std::function<std::string(int)>& describe) {
    // The title is already in `lines`, so the test with <= leaves room for kDebugPageLines entries
    // below it. A negative start counts as 0. An entry that is passed over takes no room, so the
    // walk goes on until the page is full or the list ends.
    for (int entry = std::max(first, 0); entry < count && std::ssize(lines) <= kDebugPageLines; ++entry) {
        if (std::string line = describe(entry); !line.empty()) lines.push_back(std::move(line));
    }
}

// Empty for an object without an item, so callers need not test `def` themselves.
std::string_view KindOf(const DCB& object) { return object.def ? object.def->name.view() : std::string_view(); }

void NearestMindPage(Lines& lines) {
    lines = {"Nearest vehicle"};
    const DCB* nearest = nullptr;
    for (const AiRecord& ai : ai_Records()) {
        // A record without an owner is free. Without a local player there is nothing to measure
        // from, so `nearest` stays null and the page is its title alone. Of two at the same
        // distance, the earlier record is kept.
        if (!ai.owner || !LocalPlayer.dcb) continue;
        if (!nearest || mission_Distance(*ai.owner, *LocalPlayer.dcb) < mission_Distance(*nearest, *LocalPlayer.dcb))
            nearest = ai.owner;
    }
    if (!nearest) return;
    lines.push_back(text_Format("  %s", {KindOf(*nearest)}));
    for (const std::string& line : ai_DebugText(*nearest)) lines.push_back("  " + line);
}

void EffectsPage(Lines& lines) {
    lines = {text_Format("Effects: %i, particles: %i", {ptl_InstanceCount(), ptl_ParticleCount()})};
    AddList(lines, DebugPage.particle_start, ptl_InstanceCount(), [](int entry) {
        return text_Format("  %03i %s", {entry, ptl_InstanceName(entry)});
    });
}

// The scroll value counts slots, not printed lines: from 40, with slot 41 free, the page goes on
// from 0040 to 0042.
void ObjectsPage(Lines& lines, PoolId id, const char* title) {
    const DcbPool& pool = dcb_Pool(id);
    lines = {text_Format("%s: %i of %i", {title, pool.used, pool.capacity})};
    AddList(lines, DebugPage.item_start, pool.used, [&](int slot) -> std::string {
        const DCB& object = *pool.Slot(slot);
        // `used` bounds the slots to look at, but slots below it may be free. These have type 0
        // and are passed over, so the list can be shorter than the title's count.
        if (object.type_index == 0) return {};
        return text_Format("  %04i %s, SSN %i, group %i, team %i, %i HP",
                           {slot, KindOf(object), object.ssn, object.mission_group, object.team, object.hit_points});
    });
}

void ItemPage(Lines& lines) {
    const int index = DebugPage.item_type;
    // An index outside the item table leaves the page without even a title, and must be caught
    // before ItemDef is read.
    if (index < 0 || index >= ItemDef.Count()) return;
    const ItemDefS& item = ItemDef[index];
    lines = {text_Format("Item %i: %s", {index, item.name.view()}),
             text_Format("  Id: %i (%s)", {item.type_id, item.sid.view()}),
             text_Format("  Graphic: %s", {item.graphicName.view()}),
             text_Format("  Classes: ai %s, move %s, render %s",
                         {item.ai_function.view(), item.move_function.view(), item.render_function.view()})};
}

void MindsPage(Lines& lines) {
    lines = {"Vehicles' minds"};
    // Goes through the whole record table, since free records can lie between used ones; the
    // number printed is the record's index.
    AddList(lines, DebugPage.list_start, kMaxAiRecords, [](int entry) -> std::string {
        const AiRecord& ai = ai_Records()[entry];
        if (!ai.owner) return {};
        return text_Format("  %03i %s: %s", {entry, KindOf(*ai.owner), ai_StateName(ai.state)});
    });
}

void EventsPage(Lines& lines) {
    const int count = static_cast<int>(MissionEvents.events.size());
    lines = {text_Format("Events: %i", {count})};
    // A start beyond the last event gives the title alone.
    AddList(lines, DebugPage.event_start, count, [](int entry) {
        const MissionEvent& event = MissionEvents.events[entry];
        return text_Format("  %03i fired %i, acts in %i ms, rearms in %i ms",
                           {entry, event.fired, event.action_timer, event.rearm_timer});
    });
}

void HeapPage(Lines& lines) {
    const MemStats stats = mem_GetStats();
    lines = {text_Format("Heap: %u blocks, %u KB", {stats.blocks, stats.used_bytes / 1024})};
    // The scroll start and the page's size go to the heap's own listing, so AddList isn't needed
    // here.
    for (const MemBlockInfo& block : mem_ListBlocks(DebugPage.heap_start, kDebugPageLines))
        lines.push_back(text_Format("  %8u %s", {block.size, block.name}));
}

}  // namespace

// Each page function assigns `lines` afresh, title first; a page number without a case leaves it
// empty.
std::vector<std::string> debug_ListPage() {
    Lines lines;
    switch (DebugPage.page) {
        case 5: EffectsPage(lines); break;
        case 6: NearestMindPage(lines); break;
        case 7: ObjectsPage(lines, PoolId::kVehicles, "What moves"); break;
        case 8: ObjectsPage(lines, PoolId::kStatics, "What stands"); break;
        case 9: ItemPage(lines); break;
        case 10: MindsPage(lines); break;
        case 12: EventsPage(lines); break;
        case 23: HeapPage(lines); break;
        default: break;
    }
    return lines;
}
