#pragma once

#include "kavro/framework/MouseHandler.h"

#include <chrono>
#include <vector>

// The turning pointer of long work. As a local object it ends with the work, whichever way that goes.
class KV_CursorTable {
public:
    KV_CursorTable();
    ~KV_CursorTable() { stop(); }
    KV_CursorTable(const KV_CursorTable&) = delete;
    KV_CursorTable& operator=(const KV_CursorTable&) = delete;

    void start();
    void step(); // as often as the work likes; it turns ten times a second at most
    void stop();

private:
    static constexpr int Frames = 16;

    bool m_active = false;
    int m_frame = 0;
    std::chrono::steady_clock::time_point m_turned; // when it was last shown
    std::vector<KV_MouseCursor> m_cursors;
};

// The one that the whole editor shares; calls nest.
namespace KV_WaitCursor {
void start();
void step();
void stop();
} // namespace KV_WaitCursor
