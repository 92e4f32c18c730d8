/*
 * Keeps a tree of TreeItem nodes and shows it as a flat list of rows. CTreeCtrl changes the nodes
 * and reports it with changed; TreeModel rebuilds the rows in update, at the latest when the event
 * loop gets to it, and TreeView turns keys and clicks into calls on the control. A handle is the
 * address of a node and holds until that node is removed. Code that uses row numbers has to call
 * update first. A notification may delete items or the window, so what goes on after one has to
 * check both.
 */
#include "platform/windows/TreeCtrl.h"

#include "platform/windows/Convert.h"
#include "platform/windows/RowView.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>
#include <list>
#include <memory>
#include <vector>

IMPLEMENT_DYNAMIC(CTreeCtrl, CRowControl)

struct TreeItem {
    std::optional<CString> text; // without one it is asked for
    // The callback value means that the program is asked for the picture whenever it is needed.
    int image = I_IMAGECALLBACK, selectedImage = I_IMAGECALLBACK;
    UINT state = 0; // TVIS_BOLD, TVIS_EXPANDED and the state image
    UINT_PTR data = 0;

    TreeItem* parent = nullptr;
    // A list leaves its elements where they are when others come, go or are sorted. Handles and
    // the iterators in `place` rest on this.
    std::list<TreeItem> children;
    // With it an item reaches its siblings and is erased without a search.
    std::list<TreeItem>::iterator place; // among its siblings
    // It belongs to the last update and may be out of date after a change.
    int row = -1;                        // where the view has it, or -1
    std::shared_ptr<void> life;          // made for the first to ask
};

// Handlers may delete the items that they hear of. Whoever goes on with one afterwards asks this first.
static std::weak_ptr<void> lifeOf(TreeItem& item) {
    // Only the item holds the shared pointer, so the weak one expires when the item is destroyed.
    // Items that nobody asks about cost no allocation.
    if (!item.life) item.life = std::make_shared<char>();
    return item.life;
}

// The rows that are not folded away, in order. They are counted anew when somebody looks, not with each
// change, so that a program may put in 100,000 items one by one.
class TreeModel : public QAbstractTableModel {
public:
    // Not shown and not counted: it is the parent of the top items, and its own parent is null.
    TreeItem root;
    TreeItem *selected = nullptr, *dropTarget = nullptr;
    // Counts the folded items too, unlike rowCount.
    int count = 0;

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : static_cast<int>(m_rows.size());
    }
    int columnCount(const QModelIndex& = {}) const override { return 1; }
    Qt::ItemFlags flags(const QModelIndex& index) const override {
        // To Qt the rows are a flat table; depth and buttons reach the view through the roles of
        // RowView.
        return QAbstractTableModel::flags(index) | Qt::ItemIsEditable | Qt::ItemNeverHasChildren;
    }
    TreeItem* item(int row) const {
        // Null for a row out of range, such as the -1 of an invalid index, and for one whose item
        // was removed since the last update.
        return row >= 0 && row < rowCount() ? m_rows[static_cast<std::size_t>(row)] : nullptr;
    }

    QVariant data(const QModelIndex& index, int role) const override {
        const TreeItem* const found = item(index.row());
        if (!found) return {};
        switch (role) {
        case Qt::DisplayRole:
            return toShown(text(*found));
        case Qt::EditRole:
            return toQt(text(*found));
        case RowView::PictureRole:
            return view().image(TVSIL_NORMAL, image(*found));
        case Qt::FontRole: {
            QFont font = view().font();
            font.setBold(found->state & TVIS_BOLD);
            return font;
        }
        case RowView::StateImageRole:
            // The number of the state image starts at bit 12: 0x2000 is image 2.
            return found->state >> 12;
        case RowView::DepthRole: {
            int depth = 0;
            // A top item has depth 0, a child of its child 2.
            for (const TreeItem* parent = found->parent; parent != &root; parent = parent->parent) ++depth;
            return depth;
        }
        case RowView::HasChildrenRole:
            return !found->children.empty();
        case RowView::IsOpenRole:
            return (found->state & TVIS_EXPANDED) != 0;
        case RowView::IsDropTargetRole:
            return found == dropTarget;
        }
        return {};
    }

    CString text(const TreeItem& item) const {
        // The answer is copied into a CString at once and not stored in the item, so the program
        // is asked again next time.
        return item.text ? *item.text : CString(ask(item, TVIF_TEXT).pszText);
    }
    int image(const TreeItem& item) const {
        const bool isSelected = &item == selected;
        const int own = isSelected ? item.selectedImage : item.image;
        // Without an image list the program is not asked, as there would be nothing to draw.
        if (own != I_IMAGECALLBACK || !view().images[TVSIL_NORMAL]) return own;
        const TVITEM answer = ask(item, isSelected ? TVIF_SELECTEDIMAGE : TVIF_IMAGE);
        return isSelected ? answer.iSelectedImage : answer.iImage;
    }

    // The cast rests on the view being the model's QObject parent. The name is qualified because
    // the model's own parent function, which takes an index, hides the other one.
    RowView& view() const { return *static_cast<RowView*>(QObject::parent()); }
    void repaint() { view().viewport()->update(); }

    // The rows are not right any more. They may wait until something asks for them.
    void changed() {
        // Only the first change after an update queues a call; the flag holds back the others.
        if (!std::exchange(m_isStale, true)) {
            QMetaObject::invokeMethod(
                this, [this] { update(); }, Qt::QueuedConnection);
            repaint();
        }
    }
    void update() {
        // Costs nothing when the rows are right, so callers need not check. The queued call ends
        // here, too, if somebody has asked earlier.
        if (!std::exchange(m_isStale, false)) return;
        // Has to come before the persistent indexes are read and rows move; layoutChanged closes
        // the change.
        Q_EMIT layoutAboutToBeChanged();
        const QModelIndexList before = persistentIndexList();
        std::vector<TreeItem*> followed;
        // The items behind Qt's persistent indexes are noted while the old row numbers still hold.
        // A removed item gives null here, and its index becomes invalid below.
        for (const QModelIndex& index : before) followed.push_back(item(index.row()));
        // All rows are reset first, so that items which are folded away now end with -1. The nulls
        // are what remove has left.
        for (TreeItem* item : m_rows)
            if (item) item->row = -1;
        m_rows.clear();
        for (TreeItem* item = next(&root); item; item = next(item)) {
            item->row = static_cast<int>(m_rows.size());
            m_rows.push_back(item);
        }
        QModelIndexList after;
        for (const TreeItem* item : followed)
            after << (item && item->row >= 0 ? index(item->row, 0) : QModelIndex());
        changePersistentIndexList(before, after);
        Q_EMIT layoutChanged();
        // Laid out at once, because callers such as HitTest and GetItemRect read the view's
        // rectangles right after this.
        view().executeDelayedItemsLayout();
        showSelected();
    }

    // The view's current row is the selected item, without a notification.
    void showSelected() {
        // With signals blocked, the handler set in attached does not take this for a choice of the
        // user. The view does not hear of it either, hence the repaint at the end.
        const QSignalBlocker quiet(view().selectionModel());
        const QModelIndex current = selected && selected->row >= 0 ? index(selected->row, 0) : QModelIndex();
        view().selectionModel()->setCurrentIndex(current, QItemSelectionModel::ClearAndSelect);
        repaint();
    }

    // In the order in which a reader sees them, what is folded away left out.
    TreeItem* next(const TreeItem* item) {
        // The root counts as open. With an open A that has A1 and A2, and B after it, the walk
        // gives A, A1, A2, B.
        if (!item->children.empty() && (item == &root || item->state & TVIS_EXPANDED))
            return const_cast<TreeItem*>(&item->children.front());
        // Nothing lies below, so the search climbs: A2 has no sibling after it, but its parent A
        // has B. Reaching the root ends the walk.
        for (; item != &root; item = item->parent)
            if (const auto sibling = std::next(item->place); sibling != item->parent->children.end())
                return &*sibling;
        return nullptr;
    }

    // From the leaves upwards, so that no tree is too deep.
    void remove(TreeItem& item) {
        TreeItem* const end = item.parent;
        // Each turn goes down to a last child or erases a leaf and returns to its parent. For A
        // with the children B and C the order is C, B, A.
        for (TreeItem* next = &item; next != end;) {
            if (!next->children.empty()) {
                next = &next->children.back();
                continue;
            }
            // The row stays as a null until the next update, so the other rows keep their numbers
            // and nobody reaches the dead item through m_rows.
            if (next->row >= 0) m_rows[static_cast<std::size_t>(next->row)] = nullptr;
            if (dropTarget == next) dropTarget = nullptr;
            if (selected == next) selected = nullptr;
            --count;
            // Read before the erase, which destroys the item.
            TreeItem* const parent = next->parent;
            parent->children.erase(next->place);
            next = parent;
        }
    }
    void clear() {
        while (!root.children.empty()) remove(root.children.back());
    }
    // Emptied item by item, because the nested lists would otherwise destroy one another by
    // recursion as deep as the tree.
    ~TreeModel() override { clear(); }

private:
    TVITEM ask(const TreeItem& item, UINT what) const {
        // These values are the answer when there is no control or the program fills in nothing: an
        // empty text and -1 for the pictures.
        m_answer = {{}, {what, const_cast<TreeItem*>(&item), "", -1, -1, static_cast<LPARAM>(item.data)}, {}};
        if (auto* tree = static_cast<CTreeCtrl*>(view().control()))
            tree->sendNotify(m_answer.hdr, static_cast<int>(TVN_GETDISPINFO));
        return m_answer.item;
    }

    std::vector<TreeItem*> m_rows;
    // While this is true, m_rows may hold nulls and lack new items.
    bool m_isStale = false;
    mutable NMTVDISPINFO m_answer;
};

class TreeView : public RowView {
public:
    explicit TreeView(QWidget* parent) : RowView(parent, new TreeModel) {
        setHeaderHidden(true);
        setSelectionMode(SingleSelection);
        // Though hidden, the header sets the width of the rows: updateGeometries sizes its only
        // section.
        header()->setStretchLastSection(false);
        header()->setResizeContentsPrecision(0); // what can be seen
    }
    TreeModel& items() const { return *static_cast<TreeModel*>(model()); }

protected:
    bool viewportEvent(QEvent* event) override {
        // Painting and mouse events pass through here, so the base class gets to work with rows
        // that are right.
        items().update();
        return RowView::viewportEvent(event);
    }

    // As wide as what can be seen needs. What only the horizontal bar covers counts, too: it may be what
    // brings the bar.
    void updateGeometries() override {
        // The column is at least as wide as the viewport. With 200 there and rows that need 150
        // and 260, it becomes 260 and can be scrolled.
        int width = viewport()->width();
        for (QModelIndex row = indexAt({}); row.isValid(); row = indexBelow(row)) {
            if (visualRect(row).top() >= maximumViewportSize().height()) break;
            width = std::max(width, sizeHintForIndex(row).width());
        }
        if (width != header()->sectionSize(0)) header()->resizeSection(0, width);
        RowView::updateGeometries();
    }

    void mousePressEvent(QMouseEvent* event) override {
        auto* const tree = static_cast<CTreeCtrl*>(control());
        UINT flags = 0;
        // A press on the button folds or unfolds without selecting. HitTest reports a button only
        // for items with children.
        const HTREEITEM item = tree ? tree->HitTest(fromQt(event->position().toPoint()), &flags) : nullptr;
        if (item && flags & TVHT_ONITEMBUTTON && event->button() == Qt::LeftButton)
            tree->expandByUser(item, !(item->state & TVIS_EXPANDED));
        else
            RowView::mousePressEvent(event);
    }

    // The selected item is the one that is marked, whatever keys are held. While a click is told, the program
    // may have chosen another one. Neither a drag nor its end selects anything.
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex&,
                                                         const QEvent* event) const override {
        return event && event->type() == QEvent::MouseButtonRelease ? QItemSelectionModel::NoUpdate
                                                                    : QItemSelectionModel::ClearAndSelect;
    }
    // The rectangle is not used. On a press the current row has changed already, and with it the
    // model's selected item, so marking that one is right even if a handler has chosen another.
    void setSelection(const QRect&, QItemSelectionModel::SelectionFlags) override { items().showSelected(); }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (!event->buttons()) RowView::mouseMoveEvent(event);
    }

    void keyPressEvent(QKeyEvent* event) override {
        // Keys go to the view and not to its viewport, so viewportEvent has not brought the rows
        // up to date.
        items().update();
        auto* const tree = static_cast<CTreeCtrl*>(control());
        const HTREEITEM item = tree ? tree->GetSelectedItem() : nullptr;
        const bool isOpen = item && !item->children.empty() && item->state & TVIS_EXPANDED;
        // Without a selected item the value is 0, which matches no case, and RowView gets the key.
        switch (item ? event->key() : 0) {
        case Qt::Key_Left:
        case Qt::Key_Minus:
            // Left closes an open item and otherwise goes to the parent, except from a top item;
            // minus only closes.
            if (isOpen)
                tree->expandByUser(item, false);
            else if (event->key() == Qt::Key_Left && item->parent != &items().root)
                tree->SelectItem(item->parent);
            return;
        case Qt::Key_Right:
        case Qt::Key_Plus:
            // Right opens a closed item and goes to the first child of an open one. That child
            // exists, since isOpen includes having children.
            if (!isOpen)
                tree->expandByUser(item, true);
            else if (event->key() == Qt::Key_Right)
                tree->SelectItem(&item->children.front());
            return;
        }
        RowView::keyPressEvent(event);
    }
};

// The widget must exist. Having an item is enough as well, because items live in the widget's
// model.
static TreeModel& model(const CTreeCtrl& tree) { return static_cast<TreeView*>(tree.widget())->items(); }

// --------------------------------------------------------------------------------------------------- window

QWidget* CTreeCtrl::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    auto* const view = new TreeView(parent);
    if (create.style & TVS_EDITLABELS)
        view->setEditTriggers(QTreeView::SelectedClicked | QTreeView::EditKeyPressed);
    return view;
}

void CTreeCtrl::attached() {
    // Moves by mouse and keys arrive here. Those by SelectItem do not, as showSelected blocks the
    // signal; SelectItem tells the program itself.
    QObject::connect(view()->selectionModel(), &QItemSelectionModel::currentChanged, link(),
                     [this](const QModelIndex& current) {
                         TreeModel& tree = model(*this);
                         // Stored before the program is told, so that GetSelectedItem is already
                         // right in its handler.
                         const HTREEITEM old = std::exchange(tree.selected, tree.item(current.row()));
                         selectionMoved(old, tree.selected);
                     });
    QObject::connect(view(), &QTreeView::doubleClicked, link(), [this](const QModelIndex& index) {
        const HTREEITEM item = model(*this).item(index.row());
        if (!item) return;
        const auto life = lifeOf(*item);
        // The handle and the item's life are taken beforehand, because this object may be gone
        // when the notification returns. A result other than 0 keeps the item from being opened or
        // closed.
        const HWND self = GetSafeHwnd();
        NMHDR click;
        if (!sendNotify(click, static_cast<int>(NM_DBLCLK)) && IsWindow(self) && !life.expired())
            expandByUser(item, !(item->state & TVIS_EXPANDED));
    });
}

LRESULT CTreeCtrl::DefWindowProc(UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_KEYDOWN) {
        NMTVKEYDOWN key{{}, static_cast<WORD>(wParam)};
        const HWND self = GetSafeHwnd();
        sendNotify(key.hdr, static_cast<int>(TVN_KEYDOWN));
        // The handler may have destroyed the window; then nothing of this object may be touched.
        if (!IsWindow(self)) return 0;
    }
    return CRowControl::DefWindowProc(message, wParam, lParam);
}

void CTreeCtrl::selectionMoved(HTREEITEM from, HTREEITEM to) {
    // Both items must still be alive here, since their data is read below. Either may be null,
    // which is told with data 0.
    if (from == to) return;
    const auto item = [](HTREEITEM handle) {
        return TVITEM{0, handle, "", 0, 0, handle ? static_cast<LPARAM>(handle->data) : 0};
    };
    NMTREEVIEW change{{}, 0, item(from), item(to)};
    sendNotify(change.hdr, static_cast<int>(TVN_SELCHANGED));
}

// ---------------------------------------------------------------------------------------------------- items

HTREEITEM CTreeCtrl::InsertItem(const char* text, HTREEITEM parent, HTREEITEM after) {
    return InsertItem(text, I_IMAGECALLBACK, I_IMAGECALLBACK, parent, after);
}

HTREEITEM CTreeCtrl::InsertItem(const char* text, int image, int selectedImage, HTREEITEM parent,
                                HTREEITEM after) {
    if (!widget()) return nullptr;
    TreeModel& tree = model(*this);
    if (!parent) parent = &tree.root;
    // Apart from the two special values, `after` must be a living child of the same parent, or the
    // iterator would belong to another list.
    const auto place = after == TVI_FIRST  ? parent->children.begin()
                       : after == TVI_LAST ? parent->children.end()
                                           : std::next(after->place);
    const auto item = parent->children.emplace(place);
    // The callback value is a mark and not a text, so the pointers are compared and the item stays
    // without a text.
    if (text != LPSTR_TEXTCALLBACK) item->text = text;
    item->image = image;
    item->selectedImage = selectedImage;
    item->parent = parent;
    item->place = item;
    ++tree.count;
    tree.changed();
    return &*item;
}

BOOL CTreeCtrl::DeleteItem(HTREEITEM item) {
    if (!widget() || !item) return FALSE;
    TreeModel& tree = model(*this);
    const HTREEITEM selected = tree.selected;
    // Climbs from the selected item to see whether it is the one to delete or lies below it.
    for (HTREEITEM inside = selected; inside; inside = inside->parent) {
        if (inside != item) continue;
        // The selection goes to a neighbour before its item goes.
        const HTREEITEM next = GetNextSiblingItem(item), previous = GetPrevSiblingItem(item);
        // The next sibling is preferred, then the previous one, then the parent. For a lone top
        // item all are null and nothing is selected.
        tree.selected = next ? next : previous ? previous : GetParentItem(item);
        const HWND self = GetSafeHwnd();
        const auto life = lifeOf(*item);
        // Told while the old item is still alive, because its data goes into the notification.
        selectionMoved(selected, tree.selected);
        // The handler has deleted the item or the window, so nothing is left to do.
        if (!IsWindow(self) || life.expired()) return TRUE;
        break;
    }
    // Editing on the item or below it stops before the item goes. An invalid index has row -1,
    // which gives null, and the loop does not run.
    for (HTREEITEM inside = tree.item(view()->edited.row()); inside; inside = inside->parent)
        if (inside == item) stopLabelEdit();
    tree.remove(*item);
    tree.changed();
    return TRUE;
}

BOOL CTreeCtrl::DeleteAllItems() {
    const HWND self = GetSafeHwnd();
    // Takes the selection away and tells so while the items exist. If there was no window, or the
    // handler has destroyed it, the next check returns before the model is reached.
    SelectItem(nullptr);
    if (!IsWindow(self)) return FALSE;
    TreeModel& tree = model(*this);
    stopLabelEdit();
    tree.clear();
    tree.changed();
    return TRUE;
}

int CTreeCtrl::GetCount() const { return widget() ? model(*this).count : 0; }

HTREEITEM CTreeCtrl::GetParentItem(HTREEITEM item) const {
    // The root is kept from the program: a top item has no parent.
    return item && item->parent != &model(*this).root ? item->parent : nullptr;
}

HTREEITEM CTreeCtrl::GetChildItem(HTREEITEM item) const {
    if (!widget()) return nullptr;
    std::list<TreeItem>& children = item ? item->children : model(*this).root.children;
    return children.empty() ? nullptr : &children.front();
}

HTREEITEM CTreeCtrl::GetNextSiblingItem(HTREEITEM item) const {
    if (!item) return nullptr;
    // Needs no special case for top items, which are children of the root.
    const auto next = std::next(item->place);
    return next == item->parent->children.end() ? nullptr : &*next;
}

HTREEITEM CTreeCtrl::GetPrevSiblingItem(HTREEITEM item) const {
    return !item || item->place == item->parent->children.begin() ? nullptr : &*std::prev(item->place);
}

HTREEITEM CTreeCtrl::GetFirstVisibleItem() const {
    if (!widget()) return nullptr;
    model(*this).update();
    // The row at the upper edge; in an empty tree the index is invalid and the result null.
    return model(*this).item(view()->indexAt({0, 0}).row());
}

HTREEITEM CTreeCtrl::GetNextVisibleItem(HTREEITEM item) const {
    // Visible means not folded away, even if scrolled out of sight. Only the links of the tree are
    // used, so the rows need not be up to date.
    return item ? model(*this).next(item) : nullptr;
}

HTREEITEM CTreeCtrl::GetPrevVisibleItem(HTREEITEM item) const {
    if (!item) return nullptr;
    HTREEITEM previous = GetPrevSiblingItem(item);
    if (!previous) return GetParentItem(item);
    // The reverse of TreeModel::next: down through open items to the last one shown. For B after
    // an open A with A1 and A2, this is A2.
    while (previous->state & TVIS_EXPANDED && !previous->children.empty())
        previous = &previous->children.back();
    return previous;
}

int CTreeCtrl::GetVisibleCount() const {
    if (!widget()) return 0;
    model(*this).update();
    // The first row's height stands for all, and only whole rows count: 200 by 18 gives 11. In an
    // empty tree that height is 0, and the 1 keeps the division valid.
    return clientWidget()->height() / std::max(view()->visualRect(model(*this).index(0, 0)).height(), 1);
}

CString CTreeCtrl::GetItemText(HTREEITEM item) const { return item ? model(*this).text(*item) : CString(); }

BOOL CTreeCtrl::SetItemText(HTREEITEM item, const char* text) {
    if (!widget() || !item) return FALSE;
    item->text = text == LPSTR_TEXTCALLBACK ? std::nullopt : std::optional<CString>(text);
    // No row moves by this, so painting again is enough.
    model(*this).repaint();
    return TRUE;
}

BOOL CTreeCtrl::SetItemImage(HTREEITEM item, int image, int selectedImage) {
    if (!widget() || !item) return FALSE;
    item->image = image;
    item->selectedImage = selectedImage;
    model(*this).repaint();
    return TRUE;
}

UINT_PTR CTreeCtrl::GetItemData(HTREEITEM item) const { return item ? item->data : 0; }

BOOL CTreeCtrl::SetItemData(HTREEITEM item, UINT_PTR data) {
    if (item) item->data = data;
    return item != nullptr;
}

UINT CTreeCtrl::GetItemState(HTREEITEM item, UINT mask) const {
    if (!widget() || !item) return 0;
    // These two states are not stored in the item but worked out from the model's pointers, so no
    // two items can have the same one at once.
    return mask & (item->state | (item == GetSelectedItem() ? TVIS_SELECTED : 0) |
                   (item == GetDropHilightItem() ? TVIS_DROPHILITED : 0));
}

BOOL CTreeCtrl::SetItemState(HTREEITEM item, UINT state, UINT mask) {
    if (!widget() || !item) return FALSE;
    // Other bits are ignored: opening goes through Expand and selecting through SelectItem, which
    // also see to the rows and the view.
    mask &= TVIS_BOLD | TVIS_STATEIMAGEMASK;
    // For a state of 0x1010, a mask of 0xF000 and the new state 0x2000 the result is 0x2010: bits
    // outside the mask stay.
    const UINT old = std::exchange(item->state, (item->state & ~mask) | (state & mask));
    if (old != item->state) model(*this).repaint(); // a program may set it in the middle of painting
    return TRUE;
}

// ------------------------------------------------------------------------------------------------- selection

HTREEITEM CTreeCtrl::GetSelectedItem() const { return widget() ? model(*this).selected : nullptr; }

BOOL CTreeCtrl::SelectItem(HTREEITEM item) {
    if (!widget()) return FALSE;
    TreeModel& tree = model(*this);
    // Set before EnsureVisible, whose update marks the model's selected item in the view.
    const HTREEITEM old = std::exchange(tree.selected, item);
    if (item) EnsureVisible(item);
    tree.update();
    tree.showSelected();
    // Comes last, when model and view agree, since the handler may delete the item or the window.
    selectionMoved(old, item);
    return TRUE;
}

HTREEITEM CTreeCtrl::GetDropHilightItem() const { return widget() ? model(*this).dropTarget : nullptr; }

BOOL CTreeCtrl::SelectDropTarget(HTREEITEM item) {
    if (!widget()) return FALSE;
    model(*this).dropTarget = item;
    model(*this).repaint();
    return TRUE;
}

// --------------------------------------------------------------------------------------------- what is shown

BOOL CTreeCtrl::Expand(HTREEITEM item, UINT action) {
    if (!widget() || !item) return FALSE;
    const bool isOpen = item->state & TVIS_EXPANDED;
    // What is neither TVE_TOGGLE nor TVE_EXPAND closes.
    const bool opens = action == TVE_TOGGLE ? !isOpen : action == TVE_EXPAND;
    if (opens == isOpen) return TRUE;
    // The state is known to differ, so flipping the bit sets it. An item without children keeps it
    // too, and children added later show at once.
    item->state ^= TVIS_EXPANDED;
    model(*this).changed();
    // Opening hides nothing. Closing may hide the selection, which then moves up to this item with
    // a notification.
    if (opens) return TRUE;
    // A selected item is never folded away.
    for (HTREEITEM inside = GetParentItem(GetSelectedItem()); inside; inside = GetParentItem(inside))
        if (inside == item) return SelectItem(item);
    return TRUE;
}

void CTreeCtrl::expandByUser(HTREEITEM item, bool expand) {
    if (item->children.empty()) return;
    const TVITEM changed{0, item, "", 0, 0, static_cast<LPARAM>(item->data)};
    NMTREEVIEW change{{}, expand ? TVE_EXPAND : TVE_COLLAPSE, {}, changed};
    const HWND self = GetSafeHwnd();
    const auto life = lifeOf(*item);
    // Unlike Expand, this way asks the program first: a result other than 0 forbids the change.
    if (sendNotify(change.hdr, static_cast<int>(TVN_ITEMEXPANDING)) || !IsWindow(self) || life.expired())
        return;
    Expand(item, change.action);
    // Checked again, because closing may have moved the selection, and the handler that heard of
    // it may have deleted the item or the window.
    if (IsWindow(self) && !life.expired()) sendNotify(change.hdr, static_cast<int>(TVN_ITEMEXPANDED));
}

BOOL CTreeCtrl::EnsureVisible(HTREEITEM item) {
    if (!widget() || !item) return FALSE;
    for (HTREEITEM parent = GetParentItem(item); parent; parent = GetParentItem(parent))
        Expand(parent, TVE_EXPAND);
    // With its ancestors open the item gets a row here, which the next line needs.
    model(*this).update();
    view()->scrollTo(model(*this).index(item->row, 0));
    return TRUE;
}

HTREEITEM CTreeCtrl::HitTest(CPoint point, UINT* flags) const {
    UINT unused = 0;
    UINT& where = flags ? *flags : unused;
    where = TVHT_NOWHERE;
    if (!widget()) return nullptr;
    model(*this).update();
    const QModelIndex index = view()->indexAt(toQt(point));
    const HTREEITEM item = model(*this).item(index.row());
    if (!item) return nullptr;

    const int left = view()->visualRect(index).left();
    // With an indentation of 20 and a row that starts at 0, an item of depth 1 has its button from
    // 20 to 39, and what follows starts at 40. The zones are tested from left to right, so each
    // test needs only its right border.
    const int button = left + index.data(RowView::DepthRole).toInt() * view()->indentation();
    const int state = button + view()->indentation();
    const QRect label = view()->labelRect(index);
    where = point.x < button  ? TVHT_ONITEMINDENT
            : point.x < state ? (item->children.empty() ? TVHT_ONITEMINDENT : TVHT_ONITEMBUTTON)
            : point.x < left + view()->decorationWidth(index) ? TVHT_ONITEMSTATEICON
            : point.x < label.left()                          ? TVHT_ONITEMICON
            : point.x <= label.right()                        ? TVHT_ONITEMLABEL
                                                              : TVHT_ONITEMRIGHT;
    return item;
}

BOOL CTreeCtrl::GetItemRect(HTREEITEM item, RECT* rect, BOOL textOnly) const {
    if (!widget() || !item) return FALSE;
    model(*this).update();
    // An item that is folded away has no rectangle.
    if (item->row < 0) return FALSE;
    const QModelIndex index = model(*this).index(item->row, 0);
    *rect = fromQt(textOnly ? view()->labelRect(index) : view()->visualRect(index));
    return TRUE;
}

// --------------------------------------------------------------------------------------------- label editing

CRowControl::Identity CTreeCtrl::identity(int row) const {
    // The address names the item even when its row changes.
    const HTREEITEM item = model(*this).item(row);
    return {reinterpret_cast<UINT_PTR>(item), item ? static_cast<LPARAM>(item->data) : 0};
}

CEdit* CTreeCtrl::EditLabel(HTREEITEM item) {
    // The order matters: EnsureVisible brings item->row up to date before it is read.
    return EnsureVisible(item) && editLabel(item->row) ? GetEditControl() : nullptr;
}

bool CTreeCtrl::labelEditBegins(int row) {
    const HTREEITEM item = model(*this).item(row);
    if (!item) return false;
    NMTVDISPINFO info{{}, {0, item, "", 0, 0, static_cast<LPARAM>(item->data)}, {}};
    // A result other than 0 forbids editing, hence the negation.
    return !sendNotify(info.hdr, static_cast<int>(TVN_BEGINLABELEDIT));
}

void CTreeCtrl::labelEditEnds(const std::optional<CString>& text) {
    const HTREEITEM item = model(*this).item(view()->edited.row());
    if (!item) return;
    // Without a text, as when editing is given up, the program gets a null pointer.
    NMTVDISPINFO info{
        {}, {TVIF_TEXT, item, text ? text->GetString() : nullptr, 0, 0, static_cast<LPARAM>(item->data)}, {}};
    const HWND self = GetSafeHwnd();
    const auto life = lifeOf(*item);
    // Here a result other than 0 accepts the text, the opposite of the beginning. The item changes
    // only then, and only if it has outlived the handler.
    if (sendNotify(info.hdr, static_cast<int>(TVN_ENDLABELEDIT)) && text && IsWindow(self) && !life.expired())
        SetItemText(item, *text);
}

// ----------------------------------------------------------------------------------------------------- order

template <class Less> BOOL CTreeCtrl::sort(HTREEITEM item, Less less) {
    // Only direct children are sorted, and null stands for the top level. The list relinks its
    // nodes, so handles and iterators stay right and equal items keep their order.
    if (!widget()) return FALSE;
    (item ? item->children : model(*this).root.children).sort(less);
    model(*this).changed();
    return TRUE;
}

BOOL CTreeCtrl::SortChildren(HTREEITEM item) {
    // Items without a text of their own are asked about at each comparison, so the handler must
    // not add or delete siblings meanwhile.
    return sort(item, [this](const TreeItem& a, const TreeItem& b) {
        return model(*this).text(a).CompareNoCase(model(*this).text(b)) < 0;
    });
}

BOOL CTreeCtrl::SortChildrenCB(HTREEITEM item, int (*compare)(LPARAM, LPARAM, LPARAM), LPARAM sortData) {
    return sort(item, [&](const TreeItem& a, const TreeItem& b) {
        // Only the sign counts: a negative result puts `a` first. The program compares the data of
        // the items, not their handles.
        return compare(static_cast<LPARAM>(a.data), static_cast<LPARAM>(b.data), sortData) < 0;
    });
}
