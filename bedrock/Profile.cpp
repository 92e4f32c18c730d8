#include "bedrock/Profile.h"

#include "bedrock/List.h"
#include "bedrock/System.h"
#include "platform/services/Machine.h"
#include "platform/services/Time.h"

#include <algorithm>
#include <cstring>

// Names are kept and compared up to this length.
static constexpr std::size_t nameLength = 31;

struct R_Profile::R_PENTRY {
    char name[nameLength + 1] = {};
    int depth = 0; // of open scopes: recursion counts its time once, at the outermost
    std::int64_t frameTicks = 0, selfTicks = 0, totalTicks = 0, lastTicks = 0;
    R_PINFO info;
};

struct R_Profile::State {
    R_DLList<R_PENTRY> entries;  // in the order in which their scopes first ran
    R_DLList<R_PENTRY> released; // kept for reuse: callers may still look at their results
    R_Profile* innermost = nullptr;
    // Every start and reset takes a new number, by which scopes that are still open from before are known.
    unsigned frame = 0;
    bool running = false;
    std::int64_t frameStart = 0, frameTicks = 0, totalTicks = 0;
    int frameCount = 0;
    int nextRequest = 0;

    void abandonOpenScopes() {
        static unsigned lastFrame = 0;
        frame = ++lastFrame;
        innermost = nullptr;
    }
};

bool R_Profile::sm_bProfilingEnabled = false;
R_Profile::State* R_Profile::sm_pState = nullptr;

// Ticks are processor cycles, or nanoseconds where the processor does not count them.
static bool countsCycles() { return Sys->getProcessorCaps() & R_System::TimeStampCounter; }
static std::int64_t readTickCount() {
    return countsCycles() ? static_cast<std::int64_t>(platform::cycleCount()) : platform::nanoseconds();
}
static double seconds(double ticks) { return ticks / (countsCycles() ? Sys->getProcessorSpeed() : 1e9); }

R_Profile::R_Profile(const char* name) {
    if (!sm_bProfilingEnabled || !sm_pState || !sm_pState->running) return;
    m_parent = sm_pState->innermost;
    m_entry = &insert(name);
    m_frame = sm_pState->frame;
    sm_pState->innermost = this;

    ++m_entry->depth;
    ++m_entry->info.calls;
    ++m_entry->info.totalCalls;
    m_entry->info.used = 1;

    m_news = R_Memory::getNewCount();
    m_deletes = R_Memory::getDeleteCount();
    m_start = readTickCount();
}

R_Profile::~R_Profile() {
    if (!m_frame || !sm_pState || sm_pState->frame != m_frame) return;
    const std::int64_t ticks = readTickCount() - m_start;
    const int news = R_Memory::getNewCount() - m_news;
    const int deletes = R_Memory::getDeleteCount() - m_deletes;

    m_entry->lastTicks = ticks;
    if (--m_entry->depth == 0) {
        m_entry->frameTicks += ticks;
        m_entry->totalTicks += ticks;
        m_entry->info.allocations += news;
        m_entry->info.deallocations += deletes;
    }
    m_entry->selfTicks += ticks - m_childTicks;
    m_entry->info.selfAllocations += news - m_childNews;
    m_entry->info.selfDeallocations += deletes - m_childDeletes;

    if (m_parent) {
        m_parent->m_childTicks += ticks;
        m_parent->m_childNews += news;
        m_parent->m_childDeletes += deletes;
    }
    sm_pState->innermost = m_parent;
}

R_Profile::State& R_Profile::state() {
    if (!sm_pState) sm_pState = new State;
    return *sm_pState;
}

R_Profile::R_PENTRY* R_Profile::find(const char* name) {
    if (sm_pState)
        for (R_PENTRY& entry : sm_pState->entries)
            if (std::strncmp(entry.name, name, nameLength) == 0) return &entry;
    return nullptr;
}

R_Profile::R_PENTRY& R_Profile::insert(const char* name) {
    if (R_PENTRY* known = find(name)) return *known;
    R_DLList<R_PENTRY>&entries = sm_pState->entries, &released = sm_pState->released;
    if (released.empty())
        entries.append();
    else
        entries.take(entries.end(), released, released.begin());
    R_PENTRY& entry = entries.back();
    entry = {};
    std::strncpy(entry.name, name, nameLength);
    entry.info.name = entry.name;
    return entry;
}

// Brings the results up to date with the frame that has ended.
void R_Profile::calcPercentage(R_PENTRY& entry) {
    const double frameTicks = static_cast<double>(std::max<std::int64_t>(sm_pState->frameTicks, 1));
    R_PINFO& info = entry.info;
    info.percentage = static_cast<float>(entry.frameTicks / frameTicks * 100);
    info.selfPercentage = static_cast<float>(entry.selfTicks / frameTicks * 100);
    info.frameTime = seconds(entry.frameTicks);
    info.averageTime = info.totalCalls ? seconds(entry.totalTicks) / info.totalCalls : 0;
    info.lastTime = seconds(entry.lastTicks);

    // Follows the time of the frame; only a frame that took a whole second more than this one stays.
    const float selfTime = static_cast<float>(seconds(entry.selfTicks));
    if (info.peakSelfTime - selfTime < 1) info.peakSelfTime = selfTime;
    info.peakSelfAllocations = std::max(info.peakSelfAllocations, info.selfAllocations);
    info.peakSelfDeallocations = std::max(info.peakSelfDeallocations, info.selfDeallocations);
    info.peakCalls = std::max(info.peakCalls, info.calls);
}

void R_Profile::startFrame() {
    State& profile = state();
    for (R_PENTRY& entry : profile.entries) {
        R_PINFO& info = entry.info;
        entry.depth = 0;
        entry.frameTicks = entry.selfTicks = 0;
        info.calls = info.used = 0;
        info.selfAllocations = info.allocations = 0;
        info.selfDeallocations = info.deallocations = 0;
    }
    profile.abandonOpenScopes();
    profile.nextRequest = 0;
    profile.running = true;
    profile.frameStart = readTickCount();
}

void R_Profile::endFrame() {
    State& profile = state();
    if (!profile.running) return;
    profile.running = false;
    profile.frameTicks = readTickCount() - profile.frameStart;
    profile.totalTicks += profile.frameTicks;
    ++profile.frameCount;
}

R_Profile::R_PINFO* R_Profile::request() {
    if (!sm_pState || sm_pState->running) return nullptr;
    if (sm_pState->nextRequest == sm_pState->entries.count()) {
        sm_pState->nextRequest = 0;
        return nullptr;
    }
    R_PENTRY& entry = sm_pState->entries[sm_pState->nextRequest++];
    calcPercentage(entry);
    return &entry.info;
}

R_Profile::R_PINFO* R_Profile::request(const char* name) {
    R_PENTRY* entry = find(name);
    if (!entry || sm_pState->running) return nullptr;
    calcPercentage(*entry);
    return &entry->info;
}

double R_Profile::requestTime(const char* name) {
    const R_PENTRY* entry = find(name);
    return entry ? seconds(entry->lastTicks) : 0;
}

double R_Profile::getCycleCount(const char* name) {
    const R_PENTRY* entry = find(name);
    return entry ? static_cast<double>(entry->totalTicks) : 0;
}

double R_Profile::getTotalTime() { return seconds(state().totalTicks); }
double R_Profile::getLastFrameTime() { return seconds(state().frameTicks); }
int R_Profile::getFrameCount() { return state().frameCount; }

void R_Profile::clearEntry(const char* name) {
    R_PENTRY* entry = find(name);
    if (!entry) return;
    entry->frameTicks = entry->selfTicks = entry->totalTicks = entry->lastTicks = 0;
    entry->info = {.name = entry->name};
}

void R_Profile::reset() {
    State& profile = state();
    profile.abandonOpenScopes();
    profile.released.takeAll(profile.entries);
    profile.frameTicks = profile.totalTicks = 0;
    profile.frameCount = profile.nextRequest = 0;
}

void R_Profile::deinit() {
    delete sm_pState;
    sm_pState = nullptr;
}
