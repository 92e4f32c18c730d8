/*
 * Measures filling, scrolling, inserting and folding in a list and a tree whose filled rows have
 * no text of their own but ask their owner for it. Each benchmark first sets up a Display, then an
 * Owner with both controls, and ends its steps with show(), so that the painting is part of the
 * time. Except in fill, the rows are made before the loop and are not timed.
 */
#include "platform/windows/ListCtrl.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/Session.h"
#include "platform/windows/TreeCtrl.h"

#include <benchmark/benchmark.h>

#include <QApplication>
#include <cstdlib>

// Lists and trees of 100,000 rows must stay fluid: a frame of a display has 16 ms.

namespace {

constexpr int rowCount = 100000;

// The order of the members matters: the platform must be set before the session starts, and argv
// points into name. An environment that already names a platform keeps it. Because of that pointer
// a Display must not be copied.
struct Display {
    int argc = 1;
    char name[6] = "bench";
    char* argv[2] = {name, nullptr};
    int headless = ::setenv("QT_QPA_PLATFORM", "offscreen", 0);
    const WindowSession session{argc, argv};
};

// The ids 1 and 2 given to the controls are the ones its message map listens to.
class Owner : public CWnd {
    DECLARE_MESSAGE_MAP()

public:
    CListCtrl list;
    CTreeCtrl tree;

    Owner() {
        Create(nullptr, "Rows", WS_OVERLAPPEDWINDOW, {0, 0, 800, 600}, nullptr, 0);
        list.Create(WS_CHILD | WS_VISIBLE | LVS_REPORT, {0, 0, 400, 600}, this, 1);
        list.InsertColumn(0, "Name", LVCFMT_LEFT, 300);
        tree.Create(WS_CHILD | WS_VISIBLE, {400, 0, 800, 600}, this, 2);
        ShowWindow(SW_SHOW);
    }
    void fillList() {
        for (int row = 0; row != rowCount; ++row) list.InsertItem(row, LPSTR_TEXTCALLBACK);
    }
    void fillTree() {
        HTREEITEM group = nullptr;
        for (int i = 0; i != rowCount; ++i) {
            // Each tenth item is a root and the nine after it are its children: 0 is a root, 1 to
            // 9 go under it, 10 is the next. That makes 10,000 groups.
            const HTREEITEM item = tree.InsertItem(LPSTR_TEXTCALLBACK, i % 10 ? group : nullptr);
            if (i % 10) continue;
            group = item;
            tree.Expand(group, TVE_EXPAND);
        }
    }
    void show() {
        QCoreApplication::processEvents();
        UpdateWindow();
    }

    void OnListText(NMHDR* header, LRESULT*) {
        // A literal outlives the call, so the control may read the pointer after the handler has
        // returned.
        reinterpret_cast<NMLVDISPINFO*>(header)->item.pszText = "A row";
    }
    void OnTreeText(NMHDR* header, LRESULT*) {
        reinterpret_cast<NMTVDISPINFO*>(header)->item.pszText = "An item";
    }
};
BEGIN_MESSAGE_MAP(Owner, CWnd)
ON_NOTIFY(LVN_GETDISPINFO, 1, &Owner::OnListText)
ON_NOTIFY(TVN_GETDISPINFO, 2, &Owner::OnTreeText)
END_MESSAGE_MAP()

void fill(benchmark::State& state) {
    const Display display;
    for (auto _ : state) {
        // Built and destroyed in each iteration, so both are in the time, too.
        Owner owner;
        owner.fillList();
        owner.fillTree();
        owner.show();
    }
}
BENCHMARK(fill)->Unit(benchmark::kMillisecond);

void scrollList(benchmark::State& state) {
    const Display display;
    Owner owner;
    owner.fillList();
    owner.show();
    for (int row = 0; auto _ : state) {
        // Jumps far enough to bring up new rows each time: 777, 1554 and so on up to 99456, then
        // 233 after the wrap.
        owner.list.EnsureVisible(row = (row + 777) % rowCount);
        owner.show();
    }
}
BENCHMARK(scrollList)->Unit(benchmark::kMillisecond);

void addRow(benchmark::State& state) {
    const Display display;
    Owner owner;
    owner.fillList();
    owner.show();
    for (auto _ : state) {
        // Inserting at the top moves all other rows down by one. The list keeps growing with the
        // iterations.
        owner.list.InsertItem(0, "New");
        owner.show();
    }
}
BENCHMARK(addRow)->Unit(benchmark::kMillisecond);

void scrollTree(benchmark::State& state) {
    const Display display;
    Owner owner;
    owner.fillTree();
    owner.show();
    for (HTREEITEM item = nullptr; auto _ : state) {
        if (!item) item = owner.tree.GetRootItem();
        owner.tree.EnsureVisible(item);
        owner.show();
        // Steps over groups, not rows: 70 siblings are 700 items. Past the last group item becomes
        // null, and the next iteration starts again at the first.
        for (int i = 0; i != 70 && item; ++i) item = owner.tree.GetNextSiblingItem(item);
    }
}
BENCHMARK(scrollTree)->Unit(benchmark::kMillisecond);

void foldTree(benchmark::State& state) {
    const Display display;
    Owner owner;
    owner.fillTree();
    owner.show();
    for (auto _ : state) {
        // Toggling the first group shifts everything below it by its nine children.
        owner.tree.Expand(owner.tree.GetRootItem(), TVE_TOGGLE);
        owner.show();
    }
}
BENCHMARK(foldTree)->Unit(benchmark::kMillisecond);

} // namespace
