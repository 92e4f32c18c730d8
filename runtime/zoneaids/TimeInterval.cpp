/*
 * Moves a time on by the scaled frame length, and stops it at the length or wraps it back into the
 * loop. A save holds the times as floats, in the order in which load reads them.
 */
#include "runtime/zoneaids/TimeInterval.h"

#include "bedrock/MemoryFile.h"
#include "runtime/zoneaids/TimeUpdate.h"

#include <cmath>

void X_TimeInterval::construct() {
    destruct();
    m_state.constructed = true;
}

void X_TimeInterval::update(const X_TimeUpdate& clock) {
    const double time = m_state.time += clock.getRelativeTime();
    if (!(getTime() >= m_state.length)) return;
    const float span = m_state.length - m_state.loopToTime;
    if (m_state.looping && span != 0) {
        // With a length of 10, a loop-to time of 4 and a time of 11.5, this gives 4 + fmod(7.5, 6)
        // = 5.5, and the state's start goes back by 6 with it.
        m_state.time = m_state.loopToTime + std::fmod(time - m_state.loopToTime, double(span));
        if (span > 0 && getTime() >= m_state.length) m_state.time = m_state.loopToTime; // rounded up
        m_state.stateStartTime += m_state.time - time;
    } else {
        m_state.time = m_state.length;
    }
}

void X_TimeInterval::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(0);
    float time, stateStartTime;
    chunk.getMemoryFile() >> time >> m_state.length >> m_state.loopToTime >> stateStartTime >>
        m_state.looping;
    m_state.time = time;
    m_state.stateStartTime = stateStartTime;
    file.skipChunk();
}

void X_TimeInterval::save(R_MemoryFile& file) const {
    file.createChunk(0, 1);
    file << getTime() << m_state.length << m_state.loopToTime << getStateStartTime() << m_state.looping;
    file.closeChunk();
}
