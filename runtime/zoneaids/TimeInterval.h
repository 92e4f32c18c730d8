#pragma once

class R_MemoryFile;
class X_TimeUpdate;

// A place in an interval of time, which moves on with the frames. At the end it stops, or goes on from the
// loop-to time.
class X_TimeInterval {
public:
    X_TimeInterval() { construct(); }

    void construct();
    void construct(const X_TimeInterval& other) { *this = other; }
    void destruct() { m_state = {}; }
    bool isConstructed() const { return m_state.constructed; }

    void update(const X_TimeUpdate& clock);

    float getTime() const { return float(m_state.time); }
    void setTime(float time) { m_state.time = time; }
    float getLength() const { return m_state.length; }
    void setLength(float length) { m_state.length = length; }
    float getLoopToTime() const { return m_state.loopToTime; }
    void setLoopToTime(float time) { m_state.loopToTime = time; }
    // Where the current state began; it goes back as far as the time does when that loops.
    float getStateStartTime() const { return float(m_state.stateStartTime); }
    void setStateStartTime(float time) { m_state.stateStartTime = time; }
    bool getLooping() const { return m_state.looping; }
    void setLooping(bool looping) { m_state.looping = looping; }

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    struct State {
        bool constructed = false;
        double time = 0, stateStartTime = 0; // in an interval of hours, a frame is too short for a float
        float length = 0, loopToTime = 0;
        bool looping = false;
    } m_state;
};
