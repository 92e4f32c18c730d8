/*
 * Cut, copy and paste. KV_CutCopyPasteCommand is what the menus call: it picks the command that
 * fits the active view and mode, and passes itself on as the caller. The entity commands below
 * write the selection to the clipboard as a memory file and read it back. A cut is a copy that
 * recognizes its caller and deletes afterwards. A paste gathers its changes in a KV_EntityTransfer
 * and makes them one step with commit().
 */
#include "kavro/commands/transform/ClipboardCommands.h"

#include "bedrock/MemoryFile.h"
#include "kavro/commands/selection/DeleteCommand.h"
#include "kavro/edits/EntityCopy.h"
#include "kavro/edits/EntityTransfer.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SelectionUndo.h"
#include "platform/windows/CmdTarget.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/entities/KavroLevel.h"

#include <algorithm>

// --- what the menus show

static constexpr const char *names[] = {"Cut", "Copy", "Paste"},
                            *help[] = {"Copy what is selected, and delete it here", "Copy what is selected",
                                       "Insert what was copied"};

// The kind is used as an index into both tables, so it must be 0 to 2 in their order: cut, copy,
// paste.
KV_CutCopyPasteCommand::KV_CutCopyPasteCommand(int kind)
    : KV_Command(names[kind], help[kind]), m_kind(kind) {}

// Returns 0 when nothing fits. The material view is asked first, so it wins over any mode. Cut
// shares its target with Copy: in the object mode both lead to KV_CopyEntitiesCommand. The build
// mode only pastes, and the texture mode does not cut.
unsigned KV_CutCopyPasteCommand::findTarget() const {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    const KV_KavroView* const view = frame ? frame->getActiveView() : nullptr;
    const KV_ModeMgr& modes = KV_ModeMgr::instance();
    const char* target = nullptr;
    if (view && view->getViewKind() == KV_MATERIAL_VIEW)
        target = m_kind == Paste ? "KV_PasteMaterialsCommand" : "KV_CopyMaterialsCommand";
    else if (modes.isCurrentObjectMode())
        target = m_kind == Paste ? "KV_PasteEntitiesCommand" : "KV_CopyEntitiesCommand";
    else if (modes.isCurrentBuildMode() && m_kind == Paste)
        target = "KV_PasteEntitiesCommand";
    else if (modes.isCurrentTextureMode() && m_kind != Cut)
        target = m_kind == Paste ? "KV_PasteLightmapCommand" : "KV_CopyLightmapCommand";
    return target ? KV_CommandsMgr::instance().findIdByName(target) : 0;
}

const char* KV_CutCopyPasteCommand::getRefusal() const {
    KV_ModeMgr& modes = KV_ModeMgr::instance();
    // If there is a target, its own reason counts, even when that is empty; the hint about the
    // object mode is for Cut and Copy without one.
    if (const unsigned target = findTarget()) return modes.findCommand(target)->getRefusal();
    const bool isElsewhere = m_kind != Paste && MFC_KavroDoc::getActive() && !modes.isSubModeActive();
    return isElsewhere ? "Things are copied in the object mode (F5)." : "";
}

bool KV_CutCopyPasteCommand::canExecute() {
    const unsigned target = findTarget();
    KV_Command* const command = target ? KV_ModeMgr::instance().findCommand(target) : nullptr;
    return command && command->canExecute();
}

KV_CommandResult KV_CutCopyPasteCommand::execute(KV_CommandParams* params) {
    // Lets the target tell Cut from Copy, so params must not be null. A target must exist, too,
    // which canExecute() makes sure of.
    params->caller = this;
    return KV_ModeMgr::instance().findCommand(findTarget())->execute(params);
}

// --- copying

static bool isCopied(const KV_LevelEntity* entity) {
    // A virtual node is written only along with its parent: a portal selected without its room
    // does not count, so it alone does not enable Copy. An entity without a parent is left out.
    return entity->getParent() &&
           (!KV_isVirtualNode(entity->getEntityId()) || entity->getParent()->selected());
}

bool KV_CopyEntitiesCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && std::ranges::any_of(document->accessSelection()->getEntities(), isCopied);
}

// Who does not hear it gets with the next "Paste" what was copied before.
const char* KV_CopyEntitiesCommand::getRefusal() const {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const auto belongsToMesh = [](const KV_LevelEntity* e) { return KV_isVirtualNode(e->getEntityId()); };
    return document && std::ranges::any_of(document->accessSelection()->getEntities(), belongsToMesh)
               ? "A portal, a light or a polygroup is copied with its mesh."
               : "";
}

// Only what was copied goes: portals, lights and groups of a mesh that stays remain, and stay selected.
static KV_CommandResult deleteCopied(MFC_KavroDoc& document, KV_Command* command) {
    KV_Selection& selection = *document.accessSelection();
    // Works on a copy, so that the real selection still tells below which parents were selected.
    KV_Selection copied = selection;
    copied.remove(document.accessLevel());
    std::vector<KV_LevelEntity*> staying;
    // Collects, for example, the portal that is selected while its room is not: it was not copied,
    // so a cut must not lose it.
    for (KV_LevelEntity* entity : selection.getEntities())
        if (KV_isVirtualNode(entity->getEntityId()) && !selection.isInSelection(entity->getParent()))
            staying.push_back(entity);
    for (KV_LevelEntity* entity : staying) copied.remove(entity);
    const KV_CommandResult result = deleteWithUndo(copied, command);
    // Runs after the deletion, as that empties the selection.
    for (KV_LevelEntity* entity : staying) // but those of an exit that led to a deleted room
        if (entity->isParent(document.getLevel())) selection.add(entity);
    return result;
}

KV_CommandResult KV_CopyEntitiesCommand::execute(KV_CommandParams* params) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    const auto write = [&](R_MemoryFile& file) {
        return copyEntitiesToMemoryFile(file, *document.getDocument(), *document.accessSelection());
    };
    {
        // The block ends the wait cursor before a cut goes on to its deletion, which may ask the
        // user something.
        const CWaitCursor wait;
        // A failed write returns here, before the deletion, so a cut does not remove what did not
        // reach the clipboard.
        if (!frame || !frame->writeToClipboard(frame->getEntityClipboardFormat(), 0, write))
            return KV_NOT_EXECUTED;
    }
    // The cast gives null when there is no caller or it is another command; then this is a plain
    // copy.
    auto* const caller = dynamic_cast<KV_CutCopyPasteCommand*>(params->caller);
    return caller && caller->isCut() ? deleteCopied(document, caller) : KV_DONE;
}

// --- pasting

bool KV_PasteEntitiesCommand::canExecute() {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    // Looks only at the format, not at the content: a paste can be offered and still fail in
    // execute().
    return frame && MFC_KavroDoc::getActive() &&
           IsClipboardFormatAvailable(frame->getEntityClipboardFormat());
}

KV_CommandResult KV_PasteEntitiesCommand::execute(KV_CommandParams*) {
    MFC_MainFrame& frame = *MFC_MainFrame::getInstance();
    const CWaitCursor wait;
    unsigned value;
    bool sameProcess;
    const std::shared_ptr<R_MemoryFile> copied =
        frame.readFromClipboard(frame.getEntityClipboardFormat(), value, sameProcess);
    if (!copied) return KV_NOT_EXECUTED;
    R_MemoryFile& file = *copied;

    // Stays in force until the function returns, and so covers all the loading below.
    const KV_LoadScope scope(KV_LoadScope::PartOfLevel);
    KV_EntityTransfer transfer;
    KV_InsertOptions options;
    options.readCentre = true;
    // In the build mode the pasted entities go to the grid cursor.
    options.placeAtGridCursor = KV_ModeMgr::instance().isCurrentBuildMode();
    // Materials, lightmaps and entities are read from the same file into the same transfer, with
    // the entities last. If the materials or the entities fail, the function returns before
    // commit().
    if (!loadMaterialsFromMemoryFile(file, transfer, false)) {
        KV_OutputWindowController::instance().error("Couldn't paste: a material cannot be read.");
        return KV_NOT_EXECUTED;
    }
    loadLightmapsFromMemoryFile(file, transfer);
    // Must be made before selectOnly() changes the selection, so that undo returns to the one from
    // before the paste.
    transfer.addRecord(createSelectionUndo());
    const std::optional<KV_Selection> pasted = loadEntitiesFromMemoryFile(file, transfer, options);
    if (!pasted) {
        KV_OutputWindowController::instance().error("Couldn't paste: an entity cannot be made.");
        return KV_NOT_EXECUTED;
    }
    selectOnly(*pasted);
    transfer.commit(this);
    // Who sees nothing pastes again, and the game shows all of it.
    const auto isShown = [](const KV_LevelEntity* entity) {
        return entity->isVisible() && !KV_isVirtualNode(entity->getEntityId());
    };
    // A single visible entity is enough to keep this quiet. Virtual nodes don't count, and
    // none_of() is also true for an empty list.
    if (std::ranges::none_of(pasted->getEntities(), isShown))
        KV_OutputWindowController::instance().warning(
            "What was pasted is hidden, as it was when it was copied. Shift+H shows it.");
    return KV_DOCUMENT_CHANGED;
}
