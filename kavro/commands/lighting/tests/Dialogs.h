#pragma once

#include "platform/windows/tests/Modal.h"

#include <deque>
#include <functional>

// What the user does in the next modal dialogs, one after the other. Each is gone afterwards.
inline void inDialogs(std::deque<std::function<void(CWnd&)>> acts) {
    if (acts.empty()) return;
    gui::whenModal([acts = std::move(acts)](QWidget& dialog) mutable {
        const auto act = acts.front();
        acts.pop_front();
        act(*CWnd::fromWidget(&dialog));
        inDialogs(std::move(acts));
    });
}
