#pragma once

#include "platform/windows/Cursor.h"
#include "platform/windows/Rect.h"

class CWnd;

// A pointer that can be shown and taken back.
class KV_MouseCursor {
public:
    KV_MouseCursor() : KV_MouseCursor(IDC_ARROW) {}
    explicit KV_MouseCursor(HCURSOR cursor) : m_cursor(cursor) {}
    virtual ~KV_MouseCursor() = default;

    void show(); // and remember which one it replaces
    void set();
    void restore();
    void clearSaved() { m_saved = 0; }
    HCURSOR getCursor() const { return m_cursor; }
    void beginWait();
    void endWait();
    // The sign for what cannot be done here.
    void beginForbidden();
    void endForbidden();

private:
    HCURSOR m_saved = 0, m_cursor, m_current = 0;
    bool m_waitShown = false, m_forbiddenShown = false;
};

// Takes the mouse events of the scene view. Places are the view's.
class KV_MouseHandler : public KV_MouseCursor {
public:
    using KV_MouseCursor::KV_MouseCursor;

    virtual void onMouseMove(unsigned flags, int x, int y) = 0;
    virtual bool onSetCursor(CWnd* window, UINT hitTest, UINT message);
    virtual void onMouseButton(UINT message, unsigned flags, int x, int y) = 0;
};

// Counts how far the mouse has gone since somebody last asked, in whole steps.
class KV_MouseTracker {
public:
    static KV_MouseTracker& instance();

    void setStep(int x, int y);
    // With `consuming`, what is read is used up; else readings tell the way since the reset.
    void reset(bool consuming);
    void update(const POINT& point);
    // The program takes the pointer that far from where it was last. What the mouse does meanwhile still
    // comes from there, and the jump itself counts as no movement.
    void expectJump(CSize way) { m_jump = way, m_mayReturn = false; }

    int getStepsX() const { return m_stepsX; }
    int getStepsY() const { return m_stepsY; }
    int takeStepsX();
    int takeStepsY();

private:
    KV_MouseTracker() = default;

    bool m_first = true, m_consuming = true;
    CPoint m_last;
    CSize m_jump;
    bool m_mayReturn = false; // it has jumped, and `m_jump` is the way back
    int m_stepX = 1, m_stepY = 1;
    int m_stepsX = 0, m_stepsY = 0;
    int m_remainderX = 0, m_remainderY = 0;
};
