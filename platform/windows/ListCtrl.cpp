/*
 * Keeps the rows and columns of a list in a Qt model and lets a ListView show them as a table or
 * as icons. The CListCtrl methods change the model, its header or the view's selection model, and
 * the signals of the view go back to the program as notifications. Texts and pictures may be left
 * open; the model then asks the program for them whenever they are needed. A notification handler
 * may change the list or destroy the window, so code that goes on after one checks the window
 * handle and looks rows up again. Without a widget the public calls return a neutral value.
 */
#include "platform/windows/ListCtrl.h"

#include "platform/windows/Convert.h"
#include "platform/windows/ListView.h"

#include <QHeaderView>
#include <QScrollBar>
#include <algorithm>
#include <climits>
#include <memory>
#include <unordered_map>
#include <vector>

IMPLEMENT_DYNAMIC(CListCtrl, CRowControl)

class ListModel : public QAbstractTableModel {
public:
    // Held by unique_ptr, so a Row keeps its address while the vector grows or is sorted.
    // reorder() relies on that to find rows again.
    struct Row {
        // May be shorter than the number of columns. A place that is missing counts as empty,
        // while a place without a value makes text() ask.
        std::vector<std::optional<CString>> texts; // without one it is asked for
        int image = I_IMAGECALLBACK;
        UINT stateImage = 0;
        UINT_PTR data = 0;
    };
    struct Column {
        QString heading;
        Qt::Alignment alignment;
        int width = -1; // that the program wants, once there are several
    };

    std::vector<std::unique_ptr<Row>> rows;
    std::vector<Column> columns;

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : static_cast<int>(rows.size());
    }
    // Icons have names without any column.
    int columnCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : std::max(static_cast<int>(columns.size()), 1);
    }
    // The model lets everything be edited; the edit triggers that styleChanged() sets decide
    // whether the user can start it.
    Qt::ItemFlags flags(const QModelIndex& index) const override {
        return QAbstractTableModel::flags(index) | Qt::ItemIsEditable | Qt::ItemNeverHasChildren;
    }

    QVariant headerData(int column, Qt::Orientation, int role) const override {
        // The cast turns a negative column into a huge one, so this one test covers both ends. It
        // also covers the column that columnCount() reports while there is none.
        if (static_cast<std::size_t>(column) >= columns.size()) return {};
        const Column& found = columns[static_cast<std::size_t>(column)];
        if (role == Qt::DisplayRole) return found.heading;
        if (role == Qt::TextAlignmentRole) return QVariant::fromValue(found.alignment | Qt::AlignVCenter);
        return {};
    }

    const Row* row(int index) const {
        // Null for an index out of range. The public methods lean on this instead of testing the
        // range themselves.
        return index >= 0 && index < rowCount() ? rows[static_cast<std::size_t>(index)].get() : nullptr;
    }
    Row* row(int index) { return const_cast<Row*>(std::as_const(*this).row(index)); }

    QVariant data(const QModelIndex& index, int role) const override {
        const Row* const found = row(index.row());
        if (!found) return {};
        switch (role) {
        case Qt::DisplayRole:
            return toShown(text(index.row(), index.column()));
        case Qt::EditRole:
            return toQt(text(index.row(), index.column()));
        case Qt::ToolTipRole: // what is cut off can be read all the same
            // Only a text wider than its cell gets a tooltip: one that needs 120 pixels in a
            // column of 80 does, one that needs 60 does not.
            return view().sizeHintForIndex(index).width() > view().visualRect(index).width()
                       ? data(index, Qt::DisplayRole)
                       : QVariant();
        case Qt::TextAlignmentRole:
            return view().hasIcons() ? QVariant::fromValue(Qt::AlignHCenter | Qt::AlignTop)
                                     : headerData(index.column(), Qt::Horizontal, role);
        case RowView::PictureRole:
            return index.column() == 0 ? view().image(imageList(), image(index.row())) : QVariant();
        case RowView::StateImageRole:
            return found->stateImage;
        }
        return {};
    }

    CString text(int index, int column) const {
        const Row* const found = row(index);
        const auto place = static_cast<std::size_t>(column);
        // A negative column becomes huge here and so ends as an empty text too.
        if (!found || place >= found->texts.size()) return {};
        if (found->texts[place]) return *found->texts[place];
        // The handler may point pszText to a text of its own or to info.text. The returned CString
        // is therefore built while info still exists. The answer is not kept, so the next call
        // asks again.
        NMLVDISPINFO info{{}, {LVIF_TEXT, index, column, "", 0, static_cast<LPARAM>(found->data)}, {}};
        ask(info);
        return info.item.pszText;
    }
    int imageList() const { return view().hasIcons() ? LVSIL_NORMAL : LVSIL_SMALL; }
    int image(int index) const {
        const Row* const found = row(index);
        // The row must exist; data() has checked it. The program is asked only if there is an
        // image list for the present mode, since otherwise no picture could be drawn from the
        // answer.
        if (found->image != I_IMAGECALLBACK || !view().images[imageList()]) return found->image;
        NMLVDISPINFO info{{}, {LVIF_IMAGE, index, 0, "", -1, static_cast<LPARAM>(found->data)}, {}};
        ask(info);
        return info.item.iImage;
    }
    void ask(NMLVDISPINFO& info) const {
        // Without a control nobody answers and info keeps what the caller put in, an empty text or
        // the image -1.
        if (auto* list = static_cast<CListCtrl*>(view().control()))
            list->sendNotify(info.hdr, static_cast<int>(LVN_GETDISPINFO));
    }
    // The model has to be a child of its ListView, because this is its only way to the view and
    // from there to the control.
    ListView& view() const { return *static_cast<ListView*>(QObject::parent()); }

    // Who cannot be seen need not be told about.
    void changed() { view().viewport()->update(); }

    void insertColumn(int column, const QString& heading, Qt::Alignment alignment) {
        // columnCount() has been reporting one column already, so announcing an insertion would
        // make the view count two. The texts that rows have at place 0 now belong to this column.
        if (columns.empty()) { // the one that is always there gets its heading
            columns.push_back({heading, alignment});
            Q_EMIT headerDataChanged(Qt::Horizontal, 0, 0);
            return;
        }
        beginInsertColumns({}, column, column);
        columns.insert(columns.begin() + column, {heading, alignment});
        // Moves later texts along with their columns: inserting at 1 turns {a, b} into {a, empty,
        // b}. A row with fewer texts needs nothing, as its missing places count as empty.
        for (const auto& row : rows)
            if (static_cast<std::size_t>(column) < row->texts.size())
                row->texts.insert(row->texts.begin() + column, CString());
        endInsertColumns();
    }
    void insertRow(int index, const char* text, int image) {
        auto row = std::make_unique<Row>();
        // A row starts with its text for column 0, and no method takes that place away.
        // InsertItem() reads texts[0] without a test because of this.
        row->texts.push_back(toStored(text));
        row->image = image;
        beginInsertRows({}, index, index);
        rows.insert(rows.begin() + index, std::move(row));
        endInsertRows();
    }
    bool removeRow(int index) {
        if (!row(index)) return false;
        beginRemoveRows({}, index, index);
        rows.erase(rows.begin() + index);
        endRemoveRows();
        return true;
    }
    void clear() {
        // With no rows the range below would run from 0 to -1, which Qt does not accept.
        if (rows.empty()) return;
        beginRemoveRows({}, 0, rowCount() - 1); // a reset would forget how wide the columns are
        rows.clear();
        endRemoveRows();
    }
    bool setText(int index, int column, const char* text) {
        Row* const found = row(index);
        // Column 0 is accepted even before a column is inserted, since names of icons are kept
        // there.
        if (!found || column < 0 || column >= std::max(columnCount(), 1)) return false;
        const auto place = static_cast<std::size_t>(column);
        // The gaps are filled with empty texts: setting column 3 of a row with one text makes four
        // places, with 1 and 2 empty. Filled without a value, they would make text() ask the
        // program.
        if (place >= found->texts.size()) found->texts.resize(place + 1, CString());
        found->texts[place] = toStored(text);
        changed();
        return true;
    }
    static std::optional<CString> toStored(const char* text) {
        // Compares the pointer, not the characters: LPSTR_TEXTCALLBACK is a mark that must not be
        // read as a text.
        return text == LPSTR_TEXTCALLBACK ? std::nullopt : std::optional<CString>(text);
    }

    // Texts and selection follow their rows.
    template <class Less> void reorder(Less less) {
        // Has to come before the indexes are collected, because views make their own positions
        // persistent on this signal. layoutChanged() at the end lets them take the new places.
        Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
        const QModelIndexList before = persistentIndexList();
        std::vector<const Row*> followed;
        // Remembers the Row behind each persistent index, as the row numbers lose their meaning
        // with the sort.
        for (const QModelIndex& index : before) followed.push_back(row(index.row()));
        // Stable, so rows that compare equal keep their order, and sorting by one column after
        // another works.
        std::ranges::stable_sort(rows, less);
        // Gives the new index of each Row by its address. If the Row of a persistent index at 2 is
        // sorted to the front, places holds 0 for it and the index becomes 0.
        std::unordered_map<const Row*, int> places;
        for (int i = 0; i != rowCount(); ++i) places[rows[static_cast<std::size_t>(i)].get()] = i;
        QModelIndexList after;
        for (qsizetype i = 0; i != before.size(); ++i)
            after << index(places[followed[static_cast<std::size_t>(i)]], before[i].column());
        changePersistentIndexList(before, after);
        Q_EMIT layoutChanged({}, VerticalSortHint);
    }
};

// Needs a widget; callers test widget() first.
static ListModel& model(const CListCtrl& list) {
    return *static_cast<ListModel*>(static_cast<RowView*>(list.widget())->model());
}

// --------------------------------------------------------------------------------------------------- window

QWidget* CListCtrl::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const view = new ListView(parent, new ListModel);
    view->header()->setSectionsClickable(true);
    // ListView::updateGeometries() widens a single column itself. Stretching by the header would
    // also override the width set for the last of several columns.
    view->header()->setStretchLastSection(false);
    // The order on the screen stays that of the model, so GetItemRect() can take the first and
    // last column as the row's ends.
    view->header()->setSectionsMovable(false);
    return view;
}

// Works everything out from the present style and ignores the old one, which is why attached() can
// call it with 0 for the first setup.
void CListCtrl::styleChanged(DWORD) {
    const DWORD style = GetStyle();
    // LVS_ICON is 0 and cannot be tested as a bit, so the absence of LVS_REPORT stands for it.
    const bool hasIcons = !(style & LVS_REPORT);
    static_cast<ListView*>(view())->setHasIcons(hasIcons);
    view()->setHeaderHidden(hasIcons || style & LVS_NOCOLUMNHEADER);
    view()->setSelectionMode(style & LVS_SINGLESEL ? QTreeView::SingleSelection
                                                   : QTreeView::ExtendedSelection);
    view()->setEditTriggers(style & LVS_EDITLABELS ? QTreeView::SelectedClicked | QTreeView::EditKeyPressed
                                                   : QTreeView::NoEditTriggers);
    view()->ownHeight = 0;
    if (style & LVS_OWNERDRAWFIXED) {
        // Offers the font's height plus 4 as a default, 20 for a font of 16 pixels, which remains
        // if the handler does not set itemHeight.
        MEASUREITEMSTRUCT measure{static_cast<UINT>(view()->fontMetrics().height() + 4)};
        SendMessage(WM_MEASUREITEM, 0, reinterpret_cast<LPARAM>(&measure));
        view()->ownHeight = static_cast<int>(measure.itemHeight);
    }
    view()->scheduleDelayedItemsLayout();
}

void CListCtrl::attached() {
    RowView* const rows = view();
    styleChanged(0);
    QObject::connect(rows->header(), &QHeaderView::sectionClicked, link(), [this](int column) {
        NMLISTVIEW click{{}, -1, column, 0, 0, {}};
        sendNotify(click.hdr, static_cast<int>(LVN_COLUMNCLICK));
    });
    QObject::connect(rows, &QTreeView::doubleClicked, link(), [this](const QModelIndex& index) {
        NMLISTVIEW click{{}, index.row(), index.column(), 0, 0, {}};
        // The signal brings only the index, so the place is taken from the cursor and converted to
        // client coordinates.
        click.ptAction = fromQt(clientWidget()->mapFromGlobal(QCursor::pos()));
        sendNotify(click.hdr, static_cast<int>(NM_DBLCLK));
    });
    QObject::connect(rows->selectionModel(), &QItemSelectionModel::selectionChanged, link(),
                     [this](const QItemSelection& selected, const QItemSelection& deselected) {
                         // Copied because a handler may destroy this window, after which no member
                         // may be touched. The loop below tests the handle before every row.
                         const HWND self = GetSafeHwnd();
                         // Deselected rows are told first. When the selection moves from row 3 to
                         // 5, the program hears of 3 and then of 5.
                         for (const auto* ranges : {&deselected, &selected})
                             for (const QItemSelectionRange& range : *ranges)
                                 for (int row = range.top(); row <= range.bottom() && IsWindow(self); ++row) {
                                     // The XOR yields the opposite as the old state: a selected
                                     // row has new 2 and old 0, a deselected one new 0 and old 2.
                                     const UINT state = ranges == &selected ? LVIS_SELECTED : 0;
                                     NMLISTVIEW change{{}, row, 0, state, state ^ LVIS_SELECTED, {}};
                                     sendNotify(change.hdr, static_cast<int>(LVN_ITEMCHANGED));
                                 }
                     });
    // Fires for every change of the value, so the program also gets WM_VSCROLL when Scroll() moves
    // the bar.
    QObject::connect(rows->verticalScrollBar(), &QScrollBar::valueChanged, link(),
                     [this](int value) { SendMessage(WM_VSCROLL, MAKEWPARAM(SB_THUMBPOSITION, value)); });
}

DWORD CListCtrl::SetExtendedStyle(DWORD style) {
    if (!widget()) return 0;
    // Whole rows are selected in any case, so that style is reported whatever was set before.
    const DWORD old = LVS_EX_FULLROWSELECT | (view()->hasGrid ? LVS_EX_GRIDLINES : 0);
    view()->hasGrid = style & LVS_EX_GRIDLINES;
    clientWidget()->update();
    return old;
}

// -------------------------------------------------------------------------------------------------- columns

int CListCtrl::InsertColumn(int column, const char* heading, int format, int width) {
    if (!widget()) return -1;
    ListModel& list = model(*this);
    // A negative column goes to the front and one that is too large to the end; the returned index
    // is the one really used.
    column = std::clamp(column, 0, static_cast<int>(list.columns.size()));
    // In the order of LVCFMT_LEFT, LVCFMT_RIGHT and LVCFMT_CENTER, whose values are 0, 1 and 2.
    static constexpr Qt::Alignment alignments[] = {Qt::AlignLeft, Qt::AlignRight, Qt::AlignHCenter};
    list.insertColumn(column, toQt(heading), alignments[format & 3]);
    if (width >= 0) SetColumnWidth(column, width);
    if (list.columns.size() == 2) { // the first one does not follow the list's width any more
        // With two columns, the older one is at 1 if the new one went to 0, and at 0 otherwise. In
        // a list 400 wide, a first column set to 100 was stretched to 400 and now gets its 100.
        const int first = 1 - column, wanted = list.columns[static_cast<std::size_t>(first)].width;
        SetColumnWidth(first, wanted >= 0 ? wanted : view()->header()->defaultSectionSize());
    }
    return column;
}

int CListCtrl::GetColumnWidth(int column) const {
    return widget() ? view()->header()->sectionSize(column) : 0;
}

BOOL CListCtrl::SetColumnWidth(int column, int width) {
    // Tests the model's own columns, not columnCount(), so the column that exists only for icon
    // names has no width to set.
    if (!widget() || column < 0 || static_cast<std::size_t>(column) >= model(*this).columns.size())
        return FALSE;
    width = std::max(width, 0);
    // Kept beside the header's size, because a single column is stretched at the next layout and
    // its wanted width would be lost.
    model(*this).columns[static_cast<std::size_t>(column)].width = width;
    view()->header()->resizeSection(column, width);
    return TRUE;
}

void CListCtrl::SetMinColumnWidth(int width) {
    if (widget()) view()->header()->setMinimumSectionSize(width);
}

// ----------------------------------------------------------------------------------------------------- rows

int CListCtrl::GetItemCount() const { return widget() ? model(*this).rowCount() : 0; }

int CListCtrl::InsertItem(int row, const char* text, int image) {
    if (!widget()) return -1;
    ListModel& list = model(*this);
    row = std::clamp(row, 0, list.rowCount());
    // A text that is still to be asked for cannot be compared, so such a row goes where the caller
    // put it. Otherwise the given row is ignored.
    if (GetStyle() & LVS_SORTASCENDING && text != LPSTR_TEXTCALLBACK) {
        // Finds the first greater text, which puts equal ones behind each other: "Elm" goes to 2
        // among Ash, elm, oak. Rows whose text is asked for count as greater, so the new row lands
        // before them. The search needs rows that are already in this order.
        const auto place = std::upper_bound(
            list.rows.begin(), list.rows.end(), text, [](const char* wanted, const auto& other) {
                return !other->texts[0] || other->texts[0]->CompareNoCase(wanted) > 0;
            });
        row = static_cast<int>(place - list.rows.begin());
    }
    list.insertRow(row, text, image);
    return row;
}

// Who hears that a selected row goes may change the list in turn. So that is told before anything changes.
BOOL CListCtrl::DeleteItem(int row) {
    const HWND self = GetSafeHwnd();
    // A negative row is refused first, since -1 would deselect all rows in SetItemState().
    // Deselecting sends LVN_ITEMCHANGED while the row still exists, and the handler may destroy
    // the window.
    if (row < 0 || !SetItemState(row, 0, LVIS_SELECTED) || !IsWindow(self)) return FALSE;
    ListModel& list = model(*this);
    if (view()->edited.row() == row) stopLabelEdit();
    QItemSelectionModel& selection = *view()->selectionModel();
    if (selection.currentIndex().row() == row) // the view would select the next row, not only go there
        selection.setCurrentIndex(list.index(row + 1 < list.rowCount() ? row + 1 : row - 1, 0),
                                  QItemSelectionModel::NoUpdate);
    // Tests the row once more, so the result is FALSE if a handler has shortened the list below
    // it.
    return list.removeRow(row);
}

BOOL CListCtrl::DeleteAllItems() {
    const HWND self = GetSafeHwnd();
    // Clearing the selection reports each selected row while its data can still be read.
    // SetItemState() also refuses when there is no widget.
    if (!SetItemState(-1, 0, LVIS_SELECTED) || !IsWindow(self)) return FALSE;
    stopLabelEdit();
    model(*this).clear();
    return TRUE;
}

CString CListCtrl::GetItemText(int row, int column) const {
    return widget() ? model(*this).text(row, column) : CString();
}

BOOL CListCtrl::SetItemText(int row, int column, const char* text) {
    return widget() && model(*this).setText(row, column, text);
}

UINT_PTR CListCtrl::GetItemData(int row) const {
    const ListModel::Row* const found = widget() ? model(*this).row(row) : nullptr;
    // A row that does not exist gives 0, the same as one whose data was never set.
    return found ? found->data : 0;
}

BOOL CListCtrl::SetItemData(int row, UINT_PTR data) {
    ListModel::Row* const found = widget() ? model(*this).row(row) : nullptr;
    if (found) found->data = data;
    return found != nullptr;
}

UINT CListCtrl::GetItemState(int row, UINT mask) const {
    const ListModel::Row* const found = widget() ? model(*this).row(row) : nullptr;
    if (!found) return 0;
    const QItemSelectionModel& selection = *view()->selectionModel();
    // Puts the whole state together and then cuts it down to what was asked. State image 2 on a
    // selected row without focus gives 0x2002, and with the mask LVIS_SELECTED just 0x0002.
    return mask & (INDEXTOSTATEIMAGEMASK(found->stateImage) |
                   (selection.currentIndex().row() == row ? LVIS_FOCUSED : 0) |
                   (selection.isSelected(model(*this).index(row, 0)) ? LVIS_SELECTED : 0));
}

BOOL CListCtrl::SetItemState(int row, UINT state, UINT mask) {
    if (!widget()) return FALSE;
    if (row == -1) { // all of them
        if (mask & LVIS_SELECTED && state & LVIS_SELECTED) view()->selectAll();
        if (mask & LVIS_SELECTED && !(state & LVIS_SELECTED)) view()->clearSelection();
        return TRUE;
    }
    ListModel::Row* const found = model(*this).row(row);
    if (!found) return FALSE;
    const QModelIndex index = model(*this).index(row, 0);
    QItemSelectionModel& selection = *view()->selectionModel();
    if (mask & LVIS_STATEIMAGEMASK) {
        // The image number sits in bits 12 to 15, so 0x2000 stores 2. This does not pass through
        // the selection model, so it needs its own repaint.
        found->stateImage = (state & LVIS_STATEIMAGEMASK) >> 12;
        model(*this).changed();
    }
    // Focus can be given but not taken away here: a state without LVIS_FOCUSED does nothing.
    // NoUpdate leaves the selection as it is.
    if (mask & state & LVIS_FOCUSED) selection.setCurrentIndex(index, QItemSelectionModel::NoUpdate);
    if (mask & LVIS_SELECTED) {
        // The selection model does not know the view's mode. In a list with single selection the
        // old row has to be cleared along with the new selection, or both would stay selected.
        const bool replaces = view()->selectionMode() == QTreeView::SingleSelection;
        selection.select(index,
                         QItemSelectionModel::Rows | (!(state & LVIS_SELECTED) ? QItemSelectionModel::Deselect
                                                      : replaces ? QItemSelectionModel::ClearAndSelect
                                                                 : QItemSelectionModel::Select));
    }
    return TRUE;
}

int CListCtrl::GetNextItem(int after, int flags) const {
    if (!widget()) return -1;
    if (flags & LVNI_FOCUSED) {
        // One row at most has the focus, so it counts only if it lies behind `after`. A loop that
        // passes the last result back therefore ends.
        const int current = view()->currentIndex().row();
        return current > after && (!(flags & LVNI_SELECTED) || GetItemState(current, LVIS_SELECTED)) ? current
                                                                                                     : -1;
    }
    if (!(flags & LVNI_SELECTED)) return after + 1 < GetItemCount() ? after + 1 : -1;
    int next = INT_MAX;
    // The ranges come in no particular order, so all are looked through for the smallest row
    // behind `after`. With 2 to 4 and 7 selected, 3 gives 4, and 4 gives 7.
    for (const QItemSelectionRange& range : view()->selectionModel()->selection())
        if (range.bottom() > after) next = std::min(next, std::max(range.top(), after + 1));
    return next == INT_MAX ? -1 : next;
}

int CListCtrl::GetSelectedCount() const {
    int count = 0;
    if (widget())
        for (const QItemSelectionRange& range : view()->selectionModel()->selection())
            count += range.height();
    return count;
}

BOOL CListCtrl::SortItems(int (*compare)(LPARAM, LPARAM, LPARAM), LPARAM sortData) {
    if (!widget()) return FALSE;
    // Turns the three-way answer into the "less" that the sort needs. `compare` must be
    // consistent, and it sees only the data of the rows, so rows that all have 0 look alike to it.
    model(*this).reorder([&](const auto& a, const auto& b) {
        return compare(static_cast<LPARAM>(a->data), static_cast<LPARAM>(b->data), sortData) < 0;
    });
    return TRUE;
}

// --------------------------------------------------------------------------------------------------- places

int CListCtrl::GetTopIndex() const {
    if (!widget()) return 0;
    // Changes only schedule a layout. Carrying it out now makes the places below match the present
    // rows.
    view()->executeDelayedItemsLayout();
    return std::max(view()->indexAt({0, 0}).row(), 0);
}

int CListCtrl::GetCountPerPage() const {
    // Leaves early because the size of the first row is the measure for all the others.
    if (!GetItemCount()) return 0;
    const QSize room = clientWidget()->size(), item = view()->visualRect(model(*this).index(0, 0)).size();
    const int across = model(*this).view().hasIcons() ? std::max(room.width() / item.width(), 1) : 1;
    // Counts whole lines only: a room 110 high with rows of 20 holds 5. Icons of 100 by 50 in a
    // room of 350 by 300 give 3 across and 6 lines, so 18.
    return room.height() / std::max(item.height(), 1) * across;
}

BOOL CListCtrl::EnsureVisible(int row, BOOL) {
    if (!widget() || !model(*this).row(row)) return FALSE;
    view()->scrollTo(model(*this).index(row, 0));
    return TRUE;
}

BOOL CListCtrl::Scroll(CSize pixels) {
    if (!widget()) return FALSE;
    // The layout sets the ranges of the bars, and setValue() keeps to them, so an outdated range
    // would cut the movement short.
    view()->executeDelayedItemsLayout();
    QScrollBar &across = *view()->horizontalScrollBar(), &down = *view()->verticalScrollBar();
    across.setValue(across.value() + pixels.cx);
    down.setValue(down.value() + pixels.cy);
    return TRUE;
}

int CListCtrl::HitTest(CPoint point) const {
    if (!widget()) return -1;
    view()->executeDelayedItemsLayout();
    // A point beside the rows gives an invalid index, whose row is -1.
    return view()->indexAt(toQt(point)).row();
}

BOOL CListCtrl::GetItemRect(int row, RECT* rect) const {
    CRect first, last;
    // The model reports at least one column, so 0 means that there is no widget.
    const int columns = widget() ? model(*this).columnCount() : 0;
    if (!columns || !GetSubItemRect(row, 0, first) || !GetSubItemRect(row, columns - 1, last)) return FALSE;
    *rect = {first.left, first.top, last.right, first.bottom};
    return TRUE;
}

BOOL CListCtrl::GetSubItemRect(int row, int column, RECT* rect) const {
    const QModelIndex index = widget() ? model(*this).index(row, column) : QModelIndex();
    // The model gives an invalid index for a row or column out of range, so no further test is
    // needed.
    if (!index.isValid()) return FALSE;
    view()->executeDelayedItemsLayout();
    *rect = fromQt(view()->visualRect(index));
    return TRUE;
}

// --------------------------------------------------------------------------------------------- for the view

CRowControl::Identity CListCtrl::identity(int row) const {
    return {static_cast<UINT_PTR>(row), static_cast<LPARAM>(GetItemData(row))};
}

CEdit* CListCtrl::EditLabel(int row) { return widget() && editLabel(row) ? GetEditControl() : nullptr; }

bool CListCtrl::labelEditBegins(int row) {
    NMLVDISPINFO info{{}, {0, row, 0, "", 0, static_cast<LPARAM>(GetItemData(row))}, {}};
    // The program forbids the edit by answering with something other than 0.
    return !sendNotify(info.hdr, static_cast<int>(LVN_BEGINLABELEDIT));
}

void CListCtrl::labelEditEnds(const std::optional<CString>& text) {
    // The handler may sort or delete rows. If row 4 is edited and the handler deletes row 1, the
    // text goes to row 3 below. If the edited row itself goes, its row is -1 and SetItemText()
    // changes nothing.
    const QPersistentModelIndex edited = view()->edited; // follows its row, and ends with it
    const int row = edited.row();
    NMLVDISPINFO info{
        {},
        {LVIF_TEXT, row, 0, text ? text->GetString() : nullptr, 0, static_cast<LPARAM>(GetItemData(row))},
        {}};
    const HWND self = GetSafeHwnd();
    // The program is told of a cancelled edit as well, with a null text. The new text is stored
    // only if the answer is not 0, there is a text, and the window has survived the handler; the
    // handle is tested before any member is used again.
    if (sendNotify(info.hdr, static_cast<int>(LVN_ENDLABELEDIT)) && text && IsWindow(self))
        SetItemText(edited.row(), 0, *text);
}
