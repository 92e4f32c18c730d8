/*
 * Changes the document's map of groups together with the enemies and the messages that refer to
 * them by name. Each change first appends its records and then fills them while it works:
 * KV_ChangeCharacterGroupsUndo notes the enemies it moves, and KV_FSMEditUndo gets copies of the
 * state machines before their messages are touched. The records are raw pointers, which the caller
 * has to pass on to an undo stack.
 */
#include "kavro/document/CharacterGroups.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityEnemy.h"

#include <algorithm>

// How many of a message's first arguments name groups.
static std::size_t countGroupArguments(const E_FSM::Message& message) {
    // The result is an upper limit that is cut to the arguments present: AI_SetTargetGroups with a
    // single argument gives 1. Comments give 0, so a group named in one is neither renamed nor a
    // reason to delete it.
    const std::size_t most = message.isCommentMessage()               ? 0
                             : message.m_name == "AI_SetTargetGroups" ? 2
                             : message.m_name == "AI_SetTarget"       ? 1
                                                                      : 0;
    return std::min(most, message.m_arguments.size());
}

KV_MessageTest FSMPred_AIGroupReferenced(const R_StringI& group) {
    // The name is captured by copy, so the test does not depend on the caller's string.
    return [group](const E_FSM::Message& message) {
        const auto first = message.m_arguments.begin();
        const auto end = first + static_cast<std::ptrdiff_t>(countGroupArguments(message));
        return std::find(first, end, group) != end;
    };
}

static void renameInMessages(KV_Document& document, const R_StringI& from, const R_StringI& to,
                             KV_FSMEditUndo& undo) {
    const KV_MessageTest refers = FSMPred_AIGroupReferenced(from);
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        if (!entity->hasFSM() || !entity->getFSM()->anyMessage(refers)) return;
        // One copy for each machine that has a reference, saved before its first message changes.
        // Machines without one are left out.
        undo.saveCopy(entity->getFSM());
        entity->accessFSM()->forEachMessage([&](E_FSM::Message& message) {
            if (!refers(message)) return;
            for (std::size_t i = 0; i < countGroupArguments(message); ++i)
                if (message.m_arguments[i] == from) message.m_arguments[i] = to;
            message.updateArguments(false);
        });
    });
}

static void moveEnemies(KV_Document& document, KV_ChangeCharacterGroupsUndo& undo) {
    document.accessLevel()->visitTree([&](KV_LevelEntity* entity) {
        auto* const enemy = dynamic_cast<KV_LevelEntityEnemy*>(entity);
        if (!enemy || enemy->getGroup() != undo.oldName) return;
        // The list lets undo() move back just these enemies and not others that are in the new
        // group already.
        undo.enemies.push_back(enemy);
        enemy->setGroup(undo.newName);
    });
}

// --- the changes

void addCharacterGroup(KV_Document& document, const R_StringI& name, KV_UndoRecords& records) {
    records.push_back(R_new<KV_ChangeCharacterGroupsUndo>("", name));
    // Creates the entry with a count of 0, or leaves an existing one as it is.
    document.accessAICharacterGroups()[name];
}

void renameCharacterGroup(KV_Document& document, const R_StringI& from, const R_StringI& to,
                          KV_UndoRecords& records) {
    auto* const group = R_new<KV_ChangeCharacterGroupsUndo>(from, to);
    records.push_back(group);
    KV_FSMEditUndo* const machines = KV_FSMEditUndo::create();
    records.push_back(machines);
    // The new group is there before the first enemy joins it, and the old one goes after the last
    // has left. The two names must differ, or the final erase would remove the group that was just
    // filled.
    document.accessAICharacterGroups()[to];
    moveEnemies(document, *group);
    renameInMessages(document, from, to, *machines);
    document.accessAICharacterGroups().erase(from);
}

void deleteCharacterGroup(KV_Document& document, const R_StringI& name, KV_UndoRecords& records) {
    auto* const group = R_new<KV_ChangeCharacterGroupsUndo>(name, "");
    records.push_back(group);
    KV_FSMEditUndo* const machines = KV_FSMEditUndo::create();
    records.push_back(machines);
    moveEnemies(document, *group);
    KV_ReferringMessages messages(FSMPred_AIGroupReferenced(name));
    // Collect, save, delete: the copies have to hold the messages that the last step removes.
    messages.collectLevel(document.accessLevel());
    messages.saveFSMCopies(*machines);
    messages.deleteMessages();
    document.accessAICharacterGroups().erase(name);
}

void KV_ChangeCharacterGroupsUndo::undo() {
    std::map<R_StringI, int>& groups = MFC_KavroDoc::getActiveLevelDocument()->accessAICharacterGroups();
    // An addition has no old name and no enemies, so its group just goes. A deletion has no new
    // name, so its group comes back and its enemies return to it. A renaming does both. The
    // messages are left to the KV_FSMEditUndo record that was appended with this one.
    if (!oldName.empty()) groups[oldName];
    for (KV_LevelEntityEnemy* enemy : enemies) enemy->setGroup(oldName);
    if (!newName.empty()) groups.erase(newName);
    destroy();
}
