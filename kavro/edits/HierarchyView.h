#pragma once

class KV_LevelEntity;

// What commands ask of the pane that shows the tree of the level. The pane implements it.
class KV_HierarchyView {
public:
    virtual ~KV_HierarchyView() = default;
    virtual void ensureVisible(KV_LevelEntity* entity) = 0; // unfolds and scrolls the tree
    virtual void setAutoSelectChildren(bool select) = 0;    // in the document too; its button follows
};

// Null while the main frame has no such pane.
KV_HierarchyView* getHierarchyView();
void revealInHierarchy(KV_LevelEntity* entity);
