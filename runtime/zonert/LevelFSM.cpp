/*
 * Reads state machines and links each to the dynamic mesh that carries it. Parents are bare
 * pointers into the level's list, which must have its full size beforehand.
 */
#include "runtime/zonert/LevelFSM.h"

#include <algorithm>

const X_LevelFSM& X_LevelReading::readFSM() { return fsms[std::size_t(readIndex(int(fsms.size()), false))]; }

void X_LevelFSM::refuseCircles(const X_LevelReading& reading) {
    std::vector<const X_LevelFSM*> reachedFrom(reading.fsms.size()); // from an earlier one: it leads out
    for (const X_LevelFSM& start : reading.fsms)
        for (const X_LevelFSM* fsm = &start; fsm; fsm = fsm->m_parent) {
            // Each machine remembers the walk that reached it first. Meeting this walk's own mark
            // means a circle, as in A, B, A; an earlier walk's mark ends the search, since that
            // one found its way out.
            const X_LevelFSM*& reached = reachedFrom[std::size_t(fsm - reading.fsms.data())];
            if (reached == &start) reading.refuse();
            if (reached) break;
            reached = &start;
        }
}

void X_LevelFSM::read(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    m_name = reading.readPoolText();
    file >> m_matrix;
    const int parent = reading.readIndex(int(reading.fsms.size()), true);
    if (parent >= 0) m_parent = &reading.fsms[std::size_t(parent)];
    file >> m_objectToParent;
    // The player's names the first room even in a level that has none.
    m_room = reading.readIndex(std::max(reading.rooms, 1), true);
    // In a level without rooms the accepted index 0 becomes -1, no room.
    if (m_room >= reading.rooms) m_room = -1;
    m_defaultState = reading.readPoolText();
    file >> m_states >> m_onInitMessages >> m_sendMessages >> m_switchMessages >> m_otherMessages;

    m_timers.resize(std::size_t(reading.readCount(13)));
    for (Timer& timer : m_timers) {
        timer.name = reading.readPoolText();
        file >> timer.isLooping >> timer.duration >> timer.startMessagesID >> timer.endMessagesID;
    }
}
