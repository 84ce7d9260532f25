// bench/browser/server_table_bench.cpp
//
// A table of 2,000 servers: what a click on a title, a letter typed into a filter, and each frame cost the player.
#include <benchmark/benchmark.h>

#include "browser/controls/table.h"
#include "tests/support/page_player.h"

namespace {

constexpr int kServers = 2000, kColumns = 8;

struct ServerPage : PagePlayer {
    ServerPage()
        : PagePlayer("<WINDOW TYPE=TABLE NAME=servers>" + At(0, 0, 800, 500) + "</WINDOW>"),
          table(Get<_TableWnd>("servers")) {
        table.ReserveColumns(kColumns);
        for (int column = 0; column < kColumns; ++column) table.SetColumn(column, column == 7, 95, "title");
        uint32_t number = 1;
        for (int row = 0; row < kServers; ++row) {
            table.AddRow({}, row);
            for (int column = 0; column < kColumns; ++column) {
                number = number * 1664525 + 1013904223;
                table.SetCellText(row, std::to_string(number >> 20), column);
            }
        }
        Drawn();
        glib.Device().Record(nullptr);  // it would cost more than the drawing
    }
    _TableWnd& table;
};

// Back and forth between the text and the number column.
void SortTable(benchmark::State& state) {
    ServerPage page;
    int column = 0;
    for (auto _ : state) page.table.SortByColumn(column ^= 7);
}
BENCHMARK(SortTable)->Unit(benchmark::kMicrosecond);

void FilterTable(benchmark::State& state) {
    ServerPage page;
    for (auto _ : state) {
        page.table.ClearFilters(0);
        page.table.AddFilterPattern("*12", 0);
    }
}
BENCHMARK(FilterTable)->Unit(benchmark::kMicrosecond);

void UpdateAndDrawTable(benchmark::State& state) {
    ServerPage page;
    page.MoveTo({400, 300});
    for (auto _ : state) {
        page->Update();
        page->Draw();
    }
}
BENCHMARK(UpdateAndDrawTable)->Unit(benchmark::kMicrosecond);

}  // namespace
