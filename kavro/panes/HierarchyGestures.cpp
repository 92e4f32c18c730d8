// Clicks, keys and dragging in the entity tree.

#include "kavro/framework/ViewEvents.h"
#include "kavro/panes/HierarchyController.h"
#include "kavro/panes/HierarchyTree.h"
#include "platform/windows/Cursor.h"
#include "platform/windows/Desktop.h"
#include "platform/windows/Keys.h"
#include "scenedoc/entities/LevelEntity.h"

#include <cstdlib>
#include <utility>

namespace {

// Both timers belong to this window, and OnTimer tells them apart by these ids. The unfold timer
// is stopped when it first fires, while the scroll timer goes on until drag or endDrag kills it.
constexpr UINT_PTR unfoldTimer = 1, scrollTimer = 2;
constexpr UINT unfoldDelay = 400, scrollDelay = 50;
constexpr int scrollMargin = 10;

bool isPlayer(const KV_LevelEntity* entity) { return entity->getEntityId() == KV_TYPE_PLAYER; }

} // namespace

// HitTest also names an item for a point on its indent or its fold button. Those flags are left
// out here, so such points give null and the mouse handlers pass them on to the control, which
// still folds and unfolds.
HTREEITEM MFC_HierarchyTree::itemAt(CPoint point) const {
    UINT where = 0;
    const HTREEITEM item = HitTest(point, &where);
    return where & (TVHT_ONITEM | TVHT_ONITEMRIGHT) ? item : nullptr; // rows are marked up to their end
}

// ------------------------------------------------------------------------------------------------- selection

void MFC_HierarchyTree::selectOnly(HTREEITEM item) {
    // The anchor is where a later Shift click or Shift arrow starts its range, so each plain
    // selection moves it.
    m_anchor = entityOf(item);
    setCaret(item);
    m_controller->clearSelection();
    m_controller->selectEntity(m_anchor, true);
    m_controller->notifySelection();
}

// Folded rows stand for all that is below them, as for a click.
void MFC_HierarchyTree::selectRange(HTREEITEM item) {
    // Without an anchor, or with one that has no item, the range starts at the caret, and failing
    // that at the clicked row itself. Whatever was taken becomes the anchor, so the next Shift
    // click starts from the same row.
    HTREEITEM from = m_anchor ? findItem(m_anchor) : GetSelectedItem();
    if (!from) from = item;
    m_anchor = entityOf(from);
    setCaret(item);
    m_controller->clearSelection();
    bool isInside = false;
    // Walking down from the root makes the direction of the range irrelevant. With rows A, B, C,
    // D, the anchor on C and a click on A, the walk meets A as the first end, takes B as inside,
    // and stops at C as the second end.
    for (HTREEITEM row = GetRootItem(); row; row = GetNextVisibleItem(row)) {
        const bool isEnd = row == from || row == item;
        const bool isFolded = !GetItemState(row, TVIS_EXPANDED);
        if (isInside || isEnd) m_controller->selectEntity(entityOf(row), isFolded);
        // When both ends are the same row there is no second end to wait for, so the walk stops at
        // the first.
        if (isEnd && (isInside || from == item)) break;
        isInside = isInside || isEnd;
    }
    m_controller->notifySelection();
}

void MFC_HierarchyTree::applyClick(HTREEITEM item, UINT flags) {
    // Shift is tested first and so wins when Ctrl is held as well.
    if (flags & MK_SHIFT) return selectRange(item);
    if (!(flags & MK_CONTROL)) return selectOnly(item);
    KV_LevelEntity* const entity = entityOf(item);
    // A Ctrl click sets the anchor only if there is none. A Shift click after it therefore still
    // extends from the older anchor, not from the row just toggled.
    if (!m_anchor) m_anchor = entity;
    setCaret(item);
    if (entity->selected())
        m_controller->deselectEntity(entity, true);
    else
        m_controller->selectEntity(entity, true);
    m_controller->notifySelection();
}

// A click on what is selected already waits for the release: it may begin a drag of the whole selection.
void MFC_HierarchyTree::OnLButtonDown(UINT flags, CPoint point) {
    const HTREEITEM item = itemAt(point);
    if (!item) return CTreeCtrl::OnLButtonDown(flags, point);
    SetFocus();
    m_pressed = entityOf(item);
    m_pressedAt = point;
    m_pressedWith = flags;
    // A press on an unselected row takes effect at once, so a drag that starts there already has
    // that row in the selection.
    m_clickWaits = m_pressed->selected();
    if (!m_clickWaits) applyClick(item, flags);
}

void MFC_HierarchyTree::OnLButtonUp(UINT flags, CPoint point) {
    // The press is forgotten on every path, so a later mouse move cannot start a drag from it.
    KV_LevelEntity* const pressed = std::exchange(m_pressed, nullptr);
    if (m_isDragging) {
        // The target has to be read before endDrag, which takes the drop highlight away.
        const HTREEITEM target = GetDropHilightItem();
        endDrag();
        if (target) m_controller->groupSelectionUnder(entityOf(target));
    } else if (std::exchange(m_clickWaits, false) && pressed) {
        applyClick(findItem(pressed), flags | m_pressedWith); // a hand in a hurry lets go of Ctrl first
    } else {
        CTreeCtrl::OnLButtonUp(flags, point);
    }
}

void MFC_HierarchyTree::OnLButtonDblClk(UINT flags, CPoint point) {
    if (!itemAt(point)) return CTreeCtrl::OnLButtonDblClk(flags, point);
    CPoint onScreen = point;
    ClientToScreen(&onScreen);
    m_controller->sendEvent(KV_EVENT_HIERARCHY_DOUBLE_CLICK, flags, onScreen);
}

void MFC_HierarchyTree::OnRButtonDown(UINT, CPoint point) {
    SetFocus();
    const HTREEITEM item = itemAt(point);
    // A right click inside the selection keeps all of it, so the menu can act on many entities;
    // one outside replaces it.
    if (item && !isSelected(item)) selectOnly(item);
    if (item) setCaret(item); // for what its menu does to it alone
}

void MFC_HierarchyTree::OnContextMenu(CWnd*, CPoint point) {
    m_controller->sendEvent(KV_EVENT_HIERARCHY_MENU, 0, point);
}

// ------------------------------------------------------------------------------------------------------ keys

void MFC_HierarchyTree::moveCaret(int direction, bool extend) {
    HTREEITEM item = GetSelectedItem();
    if (!item) item = GetRootItem();
    // Rows of player entities are stepped over. Running off either end gives null, and then caret
    // and selection stay as they were.
    do item = direction < 0 ? GetPrevVisibleItem(item) : GetNextVisibleItem(item);
    while (item && isPlayer(entityOf(item)));
    if (!item) return;
    if (extend)
        selectRange(item);
    else
        selectOnly(item);
}

// Escape is also the key of a command, which clears the selection.
BOOL MFC_HierarchyTree::PreTranslateMessage(MSG* message) {
    // Only an Escape pressed during a drag is taken. Returning TRUE ends its handling here, before
    // it can be translated into a command.
    if (!m_isDragging || message->message != WM_KEYDOWN || message->wParam != VK_ESCAPE)
        return CTreeCtrl::PreTranslateMessage(message);
    endDrag();
    return TRUE;
}

void MFC_HierarchyTree::OnKeyDown(UINT key, UINT repeatCount, UINT flags) {
    // GetKeyState sets the high bit of a short while a key is down, which makes the value
    // negative.
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
    if (key == VK_F2 && !shift && !control)
        beginLabelEdit(GetSelectedItem());
    else if (key == VK_UP || key == VK_DOWN)
        moveCaret(key == VK_UP ? -1 : 1, shift);
    else if (key != VK_PRIOR && key != VK_NEXT)
        CTreeCtrl::OnKeyDown(key, repeatCount, flags);
}

void MFC_HierarchyTree::OnSetFocus(CWnd* other) {
    CTreeCtrl::OnSetFocus(other);
    if (m_controller) m_controller->onFocus(true);
    // OnCustomDraw picks its colours by focus, so the rows must be painted again on gaining it, as
    // on losing it.
    Invalidate(FALSE);
}

void MFC_HierarchyTree::OnKillFocus(CWnd* other) {
    CTreeCtrl::OnKillFocus(other);
    if (m_controller) m_controller->onFocus(false);
    Invalidate(FALSE);
}

// -------------------------------------------------------------------------------------------------- dragging

void MFC_HierarchyTree::OnMouseMove(UINT flags, CPoint point) {
    const bool isFar = std::abs(point.x - m_pressedAt.x) > GetSystemMetrics(SM_CXDRAG) ||
                       std::abs(point.y - m_pressedAt.y) > GetSystemMetrics(SM_CYDRAG);
    // The distance counts only with a remembered press and the button still down, since
    // m_pressedAt keeps its old value after a release.
    if (!m_isDragging && m_pressed && flags & MK_LBUTTON && isFar) {
        m_isDragging = true;
        // The waiting click is dropped, or the release would also reduce the dragged selection to
        // one row.
        m_clickWaits = false;
        // With the capture, moves and the release still arrive when the mouse is outside the
        // window.
        SetCapture();
    }
    if (m_isDragging)
        drag(point);
    else if (!m_pressed)
        CTreeCtrl::OnMouseMove(flags, point);
}

void MFC_HierarchyTree::drag(CPoint point) {
    CRect area;
    GetClientRect(area);
    const bool isInside = area.PtInRect(point);
    // In an area 200 high, y from 0 to 9 scrolls up and y from 190 to 199 scrolls down. Outside
    // the area nothing scrolls and there is no target.
    const bool isAtTop = isInside && point.y < scrollMargin;
    const bool isAtBottom = isInside && point.y >= area.bottom - scrollMargin;
    if (isAtTop) SendMessage(WM_VSCROLL, SB_LINEUP);
    if (isAtBottom) SendMessage(WM_VSCROLL, SB_LINEDOWN);
    // Each call stops the timer and starts it again only inside a margin, so leaving the margin
    // ends the scrolling.
    KillTimer(scrollTimer);
    if (isAtTop || isAtBottom) SetTimer(scrollTimer, scrollDelay); // on and on while the mouse rests there
    // This comes after the scrolling, so it finds the row that is under the mouse now. Unlike
    // itemAt it takes the indent and the button too.
    const HTREEITEM item = isInside ? HitTest(point) : nullptr;
    setDropTarget(item && m_controller->canDropSelectionOn(entityOf(item)) ? item : nullptr);
    SetCursor(GetDropHilightItem() ? IDC_SIZEALL : IDC_NO);
}

void MFC_HierarchyTree::setDropTarget(HTREEITEM item) {
    // Moving about within one row must not restart the unfold timer; otherwise a slightly moving
    // mouse would never unfold it.
    if (item == GetDropHilightItem()) return;
    SelectDropTarget(item);
    KillTimer(unfoldTimer);
    if (item) SetTimer(unfoldTimer, unfoldDelay);
}

void MFC_HierarchyTree::OnTimer(UINT_PTR id) {
    if (id == scrollTimer) {
        // No mouse message comes with the timer, so the position is asked for and turned into
        // client coordinates, as drag expects.
        CPoint point;
        GetCursorPos(&point);
        ScreenToClient(&point);
        return drag(point);
    }
    if (id != unfoldTimer) return CTreeCtrl::OnTimer(id);
    KillTimer(unfoldTimer);
    const HTREEITEM target = GetDropHilightItem();
    if (!target || !ItemHasChildren(target)) return;
    Expand(target, TVE_EXPAND);
    // The entity keeps the open state, as in OnItemExpanded; insertSubtree reads it when items are
    // made again.
    entityOf(target)->setExpanded(true);
}

void MFC_HierarchyTree::endDrag() {
    // ReleaseCapture below leads back here through OnCaptureChanged. Clearing the flag first makes
    // that second call return at once.
    if (!std::exchange(m_isDragging, false)) return;
    m_pressed = nullptr;
    KillTimer(scrollTimer);
    setDropTarget(nullptr);
    if (GetCapture() == this) ReleaseCapture();
    SetCursor(0);
}

void MFC_HierarchyTree::OnCaptureChanged(CWnd* window) {
    CTreeCtrl::OnCaptureChanged(window);
    // Losing the capture to another window cancels the drag without dropping anything.
    if (window != this) endDrag();
}
