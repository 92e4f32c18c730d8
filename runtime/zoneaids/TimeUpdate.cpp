/*
 * Keeps a scaled and an unscaled time side by side. Both update methods work out the length of the
 * new frame in both measures and leave the rest to advance. load reads the fields in the order in
 * which save writes them.
 */
#include "runtime/zoneaids/TimeUpdate.h"

#include "bedrock/MemoryFile.h"

void X_TimeUpdate::construct() {
    destruct();
    m_state.constructed = true;
}

void X_TimeUpdate::construct(float relativeTime, float absoluteTime, float timeScaler) {
    construct();
    // With a scaler of 0 or less, the unscaled times are the given ones.
    const float divisor = timeScaler > 0 ? timeScaler : 1;
    m_state.relativeTime = relativeTime;
    m_state.absoluteTime = absoluteTime;
    m_state.timeScaler = timeScaler;
    m_state.relativeTimeUnscaled = relativeTime / divisor;
    m_state.absoluteTimeUnscaled = absoluteTime / divisor;
}

void X_TimeUpdate::update(float frameTime) { advance(frameTime * m_state.timeScaler, frameTime); }

void X_TimeUpdate::updateUnscaled(float frameTime) {
    // At a scaler of 0 both lengths become 0, in place of a division by zero. With a scaler of 2,
    // a frame of 0.5 is 0.25 unscaled.
    const float inverse = m_state.timeScaler == 0 ? 0 : 1 / m_state.timeScaler;
    const float unscaled = frameTime * inverse;
    advance(unscaled * m_state.timeScaler, unscaled);
}

// The frame that ends moves the times on to where the next one begins.
void X_TimeUpdate::advance(float relativeTime, float relativeTimeUnscaled) {
    // Adds the old frame's length before it is overwritten: after frames of 0.1 and 0.2 the
    // absolute time is 0.1, the start of the second.
    m_state.absoluteTime += m_state.relativeTime;
    m_state.relativeTime = relativeTime;
    m_state.absoluteTimeUnscaled += m_state.relativeTimeUnscaled;
    m_state.relativeTimeUnscaled = relativeTimeUnscaled;
    ++m_state.frame;
}

void X_TimeUpdate::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.openChunk(0);
    float absoluteTime, absoluteTimeUnscaled;
    chunk.getMemoryFile() >> m_state.relativeTime >> absoluteTime >> m_state.timeScaler >>
        m_state.relativeTimeUnscaled >> absoluteTimeUnscaled >> m_state.frame;
    m_state.absoluteTime = absoluteTime;
    m_state.absoluteTimeUnscaled = absoluteTimeUnscaled;
    file.skipChunk();
}

void X_TimeUpdate::save(R_MemoryFile& file) const {
    file.createChunk(0, 1);
    file << m_state.relativeTime << getAbsoluteTime() << m_state.timeScaler << m_state.relativeTimeUnscaled
         << getAbsoluteTimeUnscaled() << m_state.frame;
    file.closeChunk();
}
