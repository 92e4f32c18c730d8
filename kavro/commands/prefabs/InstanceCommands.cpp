/*
 * Runs the commands that work on prefab instances already in the level. They start from the
 * selection or the active entity, widen it by type where the mode asks for it, and then change,
 * read again, dissolve or select what they found. Changing and refreshing both end in the
 * updater's refreshPrefabs(), which gets a callback that prepares one instance. Removing builds
 * its own undo step instead. The execute() methods use the active document and the first prefab
 * without a test, so canExecute() must have said yes just before.
 */
#include "kavro/commands/prefabs/InstanceCommands.h"

#include "kavro/commands/prefabs/PrefabManagerDlg.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/PrefabReferences.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <utility>

namespace {

using Prefabs = std::vector<KV_LevelEntityPrefab*>;
using Types = std::set<R_StringI>;

// In the order of the selection; entities of other kinds are left out, so the result can be
// shorter than the selection or empty.
Prefabs selectedPrefabs() {
    Prefabs prefabs;
    for (KV_LevelEntity* entity : MFC_KavroDoc::getActive()->accessSelection()->getEntities())
        if (auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(entity)) prefabs.push_back(prefab);
    return prefabs;
}

// Also false without a document, which is what lets the commands that ask here use the document
// freely in execute().
bool isPrefabSelected() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document &&
           std::ranges::any_of(document->accessSelection()->getEntities(), [](const KV_LevelEntity* entity) {
               return entity->getEntityId() == KV_TYPE_PREFAB;
           });
}

Types typesOf(const Prefabs& prefabs) {
    Types types;
    for (const KV_LevelEntityPrefab* prefab : prefabs) types.insert(prefab->getPrefabType());
    return types;
}

// A null pointer and an empty set are opposites here: null takes each prefab in the level, an
// empty set takes none.
Prefabs collectPrefabs(const Types* types) { // null for all
    Prefabs prefabs;
    for (KV_PreIterator i = MFC_KavroDoc::getActive()->accessLevel()->createIterator(); !i.end(); ++i)
        if (auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(*i);
            prefab && (!types || types->count(prefab->getPrefabType())))
            prefabs.push_back(prefab);
    return prefabs;
}

} // namespace

// --- another file

bool KV_PrefabTypeCommand::canExecute() { return isPrefabSelected(); }

KV_CommandResult KV_PrefabTypeCommand::execute(KV_CommandParams*) {
    const Prefabs selected = selectedPrefabs();
    // Taken before the dialog opens, because afterwards the pointers in `selected` may be stale.
    // From there on the code uses just these types and the references.
    const Types types = typesOf(selected);
    // The dialog can delete instances.
    const std::vector<KV_Reference<KV_LevelEntity>> references(selected.begin(), selected.end());
    // The dialog can preselect one path. With several types selected this is the type of the first
    // selected instance, or the first in the order of the set when whole types are changed.
    const std::string shown = (m_selectedOnly ? selected.front()->getPrefabType() : *types.begin()).c_str();
    MFC_PrefabManagerDlg dialog(false, &shown);
    if (dialog.DoModal() != IDOK || dialog.getSelectedCount() != 1) return KV_NOT_EXECUTED;
    std::string chosen;
    dialog.getSelectedPath(0, chosen);

    Prefabs prefabs;
    // An instance that went away in the dialog is skipped, whether its reference is now null or it
    // no longer hangs in the level. The cast back is sound because the references were made from
    // prefabs.
    if (m_selectedOnly) {
        for (KV_LevelEntity* prefab : references)
            if (prefab && prefab->isParent(MFC_KavroDoc::getActive()->getLevel()))
                prefabs.push_back(static_cast<KV_LevelEntityPrefab*>(prefab));
    } else {
        // The level is searched after the dialog, so instances deleted there are not found.
        prefabs = collectPrefabs(&types);
    }
    if (prefabs.empty()) return KV_NOT_EXECUTED;
    KV_PrefabUpdater& updater = *MFC_KavroDoc::getActive()->getPrefabState();
    // The type is set in the callback and not in a loop here, so that it happens within the
    // updater's run.
    const auto prepare = [&](KV_LevelEntityPrefab* prefab) {
        prefab->setPrefabType(chosen.c_str());
        return true;
    };
    return updater.refreshPrefabs(prefabs, this, "Prefab changing failed.", prepare);
}

// --- the same file

bool KV_RefreshPrefabCommand::canExecute() {
    return m_mode == All ? MFC_KavroDoc::getActive() != nullptr : isPrefabSelected();
}

KV_CommandResult KV_RefreshPrefabCommand::execute(KV_CommandParams*) {
    // For SelectedTypes the selection is a mere sample. With one instance of a first file and two
    // of a second selected, `types` holds two entries, and the list is replaced by the level's
    // instances of both files.
    Prefabs prefabs = m_mode == All ? collectPrefabs(nullptr) : selectedPrefabs();
    if (m_mode == SelectedTypes) {
        const Types types = typesOf(prefabs);
        prefabs = collectPrefabs(&types);
    }
    if (prefabs.empty()) return KV_NOT_EXECUTED;
    // Asked once for the whole list and before anything is touched, so Cancel leaves the open
    // instances as they are.
    if (std::ranges::any_of(prefabs, &KV_LevelEntityPrefab::isEditable) &&
        AfxMessageBox("Some prefabs are open; close all and refresh?", MB_OKCANCEL) != IDOK)
        return KV_NOT_EXECUTED;
    KV_PrefabUpdater& updater = *MFC_KavroDoc::getActive()->getPrefabState();
    // The file is checked before the instance is closed: if the check fails, the instance is not
    // closed here. The reason goes to the output window, as a message box for each of many
    // instances would hold up the run.
    const auto prepare = [&](KV_LevelEntityPrefab* prefab) {
        CString message;
        if (!updater.checkPrefabFile(prefab, message)) {
            KV_OutputWindowController::instance().error(message);
            return false;
        }
        updater.closePrefab(prefab);
        return true;
    };
    return updater.refreshPrefabs(prefabs, this, "Prefab refreshing failed.", prepare);
}

// --- no file

// The machine of an instance goes with it, and nobody else knows what it said.
static void reportMessages(const E_FSM& fsm) {
    for (const auto& [name, handler] : fsm.getHandlers())
        handler.forEachMessage(
            [&, &event = name](const E_FSM::Message& message) { reportDeletedMessage(fsm, event, message); });
}

bool KV_RemovePrefabsCommand::canExecute() { return isPrefabSelected(); }

// Dissolves each selected prefab: its children and those of its content go to its parent, then the
// prefab itself is deleted, all in one undo step.
KV_CommandResult KV_RemovePrefabsCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_UndoStack& undoStack = *document.getUndoStack();
    const Prefabs prefabs = selectedPrefabs();
    KV_EntitySet removed;
    // The content entity goes along with its prefab, so messages to it must go too. A prefab
    // without content puts a null into the set, which is taken out again below.
    for (KV_LevelEntityPrefab* prefab : prefabs) removed.insert({prefab, prefab->getPrefabContent()});
    removed.erase(nullptr);
    {
        const KV_UndoScope step(&undoStack, this);
        // Saved before the selection is cleared, or undo would bring back an empty one.
        undoStack.pushSelectionUndo();
        document.accessSelection()->clear();
        KV_LevelEntityAddWithUndoFunctor moves;
        // Done while the prefabs still hang in the level. The undo it returns is kept and pushed
        // further down.
        KV_FSMEditUndo* const machines = KV_deleteMessagesTo(removed, document.accessLevel());
        auto* const deleted = R_new<KV_DeleteEntitySelectionUndo>(false);
        // The parent is read anew in each round. If A holds B and both are selected, A's round
        // moves B to A's parent, and B's round then hands its children to that parent and not to
        // the deleted A. The children must be out before take() gets the prefab.
        for (KV_LevelEntityPrefab* prefab : prefabs) {
            if (prefab->hasFSM()) reportMessages(*prefab->getFSM());
            KV_LevelEntity *const parent = prefab->getParent(), *const content =
                                                                    prefab->accessPrefabContent();
            if (content)
                for (KV_LevelEntity* child : content->getChildren()) moves.add(child, parent);
            for (KV_LevelEntity* child : prefab->getChildren())
                if (child != content) moves.add(child, parent);
            moves.flush(); // one prefab may hold another
            deleted->take(prefab);
        }
        // Taken back from last to first, this order brings the prefabs back before their children
        // are moved under them again.
        undoStack.push(moves.detachUndo());
        undoStack.push(machines);
        undoStack.push(deleted);
    }
    return KV_DOCUMENT_CHANGED;
}

// --- selecting

static const KV_LevelEntityPrefab* activePrefab() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // The cast gives null for a null entity as well, so no active entity and one of another kind
    // look the same to the caller.
    return document ? dynamic_cast<const KV_LevelEntityPrefab*>(document->getActiveEntity()) : nullptr;
}

bool KV_SelectPrefabsCommand::canExecute() { return activePrefab() != nullptr; }

KV_CommandResult KV_SelectPrefabsCommand::execute(KV_CommandParams*) {
    // The set keeps its own copy of the type, so clearing the selection can't affect the search.
    const Types types{activePrefab()->getPrefabType()};
    KV_Selection& selection = *MFC_KavroDoc::getActive()->accessSelection();
    selection.clear();
    for (KV_LevelEntityPrefab* prefab : collectPrefabs(&types)) selection.add(prefab);
    return KV_DONE;
}
