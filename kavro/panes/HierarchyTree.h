#pragma once

#include "platform/windows/Messages.h"
#include "platform/windows/TreeCtrl.h"
#include "scenedoc/entities/Reference.h"

#include <unordered_map>
#include <unordered_set>

class KV_HierarchyController;
class KV_LevelEntity;

// The entities of a level as a tree. Any number of them can be selected; the control's own selected item, the
// caret, only tells where the keyboard is. Entities are renamed in place, and dragged below another one.
class MFC_HierarchyTree : public CTreeCtrl {
    DECLARE_MESSAGE_MAP()

public:
    void setController(KV_HierarchyController* controller) { m_controller = controller; }

    // --- items
    void insertSubtree(KV_LevelEntity* entity); // below its parent's item; sort when all are there
    void removeSubtree(KV_LevelEntity* entity);
    void deleteAll();
    void bringBackCaret(); // to an entity that left with it and has come back
    HTREEITEM findItem(const KV_LevelEntity* entity) const; // null when it is not in the tree
    KV_LevelEntity* entityOf(HTREEITEM item) const {
        return reinterpret_cast<KV_LevelEntity*>(GetItemData(item));
    }
    // Siblings stand by kind and then by name, or by name alone. Prefab contents always come first.
    void sort();
    void sortByName(bool byName);

    bool canEditLabel(HTREEITEM item) const;
    void beginLabelEdit(HTREEITEM item);

    BOOL PreTranslateMessage(MSG* message) override;

protected:
    void OnGetItemText(NMHDR* header, LRESULT* result);
    void OnCustomDraw(NMHDR* header, LRESULT* result);
    void OnItemExpanded(NMHDR* header, LRESULT* result);
    void OnBeginLabelEdit(NMHDR* header, LRESULT* result);
    void OnEndLabelEdit(NMHDR* header, LRESULT* result);
    LRESULT OnEditAgain(WPARAM entity, LPARAM);

    void OnLButtonDown(UINT flags, CPoint point);
    void OnLButtonUp(UINT flags, CPoint point);
    void OnLButtonDblClk(UINT flags, CPoint point);
    void OnRButtonDown(UINT flags, CPoint point);
    void OnContextMenu(CWnd* window, CPoint point);
    void OnMouseMove(UINT flags, CPoint point);
    void OnCaptureChanged(CWnd* window);
    void OnTimer(UINT_PTR id);
    void OnKeyDown(UINT key, UINT repeatCount, UINT flags);
    void OnSetFocus(CWnd* other);
    void OnKillFocus(CWnd* other);

private:
    static constexpr UINT EditAgain = WM_USER + 1; // WPARAM: the entity, if it is still there

    HTREEITEM itemAt(CPoint point) const; // where a click means the item, not what unfolds it
    bool isSelected(HTREEITEM item) const;
    void showStates();
    void findParentsOfSelected();

    void setCaret(HTREEITEM item);
    void applyClick(HTREEITEM item, UINT flags);
    void selectOnly(HTREEITEM item);
    void selectRange(HTREEITEM item);
    void moveCaret(int direction, bool extend);

    void drag(CPoint point);
    void setDropTarget(HTREEITEM item);
    void endDrag();

    // Returns why a name was refused, empty when it was taken.
    CString rename(KV_LevelEntity& entity, const CString& name);

    KV_HierarchyController* m_controller = nullptr;
    std::unordered_map<const KV_LevelEntity*, HTREEITEM> m_items;
    std::unordered_set<const KV_LevelEntity*> m_parentsOfSelected; // at any height, as of the last painting
    bool m_sortsByName = false;
    KV_Reference<KV_LevelEntity> m_hadCaret; // when it left, and nobody has moved the caret since
    KV_LevelEntity *m_anchor = nullptr, *m_pressed = nullptr; // by entity, since items come and go
    CPoint m_pressedAt;
    UINT m_pressedWith = 0; // keys, as MK_
    bool m_clickWaits = false, m_isDragging = false;
};
