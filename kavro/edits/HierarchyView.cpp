/*
 * Finds the hierarchy pane through the main frame and passes requests on, doing nothing while
 * either of them is missing.
 */
#include "kavro/edits/HierarchyView.h"

#include "kavro/framework/MainFrame.h"
#include "platform/windows/SizingControlBar.h"

KV_HierarchyView* getHierarchyView() {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    return frame ? dynamic_cast<KV_HierarchyView*>(frame->getHierarchyPane()) : nullptr;
}

void revealInHierarchy(KV_LevelEntity* entity) {
    if (KV_HierarchyView* const view = getHierarchyView()) view->ensureVisible(entity);
}
