/*
 * Wraps a QListWidget in the CListBox calls and passes the user's selection changes and double
 * clicks on as commands. Inserting stores a text twice, as shown and as given; sorting and GetText
 * read the given one through entryOf(). ResetContent and SetCurSel block the widget's signals, so
 * that what the program changes there is not reported back to it.
 */
#include "platform/windows/ListBox.h"

#include "platform/windows/Convert.h"

#include <QListWidget>

IMPLEMENT_DYNAMIC(CListBox, CWnd)

QWidget* CListBox::createWidget(QWidget* parent, const CREATESTRUCT&) {
    auto* const list = new QListWidget(parent);
    list->setUniformItemSizes(true);
    return list;
}

void CListBox::attached() {
    // Only what the user selects is told.
    QObject::connect(list(), &QListWidget::itemSelectionChanged, link(),
                     [this] { sendCommand(LBN_SELCHANGE); });
    QObject::connect(list(), &QListWidget::itemDoubleClicked, link(), [this] { sendCommand(LBN_DBLCLK); });
}

QListWidget* CListBox::list() const { return static_cast<QListWidget*>(widget()); }

// An entry as it was given, beside the text that it shows.
static constexpr int GivenText = Qt::UserRole + 1;
static CString entryOf(const QListWidget& list, int index) {
    const QListWidgetItem* const item = list.item(index);
    return item ? fromQt(item->data(GivenText).toString()) : CString();
}

int CListBox::GetCount() const { return widget() ? list()->count() : 0; }

int CListBox::AddString(const char* text) {
    int index = GetCount();
    // Stops at the first greater entry, so equal ones keep the order in which they were added: "B"
    // goes to index 2 of a, b, c.
    if (GetStyle() & LBS_SORT)
        for (index = 0; index != GetCount(); ++index)
            if (entryOf(*list(), index).CompareNoCase(text) > 0) break;
    return InsertString(index, text);
}

int CListBox::InsertString(int index, const char* text) {
    if (!widget()) return LB_ERR;
    if (index < 0) index = GetCount();
    list()->insertItem(index, toShown(text));
    list()->item(index)->setData(GivenText, toQt(text));
    return index;
}

void CListBox::ResetContent() {
    const QSignalBlocker quiet(list());
    if (widget()) list()->clear();
}

int CListBox::GetCurSel() const {
    // A row can stay current when nothing is selected, so the selection is asked first.
    return widget() && !list()->selectedItems().isEmpty() ? list()->currentRow() : LB_ERR;
}

int CListBox::SetCurSel(int index) {
    if (!widget()) return LB_ERR;
    const QSignalBlocker quiet(list());
    // Past the end means no selection: with three entries, 3 becomes -1, which is also LB_ERR.
    if (index >= GetCount()) index = -1;
    list()->setCurrentRow(index);
    if (index < 0) list()->clearSelection();
    return index;
}

void CListBox::GetText(int index, CString& text) const {
    text = widget() ? entryOf(*list(), index) : CString();
}
