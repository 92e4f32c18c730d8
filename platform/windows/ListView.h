#pragma once

#include "platform/windows/RowView.h"

// The widget of a CListCtrl: a table or, with icons, pictures side by side with their names below.
class ListView : public RowView {
public:
    using RowView::RowView;

    bool hasIcons() const { return m_hasIcons; }
    void setHasIcons(bool icons);

    QRect visualRect(const QModelIndex& index) const override;
    QModelIndex indexAt(const QPoint& point) const override;
    void scrollTo(const QModelIndex& index, ScrollHint hint) override;
    using RowView::edit;
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;

protected:
    void updateGeometries() override;
    void paintRows(QPaintEvent* event) override;
    void initViewItemOption(QStyleOptionViewItem* option) const override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    void setSelection(const QRect& area, QItemSelectionModel::SelectionFlags command) override;
    QRegion visualRegionForSelection(const QItemSelection& selection) const override;

private:
    QSize cell() const; // the room of an icon and its name
    int across() const; // how many stand side by side
    int scrolled() const;

    bool m_hasIcons = false;
};
