#pragma once

#include "kavro/framework/Mode.h"
#include "kavro/framework/MouseHandler.h"

// What all modes share.
class KV_CommonMode : public KV_Mode {
public:
    void enter() override {}
    void leave() override {}
};

// For the status bar. From inside nobody misses rooms that are many portals away, from outside they look like
// lost ones, and a click takes what is behind them. Empty when all are shown.
CString describeHiddenRooms();

// A way of editing that the designer switches to. Others derive their own: the texture and the portal mode.
class KV_MainMode : public KV_Mode {
public:
    enum Kind { Build, Object, Polygon, Texture, Portal, Grid };

    KV_MainMode(Kind kind, UINT cursor, const char* name, const char* click)
        : m_kind(kind), m_cursor(cursor), m_click(click) {
        setName(name);
    }

    void enter() override;
    void leave() override {}
    bool passesRestrictedSearch() const override { return true; }
    CString getNextStep() const override;

    Kind getKind() const { return m_kind; }
    KV_MouseCursor& accessCursor() { return m_cursor; }

private:
    Kind m_kind;
    KV_MouseCursor m_cursor;
    const char* m_click; // what the mouse does, for the status bar
};

class KV_BuildMode : public KV_MainMode {
public:
    KV_BuildMode()
        : KV_MainMode(Build, 207, "Build Mode",
                      "Click the corners of a new object on the grid, then right-click.") {}
};
class KV_ObjectMode : public KV_MainMode {
public:
    KV_ObjectMode()
        : KV_MainMode(Object, 209, "Object Mode",
                      "Click an object to select it, drag to move the selection.") {}
};
class KV_PolygonMode : public KV_MainMode {
public:
    KV_PolygonMode()
        : KV_MainMode(Polygon, 210, "Polygon Mode",
                      "Drag a face to move it, with the right button to tilt it.") {}
};
class KV_GridMode : public KV_MainMode {
public:
    KV_GridMode()
        : KV_MainMode(Grid, 208, "Grid Mode", "Drag to move the grid, with the right button up and down.") {}
};
