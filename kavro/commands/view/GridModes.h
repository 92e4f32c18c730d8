#pragma once

#include "kavro/framework/SubMode.h"
#include "outside/maths/Vector3.h"

// The axis to turn about, 0 to 2, by the key that is held: 1 to 3. Without one -1.
int heldAxis();

// The construction grid follows the mouse while a button or key is held.

class KV_GridDragMode : public KV_SubMode {
public:
    KV_GridDragMode(HCURSOR cursor, const char* name) : KV_SubMode(cursor, name) {}
    void enter() override; // and leaves at once when no level is open
    KV_CommandResult execute(KV_CommandParams* params) override;
    bool isInterruptible() const override { return false; }
    void onMouseButton(UINT, unsigned, int, int) override {}
};

class KV_GridMoveMode : public KV_GridDragMode { // in its plane, while the left button is held
public:
    KV_GridMoveMode() : KV_GridDragMode(IDC_SIZEALL, "Move Grid") {}
    void enter() override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    M_Vector3d m_anchor; // the point of the grid under the mouse
    bool m_firstMove = true;
};

class KV_GridMoveUpDownMode : public KV_GridDragMode { // along its normal, while the right button is held
public:
    KV_GridMoveUpDownMode() : KV_GridDragMode(IDC_SIZEALL, "Move Grid Up and Down") {}
    void enter() override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    bool m_begins = true;
};

// About its own first, second or third axis, while 1, 2 or 3 is held. A step is the angle snap of the level,
// and takes as many pixels as that has degrees.
class KV_GridRotateMode : public KV_GridDragMode {
public:
    KV_GridRotateMode() : KV_GridDragMode(IDC_SIZENWSE, "Rotate Grid") {}
    void enter() override;
    void leave() override;
    void onMouseMove(unsigned flags, int x, int y) override;

private:
    void showAxis() const; // which turns with the grid

    double m_angle = 0, m_pending = 0;
};
