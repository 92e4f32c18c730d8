/*
 * Opens the tree's own label editor on the item at the caret; execute() counts on canExecute()
 * having found the pane and allowed that item.
 */
#include "kavro/panes/RenameEntityCommand.h"

#include "kavro/panes/HierarchyView.h"

bool KV_RenameEntityCommand::canExecute() {
    MFC_HierarchyView* const pane = MFC_HierarchyView::getInstance();
    return pane && pane->accessTree().canEditLabel(pane->accessTree().GetSelectedItem());
}

KV_CommandResult KV_RenameEntityCommand::execute(KV_CommandParams*) {
    MFC_HierarchyTree& tree = MFC_HierarchyView::getInstance()->accessTree();
    tree.beginLabelEdit(tree.GetSelectedItem());
    return KV_DONE;
}
