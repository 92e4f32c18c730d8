/*
 * Does the part of lists and trees that lies with the control: it hands pictures and colours to
 * the RowView, reports the focus, and starts or stops label editing. The field belongs to the
 * control, but the view's delegate creates it and the view's closeEditor takes it away.
 */
#include "platform/windows/RowControl.h"

#include "platform/windows/Convert.h"
#include "platform/windows/RowView.h"

#include <QScrollBar>
#include <utility>

IMPLEMENT_DYNAMIC(CRowControl, CWnd)

RowView* CRowControl::view() const { return static_cast<RowView*>(widget()); }

CImageList* CRowControl::SetImageList(CImageList* images, int which) {
    if (!widget()) return nullptr;
    CImageList* const old = std::exchange(view()->images[which], images);
    // Pictures of another size move the labels.
    view()->scheduleDelayedItemsLayout();
    return old;
}

void CRowControl::SetBkColor(COLORREF color) {
    if (widget()) view()->setColor(QPalette::Base, toQtColor(color));
}

void CRowControl::SetTextColor(COLORREF color) {
    if (widget()) view()->setColor(QPalette::Text, toQtColor(color));
}

COLORREF CRowControl::GetTextColor() const { return widget() ? fromQt(view()->color(QPalette::Text)) : 0; }

LRESULT CRowControl::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_SETFOCUS) {
        NMHDR header{};
        sendNotify(header, static_cast<int>(NM_SETFOCUS));
    }
    // SB_LINEUP is 0 and SB_LINEDOWN is 1, so this takes just those two.
    if (message == WM_VSCROLL && LOWORD(wParam) <= SB_LINEDOWN)
        view()->verticalScrollBar()->triggerAction(
            LOWORD(wParam) == SB_LINEUP ? QScrollBar::SliderSingleStepSub : QScrollBar::SliderSingleStepAdd);
    return CControl::DefWindowProc(message, wParam, lParam);
}

std::optional<CPoint> CRowControl::menuPlace() {
    const QModelIndex current = view()->currentIndex();
    if (!current.isValid()) return {};
    view()->scrollTo(current);
    // Of a label wider than the view, the middle of the visible part counts.
    const QRect seen = view()->labelRect(current) & view()->viewport()->rect();
    return fromQt(view()->viewport()->mapToGlobal(seen.center()));
}

void CRowControl::stopLabelEdit() {
    // Must come first: closeEditor reports an end only while `edited` is valid.
    view()->edited = QModelIndex();
    if (GetEditControl()) view()->closeEditor(m_labelEdit.widget(), QAbstractItemDelegate::NoHint);
}

bool CRowControl::editLabel(int row) {
    const QModelIndex index = view()->model()->index(row, 0);
    if (!index.isValid()) return false;
    view()->scrollTo(index);
    const HWND self = GetSafeHwnd();
    const QPersistentModelIndex place = index; // whoever loses the focus may change the rows
    SetFocus();
    // Focus handlers and labelEditBegins may destroy the control, hence both checks. A refused
    // edit leaves no field.
    return IsWindow(self) && view()->edit(place, QAbstractItemView::AllEditTriggers, nullptr) &&
           IsWindow(self) && GetEditControl();
}
