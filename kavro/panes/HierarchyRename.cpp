// Renaming entities in their tree.

#include "kavro/edits/EntityProperties.h"
#include "kavro/framework/EditStep.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/panes/HierarchyController.h"
#include "kavro/panes/HierarchyTree.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/NameValidator.h"
#include "scenedoc/fsm/FSMChangeManager.h"

// A level and the content of a prefab have no names of their own. The parts of a closed prefab have those of
// its file: the next refresh would take new ones back, and what others send to these would go.
bool MFC_HierarchyTree::canEditLabel(HTREEITEM item) const {
    return item && GetParentItem(item) && !KV_HierarchyUtils::isNonEditablePrefabContent(entityOf(item));
}

void MFC_HierarchyTree::beginLabelEdit(HTREEITEM item) {
    if (GetEditControl()) return;
    if (canEditLabel(item))
        EditLabel(item);
    else if (item && KV_HierarchyUtils::getParentPrefab(entityOf(item), false))
        KV_OutputWindowController::instance().warning(
            "This belongs to a closed prefab. Open it to rename its parts.");
}

void MFC_HierarchyTree::OnBeginLabelEdit(NMHDR* header, LRESULT* result) {
    *result = !canEditLabel(reinterpret_cast<NMTVDISPINFO*>(header)->item.hItem);
}

CString MFC_HierarchyTree::rename(KV_LevelEntity& entity, const CString& name) {
    KV_NameValidator& validator = *KV_NameValidator::instance();
    const CString old = entity.getName();
    if (name.IsEmpty() || name == old) return "";
    if (!validator.isValidEntityName(name.GetString()) || !entity.setName(name, false))
        return validator.getLastNameFaultDescription().c_str();
    KV_FSMChangeManager::instance()->updateMessages();

    MFC_KavroDoc& document = *m_controller->getDocument();
    auto* const undo = R_new<KV_ChangeEntityNameUndo>();
    undo->entity = &entity;
    undo->properties.name = old;
    KV_runEdit(&document, false, [&] { document.getUndoStack()->push(undo); });
    sort();
    return "";
}

// The item goes on asking for its text, so the new one is never taken over here.
void MFC_HierarchyTree::OnEndLabelEdit(NMHDR* header, LRESULT* result) {
    *result = FALSE;
    const TVITEM& edited = reinterpret_cast<NMTVDISPINFO*>(header)->item;
    if (!edited.pszText) return;
    KV_LevelEntity* const entity = entityOf(edited.hItem);
    const CString name = edited.pszText, fault = rename(*entity, name);
    if (fault.IsEmpty()) return;
    AfxMessageBox("Not a valid entity name. " + fault);
    PostMessage(EditAgain, reinterpret_cast<WPARAM>(entity)); // when this edit has ended
}

LRESULT MFC_HierarchyTree::OnEditAgain(WPARAM entity, LPARAM) {
    beginLabelEdit(findItem(reinterpret_cast<const KV_LevelEntity*>(entity)));
    return 0;
}
