/*
 * Steps a wait pointer through 16 frames while work runs: start shows the first, step moves on
 * once 100 ms have passed, and stop ends it. The functions at the end share one table and count
 * nested calls, so only the outermost pair reaches it.
 */
#include "kavro/framework/CursorTable.h"

KV_CursorTable::KV_CursorTable() {
    constexpr HCURSOR firstFrame = 229;
    for (int frame = 0; frame < Frames; ++frame)
        m_cursors.emplace_back(firstFrame + static_cast<HCURSOR>(frame));
}

void KV_CursorTable::start() {
    if (m_active) return;
    m_active = true;
    m_frame = 0;
    m_turned = std::chrono::steady_clock::now();
    m_cursors.front().clearSaved();
    m_cursors.front().show();
}

// A display takes longer to show it than the work does for an entity.
void KV_CursorTable::step() {
    const auto now = std::chrono::steady_clock::now();
    if (!m_active || now - m_turned < std::chrono::milliseconds(100)) return;
    m_turned = now;
    m_frame = (m_frame + 1) % Frames;
    m_cursors[static_cast<std::size_t>(m_frame)].set();
}

void KV_CursorTable::stop() {
    if (!m_active) return;
    m_active = false;
    m_cursors.front().restore();
}

namespace KV_WaitCursor {

static KV_CursorTable& table() {
    static KV_CursorTable table;
    return table;
}
static int depth = 0;

void start() {
    if (depth++ == 0) table().start();
}
void step() { table().step(); }
void stop() {
    // A stop without a start is ignored; a negative depth would keep the next start from showing
    // anything.
    if (depth > 0 && --depth == 0) table().stop();
}

} // namespace KV_WaitCursor
