/*
 * Adds an icon mode to RowView, which otherwise shows the table. Icons lie in a grid of equal
 * cells, filled line by line, and their places are computed from the row number, never stored.
 * cell() and across() define that grid; painting, hit testing, moving and selecting all derive
 * from them and from the vertical scroll position, so they have to use the same arithmetic. In
 * table mode the overrides hand over to RowView.
 */
#include "platform/windows/ListView.h"

#include "platform/windows/ImageList.h"

#include <QHeaderView>
#include <QPaintEvent>
#include <QPainter>
#include <QScrollBar>
#include <algorithm>

void ListView::setHasIcons(bool icons) {
    m_hasIcons = icons;
    horizontalScrollBar()->setValue(0);
    scheduleDelayedItemsLayout();
}

// A single column follows the width. A scroll bar below it would hide the newest row of a log.
void ListView::updateGeometries() {
    if (!m_hasIcons) {
        // Comes before the base class, so that the scroll bars are worked out with the new width.
        if (header()->count() == 1) header()->resizeSection(0, viewport()->width());
        RowView::updateGeometries();
        return;
    }
    // Takes away the room that the table keeps for its header, and goes past the tree's own
    // layout, which would set the bars for table rows.
    setViewportMargins({});
    QAbstractItemView::updateGeometries();
    // Rounds up, so a line that is only partly filled counts: 10 icons with 4 across need (10 + 3)
    // / 4 = 3 lines.
    const int lines = (model()->rowCount() + across() - 1) / across(), height = viewport()->height();
    verticalScrollBar()->setSingleStep(cell().height() / 2);
    verticalScrollBar()->setPageStep(height);
    verticalScrollBar()->setRange(0, std::max(lines * cell().height() - height, 0));
    horizontalScrollBar()->setRange(0, 0);
}

// A click on one of several selected rows selects that row; only the next one edits its label.
bool ListView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) {
    const QItemSelection selection = selectionModel()->selection();
    // Both tests are needed, as neighbouring rows can form a single range with a height of 2.
    const bool isAlone = selection.size() == 1 && selection.first().height() == 1;
    return (trigger != SelectedClicked || isAlone) && RowView::edit(index, trigger, event);
}

// ---------------------------------------------------------------------------------------------------- icons

QSize ListView::cell() const {
    const QSize picture = images[LVSIL_NORMAL] ? images[LVSIL_NORMAL]->size() : QSize(32, 32);
    // Room for about 14 characters. With an average of 7 pixels, a font 16 high and a picture of
    // 32, the cell is 98 + 8 = 106 wide and 32 + 16 + 12 = 60 high.
    const int name = fontMetrics().averageCharWidth() * 14;
    return {std::max(picture.width(), name) + 8, picture.height() + fontMetrics().height() + 12};
}

// At least 1 even in a very narrow view, because other methods divide by it.
int ListView::across() const { return std::max(viewport()->width() / cell().width(), 1); }

int ListView::scrolled() const { return verticalScrollBar()->value(); }

QRect ListView::visualRect(const QModelIndex& index) const {
    if (!m_hasIcons) return RowView::visualRect(index);
    if (!index.isValid() || index.column() != 0) return {};
    const QSize size = cell();
    return {{index.row() % across() * size.width(), index.row() / across() * size.height() - scrolled()},
            size};
}

QModelIndex ListView::indexAt(const QPoint& point) const {
    if (!m_hasIcons) return RowView::indexAt(point);
    const int column = point.x() / cell().width(), line = (point.y() + scrolled()) / cell().height();
    // The strip right of the last column belongs to no icon. Without the test, column 3 of 3 would
    // hit the first icon of the next line.
    return column < across() ? model()->index(line * across() + column, 0) : QModelIndex();
}

void ListView::scrollTo(const QModelIndex& index, ScrollHint hint) {
    if (!m_hasIcons) return RowView::scrollTo(index, hint);
    executeDelayedItemsLayout();
    const QRect place = visualRect(index);
    if (place.top() < 0)
        verticalScrollBar()->setValue(scrolled() + place.top());
    else if (place.bottom() >= viewport()->height())
        verticalScrollBar()->setValue(scrolled() + place.bottom() + 1 - viewport()->height());
}

void ListView::paintRows(QPaintEvent* event) {
    if (!m_hasIcons) return RowView::paintRows(event);
    QPainter painter(viewport());
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    const int first = (event->rect().top() + scrolled()) / cell().height() * across();
    // The first row behind the last line touched. For an area from 70 to 130, cells 60 high and 3
    // across, rows 3 to 8 are painted.
    const int end = ((event->rect().bottom() + scrolled()) / cell().height() + 1) * across();
    for (int row = first; row < std::min(end, model()->rowCount()); ++row) {
        const QModelIndex index = model()->index(row, 0);
        option.rect = visualRect(index);
        drawRow(&painter, option, index);
    }
}

void ListView::initViewItemOption(QStyleOptionViewItem* option) const {
    RowView::initViewItemOption(option);
    // Names, which can be edited, differ at their ends: those of files begin with the same folders.
    if (m_hasIcons || editTriggers()) option->textElideMode = Qt::ElideLeft;
    if (!m_hasIcons) return;
    option->decorationPosition = QStyleOptionViewItem::Top;
    option->decorationAlignment = Qt::AlignCenter;
}

// Where the table has no row there may be an icon.
void ListView::mouseDoubleClickEvent(QMouseEvent* event) {
    if (m_hasIcons)
        QAbstractItemView::mouseDoubleClickEvent(event);
    else
        RowView::mouseDoubleClickEvent(event);
}

QModelIndex ListView::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    if (!m_hasIcons) return RowView::moveCursor(action, modifiers);
    const int row = currentIndex().row(), last = model()->rowCount() - 1;
    // The whole lines that fit, but at least one, so that a page always moves. Unlike a step, a
    // page stops at the first or last row.
    const int page = std::max(viewport()->height() / cell().height(), 1) * across();
    // Without a current row it goes to the first one. A step out of the list stays where it is:
    // with 10 icons and 4 across, down from 7 would be 11, so it remains 7.
    const auto step = [&](int distance) {
        return model()->index(row < 0                                       ? 0
                              : row + distance < 0 || row + distance > last ? row
                                                                            : row + distance,
                              0);
    };
    switch (action) {
    case MoveUp:
        return step(-across());
    case MoveDown:
        return step(across());
    case MoveLeft:
    case MovePrevious:
        return step(-1);
    case MoveRight:
    case MoveNext:
        return step(1);
    case MovePageUp:
        return model()->index(std::max(row - page, 0), 0);
    case MovePageDown:
        return model()->index(std::min(row + page, last), 0);
    case MoveHome:
        return model()->index(0, 0);
    case MoveEnd:
        return model()->index(last, 0);
    }
    return {};
}

void ListView::setSelection(const QRect& area, QItemSelectionModel::SelectionFlags command) {
    if (!m_hasIcons) return RowView::setSelection(area, command);
    // From viewport to grid coordinates, as the lines below are counted from the top of the
    // content.
    const QRect touched = area.normalized().translated(0, scrolled());
    const int left = std::max(touched.left() / cell().width(), 0);
    const int right = std::min(touched.right() / cell().width(), across() - 1);
    QItemSelection selection;
    for (int line = std::max(touched.top(), 0) / cell().height(); line <= touched.bottom() / cell().height();
         ++line) {
        const int first = line * across() + left,
                  last = std::min(line * across() + right, model()->rowCount() - 1);
        if (first <= last) selection.select(model()->index(first, 0), model()->index(last, 0));
    }
    // One call for the whole area, so the change is reported at once. An empty selection is passed
    // on too, which lets a command that clears take effect.
    selectionModel()->select(selection, command);
}

QRegion ListView::visualRegionForSelection(const QItemSelection& selection) const {
    return m_hasIcons ? viewport()->rect() : RowView::visualRegionForSelection(selection);
}
