// A node of a curve with 1,000 nodes follows the mouse. A display shows 60 pictures a second: 16 milliseconds
// each.

#include "grapheditor/GraphEditView.h"
#include "grapheditor/GraphPlot.h"
#include "platform/windows/Keys.h"
#include "platform/windows/Session.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <cmath>

// The benchmark's argument is the number of layers: 1, then 3. Making the window and the curve is
// not timed. Each timed step is one mouse move and the repaint that it causes.
static void dragNode(benchmark::State& state) {
    ::setenv("QT_QPA_PLATFORM", "offscreen", 0);
    static int argc = 1;
    static char name[] = "bench";
    static char* argv[] = {name, nullptr};
    const WindowSession session(argc, argv);

    T_GraphEdit graph("Size", static_cast<int>(state.range(0)), 0, 0, nullptr, RGB(200, 0, 0), RGB(0, 150, 0),
                      RGB(0, 0, 200));
    // 999 intervals bring the last x to exactly 1. The first two values stay within .1 to .9 and
    // .2 to .8.
    for (int i = 0; i != 1000; ++i) {
        const float x = static_cast<float>(i) / 999;
        graph.addNode(x, .5f + .4f * std::sin(20 * x), .5f + .3f * std::cos(9 * x), x);
    }
    auto* const view = new CGraphEditView;
    view->Create(nullptr, "", WS_POPUP | WS_VISIBLE, CRect(0, 0, 1600, 900), nullptr, 0);
    view->setGraph(&graph);
    QCoreApplication::processEvents();

    CPoint place;
    {
        CClientDC dc(view);
        place = GraphPlot(graph, dc).pixelOf({graph.nodes[500].x, graph.nodes[500].values[0]});
    }
    view->SendMessage(WM_LBUTTONDOWN, MK_LBUTTON, place.toParam());
    int step = 0;
    for (auto _ : state) {
        // The offset runs from 11 to 59 pixels, then back to 10, so no two moves in a row go to
        // the same place.
        view->SendMessage(WM_MOUSEMOVE, MK_LBUTTON, (place + CSize(0, 10 + ++step % 50)).toParam());
        view->UpdateWindow();
    }
}
BENCHMARK(dragNode)->Arg(1)->Arg(3)->Unit(benchmark::kMillisecond);
