#include "runtime/zonert/LevelFSM.h"

#include <algorithm>

const X_LevelFSM& X_LevelReading::readFSM() { return fsms[std::size_t(readIndex(int(fsms.size()), false))]; }

void X_LevelFSM::read(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    m_name = reading.readPoolText();
    file >> m_matrix;
    const int parent = reading.readIndex(int(reading.fsms.size()), true);
    if (parent >= 0) m_parent = &reading.fsms[std::size_t(parent)];
    for (const X_LevelFSM* carrier = m_parent; carrier; carrier = carrier->m_parent)
        if (carrier == this) reading.refuse(); // whoever goes up from here would never arrive
    file >> m_objectToParent;
    // The player's names the first room even in a level that has none.
    m_room = reading.readIndex(std::max(reading.rooms, 1), true);
    if (m_room >= reading.rooms) m_room = -1;
    m_defaultState = reading.readPoolText();
    file >> m_states >> m_onInitMessages >> m_sendMessages >> m_switchMessages >> m_otherMessages;

    m_timers.resize(std::size_t(reading.readCount(13)));
    for (Timer& timer : m_timers) {
        timer.name = reading.readPoolText();
        file >> timer.isLooping >> timer.duration >> timer.startMessagesID >> timer.endMessagesID;
    }
}
