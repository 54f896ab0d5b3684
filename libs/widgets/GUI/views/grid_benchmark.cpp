// The grid against Qt's list view in icon mode, with the same items.
#include <benchmark/benchmark.h>

#include <QApplication>
#include <QListView>
#include <QStringListModel>
#include <string>

#include "support/lettered_grid.h"

namespace {

constexpr int cItemCount = 100'000;

// The members are built in the order of their declaration and need it: QApplication must exist
// before any widget, and it keeps a reference to count.
struct Views_t {
    Views_t() {
        list.setViewMode(QListView::IconMode);
        list.setMovement(QListView::Static);
        list.setUniformItemSizes(true);
        // Both views get cells of the same size, so that their times can be compared.
        list.setGridSize(grid.itemViewSize() + grid.intercellSpacing);
        list.setSelectionMode(QListView::ExtendedSelection);
        list.setModel(&model);
        list.resize(grid.size());
        list.show();
        grid.show();
    }

    int count = 0;
    QApplication application{count, nullptr};
    LetteredGrid_t grid{10, std::string(cItemCount, 'a')};
    QStringListModel model{QStringList(cItemCount, "a")};
    QListView list;
};

void Run(benchmark::State& state, void (*step)(Views_t&)) {
    // Must be set before the first call builds the QApplication on the next line. The views are
    // shared by all the benchmarks and never destroyed, so no widget is torn down at exit.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static auto& views = *new Views_t;
    for (auto _ : state) {
        step(views);
    }
}

BENCHMARK_CAPTURE(Run, GridRelayout, [](Views_t& v) { v.grid.layoutTable(); });
BENCHMARK_CAPTURE(Run, ListRelayout, [](Views_t& v) { v.list.doItemsLayout(); });
BENCHMARK_CAPTURE(Run, GridSelectAll, [](Views_t& v) {
    // Clearing first makes each round build the whole selection from nothing.
    v.grid.deselectAll();
    v.grid.selectItemsInclusivelyFromIndex(0, cItemCount - 1);
});
BENCHMARK_CAPTURE(Run, ListSelectAll, [](Views_t& v) {
    v.list.clearSelection();
    v.list.selectAll();
});
BENCHMARK_CAPTURE(Run, GridPaint, [](Views_t& v) { v.grid.grab(); });
BENCHMARK_CAPTURE(Run, ListPaint, [](Views_t& v) { v.list.grab(); });

}  // namespace
