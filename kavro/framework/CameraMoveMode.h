#pragma once

#include "kavro/framework/SubMode.h"

#include <chrono>

// The flight of the camera, for as long as Space is held: the mouse turns the view, W, A, S and D move it,
// Shift goes faster and Ctrl slower.
class KV_CameraMoveMode : public KV_SubMode {
public:
    KV_CameraMoveMode();

    void enter() override;
    void leave() override;
    bool isInterruptible() const override { return false; }
    bool isFlight() const override { return true; }
    CString getNextStep() const override {
        return "W, A, S and D move, the mouse looks around; Shift is faster, Ctrl slower.";
    }
    KV_CommandResult execute(KV_CommandParams* params) override;

    void onMouseMove(unsigned flags, int x, int y) override;
    void onMouseButton(UINT message, unsigned flags, int x, int y) override;

    void onShift(bool down) { m_fast = down; }
    void onControl(bool down) { m_slow = down; }
    // Moves the camera by the time since the last call; true while it moves. The scene frame calls it while
    // it is idle, and after each key.
    bool move();

protected:
    bool mayInterruptSubModes() const override { return true; }

private:
    bool m_fast = false, m_slow = false, m_moving = false;
    std::chrono::steady_clock::time_point m_last;
};
