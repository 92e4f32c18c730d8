/*
 * Reads and writes the records of objects placed in a level. Each record begins with the part of
 * X_LevelDBLevelObject, then come the object's own fields. Nothing in the stream is looked up by
 * name here, so a change of order or type in loadBase() needs the same change in saveBase().
 */
#include "runtime/zonestore/PlacedObjects.h"

void X_LevelDBStartpoint::loadBase(R_MemoryFile& file) {
    X_LevelDBLevelObject::loadBase(file);
    int type;
    file >> type;
    m_type = SPType(type);
}
void X_LevelDBStartpoint::saveBase(R_MemoryFile& file) const {
    X_LevelDBLevelObject::saveBase(file);
    file << int(m_type);
}

void X_LevelDBTrigger::loadBase(R_MemoryFile& file) {
    X_LevelDBLevelObject::loadBase(file);
    int type;
    file >> m_radius >> type;
    m_type = Type(type);
}
// The pointer m_fsm is not part of the record.
void X_LevelDBTrigger::saveBase(R_MemoryFile& file) const {
    X_LevelDBLevelObject::saveBase(file);
    file << m_radius << int(m_type);
}

void X_LevelDBCharacter::loadBase(R_MemoryFile& file) {
    X_LevelDBLevelObject::loadBase(file);
    file >> m_sharedDBName;
    // The list gives the order in the record, which saveBase() repeats. Kinds are gone after
    // loading, so "HALL.DO" is saved again as "HALL".
    for (X_LevelDBMessageNames* const messages : {&m_onInit, &m_onDeath, &m_onActivate, &m_onSpecial}) {
        file >> *messages;
        removeObjectKinds(*messages);
    }
}
void X_LevelDBCharacter::saveBase(R_MemoryFile& file) const {
    X_LevelDBLevelObject::saveBase(file);
    file << m_sharedDBName << m_onInit << m_onDeath << m_onActivate << m_onSpecial;
}

void X_LevelDBLevelItem::loadBase(R_MemoryFile& file) {
    X_LevelDBLevelObject::loadBase(file);
    file >> m_sharedDBName;
}
void X_LevelDBLevelItem::saveBase(R_MemoryFile& file) const {
    X_LevelDBLevelObject::saveBase(file);
    file << m_sharedDBName;
}
