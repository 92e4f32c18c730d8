/*
 * Keeps the tree's items in step with the entities and paints them. Each item holds its entity as
 * item data, and m_items leads back from entity to item; insertSubtree and removeSubtree must
 * change both together. Texts and pictures are not stored in the items but asked for through
 * OnGetItemText, so a changed name shows on the next painting, while the order changes only when
 * sort is called. Selection is read from the entities themselves, and OnCustomDraw turns it into
 * colours after preparing marks and parents once per painting.
 */
#include "kavro/panes/HierarchyTree.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/panes/HierarchyController.h"
#include "platform/windows/MessageMap.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntity.h"

#include <vector>

// The messages whose handlers stand in HierarchyGestures.cpp and HierarchyRename.cpp too.
BEGIN_MESSAGE_MAP(MFC_HierarchyTree, CTreeCtrl)
ON_NOTIFY_REFLECT(TVN_GETDISPINFO, &MFC_HierarchyTree::OnGetItemText)
ON_NOTIFY_REFLECT(NM_CUSTOMDRAW, &MFC_HierarchyTree::OnCustomDraw)
ON_NOTIFY_REFLECT(TVN_ITEMEXPANDED, &MFC_HierarchyTree::OnItemExpanded)
ON_NOTIFY_REFLECT(TVN_BEGINLABELEDIT, &MFC_HierarchyTree::OnBeginLabelEdit)
ON_NOTIFY_REFLECT(TVN_ENDLABELEDIT, &MFC_HierarchyTree::OnEndLabelEdit)
ON_MESSAGE(EditAgain, &MFC_HierarchyTree::OnEditAgain)
ON_WM_LBUTTONDOWN()
ON_WM_LBUTTONUP()
ON_WM_LBUTTONDBLCLK()
ON_WM_RBUTTONDOWN()
ON_WM_CONTEXTMENU()
ON_WM_MOUSEMOVE()
ON_WM_CAPTURECHANGED()
ON_WM_TIMER()
ON_WM_KEYDOWN()
ON_WM_SETFOCUS()
ON_WM_KILLFOCUS()
END_MESSAGE_MAP()

// ----------------------------------------------------------------------------------------------------- items

HTREEITEM MFC_HierarchyTree::findItem(const KV_LevelEntity* entity) const {
    const auto found = m_items.find(entity);
    return found == m_items.end() ? nullptr : found->second;
}

void MFC_HierarchyTree::insertSubtree(KV_LevelEntity* top) {
    top->visitTree([this](KV_LevelEntity* entity) {
        // The parent's item is looked up in m_items, so a parent has to be visited before its
        // children. An entity whose parent has no item lands at the root.
        const HTREEITEM item = InsertItem(LPSTR_TEXTCALLBACK, findItem(entity->getParent()));
        SetItemData(item, reinterpret_cast<UINT_PTR>(entity));
        m_items[entity] = item;
        if (entity->isExpanded()) Expand(item, TVE_EXPAND);
    });
}

void MFC_HierarchyTree::removeSubtree(KV_LevelEntity* top) {
    const HTREEITEM item = findItem(top);
    if (!item) return;
    // The caret is read before anything is deleted, since the control moves it to another item
    // when its own goes.
    const KV_LevelEntity* const caret = GetSelectedItem() ? entityOf(GetSelectedItem()) : nullptr;
    top->visitTree([&](KV_LevelEntity* entity) {
        // If the caret was on A and A goes, the control may move it to B. Should B go as well,
        // m_hadCaret still names A, and bringBackCaret returns there.
        if (entity == caret && !m_hadCaret) m_hadCaret = entity; // the next one gets it only for now
        m_items.erase(entity);
        if (m_anchor == entity) m_anchor = nullptr;
        if (m_pressed == entity) m_pressed = nullptr;
    });
    // This deletes the items below it too, which is why the loop has already taken the whole
    // subtree out of the map.
    DeleteItem(item);
}

void MFC_HierarchyTree::bringBackCaret() {
    // Without a remembered entity, or while it is still out of the tree, findItem gives null and
    // the caret stays.
    if (const HTREEITEM item = findItem(m_hadCaret)) setCaret(item);
}

void MFC_HierarchyTree::setCaret(HTREEITEM item) {
    // A caret that is set on purpose outdates the one remembered from a removal.
    m_hadCaret = nullptr;
    SelectItem(item);
}

void MFC_HierarchyTree::deleteAll() {
    // A running drag is ended while the item it highlights still exists.
    endDrag();
    m_items.clear();
    m_anchor = m_pressed = nullptr;
    m_hadCaret = nullptr;
    DeleteAllItems();
}

// ----------------------------------------------------------------------------------------------------- order

static int compare(LPARAM first, LPARAM second, LPARAM byName) {
    const auto* const a = reinterpret_cast<const KV_LevelEntity*>(first);
    const auto* const b = reinterpret_cast<const KV_LevelEntity*>(second);
    int overlay = 0;
    int kindOfA = KV_HierarchyUtils::getImageIndex(a, true, overlay);
    int kindOfB = KV_HierarchyUtils::getImageIndex(b, true, overlay);
    if (byName) {
        // By name, the kind shrinks to 0 for prefab content and 1 for all else. Content thus still
        // comes first, and the rest compare as equal in kind and go on to their names, without
        // regard to case.
        kindOfA = kindOfA != KV_PICTURE_PREFAB_CONTENT;
        kindOfB = kindOfB != KV_PICTURE_PREFAB_CONTENT;
    }
    return kindOfA != kindOfB ? kindOfA - kindOfB : a->getName().CompareNoCase(b->getName());
}

// After most changes everything stands right already, which is found out faster than sorting is.
void MFC_HierarchyTree::sort() {
    // A list of parents still to do replaces recursion. In an empty tree the root is null; the
    // loop below then does nothing and no sorting follows.
    std::vector<HTREEITEM> pending{GetRootItem()};
    while (!pending.empty()) {
        const HTREEITEM parent = pending.back();
        pending.pop_back();
        bool isSorted = true;
        HTREEITEM previous = nullptr;
        for (HTREEITEM item = GetChildItem(parent); parent && item; item = GetNextSiblingItem(item)) {
            // Comparing neighbours is enough: for A, C, B the step from C to B gives a negative
            // result and marks the parent for sorting. Equal neighbours count as sorted.
            isSorted = isSorted &&
                       !(previous && compare(static_cast<LPARAM>(GetItemData(item)),
                                             static_cast<LPARAM>(GetItemData(previous)), m_sortsByName) < 0);
            // Children are queued even when their parent is already known to be unsorted, since
            // sorting it reorders only its direct children.
            if (ItemHasChildren(item)) pending.push_back(item);
            previous = item;
        }
        if (!isSorted) SortChildrenCB(parent, compare, m_sortsByName);
    }
}

void MFC_HierarchyTree::sortByName(bool byName) {
    m_sortsByName = byName;
    sort();
}

void MFC_HierarchyTree::OnItemExpanded(NMHDR* header, LRESULT*) {
    const auto& change = *reinterpret_cast<NMTREEVIEW*>(header);
    entityOf(change.itemNew.hItem)->setExpanded(change.action == TVE_EXPAND);
}

// --------------------------------------------------------------------------------------------------- drawing

void MFC_HierarchyTree::OnGetItemText(NMHDR* header, LRESULT*) {
    auto& info = *reinterpret_cast<NMTVDISPINFO*>(header);
    const auto* const entity = reinterpret_cast<const KV_LevelEntity*>(info.item.lParam);
    if (info.item.mask & TVIF_TEXT) {
        // The text is kept in the notification structure, so the pointer remains valid after this
        // handler returns.
        info.text = entity->getName();
        info.item.pszText = info.text;
    }
    int overlay = 0;
    if (info.item.mask & (TVIF_IMAGE | TVIF_SELECTEDIMAGE))
        info.item.iImage = info.item.iSelectedImage =
            KV_HierarchyUtils::getImageIndex(entity, false, overlay);
}

bool MFC_HierarchyTree::isSelected(HTREEITEM item) const { return entityOf(item)->selected(); }

void MFC_HierarchyTree::findParentsOfSelected() {
    m_parentsOfSelected.clear();
    // Climbing stops at the first parent already in the set, since everything above it went in
    // with it. Of two selected siblings, the first adds all their parents and the second stops at
    // once.
    if (const MFC_KavroDoc* const document = m_controller->getDocument())
        for (const KV_LevelEntity* entity : document->accessSelection()->getEntities())
            while ((entity = entity->getParent()) && m_parentsOfSelected.insert(entity).second) continue;
}

// What is visible in the level stands in bold type. Small marks tell what the game or its export leaves out.
void MFC_HierarchyTree::showStates() {
    HTREEITEM item = GetFirstVisibleItem();
    // Only rows on screen are brought up to date, which keeps painting cheap in a large tree. The
    // two extra rows cover those partly visible, which GetVisibleCount leaves out.
    for (int rows = GetVisibleCount() + 2; item && rows > 0; --rows, item = GetNextVisibleItem(item)) {
        const KV_LevelEntity* const entity = entityOf(item);
        int marks = 0;
        KV_HierarchyUtils::getImageIndex(entity, false, marks);
        SetItemState(item,
                     (entity->isVisible() ? TVIS_BOLD : 0) | INDEXTOSTATEIMAGEMASK(static_cast<UINT>(marks)),
                     TVIS_BOLD | TVIS_STATEIMAGEMASK);
    }
}

void MFC_HierarchyTree::OnCustomDraw(NMHDR* header, LRESULT* result) {
    auto& draw = *reinterpret_cast<NMTVCUSTOMDRAW*>(header);
    // Both preparations must be done before the first row is drawn; the result then asks for a
    // notification for each item.
    if (draw.nmcd.dwDrawStage == CDDS_PREPAINT) {
        showStates();
        findParentsOfSelected();
        *result = CDRF_NOTIFYITEMDRAW;
        return;
    }
    const auto item = reinterpret_cast<HTREEITEM>(draw.nmcd.dwItemSpec);
    const bool isActive = GetFocus() == this;
    draw.nmcd.uItemState &= ~CDIS_SELECTED; // the caret looks like all others
    if (isSelected(item)) {
        draw.clrText = RGB(255, 255, 255);
        draw.clrTextBk = isActive ? RGB(0, 0, 128) : RGB(128, 128, 128);
    } else if (!GetItemState(item, TVIS_EXPANDED) && m_parentsOfSelected.count(entityOf(item))) {
        // A folded row with something selected below it gets a faint tint, so a selection that is
        // out of sight still leaves a trace.
        draw.clrText = RGB(0, 0, 0);
        draw.clrTextBk = isActive ? RGB(232, 232, 255) : RGB(232, 232, 232);
    }
}
