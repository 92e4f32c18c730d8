#pragma once

// Turns mouse movement into whole steps.
class E_MouseQuantizer {
public:
    explicit E_MouseQuantizer(int stepSize = 1) : m_stepSize(stepSize) {}

    void feed(int dx, int dy) {
        m_x += dx;
        m_y += dy;
    }
    bool hasMovedX() const { return m_x / m_stepSize != 0; }
    bool hasMovedY() const { return m_y / m_stepSize != 0; }
    int movedX() { return take(m_x); } // the whole steps since the last call
    int movedY() { return take(m_y); }

private:
    int take(int& movement) {
        const int steps = movement / m_stepSize;
        movement -= steps * m_stepSize;
        return steps;
    }
    int m_stepSize, m_x = 0, m_y = 0;
};
