/*
 * Writes machines to the document's binary stream and reads them back, including files of older
 * layouts. save() and load() handle the machine itself, and the stream operators handle its
 * messages, handlers and timers. Writing and reading must name the fields in the same order.
 * Entities are stored as numbers, so a message that has been read holds keys and null pointers
 * until they are looked up. load() ends by moving handlers and messages with outdated names to
 * their present ones.
 */
#include "bedrock/MemoryFile.h"
#include "platform/services/Text.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/fsm/FSMFunctors.h"

#include <algorithm>
#include <iterator>

static constexpr int recordVersion = 1; // of machines, messages and timers

// The number of an entity that was taken out of the level, and may return, is an old one: another entity may
// have it now.
static std::uint32_t getKey(const KV_LevelEntity* entity) {
    // Climbs to the topmost ancestor to see whether the entity still hangs in the level.
    const KV_LevelEntity* root = entity;
    while (root && root->getParent()) root = root->getParent();
    // A null entity gives a null root, so it yields 0 before getSavedIdentity() could be called on
    // it.
    return root && root->getEntityId() == KV_TYPE_LEVEL ? entity->getSavedIdentity() : 0;
}

// The stream's collections write the elements of the machine's sets, maps and lists through these.

static R_MemoryFile& operator<<(R_MemoryFile& file, const E_FSM::Message& message) {
    std::vector<std::uint32_t> argumentKeys;
    // A null argument entity gives 0 instead of being skipped, so the key at index i still belongs
    // to argument i.
    std::ranges::transform(message.m_argumentEntities, std::back_inserter(argumentKeys), getKey);
    file.createChunk(0, recordVersion);
    file << message.m_text << message.m_name << message.m_targetName << message.m_arguments
         << message.m_bGlobal << getKey(message.m_pTarget) << argumentKeys;
    file.closeChunk();
    return file;
}

// Older levels may have names of the game database in UTF-8. They stand in quotes, beside texts that never
// were.
static E_FSM::Name spelledToday(const E_FSM::Name& text) {
    // Cuts before each quote and converts the pieces apart, so that one piece's encoding does not
    // decide for its neighbour. For example, say "hi" now is cut at 4 and 7 into three pieces: the
    // word with its space, the quote with hi, and the quote with the rest.
    E_FSM::Name spelled;
    for (std::size_t start = 0, end; start < text.size(); start = end) {
        end = std::min(text.find('"', start + 1), text.size());
        spelled += platform::storedText(text.substr(start, end - start).c_str()).c_str();
    }
    return spelled;
}

static R_MemoryFile& operator>>(R_MemoryFile& file, E_FSM::Message& message) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, recordVersion);
    data >> message.m_text >> message.m_name >> message.m_targetName >> message.m_arguments >>
        message.m_bGlobal >> message.m_targetKey >> message.m_argumentKeys;
    message.m_text = spelledToday(message.m_text);
    std::ranges::transform(message.m_arguments, message.m_arguments.begin(), spelledToday);
    // One empty place for each key. The change manager's deserializeFSMs() fills them once the
    // entities are known.
    message.m_argumentEntities.assign(message.m_argumentKeys.size(), nullptr);
    return file;
}

// Handlers have no chunk and hence no version of their own, so a change of these fields could be
// told only by the version of the machine around them.
static R_MemoryFile& operator<<(R_MemoryFile& file, const E_FSM::MessageHandler& handler) {
    return file << handler.sendBefore << handler.sendOnState << handler.sendAfter;
}

static R_MemoryFile& operator>>(R_MemoryFile& file, E_FSM::MessageHandler& handler) {
    return file >> handler.sendBefore >> handler.sendOnState >> handler.sendAfter;
}

static R_MemoryFile& operator<<(R_MemoryFile& file, const E_FSM::SFSMTimer& timer) {
    file.createChunk(0, recordVersion);
    file << timer.looping << timer.duration;
    file.closeChunk();
    return file;
}

static R_MemoryFile& operator>>(R_MemoryFile& file, E_FSM::SFSMTimer& timer) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, recordVersion);
    data >> timer.looping >> timer.duration;
    return file;
}

void E_FSM::save(R_MemoryFile& file) const {
    file.createChunk(0, recordVersion);
    file << m_states << m_defaultState << m_customStrings << m_handlers << m_bUserCanAddStates
         << m_bUserCanAddCustomStrings << m_timers;
    file.closeChunk();
}

void E_FSM::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk chunk = file.peekChunk(); // the oldest files have none
    // Without a chunk the fields are read from the file itself, so skipChunk() below must then
    // leave the position alone.
    R_MemoryFile& data = chunk.isValid() ? chunk : file;
    KV_noteVersion(chunk, recordVersion);
    file.skipChunk();

    data >> m_states >> m_defaultState;
    // Needs m_states to be read already. A machine without states has no default to lose, so it is
    // not reported.
    if (!hasState(m_defaultState)) {
        m_defaultState.clear();
        if (!m_states.empty() && m_pParent && m_pParent->getDocument())
            m_pParent->getDocument()->addBrokenFSMDefaultStateEntity(m_pParent);
    }
    data >> m_customStrings >> m_handlers >> m_bUserCanAddStates >> m_bUserCanAddCustomStrings;
    m_bUserCanAddStates = m_bUserCanAddCustomStrings = true; // whatever the file says
    // Timers came with version 1. For older data m_timers keeps what it held.
    if (chunk.isValid() && chunk.getVersion() > 0) data >> m_timers;
    updateOldHandlers();
}

// Events and messages that go by another name since the file was written.
void E_FSM::updateOldHandlers() {
    const auto append = [](Messages& to, const Messages& from) {
        to.insert(to.end(), from.begin(), from.end());
    };

    // extract() takes the old entry out of the map, so its messages can join "T_Activate" whether
    // or not that exists. They go behind those already there.
    if (const auto activate = m_handlers.extract("Activate"); !activate.empty()) {
        MessageHandler& current = m_handlers["T_Activate"];
        append(current.sendBefore, activate.mapped().sendBefore);
        append(current.sendAfter, activate.mapped().sendAfter);
        for (const auto& [state, messages] : activate.mapped().sendOnState)
            append(current.sendOnState[state], messages);
    }

    // "Enter1st(door_open)" has become the list "Enter1st" of "Animation(door_open)".
    for (auto i = m_handlers.begin(); i != m_handlers.end();) {
        const Name& name = i->first;
        const std::size_t bracket = name.find('(');
        const Name phase = name.substr(0, bracket);
        // The test for npos comes first: it also keeps back() from being called on an empty name.
        if (bracket == Name::npos || name.back() != ')' ||
            (phase != "Leave1st" && phase != "Enter1st" && phase != "Enter2nd")) {
            ++i;
            continue;
        }
        // The new key has the phase "Animation", so the loop passes over it if it gets there. The
        // name refers into the entry at i, which is why the erasing waits until the end.
        Messages& messages = m_handlers["Animation" + name.substr(bracket)].sendOnState[phase];
        append(messages, i->second.sendBefore);
        append(messages, i->second.sendAfter);
        i = m_handlers.erase(i);
    }

    ForEach_FSMRenameMessage("DO_AbortAnimation", "DO_InvertAnimation")(*this);
    // The filter turns a first argument "enemy_rocket" into "rocket", and by returning true lets
    // the renaming go ahead.
    ForEach_FSMRenameMessage("P_CreateProjectileToBone", "LI_CreateLevelItemToBone", [](Message& message) {
        if (!message.m_arguments.empty() && message.m_arguments[0].compare(0, 6, "enemy_") == 0)
            message.m_arguments[0].erase(0, 6);
        return true;
    })(*this);
    deleteMessageHandler("DO_CharacterCollides");
}
