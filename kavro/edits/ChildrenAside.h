#pragma once

class KV_ParentChildRelationUndo;
class KV_Selection;

// While it lives, children that are not selected stand outside of the selected entities, as
// KV_SelectionUtils::selectNonSelectedChildren moves them. They come back, so the tree does not hear of it:
// it would drop their rows.
class KV_ChildrenAside {
public:
    KV_ChildrenAside(const KV_Selection& selection, bool pullUp);
    ~KV_ChildrenAside();
    KV_ChildrenAside(const KV_ChildrenAside&) = delete;
    KV_ChildrenAside& operator=(const KV_ChildrenAside&) = delete;

private:
    KV_ParentChildRelationUndo* m_moved;
};
