#pragma once

class R_MemoryFile;

// The clock of a frame loop, fed with the length of each frame. It tells that length and the time at which
// the frame began, both as the game runs, faster or slower by the time scaler, and unscaled.
class X_TimeUpdate {
public:
    X_TimeUpdate() { construct(); }
    X_TimeUpdate(float relativeTime, float absoluteTime, float timeScaler) {
        construct(relativeTime, absoluteTime, timeScaler);
    }
    X_TimeUpdate(const X_TimeUpdate&) = default;
    X_TimeUpdate& operator=(const X_TimeUpdate&) = default;
    virtual ~X_TimeUpdate() = default;

    void construct();
    void construct(float relativeTime, float absoluteTime, float timeScaler); // scaled times
    void construct(const X_TimeUpdate& other) { *this = other; }
    void destruct() { m_state = {}; }
    bool isConstructed() const { return m_state.constructed; }

    void update(float frameTime);         // unscaled
    void updateUnscaled(float frameTime); // already scaled

    float getRelativeTime() const { return m_state.relativeTime; }
    float getAbsoluteTime() const { return float(m_state.absoluteTime); }
    float getRelativeTimeUnscaled() const { return m_state.relativeTimeUnscaled; }
    float getAbsoluteTimeUnscaled() const { return float(m_state.absoluteTimeUnscaled); }
    float getTimeScaler() const { return m_state.timeScaler; }
    void setTimeScaler(float scaler) { m_state.timeScaler = scaler; } // for the frames that come
    int getFrame() const { return m_state.frame; }
    void setFrame(int frame) { m_state.frame = frame; }
    void resetFrameCounter() { m_state.frame = 0; }

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

private:
    void advance(float relativeTime, float relativeTimeUnscaled);

    struct State {
        float relativeTime = 0, timeScaler = 1, relativeTimeUnscaled = 0;
        double absoluteTime = 0, absoluteTimeUnscaled = 0; // after hours, a frame is too short for a float
        int frame = 0;
        bool constructed = false;
    } m_state;
};
