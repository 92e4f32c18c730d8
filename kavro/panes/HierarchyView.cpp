/*
 * Builds the pane around the entity tree and lays it out. OnCreate connects the tree to its
 * controller, gives it the image lists and makes three switches, which OnSize places in a strip
 * below it. Other code reaches the pane through getInstance and can have an entity scrolled into
 * view.
 */
#include "kavro/panes/HierarchyView.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "platform/windows/MessageMap.h"
#include "platform/windows/ToolTip.h"

#include <algorithm>

enum : UINT { treeId = 103, sortId, autoSelectId, trackId };

BEGIN_MESSAGE_MAP(MFC_HierarchyView, CSizingControlBarCF)
ON_WM_CREATE()
ON_WM_SIZE()
ON_BN_CLICKED(sortId, &MFC_HierarchyView::OnSort)
ON_BN_CLICKED(autoSelectId, &MFC_HierarchyView::OnAutoSelect)
END_MESSAGE_MAP()

MFC_HierarchyView* MFC_HierarchyView::getInstance() {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    // Null without a main frame, and also when its pane is of another type.
    return frame ? dynamic_cast<MFC_HierarchyView*>(frame->getHierarchyPane()) : nullptr;
}

int MFC_HierarchyView::OnCreate(CREATESTRUCT* create) {
    if (CSizingControlBarCF::OnCreate(create) == -1) return -1;
    // The controller comes first because the tree's handlers, its painting among them, use it once
    // the window exists.
    m_tree.setController(&m_controller);
    if (!m_tree.Create(WS_CHILD | WS_VISIBLE | WS_TABSTOP | TVS_HASBUTTONS | TVS_HASLINES | TVS_EDITLABELS,
                       {}, this, treeId))
        return -1;
    KV_drawEntityPictures(m_pictures, m_marks);
    m_tree.SetImageList(&m_pictures, TVSIL_NORMAL);
    m_tree.SetImageList(&m_marks, TVSIL_STATE);
    const struct {
        CButton& button;
        const char* text;
        UINT id;
        const char* tip;
    } switches[] = {{m_sortSwitch, "S", sortId, "Sort by name"},
                    {m_autoSelectSwitch, "A", autoSelectId,
                     "Select things alone, without what is below them in the tree"},
                    {m_trackSwitch, "AS", trackId, "Find in the tree what is selected in the view"}};
    for (const auto& [button, text, id, tip] : switches) {
        if (!button.Create(text, WS_CHILD | WS_VISIBLE | BS_AUTOCHECKBOX | BS_PUSHLIKE, {}, this, id))
            return -1;
        SetToolTip(button, tip);
    }
    return 0;
}

void MFC_HierarchyView::OnSize(UINT type, int width, int height) {
    CSizingControlBarCF::OnSize(type, width, height);
    constexpr int strip = 26, buttonWidth = 28, buttonHeight = 23;
    // A size can arrive before the tree has a window.
    if (!m_tree.GetSafeHwnd()) return;
    // At a height of 100 the tree gets 74 and the buttons start at 76.
    const int bottom = std::max(height - strip, 0);
    m_tree.MoveWindow(0, 0, width, bottom);
    int left = 0;
    for (CButton* button : {&m_sortSwitch, &m_autoSelectSwitch, &m_trackSwitch}) {
        button->MoveWindow(left, bottom + 2, buttonWidth, buttonHeight);
        // Neighbours share one pixel, so their borders merge: they start at 0, 27 and 54.
        left += buttonWidth - 1;
    }
}

void MFC_HierarchyView::setAutoSelectState(bool select) {
    m_autoSelectChildren = select;
    // The switch means selecting things alone, hence the reversed state.
    m_autoSelectSwitch.SetCheck(!select);
    if (MFC_KavroDoc* const document = m_controller.getDocument()) document->setAutoSelectChildren(select);
}

void MFC_HierarchyView::revealEntity(const KV_LevelEntity* entity) {
    m_tree.EnsureVisible(m_tree.findItem(entity));
}
