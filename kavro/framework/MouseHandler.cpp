/*
 * Sets, replaces and brings back the mouse pointer, and turns raw mouse places into whole steps. A
 * cursor object remembers which pointer was set apart from the waiting one, so that the end of a
 * wait can return to it. In the tracker, each `update` adds the way since the last place, and the
 * take methods read the sums.
 */
#include "kavro/framework/MouseHandler.h"

#include <cstdlib>
#include <utility>

void KV_MouseCursor::show() {
    m_current = m_cursor;
    const HCURSOR before = SetCursor(m_cursor);
    // A pointer that is already saved stays, so a second `show` does not take its own pointer for
    // the one to bring back.
    if (!m_saved) m_saved = before;
}

void KV_MouseCursor::set() { // anew for each move of the mouse
    m_current = m_forbiddenShown ? IDC_NO : m_cursor;
    SetCursor(m_current);
}

void KV_MouseCursor::restore() {
    m_forbiddenShown = false;
    m_current = m_saved;
    SetCursor(m_saved);
}

void KV_MouseCursor::beginWait() {
    if (!std::exchange(m_waitShown, true)) SetCursor(IDC_APPSTARTING);
}
void KV_MouseCursor::endWait() {
    if (std::exchange(m_waitShown, false)) SetCursor(m_current);
}
void KV_MouseCursor::beginForbidden() {
    m_forbiddenShown = true;
    set();
}
void KV_MouseCursor::endForbidden() {
    m_forbiddenShown = false;
    set();
}

bool KV_MouseHandler::onSetCursor(CWnd*, UINT, UINT) {
    set();
    return true;
}

KV_MouseTracker& KV_MouseTracker::instance() {
    static KV_MouseTracker tracker;
    return tracker;
}

void KV_MouseTracker::setStep(int x, int y) {
    m_stepX = x;
    m_stepY = y;
    m_first = true;
}

void KV_MouseTracker::reset(bool consuming) {
    m_stepsX = m_stepsY = m_remainderX = m_remainderY = 0;
    m_first = true;
    expectJump({});
    m_consuming = consuming;
}

// The rest is carried on with its sign, so slow movement is not lost: with a step of 4, ways of 3
// and 3 give no step, then one with 2 left over. `step` must not be zero.
static void countSteps(int& steps, int& remainder, int way, int step) {
    remainder += way;
    steps += remainder / step;
    remainder %= step;
}

void KV_MouseTracker::update(const POINT& point) {
    const auto distance = [&](CPoint from) {
        return std::abs(point.x - from.x) + std::abs(point.y - from.y);
    };
    // The jump has arrived once the place is nearer to its target. Last at x 500 with a jump of
    // -400, a place of 103 is 3 from 100 but 397 from 500, so only 3 is counted. Until then the
    // jump stays expected.
    const bool jumps = distance(m_last + m_jump) < distance(m_last);
    if (jumps) m_last = m_last + m_jump;
    // A pen says where it is, not how far it has gone, and puts the pointer back at once.
    const bool mayReturn = jumps && !m_mayReturn;
    // The way back is expected for one update only.
    if (jumps || m_mayReturn) m_jump = mayReturn ? CSize(-m_jump.cx, -m_jump.cy) : CSize();
    m_mayReturn = mayReturn;
    // The first place after a reset or a new step has nothing to be measured from.
    if (!std::exchange(m_first, false)) {
        countSteps(m_stepsX, m_remainderX, point.x - m_last.x, m_stepX);
        countSteps(m_stepsY, m_remainderY, point.y - m_last.y, m_stepY);
    }
    m_last = point;
}

int KV_MouseTracker::takeStepsX() { return m_consuming ? std::exchange(m_stepsX, 0) : m_stepsX; }
int KV_MouseTracker::takeStepsY() { return m_consuming ? std::exchange(m_stepsY, 0) : m_stepsY; }
