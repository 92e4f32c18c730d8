/*
 * Paints the rows of lists and trees on a QTreeView and runs the editing of their labels. For
 * painting, paintEvent asks whether rows want custom colours, drawRow fetches them row by row into
 * m_text and m_background, and the delegate puts them into the style option. For editing, the
 * delegate opens the control's own field, setModelData keeps the accepted text in m_newLabel, and
 * closeEditor destroys the field before it reports the result. Program code called on the way may
 * destroy the control, so the steps around such calls have a fixed order.
 */
#include "platform/windows/RowView.h"

#include "platform/windows/Convert.h"
#include "platform/windows/DC.h"
#include "platform/windows/ImageList.h"
#include "platform/windows/Session.h"

#include <QApplication>
#include <QHeaderView>
#include <QIconEngine>
#include <QMouseEvent>
#include <QPaintEvent>
#include <QPainter>

// ---------------------------------------------------------------------------------------------------- cells

// The picture of a row that is being painted. Rows ask for theirs each time, and of every one that a usual
// icon draws Qt keeps something for ever.
class RowPicture : public QIconEngine {
public:
    explicit RowPicture(const QImage& image) : m_image(image) {}

    void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State) override {
        QStyleOption option;
        option.palette = QGuiApplication::palette();
        // The pixmap lives just for this call; the style derives the disabled or selected look
        // from it.
        const QPixmap picture = QPixmap::fromImage(m_image);
        painter->drawPixmap(place, QApplication::style()->generatedIconPixmap(mode, picture, &option));
    }
    // QImage shares its pixels between copies, so a clone costs little.
    QIconEngine* clone() const override { return new RowPicture(*this); }

private:
    const QImage m_image;
};

// Measures and paints cells and places the label field. It shares the view's short-lived state,
// such as the colours of the row being painted.
class RowDelegate : public QStyledItemDelegate {
public:
    explicit RowDelegate(RowView* view) : QStyledItemDelegate(view), m_view(*view) {}

    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override {
        QSize size = QStyledItemDelegate::sizeHint(option, index);
        // Indentation, arrow and state image are drawn by the view, so Qt's own size lacks them.
        size.rwidth() += m_view.decorationWidth(index);
        if (m_view.ownHeight) size.setHeight(m_view.ownHeight);
        return size;
    }

    // The control gets a field of its own, in which its program may put another text or refuse.
    QWidget* createEditor(QWidget*, const QStyleOptionViewItem&, const QModelIndex& index) const override {
        CRowControl* const control = m_view.control();
        if (!control) return nullptr;
        CEdit& edit = control->m_labelEdit;
        // A control has one field, so one left from before goes first.
        edit.DestroyWindow();
        if (!edit.Create(WS_CHILD | ES_AUTOHSCROLL, {}, control, 1)) return nullptr;
        // Set before labelEditBegins, so that a text the program puts in there stays.
        edit.SetWindowText(fromQt(index.data(Qt::EditRole).toString()));
        m_view.edited = index;
        // A text left here from an earlier edit would look like the outcome of this one.
        m_view.m_newLabel.reset();
        const HWND owner = control;
        const bool begins = control->labelEditBegins(index.row());
        // From here on neither the view nor the field may be touched if the program has destroyed
        // the control.
        if (!IsWindow(owner)) return nullptr; // and the field with it
        // The missing field is also how editLabel learns of the refusal.
        if (!begins) edit.DestroyWindow();
        return edit.widget();
    }
    // Empty on purpose of the order above: createEditor has filled the field, and Qt's version
    // would overwrite what the program put there.
    void setEditorData(QWidget*, const QModelIndex&) const override {}
    // Leaves the model alone. Qt calls this when the edit is accepted, so an m_newLabel still
    // empty at closeEditor means that the user gave up.
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex&) const override {
        if (const CWnd* field = CWnd::fromWidget(editor)) field->GetWindowText(m_view.m_newLabel.emplace());
    }
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override {
        // Under a picture the field takes the width of the cell. Beside one it gets at least a
        // third of the view: a label of 40 in a view of 300 gives 100.
        const bool isBelowPicture = option.decorationPosition == QStyleOptionViewItem::Top;
        QRect place = m_view.labelRect(index);
        if (isBelowPicture)
            place = {option.rect.left(), place.top(), option.rect.width(), place.height()};
        else
            place.setWidth(std::max(place.width(), m_view.viewport()->width() / 3));
        // A field that wants 24 over a label of 18 grows by 3 above and below; it never becomes
        // lower than the label.
        const int margin = std::max(0, editor->sizeHint().height() - place.height()) / 2;
        editor->setGeometry(place.adjusted(0, -margin, 0, margin));
    }

    // Serves painting as well as cellOption, so labels are measured with the same picture and text
    // that are painted.
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        if (const QVariant picture = index.data(RowView::PictureRole); picture.isValid()) {
            const auto image = picture.value<QImage>();
            option->features |= QStyleOptionViewItem::HasDecoration;
            option->icon = image.isNull() ? QIcon() : QIcon(new RowPicture(image));
            option->decorationSize = image.size();
        }
        if (index.data(RowView::IsDropTargetRole).toBool()) option->state |= QStyle::State_Selected;
        // Both colours are valid only while drawRow paints a row; at other times Qt's own remain.
        if (m_view.m_text.isValid()) option->palette.setColor(QPalette::Text, m_view.m_text);
        if (m_view.m_background.isValid()) option->backgroundBrush = m_view.m_background;
    }

private:
    RowView& m_view;
};

// ---------------------------------------------------------------------------------------------------- view

RowView::RowView(QWidget* parent, QAbstractItemModel* model) : QTreeView(parent) {
    // The view owns the model from here on.
    model->setParent(this);
    setModel(model);
    setItemDelegate(new RowDelegate(this));
    // To Qt the rows are flat, even those of a tree; depth and folding come from the model's roles
    // and are drawn in drawDecorations.
    setRootIsDecorated(false);
    setItemsExpandable(false);
    // Qt then measures one row for all, which keeps long lists quick but requires equal heights.
    setUniformRowHeights(true);
    setAllColumnsShowFocus(true);
    setEditTriggers(NoEditTriggers);
    setVerticalScrollMode(ScrollPerPixel);
}

// Null when no control is attached or it is of another class; callers have to check.
CRowControl* RowView::control() const { return dynamic_cast<CRowControl*>(CWnd::fromWidget(this)); }

QColor RowView::color(QPalette::ColorRole role) const {
    // A colour that was not set follows the palette.
    const auto own = m_colors.find(role);
    return own == m_colors.end() ? palette().color(role) : own->second;
}

void RowView::setColor(QPalette::ColorRole role, const QColor& color) {
    m_colors[role] = color;
    viewport()->update();
}

QImage RowView::image(int which, int index) const {
    return images[which] ? images[which]->image(index) : QImage();
}

static int stateImageWidth(const RowView& view, const QModelIndex& index) {
    const int state = index.data(RowView::StateImageRole).toInt();
    // 0 stands for no state image; otherwise 2 pixels of space follow the picture.
    return state && view.images[LVSIL_STATE] ? view.images[LVSIL_STATE]->size().width() + 2 : 0;
}

int RowView::decorationWidth(const QModelIndex& index) const {
    if (index.column() != 0) return 0;
    const QVariant depth = index.data(DepthRole);
    // The extra step is the arrow's place. Depth 2 with an indentation of 20 and a state image of
    // 16 gives 60 + 18 = 78. Rows without a depth have no arrow's place.
    return (depth.isValid() ? (depth.toInt() + 1) * indentation() : 0) + stateImageWidth(*this, index);
}

QStyleOptionViewItem RowView::cellOption(const QModelIndex& index) const {
    QStyleOptionViewItem option;
    initViewItemOption(&option);
    option.rect = visualRect(index);
    // The same shift as in drawRow, so that labelRect finds the label where it was painted.
    option.rect.setLeft(option.rect.left() + decorationWidth(index));
    static_cast<RowDelegate*>(itemDelegate())->initStyleOption(&option, index);
    return option;
}

QRect RowView::labelRect(const QModelIndex& index) const {
    const QStyleOptionViewItem option = cellOption(index);
    const QRect room = style()->subElementRect(QStyle::SE_ItemViewItemText, &option, this);
    // A text of 50 in a room of 200 gives 58, so clicks far to the right of a short label do not
    // count as on it.
    const int width = std::min(room.width(), option.fontMetrics.horizontalAdvance(option.text) + 8);
    return QStyle::alignedRect(Qt::LeftToRight, option.displayAlignment, {width, room.height()}, room);
}

// A click on the picture, or one that only comes to the list, leaves the keys to the row itself.
bool RowView::edit(const QModelIndex& index, EditTrigger trigger, QEvent* event) {
    // Only this trigger is examined. editLabel passes AllEditTriggers with a null event, which
    // must not be read.
    if (trigger == SelectedClicked) {
        const QPoint point = static_cast<QMouseEvent*>(event)->position().toPoint();
        if (m_isFocusClick || index.column() != 0 || !labelRect(index).contains(point)) return false;
    }
    return QTreeView::edit(index, trigger, event);
}

// Without a choice of the view's own.
void RowView::focusInEvent(QFocusEvent* event) {
    // Passes over QAbstractItemView, whose version can make a row current when there is none.
    QAbstractScrollArea::focusInEvent(event);
    // A button held down while the focus arrives means that a click brought it.
    m_isFocusClick = QGuiApplication::mouseButtons() != Qt::NoButton;
    viewport()->update();
}

void RowView::mouseReleaseEvent(QMouseEvent* event) {
    // Has to run before the flag is cleared, because Qt may call edit() with SelectedClicked from
    // in here.
    QTreeView::mouseReleaseEvent(event);
    m_isFocusClick = false;
}

void RowView::paintEvent(QPaintEvent* event) {
    m_asksForRows = false;
    if (CRowControl* owner = control()) {
        NMLVCUSTOMDRAW draw{};
        draw.nmcd.dwDrawStage = CDDS_PREPAINT;
        draw.nmcd.rc = fromQt(viewport()->rect());
        // The answer holds for this painting only; without the flag drawRow does not ask for
        // colours.
        m_asksForRows =
            owner->sendNotify(draw.nmcd.hdr, static_cast<int>(NM_CUSTOMDRAW)) & CDRF_NOTIFYITEMDRAW;
    }
    // This painter is gone at the end of the statement; a widget can have just one active at a
    // time.
    QPainter(viewport()).fillRect(event->rect(), color(QPalette::Base));
    paintRows(event);
}

// The arrow that unfolds an item, and its state image.
void RowView::drawDecorations(QPainter* painter, const QStyleOptionViewItem& option,
                              const QModelIndex& cell) const {
    if (cell.data(HasChildrenRole).toBool()) {
        QStyleOptionViewItem branch = option;
        // At depth 2 and an indentation of 20 the arrow lies from 40 to 60, and the state image
        // follows it.
        branch.rect.setLeft(option.rect.left() + cell.data(DepthRole).toInt() * indentation());
        branch.rect.setWidth(indentation());
        branch.state = QStyle::State_Item | QStyle::State_Children | (option.state & QStyle::State_Enabled);
        branch.state.setFlag(QStyle::State_Open, cell.data(IsOpenRole).toBool());
        style()->drawPrimitive(QStyle::PE_IndicatorBranch, &branch, painter, this);
    }
    if (const int width = stateImageWidth(*this, cell)) {
        const QImage state = image(LVSIL_STATE, cell.data(StateImageRole).toInt());
        // Measured back from where the label begins, as the state image is the last thing before
        // it.
        painter->drawImage(option.rect.left() + decorationWidth(cell) - width,
                           option.rect.center().y() - state.height() / 2, state);
    }
}

void RowView::drawRow(QPainter* painter, const QStyleOptionViewItem& row, const QModelIndex& index) const {
    CRowControl* const owner = control();
    if (!owner) return;
    QRect whole;
    for (int column = 0; column != header()->count(); ++column)
        whole |= visualRect(index.siblingAtColumn(column));

    const auto [item, data] = owner->identity(index.row());
    bool selected = selectionModel()->isSelected(index);
    const bool isCurrent = index.row() == currentIndex().row() && hasFocus();
    // With a height of its own a row is drawn wholly by the control; custom colours and the
    // delegate are passed over.
    if (ownHeight) {
        CDC dc(*painter);
        const UINT state =
            (selected ? ODS_SELECTED : 0) | (isCurrent ? ODS_FOCUS : 0) | (isEnabled() ? 0 : ODS_DISABLED);
        DRAWITEMSTRUCT draw{static_cast<UINT>(index.row()), state, &dc, fromQt(whole),
                            static_cast<UINT_PTR>(data)};
        guarded([&] { owner->drawItself(draw); });
        return;
    }

    m_text = color(QPalette::Text);
    m_background = QColor();
    if (m_asksForRows) {
        const UINT state = (selected ? CDIS_SELECTED : 0) | (isCurrent ? CDIS_FOCUS : 0);
        const COLORREF text = fromQt(m_text), background = fromQt(color(QPalette::Base));
        NMLVCUSTOMDRAW draw{{{}, CDDS_ITEMPREPAINT, fromQt(whole), item, state, data}, text, background};
        owner->sendNotify(draw.nmcd.hdr, static_cast<int>(NM_CUSTOMDRAW));
        selected = draw.nmcd.uItemState & CDIS_SELECTED;
        // Only a colour that the handler really altered is taken over. An untouched background
        // stays invalid, so the delegate sets no brush.
        if (draw.clrText != text) m_text = toQtColor(draw.clrText);
        if (draw.clrTextBk != background) m_background = toQtColor(draw.clrTextBk);
    }

    for (int i = 0; i != header()->count(); ++i) {
        // Counts in the order on screen, which differs from the model's once columns are moved.
        const QModelIndex cell = index.siblingAtColumn(header()->logicalIndex(i));
        QStyleOptionViewItem option = row;
        option.rect = visualRect(cell);
        if (!option.rect.intersects(viewport()->rect())) continue;
        option.state.setFlag(QStyle::State_Selected, selected);
        option.state.setFlag(QStyle::State_HasFocus, isCurrent);
        if (hasGrid && option.decorationPosition == QStyleOptionViewItem::Left) { // a table
            painter->setPen(palette().color(QPalette::Midlight));
            painter->drawLine(option.rect.bottomLeft(), option.rect.bottomRight());
            painter->drawLine(option.rect.topRight(), option.rect.bottomRight());
            // Keeps the cell's own painting off the lines: a cell of 100 by 20 leaves 99 by 19.
            option.rect.adjust(0, 0, -1, -1);
        }
        if (cell.column() == 0) {
            // Needs the full cell, so it comes before the left edge is moved to the label.
            drawDecorations(painter, option, cell);
            option.rect.setLeft(option.rect.left() + decorationWidth(cell));
        }
        itemDelegate()->paint(painter, option, cell);
    }
    // Otherwise cellOption would later give other rows the colours of this one.
    m_text = m_background = QColor();
}

// The program hears of the end when the field is gone, so that it can open the next one at once.
void RowView::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint) {
    // The hint is dropped, so Qt does not go on to edit a neighbouring row by itself.
    QTreeView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    CRowControl* const owner = control();
    // Another editor, or a field that has already been replaced, is not reported.
    if (!owner || owner->m_labelEdit.widget() != editor) return;
    owner->m_labelEdit.DestroyWindow();
    // Emptied before the program is told, since it may start the next edit from there.
    const std::optional<CString> text = std::exchange(m_newLabel, std::nullopt);
    // After stopLabelEdit `edited` is invalid and the program hears nothing.
    if (edited.isValid()) guarded([&] { owner->labelEditEnds(text); });
}
