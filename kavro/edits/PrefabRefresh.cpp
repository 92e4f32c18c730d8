/*
 * Replaces the content of prefab instances in the level by what their files hold now, then does
 * the same for the prefabs within that content. refresh() lets read() load one file and
 * refreshInner() go on with the nested instances, which leads back to refresh(). A
 * KV_EntityTransfer gathers the undo records of one read and is committed at its end. One object
 * serves many instances: the reference index, the list of machines already copied, the unreadable
 * types and the newer-editor warning are shared between the calls.
 */
#include "kavro/edits/PrefabRefresh.h"

#include "bedrock/MemoryFile.h"
#include "kavro/edits/EntityProperties.h"
#include "kavro/edits/EntityTransfer.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/HideUndo.h"
#include "kavro/edits/PrefabFile.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SelectionUndo.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <cmath>
#include <utility>

// Its content would hold it again, without end.
static bool liesInItsOwnKind(const KV_LevelEntityPrefab& prefab) {
    // All the prefabs around it are compared, not just the nearest, so A in B in A is found too.
    for (const KV_LevelEntity* entity = prefab.getParent(); entity; entity = entity->getParent())
        if (const auto* const outer = dynamic_cast<const KV_LevelEntityPrefab*>(entity);
            outer && outer->getPrefabType() == prefab.getPrefabType())
            return true;
    return false;
}

KV_PrefabRefresh::KV_PrefabRefresh(MFC_KavroDoc* document)
    : m_document(*document), m_selected(createSelectionUndo()) {
    document->getPrefabState()->accessFolder().lookAgain();
}

// read() clears the selection, so what was selected at the start comes back here.
KV_PrefabRefresh::~KV_PrefabRefresh() { m_selected->undo(); }

bool KV_PrefabRefresh::refresh(KV_LevelEntityPrefab* prefab, bool takeName) {
    // One that lay in another has gone with its old content.
    if (!prefab->isParent(m_document.getLevel())) return true;
    try {
        if (read(*prefab, takeName)) {
            MFC_KavroDoc::stepBusyCursor();
            refreshInner(*prefab);
            return true;
        }
    } catch (const R_Exception* error) {
        AfxMessageBox(error->getErrorMessage());
    }
    // A machine that stayed listed would not be copied again, and its next change would have no
    // copy to go back to.
    m_keptMachines.clear(); // some of the copies have gone with the attempt
    return false;
}

// This editor saves no prefabs in prefabs, but others did. A file keeps them as they were then. They follow
// their own files, and stay as they are where these cannot be read.
void KV_PrefabRefresh::refreshInner(KV_LevelEntityPrefab& prefab) {
    KV_PrefabUpdater& updater = *m_document.getPrefabState();
    // The instances are gathered first and refreshed later, because a refresh exchanges content
    // that the iterator may still have to walk.
    std::vector<KV_LevelEntityPrefab*> inner;
    for (KV_PreIterator i = prefab.accessPrefabContent()->createIterator(); !i.end(); ++i) {
        auto* const found = dynamic_cast<KV_LevelEntityPrefab*>(*i);
        CString ignored;
        if (found && !found->isEditable() && !liesInItsOwnKind(*found) &&
            updater.checkPrefabFile(found, ignored))
            inner.push_back(found);
    }
    // With takeName false an inner instance keeps the name that it has in the outer file. A type
    // that failed is not tried again for other instances.
    for (KV_LevelEntityPrefab* found : inner)
        if (const R_StringI& type = found->getPrefabType();
            !m_unreadable.count(type) && !refresh(found, false))
            m_unreadable.insert(type); // one message is enough
}

static R_MemoryFile::Chunk takeChunk(R_MemoryFile& file, unsigned newest) {
    R_MemoryFile::Chunk chunk = file.takeChunk();
    // Too old is an error, too new is not: a version above newest is handed to KV_noteVersion and
    // the chunk is read as far as it is known here.
    if (chunk.getVersion() < 2)
        R_throw<KV_Document_Exception_InvalidPrefabFormat>(int(newest), int(chunk.getVersion()));
    KV_noteVersion(chunk, int(newest));
    return chunk;
}

template <class Undo> static Undo* addRecord(KV_EntityTransfer& transfer, Undo* record) {
    transfer.addRecord(record);
    return record;
}

bool KV_PrefabRefresh::read(KV_LevelEntityPrefab& prefab, bool takeName) {
    const std::string path = m_document.getPrefabState()->accessFolder().find(prefab.getPrefabType());
    KV_PrefabSource source{platform::fileStamp(path)};
    // A count to compare with at the end: if it is 5 here and 6 after loading, this file held a
    // record newer than the editor knows.
    const int newer = KV_countNewerRecords();
    R_MemoryFile file(path.c_str(), R_MemoryFile::FileMethod);
    // Both chunks are taken before the level is touched, so a file of the wrong format throws
    // while the old content is still in place.
    R_MemoryFile::Chunk materials = takeChunk(file, KV_PREFAB_MATERIALS_VERSION),
                        entities = takeChunk(file, KV_PREFAB_ENTITIES_VERSION);
    // The first call walks the level. The old content must still stand then, because the way from
    // a named entity to its prefab leads up through its parents.
    if (!m_references) m_references.emplace(m_document.accessLevel());
    const std::vector<KV_LevelEntity*> owners = m_references->findOwners(&prefab);

    const KV_LoadScope scope(KV_LoadScope::Prefab);
    KV_EntityTransfer transfer;
    KV_Selection& selection = *m_document.accessSelection();
    if (selection.getCount() > 0) transfer.addRecord(createSelectionUndo());
    selection.clear(); // it may name what goes
    KV_LevelEntity* content = prefab.accessPrefabContent();
    if (!content) { // somebody has deleted it alone
        auto* const created = addRecord(transfer, createCreateEntityUndo());
        created->addEntity(content = prefab.createPrefabContent());
    }
    // From here on the set serves to recognize messages that still point to the old entities; it
    // is compared by address.
    const KV_EntitySet replaced = removeContent(*content, owners, transfer);

    if (!loadMaterialsFromMemoryFile(materials, transfer, true)) materials.throwDataError();
    CString name;
    // The name came with version 4 and the "pre_" names with version 3. A file of version 2 goes
    // from the lightmaps to the entities and the radius, and ends there.
    if (entities.getVersion() >= 4) entities >> name;
    loadLightmapsFromMemoryFile(entities, transfer);
    if (!loadEntitiesFromMemoryFile(entities, transfer, {.parent = content})) return false;
    double radius;
    entities >> radius;
    // NaN is unequal even to itself, so besides being useless it would count as a change of radius
    // at every refresh.
    if (!std::isfinite(radius)) entities.throwDataError();
    if (entities.getVersion() >= 3 && prefab.hasFSM())
        if (R_MemoryFile::Chunk chunk = entities.peekChunk(); chunk.isValid()) {
            KV_PrefabNames names;
            names.load(chunk);
            applyNames(prefab, names, owners, transfer);
        }

    // This has to wait until the entities are loaded and the names applied, since the messages are
    // resolved against both. applyNames() may have deleted some messages already, so the owners
    // are asked again.
    for (KV_LevelEntity* owner : owners)
        if (KV_namesAny(owner, replaced)) KV_renewMessages(owner, replaced);
    // The index does not know the machines that were just loaded, but the inner prefabs refreshed
    // next may have them among their owners.
    m_references->addBelow(content);

    source.isNewer = KV_countNewerRecords() > newer;
    // The flag is not touched until a newer file turns up, and then it silences the warning for
    // the other instances.
    if (source.isNewer && !std::exchange(m_hasWarned, true))
        KV_OutputWindowController::instance().warning(
            "A newer editor has saved " + platform::shownName(path) +
            ". What that one has added to it is missing in the level.");
    // Source, radius and name follow one pattern: a record is added only for a real change, and it
    // takes the old value before the new one is set.
    if (source != prefab.getSource()) {
        auto* const undo = addRecord(transfer, R_new<KV_PrefabSourceUndo>());
        undo->entity = &prefab;
        undo->properties = prefab.getSource();
        prefab.setSource(source);
    }
    if (radius != prefab.getRadius()) {
        auto* const undo = addRecord(transfer, R_new<KV_PrefabPropertiesUndo>());
        undo->entity = &prefab;
        undo->properties.radius = prefab.getRadius();
        prefab.setRadius(radius);
    }
    if (takeName && !name.IsEmpty() && name != prefab.getName()) {
        auto* const undo = addRecord(transfer, R_new<KV_ChangeEntityNameUndo>());
        undo->entity = &prefab;
        undo->properties.name = prefab.getName();
        prefab.setName(name, true);
    }
    if (content->isVisible() != prefab.isVisible())
        addRecord(transfer, createHideUndo(content->isVisible()))->addEntity(content);
    // The loaded entities follow the instance, so that a hidden prefab does not show its new
    // content.
    content->visitTree([&](KV_LevelEntity* entity) { entity->setVisible(prefab.isVisible()); });
    // Nothing is committed when an exception or a failed load leaves the method earlier.
    transfer.commit(nullptr);
    return true;
}

// The machines that are about to change are kept as well, each once for all instances: one that speaks to
// hundreds of them would be copied as often.
KV_EntitySet KV_PrefabRefresh::removeContent(KV_LevelEntity& content,
                                             const std::vector<KV_LevelEntity*>& owners,
                                             KV_EntityTransfer& transfer) {
    std::vector<KV_LevelEntity*> entities;
    // The entities are listed before the first is taken, as the iterator walks the same tree that
    // they are taken from.
    for (KV_PreIterator i = content.createIterator(); !i.end(); ++i) entities.push_back(*i);
    auto* const removed = addRecord(transfer, R_new<KV_DeleteEntitySelectionUndo>(false));
    for (KV_LevelEntity* entity : entities) removed->take(entity);
    const KV_EntitySet replaced(entities.begin(), entities.end());
    KV_FSMEditUndo* machines = nullptr;
    for (const KV_LevelEntity* owner : owners) {
        if (m_keptMachines.count(owner) || !KV_namesAny(owner, replaced)) continue;
        m_keptMachines.insert(owner);
        // The record is created with the first machine that needs it, so a prefab that no message
        // names adds none.
        if (!machines) machines = addRecord(transfer, KV_FSMEditUndo::create());
        machines->saveCopy(owner->getFSM());
    }
    return replaced;
}

// What an instance itself does at an event goes with that event, and nobody else knows it.
static void reportLostAnswers(const E_FSM& before, const E_FSM& after) {
    for (const auto& [name, handler] : before.getHandlers()) {
        const auto report = [&, &event = name](const E_FSM::Message& message) {
            reportDeletedMessage(before, event, message);
        };
        const E_FSM::MessageHandler* const left = after.getMessageHandler(name);
        if (!left) {
            handler.forEachMessage(report);
            continue;
        }
        // The event is still there, but some of its states may not be: with lists for idle and
        // pre_open before and just idle after, the messages under pre_open are reported.
        for (const auto& [state, messages] : handler.sendOnState)
            if (!left->sendOnState.count(state)) std::ranges::for_each(messages, report);
    }
}

void KV_PrefabRefresh::applyNames(KV_LevelEntityPrefab& prefab, const KV_PrefabNames& names,
                                  const std::vector<KV_LevelEntity*>& owners, KV_EntityTransfer& transfer) {
    E_FSM& fsm = *prefab.accessFSM();
    const KV_PrefabNames own(fsm);
    if (own == names) return;
    auto* const machines = addRecord(transfer, KV_FSMEditUndo::create());
    // The instance's own machine is saved before the first change; clean() adds the others to the
    // same record.
    machines->saveCopy(&fsm);
    // With pre_a and pre_b here and pre_b and pre_c in the file, pre_c is missing and pre_a is
    // stale. pre_b is left alone and keeps what the instance does with it.
    const KV_PrefabNames missing = names.without(own), stale = own.without(names);
    for (const E_FSM::Name& name : missing.events) fsm.addCustomEvent(name);
    for (const E_FSM::Name& name : missing.states) fsm.addState(name);
    // The file brings just the names of timers, so a new one starts with the values given here.
    for (const E_FSM::Name& name : missing.timers) fsm.addTimer(name, false, 3.0f);

    const auto clean = [&](KV_MessageTest refers) {
        KV_ReferringMessages messages(std::move(refers));
        for (KV_LevelEntity* owner : owners) messages.collect(owner);
        // The owners stand outside the content, so the machines within need a walk of their own.
        for (KV_PreIterator i = prefab.createIterator(); !i.end(); ++i) messages.collect(*i);
        messages.saveFSMCopies(*machines);
        messages.deleteMessages();
    };
    if (!stale.events.empty()) clean(FSMPred_EntityCustomEventReferenced(&prefab, stale.events));
    if (!stale.states.empty()) clean(FSMPred_EntityStateReferenced(&prefab, stale.states));
    if (!stale.timers.empty()) clean(FSMPred_EntityTimerReferenced(&prefab, stale.timers));
    // The copy is made after clean(), so that the comparison shows what the deletions below take
    // along and not what clean() has removed already.
    const E_FSM before = fsm;
    for (const E_FSM::Name& name : stale.events) fsm.deleteCustomEvent(name);
    for (const E_FSM::Name& name : stale.states) fsm.deleteState(name);
    // This follows the deletions, as the default state may have been among the stale ones.
    fsm.ensureDefaultState();
    for (const E_FSM::Name& name : stale.timers) fsm.deleteTimer(name);
    reportLostAnswers(before, fsm);
}
