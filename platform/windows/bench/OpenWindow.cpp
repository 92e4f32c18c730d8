// A window with menus and panes, from nothing to its first picture. People notice a tenth of a second.

#include "platform/windows/MDIFrameWnd.h"
#include "platform/windows/Resource.h"
#include "platform/windows/Session.h"
#include "platform/windows/SizingControlBar.h"

#include <benchmark/benchmark.h>

#include <QApplication>

// Measures building the frame, docking two bars and painting once; taking the frame down again is
// left out of the time.
static void openWindow(benchmark::State& state) {
    ::setenv("QT_QPA_PLATFORM", "offscreen", 0);
    // Qt keeps referring to argc and argv as long as the application lives, so they are static and
    // writable.
    static int argc = 1;
    static char name[] = "bench";
    static char* argv[] = {name, nullptr};
    const WindowSession session(argc, argv);
    // The menu must be registered under 1 before LoadFrame(1) looks for it.
    resources<MenuTemplate>().add(1,
                                  {{"&File", {{"&New", ID_FILE_NEW}}}, {"&Edit", {{"&Copy", ID_EDIT_COPY}}}});

    for (auto _ : state) {
        CSizingControlBar left, right;
        auto* const frame = new CMDIFrameWnd;
        frame->LoadFrame(1);
        left.Create("Left", frame, {200, 200}, TRUE, 101);
        right.Create("Right", frame, {200, 200}, TRUE, 102);
        frame->DockControlBar(&left, AFX_IDW_DOCKBAR_LEFT);
        frame->DockControlBar(&right, AFX_IDW_DOCKBAR_RIGHT);
        frame->ShowWindow(SW_SHOW);
        frame->UpdateWindow();
        // Still timed, so that work the window has queued for the event loop counts as part of
        // opening it.
        QCoreApplication::processEvents();
        state.PauseTiming();
        frame->DestroyWindow();
        QCoreApplication::processEvents(); // no handler needs it any more
        // processEvents() leaves deferred deletions alone, so they are asked for by name.
        // Otherwise dead objects would pile up from one iteration to the next.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        state.ResumeTiming();
    }
}
BENCHMARK(openWindow)->Unit(benchmark::kMillisecond);
