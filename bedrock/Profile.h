#pragma once

#include <cstdint>

// Measures the block in which it lives under a name, frame by frame:
//
//   R_Profile profile("Lines");
//
// Scopes record only while profiling is enabled and between startFrame() and endFrame(); results are read
// between frames. One thread profiles.
class R_Profile {
public:
    struct R_PINFO {
        const char* name = nullptr;
        int calls = 0;
        std::int64_t totalCalls = 0;                         // thousands a frame, for hours
        float percentage = -1.0f, selfPercentage = -1.0f;    // of the frame
        double frameTime = 0, averageTime = 0, lastTime = 0; // seconds
        int used = 0;
        int selfAllocations = 0, allocations = 0;
        int selfDeallocations = 0, deallocations = 0;
        int selfThird = 0, third = 0;
        float peakSelfTime = 0;
        int peakSelfAllocations = 0, peakSelfDeallocations = 0, peakSelfThird = 0, peakCalls = 0;
    };

    explicit R_Profile(const char* name);
    ~R_Profile();
    R_Profile(const R_Profile&) = delete;
    R_Profile& operator=(const R_Profile&) = delete;

    static void enableProfiling(bool enable) { sm_bProfilingEnabled = enable; }
    static void disableProfiling() { enableProfiling(false); }
    static bool isProfilingEnabled() { return sm_bProfilingEnabled; }
    static void startFrame();
    static void endFrame();

    // The entries one after the other, then null. Null while a frame runs.
    static R_PINFO* request();
    static R_PINFO* request(const char* name);
    static double requestTime(const char* name); // seconds of the last scope of that name
    static double getTotalTime();
    static double getLastFrameTime();
    static int getFrameCount();
    static void clearEntry(const char* name);
    static void reset();
    static void deinit();

protected:
    friend class R_System;
    static double getCycleCount(const char* name);

private:
    struct R_PENTRY;
    struct State;

    static State& state();
    static R_PENTRY* find(const char* name);
    static R_PENTRY& insert(const char* name);
    static void calcPercentage(R_PENTRY& entry);

    static bool sm_bProfilingEnabled;
    static State* sm_pState; // null until the first frame

    R_Profile* m_parent = nullptr; // the scope around this one
    R_PENTRY* m_entry = nullptr;
    unsigned m_frame = 0; // 0 when nothing is recorded
    std::int64_t m_start = 0, m_childTicks = 0;
    int m_news = 0, m_childNews = 0;
    int m_deletes = 0, m_childDeletes = 0;
};
