#pragma once

#include "kavro/framework/SubMode.h"
#include "outside/maths/Vector3.h"

#include <cstdint>

// The selection follows the mouse while a button or key is held. One drag is one step to undo, and none when
// Escape or the mouse itself has put everything back.
class KV_ObjectDragMode : public KV_SubMode {
public:
    KV_CommandResult execute(KV_CommandParams* params) override;
    void leave() override;
    void onEscape() override;
    bool isInterruptible() const override { return false; }
    const char* getRefusal() const override;

protected:
    KV_ObjectDragMode(HCURSOR cursor, const char* name, const char* statusText)
        : KV_SubMode(cursor, name), m_statusText(statusText) {}
    void enter() override;
    void beginDrag(); // with the first movement
    void showState(const char* text) const;

    bool m_dragging = false, m_hasMoved = false;

private:
    void endDrag(bool isWork);

    std::uint64_t m_step = 0; // to undo
    const char* m_statusText;
};

// Over the grid with the left button, up and down with the right one.
class KV_ObjectMoveMode : public KV_ObjectDragMode {
public:
    KV_ObjectMoveMode() : KV_ObjectDragMode(IDC_SIZEALL, "Move", "(0.00, 0.00, 0.00)") {}
    bool canExecute() override;
    void enter() override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

private:
    M_Vector3d m_start, m_offset;
    bool m_hasStart = false;
};

// Sideways movement turns the selection about the axis whose key is held, 1, 2 or 3; with Shift about the
// middle of the entity under the mouse.
class KV_ObjectRotateMode : public KV_ObjectDragMode {
public:
    KV_ObjectRotateMode() : KV_ObjectDragMode(IDC_SIZENWSE, "", "Angle: 0.00") {}
    bool canExecute() override;
    const char* getRefusal() const override;
    void enter() override;
    void leave() override;
    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT, unsigned, int, int) override {}

private:
    M_Vector3d m_pivot;
    double m_pending = 0; // movement that is no step yet
};
