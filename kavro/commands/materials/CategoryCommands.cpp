/*
 * Commands that add, remove and merge material categories and that move or copy materials between
 * them. canExecute() must have agreed before execute() runs, because execute() uses the open
 * material controller without testing it again. Those that need a target ask for it first and
 * return KV_NOT_EXECUTED, with nothing changed, when there is none. Removing and moving are done
 * by the undo objects themselves, while adding and copying change the category directly and record
 * what was added. Merging and moving also put their changes between begin() and end() of a
 * KV_MaterialStep.
 */
#include "kavro/commands/materials/CategoryCommands.h"

#include "kavro/commands/materials/ChosenMaterials.h"
#include "kavro/edits/MaterialStep.h"
#include "kavro/edits/MaterialUndo.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/TextDialogs.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/document/SharedDB.h"

namespace {

// Needs an active document, which is not tested here.
KV_MaterialWrapper& allMaterials() { return *MFC_KavroDoc::getActive()->accessMaterials(); }

// Empty when the user gives up.
CString askForCategory(const char* caption, const char* prompt, const std::vector<CString>& choices) {
    MFC_TextSelDlg dialog(caption, prompt);
    // The first choice is selected in advance. Without choices there is none to select, and
    // front() must not be called.
    dialog.setChoices(choices, choices.empty() ? nullptr : choices.front().GetString());
    // OK without a selection opens the dialog again, so an empty result can only mean that the
    // user gave up.
    while (dialog.DoModal() == IDOK)
        if (!dialog.getSelection().IsEmpty()) return dialog.getSelection();
    return "";
}

// Null when the user gives up, or means the current one.
KV_MaterialsCategory* askForOtherCategory(const char* prompt) {
    // The current category is not offered, since moving or copying into itself makes no sense. The
    // comparison at the end also covers a name that leads to it all the same.
    const KV_MaterialsCategory* const current = KV_openMaterials()->getCurrentCategory();
    std::vector<CString> others;
    for (const KV_MaterialsCategory& category : allMaterials().categories())
        if (&category != current) others.push_back(category.name());
    const CString name = askForCategory("Select Category", prompt, others);
    KV_MaterialsCategory* const chosen = name.IsEmpty() ? nullptr : allMaterials().find(name);
    return chosen == current ? nullptr : chosen;
}

} // namespace

// -------------------------------------------------------------------------------------------- add and remove

bool KV_AddMaterialCategoryCommand::canExecute() { return KV_openMaterials() != nullptr; }

KV_CommandResult KV_AddMaterialCategoryCommand::execute(KV_CommandParams*) {
    // A category tells the game what its materials are made of.
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    // Without the application object there is no database either, and both cases end in the same
    // message.
    const KV_SharedDB* const database = app ? app->loadSharedDatabase() : nullptr;
    if (!database) {
        AfxMessageBox("Error with shared database!");
        return KV_NOT_EXECUTED;
    }
    // Offers the surface materials that have no category yet. The chosen name is tested again
    // below, so a category is never added twice.
    std::vector<CString> names;
    for (const X_SharedDBSurfaceMaterial& surface : *database->getSurfaceMaterialContainer())
        if (!allMaterials().listExists(surface.getName().c_str())) names.push_back(surface.getName().c_str());
    const CString name = askForCategory("New Category", "Select category", names);
    if (name.IsEmpty() || allMaterials().listExists(name)) return KV_NOT_EXECUTED;

    KV_openMaterials()->addCategory(name);
    // The category exists by now. The undo object gets its name and not a pointer to it.
    auto* const undo = KV_AddMaterialCategoryUndo::create();
    undo->command = this;
    undo->category = name;
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    return KV_DOCUMENT_CHANGED;
}

bool KV_RemoveCategoryCommand::canExecute() {
    KV_MaterialController* const controller = KV_openMaterials();
    if (!controller) return false;
    const KV_MaterialsCategory* const current = controller->getCurrentCategory();
    // Only an empty category may go, and the default one stays even when it is empty.
    return !current->hasMaterials() && current != controller->getDefaultCategory();
}

KV_CommandResult KV_RemoveCategoryCommand::execute(KV_CommandParams*) {
    KV_MaterialController& controller = *KV_openMaterials();
    auto* const undo = KV_RemoveCategoryUndo::create();
    undo->command = this;
    // This call does the removal, it does not just record it.
    undo->remove(controller.getCurrentCategory());
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
    // The current category has just been removed, so the controller is moved to the first that is
    // left. There is one, because the default category cannot be removed.
    controller.setCurrentCategory(&allMaterials().categories().front());
    return KV_DOCUMENT_CHANGED;
}

// ------------------------------------------------------------------------------------------------------ move

bool KV_MergeCategoryIntoCommand::canExecute() {
    KV_MaterialController* const controller = KV_openMaterials();
    // A merge ends with the removal of the current category, which rules out the default one. With
    // a single category there would be no target.
    return controller && controller->getCurrentCategory() != controller->getDefaultCategory() &&
           allMaterials().categories().count() > 1;
}

KV_CommandResult KV_MergeCategoryIntoCommand::execute(KV_CommandParams*) {
    KV_MaterialController& controller = *KV_openMaterials();
    KV_MaterialsCategory* const target = askForOtherCategory("Select category to merge");
    if (!target) return KV_NOT_EXECUTED;
    const CString targetName = target->name(), sourceName = controller.getCurrentCategory()->name();
    const KV_MaterialList& known = controller.getCurrentCategory()->accessList();
    KV_MaterialStep step;
    // Nothing is on the undo stack yet, so the command can still be left here without a trace.
    if (!step.begin({known.begin(), known.end()}, this)) return KV_NOT_EXECUTED;
    // Prefabs that were read anew may have brought others into the category.
    const KV_MaterialList materials = allMaterials().find(sourceName)->accessList();

    KV_UndoStack& stack = *MFC_KavroDoc::getActive()->getUndoStack();
    auto* const moved = KV_MoveMaterialUndo::create();
    stack.push(moved);
    // Goes over a copy of the list, because each move takes a material out of the source category.
    for (KV_Material* material : materials) moved->move(material, target);
    // The removal comes after the moves, when the category is empty. Undo runs the other way
    // round: the category is back before its materials return to it.
    auto* const removed = KV_RemoveCategoryUndo::create();
    stack.push(removed);
    removed->remove(allMaterials().find(sourceName));
    controller.setCurrentCategory(target);
    step.end();
    MFC_KavroDoc::getActive()->accessSelection()->clear();
    return KV_DOCUMENT_CHANGED;
}

bool KV_MoveToAnotherCategoryCommand::canExecute() {
    return KV_hasChosenMaterials() && allMaterials().categories().count() > 1;
}

KV_CommandResult KV_MoveToAnotherCategoryCommand::execute(KV_CommandParams*) {
    KV_MaterialController& controller = *KV_openMaterials();
    KV_MaterialsCategory* const target = askForOtherCategory("Select category to move material(s)");
    if (!target) return KV_NOT_EXECUTED;
    const std::vector<KV_Material*> materials = KV_chosenMaterials();
    KV_MaterialStep step;
    if (!step.begin({materials.begin(), materials.end()}, this)) return KV_NOT_EXECUTED;

    // Read before the loop, because a moved material has the target as its parent. front() relies
    // on canExecute(), which asks for at least one chosen material.
    KV_MaterialsCategory* const source = materials.front()->getParent();
    const KV_Material* const unmovable = controller.getDefaultMaterial();
    KV_MoveMaterialUndo* undo = nullptr;
    for (KV_Material* material : materials) {
        // The default material is skipped with a message, and the others still move.
        if (material == unmovable) {
            AfxMessageBox("Cannot move default material ", MB_OK | MB_ICONEXCLAMATION);
            continue;
        }
        // Made for the first material that really moves. If just the default one was chosen, no
        // empty step lands on the undo stack.
        if (!undo) MFC_KavroDoc::getActive()->getUndoStack()->push(undo = KV_MoveMaterialUndo::create());
        undo->move(material, target);
    }
    // Stays with the category that the materials came from, whereas merging and copying switch to
    // the target.
    controller.setCurrentCategory(source);
    step.end();
    MFC_KavroDoc::getActive()->accessSelection()->clear();
    return KV_DOCUMENT_CHANGED;
}

// ------------------------------------------------------------------------------------------------------ copy

bool KV_InsertCopyToAnotherCategoryCommand::canExecute() {
    return KV_hasChosenMaterials() && allMaterials().categories().count() > 1;
}

KV_CommandResult KV_InsertCopyToAnotherCategoryCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_MaterialsCategory* const target = askForOtherCategory("Select category to copy materials");
    if (!target) return KV_NOT_EXECUTED;
    KV_AddMaterialUndo* undo = nullptr;
    for (const KV_Material* material : KV_chosenMaterials()) {
        // A name that the target already has is left out without a message: with A and B chosen
        // and B in the target, just A is copied.
        if (target->get(material->name())) continue;
        // Made for the first copy, so there is no empty undo step when the target has all the
        // names already. The existing materials stay as they are, and no KV_MaterialStep is used
        // here.
        if (!undo) {
            undo = createAddMaterialUndo();
            undo->command = this;
            undo->category = target->name();
            document.getUndoStack()->push(undo);
        }
        KV_Material* const copy = target->add(document.getPreferences()->getDefaultUVScale());
        // The undo object has to know each copy, since the category also holds materials that were
        // there before.
        undo->materials.push_back(copy);
        copy->copyProperties(material);
    }
    KV_openMaterials()->setCurrentCategory(target);
    return KV_DOCUMENT_CHANGED;
}
