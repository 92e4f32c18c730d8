/*
 * Deletes, copies and pastes materials. Delete and Cut share deleteChosen, which asks about
 * materials in use, opens one undo step, repaints with the default material where needed and
 * removes what is no longer used. Copy writes to the clipboard first and goes on to delete if its
 * caller is a cut. Paste reads into the current category and records the new materials for undo.
 */
#include "kavro/commands/materials/DeleteMaterialCommand.h"

#include "kavro/commands/materials/ChosenMaterials.h"
#include "kavro/commands/materials/ReplaceMaterials.h"
#include "kavro/commands/transform/ClipboardCommands.h"
#include "kavro/edits/ApplyTextureUndo.h"
#include "kavro/edits/MaterialClipboard.h"
#include "kavro/edits/MaterialStep.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/KavroLevel.h"

// ---------------------------------------------------------------------------------------------------- delete

namespace {

// The two lists are kept apart because the used materials must be repainted before they can be
// removed.
struct Doomed {
    std::vector<KV_Material*> unused, used;
};

// Sorts the choice by use count and leaves out what has to stay. If the default material, an
// unused one and a used one answered with No are chosen, unused gets one entry and used none.
Doomed askWhichToDelete() {
    Doomed doomed;
    const KV_Material* const standard = KV_openMaterials()->getDefaultMaterial();
    for (KV_Material* material : KV_chosenMaterials())
        if (material == standard)
            AfxMessageBox("Cannot delete default material ", MB_OK | MB_ICONEXCLAMATION);
        else if (material->getUseCount() == 0)
            doomed.unused.push_back(material);
        else if (AfxMessageBox("Material " + material->name() + " is in use, delete anyway?", MB_YESNO) ==
                 IDYES)
            doomed.used.push_back(material);
    return doomed;
}

KV_CommandResult deleteChosen(KV_Command* label) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_MaterialController& controller = *KV_openMaterials();
    // Called for its effect, not its result, and before the questions, which already look up the
    // default material.
    controller.getDefaultCategory(); // a level may come without the material that takes over
    const Doomed doomed = askWhichToDelete();
    // Returns before the undo scope opens, so refusing every deletion adds no step.
    if (doomed.unused.empty() && doomed.used.empty()) return KV_DONE;
    KV_UndoStack& stack = *document.getUndoStack();
    KV_UndoScope step(&stack, label);
    // Undo gives the surfaces their materials back before these return, which must not be gone by then.
    auto* const deleted = KV_DeleteMaterialUndo::create();
    stack.push(deleted);
    for (KV_Material* material : doomed.unused) deleted->remove(material);
    if (!doomed.used.empty()) {
        auto* const repainted = R_new<KV_ApplyTextureUndo>(false);
        stack.push(repainted);
        const std::set<KV_Material*> replaced(doomed.used.begin(), doomed.used.end());
        document.accessLevel()->visitTree(
            ReplaceMaterialsFunctor(replaced, controller.getDefaultMaterial(), *repainted, false));
        // Use counts are read again after the repainting. A material with 5 uses, 2 of them out of
        // the visitor's reach, ends at 2 and is kept with a message; one that ends at 0 is
        // removed.
        for (KV_Material* material : doomed.used)
            if (material->getUseCount() < 1)
                deleted->remove(material);
            else
                AfxMessageBox("Cannot remove " + material->name() +
                              " ; material is used by a non-editable prefab");
        // With no unused materials and no surface repainted, the used ones have all kept their
        // uses, so none was removed and both records are empty.
        if (doomed.unused.empty() && repainted->getCount() == 0) {
            step.cancel(); // there is nothing to take back
            return KV_DONE;
        }
    }
    controller.setCurrentCategory(controller.getCurrentCategory());
    return KV_DOCUMENT_CHANGED;
}

} // namespace

bool KV_DeleteMaterialCommand::canExecute() { return KV_hasChosenMaterials(); }

KV_CommandResult KV_DeleteMaterialCommand::execute(KV_CommandParams*) { return deleteChosen(this); }

// -------------------------------------------------------------------------------------------- copy and paste

bool KV_CopyMaterialsCommand::canExecute() { return KV_hasChosenMaterials(); }

KV_CommandResult KV_CopyMaterialsCommand::execute(KV_CommandParams* params) {
    // A failed write ends the command here, so that a cut does not delete materials that never
    // reached the clipboard.
    if (!writeMaterialsToClipboard(KV_chosenMaterials())) return KV_NOT_EXECUTED;
    // Stays null without params or with another kind of caller, which makes this a plain copy. For
    // a cut, the caller is passed on as the label of the undo step, since this command gives
    // itself no name.
    auto* const caller = params ? dynamic_cast<KV_CutCopyPasteCommand*>(params->caller) : nullptr;
    return caller && caller->isCut() ? deleteChosen(caller) : KV_DONE;
}

bool KV_PasteMaterialsCommand::canExecute() {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    return frame && KV_openMaterials() && IsClipboardFormatAvailable(frame->getMaterialClipboardFormat());
}

KV_CommandResult KV_PasteMaterialsCommand::execute(KV_CommandParams*) {
    KV_MaterialController& controller = *KV_openMaterials();
    KV_MaterialsCategory* const category = controller.getCurrentCategory();
    KV_AddMaterialUndo* const undo = createAddMaterialUndo();
    undo->command = this;
    undo->category = category->name();
    bool isRead;
    try {
        // Fills the record while reading. If an exception cuts this short, undoing the record
        // takes back the materials listed so far before the exception goes on.
        isRead = readMaterialsFromClipboard(*category, undo->materials);
    } catch (...) {
        undo->undo();
        throw;
    }
    // Without new materials there is nothing to record, and the result of the read decides whether
    // the document counts as changed. If some did arrive, they are recorded even when the read
    // returned false.
    if (undo->materials.empty()) {
        undo->destroy();
        return isRead ? KV_DOCUMENT_CHANGED : KV_NOT_EXECUTED;
    }
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    controller.setCurrentCategory(category);
    return KV_DOCUMENT_CHANGED;
}
