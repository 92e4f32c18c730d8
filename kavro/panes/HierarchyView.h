#pragma once

#include "kavro/framework/KavroView.h"
#include "kavro/panes/HierarchyController.h"
#include "kavro/panes/HierarchyTree.h"
#include "platform/windows/Button.h"
#include "platform/windows/ImageList.h"
#include "platform/windows/SizingControlBar.h"

// The pane with the entity tree, and with three switches below it: "S" sorts by name, "A" selects without
// children, "AS" shows in the tree what is selected in the scene view.
class MFC_HierarchyView : public CSizingControlBarCF, public KV_KavroView {
    DECLARE_MESSAGE_MAP()

public:
    MFC_HierarchyView() : m_controller(*this, m_tree) {}
    static MFC_HierarchyView* getInstance(); // of the main frame, or null

    int getViewKind() const override { return KV_HIERARCHY_VIEW; }
    void executeViewCommand(unsigned id) override { m_controller.sendEvent(id, 0, {}); }
    void attachDocument(MFC_KavroDoc* document) override { m_controller.attachDocument(document); }

    MFC_HierarchyTree& accessTree() { return m_tree; }
    void revealEntity(const KV_LevelEntity* entity); // unfolds and scrolls to it
    bool getAutoSelectState() const { return m_autoSelectChildren; }
    void setAutoSelectState(bool select); // of the document too
    bool isTrackingSelection() const { return m_trackSwitch.GetCheck() != BST_UNCHECKED; }

protected:
    int OnCreate(CREATESTRUCT* create);
    void OnSize(UINT type, int width, int height);
    void OnSort() { m_tree.sortByName(m_sortSwitch.GetCheck()); }
    void OnAutoSelect() { setAutoSelectState(!m_autoSelectChildren); }

private:
    KV_HierarchyController m_controller; // before the tree, which speaks to it until its own end
    CImageList m_pictures, m_marks;
    MFC_HierarchyTree m_tree;
    CButton m_sortSwitch, m_autoSelectSwitch, m_trackSwitch;
    bool m_autoSelectChildren = true;
};

// Pictures of all kinds of entity and the marks beside them, in the order in which the level library counts
// them.
void KV_drawEntityPictures(CImageList& pictures, CImageList& marks);
