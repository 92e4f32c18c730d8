/*
 * Reads message lists from the string pool, which keeps one reading position for all. The public
 * functions set it by id and the static helpers read on from there, so their calls must follow the
 * stored order exactly.
 */
#include "runtime/zonert/LevelMessages.h"

#include "runtime/zonert/LevelStringPool.h"

using namespace X_LevelStringPool;

// From where the last one ended.
static X_LevelMessages::List readNextList() {
    X_LevelMessages::List messages;
    for (int left = readShort(); left > 0; --left) messages.emplace_back(readString());
    return messages;
}

static X_LevelMessages readNextHandler() {
    X_LevelMessages handler;
    handler.before = readNextList();
    // Stored second, ahead of the lists for states, although it is sent last.
    handler.after = readNextList();
    for (int left = readShort(); left > 0; --left) {
        const int state = readShort();
        // If a state comes twice, the later list replaces the earlier.
        handler.onState[state] = readNextList();
    }
    return handler;
}

X_LevelMessages::List X_LevelMessages::readList(int id) {
    setReadID(id);
    return readNextList();
}

X_LevelMessages X_LevelMessages::readHandler(int id) {
    setReadID(id);
    return readNextHandler();
}

std::map<R_StringI, X_LevelMessages> X_LevelMessages::readHandlers(int id) {
    setReadID(id);
    std::map<R_StringI, X_LevelMessages> handlers;
    for (int left = readShort(); left > 0; --left) {
        const R_StringI name = readString();
        handlers[name] = readNextHandler();
    }
    return handlers;
}
