#pragma once

#include "platform/windows/RowControl.h"

#include <QStyledItemDelegate>
#include <QTreeView>
#include <map>

// The widget of lists and trees. Models give rows without children: a tree has those of its items as rows
// that can be seen now, each with its depth, so that a change costs no more than a walk over them.
class RowView : public QTreeView {
public:
    RowView(QWidget* parent, QAbstractItemModel* model);

    enum Role {
        PictureRole = Qt::UserRole,
        StateImageRole,
        DepthRole,
        HasChildrenRole,
        IsOpenRole,
        IsDropTargetRole
    };

    CRowControl* control() const;
    QImage image(int which, int index) const;
    int decorationWidth(const QModelIndex& index) const; // of what is left of an item's picture and text
    QRect labelRect(const QModelIndex& index) const;

    // As QTreeView has them, for the controls.
    using QTreeView::edit;
    bool edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) override;
    using QTreeView::executeDelayedItemsLayout;
    using QTreeView::scheduleDelayedItemsLayout;
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;

    // Of ground and texts. The palette would hand them on to the controls that rows hold.
    QColor color(QPalette::ColorRole role) const;
    void setColor(QPalette::ColorRole role, const QColor& color);

    CImageList* images[3] = {};
    bool hasGrid = false;
    int ownHeight = 0;            // of rows that the program paints
    QPersistentModelIndex edited; // whose label is being edited, or was last

protected:
    friend class RowDelegate;

    void focusInEvent(QFocusEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    virtual void paintRows(QPaintEvent* event) { QTreeView::paintEvent(event); }
    void drawRow(QPainter* painter, const QStyleOptionViewItem& row, const QModelIndex& index) const override;

private:
    QStyleOptionViewItem cellOption(const QModelIndex& index) const;
    void drawDecorations(QPainter* painter, const QStyleOptionViewItem& option,
                         const QModelIndex& cell) const;

    std::map<QPalette::ColorRole, QColor> m_colors;
    bool m_isFocusClick = false;         // the button that is down has brought the focus here
    bool m_asksForRows = false;          // custom drawing wants each row
    std::optional<CString> m_newLabel;   // what is to become of the edited one
    mutable QColor m_text, m_background; // of the row that is being painted, when custom drawing has its own
};
