/*
 * Puts a drop-down list on top of QComboBox. An entry has the text it shows, as toField made it,
 * the text as it was given, under GivenText, and a number under Qt's default user role. Searches
 * and results go by the given text, so that changes made for showing it stay inside. What the user
 * picks or types goes out as CBN_ commands.
 */
#include "platform/windows/ComboBox.h"

#include "platform/windows/Convert.h"

#include <QComboBox>
#include <QLineEdit>
#include <QWheelEvent>
#include <algorithm>

IMPLEMENT_DYNAMIC(CComboBox, CWnd)

// The wheel scrolls past a box without the focus, and changes nothing on the way.
class FocusedComboBox : public QComboBox {
public:
    // StrongFocus leaves out focus by the wheel, which would otherwise give the box the focus just
    // before wheelEvent asks for it.
    explicit FocusedComboBox(QWidget* parent) : QComboBox(parent) { setFocusPolicy(Qt::StrongFocus); }

protected:
    void wheelEvent(QWheelEvent* event) override {
        if (hasFocus())
            QComboBox::wheelEvent(event);
        else
            event->ignore();
    }
};

QWidget* CComboBox::createWidget(QWidget* parent, const CREATESTRUCT& create) {
    auto* const box = new FocusedComboBox(parent);
    // CBS_DROPDOWNLIST, 3, contains the bit of CBS_DROPDOWN, 2, so both bits have to be compared.
    const bool canType = (create.style & CBS_DROPDOWNLIST) == CBS_DROPDOWN;
    box->setEditable(canType);
    box->setInsertPolicy(QComboBox::NoInsert);
    if (canType) box->setCompleter(nullptr); // what is typed is a text of its own
    const int height = box->sizeHint().height();
    box->setFixedHeight(height);
    // Only a height of more than two boxes is taken for that of an open list. With 200 and lines
    // of 16 it shows 200 / 16 - 1 = 11 entries, one line being left for the box itself.
    if (create.cy > 2 * height)
        box->setMaxVisibleItems(std::max(create.cy / box->fontMetrics().height() - 1, 1));
    return box;
}

void CComboBox::attached() {
    QObject::connect(box(), &QComboBox::activated, link(), [this] {
        // A handler of the first command may destroy the window, so the handle is copied
        // beforehand and checked before this object is used again.
        const HWND self = GetSafeHwnd();
        sendCommand(CBN_SELENDOK);
        if (IsWindow(self)) sendCommand(CBN_SELCHANGE);
    });
    if (box()->isEditable())
        QObject::connect(box()->lineEdit(), &QLineEdit::textEdited, link(),
                         [this] { sendCommand(CBN_EDITCHANGE); });
}

QComboBox* CComboBox::box() const { return static_cast<QComboBox*>(widget()); }

// An entry as it was given, beside the text that it shows.
static constexpr int GivenText = Qt::UserRole + 1;
static CString entryOf(const QComboBox& box, int index) {
    return fromQt(box.itemData(index, GivenText).toString());
}

QString CComboBox::widgetText() const {
    if (!widget()) return {};
    const int index = box()->currentIndex();
    // The index can stay while something else is typed into the field, so the text has to match as
    // well.
    const bool isEntry = index >= 0 && box()->currentText() == box()->itemText(index);
    return toQt(isEntry ? entryOf(*box(), index) : fromField(box()->currentText()));
}

void CComboBox::setWidgetText(const QString& text) {
    if (widget() && box()->isEditable()) box()->setEditText(toField(fromQt(text)));
}

int CComboBox::GetCount() const { return widget() ? box()->count() : 0; }

int CComboBox::AddString(const char* text) { return InsertString(GetCount(), text); }

int CComboBox::InsertString(int index, const char* text) {
    if (!widget()) return CB_ERR;
    if (index < 0) index = GetCount();
    const int selected = GetCurSel();
    box()->insertItem(index, toField(text));
    box()->setItemData(index, toQt(text), GivenText);
    if (selected < 0) box()->setCurrentIndex(-1); // the first entry would be selected by itself
    return index;
}

void CComboBox::ResetContent() {
    if (widget()) box()->clear();
}

int CComboBox::GetCurSel() const { return widget() ? box()->currentIndex() : CB_ERR; }

int CComboBox::SetCurSel(int index) {
    if (!widget()) return CB_ERR;
    // An index past the end takes the selection away, and the result is then -1, the same as
    // CB_ERR.
    box()->setCurrentIndex(index < GetCount() ? index : -1);
    return GetCurSel();
}

// After the last entry the search goes on with the first.
int CComboBox::FindStringExact(int after, const char* text) const {
    const int count = GetCount();
    for (int i = 1; i <= count; ++i) {
        // With 4 entries and `after` 3 this gives 0, 1, 2, 3: the entry at `after` comes last. -1
        // starts at 0. Without entries the loop does not run, so nothing is divided by 0.
        const int index = (std::max(after, -1) + i) % count;
        if (entryOf(*box(), index).CompareNoCase(text) == 0) return index;
    }
    return CB_ERR;
}

int CComboBox::GetLBText(int index, CString& text) const {
    text = widget() ? entryOf(*box(), index) : CString();
    return text.GetLength();
}

UINT_PTR CComboBox::GetItemData(int index) const {
    return widget() ? static_cast<UINT_PTR>(box()->itemData(index).toULongLong()) : 0;
}

int CComboBox::SetItemData(int index, UINT_PTR data) {
    if (!widget() || index < 0 || index >= GetCount()) return CB_ERR;
    box()->setItemData(index, static_cast<qulonglong>(data));
    return 0;
}

void CComboBox::SetMinVisibleItems(int count) {
    if (widget()) box()->setMaxVisibleItems(count);
}
