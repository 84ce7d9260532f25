// render/drawing/drawlist_sort.cpp
//
// A crowded frame has ten thousand items. Comparing and swapping them would take longer than drawing them, so small
// tickets are sorted in their place, byte by byte.
#include <algorithm>
#include <numeric>

#include "render/drawing/drawlist.h"

namespace {

struct Ticket {
    uint64_t rank;
    uint32_t item;
};

// Kept from call to call for their room.
std::vector<Ticket> g_tickets, g_spare_tickets;
DrawItems g_unsorted;

uint64_t RankOf(const DrawItem& item) { return uint64_t{item.key} << 32 | item.group; }

// Tickets that are alike in that byte keep their order.
void SortByByte(int shift) {
    std::array<uint32_t, 256> places = {};
    for (const Ticket& ticket : g_tickets) ++places[ticket.rank >> shift & 0xFF];
    std::exclusive_scan(places.begin(), places.end(), places.begin(), 0u);

    g_spare_tickets.resize(g_tickets.size());
    for (const Ticket& ticket : g_tickets) g_spare_tickets[places[ticket.rank >> shift & 0xFF]++] = ticket;
    g_tickets.swap(g_spare_tickets);
}

}  // namespace

void drawlist_SortByDepth(std::span<DrawItem> items) {
    uint64_t differing_bits = 0;
    g_tickets.resize(items.size());
    for (uint32_t i = 0; i < items.size(); ++i) {
        g_tickets[i] = {RankOf(items[i]), i};
        differing_bits |= g_tickets[i].rank ^ g_tickets[0].rank;
    }
    for (int shift = 0; shift < 64; shift += 8) {
        if (differing_bits >> shift & 0xFF) SortByByte(shift);
    }

    g_unsorted.assign(items.begin(), items.end());
    std::ranges::transform(g_tickets, items.begin(), [](const Ticket& ticket) { return g_unsorted[ticket.item]; });
}
